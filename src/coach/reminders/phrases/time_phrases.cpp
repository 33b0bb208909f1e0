/*
 * Turns a Chinese phrase about time or the state of the match into the Json condition of a
 * reminder. The entry function strips the phrase and tries its forms in a fixed order. It hands
 * what is left to a helper, which starts from own_condition of its kind and fills in the fields. A
 * word or number that can't be read gives no condition at all, so a caller doesn't get one that is
 * half filled.
 */
#include "coach/reminders/phrases/time_phrases.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"

namespace tarnivel::coach {

namespace {

// The last step of the forms that carry a number. An unreadable number drops the condition,
// because otherwise it would go out without its value.
std::optional<Json> with_value(Json condition, std::optional<std::int64_t> value) {
    if (!value) return {};
    condition.set("value", *value);
    return condition;
}

std::optional<Json> own_level(std::string_view level) {
    Json condition = own_condition("stat");
    condition.set("metric", "level");
    // For "6级" the unit comes off first and read_count sees "6". Without the unit nothing is
    // returned, so "我到6" is refused.
    return take_end(level, "级") ? with_value(std::move(condition), read_count(level)) : std::nullopt;
}

std::optional<Json> respawn(std::string_view who) {
    constexpr PhraseWord roles[] = {{"射手", "ADC"},     {"AD", "ADC"},   {"ad", "ADC"},   {"ADC", "ADC"},
                                    {"辅助", "SUPPORT"}, {"上单", "TOP"}, {"中单", "MID"}, {"打野", "JUNGLE"}};
    Json condition = own_condition("respawn");
    // take_start cuts the side off `who` as it tests for it, so "敌方打野" leaves "打野" for the table
    // of roles.
    const bool is_enemy = take_start(who, "对面") || take_start(who, "敌方");
    if (is_enemy)
        condition.set("team", "enemy");
    else
        take_start(who, "我方");
    // "我" alone keeps the position that own_condition gave. It must be caught before the lookup,
    // which has no such word and would refuse it. With an enemy side in front it is refused.
    if (!is_enemy && who == "我") return condition;
    const auto role = meaning_of(roles, who);
    if (!role) return {};
    condition.set("position", *role);
    return condition;
}

std::optional<Json> before_spawn(const TextHalves& phrase) {
    constexpr PhraseWord objectives[] = {{"小龙", "dragon"},     {"远古龙", "elder"},   {"大龙", "baron"},
                                         {"先锋", "herald"},     {"巢虫", "voidgrubs"}, {"河蟹", "scuttle"},
                                         {"首只河蟹", "scuttle"}};
    // The whole first half has to be one of these names, as "小龙" is in "小龙刷新前30秒"; the second
    // half, "30秒", holds the time.
    const auto objective = meaning_of(objectives, phrase.first);
    if (!objective) return {};
    Json condition = own_condition("objective_spawn");
    condition.set("objective", *objective);
    return with_value(std::move(condition), read_seconds(phrase.second));
}

std::optional<Json> lost_structure(std::string_view structure) {
    constexpr PhraseWord lanes[] = {{"下路", "BOT"}, {"中路", "MID"}, {"上路", "TOP"}},
                         tiers[] = {{"外塔", "outer"},   {"二塔", "inner"}, {"高地塔", "base"},
                                    {"门牙塔", "nexus"}, {"防御塔", "any"}, {"水晶", "any"}};
    Json condition = own_condition("structure_state");
    // A side is required here, unlike in respawn, where a bare role passes. Only the enemy has to
    // be written down; for "我方" the team stays as own_condition set it.
    if (!take_start(structure, "我方")) {
        if (!take_start(structure, "敌方") && !take_start(structure, "对面")) return {};
        condition.set("team", "enemy");
    }
    // The lane is optional and is cut off before the tier is looked up: "中路外塔" gives MID and then
    // outer, while "防御塔" alone gives lane any and tier any.
    const auto lane = take_meaning(lanes, structure);
    const auto tier = meaning_of(tiers, structure);
    if (!tier) return {};
    condition.set("lane", lane.value_or("any"));
    condition.set("tier", *tier);
    condition.set("metric", structure == "水晶" ? "inhib_open" : "turrets_lost");
    // One lost structure is the default, for phrases without a number. lost_structures overwrites
    // it with the count that it reads.
    condition.set("value", 1);
    return condition;
}

}

// "敌方防御塔被摧毁至少2座", "敌方防御塔被摧毁至多0座"
std::optional<Json> lost_structures(const TextHalves& phrase) {
    std::string_view count = phrase.second;
    auto condition = lost_structure(phrase.first);
    // "敌方防御塔被摧毁至少2座" comes in as "敌方防御塔" and "2座": the first half makes the condition with value
    // 1, the second turns that into 2.
    return condition && take_end(count, "座") ? with_value(*std::move(condition), read_count(count)) : std::nullopt;
}

// The first form that fits decides: what it can't read no other one could.
std::optional<Json> parse_time_and_state_phrase(std::string_view phrase) {
    phrase = normalize_phrase(phrase);
    while (take_end(phrase, "时")) {
    }
    // The longer word has to be tried first: after "每" alone, "隔" would be left in front of the
    // time.
    if (take_start(phrase, "每隔") || take_start(phrase, "每"))
        return with_value(own_condition("interval"), read_seconds(phrase));
    // This has to stand before the plain "对局" below, which is the beginning of the same words and
    // would take the phrase as a point in time.
    if (take_start(phrase, "对局时间不到")) {
        Json condition = own_condition("before_time");
        condition.set("compare", "lte");
        return with_value(std::move(condition), read_seconds(phrase));
    }
    if (take_start(phrase, "对局") || take_start(phrase, "开局"))
        return with_value(own_condition("at_time"), read_seconds(phrase));
    if (take_start(phrase, "我到") || take_start(phrase, "我升到")) return own_level(phrase);
    if (take_end(phrase, "复活")) return respawn(phrase);
    if (const auto spawn = split_once(phrase, "刷新前")) return before_spawn(*spawn);
    // Both counted forms come before the plain "被摧毁" further down, which needs the phrase to end
    // there and so can't take one with a count after it.
    if (const auto counted = split_once(phrase, "被摧毁至少")) return lost_structures(*counted);
    if (const auto counted = split_once(phrase, "被摧毁至多")) {
        auto condition = lost_structures(*counted);
        // "至多" differs from "至少" in the comparison alone, so "至多0座" becomes value 0 with lte: none
        // has fallen yet.
        if (condition) condition->set("compare", "lte");
        return condition;
    }
    if (take_end(phrase, "掉了") || take_end(phrase, "被摧毁")) return lost_structure(phrase);
    return {};
}

}
