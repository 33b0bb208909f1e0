/*
 * Turns loosely typed parts of a JSON document into values that the caller can compare at once.
 * What is absent or of the wrong kind comes back as null, an empty optional, "unknown" or false,
 * so callers needn't test for it first.
 */
#include "services/sidecar/observation_values.hpp"
#include <cmath>
#include "base/core/json_fields.hpp"

namespace tarnivel::sidecar {

// The one of the words that the text means, whatever its case and the white space around it
static std::string_view known_word(std::string_view text, Words words) {
    const std::string word = to_lower(trim(text));
    const auto found = std::ranges::find(words, word);
    // The view that is returned is the entry of the list and not `word`, which ends with this
    // function.
    return found == words.end() ? "unknown" : *found;
}

Json number_pair_of(const Json& list) {
    Json pair = Json::array();
    // Items that aren't numbers are passed over: ["a", 1.234, 5, 9] gives [1.23, 5].
    for (const Json& item : list.items())
        if (item.is_number() && pair.size() < 2) pair.push(rounded_number_value(item.as_f64(), 2));
    return pair.size() == 2 ? pair : Json();
}

Json rounded_number_value(std::optional<double> value, int decimals) {
    const double scale = std::pow(10, decimals);
    return value ? Json(std::round(*value * scale) / scale) : Json();
}

// Trimming serves the test alone; the text is kept with its white space.
Json text_value_or_null(std::string_view text) { return trim(text).empty() ? Json() : Json(text); }

std::optional<double> first_number(const Json& value, Keys keys) {
    for (std::string_view key : keys)
        if (const auto number = value[key].as_f64()) return number;
    return {};
}

std::string_view sidecar_lane_text(std::string_view text) { return known_word(text, {"top", "mid", "bot"}); }
std::string_view sidecar_team_text(std::string_view text) { return known_word(text, {"ally", "enemy"}); }

std::optional<std::string> frame_id_text(const Json& document) {
    const Json* id = first_member(document, {"frame_id", "frameId"});
    if (!id) return {};
    return id->is_text() ? std::string(text_of(*id)) : id->to_text();
}

bool captured_since(const Json& document, std::uint64_t time_ms) {
    const auto started = document["captureStartedAtMs"].as_u64();
    return started && *started >= time_ms;
}

bool is_recent(const Json& time_ms, std::uint64_t now_ms, std::uint64_t limit_ms) {
    const auto time = time_ms.as_u64();
    // The order matters, as the difference is unsigned: a time ahead of now would wrap round to a
    // huge age.
    return time && now_ms >= *time && now_ms - *time <= limit_ms;
}

bool lies_between(const Json& number, double least, double most) {
    const auto value = number.as_f64();
    return value && *value >= least && *value <= most;
}

}
