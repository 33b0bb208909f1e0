/*
 * Reads what a phrase says about the champions of one team and builds a "roster" condition from
 * it. The team is cut off first; the words after it choose between what the lineup has, its kind
 * of damage, a count of champions and the champion in one role. Counts and roles add their feature
 * and an optional lowest level in the same way. Wording that doesn't fit gives nothing, but the
 * finished condition isn't validated here.
 */
#include "coach/reminders/phrases/lineup_phrases.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/champion_lineup.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"

namespace tarnivel::coach {

namespace {

Json roster(std::string_view team, std::string_view position = "any", std::string_view compare = "gte") {
    return Json::object({{"kind", "roster"}, {"team", team}, {"position", position}, {"compare", compare}});
}

// Returns an optional so that it can stand opposite std::nullopt in the conditional expressions
// below.
std::optional<Json> with_member(Json condition, const char* key, Json value) {
    condition.set(key, std::move(value));
    return condition;
}

// "（6级起）"
std::optional<std::int64_t> least_level(std::string_view text) {
    // Both ends must be there and digits between them: "（6级起）" gives 6.
    return take_start(text, "（") && take_end(text, "级起）") ? read_digits(text) : std::nullopt;
}

bool add_feature(Json& condition, std::string_view feature) {
    constexpr PhraseWord ranges[] = {{"近战", "melee"}, {"远程", "ranged"}},
                         phases[] = {{"前期", "early"}, {"中期", "mid"}, {"后期", "late"}},
                         strengths[] = {{"强势", "strong"}, {"弱势", "weak"}};
    // Tag names come from the champion data, so a tag added there is read here without a change.
    // They go first, ahead of the fixed words.
    for (const auto& [tag, names] : champion_lineup_tags().members()) {
        if (text_of(names["zh"]) != feature) continue;
        condition.set("tag", tag);
        return true;
    }
    if (const auto range = meaning_of(ranges, feature)) {
        condition.set("range", *range);
        return true;
    }
    // The order of the two matters: the phase is cut off the front, and the rest must be the
    // strength. "前期强势" gives early and strong. On failure nothing has been set yet.
    const auto phase = take_meaning(phases, feature), strength = meaning_of(strengths, feature);
    if (!phase || !strength) return false;
    condition.set("phase", *phase);
    condition.set("strength", *strength);
    return true;
}

// From which level on champions count is only known of the own team.
std::optional<Json> with_feature(Json condition, std::string_view feature, std::string_view level) {
    if (!add_feature(condition, feature)) return {};
    if (level.empty()) return condition;
    const Json& made = condition;
    const auto least = least_level(level);
    // A level needs a tag, the own team and "at least". Behind "近战" or "至多", or for the enemy, it
    // refuses the phrase, and so does other text left at the end.
    if (!least || text_of(made["team"]) != "my" || !made.contains("tag") || text_of(made["compare"]) != "gte")
        return {};
    return with_member(std::move(condition), "minLevel", *least);
}

std::optional<Json> has_champions(std::string_view team, std::string_view which) {
    if (which == "带传送的英雄") return with_member(roster(team), "summoner", "teleport");
    // The level may be missing. "我方阵容有远程支援英雄（6级起）" sets minLevel 6, while the same words about the
    // enemy give nothing.
    if (!take_start(which, "远程支援英雄")) return {};
    Json condition = roster(team);
    condition.set("category", "fast_arrival");
    if (which.empty()) return condition;
    const auto least = least_level(which);
    return least && team == "my" ? with_member(std::move(condition), "minLevel", *least) : std::nullopt;
}

std::optional<Json> counts_champions(std::string_view team, std::string_view text) {
    const auto feature = split_once(text, "的英雄");
    if (!feature) return {};
    // "敌方阵容里近战的英雄至多1个" arrives without its beginning and gives range melee, lte and count 1. What
    // stands behind 个 is passed on as the level, so it must be empty or a level.
    std::string_view rest = feature->second;
    const bool is_least = take_start(rest, "至少");
    if (!is_least && !take_start(rest, "至多")) return {};
    const auto counted = split_once(rest, "个");
    const auto count = counted ? read_digits(counted->first) : std::nullopt;
    if (!count) return {};
    Json condition = roster(team, "any", is_least ? "gte" : "lte");
    condition.set("count", *count);
    return with_feature(std::move(condition), feature->first, counted->second);
}

std::optional<Json> champion_in_role(std::string_view team, std::string_view text) {
    constexpr PhraseWord roles[] = {
        {"上单", "TOP"}, {"打野", "JUNGLE"}, {"中单", "MID"}, {"射手", "ADC"}, {"辅助", "SUPPORT"}};
    const auto role = take_meaning(roles, text);
    if (!role) return {};
    const bool is_not = take_start(text, "不是");
    if (!is_not && !take_start(text, "是")) return {};
    const auto feature = split_once(text, "的英雄");
    if (!feature) return {};
    Json condition = roster(team, *role, is_not ? "lte" : "gte");
    // "Is not" is said as "at most none": "敌方打野不是近战的英雄" asks for lte 0 melee champions in the
    // position JUNGLE.
    if (is_not) condition.set("count", 0);
    return with_feature(std::move(condition), feature->first, feature->second);
}

}

std::optional<Json> parse_lineup_phrase(std::string_view phrase) {
    constexpr PhraseWord teams[] = {{"敌方", "enemy"}, {"我方", "my"}};
    constexpr PhraseWord damages[] = {
        {"几乎都是一种", "single"}, {"物理为主", "physical"}, {"法术为主", "magic"}, {"物理法术混合", "mixed"}};
    // Cuts the team off, so the checks below start at "阵容". The form with a role lacks that word
    // and is therefore what remains at the end.
    const auto team = take_meaning(teams, phrase);
    if (!team) return {};
    if (take_start(phrase, "阵容有")) return has_champions(*team, phrase);
    if (take_start(phrase, "阵容伤害")) {
        const auto damage = meaning_of(damages, phrase);
        return damage ? with_member(roster(*team), "damage", *damage) : std::nullopt;
    }
    if (take_start(phrase, "阵容里")) return counts_champions(*team, phrase);
    return champion_in_role(*team, phrase);
}

}
