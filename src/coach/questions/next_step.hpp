#pragma once
#include "coach/facts/coach_live_context.hpp"
#include "coach/questions/live_answer.hpp"

namespace tarnivel::coach {

// "What do I do now?", by what the moment calls for: who is upon him, then his purse, the great monsters, the lanes
LiveAnswer answer_next_step(const CoachLiveContext& context, const Json& facts, const Json& purchase,
                            std::string_view locale, std::uint64_t now_ms);

// Whether to fight those who are upon him; nothing where nobody is
std::optional<LiveAnswer> answer_fight_here(const CoachLiveContext& context, std::string_view locale);

// "Then go back to your lane", for who is dead
std::string todo_after_respawn(const CoachLiveContext& context, std::string_view locale);

// On the Howling Abyss, where all are in one lane: to fight or to wait
LiveAnswer answer_next_step_on_abyss(const CoachLiveContext& context, std::string_view locale);

// "Split or group?", "engage or poke?": by who would win a fight of all who live
LiveAnswer answer_whether_to_group(const CoachLiveContext& context, std::string_view locale);

}
