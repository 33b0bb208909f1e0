/*
 * Tells whether the allies or the enemies include someone with a given champion, summoner spell,
 * keystone or champion trait. evaluate_roster picks the players the condition means, brings judges
 * each of them in three values, and the results are folded into one: a single yes is enough, while
 * a no needs the expected number of players and nothing unknown among them. Conditions with lineup
 * fields leave early for evaluate_lineup_roster.
 */
#include <algorithm>
#include <vector>
#include "base/core/json_fields.hpp"
#include "base/game/champion_reach.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminders/conditions/lineup.hpp"
#include "coach/reminders/conditions/rule_players.hpp"
#include "coach/reminders/conditions/situation.hpp"
#include "coach/reminders/rules/condition_catalog.hpp"
#include "coach/reminders/rules/condition_checks.hpp"

namespace tarnivel::coach {

namespace {

// Most of those ultimates come at level 6. The levels of enemies aren't to be trusted.
Truth arrives_fast(const LivePlayer& player, const Json& condition) {
    constexpr std::uint64_t usual_level = 6;
    if (player.champion.empty()) return Truth::unknown;
    if (champion_reach(player.champion) != ChampionReach::arrives) return Truth::no;
    if (text_of(condition["team"]) == "enemy" || !condition.contains("minLevel")) return Truth::yes;
    // A minLevel that isn't an unsigned number falls back to 6. A player of level 5 then gives no,
    // one of level 6 yes, and one whose level is missing unknown.
    const std::uint64_t needed = condition["minLevel"].as_u64().value_or(usual_level);
    return player.level ? truth_of(*player.level >= needed) : Truth::unknown;
}

Truth is_engage_champion(std::string_view champion) {
    const auto list = engage_champions().items();
    // Only the keys of the list are normalized here, so the champion has to come in that form
    // already.
    return truth_of(std::ranges::any_of(
        list, [&](const Json& each) { return normalize_champion_key(text_of(each["key"])) == champion; }));
}

Truth brings(const LivePlayer& player, const Json& condition) {
    // The first field that fits decides and the later ones are not looked at: keystone, summoner,
    // category, then championKey.
    if (condition.contains("keystone")) {
        const auto& keystone = player.runes.keystone;
        return keystone ? truth_of(keystone == condition["keystone"].as_u64()) : Truth::unknown;
    }
    if (const auto spell = condition["summoner"].as_text())
        return truth_of(player.has_spell(summoner_spell_named(*spell)));
    if (text_of(condition["category"]) == "fast_arrival") return arrives_fast(player, condition);
    if (player.champion.empty()) return Truth::unknown;
    if (text_of(condition["category"]) == "engage") return is_engage_champion(player.champion);
    return truth_of(player.is_champion(champion_key_from_alias(text_of(condition["championKey"]))));
}

// found must run parallel to team. The keys name only the players found, while teleports are
// counted over the whole team.
Json arrival_facts(std::span<const LivePlayer* const> team, std::span<const Truth> found) {
    Json keys = Json::array();
    for (std::size_t i = 0; i < team.size(); ++i)
        if (found[i] == Truth::yes) keys.push(team[i]->champion);
    const auto teleports = std::ranges::count_if(
        team, [](const LivePlayer* player) { return player->has_spell(SummonerSpell::teleport) == true; });
    return Json::object({{"fast_arrival_keys", std::move(keys)}, {"teleport_count", teleports}});
}

}

ConditionAnswer evaluate_roster(const Json& condition, const ConditionContext& context) {
    const LiveMatch& match = context.pass.match;
    const bool is_ally = text_of(condition["team"]) == "my";
    if (!is_ally && condition.contains("minLevel")) return {Truth::no};
    // With an empty list no champion would count as engaging and the answer would be a false no,
    // so it stays unknown.
    if (text_of(condition["category"]) == "engage" && engage_champions().empty()) return {};

    const bool is_opponent = !is_ally && text_of(condition["position"]) == "self";
    std::vector<const LivePlayer*> team;
    for (const LivePlayer& player : is_ally ? match.allies() : match.enemies())
        if (!is_opponent || is_opponent_of(player, context.pass.role)) team.push_back(&player);
    if (has_lineup_fields(condition)) return evaluate_lineup_roster(condition, team);
    // Two enemies with the same role leave open which of them is the opponent.
    if (is_opponent && team.size() > 1) return {};

    std::vector<Truth> found;
    for (const LivePlayer* player : team) found.push_back(brings(*player, condition));
    auto has = [&](Truth truth) { return std::ranges::find(found, truth) != found.end(); };
    // With four of five players listed and no yes among them, the fifth could still be the one, so
    // the answer is unknown. An opponent who isn't found leaves the team empty, which is unknown
    // as well.
    const bool is_complete = team.size() == (is_opponent ? 1 : team_size);
    ConditionAnswer answer{has(Truth::yes)                       ? Truth::yes
                           : is_complete && !has(Truth::unknown) ? Truth::no
                                                                 : Truth::unknown};
    if (text_of(condition["category"]) == "fast_arrival" && answer.truth == Truth::yes)
        answer.facts = arrival_facts(team, found);
    return answer;
}

}
