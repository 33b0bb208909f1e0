#pragma once
#include <optional>
#include <string_view>
#include "base/game/game_phase.hpp"
#include "services/bridge/live_game_session.hpp"
#include "services/recording/session/recording_session.hpp"

namespace tarnivel::settings {
class Settings;
}

// What may be recorded, and whether there is a match to record. Asked anew every second, so that a change of a setting
// needs no restart.
namespace tarnivel::recording {

bool recording_enabled(const settings::Settings& settings);
bool should_record_video(const settings::Settings& settings);
bool recordings_feed_telemetry(const settings::Settings& settings);  // the player's own switch for it
bool telemetry_collection_allowed(const settings::Settings& settings);
std::optional<CollectionMode> collection_mode(const settings::Settings& settings, bool smooth_mode_applies);

bool recording_collection_gate(const bridge::LiveGameSessionView& view, GamePhase phase, bool has_session);

// The match is over, or another one has begun since the recording did, whose number is given.
bool live_game_session_over(const bridge::LiveGameSessionView& view, std::optional<std::uint64_t> recorded);

}
