#include "services/rooms/share_room/strategy_records.hpp"
#include <algorithm>
#include <cmath>
#include "services/rooms/share_room/public_values.hpp"

namespace tarnivel::rooms {

namespace {

constexpr std::size_t players_of_a_team = 5;

void set_known_word(Json& record, std::string_view key, const Json& source, Words words) {
    if (const std::string word = lenient_text(source[key]); one_of(word, words)) record.set(key, word);
}

enum class Repeats { kept, dropped };
Json role_list(const Json& players, Repeats repeats) {
    Json roles = Json::array();
    for (const Json& player : first_items(players, players_of_a_team)) {
        const std::string_view role = draft_role(player);
        const bool is_there = std::ranges::find(roles.items(), Json(role)) != roles.items().end();
        if (!role.empty() && (repeats == Repeats::kept || !is_there)) roles.push(role);
    }
    return roles;
}

Json execution_node(const Json& node) {
    Json record = Json::object();
    set_present(record, "hero", lenient_text(node["hero"]));
    set_present(record, "role", draft_role(node["role"]));
    set_present(record, "skill", lenient_text(node["skill"]));
    set_known_word(record, "stage", node, {"setup", "payoff", "control", "response", "pressure", "damage_window"});
    set_present(record, "required", node["required"].as_bool());
    if (constexpr std::size_t all = 5; record.size() < all) return {};
    set_known_word(record, "alternative_group", node,
                   {"pressure_tool", "damage_window", "finisher_window", "backup_response", "primary_response",
                    "follow_up_option", "conversion_window", "conditional_payoff"});
    return record;
}

Json action_detail(const Json& detail) {
    Json record = Json::object();
    set_present(record, "text", lenient_text(detail["text"]));
    set_known_word(record, "actor_scope", detail, {"team", "candidate_group", "exact"});
    if (constexpr std::size_t both = 2; record.size() < both) return {};
    record.set("actors", role_list(detail["actors"], Repeats::dropped));
    set_known_word(record, "actor_basis", detail,
                   {"dimension_profile", "dive_structure", "system_member", "rule_fallback"});
    if (const Json& told = detail["actor_group"]; told.is_object()) {
        Json groups = Json::object();
        for (const char* name : {"core_candidates", "protectors", "executors", "first_entry", "follow_up", "finishers"})
            set_present(groups, name, role_list(told[name], Repeats::kept));
        record.set("actor_groups", std::move(groups));
    }
    return record;
}

Json records_of(const Json& list, std::size_t limit, Json (*record_of)(const Json&)) {
    Json records;
    for (const Json& item : first_items(list, limit))
        if (Json record = record_of(item); !record.empty()) records.push(std::move(record));
    return records;
}

Json evidence_record(const Json& evidence) {
    Json record = Json::object();
    const auto within = [&](const char* key, double least) {
        const auto number = read_number(evidence[key]);
        return number && *number >= least && *number <= 100 ? number : std::nullopt;
    };
    set_known_word(record, "kind", evidence, {"legacy_power_score", "duration_bucket_role_win_rate"});
    for (const char* key : {"confidence", "coverage_level"})
        set_known_word(record, key, evidence, {"low", "medium", "legacy", "high", "none"});
    if (const auto coverage = within("coverage", 0)) record.set("coverage", std::round(*coverage));
    for (const char* key : {"my_wr", "enemy_wr"}) set_present(record, key, within(key, 0));
    set_present(record, "delta_pp", within("delta_pp", -100));
    return record;
}

Json strategy_item_record(const Json& item) {
    Json record = Json::object();
    copy_scalars(record, item,
                 {"type", "priority", "title", "trigger", "opportunity", "action", "recommendation", "fallback",
                  "aggression", "gate_passed", "execution_chain", "ability_warning"});
    for (const char* key : {"operatives", "do", "watch", "why", "risks"})
        set_present(record, key, text_items(item[key], 8));
    set_known_word(record, "execution_mode", item,
                   {"key_ability", "layered_entry", "combo_sequence", "response_layers", "pressure_rotation"});
    if (item["actors"].is_array()) record.set("actors", role_list(item["actors"], Repeats::dropped));
    set_present(record, "execution_nodes", records_of(item["execution_nodes"], 4, execution_node));
    set_present(record, "action_details", records_of(item["action_details"], 3, action_detail));
    set_present(record, "evidence", evidence_record(item["evidence"]));
    set_present(record, "plan_b", public_members(item["plan_b"], {"trigger", "condition", "action", "why"}));
    return record;
}

Json compared_sides(const Json& sides) {
    return public_members(sides, {"key", "id", "label", "ally", "my", "left", "enemy", "their", "right"});
}

Json role_item(const Json& item) {
    return public_members(item, {"role", "lane", "position", "hero", "champion", "key", "name", "name_cn", "duty",
                                 "label", "text", "responsibility"});
}

}

Json strategy_phases_record(const Json& strategies) {
    Json phases = Json::object();
    for (const char* phase : {"early", "mid", "late"})
        set_present(phases, phase, records_of(strategies[phase], 6, strategy_item_record));
    return phases;
}

Json roles_record(const Json& roles) {
    if (roles.is_array()) {
        Json list = records_of(roles, players_of_a_team, role_item);
        return list.is_null() ? Json::array() : list;
    }
    Json record = Json::object();
    for (const auto& [name, told] : roles.members()) {
        const std::string_view role = draft_role(name);
        if (role.empty() || record.contains(role)) continue;
        set_present(record, role,
                    is_scalar(told) ? told
                                    : public_members(told, {"hero", "champion", "key", "name", "name_cn", "duty",
                                                            "label", "text", "responsibility"}));
    }
    return record;
}

Json composition_comparison_record(const Json& comparison) {
    if (comparison.is_array()) return records_of(comparison, 6, compared_sides);
    Json record = Json::object();
    for (const char* dimension : {"engage", "frontline", "burst", "sustained_damage", "sustained", "peel", "scaling"})
        set_present(record, dimension,
                    public_members(comparison[dimension], {"label", "ally", "my", "left", "enemy", "their", "right"}));
    return record;
}

Json power_curve_record(const Json& curve) {
    Json record = Json::object();
    for (const char* side : {"my", "ally", "enemy"}) {
        Json values;
        for (const Json& value : first_items(curve[side], 8))
            if (is_scalar(value)) values.push(value);
        set_present(record, side, std::move(values));
    }
    return record;
}

}
