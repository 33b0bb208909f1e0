#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <tuple>
#include "base/core/json.hpp"
#include "base/game/roles.hpp"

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
bool is_objective_call(JungleCallKind kind);                  // about a great monster; all others are about a lane

struct JungleCall {
    JungleCallKind kind = JungleCallKind::gank;
    std::optional<std::string> lane;       // "top", "mid" or "bot"
    std::optional<std::string> objective;  // of calls about great monsters
    std::string instance;                  // names the situation that the call is about
    std::uint64_t observed_at_ms = 0, expires_at_ms = 0;
    double game_time = 0;
    std::optional<std::string> cycle;          // which of the monsters of this kind
    std::optional<std::string> reason;         // "numbers_up:2"
    std::optional<std::string> reason_detail;  // "dead" or "home", of an ally who isn't in his lane
    std::string copy_id;                       // of the status that it was read from
};
std::string jungle_call_target(const JungleCall& call);  // the monster, or the lane

// A call that has just begun, and why it is held back if it is.
struct JungleCallEvent {
    std::string reason_kind;  // "entered", "escalated" or "follow_up"
    JungleCall call;
    std::string call_event_id;
    std::optional<std::string_view> skip_reason;
};

struct JungleCallState {
    // Numbers of calls go on as long as the match does, whatever else is forgotten: nobody must hear of two under one.
    std::optional<std::int64_t> numbered_game;
    std::uint64_t sequence = 0;

    std::optional<std::int64_t> game_id;
    MatchRole role = MatchRole::unknown;
    std::optional<double> last_game_time;
    std::optional<JungleCall> active_call;         // of the last tick
    std::optional<JungleCallEvent> pending_event;  // the last one that wasn't held back, until a reminder takes it

    using Target = std::pair<JungleCallKind, std::string>;
    struct TargetTimes {
        std::optional<std::uint64_t> delivered_at_ms, ended_at_ms;
    };
    struct LaneCall {
        std::uint64_t at_ms = 0;
        std::string instance;
    };
    std::set<std::tuple<std::string, JungleCallKind, std::string>> seen_calls;  // by target, kind and instance
    std::map<Target, TargetTimes> target_times;
    std::map<std::string, LaneCall> lane_calls;
    std::set<std::string> go_instances;  // in which the jungler was told to go
    std::map<std::string, std::uint64_t> cycle_counts;
};
void reset_jungle_call_state(JungleCallState& state);

// The call that holds now
const JungleCall* active_jungle_call(const JungleCallState& state, std::uint64_t now_ms);

// Whether a notice's call is still that one
bool match_jungle_call_event(const JungleCallState& state, const Json& call, std::uint64_t now_ms);

struct JungleCallMoment {
    std::optional<std::int64_t> game_id;
    MatchRole role = MatchRole::unknown;
    double game_time = 0;
    std::uint64_t now_ms = 0;
    Json jungler_sighting;  // when and on which side the enemy jungler was last seen; null when that isn't known
};
// What a tick's status changes: a new call, if there is one.
std::optional<JungleCallEvent> evaluate_jungle_call(JungleCallState& state, const JungleCallMoment& moment,
                                                    const Json& status);

}
