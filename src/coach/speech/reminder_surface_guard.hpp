#pragma once
#include <string_view>
#include "base/core/json.hpp"

// The overlay may change the player's reminders only in small ways: rules with branches belong to the main window, and
// what lights up is left alone while a match runs. `library` and `action` are the documents that pages know.
namespace tarnivel::coach {

bool rule_uses_in_game_light(const Json& rule);

// For a list of rules that takes the place of another; switching a rule on or off is always allowed.
bool rules_change_touches_branches(const Json& expected, const Json& rules);
bool rules_change_touches_light(const Json& expected, const Json& rules);

// For what is done to the library: "delete", "import_pack", "import_official_pack" and "move_rule"
bool library_action_touches_branches(const Json& library, const Json& action);
bool library_action_touches_light(const Json& library, const Json& action);

bool text_asks_for_light(std::string_view text);

}
