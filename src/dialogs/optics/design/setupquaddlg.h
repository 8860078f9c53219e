#pragma once

#include "dialogs/optics/design/blocklistdlg.h"

#include <optional>

// The fast editing: all optical blocks up to the first Faraday cup with their fields, and the cuts of the selected one.
class TSetupQuadDlg : public TBlockListDlg {
public:
    enum {
        FitQuadrupole = 156, FitSextupole = 157, QuadrupoleLabel = 158, SextupoleLabel = 159, MultipoleEdit = 204,
        MatrixPlot = 320, MatrixView = 321, SigmaPlot = 322, Cuts = 14000, OpticalMatrix = 14001,
        Slit = 300, Aperture = 304,    // X left, X right, Y left, Y right
        Acceptance = 308,              // X, Y, as the next three
        UseAcceptance = 341, UseAperture = 355, UseSlits = 360,
        AcceptanceShape = 345, ApertureShape = 351, SlitShape = 366    // rectangle, ellipse
    };
    explicit TSetupQuadDlg(Host host);
    void done(int result) override;

private:
    QWidget* BlockBox();
    QWidget* LimitBox(const char* title, int first, int use, int shape);
    QLayout* Buttons();

    std::vector<BLOCK*> FindBlocks() const override;
    std::vector<std::string> DescribeBlock(BLOCK& block) const override;
    void ShowSelectedBlock(BLOCK* block) override;
    void ShowPositions(const BLOCK& block) override;
    bool HasDialog(BlockKind kind) const override;

    void ShowFitFlags(const BLOCK* block);
    void ShowLimits(int except = 0);
    void LimitEdited(int id);
    void Switched(int id);

    // While a limit is typed: the cell, and the plane as it was before the first key.
    struct Typing {
        int id;
        SlitLimits slits;
        double acceptance_mrad;
    };
    std::optional<Typing> typing;
};
