#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include "services/bridge/lcu_connection.hpp"

namespace tarnivel::bridge {
class BridgeState;
}

// Fetching a match history takes a while. Meanwhile another account may sign in, or a match begin: then what was
// fetched is dropped.
namespace tarnivel::match_history {

enum class AccountBinding : std::uint8_t {
    bound,
    not_ready,  // the client hasn't said yet who plays
    changed,    // somebody else plays, or a match has begun
};
AccountBinding account_binding_state(const bridge::BridgeState& state, std::string_view puuid);

struct BoundAccount {
    std::string puuid;
    bridge::LcuConnection connection;
};
bool account_still_bound(const bridge::BridgeState& state, const BoundAccount& account);

}
