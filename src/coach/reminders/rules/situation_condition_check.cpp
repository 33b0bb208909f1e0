/*
 * Checks the conditions about who is alive, where players are and which champions take part.
 * is_valid_situation_condition picks the test by kind and refuses a kind it doesn't handle. Roster
 * conditions go on to is_valid_roster, which sends those with lineup fields to
 * is_valid_lineup_roster and judges the others by keystone, category, summoner spell or champion.
 */
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/rules/condition_catalog.hpp"
#include "coach/reminders/rules/condition_checks.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

bool is_self(const Json& c) { return c["position"].as_text() == "self"; }
bool is_lane_opponent(const Json& c) { return c["team"].as_text() == "enemy" && is_self(c); }

bool is_valid_alive_diff(const Json& c) {
    if (!is_own_self(c) || !one_of(c["compare"], {"gte", "lte"}) || !whole_in_bounds(c, "value") ||
        !whole_in_bounds(c, "withinSeconds"))
        return false;
    // Who comes back soon only matters for being ahead or behind.
    const double value = number_of(c, "value");
    // With withinSeconds at 0, every value within bounds will do. Otherwise gte needs a value
    // above 0 and lte one below: gte 1 within 10 seconds passes, gte 0 within 10 seconds does not.
    return c["withinSeconds"].as_u64() == 0 || (c["compare"].as_text() == "lte" ? value < 0 : value > 0);
}

bool is_summoner_spell(const Json& value) {
    return one_of(value, {"teleport", "ignite", "exhaust", "barrier", "heal", "cleanse", "ghost", "smite"});
}

bool is_valid_category(const Json& c) {
    if (!has_none(c, {"summoner", "championKey"})) return false;
    // An engage condition is refused for as long as the catalogue lists no engage champions, and
    // it can't have a minLevel, which fast_arrival may.
    if (c["category"].as_text() == "engage") return !c.contains("minLevel") && !engage_champions().empty();
    return c["category"].as_text() == "fast_arrival" && (!c.contains("minLevel") || whole_in_bounds(c, "minLevel"));
}

// A plain roster condition asks about one thing only, so each form refuses the fields of the
// others. A category that isn't text, such as a number, matches no form and is refused by the last
// line.
bool is_valid_roster(const Json& c) {
    if (has_lineup_fields(c)) return is_valid_lineup_roster(c);
    if (is_lane_opponent(c) && c.contains("category")) return false;
    if (c.contains("keystone"))
        return whole_within(c["keystone"], 8000, 9999) &&
               has_none(c, {"category", "summoner", "championKey", "minLevel"});
    if (c["category"].is_text()) return is_valid_category(c);
    if (c["summoner"].is_text())
        return is_summoner_spell(c["summoner"]) && has_none(c, {"category", "championKey", "minLevel"});
    return has_none(c, {"category", "summoner", "minLevel"}) && names_champion(c["championKey"]);
}

}

bool has_lineup_fields(const Json& c) {
    return condition_kind(c) == ConditionKind::roster && !has_none(c, {"tag", "phase", "damage", "range"});
}

bool is_valid_lineup_roster(const Json& c) {
    const bool is_lane = is_lane_position(c["position"]);
    if (!has_none(c, {"category", "summoner", "keystone", "championKey"}) ||
        !(is_lane || c["position"].as_text() == "any"))
        return false;
    // A named lane limits the count to 1, while "any" leaves it to the general bounds. The count
    // may be left out, the comparison may not.
    const bool compares =
        (!c.contains("count") || (whole_in_bounds(c, "count") && (!is_lane || number_of(c, "count") <= 1))) &&
        one_of(c["compare"], {"gte", "lte"});
    // The forms are tried in the order tag, phase, damage, range. Each refuses the fields of those
    // after it, and those before it have already returned, so a condition that mixes two forms
    // can't pass. Only phase takes a strength, and only tag a minLevel.
    if (c.contains("tag"))
        return has_none(c, {"phase", "damage", "range", "strength"}) &&
               one_of(c["tag"], {"cc", "mobile", "engage", "catch", "poke", "split", "global", "peel", "teamfight",
                                 "disengage"}) &&
               compares && (!c.contains("minLevel") || whole_in_bounds(c, "minLevel"));
    if (c.contains("phase"))
        return has_none(c, {"damage", "range", "minLevel"}) && one_of(c["phase"], {"early", "mid", "late"}) &&
               one_of(c["strength"], {"weak", "strong"}) && compares;
    // Damage is asked of the lineup as a whole: no single lane, no count, and gte as the only
    // comparison.
    if (c.contains("damage"))
        return has_none(c, {"strength", "range", "count", "minLevel"}) &&
               one_of(c["damage"], {"physical", "magic", "mixed", "single"}) && !is_lane &&
               c["compare"].as_text() == "gte";
    return one_of(c["range"], {"ranged", "melee"}) && has_none(c, {"strength", "minLevel"}) && compares;
}

bool is_valid_situation_condition(const Json& c) {
    const ConditionKind kind = condition_kind(c);
    if (kind == ConditionKind::alive_advantage)
        return is_own_self(c) && c["compare"].as_text() == "gte" && whole_in_bounds(c, "value");
    if (kind == ConditionKind::alive_diff) return is_valid_alive_diff(c);
    if (kind == ConditionKind::alive_lead_ending) return is_own_self(c) && whole_in_bounds(c, "seconds");
    // This asks whether dead is a boolean, not whether it is true, so a condition on being alive
    // (dead: false) is valid as well.
    if (kind == ConditionKind::life_state) return c["dead"].as_bool() && !is_lane_opponent(c);
    if (kind == ConditionKind::respawn_within)
        return whole_in_bounds(c, "value") && whole_in_bounds(c, "count") && !is_lane_opponent(c);
    if (kind == ConditionKind::nearby_count) return whole_in_bounds(c, "value");
    if (kind == ConditionKind::base_area) return is_self(c);
    // The lane opponent is required here, whereas life_state and respawn_within refuse it.
    if (kind == ConditionKind::near_enemy_structure) return is_lane_opponent(c);
    // The seconds may be missing in this kind. Normalising writes 45 in that case.
    if (kind == ConditionKind::recent_structure_kill)
        return one_of(c["team"], {"my", "enemy"}) && (!c.contains("seconds") || whole_in_bounds(c, "seconds"));
    return kind == ConditionKind::roster && is_valid_roster(c);
}

}
