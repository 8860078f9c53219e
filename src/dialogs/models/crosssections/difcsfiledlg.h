#pragma once

#include "nucdata/collision/csfile.h"
#include "reactions/reactioncinematique.h"
#include "ui/dialog.h"

// The angular distribution of a two-body reaction in the centre-of-mass frame, from a file, and the plots of it. The
// dialog works on copies; OK writes the distribution and the excitation energies into the edited one. Without one it
// only shows:
//
//     (new T_DifCSFileDlg(host, kinematics))->Stay();
class T_DifCSFileDlg : public Dialog {
public:
    enum {
        Integral = 17301, DifferentialPlots, ReactionText = 17306, KinematicsPlots,
        ExcitationLabel = 17308, Excitation = 17310,    // + 0 fragment, 1 residue
        Kinematics2D = 17312, Load = 17481, View, FileName, Clear = 17495,
        DataRows = 17486, CommentLines = 17394, AllLines = 17393
    };
    T_DifCSFileDlg(Host host, const ReactionCinematiqueDistribution& reaction, DifCcross* edited = nullptr);

private:
    RelativElement& GetProduct(int product) { return product == 0 ? kinematics.c : kinematics.d; }
    void UpdateControls();
    void ApplyExcitations();
    bool PrepareReaction();    // tells the user when it cannot happen
    void CmLoad();
    void CmView();
    void CmClear();
    void CmDifCSPlots();
    void CmKinematicsPlots();
    void CmKinematics2D();

    ReactionCinematiqueDistribution kinematics;
    DifCcross data;
    DifCcross::Statistics statistics;
    std::string path;
};
