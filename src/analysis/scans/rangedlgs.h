#pragma once

#include "reactions/modelcrosssections.h"
#include "transport/area.h"
#include "ui/dialog.h"

// How far down the chart a long model calculation shall go. Left alone, the dialogs answer "All nuclei" after some
// seconds, so that nobody has to sit beside a long run.

class Celement;
class QTimer;

class RangeDialog : public Dialog {
public:
    enum { AllNuclei = 11461, DownToZ = 11462, LastZ = 11465, Headline = 11467, Calculate = 21462 };
    QTimer& Patience() const { return *patience; }    // runs until the user touches the dialog

protected:
    RangeDialog(Host host, const std::string& headline, int lastZ);
    void Compose(const QList<Row>& choices, const QList<Row>& below = {});
    int ReadLastZ();    // 1 for all nuclei; 0 when it is refused, which the user is told
    virtual void CmCalculate() = 0;
    static int GetHighestZ();

private:
    QTimer* patience;
};

// For abrasion-ablation and the evaporation after fusion. The user may type the one cross section instead.
class TLastZDlg : public RangeDialog {
public:
    enum { Nucleus = 11468, InputValue = 11469, CrossSection = 21461 };
    TLastZDlg(Host host, const Celement& nucleus, AblationRange& range);
    AblationRange::Answer GetAnswer() const { return answer; }

private:
    void CmCalculate() override;
    void CmInputValue();

    const Celement& nucleus;
    AblationRange& range;
    AblationRange::Answer answer = AblationRange::Answer::Cancel;
};

// For secondary reactions in the target. The nucleus becomes the lower corner of their table.
class TLastZ_SR_Dlg : public RangeDialog {
public:
    enum { LeftmostIsotope = 11463, LastN = 21463 };
    TLastZ_SR_Dlg(Host host, Celement& lowest);

private:
    void CmCalculate() override;

    Celement& lowest;
};

// Within a loop it is asked only once. False: not to be calculated.
bool ChooseSecondaryReactionRange(Host host, Celement& lowest);
AreaHooks AskingForRange(Host host);    // for calculations that put this question
// Model runs ask with TLastZDlg as long as these commands live.
void ConnectAblationQuestion(Host host);
