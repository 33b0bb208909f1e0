#include <algorithm>
#include <vector>
#include "base/core/missing.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "coach/context/lane_assignment.hpp"
#include "coach/reminders/conditions/alive.hpp"
#include "coach/reminders/conditions/condition_checks.hpp"
#include "coach/reminders/conditions/situation.hpp"
#include "coach/reminders/conditions/summoner_spells.hpp"
#include "coach/reminders/conditions/team_difference.hpp"

namespace tarnivel::coach {

namespace {

Truth has_spell(const Json& player, std::string_view key) {
    int others = 0;
    auto matches = [&](const Json& spell) {
        const Truth found = summoner_spell_matches(spell, key);
        others += found == Truth::no;
        return found == Truth::yes;
    };
    const Json& spells = player["summonerSpells"];
    for (const Json& spell : spells.items())
        if (matches(spell)) return Truth::yes;
    for (const auto& member : spells.members())
        if (matches(member.value)) return Truth::yes;
    return others >= 2 ? Truth::no : Truth::unknown;
}

Truth brings(const Json& player, const Json& condition) {
    if (condition.contains("keystone")) {
        const auto keystone = player["runes"]["keystone"]["id"].as_u64();
        return keystone ? truth_of(keystone == condition["keystone"].as_u64()) : Truth::unknown;
    }
    if (const auto spell = condition["summoner"].as_text()) return has_spell(player, *spell);
    const std::string champion = player_champion_key(player);
    if (champion.empty()) return Truth::unknown;
    return truth_of(champion == champion_key_from_alias(condition["championKey"].as_text().value_or("")));
}

}

Truth evaluate_roster(const Json& condition, const Json& snapshot, const Json& evidence, std::string_view role) {
    const Json* own = own_team_entry(snapshot);
    if (!own) return Truth::unknown;
    const bool is_ally = condition["team"].as_text() == "my";
    if (!is_ally && condition.contains("minLevel")) return Truth::no;
    if (has_lineup_fields(condition) || condition.contains("category")) {
        missing<"reminders: what champions are good at">();
        return Truth::unknown;
    }

    const bool is_opponent = !is_ally && condition["position"].as_text() == "self";
    std::vector<Truth> found;
    for (const Json& player : snapshot_all_players(snapshot)) {
        if ((player["team"].as_text() == (*own)["team"].as_text()) != is_ally) continue;
        if (is_opponent && assigned_lane_label(player, false, evidence) != role) continue;
        found.push_back(brings(player, condition));
    }
    auto has = [&](Truth truth) { return std::ranges::find(found, truth) != found.end(); };
    if (is_opponent && found.size() > 1) return Truth::unknown;
    if (has(Truth::yes)) return Truth::yes;
    const bool is_complete = found.size() == (is_opponent ? 1 : 5);
    return is_complete && !has(Truth::unknown) ? Truth::no : Truth::unknown;
}

}
