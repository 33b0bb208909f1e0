/*
 * Rewrites a condition phrase by what is known of the running match: its time and who plays on
 * which team. A phrase that counts from now becomes a time of the match, and one with several
 * possible meanings is split, its parts going through phrase_in_match again. A named champion is
 * looked up in the teams, which settles his side and, if need be, his role.
 */
#include "coach/reminders/authoring/known_players.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/roles.hpp"
#include "base/game/sentences/moments.hpp"
#include "coach/reminders/authoring/open_phrases.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"
#include "coach/reminders/phrases/subject_phrases.hpp"

namespace tarnivel::coach {

std::optional<std::string_view> champion_called_in(std::string_view phrase) {
    const std::size_t name = phrase.find("「");
    const auto named = name == phrase.npos ? std::nullopt : unquote(phrase.substr(name));
    return named && !champion_key_from_alias(named->first).empty() ? std::optional(named->first) : std::nullopt;
}

bool is_about_absent_champion(std::string_view phrase, const Json& teams) {
    constexpr std::size_t whole = 5;
    const auto called = champion_called_in(phrase);
    if (!called) return false;
    const std::string champion = champion_key_from_alias(*called);
    // Nobody is called absent until both lists hold five named players: with four, or with one
    // whose champion is still empty, the answer is false.
    return std::ranges::all_of(std::array{"enemyTeam", "myTeam"}, [&](const char* team) {
        const auto players = teams[team].items();
        return players.size() == whole && std::ranges::none_of(players, [&](const Json& player) {
                   return champion_name_of_player(player).empty() || player_matches_champion_key(player, champion);
               });
    });
}

MatchPhrase phrase_in_match(std::string phrase, const Json& teams, std::optional<double> game_time) {
    std::string_view rest = phrase;
    const bool is_doubtful = take_start(rest, sentences::perhaps);
    if (take_start(rest, "从现在起")) {
        // While the match's time is known, nothing else that it may mean is as likely.
        const std::string later = moments_in(rest).front();
        // "从现在起" with 300 seconds at game time 600 gives "开局900秒"; without a time it gives
        // "开局300秒", marked as doubtful. Seconds that can't be read count as 0.
        const double seconds = static_cast<double>(read_seconds(later).value_or(0)) + game_time.value_or(0);
        return {fmt::format("{}开局{:.0f}秒", game_time ? "" : sentences::perhaps, seconds), game_time.has_value()};
    }
    if (is_doubtful) {
        MatchPhrase all;
        for (std::string& moment : moments_in(rest)) {
            const MatchPhrase one = phrase_in_match(std::move(moment), teams, game_time);
            // A part may come back with a mark of its own; it is cut off, so that one mark stands
            // at the front of the joined phrase.
            std::string_view meant = one.phrase;
            take_start(meant, sentences::perhaps);
            all.phrase += fmt::format("{}{}", all.phrase.empty() ? sentences::perhaps : sentences::either, meant);
            all.is_for_match |= one.is_for_match;
        }
        return all;
    }
    const auto called = champion_called_in(phrase);
    if (!called) return {as_it_is_known(std::move(phrase))};
    const std::string champion = champion_key_from_alias(*called);
    const auto plays_him = [&](const Json& player) { return player_matches_champion_key(player, champion); };
    for (const char* team : {"enemyTeam", "myTeam"}) {
        const auto& players = teams[team].items();
        const auto player = std::ranges::find_if(players, plays_him);
        if (player == players.end()) continue;
        const bool is_enemy = team == std::string_view("enemyTeam");
        // The first side is the enemy's, the second ours.
        if (const auto sides = phrases_of_either_side(phrase); !sides.empty()) phrase = sides[is_enemy ? 0 : 1].phrase;
        // "When Veigar has his hat": he plays with us.
        for (const std::string_view theirs : {"对面「", "敌方「"})
            if (!is_enemy && phrase.starts_with(theirs)) phrase.replace(0, theirs.size(), "我方「");
        // A phrase that can be held with the champion's name keeps it and isn't bound to this
        // match. Otherwise his role stands in for him, which is true of this match alone.
        if (can_be_held(phrase)) return {std::move(phrase)};
        const auto roles = phrases_of_each_role(phrase);
        const auto role = static_cast<std::size_t>(match_role_from_text(text_of((*player)["role"])));
        if (role < roles.size()) return {roles[role].phrase, true};
        return {std::move(phrase)};
    }
    return {std::move(phrase)};
}

}
