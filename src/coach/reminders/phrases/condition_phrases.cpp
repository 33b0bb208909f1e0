/*
 * Turns one Chinese phrase about a match into the Json condition of a reminder, by asking a fixed
 * chain of readers until one decides. Each reader gets its own copy of the view, so one that cuts
 * words off and then gives up leaves the phrase whole for the next. The answer is a Reading: an
 * undecided one passes the phrase on, a decided one ends the search even with no condition in it.
 * Some forms are read here, others by the parsers of jungle, map, situation, time and subject
 * phrases, whose results are merely wrapped.
 */
#include "coach/reminders/phrases/condition_phrases.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminders/phrases/jungle_phrases.hpp"
#include "coach/reminders/phrases/map_phrases.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"
#include "coach/reminders/phrases/situation_phrases.hpp"
#include "coach/reminders/phrases/subject_phrases.hpp"
#include "coach/reminders/phrases/time_phrases.hpp"
#include "coach/reminders/rules/condition_checks.hpp"

namespace tarnivel::coach {

namespace {

// Some beginnings belong to one form alone: what it can't read then, nothing else may.
struct Reading {
    // True ends the search. With an empty condition it means that the form was recognised but its
    // details were not, so the whole phrase is refused.
    bool decides = false;
    std::optional<Json> condition = {};
};
// For forms that belong to one reader: an empty condition given to this refuses the phrase, where
// a plain Reading{} would let the next reader try.
Reading decided(std::optional<Json> condition) { return {true, std::move(condition)}; }
// For borrowed parsers: no result is no decision. Braces evaluate from left to right, so
// has_value() is asked before the move.
Reading found(std::optional<Json> condition) { return {condition.has_value(), std::move(condition)}; }

// Units that may follow a number. They are cut off where present and not demanded, so "20刀" and
// "20" read alike.
constexpr std::string_view units[] = {"刀", "金", "币"};

// A list even for one position, because the same members, "my" and "enemy", also take the lists of
// parse_side_list.
Json one_position(std::string_view position) {
    return Json::array({Json::object({{"position", position}, {"weight", 1}})});
}

// Ahead by so much, or behind
Json lead(std::string_view metric, bool is_ahead, std::int64_t value) {
    // The difference is counted from the own side, so being behind turns both the comparison and
    // the sign: behind by at least 2 becomes lte -2, which -3 meets and -1 does not.
    Json condition = own_condition("team_diff");
    condition.set("metric", metric);
    condition.set("compare", is_ahead ? "gte" : "lte");
    condition.set("value", is_ahead ? value : -value);
    return condition;
}

Json event(std::string_view name) {
    Json condition = own_condition("event");
    condition.set("event", name);
    condition.set("actorFilter", false);
    return condition;
}
// byTeam is the side that did it, not the one that it happened to.
Json event_of(std::string_view name, std::string_view team) {
    Json condition = event(name);
    condition.set("byTeam", team);
    return condition;
}
Json with_dragon(Json condition, std::string_view type) {
    condition.set("dragonType", type);
    return condition;
}

Reading resource_call(std::string_view text) {
    // The prefix ends in a full-width colon, while objective and call are split at a plain one.
    // Without the plain one the phrase is refused.
    if (!take_start(text, "资源判断：")) return {};
    const auto parts = split_once(text, ":");
    if (!parts) return decided({});
    const Json condition =
        Json::object({{"kind", "resource_call"}, {"objective", parts->first}, {"call", parts->second}});
    // Both parts were copied from the phrase as they are, so this check is what keeps unknown
    // objectives and calls out.
    return decided(is_valid_condition({}, condition) ? std::optional(condition) : std::nullopt);
}

// "敌方「…」" stands for whoever plays that champion.
Reading named_champion(std::string_view text) {
    // Kept before take_start cuts it off, since the phrase is rebuilt with it below. Both sides
    // are equally long in UTF-8, so the size of one serves for either.
    const std::string_view side = text.substr(0, std::string_view("敌方").size());
    if (!take_start(text, "敌方「") && !take_start(text, "我方「")) return {};
    const auto parts = split_once(text, "」");
    const std::string champion = parts ? champion_key_from_alias(parts->first) : "";
    // This also catches a missing closing bracket, so parts may be used from here on. An unknown
    // name stays undecided, and later readers may still try.
    if (champion.empty()) return {};
    const bool is_about_respawn = parts->second.ends_with("秒内复活");
    // The ordinary chain reads the rest, with "anyone" in place of the name: "敌方「X」30秒内复活" is read
    // as "敌方任意一人30秒内复活". The new text has no bracket after the side, so the call can't recurse
    // again.
    auto condition =
        parse_condition_phrase(fmt::format("{}{}{}", side, is_about_respawn ? "任意一人" : "任意英雄", parts->second));
    // A champion may narrow only a condition on any position. One without a position, or with a
    // certain one, would not mean what the phrase says.
    if (!condition || std::as_const(*condition)["position"].as_text() != "any") return decided({});
    condition->set("championKey", champion);
    return decided(std::move(condition));
}

Reading cannon_wave(std::string_view text) {
    if (!take_start(text, "炮车波刷出")) return {};
    // Nothing behind the words means the moment itself, 0. Otherwise a number with 秒 must follow:
    // "炮车波刷出10秒" gives 10.
    const auto seconds = text.empty() ? 0 : take_end(text, "秒") ? read_count(text) : std::nullopt;
    if (!seconds) return decided({});
    const Json condition = Json::object({{"kind", "cannon_wave"}, {"value", *seconds}});
    return decided(is_valid_condition({}, condition) ? std::optional(condition) : std::nullopt);
}

Reading level_lead(std::string_view text) {
    constexpr std::int64_t most = 17;
    const bool is_ahead = take_start(text, "我比对位等级高至少");
    if (!is_ahead && !take_start(text, "我比对位等级低至少")) return {};
    const auto levels = take_end(text, "级") ? read_count(text) : std::nullopt;
    // value_or(0) catches an unread number too, which makes the dereference behind it valid. 1 to
    // 17 pass; "高至少18级" is refused here and reaches no later reader.
    if (levels.value_or(0) < 1 || *levels > most) return decided({});
    Json condition = lead("level", is_ahead, *levels);
    condition.set("my", one_position("any"));
    condition.set("enemy", one_position("any"));
    return decided(std::move(condition));
}

Reading team_gold(std::string_view text) {
    const bool is_ahead = take_start(text, "我方全队装备价值领先敌方至少");
    if (!is_ahead && !take_start(text, "我方全队装备价值落后敌方至少")) return {};
    const auto gold = take_end(text, "金") ? read_count(text) : std::nullopt;
    // Unlike in level_lead, an unread number doesn't decide, so the phrase goes on to the later
    // readers.
    if (!gold) return {};
    Json condition = lead("item_gold", is_ahead, *gold);
    condition.set("my", one_position("team"));
    condition.set("enemy", one_position("team"));
    return decided(std::move(condition));
}

Reading taken_by_side(std::string_view text) {
    constexpr PhraseWord sides[] = {{"我方", "my"}, {"敌方", "enemy"}};
    constexpr PhraseWord events[] = {{"打出团灭", "Ace"},
                                     {"拿下大龙", "BaronKill"},
                                     {"拿下小龙", "DragonKill"},
                                     {"拿下先锋", "HeraldKill"},
                                     {"拿下巢虫", "HordeKill"}};
    // Here the side that is named first suffers: "我方被团灭" is an Ace by the enemy. Both have to be
    // compared before the side is cut off below, as "被团灭" alone matches no event.
    if (text == "我方被团灭") return decided(event_of("Ace", "enemy"));
    if (text == "对方被我方团灭") return decided(event_of("Ace", "my"));
    const auto side = take_meaning(sides, text);
    if (!side) return {};
    if (const auto name = meaning_of(events, text)) return decided(event_of(*name, *side));
    // The plain "拿下小龙" was met above. What gets here must name a type of dragon, which then
    // narrows the DragonKill.
    const auto dragon = take_start(text, "拿下") ? dragon_type_of_name(text) : std::nullopt;
    return dragon ? decided(with_dragon(event_of("DragonKill", *side), *dragon)) : Reading{};
}

Reading dragon_killed(std::string_view text) {
    // A name that gives no type stays undecided, so that whole_event still gets its turn with
    // "小龙被击杀".
    const auto dragon = take_end(text, "被击杀") ? dragon_type_of_name(text) : std::nullopt;
    return dragon ? decided(with_dragon(event("DragonKill"), *dragon)) : Reading{};
}

Reading summed_difference(std::string_view text) {
    constexpr PhraseWord metrics[] = {{"补刀", "cs"}, {"装备价值", "item_gold"}};
    for (const auto& [name, metric] : metrics)
        for (const bool is_ahead : {true, false}) {
            // Metric and direction stand together in the middle, so four separators are tried,
            // such as "补刀总和领先". Once one is found the form is certain, and a missing "至少", number
            // or side list refuses the phrase.
            const auto sides = split_once(text, fmt::format("{}总和{}", name, is_ahead ? "领先" : "落后"));
            if (!sides) continue;
            const auto enemy_and_value = split_once(sides->second, "至少");
            if (!enemy_and_value) return decided({});
            const auto value = read_count(without_trailing(enemy_and_value->second, units));
            const auto own = parse_side_list(sides->first, "my"),
                       enemy = parse_side_list(enemy_and_value->first, "enemy");
            if (!value || !own || !enemy) return decided({});
            Json condition = lead(metric, is_ahead, *value);
            condition.set("my", *own);
            condition.set("enemy", *enemy);
            return decided(std::move(condition));
        }
    return {};
}

// Compares the phrase uncut, so "上路防御塔被摧毁" isn't mistaken for a turret of no particular lane and
// is left to turret_of_lane.
Reading whole_event(std::string_view text) {
    constexpr PhraseWord phases[] = {{"对局开始", "InProgress"},
                                     {"开始对局", "InProgress"},
                                     {"对局结束", "EndOfGame"},
                                     {"游戏结束", "EndOfGame"},
                                     {"开始重连", "Reconnect"}};
    constexpr PhraseWord events[] = {
        {"发生英雄击杀", "ChampionKill"}, {"发生一血", "FirstBlood"},   {"发生团灭", "Ace"},
        {"发生连续击杀", "Multikill"},    {"小龙被击杀", "DragonKill"}, {"大龙被击杀", "BaronKill"},
        {"先锋被击杀", "HeraldKill"},     {"巢虫被击杀", "HordeKill"},  {"防御塔被摧毁", "TurretKilled"},
        {"水晶被摧毁", "InhibKilled"}};
    if (const auto phase = meaning_of(phases, text)) {
        Json condition = own_condition("game_phase");
        condition.set("phase", *phase);
        return decided(std::move(condition));
    }
    const auto name = meaning_of(events, text);
    return name ? decided(event(*name)) : Reading{};
}

// "上路防御塔被摧毁", whose it was
Reading turret_of_lane(std::string_view text) {
    constexpr PhraseWord lanes[] = {{"上路", "TOP"}, {"中路", "MID"}, {"下路", "BOT"}};
    const auto lane = take_meaning(lanes, text);
    if (!lane || text != "防御塔被摧毁") return {};
    Json condition = event("TurretKilled");
    condition.set("structureLane", *lane);
    return decided(std::move(condition));
}

Reading opponent_difference(std::string_view text) {
    constexpr PhraseWord metrics[] = {{"补刀", "cs"}, {"装备价值", "item_gold"}};
    if (!take_start(text, "对位")) return {};
    const auto metric = take_meaning(metrics, text);
    const bool is_ahead = take_start(text, "领先");
    // Until here the phrase is passed on. Once metric and direction are known, an unreadable
    // number refuses it.
    if (!metric || (!is_ahead && !take_start(text, "落后"))) return {};
    // The result is ignored because the word may be missing: "对位补刀落后20刀" and "对位补刀落后至少20刀" both
    // give lte -20.
    take_start(text, "至少");
    const auto value = read_count(without_trailing(text, units));
    return decided(value ? std::optional(lead(*metric, is_ahead, *value)) : std::nullopt);
}

Reading jungle(std::string_view text) { return found(parse_jungle_phrase(text)); }
Reading map_state(std::string_view text) { return found(parse_map_state_phrase(text)); }
Reading situation(std::string_view text) {
    // The addition is cut from this reader's own copy, so parse_situation_phrase gets one wording
    // whether or not it was there.
    if (text.starts_with("我身边我方至少") || text.starts_with("我身边我方至多")) take_end(text, "（含自己）");
    return found(parse_situation_phrase(text));
}
Reading respawn(std::string_view text) { return found(parse_respawn_phrase(text)); }
Reading time_and_state(std::string_view text) { return found(parse_time_and_state_phrase(text)); }
Reading subject(std::string_view text) { return found(parse_subject_condition_phrase(text)); }

using Reader = Reading (*)(std::string_view);
// As it stands, then without "when" around it. The order matters: later readers take more.
constexpr Reader of_text[] = {resource_call, named_champion, jungle, map_state};
// jungle and map_state come a second time, now for the core. jungle has to stay ahead:
// "对面打野已经90秒没露头" fits both, and should become enemy_jungler_unseen rather than the general
// enemy_role_unseen.
constexpr Reader of_core[] = {cannon_wave,       level_lead,     jungle,         map_state,           respawn,
                              situation,         time_and_state, team_gold,      taken_by_side,       dragon_killed,
                              summed_difference, whole_event,    turret_of_lane, opponent_difference, subject};

}

// The uncut phrase is tried before its core, so a prefix such as "资源判断：" is met first. An empty
// result means either that a reader refused the phrase or that all passed it on; the caller can't
// tell which.
std::optional<Json> parse_condition_phrase(std::string_view phrase) {
    phrase = trim(phrase);
    const std::string_view core = condition_phrase_core(phrase);
    for (const Reader read : of_text)
        if (Reading reading = read(phrase); reading.decides) return std::move(reading.condition);
    for (const Reader read : of_core)
        if (Reading reading = read(core); reading.decides) return std::move(reading.condition);
    return {};
}

// An empty array gives an empty array, not nothing. An entry that isn't text counts as unread and
// so empties the whole result.
std::optional<Json> parse_condition_phrase_list(const Json& phrases) {
    if (!phrases.is_array()) return {};
    Json conditions = Json::array();
    for (const Json& phrase : phrases.items()) {
        auto condition = phrase.is_text() ? parse_condition_phrase(*phrase.as_text()) : std::nullopt;
        if (!condition) return {};
        conditions.push(*std::move(condition));
    }
    return conditions;
}

}
