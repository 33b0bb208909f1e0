#pragma once
#include <string>
#include <string_view>

namespace tarnivel::bridge {
class BridgeState;
}

// Whose matches are meant when nobody is named.
namespace tarnivel::match_history {

// The player whose League client is connected; while none is, the last one who was, for the person who is signed in.
// Empty when neither is known. Reads the match database.
std::string resolve_current_puuid(const bridge::BridgeState& state);

// Under which key a player's matches are stored; without a player "legacy:unbound".
std::string stored_account_key(std::string_view puuid);

}
