#pragma once
#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// Calls of the jungler don't crowd each other. What follows up on a call may wait a moment; anything else is dropped.
namespace tarnivel::coach {

// Of one match
struct JungleCallPacing {
    struct Instance {  // the situation that the last call was about
        std::string lane, name;
        std::uint64_t spoken_at_ms = 0;
    };
    struct FollowUp {
        Json call;
        std::string rule_id;  // of the rule that wants to say it
        std::uint64_t due_at_ms = 0;
    };
    std::set<std::string, std::less<>> spoken;  // event ids
    std::optional<Instance> last_instance;
    std::optional<FollowUp> follow_up;
    std::uint64_t last_spoken_at_ms = 0;
    std::optional<bool> last_was_primary;  // none before the first call
};

// Why a call can't be said now, such as "jungle_call_spacing"; nothing when it can.
std::optional<std::string_view> jungle_call_gate(const JungleCallPacing& pacing, const Json& call, std::uint64_t now_ms,
                                                 double game_time);
// False for a call that can't wait.
bool queue_jungle_follow_up(JungleCallPacing& pacing, const Json& call, std::string_view rule_id);

// Takes the waiting call out when its time has come, or when it no longer is the current one.
struct DueFollowUp {
    JungleCallPacing::FollowUp follow_up;
    bool is_stale = false;
};
std::optional<DueFollowUp> poll_jungle_follow_up(JungleCallPacing& pacing, const Json& current_call,
                                                 std::uint64_t now_ms);
void record_spoken_jungle_call(JungleCallPacing& pacing, const Json& call, std::uint64_t now_ms);

}
