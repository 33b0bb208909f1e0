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

// Where a friend has died one takes care, and where an enemy has, one goes in.
const Words with_him{"with him", "with her", "for him",  "for her",  "follow him", "follow her", "protect",
                     "help him", "help her", "heal him", "heal her", "shield him", "shield her", "peel",
                     "配合",     "跟着",     "跟他",     "跟她",     "保护",       "帮他",       "帮她"},
    careful{"don't", "dont", "do not", "not to", "stop", "safe", "careful", "back off", "hide",
            "别",    "不要", "小心",   "守",     "撤",   "退",   "缩",      "没人"};

bool is_friend(std::string_view phrase, std::string_view wanted) {
    const std::string said = ascii_lower(wanted);
    const auto says = [&](std::string_view word) { return said.contains(word); };
    return std::ranges::any_of(with_him, says) || (phrase.ends_with("阵亡") && std::ranges::any_of(careful, says));
}

// His place among phrases_of_each_role(); nothing where he is played in several roles.
std::optional<std::size_t> usual_role(std::string_view champion) {
    static const Json champions = json_resource("reminders/usual_roles.json");
    constexpr const char* roles[] = {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"};
    for (std::size_t role = 0; role < std::size(roles); ++role)
        if (std::ranges::find(champions[roles[role]].items(), Json(champion)) != champions[roles[role]].items().end())
            return role;
    return {};
}

// "When the top tower falls" is about either one.
std::optional<std::string> any_turret(std::string_view phrase) {
    const bool is_open = take_start(phrase, "哪方") && phrase.ends_with("防御塔被摧毁");
    return is_open && can_be_held(phrase) ? std::optional<std::string>(phrase) : std::nullopt;
}

std::string one_moment(std::string phrase, std::string_view wanted) {
    if (auto turret = any_turret(phrase)) return *std::move(turret);
    const auto champion = champion_called_in(phrase);
    if (!champion) return phrase;
    const auto role = usual_role(champion_key_from_alias(*champion));
    if (const auto sides = phrases_of_either_side(phrase); !sides.empty())
        phrase = sides[is_friend(phrase, wanted) ? 1 : 0].phrase;
    const auto roles = can_be_held(phrase) ? std::vector<PlayerPhrase>() : phrases_of_each_role(phrase);
    return roles.empty() || !role ? phrase : roles[*role].phrase;
}

}

std::string phrase_of_likely_player(std::string_view phrase, std::string_view wanted) {
    if (!phrase.starts_with(sentences::perhaps)) return one_moment(std::string(phrase), wanted);
    std::string all;
    for (std::string& moment : moments_in(phrase)) {
        const std::string likely = one_moment(std::move(moment), wanted);
        std::string_view meant = likely;
        take_start(meant, sentences::perhaps);
        all += fmt::format("{}{}", all.empty() ? sentences::perhaps : sentences::either, meant);
    }
    return all;
}

std::string phrase_of_lost_champion(std::string_view said, std::string_view meant) {
    const auto champion = champion_called_in(said);
    if (!champion || meant.contains("「")) return "";
    take_start(meant, sentences::perhaps);
    return fmt::format("{}阵容有{}", meant.starts_with("我方") ? "我方" : "敌方", *champion);
}

}
