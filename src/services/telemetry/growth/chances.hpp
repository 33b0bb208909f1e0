#pragma once
#include "services/telemetry/growth/live_record.hpp"

// Finds the chances in what a running match tells.
namespace tarnivel::telemetry {

struct ChanceView {
    const Json& snapshot;
    const Json& map;  // who was seen where; null without a sidecar
    std::string_view champion_key;
    Json challenge;  // what the player decided on his training challenge in champion select
};
void advance_chances(LiveRecord& record, const ChanceView& view);

// The coach has told the player to do something, or he has heard a reminder of it.
void note_coach_call(LiveRecord& record, const Json& call, double game_time, std::string_view challenge_decision);
void note_heard_reminder(LiveRecord& record, const Json& decision, double game_time);

// Who is meant by a name in the game's own events
std::optional<std::size_t> event_player(const std::vector<LivePlayer>& roster, const Json& name);
std::int64_t game_ms(double seconds);

}
