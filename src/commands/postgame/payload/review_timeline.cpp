/*
 * Reads timeline events and frames whose keys and time units vary, and gives back seconds,
 * positions and player numbers in one form. An event's time may need its frame to settle the unit,
 * so the two must belong together.
 */
#include "commands/postgame/payload/review_timeline.hpp"
#include <algorithm>
#include <limits>
#include "base/core/numbers.hpp"
#include "base/game/match_fields.hpp"

namespace tarnivel::commands {

namespace {

const Keys own_time_keys = {"timestamp", "realTimestamp"};

}

std::string_view event_kind(const Json& event) {
    return json_trimmed_string(first_present_key(event, event_type_keys));
}

// The milliseconds of a match's first ten seconds could be seconds as well; those of their frame tell.
double event_seconds(const Json& event, const Json& frame) {
    // A time was in milliseconds if normalizing made it smaller.
    const auto is_in_ms = [](const Json& time) {
        return normalize_game_time(time) < json_finite_f64(time).value_or(0);
    };
    const Json* own = first_member(event, own_time_keys);
    const Json& time = own ? *own : frame["timestamp"];
    const double seconds = normalize_game_time(time);
    // If 60000 on the frame was shortened but 5000 on the event wasn't, the event is divided here
    // and becomes 5.
    return is_in_ms(frame["timestamp"]) && !is_in_ms(time) ? seconds / 1000 : seconds;
}

double frame_seconds(const Json& frame) { return normalize_game_time(first_present_key(frame, own_time_keys)); }

// Null when a coordinate is missing or both are zero; x 0 with y 500 is a real place.
Json position_of(const Json& value) {
    const auto x = json_finite_f64(first_present_key(value, {"x", "X"}));
    const auto y = json_finite_f64(first_present_key(value, {"y", "Y"}));
    constexpr double nothing = std::numeric_limits<double>::epsilon();
    if (!x || !y || (std::abs(*x) < nothing && std::abs(*y) < nothing)) return {};
    return Json::object({{"x", *x}, {"y", *y}});
}

// Takes a list as well as an object with numbered keys. The pointers lead into the frame, which
// must outlive them.
std::vector<std::pair<std::int64_t, const Json*>> players_in_frame(const Json& frame) {
    constexpr std::string_view prefix = "participant";
    const Json& frames = frame["participantFrames"];
    std::vector<std::pair<std::int64_t, const Json*>> players;
    const auto id_of = [](const Json& player) {
        return timeline_int_by_keys(player, {"participantId", "participant_id"});
    };
    for (const Json& player : frames.items()) players.emplace_back(id_of(player), &player);
    for (const auto& [key, player] : frames.members()) {
        std::string_view number = key;
        if (number.starts_with(prefix)) number.remove_prefix(prefix.size());
        // Under "participant3" or "3" a player whose own id is 0 gets 3.
        players.emplace_back(std::max(id_of(player), parse_i64(number).value_or(0)), &player);
    }
    return players;
}

}
