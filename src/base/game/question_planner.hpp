#pragma once
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel {

// What a player's words ask for, {family, objective, …}, by their likeness to known questions; "not_question" where
// that is mere guesswork. A plan that "isDoubtful", or less so "isLikely", may be about something else, which its
// answer has to show; one that "isBare" names something and no more, so that it may go on from the question before; one
// that "mayBeLesson" may ask how the game works, whatever the match. The facts of his match tell which enemies he may
// mean.
Json plan_question(std::string_view words, const Json& match_facts = {});

// "And baron?", "那盲僧呢": it names something and asks nothing itself.
bool is_mere_name(std::string_view words, const Json& match_facts);

// Whether that is surely something to ask the coach, whoever it is about
bool is_for_coach(std::string_view words);

}
