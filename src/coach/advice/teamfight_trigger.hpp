#pragma once
#include <cstdint>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// What the records of a fight around a great monster say of it: the question to the backend, its answer, and whether
// the player may act on that answer now.
namespace tarnivel::coach {

struct TeamfightEpisode {
    std::string episode_id, trigger_type;
    std::string area;  // "baron", "dragon", "herald" or "voidgrubs"
    std::uint64_t observed_at_ms = 0;
    double game_time_sec = 0;
    std::uint64_t local_kill_count = 0, ally_count = 0, enemy_count = 0;
};

// Puts the episode into the context of a question, and into the answer.
void build_teamfight_context(const TeamfightEpisode& episode, Json& context);
void teamfight_episode(const TeamfightEpisode& episode, Json& taskbar);

// Puts "teamfight_readiness_v1" into the answer: "can_take", "wait_for_team", "watch" or "do_not_take", by the status
// that is shown; "unknown" where that is about something else, or one of them is too old.
void evaluate_teamfight_trigger(const TeamfightEpisode& episode, Json& taskbar, const Json& status,
                                std::uint64_t now_ms);

}
