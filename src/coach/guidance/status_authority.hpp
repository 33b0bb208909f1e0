#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include "coach/guidance/action_decision.hpp"

// Decides which status is shown. A call to act must have been seen twice; what is shown keeps its number until
// something else is.
namespace tarnivel::coach {

struct StatusAuthorityMemory {
    Json last_payload;  // as it was shown; null when nothing is
    std::uint64_t since_ms = 0, issued_at_ms = 0, last_now_ms = 0;
    std::uint64_t revision = 0;
    std::uint64_t distinct_observations = 0;
    std::string epoch;
    std::string surface_key, signature, last_observation_key;
    bool last_copy_unconfirmed = false;
};

struct StatusAuthorityInput {
    std::string_view role;
    std::string_view epoch;  // names the match and what else must stay the same
    std::string_view observation_key;
    std::uint64_t observed_at_ms = 0, fresh_for_ms = 0, now_ms = 0;
    double game_time = 0;
    bool skip_stabilization = false;
};

// The status to show; null when none is.
Json decide_status_authority(StatusAuthorityMemory& memory, Json status, const StatusAuthorityInput& input);

// Nothing is shown any more. The new number.
std::uint64_t note_native_clear(StatusAuthorityMemory& memory, std::uint64_t now_ms);
Json status_authority_epoch_json(const StatusAuthorityMemory& memory);

// Whether a status carries the decision that is shown, and its call to act still holds.
bool status_authority_revision(const StatusAuthorityMemory& memory, const Json& status, std::uint64_t now_ms);

}
