/*
 * Picks the usable health ratios in the order given; what fails is left out, so an index in the
 * result doesn't point back at its observation.
 */
#include "services/sidecar/observations.hpp"

namespace tarnivel::sidecar {

static constexpr double least_confidence = 0.65;

std::vector<double> confident_hp_ratios(std::span<const Json> observations) {
    std::vector<double> ratios;
    for (const Json& observation : observations) {
        const auto confidence = observation["confidence"].as_f64(), ratio = observation["hp_ratio"].as_f64();
        // A ratio of 1.02 is dropped, not clamped.
        if (confidence && *confidence >= least_confidence && ratio && *ratio >= 0 && *ratio <= 1)
            ratios.push_back(*ratio);
    }
    return ratios;
}

}
