#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"
#include "base/game/roles.hpp"

// What was measured of a match, in the short form in which the service takes it
namespace tarnivel::telemetry {

// How the service and stored packages count roles: from 1 on, and 0 for an unknown one
int role_code(MatchRole role);
MatchRole role_with_code(std::int64_t code);

// Why something wasn't measured
enum class NotMeasured : std::uint8_t {
    no_kill = 1,         // none that tells anything
    no_frame = 2,        // the timeline doesn't say, and neither does what was seen
    no_prices = 3,       // of items in this version, or too little was seen
    incomplete = 5,      // the timeline lacks what would be counted
    nobody_opposite = 6  // it isn't known who played against him
};

class Measurements {
public:
    explicit Measurements(MatchRole role) : role_(role) {}

    struct Value {
        Json value;
        std::size_t count = 1;  // of what it was made from; without any there is nothing to tell
        Json extra = 0;
        std::int64_t at_ms = 0;
        int source = official;
    };
    static constexpr int seen = 1, reckoned_from_seen = 2, official = 3;

    // What doesn't tell anything of this role is left out.
    void add(std::string_view item, Value value);
    void add(std::string_view item, double value, std::size_t count = 1) {
        add(item, {.value = value, .count = count});
    }
    void missing(std::string_view item, NotMeasured reason);

    Json::Items measured, not_measured;

private:
    std::optional<int> code(std::string_view item) const;
    MatchRole role_;
};

}
