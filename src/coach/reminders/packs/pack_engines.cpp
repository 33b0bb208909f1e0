/*
 * Works out which engine the entries of a pack need, and whether conditions hold something that a
 * given engine doesn't know. An entry needs the highest number among its delivery, its conditions,
 * the placeholders in its text and its branches; a condition takes the higher of what its kind and
 * its fields need. minimal_pack_engine adds what concerns names, teaching and the length of the
 * list. The has_newer functions look at single members and kinds, because a maximum doesn't show
 * an unknown one.
 */
#include "coach/reminders/packs/pack_engines.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/conditions/lane_wave.hpp"
#include "coach/reminders/packs/pack_texts.hpp"
#include "coach/reminders/rules/condition_catalog.hpp"
#include "coach/reminders/rules/condition_checks.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/placeholder_names.hpp"

namespace tarnivel::coach {

namespace {

// One above the newest, so a member that isn't listed is too new for whatever engine check_head
// lets through.
constexpr std::uint64_t no_engine = newest_pack_engine + 1;
// The same limits as longest_pack_name and most_early_entries in pack_document; they have to
// change together.
constexpr std::size_t usual_name = 40, usual_entries = 20;

std::uint64_t engine_of_member(std::string_view name) {
    if (one_of(name, {"kind",          "team",         "position",    "compare",  "value",         "metric",
                      "itemId",        "nameContains", "phase",       "my",       "enemy",         "objective",
                      "lane",          "tier",         "event",       "byTeam",   "dragonType",    "structureTeam",
                      "structureLane", "turretTier",   "actorFilter", "seconds",  "withinSeconds", "count",
                      "dead",          "category",     "championKey", "minValue", "keystone",      "tag",
                      "strength",      "damage",       "range"}))
        return 1;
    if (one_of(name, {"call", "area", "side", "target", "maxAge", "selfNearby", "holdSeconds"})) return 2;
    return one_of(name, {"state", "result", "minLevel", "summoner", "horizonSeconds"}) ? 3 : no_engine;
}

// The first match wins, so the order matters: an enemy at "self" with teleport gives 7 and doesn't
// get to the 4 for teleport.
std::uint64_t engine_of_roster(const Json& c) {
    if (c.contains("range")) return 10;
    if (!has_none(c, {"tag", "phase", "strength", "damage"}))
        return one_of(c["position"], {"TOP", "MID", "ADC", "SUPPORT"}) ? 10 : 8;
    const bool names_opponent = text_of(c["team"]) == "enemy" && text_of(c["position"]) == "self";
    if (names_opponent || c.contains("keystone")) return 7;
    if (const Json* spell = c.find("summoner")) return text_of(*spell) == "teleport" ? 4 : 7;
    return text_of(c["category"]) == "fast_arrival" || c.contains("minLevel") ? 4 : 1;
}

// Some fields are newer than their kind.
std::uint64_t engine_of_fields(const Json& c) {
    // From newer to older, ending at the first match: a scuttle spawn with minValue gives 9, not
    // the 4 further down.
    const ConditionKind kind = condition_kind(c);
    const std::string_view metric = text_of(c["metric"]);
    if (is_priority_lane_wave_condition(c)) return 12;
    if (c.contains("mode") || (kind == ConditionKind::local_count && text_of(c["compare"]) == "ally_total_lte"))
        return 11;
    if (kind == ConditionKind::roster) return engine_of_roster(c);
    if ((kind == ConditionKind::enemy_jungler_seen && is_ally_jungler_relation(text_of(c["area"]))) ||
        (kind == ConditionKind::objective_spawn && text_of(c["objective"]) == "scuttle"))
        return 9;
    if (kind == ConditionKind::item && c.contains("category")) return 7;
    if (kind == ConditionKind::objective_spawn && c.contains("minValue")) return 4;
    // "elder" or no dragonType at all asks for nothing newer.
    const bool is_special_dragon = c.contains("dragonType") && text_of(c["dragonType"]) != "elder";
    const bool is_second = c.contains("championKey") || (kind == ConditionKind::stat && metric == "gold") ||
                           (kind == ConditionKind::event && is_special_dragon) ||
                           (kind == ConditionKind::team_diff && metric == "level");
    return is_second ? 2 : 1;
}

std::uint64_t engine_of_condition(const Json& c) {
    // An unknown kind has engine 0, which the fields raise to at least 1, so it can't be
    // recognised by this result.
    return std::max(nature_of(condition_kind(c)).engine, engine_of_fields(c));
}

std::uint64_t engine_of_placeholder(std::string_view name) {
    // A name that isn't known counts as 3; has_known_placeholders decides whether it may be there.
    return is_numbered_value(name) ? 1 : placeholder_engine(name).value_or(3);
}

std::uint64_t engine_of_delivery(const Json& entry) {
    // Highest first here too: an entry with both topic and sound gives 4.
    if (entry.contains("conditionLogic")) return 6;
    if (!has_none(entry, {"roles", "topic"})) return 4;
    if (!has_none(entry, {"sound", "showText", "maxPerGame"})) return 3;
    const bool compares_levels = std::ranges::any_of(
        entry["valueSources"].items(), [](const Json& source) { return text_of(source["metric"]) == "level"; });
    return compares_levels || !has_none(entry, {"speak", "light", "tier", "capsule"}) ? 2 : 1;
}

bool has_long_name(const Json& entry) { return count_characters(text_of(entry["name"])) > usual_name; }

}

std::uint64_t engine_of_entry(const Json& entry) {
    std::uint64_t needed = engine_of_delivery(entry);
    for (const Json& condition : entry["conditions"].items()) needed = std::max(needed, engine_of_condition(condition));
    for (const std::string_view name : placeholders_in(text_of(entry["text"])))
        needed = std::max(needed, engine_of_placeholder(name));
    // That there are branches at all isn't counted: minimal_pack_engine adds the 5 for it, and
    // compile_pack_entry tests it separately.
    for (const Json& branch : entry["branches"].items()) needed = std::max(needed, engine_of_entry(branch));
    return needed;
}

std::uint64_t minimal_pack_engine(const Json& entries) {
    // 20 entries still fit engine 1, 21 need 5. Scope and cover aren't seen here, though
    // check_head asks for 7 with opponentKeys and 10 with coverChampion.
    std::uint64_t needed = entries.size() > usual_entries ? 5 : 1;
    for (const Json& entry : entries.items()) {
        const bool teaches = !has_none(entry, {"championBook", "teachingCardSource"});
        if (teaches || has_long_name(entry) || std::ranges::any_of(entry["branches"].items(), has_long_name))
            return newest_pack_engine;
        needed = std::max({needed, engine_of_entry(entry), std::uint64_t(entry.contains("branches") ? 5 : 1)});
    }
    return needed;
}

bool has_newer_condition_members(const Json& conditions, std::uint64_t engine) {
    return std::ranges::any_of(conditions.items(), [&](const Json& condition) {
        // engine_of_member doesn't list mode and would call it unknown. A condition with it is
        // judged as a whole instead, without looking up its other members.
        if (condition.contains("mode"))
            return engine < 11 || condition_kind(condition) != ConditionKind::enemy_role_unseen ||
                   !is_valid_map_state_condition(condition);
        return !condition.is_object() || std::ranges::any_of(condition.members(), [&](const Json::Member& member) {
            return engine_of_member(member.key) > engine;
        });
    });
}

bool has_newer_condition_kinds(const Json& conditions, std::uint64_t engine) {
    return std::ranges::any_of(conditions.items(), [&](const Json& condition) {
        // 0 marks a kind that this program doesn't know, which counts as newer for whatever engine
        // is asked about.
        const std::uint64_t first = nature_of(condition_kind(condition)).engine;
        return first == 0 || first > engine;
    });
}

}
