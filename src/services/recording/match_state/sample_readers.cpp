/*
 * Turns loosely typed JSON values into numbers, ids, texts and times, with an empty optional for
 * what can't be used. sample_number is the gate for the other numeric readers here, so its bounds
 * hold for integers, ratios, participant ids and times alike. A record's reference is built from
 * its index and game time, and so exists only when both can be read.
 */
#include "services/recording/match_state/sample_readers.hpp"
#include <algorithm>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/roles.hpp"

namespace tarnivel::recording {

std::optional<double> sample_number(const Json& value) {
    constexpr double largest = 1e15;
    const auto number = json_f64_or_text(value);
    // Written as a negated comparison so that NaN is turned down as well; a plain "less than 0"
    // would let it through.
    if (!number || !(*number >= 0) || *number > largest) return {};
    return to_thousandths(*number) + 0.0;  // there is no -0
}

std::optional<std::int64_t> sample_integer(const Json& value) {
    const auto number = sample_number(value);
    // The limit of 1e15 in sample_number keeps the rounded value well within 64 bits.
    return number ? std::optional(rounded_i64(*number)) : std::nullopt;
}

std::optional<double> sample_unit_ratio(const Json& value) {
    const auto number = sample_number(value);
    return number && *number <= 1 ? number : std::nullopt;
}

std::optional<std::int64_t> sample_participant_id(const Json& entry) {
    const auto id = sample_integer(entry["participantId"]);
    return id && *id >= 1 && *id <= 10 ? id : std::nullopt;
}

std::optional<std::string_view> sample_token(const Json& value) {
    constexpr std::size_t longest = 180;
    const auto text = value.as_text();
    const auto fits = [](char c) {
        return is_ascii_digit(static_cast<unsigned char>(c)) || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') ||
               std::string_view("_.:-").contains(c);
    };
    return text && !text->empty() && text->size() <= longest && std::ranges::all_of(*text, fits) ? text : std::nullopt;
}

std::optional<std::int64_t> sample_game_time_ms(const Json& record) {
    constexpr std::int64_t latest = 48 * 3600 * 1000;
    const Json* ms = record.find("gameTimeMs");
    // A gameTimeMs at the top hides the one in timeV2 even when it can't be read. Only then, or
    // when both are missing, do the seconds in gameTime count: 65.25 gives 65250.
    auto time = sample_integer(ms ? *ms : record["timeV2"]["gameTimeMs"]);
    if (!time)
        if (const auto seconds = sample_number(record["gameTime"])) time = rounded_i64(*seconds * 1000);
    return time && *time <= latest ? time : std::nullopt;
}

std::optional<std::string> recording_sample_ref(const Json& record) {
    const auto index = sample_integer(record["sampleIndex"]), time = sample_game_time_ms(record);
    if (!index || !time) return {};
    return fmt::format("recording_sample:{}:{}", *index, *time);
}

std::string_view canonical_team_position(std::string_view text) {
    const bool has_blanks = trim(text).size() != text.size();  // then it is no recorder's word
    return has_blanks ? "" : match_role_position(match_role_named(text));
}

}
