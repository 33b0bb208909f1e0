/*
 * Keeps the "go" and "push_first" calls for coming monsters and holds rule conditions against
 * them. Readings take two separate paths: resource_call_events reports a call as news, using
 * `told`, while resource_call_state stores the latest judgement and serves it until it ages out.
 * Either result can go to evaluate_resource_call_condition. With proof wanted, its evidence can
 * later be checked against the memory by resource_reading_current. Both paths identify an
 * appearance by the same cycle key.
 */
#include "coach/reminders/conditions/resource_calls.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/decision_sources.hpp"
#include "coach/reminders/rules/rule_roles.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view source = "resource_call";

std::string cycle_key(const Json& reading) {
    return fmt::format("{}:{}", text_of(reading["objective"]), std::llround(reading["spawnAt"].as_f64().value_or(0)));
}

bool is_reading(const Json& reading) {
    const auto spawns_at = reading["spawnAt"].as_f64();
    return reading["call"].is_text() && reading["objective"].is_text() && spawns_at && std::isfinite(*spawns_at);
}

Json with_cycle(const Json& reading, std::string_view cycle) {
    Json copy = reading;
    copy.set("cycle", cycle);
    return copy;
}

// "Go" and "push first" for the same appearance: nobody can tell which of them is right.
void drop_contradictions(ResourceCallMemory& memory, std::vector<Json>& readings) {
    // Both sides of a contradiction go, while repeats of the same call stay. The cycles are
    // collected first because erasing during the comparison would hide the other side. The
    // monster's name is kept so that a later miss can be answered with unknown.
    std::set<std::string, std::less<>> cycles, objectives;
    for (const Json& reading : readings)
        for (const Json& other : readings)
            if (other["cycle"] == reading["cycle"] && other["call"] != reading["call"]) {
                cycles.emplace(text_of(reading["cycle"]));
                objectives.emplace(text_of(reading["objective"]));
            }
    std::erase_if(readings, [&](const Json& reading) { return cycles.contains(text_of(reading["cycle"])); });
    memory.contradicted.assign(objectives.begin(), objectives.end());
}

void take_readings(ResourceCallMemory& memory, const Json& given, std::uint64_t now_ms) {
    std::vector<Json> readings;
    // An unavailable judgement still replaces the last one: the stored readings become empty and
    // the contradictions are cleared, but go_cycles survives.
    memory.unavailable = given["unavailable"].as_bool() == true || !given["readings"].is_array();
    if (!memory.unavailable)
        for (const Json& reading : given["readings"].items())
            if (is_reading(reading) && one_of(reading["call"], {"go", "push_first"}) &&
                one_of(reading["objective"], {"dragon", "elder", "voidgrubs", "herald", "baron"}))
                readings.push_back(with_cycle(reading, cycle_key(reading)));
    // This must come before go_cycles is filled. Otherwise a "go" that was contradicted in this
    // pass would suppress "push_first" for its cycle from then on.
    drop_contradictions(memory, readings);
    for (const Json& reading : readings)
        if (text_of(reading["call"]) == "go") memory.go_cycles.emplace(text_of(reading["cycle"]));
    // Once "go" has stood for a cycle, a later "push_first" for it is dropped, so the advice can't
    // turn back.
    std::erase_if(readings, [&](const Json& reading) {
        return text_of(reading["call"]) == "push_first" && memory.go_cycles.contains(text_of(reading["cycle"]));
    });
    memory.readings = std::move(readings);
    memory.observed_at_ms = now_ms;
}

// The stamp is compared before the unsigned subtraction, which would wrap if the clock were behind
// it. An age equal to the limit is already stale.
bool is_fresh(const ResourceCallMemory& memory, std::uint64_t now_ms, std::uint64_t max_age_ms) {
    return memory.readings && !memory.unavailable && now_ms >= memory.observed_at_ms &&
           now_ms - memory.observed_at_ms < max_age_ms;
}

bool is_ahead(const Json& reading, double game_time) { return reading["spawnAt"].as_f64().value_or(0) > game_time; }

}

bool resource_poll_due(ResourceCallMemory& memory, std::uint64_t now_ms) {
    const auto interval = decision_source_duration_ms(source, "pollIntervalMs");
    // Without a configured interval nothing is ever due; with one, the first call is due at once.
    // A true answer uses up the turn, so the caller should poll right then.
    if (!interval || (memory.polled_at_ms && !has_passed(*memory.polled_at_ms, now_ms, *interval))) return false;
    memory.polled_at_ms = now_ms;
    return true;
}

Json resource_call_events(ResourceCallMemory& memory, const Json& readings) {
    Json events = Json::array();
    for (const Json& reading : readings["readings"].items()) {
        if (!is_reading(reading)) continue;
        std::string cycle = cycle_key(reading);
        ResourceCallMemory::Told& told = memory.told[cycle];
        const std::string_view call = text_of(reading["call"]);
        // "push_first" followed by "go" gives two events for a cycle, but "go" followed by
        // "push_first" gives one. The `told` flags are set by the very test that reads them, so
        // calling this twice with the same readings yields news just once.
        const bool is_news = call == "go"           ? !std::exchange(told.go, true)
                             : call == "push_first" ? !told.go && !std::exchange(told.push_first, true)
                                                    : false;
        if (is_news) events.push(with_cycle(reading, cycle));
    }
    return Json::object({{"events", std::move(events)}, {"unavailable", readings["unavailable"].as_bool() == true}});
}

