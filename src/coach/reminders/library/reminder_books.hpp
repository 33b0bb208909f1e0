#pragma once
#include "base/core/json.hpp"

// Lessons about a champion: rules with a `championBook` that says for whom they are, and a branch for each sentence.
namespace tarnivel::coach {

// Older lessons said for whom they are in the conditions of their branches. Other rules stay as they are.
void parse_champion_book(Json& rule);

}
