#include "services/sidecar/lane_pressure.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::sidecar {

Json sidecar_lane_pressure(const Json&, std::optional<std::uint64_t>) {
    return missing<"sidecar: pressure on the lanes", Json>();
}

void record_lane_pressure_sample(LanePressureWindow&, std::uint64_t, std::string_view, const Json&) {
    missing<"sidecar: pressure on the lanes">();
}

Json lane_priority_summary(const LanePressureWindow&, std::uint64_t) {
    return missing<"sidecar: pressure on the lanes", Json>();
}

}
