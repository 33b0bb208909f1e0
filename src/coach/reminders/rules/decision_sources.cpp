/*
 * Answers from one table that is loaded on first use and kept until the program ends, so the names
 * handed out as views stay readable. A kind without an entry has no positions, outcomes or
 * duration, and doesn't count as delivering state.
 */
#include "coach/reminders/rules/decision_sources.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"

namespace tarnivel::coach {

const Json& decision_source(std::string_view kind) {
    static const Json table = json_resource("reminders/decision_sources.json");
    return table["sources"][kind];
}

std::vector<std::string_view> decision_source_positions(std::string_view kind) {
    std::vector<std::string_view> positions;
    for (const Json& position : decision_source(kind)["positions"].items()) positions.push_back(text_of(position));
    return positions;
}

std::vector<std::string_view> decision_source_outcomes(std::string_view kind) {
    std::vector<std::string_view> outcomes;
    for (const Json::Member& outcome : decision_source(kind)["outcomes"].members()) outcomes.push_back(outcome.key);
    return outcomes;
}

bool decision_source_delivers_state(std::string_view kind) {
    return decision_source(kind)["delivery"].as_text() == "state";
}

std::optional<std::uint64_t> decision_source_duration_ms(std::string_view kind, std::string_view key) {
    // Both ends count: 1 and 60'000 are taken, while a missing value, 0 or 60'001 gives nothing.
    constexpr std::uint64_t longest_ms = 60'000;
    const auto duration = decision_source(kind)[key].as_u64();
    return duration && *duration >= 1 && *duration <= longest_ms ? duration : std::nullopt;
}

}
