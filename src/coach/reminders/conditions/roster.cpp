#include <algorithm>
#include <vector>
#include "base/core/json_fields.hpp"
#include "base/game/champion_reach.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/summoner_spells.hpp"
#include "coach/context/lane_assignment.hpp"
#include "coach/reminders/conditions/lineup.hpp"
#include "coach/reminders/conditions/situation.hpp"
#include "coach/reminders/rules/condition_catalog.hpp"
#include "coach/reminders/rules/condition_checks.hpp"

namespace tarnivel::coach {

namespace {

// Most of those ultimates come at level 6. The levels of enemies aren't to be trusted.
Truth arrives_fast(const Json& player, const Json& condition) {
    constexpr std::uint64_t usual_level = 6;
    const std::string champion = player_champion_key(player);
    if (champion.empty()) return Truth::unknown;
    if (champion_reach(champion) != ChampionReach::arrives) return Truth::no;
    if (text_of(condition["team"]) == "enemy" || !condition.contains("minLevel")) return Truth::yes;
    const auto level = player["level"].as_f64();
    const std::uint64_t needed = condition["minLevel"].as_u64().value_or(usual_level);
    return level ? truth_of(*level >= static_cast<double>(needed)) : Truth::unknown;
}

Truth is_engage_champion(std::string_view champion) {
    const auto list = engage_champions().items();
    return truth_of(std::ranges::any_of(
        list, [&](const Json& each) { return normalize_champion_key(text_of(each["key"])) == champion; }));
}

Truth brings(const Json& player, const Json& condition) {
    if (condition.contains("keystone")) {
        const auto keystone = player["runes"]["keystone"]["id"].as_u64();
        return keystone ? truth_of(keystone == condition["keystone"].as_u64()) : Truth::unknown;
    }
    if (const auto spell = condition["summoner"].as_text()) return truth_of(player_has_spell(player, *spell));
    if (text_of(condition["category"]) == "fast_arrival") return arrives_fast(player, condition);
    const std::string champion = player_champion_key(player);
    if (champion.empty()) return Truth::unknown;
    if (text_of(condition["category"]) == "engage") return is_engage_champion(champion);
    return truth_of(champion == champion_key_from_alias(text_of(condition["championKey"])));
}

Json arrival_facts(std::span<const Json* const> team, std::span<const Truth> found) {
    Json keys = Json::array();
    for (std::size_t i = 0; i < team.size(); ++i)
        if (found[i] == Truth::yes) keys.push(player_champion_key(*team[i]));
    const auto teleports =
        std::ranges::count_if(team, [](const Json* player) { return player_has_spell(*player, "teleport") == true; });
    return Json::object({{"fast_arrival_keys", std::move(keys)}, {"teleport_count", teleports}});
}

}

ConditionAnswer evaluate_roster(const Json& condition, const ConditionContext& context) {
    const Json& evidence = context.pass.evidence;
    const bool is_ally = text_of(condition["team"]) == "my";
    if (!is_ally && condition.contains("minLevel")) return {Truth::no};
    if (text_of(condition["category"]) == "engage" && engage_champions().empty()) return {};

    const bool is_opponent = !is_ally && text_of(condition["position"]) == "self";
    std::vector<const Json*> team;
    for (const Json& player : snapshot_all_players(context.pass.snapshot))
        if ((text_of(player["team"]) == context.player.team) == is_ally &&
            (!is_opponent || assigned_lane_label(player, false, evidence) == match_role_label(context.pass.role)))
            team.push_back(&player);
    if (has_lineup_fields(condition)) return evaluate_lineup_roster(condition, team, evidence);
    if (is_opponent && team.size() > 1) return {};

    std::vector<Truth> found;
    for (const Json* player : team) found.push_back(brings(*player, condition));
    auto has = [&](Truth truth) { return std::ranges::find(found, truth) != found.end(); };
    const bool is_complete = team.size() == (is_opponent ? 1 : team_size);
    ConditionAnswer answer{has(Truth::yes)                       ? Truth::yes
                           : is_complete && !has(Truth::unknown) ? Truth::no
                                                                 : Truth::unknown};
    if (text_of(condition["category"]) == "fast_arrival" && answer.truth == Truth::yes)
        answer.facts = arrival_facts(team, found);
    return answer;
}

}
