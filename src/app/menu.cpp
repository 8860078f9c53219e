#include "app/menu.h"

#include <QAction>
#include <QMenu>
#include <QMenuBar>

// Numbers of commands never change: tool bars, dialogs and settings of users know them.
const std::vector<Entry>& MainMenu()
{
    static const std::vector<Entry> menu = {
        {0, "&File  ", {
            {24332, "&Open..."},
            {28332, "&Append blocks from file..."},
            {24333, "&Save"},
            {24334, "Save &As..."},
            {24335, "&View"},
            {},
            {24342, "&Comments"},
            {0, "Configuration", {
                {19020, "&Load"},
                {19021, "&Save"},
                {19022, "&View"},
                {},
                {30481, "TRANSPORT code : Import"},
                {0, "Create reverse configuration        (beta-version)", {
                    {30482, "KOVA++ type : turn around && go forward"},
                    {30483, "COSY type : go backwards"}}}}},
            {0, "Options", {
                {14260, "&Load"},
                {14261, "&Save"},
                {14262, "&View"}}},
            {0, "Results", {
                {0, "T&ransmission + Energy, TOF, Energy Loss", {
                    {24350, "&Make"},
                    {24355, "&View"},
                    {24358, "&Print"}}},
                {0, "&Transmission", {
                    {24351, "&Make"},
                    {24356, "&View"},
                    {24359, "&Print"}}},
                {0, "&Energy, TOF, Energy Loss", {
                    {24352, "&Make"},
                    {24357, "&View"},
                    {24360, "&Print"}}}}},
            {},
            {24310, "E&xit\tAlt+F4"}}},

        {0, " &Options ", {
            {18018, "&Preferences"},
            {18855, "&Isotopes"},
            {18900, "Plot &Options"}}},

        {0, "&Experiment Settings", {
            {18842, "&Projectile"},
            {18843, "&Target"},
            {18844, "St&ripper after Target"},
            {29911, "&Gamma registration"},
            {19706, "&Spectrometer Design"},
            {18847, "Setting &Fragment"},
            {28847, "Tune spectrometer for the primary beam"},
            {0, "Optics", {
                {19901, "T&une spectrometer for setting fragment on beam axis"},
                {19902, "Tune spectrometer for setting fragment at middle of &slit"},
                {},
                {19905, "OPTIMIZATION  (optical element parameters fitting)"},
                {19904, "Manual recalculation of e-blocks matrices (only for Experts!)"},
                {19903, "Update matrices linked with COSY files"},
                {},
                {28880, "Optics settings : View && Print"},
                {28881, "Optics settings : FAST EDITING"},
                {29912, "The First- and Second-Order Matrix Elements for an Ideal Magnet"},
                {14757, "Brho(Erho) &Analyzer"},
                {},
                {18885, "Envelope plot"},
                {18882, "First order matrix elements : Plot"},
                {18881, "First order matrix elements : View && Print"}}}}},

        {0, " &Physics Models ", {
            {18820, "P&roduction Mechanism"},
            {18021, "Pre&fragment Search and Evaporation options"},
            {19976, "&Excitation energy of prefragment"},
            {19004, "Fragment Production in &Material (wedge)"},
            {18022, "Fission &Barrier"},
            {},
            {18854, "User &Cross Sections"},
            {18858, "User Cross Sections from File"},
            {19003, "&Secondary Reactions in target"}}},

        {0, " &Calculations ", {
            {18859, "&Goodies"},
            {18862, "&Calibrations"},
            {0, "Transmission and rate", {
                {18869, "&One nucleus"},
                {18870, "&Area of nuclei"},
                {18871, "A&ll nuclei"},
                {18872, "&Previous calculated area"},
                {},
                {18873, "&Transmission statistics dialog"},
                {18874, "Statistics of Fragment Production in &Material (Wedge)"},
                {},
                {18875, "C&lear all rate calculations"},
                {28878, "Clear rate calculations of selected nucleus"},
                {28877, "Clea&r All AA,FR,FF,CF,AF, and Sec.React calculations"}}},
            {29705, "&Optimum Target"},
            {29706, "Optimum Target-Wedge and Wedge-Wedge configurations"},
            {29707, "Brho &scanning"},
            {29708, "Optimum charge state &combination"},
            {0, "Monte Carlo calculation of transmission", {
                {41302, "Stripper"}}},
            {0, "Calculators", {
                {93, "&Mathematical  calculator"},
                {18876, "&Physical  calculator"},
                {8899, "&Kinematics  calculator"},
                {10700, "&Evaporation  calculator"},
                {10701, "&Fusion-Residue  calculator"},
                {10703, "&Radiation  residue  calculator"},
                {21480, "M&atrix  calculator"},
                {24183, "Estimated error of mean"},
                {29914, "Ion Mass  calculator"}}}}},

        {0, " &Utilities ", {
            {7017, "Rate && transmission calculation: &batch mode"},
            {11854, "CATCHER utility (ISOL, Fusion-Residual)"},
            {7018, "Stripper foil lifetime"},
            {26226, "KOVA++ for Excel"},
            {21481, "&Range optimizer (Gas cell utility)"},
            {21482, "&Gas pressure optimization for gas-filled dipole"},
            {},
            {0, "Codes", {
                {21479, "&Units Converter"},
                {21478, "&Spectrometric Calculator"},
                {19007, "Assistant to convert &FORTRAN-files to C (v.2)"},
                {},
                {14751, "&BI (search of 2-dimensional peaks)"},
                {14755, "PACE&4 (fusion-evaporation code)"},
                {14756, "P&ACE4 && GEMINI calculations plot "},
                {14758, "MOTER (ray tracing code)"},
                {14759, "MOTER's calculations plot"},
                {},
                {19008, "The code \"CHARGE\""},
                {19009, "The code \"GLOBAL\""},
                {0, "ETACHA4", {
                    {19033, "The code \"ETACHA4\" : Windows interface (beta)"},
                    {19034, "The code \"ETACHA4\" : DOS version"}}},
                {19039, "The code \"GEMINI++\" with its interface"}}},
            {0, "Radioactivity, decays", {
                {19015, "&Proton radioactivity"},
                {19016, "&Alpha decay"},
                {19017, "&Cluster radioactivity"},
                {19018, "&Spontaneous fission"},
                {19019, "&Decay analysis"}}},
            {0, "Reactions utilities", {
                {19005, "Reaction's C&haracteristics"},
                {9198, "Angular Straggling && Rutherford scattering probablities in compound"},
                {19035, "Electromagnetic excitation plots"},
                {19036, "User cross-sections analysis using Abrasion-Ablation model"},
                {19001, "Differential Cross Sections ;   LAB <-> CM converter"},
                {19002, "Create an initial file for nucleon pick-up (beta)"}}},
            {0, "Plots", {
                {19029, "&Plot of Fragment Range in material versus Energy"},
                {19030, "Pl&ot of Fragment Stopping Power (dE/dx) in material versus Energy"},
                {19031, "Plot of Equilibrium Thickness versus Energy"},
                {19032, "Pl&ot of Angular Straggling in material versus Energy"},
                {28848, "Radiation length"}}},
            {0, "ZARL / VEDO / ISOL rates", {
                {26220, "plot: ZARL PAC35 rates"},
                {26221, "plot: ZARL PAC35 beams"},
                {26222, "link: ZARL PAC35 rates"},
                {},
                {26223, "plot: VEDO rates (v.1.07)"},
                {26224, "plot: VEDO beams (v.1.07)"},
                {26225, "link: VEDO (v.1.06)"},
                {26229, "Location of \"VEDO\" isotopes"},
                {},
                {26230, "plot: ISOL rates"},
                {26231, "link: ISOL rates features"}}},
            {0, "ZARL / Europe / RIKEN primary beam lists", {
                {26240, "link: ZARL Primary Beam List"},
                {26241, "link: European Primary Beam List"},
                {26242, "link: RIKEN Primary Beam List"}}},
            {0, "Set-up utilities", {
                {19977, "Twinsol (solenoid) utility"},
                {19978, "VEDO mass table converter to KOVA++ kme file"},
                {16220, "Calculation of Angle on the KOVA&3 target"},
                {16223, "MSP-144 utility"}}}}},

        {0, " 1D-&Plot ", {
            {0, "B&lock selection distributions", {{36301, "Target"}, {36302, "Stripper"}}},
            {0, "&Angular distributions", {{36801, "Target"}, {36802, "Stripper"}}},
            {0, "&Horizontal (X) space  distributions", {{37301, "Target"}, {37302, "Stripper"}}},
            {0, "&Vertical (Y) space  distributions", {{37801, "Target"}, {37802, "Stripper"}}},
            {0, "&Momentum distributions", {{38301, "Target"}, {38302, "Stripper"}}},
            {0, "Ener&gy distribution", {{38801, "Target"}, {38802, "Stripper"}}},
            {0, "Total Kinetic Energy distributions", {{39301, "Target"}, {39302, "Stripper"}}},
            {0, "Electrostatic rigidity distributions", {{39801, "Target"}, {39802, "Stripper"}}},
            {0, "Beam and Setting fragment charge state distributions", {{40301, "Target"}, {40302, "Stripper"}}},
            {},
            {0, "Debug distributions", {{40802, "Stripper"}}},
            {11853, "Debug information"},
            {},
            {18883, "Brho selection plot"},
            {18884, "Wedge selection plot"},
            {},
            {0, "Isomeric Gamma spectrum", {
                {18886, "Plot"},
                {18887, "File"}}},
            {36299, "Transmission characteristics"},
            {18888, "&Range distributions"},
            {18889, "&Charge distributions"},
            {18904, "A&verage Ionic charge plot"},
            {},
            {18901, "Cr&oss Section distributions"},
            {0, "Systematic distributions", {
                {18905, "&Q-gg distributions"},
                {18906, "Q-&g  distributions"},
                {18907, "&dBE  distributions"},
                {18903, "&dBEsn  distributions"},
                {},
                {8905, "Q-gg vs CS"},
                {8906, "Q-g  vs CS"},
                {8907, "dBE vs CS"},
                {8908, "dBEsn vs CS"}}},
            {18979, "Velocity after reaction / TKE(for fission)"}}},

        {0, " 2D-Plot ", {
            {29010, "Plot &dE-TOF"},
            {29011, "Plot TKE-&TOF"},
            {29012, "Plot dE-TK&E"},
            {29013, "P&lot dE-dE2"},
            {29014, "Plot dE-&X"},
            {29015, "Plot dE-&Y"},
            {29016, "Plot TKE-X"},
            {29017, "Plot TKE-Y"},
            {29018, "Plot T&OF-X"},
            {29019, "Plot TO&F-Y"},
            {29020, "Plo&t X-Y"},
            {29021, "Plo&t X-X2"},
            {29022, "Plot &Z-A/Q"},
            {29023, "Plot Z vs A-&2Q"},
            {29024, "Plot Z vs A-&3Q"},
            {29025, "Plot &Range-X"}}},

        {0, " &Databases ", {
            {18909, "AME && properties: &View, Edit"},
            {0, "AME && properties: Plots", {
                {18911, "&S 1n"},
                {18912, "S 2&n"},
                {18913, "S &1p"},
                {18914, "S &2p"},
                {18915, "&Q alpha"},
                {18916, "&Beta- decay"},
                {18917, "&Beta+ decay"},
                {18918, "&T 1/2"},
                {18919, "&Mass Excess"},
                {18920, "&Binding energy"},
                {18921, "B&inding energy per A"},
                {18922, "S &d"},
                {18923, "S 3&He"},
                {18924, "S &t"},
                {18925, "\"Stabilty\" plot"},
                {0, "D (separation energy derivatives)", {
                    {18926, "D n"},
                    {18927, "D n (odd)"},
                    {18928, "D n (even)"},
                    {18929, "D n a"},
                    {18930, "D n b"},
                    {18931, "D p"},
                    {18932, "D p (odd)"},
                    {18933, "D p (even)"},
                    {18934, "D p a"},
                    {18935, "D p b"},
                    {18936, "Dnp + Dpb"}}},
                {0, "P (pairing energies)", {
                    {18937, "P n"},
                    {18938, "P p"},
                    {18939, "P d"}}}}},
            {29910, "Isomer database"},
            {29914, "Ionization energy database"},
            {29915, "Decay Branching Ratio database"}}},

        {0, " &Help ", {
            {14210, "&Contents"},
            {14230, "How to use &help"},
            {0, "View of spectrometers", {
                {14235, "KOVA at GANIL"},
                {16449, "M5678 at FLNR/JINR"},
                {16499, "R2600 at ZARL/QNU"},
                {16231, "RIPS at RIKEN"},
                {16233, "RIBF at RIKEN"},
                {16234, "FRS at RIKEN"},
                {16232, "MARS at TAMU"}}},
            {},
            {14243, "Update My Documents\\KOVA with last installation user files"},
            {14240, "Check for the &new version"},
            {14241, "Contact to us"},
            {0, "Our web-sites", {
                {14250, "KOVA++ home page"}}},
            {0, "Partner sites", {
                {14252, "NRV - Low Energy Nuclear Knowledge Base (Dubna)"}}},
            {},
            {14220, "&About..."}}}};
    return menu;
}

