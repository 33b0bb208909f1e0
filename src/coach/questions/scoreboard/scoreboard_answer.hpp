#pragma once
#include "coach/questions/scoreboard/score_question.hpp"

namespace tarnivel::coach {

// What the game tells everybody: who is ahead, levels, items, farm, and how long something takes
LiveAnswer answer_scoreboard(const ScoreQuestion& question);

}
