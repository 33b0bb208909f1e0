#include "coach/facts/turret_plates.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

std::optional<Json> track_turret_plates(TurretPlateTracker&, const Json&, const Json&, std::string_view,
                                        std::uint64_t) {
    return missing<"facts: plates of towers">();
}

}
