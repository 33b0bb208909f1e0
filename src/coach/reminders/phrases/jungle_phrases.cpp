/*
 * Reads the phrases that guide a jungler and gives each back as one checked Json condition.
 * Verdicts behind "打野判断：" are taken apart from their endings; other phrases are matched against a
 * table of patterns, whose groups fill the members of a prepared condition. Comparisons of levels
 * are tried last and have their own reader. Constant tables turn words into keys, and a word that
 * they don't know makes that reading fail instead of leaving a gap.
 */
#include "coach/reminders/phrases/jungle_phrases.hpp"
#include <span>
#include <vector>
#include "base/core/patterns.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"
#include "coach/reminders/rules/condition_checks.hpp"

namespace tarnivel::coach {

namespace {

// "某路" and "任意" mean the same here, so a verdict may use either.
constexpr PhraseWord lanes[] = {{"某路", "any"}, {"任意", "any"}, {"上路", "top"}, {"中路", "mid"}, {"下路", "bot"}};
constexpr PhraseWord objectives[] = {{"资源", "any"},       {"小龙", "dragon"}, {"远古龙", "elder"},
                                     {"巢虫", "voidgrubs"}, {"先锋", "herald"}, {"大龙", "baron"}};
constexpr PhraseWord targets[] = {{"上路", "top"},    {"中路", "mid"},     {"下路", "bot"},
                                  {"小龙", "dragon"}, {"远古龙", "elder"}, {"巢虫", "voidgrubs"},
                                  {"先锋", "herald"}, {"大龙", "baron"},   {"我", "self"}};
// Lane and role names are interchangeable: "上路" and "上单" both give TOP.
constexpr PhraseWord roles[] = {{"任意位置", "any"}, {"上单", "TOP"}, {"上路", "TOP"},     {"中单", "MID"},
                                {"中路", "MID"},     {"射手", "ADC"}, {"辅助", "SUPPORT"}, {"打野", "JUNGLE"}};
constexpr PhraseWord areas[] = {{"任意区域", "any"},
                                {"上半区", "upper"},
                                {"下半区", "lower"},
                                {"中路", "mid"},
                                {"我这侧", "my_side"},
                                {"另一侧", "other_side"},
                                {"我方打野同侧", "ally_jungler_side"},
                                {"我方打野另一侧", "away_from_ally_jungler"}};

// Both lane and objective are set for every verdict; the one that the verdict isn't about is
// "any".
Json call_condition(std::string_view call, std::string_view lane, std::string_view objective) {
    return Json::object({{"kind", "jungle_call"}, {"call", call}, {"lane", lane}, {"objective", objective}});
}

// Longer endings stand before those that they end in.
std::optional<Json> jungle_call(std::string_view judgment) {
    constexpr PhraseWord of_monsters[] = {{"差不多能打", "objective_almost"},
                                          {"这波别打", "objective_risk"},
                                          {"这波不打", "objective_skip"},
                                          {"能打", "objective_go"}};
    constexpr PhraseWord of_lanes[] = {{"差不多能抓", "gank_almost"},  {"值得反蹲", "countergank"},
                                       {"要接应", "rescue"},           {"能抓", "gank"},
                                       {"自身状态不够", "self_state"}, {"这波抓不了", "gank_skip"},
                                       {"队友变了", "ally_changed"},   {"兵线撑不久", "wave_short"}};
    // The first ending that fits decides. "小龙差不多能打" leaves "小龙"; had "能打" been tried first,
    // "小龙差不多" would be left, which no table knows.
    for (const auto& [ending, call] : of_monsters) {
        // A new copy in each round, because take_end shortens what it is given.
        std::string_view subject = judgment;
        if (!take_end(subject, ending)) continue;
        // "小龙能打", "小龙资源能打" and "资源能打"
        if (subject != "资源") take_end(subject, "资源");
        // A bare "能打" leaves an empty subject, which isn't in the table, so it gives nothing.
        // "资源能打" is the wording for any objective.
        const auto objective = meaning_of(objectives, subject);
        return objective ? std::optional(call_condition(call, "any", *objective)) : std::nullopt;
    }
    for (const auto& [ending, call] : of_lanes) {
        std::string_view subject = judgment;
        if (!take_end(subject, ending)) continue;
        // Here an empty subject is allowed: "能抓" alone means any lane, and "上路能抓" gives top.
        const auto lane = subject.empty() ? "any" : meaning_of(lanes, subject);
        return lane ? std::optional(call_condition(call, *lane, "any")) : std::nullopt;
    }
    return {};
}

// A form with the members that its groups fill, in their order
struct Member {
    const char* key;
    PhraseWords words = {};  // none: a number
};
// The members must follow the order of the pattern's groups and may not outnumber them, since
// read_form takes group i + 1 for member i without checking the size.
struct Form {
    Pattern pattern;
    Json condition;  // what is the same in all of them
    std::vector<Member> members;
};

// The table is built on the first call and stays for the life of the program, so the returned span
// remains valid.
std::span<const Form> forms() {
    static constexpr PhraseWord sides[] = {{"敌方", "enemy"}, {"我方", "my"}};
    const auto kind = [](const char* name) { return Json::object({{"kind", name}}); };
    const auto metric = [](const char* name, const char* of) { return Json::object({{"kind", name}, {"metric", of}}); };
    const auto river = [](bool is_near) {
        return Json::object({{"kind", "lane_over_river"}, {"selfNearby", is_near}});
    };
    // "回家了" carries no number, so the value is fixed at 0 and the position alone is filled in.
    const Json home = Json::object({{"kind", "ally_lane_state"}, {"metric", "home"}, {"value", 0}});
    // For example, "对面打野最快20秒能到小龙（按60秒内的露头算）" gives seconds 20, target dragon and maxAge 60. The
    // river wording with an ending in brackets comes before the one without, so selfNearby true is
    // tried first.
    static const Form all[] = {
        {Pattern("对面打野([0-9]+)秒内在(.+)露过头"), kind("enemy_jungler_seen"), {{"withinSeconds"}, {"area", areas}}},
        {Pattern("对面打野已经([0-9]+)秒没露头"), kind("enemy_jungler_unseen"), {{"seconds"}}},
        {Pattern("对面打野最快([0-9]+)秒能到(.+)（按([0-9]+)秒内的露头算）"),
         kind("enemy_jungler_reach"),
         {{"seconds"}, {"target", targets}, {"maxAge"}}},
        {Pattern("(敌方|我方)(.+)压过河道至少([0-9]+)秒（且我在能赶到的半区）"),
         river(true),
         {{"side", sides}, {"lane", lanes}, {"holdSeconds"}}},
        {Pattern("(敌方|我方)(.+)压过河道至少([0-9]+)秒"),
         river(false),
         {{"side", sides}, {"lane", lanes}, {"holdSeconds"}}},
        {Pattern("我方(.+)回家了"), home, {{"position", roles}}},
        {Pattern("我方(.+)血量低于([0-9]+)%"), metric("ally_lane_state", "health"), {{"position", roles}, {"value"}}},
        {Pattern("我方(.+)蓝量低于([0-9]+)%"), metric("ally_lane_state", "resource"), {{"position", roles}, {"value"}}},
        {Pattern("我方([0-9]+)秒内能到(.+)的至少([0-9]+)人"),
         kind("objective_reach"),
         {{"seconds"}, {"objective", objectives}, {"count"}}},
        {Pattern("我([0-9]+)秒内能到(.+)"), kind("self_travel"), {{"seconds"}, {"target", targets}}},
        {Pattern("我能在(.+)刷新前赶到"), kind("self_arrive_before_spawn"), {{"objective", objectives}}},
        {Pattern("我的血量低于([0-9]+)%"), metric("self_vitals", "health"), {{"value"}}},
        {Pattern("我的蓝量低于([0-9]+)%"), metric("self_vitals", "resource"), {{"value"}}},
    };
    return all;
}

// No Form could hold this, because 高 or 低 sets the comparison and the sign of the number together.
// "我方中单等级比对面中单低至少2级" gives lte and -2, with MID on both sides.
std::optional<Json> level_difference(std::string_view phrase) {
    static const Pattern form("我方(.+)等级比对面(.+)(高|低)至少([0-9]+)级");
    const auto found = form.match(phrase);
    if (found.empty()) return {};
    // "我的位置" is understood on the own side alone and becomes "any", the same key that "任意位置"
    // gives.
    const auto own = found[1] == "我的位置" ? "any" : meaning_of(roles, found[1]), enemy = meaning_of(roles, found[2]);
    const auto value = read_digits(found[4]);
    const bool is_ahead = found[3] == "高";
    if (!own || !enemy || !value) return {};
    const auto side = [](std::string_view position) {
        return Json::array({Json::object({{"position", position}, {"weight", 1}})});
    };
    Json condition = own_condition("team_diff");
    condition.set("metric", "level");
    condition.set("compare", is_ahead ? "gte" : "lte");
    condition.set("value", is_ahead ? *value : -*value);
    condition.set("my", side(*own));
    condition.set("enemy", side(*enemy));
    return condition;
}

// Group 0 is the whole match, so the captured ones start at 1. The form's condition is copied,
// which keeps the shared table unchanged.
std::optional<Json> read_form(const Form& form, const std::vector<std::string_view>& groups) {
    Json condition = form.condition;
    for (std::size_t i = 0; i < form.members.size(); ++i) {
        const auto& [key, words] = form.members[i];
        if (words.empty()) {
            const auto number = read_digits(groups[i + 1]);
            if (!number) return {};
            condition.set(key, *number);
        } else {
            // The pattern lets any text through at this place, so it is the table that decides. A
            // failure isn't final: read_phrase goes on to the next form.
            const auto meaning = meaning_of(words, groups[i + 1]);
            if (!meaning) return {};
            condition.set(key, *meaning);
        }
    }
    return condition;
}

std::optional<Json> read_phrase(std::string_view phrase) {
    // Behind this prefix the forms are not tried, so an unknown verdict gives nothing.
    if (take_start(phrase, "打野判断：")) return jungle_call(phrase);
    // The patterns in forms() and the one in level_difference all begin with one of these. A form
    // with a new beginning has to be let in here too, or it will not be reached.
    if (!phrase.starts_with("对面打野") && !phrase.starts_with("敌方") && !phrase.starts_with("我")) return {};
    for (const Form& form : forms())
        if (const auto groups = form.pattern.match(phrase); !groups.empty())
            if (auto condition = read_form(form, groups)) return condition;
    return level_difference(phrase);
}

}

// The readers check the wording, while is_valid_condition judges the finished condition, once for
// all paths. To the caller a refused condition looks the same as an unread phrase.
std::optional<Json> parse_jungle_phrase(std::string_view phrase) {
    auto condition = read_phrase(phrase);
    return condition && is_valid_condition({}, *condition) ? condition : std::nullopt;
}

}
