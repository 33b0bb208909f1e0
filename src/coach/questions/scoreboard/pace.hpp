#pragma once
#include "coach/questions/scoreboard/score_question.hpp"

// How long something takes if it goes on as until now, for who asks when he has it
namespace tarnivel::coach::scores {

LiveAnswer with_time_to_level(const ScoreQuestion& question, const LivePlayer& player, std::uint64_t level,
                              LiveAnswer answer);
LiveAnswer with_time_to_earn(const ScoreQuestion& question, std::int64_t gold, LiveAnswer answer);

}
