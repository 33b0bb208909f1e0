#include <array>
#include "coach/reminders/rules/condition_catalog.hpp"
#include "coach/reminders/rules/condition_checks.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

bool absent_or_within_spec(const Json& condition, std::string_view kind, std::string_view field) {
    const Json* value = condition.find(field);
    return !value || within_numeric_spec(kind, field, *value);
}

bool is_valid_role_unseen(const Json& c) {
    if (c["team"].as_text() != "enemy") return false;
    if (c["mode"].as_text() == "roam") return one_of(c["position"], {"MID", "TOP", "SUPPORT"}) && c.size() == 4;
    return one_of(c["position"], {"TOP", "MID", "ADC", "SUPPORT", "self"}) &&
           absent_or_within_spec(c, "enemy_role_unseen", "seconds") &&
           only_keys(c, {"kind", "team", "position", "seconds"});
}

bool is_valid_objective_state(const Json& c) {
    return c["state"].as_text() == "spawn_within" ? whole_within(c["value"], 1, 300) : !c.contains("value");
}

}

bool pack_map_state_kinds(std::string_view kind) {
    constexpr std::array<std::string_view, 17> kinds{"stakes",
                                                     "self_area",
                                                     "duel_odds",
                                                     "lane_wave",
                                                     "ally_area",
                                                     "self_carry",
                                                     "local_count",
                                                     "wave_moving",
                                                     "ally_ganked",
                                                     "enemy_vitals",
                                                     "opp_new_items",
                                                     "self_left_home",
                                                     "objective_state",
                                                     "local_fight_odds",
                                                     "enemy_role_unseen",
                                                     "enemy_sighted_area",
                                                     "enemy_unseen_count"};
    return std::ranges::find(kinds, kind) != kinds.end();
}

// Fields with a choice have been looked at by then.
bool is_valid_map_state_condition(const Json& c) {
    const std::string_view kind = c["kind"].as_text().value_or("");
    if (!pack_map_state_kinds(kind) || !condition_catalog_choices(c)) return false;
    if (kind == "self_area") return c.size() == 2;
    if (kind == "ally_area" || kind == "wave_moving") return c.size() == 3;
    if (kind == "duel_odds") return only_keys(c, {"kind", "target", "result"});
    if (kind == "local_count") return whole_within(c["horizonSeconds"], 10, 60) && whole_within(c["value"], 1, 5);
    if (kind == "local_fight_odds") return whole_within(c["horizonSeconds"], 10, 60);
    if (kind == "enemy_sighted_area") return whole_within(c["value"], 1, 5) && whole_within(c["withinSeconds"], 1, 60);
    if (kind == "enemy_unseen_count") return whole_within(c["value"], 1, 5) && whole_within(c["seconds"], 15, 300);
    if (kind == "enemy_role_unseen") return is_valid_role_unseen(c);
    if (kind == "enemy_vitals")
        return absent_or_within_spec(c, kind, "value") && only_keys(c, {"kind", "position", "value"});
    if (kind == "objective_state") return is_valid_objective_state(c);
    if (kind == "lane_wave")
        return absent_or_within_spec(c, kind, "holdSeconds") && only_keys(c, {"kind", "lane", "state", "holdSeconds"});
    return c.size() == 1;
}

}