Json resource_call_state(ResourceCallMemory& memory, const Json& readings, std::uint64_t now_ms, double game_time) {
    const auto max_age_ms = decision_source_duration_ms(source, "maxAgeMs");
    // Null readings leave the memory alone, so the last judgement keeps answering. Observed at
    // 10000 with a limit of 4000, it serves through 13999 and expires at 14000.
    if (readings.is_object()) take_readings(memory, readings, now_ms);
    if (!max_age_ms || !is_fresh(memory, now_ms, *max_age_ms)) return Json::object({{"unavailable", true}});
    Json events = Json::array();
    // Filtering happens on each call, not when storing, because a monster may appear while the
    // reading is still fresh.
    for (const Json& reading : *memory.readings)
        if (is_ahead(reading, game_time)) events.push(reading);
    return Json::object({{"events", std::move(events)},
                         {"unknownObjectives", memory.contradicted},
                         {"unavailable", false},
                         {"observedAtMs", memory.observed_at_ms},
                         {"expiresAtMs", memory.observed_at_ms + *max_age_ms}});
}

std::vector<WantedResourceCall> resource_call_objectives(const Json& rules, std::string_view role) {
    std::set<WantedResourceCall> wanted;
    for (const Json& rule : rules.items()) {
        // No calls are collected for the jungle role, whatever the rules contain.
        if (role == "JUNGLE" || rule["enabled"].as_bool() != true || !rule_applies_to_role(rule, role)) continue;
        // Where a call is one way of several for a rule to hold, it must also be known when another call is right.
        const bool needs_all = rule["_logicalRuleId"].is_text() || rule.contains("conditionLogic");
        for (const Json& condition : rule["conditions"].items()) {
            const auto call = condition["call"].as_text(), objective = condition["objective"].as_text();
            if (text_of(condition["kind"]) != source || !call || !objective) continue;
            // A plain rule asking for "go" on "dragon" wants just that pair. If the rule needs
            // all, each outcome of the source is wanted for "dragon". The set removes pairs that
            // several rules share.
            if (!needs_all) wanted.insert({std::string(*call), std::string(*objective)});
            if (needs_all)
                for (const std::string_view each : decision_source_outcomes(source))
                    wanted.insert({std::string(each), std::string(*objective)});
        }
    }
    return {wanted.begin(), wanted.end()};
}

bool resource_call_matches(const WantedResourceCall& wanted, const Json& reading) {
    return reading["call"].as_text() == wanted.call &&
           (wanted.objective == "any" || reading["objective"].as_text() == wanted.objective);
}

ResourceCallOutcome evaluate_resource_call_condition(const Json& condition, const Json& calls, ResourceProof proof) {
    // Unavailable calls leave the default answer, unknown, which differs from a judged "no".
    if (!calls["events"].is_array() || calls["unavailable"].as_bool() == true) return {};
    const WantedResourceCall wanted{std::string(text_of(condition["call"])),
                                    std::string(text_of(condition["objective"]))};
    const auto events = calls["events"].items();
    const auto found =
        std::ranges::find_if(events, [&](const Json& event) { return resource_call_matches(wanted, event); });
    if (found == events.end()) {
        const auto unknown = calls["unknownObjectives"].items();
        // A missing event means "no" unless its monster was contradicted. For "any", one
        // contradicted monster is enough to leave the answer unknown.
        const bool is_open = !unknown.empty() && (wanted.objective == "any" ||
                                                  std::ranges::find(unknown, Json(wanted.objective)) != unknown.end());
        return {.matches = is_open ? Truth::unknown : Truth::no};
    }
    const Json& event = *found;
    Json details = Json::object({{"objective", event["objective"]},
                                 {"cycle", event["cycle"]},
                                 {"pit_zh", event["pitZh"]},
                                 {"pit_en", event["pitEn"]}});
    for (const auto& [name, field] : {std::pair("eta", "etaSec"), {"allies", "allies"}, {"enemies", "enemies"}})
        if (!event[field].is_null()) details.set(name, event[field]);
    // The whole reading is kept, because resource_reading_current compares all of it and not just
    // its cycle.
    if (proof == ResourceProof::wanted)
        details.set("_resourceEvidence", Json::object({{"reading", event},
                                                       {"observedAtMs", calls["observedAtMs"]},
                                                       {"expiresAtMs", calls["expiresAtMs"]}}));
    return {.matches = Truth::yes, .details = std::move(details)};
}

bool resource_reading_current(const ResourceCallMemory& memory, std::optional<double> game_time, const Json& evidence,
                              std::uint64_t now_ms) {
    const auto max_age_ms = decision_source_duration_ms(source, "maxAgeMs");
    const Json& reading = evidence["reading"];
    // The evidence's own expiry isn't consulted: an equivalent reading that was observed again
    // keeps the notice current. A changed reading, a contradiction or the monster's appearance
    // ends it.
    return max_age_ms && is_fresh(memory, now_ms, *max_age_ms) && game_time && is_ahead(reading, *game_time) &&
           std::ranges::any_of(*memory.readings,
                               [&](const Json& known) { return json_values_equivalent(known, reading); });
}

}