const std::vector<Tool>& MainTools()
{
    static const std::vector<Tool> tools = {
        {24332, "open"}, {24333, "save"}, {},
        {18018, "settings"}, {18900, "plotoptions"}, {},
        {19706, "spectrometer"}, {28881, "optics"}, {},
        {18820, "mechanism"}, {},
        {19901, "tune"}, {18859, "goodies"}, {},
        {18876, "atom"}, {8899, "kinematics"}, {10700, "evaporation"}, {21479, "units"}, {10703, "radiation"},
        {93, "calculator"}, {},
        {14755, "pace"}, {21478, "orvand"}, {19008, "charge"}, {19009, "global"}, {19033, "etacha"}, {},
        {18885, "envelope"}, {18870, "area"}, {18871, "all"}, {18872, "again"}, {18875, "erase"}, {},
        {36289, "selection"}, {36290, "angular"}, {36291, "horizontal"}, {36292, "vertical"}, {36294, "energy"},
        {36297, "chargestate"}, {},
        {18883, "brho"}, {18884, "wedge"}, {},
        {11855, "montecarlo"}, {},
        {14250, "web"}};
    return tools;
}

static QMenu* SubMenu(const QMenuBar& bar, int menu, int place)
{
    return bar.actions().at(menu)->menu()->actions().at(place)->menu();
}

