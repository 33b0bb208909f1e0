#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// Lessons about a champion: rules with a `championBook` that says for whom they are, and a branch for each sentence.
namespace tarnivel::coach {

// Older lessons said for whom they are in the conditions of their branches. Other rules stay as they are.
void parse_champion_book(Json& rule);

// A rule that was made of one sentence belongs to the same book. What that says already isn't asked again.
void import_champion_book(Json& sentence, const Json& lesson);

// Makes it a lesson for somebody else.
void merge_champion_book(Json& lesson, Json book);

// What the player has made of a lesson's sentences: {id, subtitle, spoken} for each branch, where one without `spoken`
// is only shown. Fails with "invalid_teaching_book", or with "reminders_changed" when they belong to other branches.
Result<> apply_teaching_line_edits(Json& lesson, const Json& lines);

// A sentence of one of the program's own lessons as a rule of a match. Unlike those of the player's rules it keeps its
// id. Nothing for one without.
std::optional<Json> expand_book_branch(const Json& lesson, const Json& branch);

// Tells books apart by their text, up to its "@", and by whom they are for.
std::string book_identity_digest(std::string_view base_text, const Json& book);

}
