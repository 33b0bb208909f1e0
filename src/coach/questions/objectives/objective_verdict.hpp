#pragma once
#include "coach/facts/coach_live_context.hpp"
#include "coach/questions/live_answer.hpp"

namespace tarnivel::coach {

// Whether to fight for a great monster in the running match; "next" is the one that appears next. The session may tell
// the game's version.
LiveAnswer answer_objective_fight(const CoachLiveContext& context, std::string_view objective, std::string_view locale,
                                  std::uint64_t now_ms);
// The same in one word, so that nobody stays or fights for a monster that he would be told to leave. A team gathers
// for what it can't begin yet.
enum class MonsterCall : std::uint8_t { fight, gather, leave };
MonsterCall call_for_monster(const CoachLiveContext& context, std::string_view monster, std::string_view locale,
                             std::uint64_t now_ms);

}
