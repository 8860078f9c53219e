#include "calculators/decay/clusterradlg.h"

#include "calculators/figures.h"
#include "nucdata/decay/clusterdecay.h"
#include "platform/options.h"

#include <QtWidgets>

TClusterRADlg::TClusterRADlg(Host host)
    : DecayDialog(host, "Cluster Radioactivity"),
      cluster(Options().clusterZ, std::max(Options().clusterA - Options().clusterZ, 0))
{
    OptionRecord& options = Options();
    RestoreOnCancel(options.clusterZ, options.clusterA);
    Edit(Excitation, "0-9. -", 15);
    SetText(Excitation, "0");
    On(Excitation, [this] { CheckNucleus(); });
    Button(ChooseCluster, "Choose");
    On(ChooseCluster, [this] {
        if (TCNSDlg(Here(), cluster, "Cluster", ChartButton::None).exec()) CheckNucleus();
    });

    Open({{Rows({{NucleusBox("Parent")},
                 {Beside({"Excitation energy", Control(Excitation), "MeV"})},
                 {Group("Cluster (Lighter product)", {{Figure(Label(ClusterName)), Beside({Control(ChooseCluster)})}})},
                 {Group("Residue (Heavier product)", {{Figure(Label(ResidueName))}})}}),
           Rows({{Group("Energies", {{MassSourceRow()},
                                     {Gap(), "Value [MeV]"},
                                     {"Q_cluster", Figure(Label(QCluster))},
                                     {"Q_cluster - CB", Figure(Label(OverBarrier))},
                                     {ClassMarkers(Bound)}})},
                 {CodeBox("1 - proton_f", options.clusterCode, options.clusterRadius)},
                 {Group("Lifetime", {{Gap(), "L   ", "Log10[ T1/2(sec) ]"},
                                     {"cluster emission  ", "0", Figure(Label(FirstResult))}})}}),
           ReferenceTable()}});
}

QWidget* TClusterRADlg::ReferenceTable()
{
    return Add(Table, Group("Phys. Rev. C 79, 064616 (2009)",
                            {{"parent", "cluster", "R, fm", "measured\nlog10 T1/2"},
                             {"222Ra", "14C", "1.0475", "11.01"},
                             {"226Th", "18O", "1.075", "> 15.3"},
                             {"228Th", "20O", "1.025", "20.87"},
                             {"231Pa", "23F", "1.00", "> 24.61"},
                             {"230U", "22Ne", "1.04", "> 18.2"},
                             {"232U", "24Ne", "0.99", "21.05"},
                             {"234U", "26Ne", "1.01", "25.06"},
                             {"236Pu", "28Mg", "0.981", "21.67"},
                             {"238Pu", "30Mg", "0.986", "25.70"},
                             {"242Cm", "34Si", "0.981", "23.24"},
                             {"With these radii code 1 (proton_f)\nreproduces the half-lives (sec)."}}));
}

void TClusterRADlg::accept()
{
    Options().clusterZ = cluster.GetZ();
    Options().clusterA = cluster.GetA();
    DecayDialog::accept();
}

void TClusterRADlg::OnNucleusValid()
{
    const ClusterDecay decay = CalcClusterDecay(nucleus, cluster, Number(Excitation));
    SetText(ClusterName, cluster.GetName());
    SetText(ResidueName, decay.residue ? decay.residue->GetName() : "wrong");
    ShowFigure(*this, QCluster, "%.2f", decay.q_MeV);
    ShowFigure(*this, OverBarrier, "%.2f", decay.overBarrier_MeV);
    ShowFigure(*this, FirstResult, "%.2f", decay.logHalfLife);
    Show(FirstResult, decay.barrierClass == 0);
    ShowClass(Bound, decay.barrierClass);
}
