#pragma once
#include <optional>
#include "base/core/json.hpp"

namespace tarnivel::reader {

// What the player's `text` asks to be reminded of, in the words in which the program takes conditions; a number that he
// left out stays open. "defaultFields" names the text where he said none. Nothing for what isn't understood.
std::optional<Json> read_reminder(const Json& question);

// "Baron’s up" is English, whatever its apostrophe is.
std::string_view language_of(std::string_view said);

// Whether he wants to be told something when its time has come, be it what no reminder can know
bool asks_for_reminder(std::string_view text);

}
