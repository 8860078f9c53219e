#pragma once

#include "windows/choosers/cnsdlg.h"

// Base of the calculators of one kind of decay. They open on the current nucleus and never write it. The models chosen
// hold for the whole program at once; "Quit" takes them back.
class DecayDialog : public TCNSDlg {
public:
    enum {
        MassSource = 2670, DecayText, Radius = 7280, FirstResult = 7310, Bound = 7343, Unbound, FirstModel = 7361,
        FirstEnergy = 7370, FinalResult = 7372, ModelName, PlotMap, About = 9195, MakeDefault = 10519, FirstCode = 17361
    };
    void accept() override;

protected:
    DecayDialog(Host host, const std::string& title);

    // Puts the buttons below the rows and shows the results.
    void Open(QList<Row> rows);
    QLayout* MassSourceRow();
    QLayout* ClassMarkers(int bound);                    // the one for unbound has the next number
    void ShowClass(int bound, int barrierClass);         // 1: bound, 0: below the barrier, -1: above it

    QList<Row> LiveChoice(int first, const std::vector<const char*>& texts, int& setting);
    QList<Row> ModelRows(const std::vector<const char*>& names, int& model);    // each with its half-life
    // Half-lives of all models, where they apply: to alpha emitters below the barrier.
    void ShowModels(int count, int alphaClass, double (*halfLife_s)(const Celement&, int model));
    void ShowMeasured(int id, const char* format, double (*convert)(double halfLife_s) = nullptr);
    QWidget* CodeBox(const char* secondCode, int& code, double& radius_fm);
};

// "About Codes": the two ways to calculate the penetration of the barrier.
class TProtonRadAboutDlg : public Dialog {
public:
    explicit TProtonRadAboutDlg(Host host);
};
