/*
 * Decides whether a condition is well formed before a rule with it is accepted. is_valid_condition
 * finds the family of the kind and passes the condition to that family's check, then to the
 * catalog's choices, and last to the rules that hold across kinds. The checks keep no state and
 * answer yes or no, except the one for cannon waves, which gives the value. A kind of no known
 * family is refused.
 */
#include "coach/reminders/rules/condition_checks.hpp"
#include <set>
#include "base/core/text.hpp"
#include "base/game/condition_kinds.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminders/rules/condition_catalog.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"

namespace tarnivel::coach {

namespace {

bool is_valid_stat(const Json& c) {
    const std::string_view metric = c["metric"].as_text().value_or("");
    // Gold is accepted for the player himself only, not for a role or the enemy.
    if (metric == "gold" && !is_own_self(c)) return false;
    return one_of(c["metric"],
                  {"kda", "gold", "level", "kills", "deaths", "isDead", "assists", "creepScore", "lane_return"}) &&
           number_in_bounds(c, "value");
}

bool is_valid_item(const Json& c) {
    // An item is given in one of three ways: category, id or part of its name. A category excludes
    // the other two and is settled here, so a wrong one can't be saved by a valid id.
    if (const Json* category = c.find("category"))
        return category->is_text() && is_item_category(*category->as_text()) && has_none(c, {"itemId", "nameContains"});
    if (whole_within(c["itemId"], 1, 99'999)) return true;
    const std::string_view name = c["nameContains"].as_text().value_or("");
    // A name counts only when there is no itemId at all, so a bad id next to a good name is
    // refused. Blanks alone aren't a name, but they do count towards the 64 characters.
    return !c.contains("itemId") && !trim(name).empty() && count_characters(name) <= 64;
}

bool is_valid_team_diff(const Json& c) {
    return number_in_bounds(c, "value") &&
           (has_none(c, {"my", "enemy"}) || (check_team_diff_side(c["my"]) && check_team_diff_side(c["enemy"])));
}

bool is_valid_objective_spawn(const Json& c) {
    // The optional lower end must be a whole number of at least 1 and lie below the value: with
    // value 30, 29 passes and 30 doesn't. The value is checked first, which makes reading it as a
    // number sound.
    const Json* least = c.find("minValue");
    // Older rules may have no time before the spawn.
    return number_within(c["value"], 0, bounds_of(c, "value").most) &&
           (!least || (least->as_u64().value_or(0) >= 1 && *least->as_f64() < *c["value"].as_f64()));
}

// Each kind has its own demands. Death and respawn have none beyond the common fields, and a kind
// that isn't listed is refused.
bool check_own_condition(const Json& rule, const Json& c) {
    const ConditionKind kind = condition_kind(c);
    const bool is_plain = is_own_self(c) && c["compare"].as_text() == "gte";
    if (kind == ConditionKind::stat) return is_valid_stat(c);
    if (kind == ConditionKind::item) return is_valid_item(c);
    if (kind == ConditionKind::event)
        return one_of(c["event"], {"Ace", "BaronKill", "HordeKill", "Multikill", "DragonKill", "HeraldKill",
                                   "FirstBlood", "InhibKilled", "ChampionKill", "TurretKilled"}) &&
               structure_event_filter(c);
    if (kind == ConditionKind::at_time || kind == ConditionKind::interval) return number_in_bounds(c, "value");
    if (kind == ConditionKind::before_time) return whole_in_bounds(c, "value");
    if (kind == ConditionKind::team_diff) return is_valid_team_diff(c);
    if (kind == ConditionKind::game_phase)
        return one_of(c["phase"], {"None", "Lobby", "GameStart", "EndOfGame", "Reconnect", "InProgress", "Matchmaking",
                                   "ChampSelect", "PreEndOfGame"});
    if (kind == ConditionKind::opening_once) return is_plain && only_keys(c, {"kind", "team", "position", "compare"});
    // Such a condition needs a rule that carries the `_reviewedOpening` object; the condition
    // alone can't make it valid.
    if (kind == ConditionKind::reviewed_teaching) return is_plain && rule["_reviewedOpening"].is_object();
    if (kind == ConditionKind::objective_spawn) return is_valid_objective_spawn(c);
    if (kind == ConditionKind::structure_state) return number_in_bounds(c, "value");
    return kind == ConditionKind::death || kind == ConditionKind::respawn;
}

bool check_by_family(ConditionFamily family, const Json& rule, const Json& condition) {
    switch (family) {
        case ConditionFamily::own:
            return check_own_condition(rule, condition);
        case ConditionFamily::jungle:
            return check_jungle_condition(condition);
        case ConditionFamily::map_state:
            return is_valid_map_state_condition(condition);
        case ConditionFamily::situation:
            return is_valid_situation_condition(condition);
        case ConditionFamily::flash:
            return validate_flash_down_condition(condition);
        case ConditionFamily::minions:
            // The question is whether there is a value, not what it is: a valid 0 must not read as
            // a refusal.
            return check_cannon_wave_condition(condition).has_value();
        case ConditionFamily::unknown:
            break;
    }
    return false;
}

// Whose side, which player and how to compare: some kinds need these, others only mustn't have them wrong.
bool check_common_fields(ConditionFamily family, const Json& c) {
    const bool required =
        family == ConditionFamily::own || family == ConditionFamily::situation || family == ConditionFamily::flash;
    // A field that is there must hold one of the words in every family; a missing one is a fault
    // only where it is required. For map states `compare` isn't looked at here.
    auto fits = [&](std::string_view key, Words words) { return c.contains(key) ? one_of(c[key], words) : !required; };
    return fits("team", {"my", "enemy"}) &&
           fits("position", {"any", "self", "TOP", "JUNGLE", "MID", "ADC", "SUPPORT"}) &&
           (family == ConditionFamily::map_state || fits("compare", {"gt", "lt", "eq", "gte", "lte", "abs_gte"}));
}

}

// All checks must pass. The one for the family comes first, so the later ones see only kinds that
// have a family.
bool is_valid_condition(const Json& rule, const Json& c) {
    const ConditionKind kind = condition_kind(c);
    const ConditionFamily family = nature_of(kind).family;
    if (!check_by_family(family, rule, c) || !condition_catalog_choices(c)) return false;
    // A champion can be named only with position "any", since a role beside it would be a second
    // way to pick the player. Rosters are left to their own check.
    if (kind != ConditionKind::roster && c.contains("championKey") &&
        (c["position"].as_text() != "any" || !names_champion(c["championKey"])))
        return false;
    const bool is_call = kind == ConditionKind::jungle_call || kind == ConditionKind::resource_call;
    // A call can't be put off: a delaySec of 5 refuses the rule's condition.
    if (is_call && rule["delaySec"].as_u64().value_or(0) != 0) return false;
    // The comparison by absolute value is for differences between teams, which can be negative.
    // compare_numbers doesn't know the word and would treat it as gte.
    if (c["compare"].as_text() == "abs_gte" && kind != ConditionKind::team_diff) return false;
    return check_common_fields(family, c);
}

bool validate_flash_down_condition(const Json& c) {
    return c["team"].as_text() == "enemy" &&
           one_of(c["position"], {"any", "TOP", "MID", "ADC", "self", "JUNGLE", "SUPPORT"}) &&
           only_keys(c, {"position", "compare", "kind", "team"});
}

std::optional<std::uint64_t> check_cannon_wave_condition(const Json& c) {
    const double value = number_of(c, "value");
    // The value must be whole but may be written as 3.0. number_of gives 0 for a missing field, so
    // it is the bounds check that refuses a condition without a value.
    if (!number_in_bounds(c, "value") || value != std::floor(value) || !only_keys(c, {"kind", "value"})) return {};
    return static_cast<std::uint64_t>(value);
}

bool check_team_diff_side(const Json& side) {
    const auto entries = side.items();
    // Six is enough: "team" has to stand alone, and six other positions are left, each of which
    // may occur once.
    if (!side.is_array() || entries.empty() || entries.size() > 6) return false;
    std::set<std::string_view> positions;
    return std::ranges::all_of(entries, [&](const Json& entry) {
        const auto weight = entry["weight"].as_f64();
        // Weights go in steps of a tenth, and the tolerance takes up the rounding of binary
        // fractions. 1.3 passes; 0.25 times 10 is 2.5, half a step from a whole number, and fails.
        const bool is_tenth = weight && std::abs(*weight * 10 - std::round(*weight * 10)) < 1e-8;
        // The order matters: the position is known to be text before it is read, and the weight to
        // be a number before it is compared. A failed insert means that the position has come
        // before.
        return one_of(entry["position"], {"any", "TOP", "MID", "ADC", "team", "JUNGLE", "SUPPORT"}) &&
               positions.insert(*entry["position"].as_text()).second && is_tenth &&
               number_within(entry["weight"], 0.1, 10) &&
               (entry["position"].as_text() != "team" || (entries.size() == 1 && *weight == 1));
    });
}

bool structure_event_filter(const Json& c) {
    const std::string_view event = c["event"].as_text().value_or("");
    const bool is_structure = event == "InhibKilled" || event == "TurretKilled";
    const bool has_team = one_of(c["event"], {"BaronKill", "HordeKill", "DragonKill", "HeraldKill", "Ace"});
    // A filter may be missing, but one that is there has to suit the event: dragonType with
    // BaronKill is refused even if its word is a valid one. Lanes go with both kinds of
    // structures, tiers with turrets only.
    auto allowed = [&](std::string_view key, bool applies, Words words) {
        return !c.contains(key) || (applies && one_of(c[key], words));
    };
    return allowed("byTeam", has_team, {"my", "enemy"}) &&
           allowed("dragonType", event == "DragonKill",
                   {"air", "fire", "earth", "water", "elder", "hextech", "chemtech"}) &&
           allowed("structureTeam", is_structure, {"my", "enemy"}) &&
           allowed("structureLane", is_structure, {"TOP", "MID", "BOT"}) &&
           allowed("turretTier", event == "TurretKilled", {"outer", "inner", "base", "nexus"}) &&
           (!c.contains("actorFilter") || c["actorFilter"].as_bool());
}

}
