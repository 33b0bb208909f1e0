#pragma once
#include "base/core/async.hpp"
#include "base/core/json.hpp"

namespace tarnivel::lcu {

struct ClientLink;

// The program's item set for the client, with the plan's blocks, or "item_build_missing_rows".
Result<Json> build_current_item_set(const Json& plan, bool english);

// Sets that the program wrote, also under its earlier name. All others are the player's.
bool is_program_item_set(const Json& item_set);

// Puts the plan's items into the client in place of the program's earlier sets, and beside the game as a file. The
// player's own sets stay as they are.
Json apply_item_set(ClientLink& link, const Scope& scope, const Json& plan);

}
