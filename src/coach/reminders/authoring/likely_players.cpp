/*
 * Guesses whom a phrase is about from the words around it, when there are no teams to look at. The
 * word lists tell friend from enemy, and a table of usual roles gives the place of a named
 * champion. one_moment tries the rewritings in a fixed order and leaves the phrase open where
 * nothing speaks for one of them. phrase_of_likely_player does this for every meaning of a
 * doubtful phrase and joins the results, while phrase_of_lost_champion makes a second condition
 * from a name that was lost on the way.
 */
#include "coach/reminders/authoring/likely_players.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/sentences/moments.hpp"
#include "coach/reminders/authoring/known_players.hpp"
#include "coach/reminders/authoring/open_phrases.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"
#include "coach/reminders/phrases/subject_phrases.hpp"

namespace tarnivel::coach {

namespace {

// Where a friend has died one takes care, and where an enemy has, one goes in and takes what he left.
const Words friendly{"group with", "go with",   "move with", "roam with", "gank for",    "follow him", "follow her",
                     "protect",    "help him",  "help her",  "heal him",  "heal her",    "shield him", "shield her",
                     "peel for",   "配合",      "跟着",      "保护",      "帮他",        "帮她",       "掩护",
                     "一块儿走",   "跟他一起",  "跟她一起",  "一起走",    "我们家",      "我家",       "咱家",
                     "to heal",    "heal them", "my heal",   "use heal",  "shield them", "help them",  "camp ",
                     "救",         "奶",        "加血",      "治疗",      "套盾",        "加盾",       "给他",
                     "cover ",     "to help",   "给她",      "帮一",      "去帮",        "帮帮",       "照顾",
                     "多去",       "peel",      "给盾",      "上盾",      "开盾",        "支援",       "叫他",
                     "喊他",       "让他"},
    hostile{"kill", "dive", "punish", "all in", "engage", "poke", "finish", "go in",
            "杀",   "越塔", "收",     "单挑",   "打他",   "上了", "压他"},
    unopposed{"dragon", "drake",     "baron",      "herald", "grubs", "plates", "push",
              "invade", "his camps", "his jungle", "龙",     "推",    "反野",   "去反",
              "反他",   "入侵",      "开团",       "一波",   "抓",    "压",     "偷"},
    careful{"don't", "dont", "do not", "not ", "stop", "safe", "careful", "back off",    "hide", "别",  "不要",
            "小心",  "守",   "撤",     "退",   "缩",   "没人", "defend",  "under tower", "回塔", "塔下"};

// Finds a word anywhere in the text, inside longer ones too: the space at the end of "camp " and
// "not " keeps some of those out. The text is lowered first, so the lists must be in lower case.
bool says(std::string_view text, const Words& words) {
    const std::string lower = ascii_lower(text);
    return std::ranges::any_of(words, [&](std::string_view word) { return lower.contains(word); });
}

// Without a friendly word, a death still counts as a friend's if he wants to be told to take care:
// "阵亡" with "小心".
bool is_friend(std::string_view phrase, const WhatHeSaid& said) {
    return says(said.sentence, friendly) || (phrase.ends_with("阵亡") && says(said.wanted, careful));
}

// His place among phrases_of_each_role(); nothing where he is played in several roles. Of one who is also played in the
// jungle, where he is matters most then.
std::optional<std::size_t> usual_role(std::string_view champion, std::string_view phrase) {
    static const Json champions = json_resource("reminders/usual_roles.json");
    constexpr const char* roles[] = {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"};
    constexpr std::size_t jungle = 1;
    const auto also = champions["ALSO_JUNGLE"].items();
    // Phrases on flash, health or going home aren't about his place, so for them the jungle has no
    // precedence and the lists below decide.
    const bool is_about_place = !phrase.contains("闪现") && !phrase.contains("血量") && !phrase.contains("回家了");
    if (is_about_place && std::ranges::find(also, Json(champion)) != also.end()) return jungle;
    // The first list that names him decides. one_moment uses the index on phrases_of_each_role(),
    // so `roles` must keep the same order.
    for (std::size_t role = 0; role < std::size(roles); ++role)
        if (std::ranges::find(champions[roles[role]].items(), Json(champion)) != champions[roles[role]].items().end())
            return role;
    return {};
}

// "When an inhib falls tell me to defend": it is ours.
std::optional<std::string> own_building(std::string_view phrase, const WhatHeSaid& said) {
    const bool is_open = phrase.starts_with("哪方") && phrase.contains("被摧毁") && !can_be_held(phrase);
    if (!is_open || !says(said.wanted, {"defend", "守", "回防", "小心", "别单带"})) return {};
    return phrases_of_either_side(phrase).back().phrase;
}

// "When the top tower falls" is about either one.
std::optional<std::string> any_turret(std::string_view phrase) {
    // Cuts "哪方" off its own view of the phrase: "哪方上路防御塔被摧毁" becomes "上路防御塔被摧毁", provided that
    // this can be held without a side.
    const bool is_open = take_start(phrase, "哪方") && phrase.ends_with("防御塔被摧毁");
    return is_open && can_be_held(phrase) ? std::optional<std::string>(phrase) : std::nullopt;
}

// "When top dies twice remind me to help him", "射手血少了给他套盾": whom he goes for is a friend.
std::optional<std::string> moment_of_side(std::string_view phrase, const WhatHeSaid& said) {
    const auto sides = phrases_of_either_side(phrase);
    const bool is_of_role = !sides.empty() && !champion_called_in(phrase);
    if (!is_of_role) return {};
    // A hostile word anywhere in the sentence outweighs the friendly ones; then the enemy is
    // considered below.
    if (is_friend(phrase, said) && !says(said.sentence, hostile)) {
        const std::string& meant = sides.back().phrase;
        // Of his own jungler's health only that somebody of the team is low can be watched.
        const std::string anybodys = replace_all(meant, "我方打野血量", "我方任意位置血量");
        // Where there was nothing to replace, both phrases are the same and `meant` is returned.
        return can_be_held(meant) || !can_be_held(anybodys) ? meant : fmt::format("{}{}", sentences::perhaps, anybodys);
    }
    // "打野死了提醒我去打小龙", "中路残血喊我去抓"
    const bool is_enemy = (phrase.ends_with("阵亡") && (says(said.wanted, unopposed) || says(said.wanted, hostile))) ||
                          (phrase.contains("血量") && !says(said.wanted, careful) &&
                           (says(said.wanted, hostile) ||
                            says(said.wanted, {"gank", "chase", "clean up", "execute", "抓", "追", "切", "斩"})));
    // "血量" with "抓" gives the enemy's phrase, but a careful word such as "别" beside it leaves the
    // side open.
    return is_enemy ? std::optional(sides.front().phrase) : std::nullopt;
}

std::string one_moment(std::string phrase, const WhatHeSaid& said) {
    if (phrase.contains("等级达到") && !phrase.starts_with("哪方")) phrase = as_it_is_known(std::move(phrase));
    // The first rewriting that applies ends the search, so a turret that can be held without a
    // side isn't made ours by "defend".
    if (auto turret = any_turret(phrase)) return *std::move(turret);
    if (auto own = own_building(phrase, said)) return *std::move(own);
    if (auto sided = moment_of_side(phrase, said)) return *std::move(sided);
    const auto champion = champion_called_in(phrase);
    if (!champion) return phrase;
    // Looked up before the phrase is rewritten: usual_role needs the event as he said it, and
    // `champion` is a view that mustn't be used once `phrase` is assigned anew.
    const auto role = usual_role(champion_key_from_alias(*champion), phrase);
    if (const auto sides = phrases_of_either_side(phrase); !sides.empty())
        phrase = sides[is_friend(phrase, said) ? 1 : 0].phrase;
    // A role replaces the name just where the phrase can't be held with it. If the table has "芮尔"
    // under SUPPORT, index 4 picks the support's phrase; without a known role the name stays.
    const auto roles = can_be_held(phrase) ? std::vector<PlayerPhrase>() : phrases_of_each_role(phrase);
    return roles.empty() || !role ? phrase : roles[*role].phrase;
}

}

std::string phrase_of_likely_player(std::string_view phrase, const WhatHeSaid& said) {
    if (!phrase.starts_with(sentences::perhaps)) return one_moment(std::string(phrase), said);
    std::vector<std::string> all;
    // Each meaning is judged by itself and loses its own mark, then they are joined in their first
    // order behind a single one.
    for (std::string& moment : moments_in(phrase)) {
        const std::string likely = one_moment(std::move(moment), said);
        std::string_view meant = likely;
        take_start(meant, sentences::perhaps);
        if (std::ranges::find(all, meant) == all.end()) all.emplace_back(meant);  // two places may be one moment
    }
    return fmt::format("{}{}", sentences::perhaps, join(all, sentences::either));
}

std::string phrase_of_lost_champion(std::string_view said, std::string_view meant) {
    const auto champion = champion_called_in(said);
    if (!champion || meant.contains("「")) return "";
    // The mark has to go first, or "我方" wouldn't stand at the start and a friend would be taken
    // for an enemy.
    take_start(meant, sentences::perhaps);
    return fmt::format("{}阵容有{}", meant.starts_with("我方") ? "我方" : "敌方", *champion);
}

}
