#pragma once
#include "base/core/json.hpp"

// Lessons about a champion: rules with a `championBook` that says for whom they are, and a branch for each sentence.
namespace tarnivel::coach {

// Older lessons said for whom they are in the conditions of their branches. Other rules stay as they are.
void parse_champion_book(Json& rule);

// A rule that was made of one sentence belongs to the same book. What that says already isn't asked again.
void import_champion_book(Json& sentence, const Json& lesson);

}
