#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "coach/facts/coach_live_context.hpp"
#include "coach/questions/live_answer.hpp"

// Answers that need no judgement: what the coach has noted, for who would rather ask than look. A target is the id of a
// player of the match's facts; empty for none.
namespace tarnivel::coach {

// Seconds until his Flash is back, as the player has reported it; none while nobody has seen him use it
std::optional<double> flash_down_for(const CoachLiveContext& context, const Json& player, std::uint64_t now_ms);

// Whether the enemy whom the plan names has Flash; of several, and where it names none, whose Flash is down
LiveAnswer answer_flash(const CoachLiveContext& context, const Json& facts, const Json& plan, std::string_view locale,
                        std::uint64_t now_ms);

// Where an enemy is or was seen last; their jungler, unless another one is named
LiveAnswer answer_whereabouts(const Json& facts, std::string_view target, std::string_view locale);

// How long he is dead; where he is when he isn't
LiveAnswer answer_respawn(const Json& facts, std::string_view target, std::string_view locale);

// Who of a side, "ally" or "enemy", is dead, and for how long; for who asks about the living, first how many those are
LiveAnswer answer_dead(const Json& facts, std::string_view side, bool asks_who_lives, std::string_view locale);

// What to do next, by the player's tasks ("quest_runtime_state_v1"); none without a task
std::optional<LiveAnswer> answer_next_task(const Json& quest_state, std::string_view locale);

}
