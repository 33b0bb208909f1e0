#pragma once
#include "base/core/async.hpp"
#include "base/core/json.hpp"

namespace tarnivel::lcu {

struct ClientLink;

// The page as the client takes it, or "rune_page_missing_import_data".
Result<Json> build_rune_page_body(const Json& plan, bool english);

// Writes the plan's runes into the client as the program's own page: over the one that it wrote last for this account,
// if the player has left that as it was, else as a new page.
Json apply_rune_page(ClientLink& link, const Scope& scope, const Json& plan);

}
