/*
 * Reads phrases made of a subject and what it does, owns or has reached into one JSON condition.
 * The subject settles team and position first; copies of that base then go to the event, spell,
 * item and stat readers in turn, each of which adds its own fields or gives nothing. The remaining
 * functions serve phrases about several players or dragons: they read a list of players on one
 * side, name a dragon's type and split a phrase about the bottom lane into one for each of its two
 * players.
 */
#include "coach/reminders/phrases/subject_phrases.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/summoner_spells.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"
#include "coach/reminders/phrases/situation_phrases.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"

namespace tarnivel::coach {

namespace {

// Units that may follow a number and are dropped before it is read.
constexpr std::string_view countable[] = {"级", "刀", "个", "次"};

std::optional<Json> with_event(Json condition, std::string_view action) {
    constexpr PhraseWord deeds[] = {{"击杀英雄", "ChampionKill"},
                                    {"获得击杀", "ChampionKill"},
                                    {"连续击杀", "Multikill"},
                                    {"拿到一血", "FirstBlood"}};
    if (const auto deed = meaning_of(deeds, action)) {
        condition.set("kind", "event");
        condition.set("event", *deed);
        condition.set("actorFilter", true);
        return condition;
    }
    // Being dead is a state and is read as a stat with value 1, while 阵亡 below is the moment of
    // dying and becomes an event-like kind of its own.
    if (one_of(action, {"处于死亡状态", "死亡"})) {
        condition.set("kind", "stat");
        condition.set("metric", "isDead");
        condition.set("value", 1);
        return condition;
    }
    if (!one_of(action, {"阵亡", "复活"})) return {};
    condition.set("kind", action == "阵亡" ? "death" : "respawn");
    return condition;
}

// An item can be given in three ways: by number after 装备编号, as a quoted category followed by 这类装备,
// or by name with or without quotes.
std::optional<Json> with_item(Json condition, std::string_view item) {
    condition.set("kind", "item");
    if (take_start(item, "装备编号")) {
        const auto id = read_count(item);
        if (!id) return {};
        condition.set("itemId", *id);
        return condition;
    }
    item = trim(item);
    // Kept to compare addresses later: once unquoted, the item begins behind the opening mark, and
    // the different start tells that it was quoted.
    const std::string_view said = item;
    if (const auto quoted = unquote(item); quoted && quoted->second == "这类装备") {
        const auto category = item_category_called(quoted->first);
        if (!category) return {};
        condition.set("category", *category);
        return condition;
    }
    if (const auto quoted = unquote(item)) {
        // Text behind the quote would be lost, so it refuses the phrase.
        if (!quoted->second.empty()) return {};
        item = quoted->first;
    }
    // Without quotes it may be the rest of any sentence. Words that mean any item name none, either.
    const bool is_quoted = item.data() != said.data();
    // Only a name without quotes must be part of a known item's name. A stray quote mark or a
    // general word is refused either way.
    if (item.empty() || has_quote(item) || (!is_quoted && !is_in_item_name(item)) ||
        one_of(item, {"成装", "大件", "关键装备", "那个装备", "一件装备"}))
        return {};
    condition.set("nameContains", item);
    return condition;
}

// What only enemies are asked about
std::optional<Json> with_spell(Json condition, std::string_view action) {
    const Json& known = condition;
    if (text_of(known["team"]) != "enemy") return {};
    // This works for an enemy in any position, while the spells below are asked only of the lane
    // opponent.
    if (action == "没有闪现") {
        condition.set("kind", "flash_down");
        return condition;
    }
    if (text_of(known["position"]) != "self" || !take_start(action, "带")) return {};
    condition.set("kind", "roster");
    for (const char* spell : {"teleport", "ignite", "exhaust", "barrier", "heal", "cleanse", "ghost", "smite"}) {
        // The remaining text must equal the spell's whole label; a spell that isn't in the list
        // gives nothing.
        if (summoner_spell_label(spell, false) != action) continue;
        condition.set("summoner", spell);
        return condition;
    }
    return {};
}

// Null stands for unreadable. Whole numbers and number words go first; a text with a point may
// otherwise hold only digits and points, so signs and exponents are refused.
Json read_number(std::string_view text) {
    if (const auto count = read_count(text)) return *count;
    text = trim(text);
    const bool is_decimal =
        text.contains('.') && std::ranges::all_of(text, [](char c) { return c == '.' || is_ascii_digit(c); });
    return is_decimal ? Json(parse_f64(text)) : Json();
}

std::optional<Json> with_stat(Json condition, std::string_view action) {
    constexpr PhraseWord metrics[] = {{"预计返线", "lane_return"}, {"金币", "gold"},    {"等级", "level"},
                                      {"补刀", "creepScore"},      {"击杀数", "kills"}, {"死亡数", "deaths"},
                                      {"助攻数", "assists"},       {"KDA", "kda"},      {"kda", "kda"},
                                      {"升到", "level"},           {"到", "level"}};
    // 升到 and 到 are in both tables. In "升到6级" the word is used up as the metric, and the missing
    // comparison becomes gte; in "等级到6级" it is the comparison.
    constexpr PhraseWord comparisons[] = {{"不超过", "lte"}, {"不低于", "gte"}, {"不少于", "gte"}, {"不高于", "lte"},
                                          {"至少", "gte"},   {"至多", "lte"},   {"达到", "gte"},   {"大于", "gt"},
                                          {"超过", "gt"},    {"小于", "lt"},    {"低于", "lt"},    {"等于", "eq"},
                                          {"升到", "gte"},   {"到", "gte"}};
    const auto metric = take_meaning(metrics, action);
    if (!metric) return {};
    // The caller has always set team and position as texts, so they are read without a check.
    const std::string_view team = *std::as_const(condition)["team"].as_text();
    const bool is_self = *std::as_const(condition)["position"].as_text() == "self";
    // What nobody can see of others
    if ((*metric == "gold" && !(team == "my" && is_self)) || (*metric == "level" && team == "enemy")) return {};
    // The comparison has to come off before the number is read, as what remains must be the number
    // and its unit alone.
    const auto compare = take_meaning(comparisons, action);
    // "补刀至少80刀" loses its unit and gives 80. The return to lane is a duration instead and needs
    // its units: "1分30秒" gives 90.
    const Json value =
        *metric == "lane_return" ? Json(read_seconds(action)) : read_number(without_trailing(action, countable));
    if (value.is_null()) return {};
    condition.set("kind", "stat");
    condition.set("metric", *metric);
    condition.set("compare", compare.value_or("gte"));
    condition.set("value", value);
    return condition;
}

}

std::optional<Json> parse_subject_condition_phrase(std::string_view phrase) {
    const auto subject = parse_team_subject_phrase(phrase);
    if (!subject) return {};
    std::string_view action = subject->rest;
    // The 的 is optional, so the result doesn't matter.
    take_start(action, "的");
    const Json condition = Json::object({{"team", subject->team}, {"position", subject->position}, {"compare", "gte"}});
    if (auto event = with_event(condition, action)) return event;
    if (auto spell = with_spell(condition, action)) return spell;
    for (std::string_view bought : {"购买", "买了", "买到"})
        if (take_start(action, bought)) return with_item(condition, action);
    return with_stat(condition, action);
}

// With team "my", "我方打野和中单的" gives JUNGLE and MID, each with weight 1. One player who can't be
// read or is on the other side refuses the whole list.
std::optional<Json> parse_side_list(std::string_view text, std::string_view team) {
    while (take_end(text, "的")) {
    }
    Json side = Json::array();
    for (bool is_first = true;; is_first = false) {
        const auto parts = split_once(text, "和");
        std::string player(parts ? parts->first : text);
        const bool names_side = player.starts_with("我方") || player.starts_with("敌方") || player.starts_with("对面");
        // Later players take over the list's side when they name none. The first gets no such
        // help: without a side it is read as one of the player's team, so a list of enemies must
        // begin with its side.
        if (!is_first && !names_side) player.insert(0, team == "my" ? "我方" : "敌方");
        const auto subject = parse_team_subject_phrase(player);
        // Position "self" is refused, which rules out 我, 对位 and an empty name; a list needs named
        // roles.
        if (!subject || subject->team != team || !subject->rest.empty() || subject->position == "self") return {};
        side.push(Json::object({{"position", subject->position}, {"weight", 1}}));
        if (!parts) return side;
        text = parts->second;
    }
}

std::optional<std::string_view> dragon_type_of_name(std::string_view name) {
    constexpr PhraseWord dragons[] = {{"海克斯龙", "hextech"}, {"远古龙", "elder"}, {"云端龙", "air"},
                                      {"山脉龙", "earth"},     {"炼狱龙", "fire"},  {"海洋龙", "water"},
                                      {"炼金龙", "chemtech"}};
    return meaning_of(dragons, name);
}

// "当敌方下路死亡的时候" is cut to "敌方下路死亡" and gives "敌方AD死亡" and "敌方辅助死亡", each with its player's name
// beside it. The list is empty when the phrase doesn't begin with a bottom lane.
std::vector<PlayerPhrase> split_bottom_lane_subject(std::string_view phrase) {
    // 对面 is rewritten as 敌方, so both wordings lead to the same phrases.
    constexpr PhraseWord sides[] = {{"敌方下路", "敌方"}, {"对面下路", "敌方"}, {"我方下路", "我方"}};
    phrase = condition_phrase_core(phrase);
    const auto side = take_meaning(sides, phrase);
    if (!side) return {};
    std::vector<PlayerPhrase> players;
    for (const char* role : {"AD", "辅助"}) {
        std::string player = fmt::format("{}{}", *side, role);
        players.push_back({player, player + std::string(phrase)});
    }
    return players;
}

}
