/*
 * Judges whether a strategy for level 6 suits the player's champion, either because a fixed list
 * names the champion for the role or because the plan's own material speaks of that level. One of
 * the two is enough, and the result tells which it was. A further function finds the champion's
 * name in the live match, the lane assignments or the match context, in this order. Nothing is
 * stored between calls.
 */
#include "coach/advice/level_six.hpp"
#include <algorithm>
#include <span>
#include "base/game/match_fields.hpp"
#include "base/game/player_champion.hpp"

namespace tarnivel::coach {

namespace {

// Part of the text is enough, so a name that is written together with a title still meets its
// entry.
bool mentions(std::string_view text, std::span<const std::string_view> words) {
    return std::ranges::any_of(words, [&](std::string_view word) { return text.contains(word); });
}

// Keys are compared for equality with the result of normalize_champion_key, so a new entry must be
// in that form or it won't match. Names are searched for within the lowered champion name, so
// Latin letters in them would have to be lower case.
constexpr std::string_view pick_keys[] = {"lissandra", "malphite"};
constexpr std::string_view pick_names[] = {"石头人", "墨菲特", "冰女", "丽桑卓"};
constexpr std::string_view jungle_keys[] = {"vi",      "zac",      "amumu",    "diana",      "briar",       "lillia",
                                            "wukong",  "evelynn",  "warwick",  "karthus",    "hecarim",     "sejuani",
                                            "skarner", "nocturne", "jarvaniv", "monkeyking", "fiddlesticks"};
constexpr std::string_view jungle_names[] = {
    "稻草人",   "远古恐惧", "阿木木",   "蔚",       "皇子",       "德玛西亚皇子", "猴子",     "齐天大圣", "皎月",
    "皎月女神", "狼人",     "祖安怒兽", "死歌",     "死亡颂唱者", "人马",         "战争之影", "猪妹",     "北地之怒",
    "扎克",     "蝎子",     "水晶先锋", "百裂冥犬", "梦魇",       "永恒梦魇",     "寡妇",     "伊芙琳",   "莉莉娅"};
constexpr std::string_view carry_keys[] = {"ashe",  "jhin",   "varus",  "nilah",      "kaisa",
                                           "xayah", "twitch", "samira", "missfortune"};
constexpr std::string_view carry_names[] = {"寒冰",     "艾希",     "韦鲁斯", "瘟疫之源", "图奇", "莎弥拉", "尼菈",
                                            "赏金猎人", "厄运小姐", "戏命师", "烬",       "卡莎", "霞"};

// Champions whose match turns at level 6
struct StrongAtSix {
    std::string_view role;  // empty: any
    std::string_view reason;
    std::span<const std::string_view> keys, names;
};
// The first list that fits gives the reason. As the list for any role comes first, malphite in the
// jungle is reported as lane_or_pick.
constexpr StrongAtSix strong_at_six[] = {
    {"", "strong6_whitelist:lane_or_pick", pick_keys, pick_names},
    {"JUNGLE", "strong6_whitelist:jungle_transform", jungle_keys, jungle_names},
    {"ADC", "strong6_whitelist:adc_transform", carry_keys, carry_names},
};

struct Champion {
    std::string key, name;  // both as they are compared
};

// A list needs both its role and the champion: vi fits as JUNGLE but not as ADC. Equality of keys
// keeps a short one like "vi" from matching longer keys that contain it.
std::string_view whitelist_reason(std::string_view role, const Champion& champion) {
    for (const StrongAtSix& list : strong_at_six)
        if ((list.role.empty() || list.role == role) &&
            (std::ranges::find(list.keys, champion.key) != list.keys.end() || mentions(champion.name, list.names)))
            return list.reason;
    return {};
}

// The text, and the same in lower case
bool speaks_of_level_six(std::string_view text, std::string_view lower) {
    // A "level_spike" doesn't say which level is meant, so it counts only together with a 6
    // somewhere in the text.
    constexpr std::string_view english[] = {"level_6", "level6",      "level 6",  "lvl6",
                                            "lv6",     "own_level_6", "ultimate", "ult"};
    constexpr std::string_view chinese[] = {"6级", "六级", "到6", "等6", "强6", "大招", "质变"};
    return mentions(lower, english) || mentions(text, chinese) || (lower.contains("level_spike") && text.contains('6'));
}

// A whole document speaks of many champions.
bool speaks_of_champion(std::string_view text, std::string_view lower, const Champion& champion) {
    // A key like "vi" would turn up inside unrelated words of a long document, so shorter ones are
    // not searched for. The name is measured in characters, not bytes, because a single Chinese
    // character already takes three bytes in UTF-8.
    constexpr std::size_t shortest = 3;
    return (champion.key.size() >= shortest && normalize_champion_key(text).contains(champion.key)) ||
           (count_characters(champion.name) >= shortest && lower.contains(champion.name));
}

// Refers to the value without owning it, so the plan's documents must outlive the list of sources.
struct Source {
    std::string_view name;
    const Json& value;
    bool is_document = false;
};

// The value is searched as serialised text, keys included, so a member that is called "ultimate"
// speaks of level six as much as a sentence does.
bool is_about(const Source& source, const Champion& champion) {
    if (source.value.is_null()) return false;
    const std::string text = source.value.to_text(), lower = ascii_lower(text);
    return speaks_of_level_six(text, lower) && (!source.is_document || speaks_of_champion(text, lower, champion));
}

}

Json level6_strategy_eligibility(MatchRole role, std::string_view champion_name, const LevelSixSources& plan) {
    const Champion champion{normalize_champion_key(champion_name), ascii_lower(trim(champion_name))};
    const std::string_view known_role = match_role_label(role);
    // The narrow fields need only speak of level six, while the two whole documents must name the
    // champion as well. Since coachPlan contains its own focus, the same words can bring in both
    // names.
    const Source all[] = {
        {"livePolicyContext.tacticalIdentity",
         first_present_key(plan.live_policy_context, {"tacticalIdentity", "tactical_identity"})},
        {"livePolicyContext.focus", plan.live_policy_context["focus"]},
        {"coachPlan.focus", plan.coach_plan["focus"]},
        {"coachPlan.liveFocus", first_present_key(plan.coach_plan, {"liveFocus", "live_focus"})},
        {"coachSessionProfile.focus", plan.coach_session_profile["focus"]},
        {"matchContext.focus", plan.client_context["matchContext"]["focus"]},
        {"coachPlan", plan.coach_plan, true},
        {"coachSessionProfile", plan.coach_session_profile, true},
    };
    Json sources = Json::array();
    // The sources are gathered even for a listed champion, so they may be filled or empty while
    // whitelist is true.
    for (const Source& source : all)
        if (is_about(source, champion)) sources.push(source.name);

    const std::string_view whitelisted = whitelist_reason(known_role, champion);
    const bool is_enabled = !whitelisted.empty() || sources.size() > 0;
    // The list takes precedence as the reason: a listed champion whose plan also speaks of level
    // six still reports the list.
    const std::string_view reason = !whitelisted.empty() ? whitelisted
                                    : is_enabled         ? "existing_knowledge_source"
                                                         : "no_strong6_source";
    return Json::object({{"enabled", is_enabled},
                         {"role", known_role},
                         {"champion", champion_name},
                         {"sources", std::move(sources)},
                         {"whitelist", !whitelisted.empty()},
                         {"reason", reason},
                         {"policy", "only_user_own_level_6_can_trigger_ai_strategy"}});
}

std::string strategy_focus_champion(MatchRole role, const LiveMatch& match, const Json& client_context) {
    if (match.me() && !match.me()->champion.empty()) return match.me()->champion;
    // Without a known role there is no lane to look up, so the search goes straight on to the
    // focus.
    if (role != MatchRole::unknown) {
        const Json& assigned = client_context["myLaneAssignments"][match_role_label(role)];
        // An assignment is either the bare name or an object that holds it under one of several
        // keys.
        const std::string_view name =
            assigned.is_text() ? trim(text_of(assigned))
                               : json_first_string(assigned, {"championName", "championKey", "rawChampionName",
                                                              "displayName", "name", "key", "alias"});
        // A name that fails this test isn't returned; the focus of the match context gets its turn
        // instead.
        if (is_truthy_text(name)) return std::string(name);
    }
    return std::string(
        json_first_string(client_context["matchContext"]["focus"], {"championKey", "championName", "name", "alias"}));
}

}
