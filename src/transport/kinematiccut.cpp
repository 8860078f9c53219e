#include "nucdata/kinematics.h"
#include "platform/options.h"
#include "transport/convolve.h"
#include "transport/walk.h"

#include <algorithm>

// Fission fragments fly on a sphere: after a cut in momentum only some directions are left. The window of energies that
// pass, widened by all that is not kinematics, cuts the sphere, and with it the angles at the target.
void Walk::CutKinematicsByMomentum(BLOCK& block, const Ccalc& record)
{
    if (!wide || Options().FisMomCutForAngDist == 0) return;
    if (!(block.planes[0].spaceFactor * block.planes[1].spaceFactor > 1e-99)) return;

    if (block.planes[0].spaceFactor * block.planes[1].spaceFactor < 0.999) momentaCut = true;

    const distribution& momenta = block.IsOptical() ? block.momentumOut : block.momentumIn;
    const double spread = 3 * energySpread.GetSigma();
    double low = EnergyFromMomentum(record, momenta.GetLowEdge()) - spread;
    double high = EnergyFromMomentum(record, momenta.GetHighEdge()) + spread;
    // What arrives came from somewhere on the sphere: at least its slowest or fastest fragments pass.
    const distribution& all = kinematics.GetDistribution();
    const double step = std::max((all.GetHighEdge() - all.GetLowEdge()) / (all.GetLastIndex() / 2), 0.01);
    low = std::max(std::min(low, all.GetHighEdge() - step), 0.0);
    high = std::max(high, all.GetLowEdge() + step);

    Scratch::Frame frame(scratch);
    const bool anglesToo = Options().FisMomCutForAngDist == 2;
    // The directions that are left of the sphere, with what the beam and scattering add to them.
    const auto countAngles = [&](int plane) {
        distribution& ofSphere = scratch.Copy(kinematics.GetRowOrColumn(plane));
        const double ions = ofSphere.Integral();
        distribution& angles = scratch.New();
        Convolve(angles, {&ofSphere, &scratch.Copy(kinematics.GetComponent(plane))}, LinearMethod);
        angles.NormalizeIntegral(ions);
        return &angles;
    };
    distribution* anglesBefore[2] = {nullptr, nullptr};
    if (anglesToo)
        for (int plane = 0; plane < 2; ++plane) anglesBefore[plane] = countAngles(plane);

    const double passed = kinematics.CutEnergy(low, high);
    if (!(passed > 0)) {
        block.planes[0].spaceFactor = block.planes[1].spaceFactor = 0;
        return;
    }
    kinematics.ProjectMatrix();
    if (anglesToo && passed < 0.9999)
        for (int plane = 0; plane < 2; ++plane) {
            const distribution& now = *countAngles(plane);
            distribution& initial = Initial(plane).currA;
            for (int i = 0; i <= initial.GetLastIndex(); ++i) {
                const double angle = initial.GetBinX(i);
                const double all = anglesBefore[plane]->Value(angle);
                initial.ScaleBin(i, all > 1e-20 ? std::clamp(now.Value(angle) / all, 0.0, 1.0) : 0);
            }
        }
}
