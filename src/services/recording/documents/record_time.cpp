/*
 * Reads a record's game time by trying the keys that hold milliseconds first and then, unless the
 * record is a decision, those that hold seconds.
 */
#include "services/recording/documents/record_time.hpp"
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"

namespace tarnivel::recording {

namespace {

// 24 hours; exactly this much still counts.
constexpr std::uint64_t longest_ms = 86'400'000;

std::optional<double> plain_number(const Json& value) {
    const auto text = value.as_text();
    if (!text) return value.as_f64();
    // Lets only the characters of decimal notation through, so that words such as "nan" or "inf"
    // never reach the parser.
    const bool is_number = !text->empty() && text->find_first_not_of("0123456789.+-eE") == text->npos;
    return is_number ? parse_f64(*text) : std::nullopt;
}

}

std::optional<std::uint64_t> u64_or_digits(const Json& value) {
    const auto text = value.as_text();
    return text ? parse_u64(*text) : value.as_u64();
}

std::optional<std::uint64_t> recorded_time_ms(const Json& record) {
    const bool is_decision = text_of(record["schemaVersion"]) == "runtime_decision_event_v1";
    // The first place that reads as a whole number settles it: if it is above the limit the answer
    // is nothing, and no later key is tried.
    for (const Json* place : {&record["gameTimeMs"], &record["game_time_ms"], &record["timeV2"]["gameTimeMs"],
                              &record[is_decision ? "gameTime" : "gameTimeMs"]})
        if (const auto ms = u64_or_digits(*place)) return *ms <= longest_ms ? ms : std::nullopt;
    for (const char* key : {"gameTime", "game_time", "game_time_sec", "gameTimeSec"}) {
        const auto seconds = is_decision ? std::nullopt : plain_number(record[key]);
        // Unlike above, a value out of range is passed over for the next key. 754.2506 becomes
        // 754251.
        if (seconds && *seconds >= 0 && *seconds * 1000 <= static_cast<double>(longest_ms))
            return static_cast<std::uint64_t>(std::round(*seconds * 1000));
    }
    return {};
}

}
