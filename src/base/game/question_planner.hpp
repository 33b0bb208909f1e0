#pragma once
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel {

// What a player's words ask for, {family, objective, …}, by the plain words of resources/service/questions.json. What
// fits none of its plans is "not_question". The facts of his match tell which enemies he may mean.
Json plan_question(std::string_view words, const Json& match_facts = {});

}
