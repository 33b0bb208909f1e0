/*
 * Reads the stored minimap pictures of one match for the session's user. Without an activation it
 * answers with an empty list before it looks for the folder. A failure to find the folder and a
 * failure to read it both become `storage_failed`.
 */
#include "services/telemetry/calibration/pictures.hpp"
#include "services/telemetry/calibration/calibration_session.hpp"
#include "services/telemetry/consent/account_preference.hpp"

namespace tarnivel::telemetry {

Result<std::vector<MinimapSnapshot>> calibration_pictures_of_game(const settings::Settings& settings,
                                                                  const TelemetrySession& session,
                                                                  std::uint64_t game_id) {
    if (!calibration_activation(settings, session.user)) return {};
    const auto root = captures_of(session.user);
    auto pictures =
        root ? read_minimap_pictures({*root, session.user, std::to_string(game_id)}) : std::unexpected(root.error());
    if (!pictures) return fail(std::string(storage_failed));
    return pictures;
}

}
