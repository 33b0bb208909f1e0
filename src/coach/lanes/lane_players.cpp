#include "coach/lanes/lane_players.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/structures.hpp"
#include "coach/context/lane_assignment.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::int64_t highest_level = 18;

std::optional<double> above_zero(std::optional<double> seconds) {
    return seconds.value_or(0) > 0 ? seconds : std::nullopt;
}

bool is_teleport_spell_name(std::string_view name) {
    return ascii_lower(name).contains("summonerteleport") || name == "传送";
}

}

std::vector<LanePlayer> assigned_players(const Json& snapshot, std::string_view own_team, const Json& context) {
    std::vector<LanePlayer> players;
    for (const Json& player : snapshot_all_players(snapshot)) {
        const auto team = player["team"].as_text();
        if (!team) continue;
        const bool is_ally = *team == own_team;
        const char* lanes = is_ally ? "myLaneAssignments" : "enemyLaneAssignments";
        const auto [role, source] = resolve_lane_assignment(player, context[lanes], context["laneCorrections"][lanes]);
        if (role) players.push_back({match_role_named(*role), &player, is_ally, source == "assignment_fallback"});
    }
    return players;
}

const Json* only_player(const std::vector<LanePlayer>& players, OfTeam team, MatchRole role) {
    const Json* found = nullptr;
    for (const LanePlayer& each : players) {
        if (each.role != role || each.is_ally != (team == OfTeam::same)) continue;
        if (found) return nullptr;
        found = each.player;
    }
    return found;
}

std::vector<const Json*> enemy_laners_for_role(MatchRole role, const std::vector<LanePlayer>& players) {
    std::vector<const Json*> laners;
    for (const MatchRole wanted : roles_beside(role)) {
        const Json* laner = only_player(players, OfTeam::other, wanted);
        if (!laner) return {};
        laners.push_back(laner);
    }
    return laners;
}

LaneRespawnFacts respawn_facts_from_player(const Json& player) {
    const Json* deaths = player["scores"].find("deaths");
    LaneRespawnFacts facts{.champion = std::string(champion_name_from_json(player)),
                           .level = player["level"].as_i64().value_or(0),
                           .is_dead = player["isDead"].as_bool() == true,
                           .has_teleport = has_teleport(player),
                           .deaths = (deaths ? *deaths : player["deaths"]).as_u64()};
    if (facts.is_dead)
        facts.respawn_seconds = above_zero(json_first_number({player["respawnTimer"], player["respawnTimerRemaining"],
                                                              player["respawnTimerSeconds"], player["deathTimer"]}));
    return facts;
}

std::optional<LaneRespawnFacts> strict_respawn_facts_from_player(const Json& player) {
    LaneRespawnFacts facts = respawn_facts_from_player(player);
    if (!player["isDead"].as_bool() || facts.level < 1 || facts.level > highest_level) return {};
    facts.respawn_seconds = facts.is_dead ? above_zero(player["respawnTimer"].as_f64()) : std::nullopt;
    return facts;
}

bool has_teleport(const Json& player) {
    const Json& spells = player["summonerSpells"];
    for (const Json* spell : {&spells["summonerSpellOne"], &spells["summonerSpellTwo"]})
        for (const char* key : {"rawDisplayName", "rawDescription", "displayName"})
            if (is_teleport_spell_name(text_of((*spell)[key]))) return true;
    return false;
}

bool outer_turret_destroyed(const Json& snapshot, std::string_view lane) {
    return std::ranges::any_of(snapshot_events(snapshot), [&](const Json& event) {
        if (event["EventName"].as_text() != "TurretKilled") return false;
        const auto turret = parse_structure_name(text_of(event["TurretKilled"]), false);
        // The one before mid's inhibitor counts too: it can't fall while the outer one stands.
        return turret && ascii_lower(turret->lane) == lane &&
               (turret->tier == "outer" || (lane == "mid" && turret->tier == "base"));
    });
}

}
