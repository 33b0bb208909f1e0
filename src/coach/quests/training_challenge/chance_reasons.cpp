/*
 * Turns the evidence behind an advice into Chinese phrases that say why a gank or a fight for an
 * objective looked promising. Both entry points pick out parts of the evidence, look there for
 * codes, flags and numbers, gather at most one phrase for each question in a fixed order, and hand
 * the list to sum_up, which cuts it and builds the sentence. Nothing is kept between calls. The
 * order of the questions matters: the first two reasons found make the summary, and the last one
 * found is the first to be cut.
 */
#include "coach/quests/training_challenge/chance_reasons.hpp"
#include <fmt/format.h>
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/jungle/lane_plan.hpp"

namespace tarnivel::coach {

namespace {

// A document as text, to look for the codes that stand anywhere in it, as names or as values
class Codes {
public:
    // The text is lower-cased once here, so codes have to be asked for in lower case. That is why
    // "enemyjunglerpositionunknown" stands beside the spelling with underscores.
    explicit Codes(const Json& document) : text_(ascii_lower(document.to_text())) {}
    // One code out of the list is enough, and it also matches inside a longer word: "top_side" is
    // found in "enemy_top_side".
    bool have(Words codes) const {
        return std::ranges::any_of(codes, [&](std::string_view code) { return text_.contains(code); });
    }

private:
    std::string text_;
};

// The first value under one of these names, at any depth, that fits
const Json* find_anywhere(const Json& value, Words names, bool (*fits)(const Json&)) {
    // Depth first: a value is tested before its own content is searched, but a match deep inside
    // an earlier member wins over a later member at this level. The result points into the
    // document, so it must not outlive it.
    for (const auto& [name, each] : value.members()) {
        if (one_of(name, names) && fits(each)) return &each;
        if (const Json* found = find_anywhere(each, names, fits)) return found;
    }
    for (const Json& each : value.items())
        if (const Json* found = find_anywhere(each, names, fits)) return found;
    return nullptr;
}

// A false under one of the names doesn't end the search, because it doesn't fit; a true further on
// still counts.
bool has_flag(const Json& value, Words names) {
    return find_anywhere(value, names, [](const Json& each) { return each.as_bool() == true; });
}
// Values that aren't numbers are passed over. With no number at all the answer is 0, so a caller
// that asks for a low value has to rule out 0 itself.
double number_in(const Json& value, Words names) {
    const Json* found = find_anywhere(value, names, [](const Json& each) { return each.is_number(); });
    return found ? found->as_f64().value_or(0) : 0;
}

// The summary takes the first two reasons, the list keeps up to four. With the lead "小龙：" and the
// reasons A, B and C the summary is "小龙：A，B。", and C stands in the list alone. Without any reason
// the fallback becomes the one reason, so reasons[0] exists below.
ChanceReasons sum_up(std::string_view lead, std::vector<std::string> reasons, std::string_view without_any) {
    constexpr std::size_t most = 4;
    if (reasons.empty()) reasons.emplace_back(without_any);
    if (reasons.size() > most) reasons.resize(most);
    std::string summary = std::string(lead) + reasons[0];
    if (reasons.size() > 1) summary += "，" + reasons[1];
    return {.summary = summary + "。", .reasons = std::move(reasons)};
}

std::string_view map_half_label(std::string_view lane) {
    return lane == "top" ? "上半区" : lane == "bot" ? "下半区" : "附近半区";
}

// A missing cost reads as 0 and must not pass for a cheap route, hence the lower bound. A cost of
// 34 is still cheap, 34.5 isn't.
bool is_cheap_route(const Json& evidence, std::string_view lane) {
    constexpr double still_cheap = 34;
    const Json& plan = lane_in_plan_record(evidence["junglePlanLaneBias"], lane);
    const double cost = plan["routeCostScore"].as_f64().value_or(0);
    return cost > 0 && cost <= still_cheap;
}

// Gives one reason at most, and the first test that holds wins: an unknown position outweighs
// whatever else is said about the jungler. Empty means there is nothing to say, and the caller
// then adds no reason.
std::string enemy_jungler_reason(const Codes& codes, std::string_view lane, bool is_counter_gank) {
    if (codes.have({"enemy_jungler_position_unknown", "enemyjunglerpositionunknown", "enemy_jungle_unknown"}))
        return "敌方打野位置未知，风险未排除";
    if (is_counter_gank && codes.have({"same_side"})) return "敌方打野可能在同侧，适合反蹲";
    if (codes.have({"enemy_jungler_not_contesting", "enemyjunglernotcontesting", "not_contesting_side"}))
        return "敌方打野最近不在目标半区";
    // The jungler's side is good news only when it is the opposite one, so these two tests depend
    // on the lane; for the middle lane neither applies.
    if (lane == "top" && codes.have({"bottom_side", "bottomside"}))
        return fmt::format("敌方打野最近在{}露头", map_half_label("bot"));
    if (lane == "bot" && codes.have({"top_side", "topside"}))
        return fmt::format("敌方打野最近在{}露头", map_half_label("top"));
    return {};
}

}

// Five questions are asked in turn: pressure, distance, control, health and the enemy jungler. If
// all five give a reason, sum_up drops the one about the jungler, as it comes last.
ChanceReasons gank_chance_reasons(const Json& evidence, std::string_view lane, bool is_counter_gank) {
    const Json& lane_state = first_present_key(evidence, {fmt::format("{}Lane", lane), fmt::format("{}_lane", lane)});
    const Json& rescue = first_present_key(evidence, {"lowHpRescueWindow", "low_hp_rescue_window"});
    const Json& setup = first_present_key(lane_state, {"laneSetup", "lane_setup"});
    const Codes gank(first_present_key(evidence, {"jungleGankWindow", "jungle_gank_window"}));
    const std::string_view label = lane_label_zh(lane);

    std::vector<std::string> reasons;
    // The same flags serve both kinds of gank: an ally who presses is the reason for a
    // countergank, while in a plain gank they stand for an enemy lane that is past the river.
    const bool is_ally_pressing = has_flag(lane_state, {"allyPressingByMap", "allyPressingByCameraMinions"});
    if (is_counter_gank) {
        if (is_ally_pressing || gank.have({"ally_pressing_countergank_window", "ally_over_river_countergank_watch"}))
            reasons.push_back(fmt::format("{}队友压过河道，适合反蹲", label));
    } else if (is_ally_pressing || gank.have({"enemy_pushed_past_river", "over_river"})) {
        reasons.push_back(fmt::format("敌方{}压过河道", label));
    }

    // Being close by says more than a cheap route, so the cost is looked at only when no code
    // tells of nearness.
    if (gank.have({"nearby_half", "selfnearbyhalf", "strongproximitysource", "selfpositionsource"}))
        reasons.push_back(fmt::format("你在{}，能顺路到场", map_half_label(lane)));
    else if (is_cheap_route(evidence, lane))
        reasons.emplace_back("这条路线成本低");

    if (has_flag(lane_state, {"teammateHealthReady", "teammateResourceReady"}) ||
        Codes(setup).have({"hard_cc", "setup", "dash_followup", "control", "控制"}))
        reasons.emplace_back("目标路有控制或跟进");

    // Both limits are shares of full health, and both are inclusive: a drop of 0.18 is sudden, and
    // 0.45 left is low.
    constexpr double sudden_drop = 0.18, low_health = 0.45;
    const double enemy_health = number_in(lane_state, {"enemyHealthMin", "enemy_health_min"});
    // A sudden drop in the rescue window goes before low enemy health, and just one of the two is
    // told. The test for more than 0 keeps a missing health value from counting as low.
    if (number_in(rescue, {"dropPct", "drop_pct"}) >= sudden_drop ||
        Codes(rescue).have({"health_drop", "血量快速下降"}))
        reasons.emplace_back("目标路血量快速下降");
    else if (has_flag(lane_state, {"enemyHealthGankable", "enemy_health_gankable"}) ||
             (enemy_health > 0 && enemy_health <= low_health))
        reasons.emplace_back("目标路敌方血量偏低");

    if (std::string reason = enemy_jungler_reason(Codes(evidence), lane, is_counter_gank); !reason.empty())
        reasons.push_back(std::move(reason));
    return sum_up("", std::move(reasons), "系统确认这次属于可抓或可反蹲机会");
}

// The stronger of two related codes silences the weaker one, so the reasons don't repeat
// themselves. Five can be found, and then the one about combat power is cut, being the last.
ChanceReasons resource_chance_reasons(const Json& evidence, std::string_view objective_key) {
    const Json* const decision = first_member(evidence, {"resourceDecision", "resource_decision"});
    // Without a decision of its own the whole evidence is searched for the codes.
    const Codes codes(decision ? *decision : evidence);
    std::vector<std::string> reasons;
    // Tells whether it has added the reason, so that a caller can try a weaker one when it hasn't.
    auto add_if = [&](Words any, const char* reason) {
        const bool is_so = codes.have(any);
        if (is_so) reasons.emplace_back(reason);
        return is_so;
    };
    add_if({"resource_lane_control_verified", "resource_side_lane_entry_supported", "supported_lanes"},
           "资源侧线权能支撑进河道");
    add_if({"objective_all_required_lanes_verified"}, "相关路线已经确认");
    if (!add_if({"enemy_jungler_not_contesting_side", "enemy_jungler_not_contesting_offsets_uncertainty"},
                "敌方打野暂时不在资源侧"))
        add_if({"enemy_jungler_unknown_offset_by_lane_control", "enemy_jungler_unknown_offset_by_team_state"},
               "敌方打野位置不明，但线权或人数能覆盖风险");
    if (!add_if({"team_numbers_advantaged"}, "人数领先，可以先占资源区"))
        add_if({"team_numbers_even_or_better"}, "人数不亏，可以先占资源区");
    add_if({"ally_team_power_window_allows_contest", "ally_jungle_personal_lead_allows_contest"}, "当前战力允许接资源");
    const std::string lead = fmt::format("{}：", objective_label_zh(objective_type_of_key(objective_key)));
    return sum_up(lead, std::move(reasons), "系统确认这次属于可控资源时机");
}

// Looks for a part of the key in any letter case, and the first row that matches wins: "VoidGrubs"
// becomes "grubs". A key without any of the parts gives the general type, not an empty one.
std::string_view objective_type_of_key(std::string_view objective_key) {
    constexpr std::pair<std::string_view, std::string_view> types[] = {
        {"dragon", "dragon"}, {"grub", "grubs"}, {"void", "grubs"}, {"herald", "rift_herald"}, {"baron", "baron"}};
    const std::string key = ascii_lower(objective_key);
    for (const auto& [part, type] : types)
        if (key.contains(part)) return type;
    return "neutral_objective";
}

// Expects a type as objective_type_of_key returns it, compared as a whole: "grubs" has a label,
// while "grub" gets the general "资源".
std::string_view objective_label_zh(std::string_view objective_type) {
    constexpr std::pair<std::string_view, std::string_view> labels[] = {
        {"dragon", "小龙"}, {"grubs", "巢虫"}, {"rift_herald", "先锋"}, {"baron", "大龙"}};
    for (const auto& [type, label] : labels)
        if (type == objective_type) return label;
    return "资源";
}

}
