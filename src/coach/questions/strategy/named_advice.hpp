#pragma once
#include "coach/questions/scoreboard/score_question.hpp"

// What to do about somebody or something that the player names: the answer weighs that, and not merely the moment.
namespace tarnivel::coach::strategy {

LiveAnswer follow_in(const ScoreQuestion& question);  // "Rell engages, do I follow?", for the next time, too
// "Should I just farm until 16?": with the level, or for his items
LiveAnswer farm_on(const ScoreQuestion& question);
LiveAnswer when_to_group(const ScoreQuestion& question);
LiveAnswer wait_for_friend(const ScoreQuestion& question);  // before a fight
LiveAnswer side_lane(const ScoreQuestion& question);        // who goes there
LiveAnswer splitter(const ScoreQuestion& question);         // whether a friend stays there
LiveAnswer defend_or_push(const ScoreQuestion& question);
LiveAnswer company(const ScoreQuestion& question);  // "Do I stay with my carry or go mid?"
// "Should we give them the next dragon?"
LiveAnswer give_away(const ScoreQuestion& question, std::string_view monster);

}
