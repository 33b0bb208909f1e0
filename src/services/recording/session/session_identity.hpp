#pragma once
#include <cstdint>
#include <optional>
#include <string>

namespace tarnivel::bridge {
class BridgeState;
}
namespace tarnivel::live_client {
struct LiveMatchIdentity;
}

namespace tarnivel::recording {

// Whose match a recording shows. It is bound when the recording begins and never changes.
struct SessionIdentity {
    std::string user_scope;
    std::string account;
    std::optional<std::int64_t> game_id;
};

enum class IdentityMatch { matched, undecided, mismatch };
// Whether what is known of the other, at this moment, is the recording's own. Only `matched` may be written into it.
IdentityMatch recording_identity_check(const SessionIdentity& session, const SessionIdentity& other);

SessionIdentity current_recording_identity(const bridge::BridgeState& bridge);
SessionIdentity identity_of_snapshot(const live_client::LiveMatchIdentity& identity);

}
