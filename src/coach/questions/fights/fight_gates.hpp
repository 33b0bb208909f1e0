#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// What recorded matches have shown of fights: how long they last, what it was worth to go to a great monster, and which
// conclusions may be drawn from that at all. As shipped nothing has been shown yet, and all gates are closed.
namespace tarnivel::coach {

struct GateDecision {
    bool is_open = false;
    Json details;  // for the answer's evidence
};

const Json& fight_arrival_weights();
// "arrival_too_late" can open, and only for fights that have begun, or have not, as the gate says.
GateDecision arrival_gate(const Json& weights, std::string_view conclusion);
GateDecision arrival_gate_for(const Json& weights, std::string_view conclusion, std::optional<bool> has_begun);

// A situation as the value table describes it; what isn't known of the last three is left out.
struct TripSituation {
    std::string_view group, against_most, against_sure, timing;
    std::optional<std::string_view> gold, position, tower;
};
struct TripValue {
    std::string level, conclusion;  // "go", "stay" or "even"
    std::uint64_t situations = 0;
    double gain = 0, low = 0, high = 0;  // in chances of winning, of those who went over those who stayed

    bool is_decisive() const { return conclusion != "even"; }
    Json to_json() const;
};
struct TripTables {
    const Json &values, &gates;
    std::string digest;  // of the values
};
const TripTables& trip_tables();
bool are_trip_values_usable(const Json& values);
std::optional<TripValue> trip_value(const Json& values, const TripSituation& situation);
GateDecision trip_gate(const TripTables& tables, std::string_view group, std::string_view call);

}
