#pragma once
#include "base/core/json.hpp"

// Every program of the player may change settings by a message to the local server. What such a patch may hold: members
// that this program knows, with values as they belong there, so that no sender can fill the settings file. Pages use
// commands, and keep there what they like. What is no object is left for the change itself to refuse.
namespace tarnivel::commands {

Json known_visuals(const Json& patch);
Json known_shortcuts(const Json& patch);
Json known_auto_config(const Json& patch);

}
