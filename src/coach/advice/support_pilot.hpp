#pragma once
#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json_fields.hpp"

// The support decision pilot: the backend may advise a support at the moments when he has a real choice, such as after
// he has left the base, or when his lane can do without him. It is on only while the backend says so. Here is what is
// seen of such a moment, and how often and how long advice on it may be asked for.
namespace tarnivel::coach {

// What the sidecar saw of the support and his lane. Everything unknown is nothing.
struct SupportPilotObservation {
    std::string window_key;  // the game's id: another one is another match
    double game_time = 0;
    Json fact;  // for the backend
    double own_health = 0;
    bool is_dead = true, enemy_is_near = false;
    std::optional<bool> in_base;
    std::optional<bool> may_leave_lane;
    std::optional<std::string> comparison_revision;  // changes when the situation on the lane does
};

struct SupportPilotInputs {
    std::string window_key;
    double game_time = 0;
    std::string_view champion, team;
    const Json& self;         // self_resource_frame()
    const Json& observation;  // the sidecar's, or null
    std::uint64_t now_ms = 0;
};
SupportPilotObservation observe_support_pilot(const SupportPilotInputs& inputs);

// "base_departure_strategy" or "leave_lane_strategy", and when it was noticed
struct SupportPilotEvent {
    std::string kind;
    std::uint64_t at_ms = 0;
};

inline constexpr std::uint64_t quiet_after_fight_ms = 5'000;

// A part of the coach's live state, under its lock.
struct SupportPilotState {
    std::uint64_t enabled_until_ms = 0;  // the backend's word; the only member that outlives its match
    std::uint64_t hold_until_ms = 0;     // quiet while the player fights

    std::optional<SupportPilotObservation> observation;  // the last
    std::uint64_t observed_at_ms = 0;
    std::string dependency_fingerprint;  // of that observation, for the backend

    std::vector<SupportPilotEvent> pending_events;
    std::optional<double> entered_base_at;  // game time
    Json departure;                         // "baseTransition": the last time he left the base; else null
    Json revision_change;                   // "comparisonTransition": the last change on the lane; else null

    std::set<std::string, std::less<>> spent_windows;  // advice was asked for already
    std::vector<std::uint64_t> shown_at_ms;            // the oldest first
    Json shown;                                        // the last decision that the player saw
};

// 16 hexadecimal digits that stand for a document, from its text
std::string support_pilot_revision(std::string document);

// Null unless he was seen in the base before.
Json support_departure_record(const std::optional<double>& entered_at, double departed_at);
Json compact_task_records(const Json& tasks_by_id);  // a list of what the tasks ask for

// Whether advice may be shown now. Forgets what was shown long ago.
bool support_pilot_window_open(SupportPilotState& pilot, std::uint64_t now_ms);
// "support_live_decision_v1" for a request; nothing when now is no time for one. A window's id is good for one block.
// Who sends it adds the player's `accountKey`, which the answer must repeat.
std::optional<Json> take_support_pilot_block(SupportPilotState& pilot, std::string_view strategy,
                                             std::string_view window_id, std::uint64_t now_ms);
// The same without any conditions, for requests that only prepare the backend; nothing without an observation.
std::optional<Json> build_support_pilot_block(const SupportPilotState& pilot, std::string_view window_id);

// Events are forgotten after ten seconds, and those of the lane when he must stay there and nothing holds.
void prune_support_pilot_events(std::vector<SupportPilotEvent>& events, std::uint64_t now_ms, bool may_leave_lane,
                                bool revision_holds);

// Whether the answer's decision still fits what is seen. The block is the request's.
bool accept_support_pilot_response(const SupportPilotState& pilot, const Json& block, const Json& decision,
                                   std::uint64_t requested_at_ms, std::uint64_t now_ms);

// Whether both have each of these alike, or neither has it
bool agree_on(const Json& a, const Json& b, Keys keys);

std::optional<std::uint64_t> support_pilot_delivery_game_time_ms(const SupportPilotState& pilot);
bool has_pilot_record_id(const Json& decision);

}
