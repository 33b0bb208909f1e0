#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// The short instruction that a jungler gets for the next seconds.
namespace tarnivel::coach {

// In the order of the numbers under which calls are stored
enum class JungleCallKind : std::uint8_t {
    gank,
    countergank,
    rescue,
    objective_go,
    objective_risk,
    gank_almost,
    self_state,
    gank_skip,
    ally_changed,
    wave_short,
    objective_almost,
    objective_skip
};
std::string_view jungle_call_kind_name(JungleCallKind kind);  // "gank", …
bool is_pressing_jungle_call(std::string_view kind);          // right at this moment or not at all

struct JungleCall {
    JungleCallKind kind = JungleCallKind::gank;
    std::optional<std::string> lane;       // "top", "mid" or "bot"
    std::optional<std::string> objective;  // of calls about great monsters
    std::string instance;                  // names the situation that the call is about
    std::uint64_t observed_at_ms = 0, expires_at_ms = 0;
};

struct JungleCallState {
    std::optional<std::int64_t> game_id;
    std::optional<JungleCall> active_call;
};

// The call that holds now
const JungleCall* active_jungle_call(const JungleCallState& state, std::uint64_t now_ms);

// Whether a notice's call is still that one
bool match_jungle_call_event(const JungleCallState& state, const Json& call, std::uint64_t now_ms);

// What a tick has changed: a new call, and why it is held back if it is.
struct JungleCallEvent {
    std::string reason_kind;  // "entered", "escalated" or "follow_up"
    JungleCall call;
    std::string call_event_id;
    std::optional<std::string_view> skip_reason;
};
struct JungleCallMoment {
    std::optional<std::int64_t> game_id;
    std::string_view role;
    double game_time = 0;
    std::uint64_t now_ms = 0;
};
std::optional<JungleCallEvent> evaluate_jungle_call(JungleCallState& state, const JungleCallMoment& moment,
                                                    const Json& status);

Json build_jungle_call_event(const JungleCallEvent& event);                 // "jungle_call_event_v1"
Json jungle_call_json(const JungleCallState& state, std::uint64_t now_ms);  // null without a call that holds

}
