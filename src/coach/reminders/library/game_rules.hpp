#pragma once
#include <memory>
#include <optional>
#include <string>
#include "base/core/json.hpp"
#include "coach/context/tick_view.hpp"

// Which reminder rules hold now. Each answer is an array.
namespace tarnivel::coach {

// Not copied: they are asked for in every tick, and seldom change.
using SharedRules = std::shared_ptr<const Json>;

// Who meets whom in the running match. The tick tells it before it asks for the rules.
void remember_match_context(const bridge::ServiceContext& context, const TickView& tick);

// What is watched in this match: from all decks that hold for the player's champion and role
SharedRules load_game_reminder_rules(const bridge::ServiceContext& context);

// The same for every champion and role: what is watched while there is no match
SharedRules library_rules_for_game(const bridge::ServiceContext& context);

// The list that the player edits, as it is stored: the rules of his deck and those of this match alone
Json library_rules_without_context(const bridge::ServiceContext& context);

// The deck that the player's own changes go to: the first that is switched on and belongs to no creator
struct ReminderLibrary;
std::optional<std::string> primary_applied_deck_id(const ReminderLibrary& library);

}
