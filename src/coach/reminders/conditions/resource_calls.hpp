#pragma once
#include <compare>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "coach/reminders/conditions/truth.hpp"

// What a laner is told before a great monster appears: go there, or push the wave first. The coach judges each one
// every few seconds; rules hear of it as news, or ask what holds now.
namespace tarnivel::coach {

// Of one match. A cycle is one appearance of a monster: "dragon:300".
struct ResourceCallMemory {
    struct Told {
        bool go = false, push_first = false;
    };
    std::map<std::string, Told, std::less<>> told;  // by cycle
    std::set<std::string, std::less<>> go_cycles;   // where "go" was ever right
    std::optional<std::vector<Json>> readings;      // the last ones, without those that contradict each other
    std::vector<std::string> contradicted;          // monsters
    std::uint64_t observed_at_ms = 0;
    bool unavailable = false;
    std::optional<std::uint64_t> polled_at_ms;
};
bool resource_poll_due(ResourceCallMemory& memory, std::uint64_t now_ms);  // notes the time when it is

// The readings are {readings, unavailable}, or null where nothing was judged in this pass.
Json resource_call_events(ResourceCallMemory& memory, const Json& readings);  // each call once for a cycle
Json resource_call_state(ResourceCallMemory& memory, const Json& readings, std::uint64_t now_ms, double game_time);

// What the player's rules want to know; "any" stands for every monster.
struct WantedResourceCall {
    std::string call, objective;
    auto operator<=>(const WantedResourceCall&) const = default;
};
std::vector<WantedResourceCall> resource_call_objectives(const Json& rules, std::string_view role);
bool resource_call_matches(const WantedResourceCall& wanted, const Json& reading);

// Holds a condition against the events or the state. Only the state proves that it still holds later.
struct ResourceCallOutcome {
    Truth matches = Truth::unknown;
    Json details = Json::object();  // for the text; with `_resourceEvidence` {reading, observedAtMs, expiresAtMs}
};
enum class ResourceProof : bool { none, wanted };
ResourceCallOutcome evaluate_resource_call_condition(const Json& condition, const Json& calls, ResourceProof proof);

// Whether the reading that a notice rests on is still there. Its evidence has a time of its own, which may be over.
bool resource_reading_current(const ResourceCallMemory& memory, std::optional<double> game_time, const Json& evidence,
                              std::uint64_t now_ms);

}
