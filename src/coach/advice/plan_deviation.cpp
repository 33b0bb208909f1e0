/*
 * Decides whether a status light is reason enough to change the match plan, and words that change
 * for each role. The two permission checks look at flags in the status record first and search its
 * texts for known words after that, so a record without flags can still count. The wording comes
 * from one table, read from the top, which the title, the adjustment and the forced deviation
 * share.
 */
#include "coach/advice/plan_deviation.hpp"
#include <algorithm>
#include "base/core/json_spellings.hpp"
#include "base/core/numbers.hpp"
#include "base/core/spellings.hpp"

namespace tarnivel::coach {

namespace {

// Serves twice: as a word to look for in a status, and as the direction of the deviation built
// below. No row of the table names it, so such a deviation gets one of the general rows at the
// end.
constexpr std::string_view forced_plan_b = "rule_forced_plan_b";

// A row fits when both its direction and its role do. The texts are views of literals, so a row
// owns nothing.
struct PlanChange {
    std::string_view direction;  // empty: any
    MatchRole role;              // unknown: any
    std::string_view title, adjustment;
};
constexpr std::string_view explain_change = "解释当前转折点，并重写下一段关注线/半区/资源与边界。";
// The first that fits counts.
constexpr PlanChange changes[] = {
    {"economy_swing_to_ahead", MatchRole::unknown, "经济反转后的优势兑现",
     "短时间经济大反转转为优势，只改写接下来 60-180 秒的兑现路径，不能替代状态灯秒级开团/开资源许可。"},
    {"economy_swing_to_behind", MatchRole::unknown, "经济反转后的止损重规划",
     "短时间经济大反转转为劣势，优先止损、收缩视野线和重建下一波资源前条件，避免用高风险动作追回。"},
    {"weak_plan_now_ahead", MatchRole::top, "优势线压制转资源",
     "从稳线发育切到利用优势线权压制、守河道口或给先锋侧准备。"},
    {"weak_plan_now_ahead", MatchRole::mid, "中路线权转河道/边线",
     "从稳线过渡切到中路线权服务河道、边线联动或资源侧提前站位。"},
    {"weak_plan_now_ahead", MatchRole::adc, "优势线转资源侧",
     "从抗压发育切到保持安全输出、推线后转中或配合资源侧，但不越过状态灯许可。"},
    {"weak_plan_now_ahead", MatchRole::support, "跟强点布视野/保护优势",
     "从稳线保护切到跟强点控视野、保护优势队友和提前站资源侧。"},
    {"weak_plan_now_ahead", MatchRole::jungle, "优势路强侧覆盖/反蹲",
     "从保守开局切到围绕优势路覆盖/反蹲；入侵或资源只能写成状态灯待确认条件。"},
    {"strong_plan_now_behind", MatchRole::top, "稳线止损与等打野", "从对线压制切到控线止损、防抓和等打野/TP 窗口。"},
    {"strong_plan_now_behind", MatchRole::mid, "稳线防抓与同步打野",
     "从主动推线游走切到稳线防抓、同步打野和等待关键技能/装备节点。"},
    {"strong_plan_now_behind", MatchRole::adc, "安全吃线与等保护",
     "从压制换血切到安全吃线、等辅助/打野同步和降低死亡成本。"},
    {"strong_plan_now_behind", MatchRole::support, "收缩视野线与保护核心",
     "从主动开节奏切到收缩视野线、保护核心和等待人数/技能条件恢复。"},
    {"strong_plan_now_behind", MatchRole::jungle, "安全营地与换对侧收益",
     "从主动节奏切到安全营地、换对侧和下一轮资源准备；避免低收益硬抓。"},
    {"", MatchRole::support, "转折后辅助重规划", explain_change},
    {"", MatchRole::jungle, "转折后打野重规划", explain_change},
    {"", MatchRole::unknown, "转折后战略重规划", explain_change},
};
// Rows for one direction must stay above those for any, or they would never be reached. The last
// row fits everything, which is why the iterator can be dereferenced unchecked; keep it last.
// Support with "rule_forced_plan_b" passes all the named directions and gets "转折后辅助重规划", while adc
// falls through to "转折后战略重规划". An unknown role with "weak_plan_now_ahead" ends there as well,
// since no row of that direction is for any role.
const PlanChange& plan_change(MatchRole role, std::string_view direction) {
    return *std::ranges::find_if(changes, [&](const PlanChange& change) {
        return (change.direction.empty() || change.direction == direction) &&
               (change.role == MatchRole::unknown || change.role == role);
    });
}

// A plain search for substrings that minds upper and lower case. The words are written in lower
// case, so callers lower the text first.
bool mentions(std::string_view text, Words words) {
    return std::ranges::any_of(words, [&](std::string_view word) { return text.contains(word); });
}

}

// Title and adjustment are looked up separately but by the same rule, so equal arguments give two
// texts of one row.
std::string_view plan_change_target_title(MatchRole role, std::string_view direction) {
    return plan_change(role, direction).title;
}

std::string_view plan_change_role_adjustment(MatchRole role, std::string_view direction) {
    return plan_change(role, direction).adjustment;
}

bool strategic_replan_allowed(const StatusLightEntry& status, std::uint64_t now_ms) {
    constexpr std::uint64_t fresh_ms = 12'000;
    constexpr std::string_view not_viable = "verified_not_viable";
    // A stale light can't change the plan, whatever its flags say, so this comes before them. An
    // age of exactly 12'000 ms still counts.
    if (ms_since(status.taken_at_ms, now_ms) > fresh_ms) return false;
    // One flag under any of these names is enough, and then the texts aren't looked at.
    if (json_flag(status.bubble(), {"majorPlanChange", "major_plan_change", "strategicReplan", "strategic_replan",
                                    "strategicBubbleAllowed", "strategic_bubble_allowed", "longLived", "long_lived"}))
        return true;
    // The blanks between the four fields keep a word from arising where one ends and the next
    // begins.
    const std::string text =
        ascii_lower(fmt::format("{} {} {} {}", status.state_key, status.action, status.label, status.short_text));
    if (mentions(text, {"plan_deviation", "strategic_replan", "major_plan_change", forced_plan_b})) return true;

    // A great monster that can't be had is traded for something else.
    const bool is_given_up =
        status.verification_outcome == not_viable || ascii_lower(status.state_key).contains(not_viable);
    // Being given up isn't enough: the text must name both a resource and a trade. "小龙" with
    // "drop_and_trade" passes, "小龙" alone doesn't.
    return is_given_up && mentions(text, {"objective", "resource", "小龙", "巢虫", "资源"}) &&
           mentions(text, {"drop_and_trade", "trade_or_drop", "fallback_trade", "verified_drop", "换经济", "换节奏"});
}

// Looks at the record inside the status and not at its age, so a caller that cares how old the
// light is must check that itself.
bool major_plan_change_allowed(const StatusLightEntry& status) {
    const Json& decision = status.bubble();
    // Records of any other kind are turned down before their flags are read, so a flag alone
    // doesn't open this way.
    if (!is_support_status_record(decision)) return false;
    if (json_flag(decision, {"majorPlanChange", "major_plan_change", "longLived", "long_lived",
                             "strategicBubbleAllowed", "strategic_bubble_allowed"}))
        return true;
    std::string text(json_first_string(decision, {"stateKey", "state_key", "state"}));
    // Each group yields one string, by the first of its keys that has one: "headline" is used only
    // where "detail" gives none. Alternatives go into one group, fields that should all be
    // searched into groups of their own.
    for (const Keys keys : {Keys{"kind"}, Keys{"label"}, Keys{"short"}, Keys{"detail", "headline"}})
        text.append(" ").append(json_first_string(decision, keys));
    return mentions(ascii_lower(text), {"major_plan_change", "long_term", "phase_transition", "strategic_replan",
                                        "长期", "大改", "改线", "换计划"});
}

// For a plan that a rule or a status light has blocked, not one measured against the match:
// "expected" and "actual" therefore name sources and hold no figures. The status light goes along
// whole as statusBubble, so the reader can see what forced the change. Whether a change is allowed
// isn't asked here; that is for the caller to settle first.
Json build_rule_forced_plan_deviation(MatchRole role, const StatusLightEntry& status) {
    Json deviation =
        Json::object({{"deviationKind", "status_rule_fallback"},
                      {"deviationDirection", forced_plan_b},
                      {"role", match_role_label(role)},
                      {"expected", Json::object({{"source", "ai_mainline_or_previous_plan"},
                                                 {"state", "plan_a_blocked_by_rule_or_status_light"}})},
                      {"actual", Json::object({{"source", "status_light_or_backend_rule"},
                                               {"statusBubble", build_status_light_payload(status)}})},
                      {"target", plan_change_target_title(role, forced_plan_b)},
                      {"roleAdjustment", plan_change_role_adjustment(role, forced_plan_b)},
                      {"policy", "status_light_or_backend_rule_forced_replan; ai_explains_macro_adjustment_only"}});
    // The transition point and the policy go out under both spellings, with the same value in
    // each.
    set_both(deviation, "transitionPoint", "transition_point",
             "status_light_or_backend_rule_confirmed_current_plan_condition_failed");
    set_both(deviation, "replanPolicy", "replan_policy",
             "rewrite_next_60_180_seconds_from_confirmed_turning_point; ai_explains_macro_adjustment_only");
    return deviation;
}

}
