/*
 * Reads phrases about the state of the map, such as waves, objectives, sightings and the odds of a
 * fight, into Json conditions. Each reader cuts off the fixed words of its form, translates the
 * rest with tables and gives nothing as soon as a piece doesn't fit. They are asked in the order
 * of the array near the end, and the first to build a condition ends the search. The condition is
 * validated after that, which also covers the lineup parser, as it doesn't check its own results.
 */
#include "coach/reminders/phrases/map_phrases.hpp"
#include <array>
#include "base/core/json_fields.hpp"
#include "coach/reminders/phrases/lineup_phrases.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"
#include "coach/reminders/rules/condition_catalog.hpp"
#include "coach/reminders/rules/condition_checks.hpp"

namespace tarnivel::coach {

namespace {

// Used for the own team as well, in ally_area. Lane names such as "上路" are not accepted as roles
// here.
constexpr PhraseWord enemy_roles[] = {
    {"上单", "TOP"}, {"打野", "JUNGLE"}, {"中单", "MID"}, {"射手", "ADC"}, {"辅助", "SUPPORT"}};
constexpr PhraseWord half_maps[] = {{"下半区", "lower_half"}, {"上半区", "upper_half"}, {"对面半区", "enemy_half"}};

// The lane opponent, or an enemy by his role
std::optional<std::string_view> enemy_target(std::string_view text) {
    // The lane opponent is given as "self", relative to the player, and not as a fixed role.
    // "对面打野" gives JUNGLE.
    if (text == "对位") return "self";
    return take_start(text, "对面") ? meaning_of(enemy_roles, text) : std::nullopt;
}

struct CountComparison {
    std::string_view compare;
    std::int64_t count;
};
std::optional<CountComparison> count_comparison(std::string_view text) {
    constexpr PhraseWord words[] = {{"至少", "gte"}, {"至多", "lte"}};
    // Words are cut from both ends, and what remains must be digits: "至少2人" gives gte and 2.
    const auto compare = take_meaning(words, text);
    const auto count = take_end(text, "人") ? read_digits(text) : std::nullopt;
    return compare && count ? std::optional(CountComparison{*compare, *count}) : std::nullopt;
}

std::optional<Json> whole_phrase(std::string_view text) {
    if (text == "开局说一次") return own_condition("opening_once");
    // The phrase has to match as a whole, so a longer wording of the same kind, such as
    // "现在是不能掉点的时候", needs its own entry.
    constexpr PhraseWord kinds[] = {{"我刚出高地", "self_left_home"},
                                    {"现在是不能掉点", "stakes"},
                                    {"现在是不能掉点的时候", "stakes"},
                                    {"刚看到对位补了新装备", "opp_new_items"},
                                    {"队友刚被对面打野抓死", "ally_ganked"},
                                    {"队友刚被对面打野参与击杀", "ally_ganked"},
                                    {"我是射手或中单，且经济排我方前二", "self_carry"}};
    const auto kind = meaning_of(kinds, text);
    return kind ? std::optional(Json::object({{"kind", *kind}})) : std::nullopt;
}

std::optional<Json> wave_moving(std::string_view text) {
    constexpr PhraseWord lanes[] = {{"我这路", "self"}, {"上路", "top"}, {"中路", "mid"}, {"下路", "bot"}},
                         directions[] = {{"我方推", "toward_us"}, {"对面推", "toward_them"}};
    // "上路兵线正在往我方推" splits into "上路" and "我方推", which give top and toward_us. Both halves must be
    // known.
    const auto parts = split_once(text, "兵线正在往");
    if (!parts) return {};
    const auto lane = meaning_of(lanes, parts->first), direction = meaning_of(directions, parts->second);
    if (!lane || !direction) return {};
    return Json::object({{"kind", "wave_moving"}, {"lane", *lane}, {"state", *direction}});
}

std::optional<Json> objective_state(std::string_view text) {
    constexpr PhraseWord objectives[] = {
        {"大龙", "baron"}, {"小龙", "dragon"}, {"远古龙", "elder"}, {"先锋", "herald"}};
    const auto objective = take_meaning(objectives, text);
    if (!objective) return {};
    // Starts as "up", which takes no value, and is overwritten if a time is named: "小龙60秒内刷新"
    // gives spawn_within with value 60.
    Json condition = Json::object({{"kind", "objective_state"}, {"objective", *objective}, {"state", "up"}});
    if (text == "已经刷新且还没被拿") return condition;
    const auto seconds = take_end(text, "秒内刷新") ? read_digits(text) : std::nullopt;
    if (!seconds) return {};
    condition.set("state", "spawn_within");
    condition.set("value", *seconds);
    return condition;
}

std::optional<Json> own_area(std::string_view text) {
    const auto area = take_start(text, "我在") ? meaning_of(half_maps, text) : std::nullopt;
    return area ? std::optional(Json::object({{"kind", "self_area"}, {"area", *area}})) : std::nullopt;
}

std::optional<Json> lane_wave(std::string_view text) {
    const auto parts = split_once(text, "持续");
    if (!parts) return {};
    std::string_view held = parts->second;
    const auto seconds = take_end(held, "秒") ? read_digits(held) : std::nullopt;
    // Lane and state names come from the condition catalog, and of a state's names just the first
    // is compared. Changing that one there changes which phrases are read here.
    const Json& words = condition_catalog()["lane_wave"];
    for (const auto& [lane, lane_name] : words["lanes"].members()) {
        // Copied anew for each lane, because take_start cuts the lane's name off and the next lane
        // must see the whole text.
        std::string_view state_name = parts->first;
        if (!seconds || !take_start(state_name, text_of(lane_name))) continue;
        for (const auto& [state, names] : words["labels"].members())
            if (text_of(names[0]) == state_name)
                return Json::object(
                    {{"kind", "lane_wave"}, {"lane", lane}, {"state", state}, {"holdSeconds", *seconds}});
    }
    return {};
}

std::optional<Json> ally_area(std::string_view text) {
    const auto parts = take_start(text, "我方") ? split_once(text, "在") : std::nullopt;
    if (!parts) return {};
    // "我方打野在上半区" gives JUNGLE and upper_half. The lineup parser sees this phrase earlier but gives
    // it up, as neither 是 nor 不是 follows the role.
    const auto role = meaning_of(enemy_roles, parts->first), area = meaning_of(half_maps, parts->second);
    if (!role || !area) return {};
    return Json::object({{"kind", "ally_area"}, {"position", *role}, {"area", *area}});
}

std::optional<Json> duel_odds(std::string_view text) {
    constexpr PhraseWord targets[] = {{"我对位", "opponent"}, {"我对对面打野", "enemy_jungler"}},
                         results[] = {{"当前单挑能打过", "favorable"}, {"当前单挑打不过", "unfavorable"}};
    // The target is cut off before the result is read, so the order of the two counts.
    // "我对位当前单挑能打过" gives opponent and favorable.
    const auto target = take_meaning(targets, text), result = meaning_of(results, text);
    if (!target || !result) return {};
    return Json::object({{"kind", "duel_odds"}, {"target", *target}, {"result", *result}});
}

std::optional<Json> local_fight(std::string_view text) {
    constexpr PhraseWord results[] = {{"人打起来我方打不过", "unfavorable"}, {"人打起来我方打得过", "favorable"}};
    constexpr PhraseWord counts[] = {{"我方（含我）至多", "ally_total_lte"},
                                     {"敌人比我方（含我）至少多", "enemy_minus_ally_gte"}};
    const auto parts = split_once(text, "秒内能赶到我身边的");
    const auto horizon = parts ? read_digits(parts->first) : std::nullopt;
    if (!horizon) return {};
    std::string_view rest = parts->second;
    // The rest is either a verdict or a count. "10秒内能赶到我身边的人打起来我方打不过" gives local_fight_odds,
    // unfavorable, with horizonSeconds 10.
    if (const auto result = meaning_of(results, rest))
        return Json::object({{"kind", "local_fight_odds"}, {"result", *result}, {"horizonSeconds", *horizon}});
    // "敌人比我方（含我）至少多2人" gives enemy_minus_ally_gte with value 2. The direction is part of compare,
    // so the value needs no sign.
    const auto compare = take_meaning(counts, rest);
    const auto count = take_end(rest, "人") ? read_digits(rest) : std::nullopt;
    if (!compare || !count) return {};
    return Json::object(
        {{"kind", "local_count"}, {"compare", *compare}, {"horizonSeconds", *horizon}, {"value", *count}});
}

std::optional<Json> enemies_sighted(std::string_view text) {
    constexpr PhraseWord areas[] = {{"下半区", "lower_half"},
                                    {"上半区", "upper_half"},
                                    {"小龙附近", "dragon"},
                                    {"大龙附近", "baron"},
                                    {"另一边", "opposite_side"}};
    // "30秒内在小龙附近露过头的敌人至少2人" is split twice, into "30", "小龙附近" and "至少2人", and gives withinSeconds
    // 30, dragon, gte and 2.
    const auto time = split_once(text, "秒内在");
    const auto place = time ? split_once(time->second, "露过头的敌人") : std::nullopt;
    if (!place) return {};
    const auto seconds = read_digits(time->first);
    const auto area = meaning_of(areas, place->first);
    const auto count = count_comparison(place->second);
    if (!seconds || !area || !count) return {};
    return Json::object({{"kind", "enemy_sighted_area"},
                         {"area", *area},
                         {"compare", count->compare},
                         {"value", count->count},
                         {"withinSeconds", *seconds}});
}

std::optional<Json> enemy_role_unseen(std::string_view text) {
    const auto condition = [](std::string_view position) {
        return Json::object({{"kind", "enemy_role_unseen"}, {"team", "enemy"}, {"position", position}});
    };
    // This ending settles the form: what fails behind it isn't tried as a time unseen.
    if (take_end(text, "游走或消失且可能赶到我附近")) {
        const auto target = enemy_target(text);
        // Three roles can be said to roam. "对面打野" and "对面射手" are refused, and so is "对位", whose
        // target is "self".
        if (!target || !one_of(*target, {"SUPPORT", "MID", "TOP"})) return {};
        Json roaming = condition(*target);
        roaming.set("mode", "roam");
        return roaming;
    }
    // "对位已经30秒没露头" gives position self and seconds 30.
    const auto parts = take_end(text, "秒没露头") ? split_once(text, "已经") : std::nullopt;
    if (!parts) return {};
    const auto target = enemy_target(parts->first);
    const auto seconds = read_digits(parts->second);
    if (!target || !seconds) return {};
    Json unseen = condition(*target);
    unseen.set("seconds", *seconds);
    return unseen;
}

std::optional<Json> enemy_vitals(std::string_view text) {
    const auto parts = take_end(text, "%") ? split_once(text, "血量低于") : std::nullopt;
    if (!parts) return {};
    const auto target = enemy_target(parts->first);
    const auto share = read_digits(parts->second);
    if (!target || !share) return {};
    // The share stays in per cent as it was written: 30% is stored as 30, not as 0.3.
    return Json::object({{"kind", "enemy_vitals"}, {"position", *target}, {"value", *share}});
}

std::optional<Json> enemies_unseen(std::string_view text) {
    // Counts enemies without naming them: "30秒没露头的敌人至少2人" gives seconds 30, gte and 2.
    const auto parts = split_once(text, "秒没露头的敌人");
    if (!parts) return {};
    const auto seconds = read_digits(parts->first);
    const auto count = count_comparison(parts->second);
    if (!seconds || !count) return {};
    return Json::object(
        {{"kind", "enemy_unseen_count"}, {"compare", count->compare}, {"value", count->count}, {"seconds", *seconds}});
}

// In their order: the first that reads the phrase decides.
constexpr std::array readers{whole_phrase,      wave_moving,  parse_lineup_phrase, objective_state, own_area,
                             lane_wave,         ally_area,    duel_odds,           local_fight,     enemies_sighted,
                             enemy_role_unseen, enemy_vitals, enemies_unseen};

}

// A condition that fails validation ends the search with nothing; the readers behind it are not
// asked.
std::optional<Json> parse_map_state_phrase(std::string_view phrase) {
    for (const auto read : readers)
        if (auto condition = read(phrase)) return is_valid_condition({}, *condition) ? condition : std::nullopt;
    return {};
}

}
