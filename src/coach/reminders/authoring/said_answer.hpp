#pragma once
#include "coach/reminders/authoring/authoring_state.hpp"

// What the player says or types in place of pressing a button: "mid", "the enemy's", "half a minute"
namespace tarnivel::coach {

const ClarifyChoice* said_choice(const PendingDialogue& dialogue, std::string_view text);

// "When I'm back", without anything that he wants to hear then: the moment as a phrase, of what the program has read in
// the text. Empty for all else.
std::string said_moment(std::string_view text, const Json& reading);

// For fill_numeric_slots; null where it isn't one number, or several are open
Json said_number(const PendingDialogue& dialogue, std::string_view text);

bool says_yes(std::string_view text);
bool says_no(std::string_view text);

}
