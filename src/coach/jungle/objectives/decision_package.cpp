/*
 * Packs the advice for one great monster into a JSON object for the decision tree. The key picks
 * the value text, the preparation step and the neighbouring lanes. The reasons gathered elsewhere
 * go in unchanged as available, missing and risk gates. Nothing is judged here, so required_gates
 * lists what a decision needs and not what was found.
 */
#include "coach/jungle/objectives/decision_package.hpp"
#include <algorithm>
#include "base/core/numbers.hpp"

namespace tarnivel::coach {

namespace {

std::string_view objective_value(std::string_view key) {
    struct Value {
        std::string_view objective, text;
    };
    // The entry with the empty name has to stay last: every key starts with an empty string, so an
    // earlier place would hide the entries after it. It also means the search below finds a match
    // for any key, which is why its result is dereferenced without a check.
    constexpr Value values[] = {
        {"dragon", "小龙价值：中下能先到小龙河道、人数和敌野风险支持时才接，核心是龙魂节奏和下半区主动权。"},
        {"voidgrubs", "巢虫价值：上中能先动时接，核心是上半区推进节奏和第一资源交换。"},
        {"herald", "先锋价值：上中能先到先锋河道、上路线权和敌野风险支持时接，核心是把上半区推进优势转成撞塔节奏。"},
        {"baron", "大龙价值：上中能先到大龙河道、人数、惩戒和敌野风险都要支持，核心是中后期推进终结。"},
        {"", "资源价值：先看相邻线谁能先到、人数和敌野风险，再决定接、站河道口、换图或放弃。"}};
    return std::ranges::find_if(values, [&](const Value& value) { return key.starts_with(value.objective); })->text;
}

std::string_view preparation(std::string_view key, double game_time) {
    const auto spawn = objective_key_spawn_time(key);
    if (!spawn) return "资源窗口";
    // With "dragon:300" at second 265 there are 35 seconds left, which gives "40秒站河道口". Exactly 40
    // falls into that step too, and 0 or less counts as already spawned.
    const double seconds = to_tenths(*spawn - game_time);
    return seconds > 40 ? "60秒准备" : seconds > 20 ? "40秒站河道口" : seconds > 0 ? "20秒决策" : "已刷新窗口";
}

}

Json build_jungle_resource_decision_tree_package(std::string_view key, double game_time,
                                                 const ObjectiveReasons& reasons, std::string_view user_action) {
    const ObjectiveSide& side = objective_side(key);
    return Json::object(
        {{"schema_version", "jungle_resource_decision_tree_package_v1"},
         {"source_policy", "jungle_video_source_profile_v1.objective_decision_matrix"},
         {"objective_value", objective_value(key)},
         {"prep_bucket", preparation(key, game_time)},
         {"required_gates",
          Json::array({"objective_timer", side.lane_evidence, "team_numbers", "enemy_jungler_relation",
                       "entrance_control_or_safe_position", "camp_or_recall_tempo", "smite_state_if_available"})},
         {"available_gates", reasons.stable},
         {"missing_gates", reasons.missing},
         {"risk_gates", reasons.risks},
         {"fallback_options", std::vector(side.alternatives)},
         {"user_action", user_action},
         {"do_not_claim", Json::array({"不要声称敌方无闪、精确血量、隐藏打野精确位置或技能已交。",
                                       "小兵数量或血量模型只能辅助判断，不能单独证明可以开资源。",
                                       "敌方打野未知时只能说需要确认或根据河道口/人数降级，不能说已经看见。"})}});
}

}
