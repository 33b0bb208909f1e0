#pragma once
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::match_store {

// Remembers whose League client was connected while this person was signed in (the user scope key), with a small
// profile, so that it can be shown while no client runs. A failure is only logged.
void remember_last_connected_account(std::string_view user_scope_key, const Json& summoner);

}
