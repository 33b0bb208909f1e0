#include "services/telemetry/calibration/pictures.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::telemetry {

Result<std::vector<MinimapSnapshot>> calibration_pictures_of_game(const settings::Settings&, const TelemetrySession&,
                                                                  std::uint64_t) {
    return missing<"calibration: pictures of a match", std::vector<MinimapSnapshot>>();
}

}