QMenu* GroupMenu(const QMenuBar& bar, int group)
{
    if (group == MonteCarloGroup) return SubMenu(bar, 4, 7);
    return SubMenu(bar, 6, group < 9 ? group : 10);    // a separator stands before the last group
}

QMenu* ToolMenu(const QMenuBar& bar, int id)
{
    if (id == 11855) return GroupMenu(bar, MonteCarloGroup);
    return id >= 36289 && id <= 36297 ? GroupMenu(bar, id - 36289) : nullptr;
}

void FillGroupMenus(const QMenuBar& bar, Commands& commands, const std::vector<PlacedBlock>& blocks)
{
    for (int group = 0; group < GroupCount; ++group) {
        QMenu* menu = GroupMenu(bar, group);
        // The target and stripper entries are part of the table and stay.
        const int first = BlockCommand + BlockCommandsPerGroup * group + 2;
        QAction* const stripper = commands.Action(first - 1);    // whose rule holds for the whole menu
        for (QAction* action : menu->actions())
            if (action->data().toInt() >= first) menu->removeAction(action), action->deleteLater();
        for (int i = 0; i < static_cast<int>(blocks.size()) && i < LongestBlockMenu; ++i) {
            // Names that users give may hold an "&", which would underline the next letter.
            auto* entry = menu->addAction(QString::fromStdString(blocks[i].name).replace("&", "&&"));
            const int id = first + i;
            entry->setData(id);
            entry->setEnabled(blocks[i].enabled && commands.IsAllowed(id));
            if (blocks[i].enabled) QObject::connect(stripper, &QAction::enabledChanged, entry, &QAction::setEnabled);
            QObject::connect(entry, &QAction::triggered, &commands, [&commands, id] { commands.Run(id); });
        }
        menu->menuAction()->setEnabled(HasAllowedEntry(*menu));    // the button in the tool bar follows
        QObject::connect(stripper, &QAction::enabledChanged, menu->menuAction(), &QAction::setEnabled,
                         Qt::UniqueConnection);
    }
}
