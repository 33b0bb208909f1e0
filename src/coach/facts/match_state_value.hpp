#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>
#include "coach/facts/item_purchases.hpp"

// The chances of winning, estimated from what the game tells, and what has changed them.
namespace tarnivel::coach {

// Of one match and one who asks
struct MatchStateValueState {
    std::optional<double> last_game_time;
    ItemPurchases purchases;
};
// "match_state_value_sample_v1": how good the player's chances are and what they rest on, or why that can't be said
Json evaluate_match_state_value(const LiveMatch& match, MatchStateValueState& state);

// What happened within a few moments, and how far it moved the chances
struct MatchValueSummary {
    std::string text;
    double game_time = 0;
    double before_p = 0, after_p = 0;
    std::int32_t delta = 0;  // in percentage points
    bool operator==(const MatchValueSummary&) const = default;
};
Json match_value_summary_json(const MatchValueSummary& summary);

struct MatchValueSample {
    bool usable = false;
    double p = 0;  // from 0 to 1
    double game_time = 0;
    std::uint64_t wall_ms = 0;
};

// What the game told: a monster or a structure taken, a player killed
struct MatchValueEvent {
    enum class Kind : std::uint8_t { other, objective, structure, kill };
    std::string key;  // tells it from others
    Kind kind = Kind::other;
    bool against_us = false;
    std::string_view label;
    double time = 0;
};
// Events that came soon after one another, and the chances before them
struct MatchValueWindow {
    std::optional<MatchValueSample> before;
    std::vector<MatchValueEvent> events;
    double last_time = 0;
};

struct MatchValueDisplayState {
    std::deque<MatchValueSample> history;  // oldest first
    std::optional<MatchValueWindow> window;
    std::set<std::string, std::less<>> seen;  // keys of events
    bool knows_earlier_events = false;        // those from before the first look are no news
    std::optional<MatchValueSummary> summary;
    std::optional<MatchValueSummary> shown;  // set by whoever has shown it
};
// Takes in the sample that was made of this match.
void match_value_display_payload(MatchValueDisplayState& state, const LiveMatch& match, const Json& sample,
                                 std::uint64_t now_ms);

}
