#pragma once

#include "montecarlo/run/runsetup.h"
#include "ui/dialog.h"

// Which rays and which of their quantities go into a ray file. OK reads "Run".
class TCN_MC_file_Dlg : public Dialog {
public:
    enum {
        FieldLabel = 7201, Field = 7231, LocationLabel = 17301, Location = 17331,    // and the following ones
        FieldCount = 7251, Separator = 7252, RayCount = 7258, File = 7259, Header = 7260, LocationCount = 17346,
        EventNumber = 7180, Millimetres = 7182, Centimetres = 7183, UserMode = 7190, OnlyPassed = 9137, AllRays = 9138,
        PlotX = 8325, PlotY = 8326, AfterBlock = 8103, Fragment = 8360, GateWindow = 18213, GateQuantity = 18214,
        MakeDefault = 10519
    };
    // afterBlock receives the place of the plot in the list of blocks. fragment: what the first source would send.
    TCN_MC_file_Dlg(Host host, s_RayFileData& settings, int& afterBlock, IsotopeSource source,
                    const std::string& fragment);

private:
    void Arrange(IsotopeSource source, const std::string& fragment);
    void ShowLayout();
    void ReadLayout();
    void UpdateVisibility();
    void FollowLocations();
    void ChooseFile();

    s_RayFileData edited;
    int lastLocation = -1;
};
