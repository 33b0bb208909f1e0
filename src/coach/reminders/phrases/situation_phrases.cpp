/*
 * Turns fixed Chinese phrases about who is alive, nearby, in a team or soon to respawn into JSON
 * conditions. For situations a list of readers is tried in order, and each gets its own view of
 * the phrase, so a failed attempt leaves nothing behind for the next. A reader starts from the
 * player's own condition, overwrites the fields its phrase names and, if it carries a number, has
 * the result checked before returning it. A phrase that isn't understood and one whose condition
 * is refused both give nothing.
 */
#include "coach/reminders/phrases/situation_phrases.hpp"
#include <array>
#include "base/core/json_fields.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"
#include "coach/reminders/rules/condition_checks.hpp"

namespace tarnivel::coach {

namespace {

constexpr PhraseWord limits[] = {{"至少", "gte"}, {"至多", "lte"}};
constexpr PhraseWord teams[] = {{"敌方", "enemy"}, {"我方", "my"}};

// Digits with an optional plus; number words, which read_count would take, are refused here.
std::optional<std::int64_t> take_plain_number(std::string_view text) {
    return read_digits(text.starts_with('+') ? text.substr(1) : text);
}

// The last step of most readers: a condition that the rules' own check refuses counts as a phrase
// that wasn't understood.
std::optional<Json> valid(Json condition) {
    return is_valid_condition({}, condition) ? std::optional(std::move(condition)) : std::nullopt;
}

std::optional<Json> alive_advantage(std::string_view text) {
    if (!take_start(text, "我方活着的人比对方多至少") || !take_end(text, "人")) return {};
    const auto count = take_plain_number(text);
    if (!count) return {};
    // "At least" needs no field of its own here, as own_condition already compares with gte.
    Json condition = own_condition("alive_advantage");
    condition.set("value", *count);
    return valid(std::move(condition));
}

// How many more or fewer live, perhaps with those who come back soon
std::optional<Json> alive_difference(std::string_view text) {
    Json condition = own_condition("alive_diff");
    // The value is our living players minus theirs, so "fewer than they have" is at most -1 and
    // "not more" is at most 0.
    const auto made = [&](std::int64_t within, std::string_view compare, std::int64_t value) {
        condition.set("withinSeconds", within);
        condition.set("compare", compare);
        condition.set("value", value);
        return valid(std::move(condition));
    };
    if (text == "我方活着的人比对方少") return made(0, "lte", -1);
    if (text == "我方活着的人不比对方多") return made(0, "lte", 0);
    if (take_start(text, "我方活着的人比对方少至少")) {
        // The sign turns the comparison round: "少至少2人" is a difference of at most -2.
        const auto fewer = take_end(text, "人") ? read_digits(text) : std::nullopt;
        return fewer ? made(0, "lte", -*fewer) : std::nullopt;
    }
    // Zero seconds means that only those alive now count. "算上10秒内复活的，对方人数比我方多" sets it to 10 and
    // asks for at most -1.
    std::int64_t within = 0;
    if (take_start(text, "算上")) {
        const auto parts = split_once(text, "秒内复活的，");
        const auto seconds = parts ? read_digits(parts->first) : std::nullopt;
        if (!seconds) return {};
        within = *seconds;
        text = parts->second;
        if (text == "对方人数比我方多") return made(within, "lte", -1);
    }
    const auto compare = take_start(text, "我方活着人数减对方人数") ? take_meaning(limits, text) : std::nullopt;
    // The difference may be below zero, as in "至少-2人", so parse_i64 is used instead of
    // read_digits, which takes no minus.
    const auto value = take_end(text, "人") ? parse_i64(text) : std::nullopt;
    return compare && value ? made(within, *compare, *value) : std::nullopt;
}

std::optional<Json> alive_lead_ending(std::string_view text) {
    const auto now = take_start(text, "我方人数优势") ? split_once(text, "秒内就没了（现在人多，算上") : std::nullopt;
    if (!now) return {};
    std::string_view again = now->second;
    const auto seconds = take_end(again, "秒内复活的就不再多）") ? read_digits(again) : std::nullopt;
    // The phrase names its seconds twice and both must agree. An unreadable first number differs
    // from any number and is refused as well.
    if (!seconds || seconds != read_digits(now->first)) return {};
    Json condition = own_condition("alive_lead_ending");
    condition.set("seconds", *seconds);
    return valid(std::move(condition));
}

std::optional<Json> recent_structure(std::string_view text) {
    const auto team = take_meaning(teams, text);
    // The second half must name the other side: a phrase that begins with 我方 has to end with the
    // enemy's buildings, and the reverse. "我方60秒内拆过对面的塔或水晶" gives team "my" and 60 seconds.
    if (!team || !take_end(text, *team == "my" ? "秒内拆过对面的塔或水晶" : "秒内拆过我方的塔或水晶")) return {};
    const auto seconds = take_plain_number(text);
    if (!seconds) return {};
    Json condition = own_condition("recent_structure_kill");
    condition.set("team", *team);
    condition.set("seconds", *seconds);
    return valid(std::move(condition));
}

std::optional<Json> own_place(std::string_view text) {
    constexpr PhraseWord places[] = {{"我在对面没倒的防御塔或水晶旁边", "near_enemy_structure"},
                                     {"我在对面高地", "base_area"},
                                     {"我在我方高地", "base_area"}};
    const auto kind = meaning_of(places, text);
    if (!kind) return {};
    Json condition = own_condition(*kind);
    // Both base phrases have the same kind and differ only in the team, which own_condition has
    // set to "my".
    if (text != "我在我方高地") condition.set("team", "enemy");
    return condition;
}

std::optional<Json> nearby_count(std::string_view text) {
    // The longest entry comes first because it begins with the same words as "我身边我方", which would
    // otherwise match and leave the comparison unreadable.
    constexpr PhraseWord metrics[] = {{"我身边我方比看得到的敌方多", "advantage"},
                                      {"我身边我方", "allies"},
                                      {"我身边看得到的敌方", "visible_enemies"}};
    // Each step shortens the text for the next, so the order metric, limit, number must stay.
    // "我身边看得到的敌方至少3人" gives visible_enemies, gte and 3.
    const auto metric = take_meaning(metrics, text), compare = take_meaning(limits, text);
    const auto count = take_end(text, "人") ? take_plain_number(text) : std::nullopt;
    if (!metric || !compare || !count) return {};
    Json condition = own_condition("nearby_count");
    condition.set("metric", *metric);
    condition.set("compare", *compare);
    condition.set("value", *count);
    return valid(std::move(condition));
}

std::optional<Json> champion_of_team(std::string_view text) {
    const auto team = take_meaning(teams, text);
    if (!team || !take_start(text, "阵容有")) return {};
    Json condition = own_condition("roster");
    condition.set("team", *team);
    condition.set("position", "any");
    // Anything but this one group is looked up as a champion's name; whether the result will do is
    // left to the check at the end.
    if (text == "留人英雄")
        condition.set("category", "engage");
    else
        condition.set("championKey", champion_key_from_alias(text));
    return valid(std::move(condition));
}

std::optional<Json> is_alive(std::string_view text) {
    const auto subject = parse_team_subject_phrase(text);
    // Nothing may stand between the subject and 存活 or after it.
    if (!subject || subject->rest != "存活") return {};
    Json condition = own_condition("life_state");
    condition.set("team", subject->team);
    condition.set("position", subject->position);
    condition.set("dead", false);
    return valid(std::move(condition));
}

// A reader takes part only when it is listed here, and the first one that answers wins.
constexpr std::array readers{alive_advantage, alive_difference, alive_lead_ending, recent_structure,
                             own_place,       nearby_count,     champion_of_team,  is_alive};

}

std::optional<PhraseSubject> parse_team_subject_phrase(std::string_view text) {
    constexpr PhraseWord sides[] = {{"对面", "enemy"}, {"敌方", "enemy"}, {"我方", "my"}};
    // ADC stands before AD, otherwise a C would be left at the start of the rest.
    constexpr PhraseWord roles[] = {{"任意英雄", "any"}, {"任意位置", "any"}, {"下路射手", "ADC"}, {"ADC", "ADC"},
                                    {"adc", "ADC"},      {"AD", "ADC"},       {"ad", "ADC"},       {"射手", "ADC"},
                                    {"辅助", "SUPPORT"}, {"上单", "TOP"},     {"中单", "MID"},     {"打野", "JUNGLE"}};
    // The lane opponent is the enemy at the player's own position, hence "enemy" with "self".
    if (take_start(text, "对位")) return PhraseSubject{"enemy", "self", text};
    const auto side = take_meaning(sides, text);
    const PhraseSubject self{"my", "self", text};
    // Sides were taken off before this, so the 我 of 我方 isn't mistaken for the player.
    if (!side && (take_start(text, "自己") || take_start(text, "我"))) return PhraseSubject{"my", "self", text};
    // A role without a side belongs to the player's team: "打野存活" is about "my" JUNGLE.
    if (const auto role = take_meaning(roles, text)) return PhraseSubject{side.value_or("my"), *role, text};
    // A side with no role names nobody. With neither, the player is meant and the whole text is
    // the rest.
    return side ? std::nullopt : std::optional(self);
}

std::optional<Json> parse_situation_phrase(std::string_view phrase) {
    for (const auto read : readers)
        if (auto condition = read(phrase)) return condition;
    return {};
}

// In "敌方至少2人10秒内复活" the ending comes off first, then the team and 至少; the split at 人 leaves a
// count of 2 and a value of 10. Without a stated number the count stays 1.
std::optional<Json> parse_respawn_phrase(std::string_view phrase) {
    if (!take_end(phrase, "秒内复活")) return {};
    Json condition = own_condition("respawn_within");
    condition.set("compare", "lte");
    condition.set("count", 1);
    const auto made = [&](std::string_view seconds) -> std::optional<Json> {
        const auto value = take_plain_number(seconds);
        if (!value) return {};
        condition.set("value", *value);
        return valid(std::move(condition));
    };
    // 我方 begins with 我 too and must go on to the team readings below.
    if (phrase.starts_with("我") && !phrase.starts_with("我方"))
        return made(phrase.substr(std::string_view("我").size()));

    std::string_view rest = phrase;
    const auto team = take_meaning(teams, rest);
    if (!team) return {};
    condition.set("team", *team);
    condition.set("position", "any");
    if (take_start(rest, "任意一人")) return made(rest);
    if (take_start(rest, "至少")) {
        const auto counted = split_once(rest, "人");
        const auto count = counted ? take_plain_number(counted->first) : std::nullopt;
        if (!count) return {};
        condition.set("count", *count);
        return made(counted->second);
    }
    // Starts again from the phrase with its side, as the subject reader needs it: "敌方打野10秒内复活"
    // gives JUNGLE and 10. Phrases that don't begin with 敌方 or 我方 have been refused by now.
    const auto subject = parse_team_subject_phrase(phrase);
    if (!subject) return {};
    condition.set("position", subject->position);
    return made(subject->rest);
}

}
