#pragma once
#include <optional>
#include "base/core/json.hpp"

namespace tarnivel {

// What the player's `text` asks to be reminded of, in the words in which the program takes conditions; a number that he
// left out stays open. By the plain English of resources/service/reminders.json; nothing for anything else, which the
// program may be able to read itself.
std::optional<Json> read_reminder(const Json& question);

}
