/*
 * Offers a fixed choice of rotation angles and hands the chosen one to the block as its main
 * value. The list position is translated to an angle and back.
 */
#include "dialogs/optics/drifts/rotatedlg.h"

#include "beamline/blocks/block_drift.h"
#include "dialogs/optics/matrix/blockopticmatrixdlg.h"
#include "platform/text.h"

#include <QtWidgets>

TRotateDlg::TRotateDlg(Host host, BLOCK_Rotate& block) : TOpticBlockDlg(host, block)
{
    std::vector<double> angles_deg = {0, -90, 90, 180};
    // An angle outside the four usual ones gets a line of its own: 45 becomes the fifth, so the
    // search below finds every starting angle.
    if (std::ranges::count(angles_deg, block.GetAngle()) == 0) angles_deg.push_back(block.GetAngle());  // of a document
    std::vector<std::string> lines;
    for (const double angle_deg : angles_deg) lines.push_back(NumberText("%.4f", angle_deg));
    // Both functions hold their own copy of the angles, since they are used after the constructor
    // has ended. Position 2 stands for 90 degrees.
    const Live place([=, &block] { return std::ranges::find(angles_deg, block.GetAngle()) - angles_deg.begin(); },
                     [=, &block](double line) { block.SetMainValue(angles_deg[size_t(line)]); });
    Arrange({{Group("Beam rotation", {{"Angle", LiveList(Angle, lines, place), "degrees"}})},
             {OpticalMatrixButton(), GeneralSettingsButton()}},
            WithHelp);
    OnHelpPage("6_1/kova++_6.pdf#page=13");
    Start();
}

// The matrix belongs to the angle, and goes back with it.
bool TRotateDlg::CmOpticalMatrix() { return EditOpticalMatrix(Here(), block); }
