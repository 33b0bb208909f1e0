#pragma once
#include "coach/facts/damage_kinds.hpp"
#include "coach/questions/scoreboard/score_question.hpp"

// What he thinks of buying, weighed against these enemies and his own damage
namespace tarnivel::coach::strategy {

// Whose damage counts more than the others', of this kind where one is given: the strongest, where he is far ahead
const LivePlayer* fed_enemy(const LiveMatch& match, DamageKind kind = DamageKind::unknown);

LiveAnswer resistance(const ScoreQuestion& question);        // armor or magic resist, and whether against somebody
LiveAnswer resist_or_damage(const ScoreQuestion& question);  // "magic resist or just more damage?"
LiveAnswer penetration(const ScoreQuestion& question);
LiveAnswer tenacity(const ScoreQuestion& question);  // against what holds him
LiveAnswer anti_heal(const ScoreQuestion& question);
LiveAnswer describe_item(const ScoreQuestion& question);  // what it gives, and costs
LiveAnswer items_giving(
    const ScoreQuestion& question);  // "which item gives haste?", "what's the one that revives you?"
// Of the item that he names, or of two; none where nothing speaks for it or against it
std::optional<LiveAnswer> weigh_item(const ScoreQuestion& question);
// Before anything new, what he has paid most of; none where he has begun nothing
std::optional<LiveAnswer> finish_begun_item(const ScoreQuestion& question);

}
