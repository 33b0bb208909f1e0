#include "services/telemetry/calibration/calibration_session.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/telemetry/consent/capabilities.hpp"
#include "services/telemetry/consent/preference_store.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr std::string_view settings_key = "statusCalibration";

// All that must be said yes to, and when that was. The service must have agreed, too.
std::optional<std::string> calibration_consent(const bridge::ServiceContext& context, const TelemetrySession& player) {
    const auto activation = calibration_activation(context.settings, player.user);
    if (!activation || release_channel() != "beta" || !player_allows_telemetry(context.settings, player.user) ||
        !has_capability_grant(context.bridge, player, context.tasks.clock().unix_ms_u64()))
        return {};
    const auto telemetry = read_consent(context.settings, player.user);
    if (!telemetry) return {};
    return fmt::format("{}:{}", telemetry->changed_at_ms.value_or(0), *activation);
}

// After the match, the client no longer names it.
std::int64_t latest_game(const bridge::BridgeState& state) {
    if (const auto game = bridge::current_game_id(state)) return *game;
    return state.inner.lock()->gameflow_game_id.value_or(0);
}

}

std::optional<std::string> calibration_activation(const settings::Settings& settings, std::string_view user) {
    const auto stored = settings.read_setting_value(settings_key);
    const Json& choice = stored["accounts"][user];
    const auto enabled = choice["enabled"].as_bool();
    if (!enabled) return "beta-default-status-calibration-v1";
    const std::string_view id = text_of(choice["activationId"]);
    return *enabled && !id.empty() ? std::optional<std::string>(id) : std::nullopt;
}

Result<> choose_calibration(settings::Settings& settings, std::string_view user, bool enabled, std::uint64_t now_ms) {
    return settings.change_settings([&](settings::SettingsDocument& document) -> Result<> {
        Json changed = document[settings_key];
        changed.member("accounts")
            .set(user, Json::object({{"enabled", enabled},
                                     {"consentVersion", policy::by_hand},
                                     {"activationId", fmt::format("{}:{}", now_ms, random_uuid())},
                                     {"policyVersion", policy::with_pictures},
                                     {"configuredAtUnixMs", now_ms}}));
        document.set(settings_key, std::move(changed));
        return {};
    });
}

bool CalibrationSession::continues(const CalibrationSession& other) const {
    return player == other.player && consent == other.consent && place == other.place;
}

std::optional<std::string> calibrated_game(const bridge::BridgeState& state) {
    if (!is_loading_or_playing(bridge::current_gameflow_phase(state))) return {};
    const auto game = positive(bridge::current_game_id(state));
    return game ? std::optional(std::to_string(*game)) : std::nullopt;
}

std::optional<CalibrationSession> new_calibration_session(const bridge::ServiceContext& context) {
    auto game = calibrated_game(context.bridge);
    auto player = game ? current_telemetry_session(context.settings) : std::nullopt;
    auto consent = player ? calibration_consent(context, *player) : std::nullopt;
    auto root = consent ? captures_of(player->user) : fail("no consent");
    if (!root) return {};
    CapturePlace place{*std::move(root), player->user, *std::move(game)};
    return CalibrationSession{*std::move(player), *std::move(consent), std::move(place),
                              context.tasks.clock().unix_ms_u64()};
}

bool is_still_allowed(const bridge::ServiceContext& context, const CalibrationSession& session) {
    return current_telemetry_session(context.settings) == session.player &&
           calibration_consent(context, session.player) == session.consent &&
           std::to_string(latest_game(context.bridge)) == session.place.game_id;
}

}
