#pragma once
#include <optional>
#include <vector>
#include "base/core/json.hpp"

// The program's own lessons, as the backend publishes them: cards that teach the first levels of a match-up, paragraph
// by paragraph, and cards for situations later on. Each becomes a lesson as the player's library has them: a rule with
// a `championBook` and a branch for each line. One that isn't well formed is left out and harms no other.
namespace tarnivel::coach {

// {cardId, role, champion, opponent, title, paragraphs}. The details say when a paragraph is spoken, by its id.
std::optional<Json> build_opening_book(const Json& card, const Json& champion_book, const Json& details);

// The rules are for one role, "JUNGLE" or "MID".
std::optional<Json> build_situation_book(const Json& champion_book, Json rules);

// All that a published book has: its own card, then those that stand in for it
std::vector<Json> opening_lessons(const Json& book);
std::vector<Json> situation_lessons(const Json& groups);

// What a match is taught: the lessons of a card and of the answer that it came with
std::vector<Json> match_lessons(const Json& teaching_queue, const Json& response);

}
