#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "base/game/game_phase.hpp"
#include "services/bridge/service_context.hpp"

// For whom telemetry works, and when it may. All of this is cheap enough to be asked for every line of a package.
namespace tarnivel::telemetry {

std::string_view release_channel();  // "beta" or "stable"

// Who is signed in. Nobody, while the settings and the rest of the program disagree about that.
struct TelemetrySession {
    std::string user;  // the scope key, as in the settings
    std::string token;
    bool operator==(const TelemetrySession&) const = default;
};
std::optional<TelemetrySession> current_telemetry_session(const settings::Settings& settings);

// The same with the League account, whose matches they are; nobody without one
struct TelemetryScope {
    TelemetrySession session;
    std::string account;
    bool operator==(const TelemetryScope&) const = default;
};
std::optional<TelemetryScope> telemetry_identity_scope(const settings::Settings& settings);

bool gameflow_phase_allows_telemetry(GamePhase phase);  // no match begins or runs

// Whether the player allows that his matches are sent: by his choice on telemetry, and by the switch of the recording.
bool player_allows_telemetry(const settings::Settings& settings, std::string_view user);

// Whether what was begun for a player may go on now. Packing needs his League client; a transfer only ends when
// somebody else's is there.
bool telemetry_still_permitted(const bridge::ServiceContext& context, const TelemetryScope& begun_for);
bool telemetry_upload_allowed(const bridge::ServiceContext& context, const TelemetryScope& begun_for);

// Whether a running match may be looked at for telemetry
bool game_telemetry_capture_allowed(const settings::Settings& settings);

}
