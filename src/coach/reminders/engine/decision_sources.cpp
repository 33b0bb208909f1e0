/*
 * Answers questions about the kinds of reminder source from one JSON resource, and works out from
 * the official packs whether a call's rule can do without a cooldown. The other lookups go through
 * decision_source, so they share its one parsed table, which is read on first use and not changed
 * afterwards.
 */
#include "coach/reminders/engine/decision_sources.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "coach/reminders/packs/official_packs.hpp"

namespace tarnivel::coach {

namespace {

bool is_rule_for(const Json& rule, const Json& call) {
    const auto conditions = rule["conditions"].items();
    return conditions.size() == 1 && conditions[0]["kind"] == call["kind"] && conditions[0]["call"] == call["call"];
}

}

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
    constexpr std::uint64_t longest_ms = 60'000;
    const auto duration = decision_source(kind)[key].as_u64();
    // A missing, zero or overlong entry gives nullopt, so callers get only 1 to 60000 ms: 60000 is
    // passed on, 60001 is not.
    return duration && *duration >= 1 && *duration <= longest_ms ? duration : std::nullopt;
}

bool call_rule_skips_cooldown(const Json& call) {
    const std::string_view kind = text_of(call["kind"]);
    if (!call["call"].is_text() || decision_source_delivers_state(kind) ||
        decision_source(kind)["eventRepetition"].as_text() != "deduplicated_by_source")
        return false;
    bool is_known = false;
    for (const Json& pack : official_reminder_packs()["packs"].items())
        for (const Json& rule : pack["locales"]["zh-CN"]["rules"].items()) {
            if (!is_rule_for(rule, call)) continue;
            // One matching rule with a cooldown settles it for the whole call, whatever the others
            // say. A missing cooldownSec counts as a cooldown too, since an empty optional differs
            // from 0.
            if (rule["cooldownSec"].as_f64() != 0 || rule.contains("cooldownByDensity")) return false;
            is_known = true;
        }
    // Without a single matching rule the answer is no.
    return is_known;
}

}
