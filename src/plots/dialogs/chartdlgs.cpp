/*
 * Lets the user set how the cells of a nuclide chart are labelled, bordered and backed. TIdentDlg
 * works on a copy of the options and opens TIdentOptionDlg on one text style inside that copy, so
 * a style accepted there still waits for OK in the outer dialog. On OK the copy goes to the caller
 * and, if asked for, into the program's defaults and its settings file. The background dialog
 * writes its colour straight to the program-wide settings.
 */
#include "plots/dialogs/chartdlgs.h"

#include "experiment/optionsfile.h"
#include "experiment/windowsettings.h"
#include "platform/text.h"
#include "ui/colorcontrol.h"

#include <QtWidgets>

TIdentDlg::TIdentDlg(Host host, IdentTextOptions& options)
    : Dialog(host, "2D-plot: Identification, values"), edited(options)
{
    auto* swatch = Add(BorderColour, new TColorControl);
    auto* swatchName = new QLabel("Border color");
    Arrange({{Group("Identification labels  (A,Z)",
                    {{Label(LabelDescription)}, {Beside({Button(LabelSettings, "settings")})}}),
              Group("Values  (CS,T_1/2 and so on)",
                    {{Label(ValueDescription)}, {Beside({Button(ValueSettings, "settings")})}}),
              Rows({{SettingBox(ShowDimension, "Show Dimension text", edited.showDimension)},
                    {Group("Show T1/2 values ",
                           Choice(AllInSeconds, {"all in seconds", "ms,sec,day,year.."}, edited.halfLifeUnits))},
                    {Group("Show dimension \"second\" as",
                           {{InLine(Choice(SecondAsSec, {"\"sec\"", "\"s\""}, edited.secondAs))}})}})},
             {Beside({SettingBox(CellBorders, "Draw cell borders", edited.cellBorders), swatchName, swatch})},
             {SettingBox(Grids, "Draw grids", edited.grids)},
             {SettingBox(ProjectileLines, "Draw vertical and horizontal green lines to undeline the projectile",
                         edited.projectileLines)},
             {CheckBox(MakeDefault, "Make it default")}});
    SetText(Ok, "Ok");
    SetText(Cancel, "Quit");
    Describe();

    QSizePolicy keepsPlace = swatch->sizePolicy();
    // A hidden widget normally gives up its space in a layout. Keeping it stops the row from
    // shifting when the borders are switched off.
    keepsPlace.setRetainSizeWhenHidden(true);
    swatch->setSizePolicy(keepsPlace);
    swatch->SetColor(edited.borderColour);
    const auto followBorders = [=, this] {
        swatch->setVisible(IsChecked(CellBorders));
        swatchName->setVisible(IsChecked(CellBorders));
    };
    // The handler answers later clicks only, so the initial state has to be applied by hand.
    followBorders();
    On(CellBorders, followBorders);
    On(BorderColour, [=, this] { if (swatch->ChooseColor()) edited.borderColour = swatch->GetColor(); });

    const auto editStyle = [this](int id, TextStyle& style, const char* caption) {
        // The reference leads to a style inside edited, which lives as long as the dialog, so it
        // stays valid after this helper returns. The summary is rebuilt whether or not the inner
        // dialog was accepted; after a cancel it simply reads the same style.
        On(id, [=, this, &style] {
            TIdentOptionDlg(Here(), style, caption).exec();
            Describe();
        });
    };
    editStyle(LabelSettings, edited.labelStyle, "Option: Identification");
    editStyle(ValueSettings, edited.valueStyle, "Option: Vaues");

    Store([this, &options] {
        options = edited;
        if (!IsChecked(MakeDefault)) return;
        WindowOptions().identText = edited;
        // An empty string means the file was written. On failure the new options stay in force for
        // the caller and the running program, and the user sees the reason.
        if (const std::string failure = WriteAppIni(); !failure.empty()) user.Show(Box::Error, failure, "Error!");
    });
}

// Both tables follow the order of the choices in TIdentOptionDlg, and a change there must be
// repeated here. Values outside them are clamped before indexing, so a colour of 9 reads as the
// last entry. Sizes carry a sign because they can be negative.
std::string TIdentDlg::DescribeStyle(const TextStyle& style)
{
    constexpr const char* shows[] = {"Always", "If good seen", "Never"};
    constexpr const char* colours[] = {"Black Color",   "White Color", "Black+Shading",
                                       "White+Shading", "Palette",     "B/W+Shading"};
    const auto yes = [](int on) { return on ? "Yes" : "no"; };
    return Format(
        "Height   : %+d\nWidth    : %+d\nItalic      : %s\nBold      : %s\nULine    : %s\nShow     : %s\n"
        "Color     : %s\nVertShift : %+d\n",
        style.height, style.width, yes(style.italic), yes(style.bold), yes(style.underline),
        shows[std::clamp(style.show, 0, 2)], colours[std::clamp(style.colour, 0, 5)], style.shift);
}

void TIdentDlg::Describe()
{
    SetText(LabelDescription, DescribeStyle(edited.labelStyle));
    SetText(ValueDescription, DescribeStyle(edited.valueStyle));
}

TIdentOptionDlg::TIdentOptionDlg(Host host, TextStyle& style, const std::string& caption) : Dialog(host, caption)
{
    // Makes a list of the ten sizes from -3 to +6 and converts between size and place: size 2 is
    // place 5, and on Store 5 - 3 gives 2 again. A size outside the range shows as the nearest
    // end, so 9 appears as +6 and is stored as 6 on OK. The index reference leads to a field of
    // the caller's style, which must outlive the dialog.
    const auto size = [this](int id, const char* label, int& index) {
        constexpr int least = -3, most = 6;
        std::vector<std::string> texts;
        for (int i = least; i <= most; ++i) texts.push_back(Format("%+1d", i));
        ComboBox(id, texts);
        Choose(id, std::clamp(index, least, most) - least);
        Store([=, this, &index] { index = Chosen(id) + least; });
        return Row{label, Control(id)};
    };
    Arrange({{Group("Show mode", Choice(ShowAlways, {"Show Always", "Show if good seen", "Do not show"}, style.show)),
              Group("Font Colors", Choice(BlackColour,
                                          {"Black Color", "White Color", "Black Color + White Shading",
                                           "White Color + Black Shading", "Palette", "Palette + B/W Shading"},
                                          style.colour))},
             {Rows({size(Height, "Height", style.height), size(Width, "Width", style.width),
                    size(Shift, "Vertical\nShift", style.shift)}),
              Rows({{SettingBox(Italic, "Italic", style.italic)},
                    {SettingBox(Bold, "Bold", style.bold)},
                    {SettingBox(Underline, "Underline", style.underline)}})}});
    SetText(Ok, "Ok");
    SetText(Cancel, "Quit");
}

TTableOfNuclidesOptDlg::TTableOfNuclidesOptDlg(Host host, bool& shown) : Dialog(host, "TOI background options")
{
    auto* swatch = Add(Swatch, new TColorControl);
    Arrange({{Beside({SettingBox(UseBackground, "Use \"Table of Isotopes\"\n background", shown), swatch})}});
    swatch->SetColor(WindowOptions().chartBackground);
    // Choosing a colour changes only the swatch, which holds it until Store copies it to the
    // settings; a cancelled dialog leaves the chart background as it was.
    On(Swatch, [=] { swatch->ChooseColor(); });
    Store([=] { WindowOptions().chartBackground = swatch->GetColor(); });
}
