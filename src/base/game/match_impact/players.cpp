/*
 * Turns the JSON of one participant into a Player and then gives the players of a match what they
 * need to be compared. Parsing looks each statistic up through one reader that knows several
 * places and spellings, and leaves a Number empty where nothing usable is found. Someone without a
 * role or a proper id is dropped. The team totals and the minutes come in a second step, once the
 * players are gathered, because shares and rates divide by them; until then they stand at 1.
 */
#include "base/game/match_impact/players.hpp"
#include <algorithm>
#include <cmath>
#include "base/game/match_fields.hpp"
#include "base/game/roles.hpp"

namespace tarnivel::match_impact {

namespace {

// Sources put a statistic beside the player's name, under "stats" or among the challenges.
class Statistics {
public:
    // Holds references and pointers into the participant's JSON, so that must outlive this object.
    explicit Statistics(const Json& participant) : participant_(participant), stats_(participant["stats"]) {
        // Challenges directly on the participant win over those under "stats"; "challengeStats" is
        // the last resort.
        const Json* challenges = participant.find("challenges");
        if (!challenges) challenges = stats_.find("challenges");
        challenges_ = challenges ? challenges : &participant["challengeStats"];
    }

    // The first of the names that is found at all decides, even by a null.
    const Json& find(Keys names) const {
        // Static, because a reference to it is returned and has to stay valid after the call.
        static const Json none;
        // Names go before places: "totalDamageTaken" among the challenges beats "damageTaken"
        // beside the player's name.
        for (std::string_view name : names)
            for (const Json* place : {&participant_, &stats_, challenges_})
                if (const Json* found = place->find(name)) return *found;
        return none;
    }
    Number number(Keys names) const { return lenient_number(find(names)); }
    // Missing and negative values both become 0, for statistics where the difference doesn't
    // matter.
    double positive_number(Keys names) const { return std::max(number(names).value_or(0), 0.0); }

    // Of those that are there
    Number sum(Keys names) const {
        // Stays empty until a first value turns up, so that "not told" differs from 0. With 150
        // minions and no figure for monsters the sum is 150; with neither it is nothing.
        Number sum;
        for (std::string_view name : names)
            if (const Number value = number({name})) sum = sum.value_or(0) + std::max(*value, 0.0);
        return sum;
    }

private:
    const Json& participant_;
    const Json& stats_;
    const Json* challenges_;
};

// The number of the role becomes an index into arrays of role_count, so the known values of
// MatchRole must run from 0 in the order of role_names.
std::optional<std::size_t> role_of(const Json& value) {
    const MatchRole role = match_role_named(json_trimmed_string(value));
    return role == MatchRole::unknown ? std::nullopt : std::optional(static_cast<std::size_t>(role));
}

// A source whose text names no known role is passed over, unlike in find, where the first hit
// decides. The position fields come before lane and role, which are the fallback.
std::optional<std::size_t> role_of(const Statistics& stats, const Json& timeline) {
    for (const Json* source :
         {&stats.find({"teamPosition"}), &stats.find({"individualPosition"}), &stats.find({"position"}),
          &timeline["lane"], &timeline["role"], &stats.find({"lane"}), &stats.find({"role"})})
        if (const auto role = role_of(*source)) return role;
    return {};
}

Number ally_healing(const Statistics& stats) {
    // The tests here ask whether a value is there, not whether it is above 0: a told 0 is an
    // answer and stops the search.
    if (const Number effective = stats.number({"effectiveHealAndShielding"})) return effective;
    const Number parts = stats.sum({"totalHealsOnTeammates", "totalDamageShieldedOnTeammates"});
    return parts ? parts : stats.number({"totalHeal"});
}

Number epic_objectives(const Statistics& stats) {
    // The player's own takedowns come first; the team's figure is used if none of them is told.
    const Number own =
        stats.sum({"dragonTakedowns", "baronTakedowns", "riftHeraldTakedowns", "voidMonsterKill", "voidMonsterKills"});
    return own ? own : stats.number({"teamEpicObjectiveKills"});
}

Number objective_participation(const Statistics& stats) {
    const Number share = stats.number({"objectiveParticipation"});
    // 45 becomes 0.45, while exactly 1 stays 1 and counts as the whole.
    return share && *share > 1 ? *share / 100 : share;  // some sources tell it in percent
}

Number lane_advantage(const Statistics& stats) {
    constexpr double minions_for_a_level = 10;
    const Number minions = stats.number({"maxCsAdvantageOnLaneOpponent"});
    const Number levels = stats.number({"maxLevelLeadLaneOpponent"});
    // One missing half counts as 0, but both missing give nothing. A lead of 15 minions and one
    // level makes 25.
    if (!minions && !levels) return {};
    return minions.value_or(0) + minions_for_a_level * levels.value_or(0);
}

// The place in this list picks the coefficient: base_features puts entry i at feature 19 + i,
// after the role score and the 18 contribution features. Moving an entry would give it another
// one's weight.
std::array<Number, 18> challenge_facts(const Statistics& stats) {
    return {
        stats.number({"pickKillWithAlly"}),
        stats.number({"immobilizeAndKillWithAlly"}),
        stats.number({"saveAllyFromDeath"}),
        stats.sum(
            {"survivedThreeImmobilizesInFight", "tookLargeDamageSurvived", "killedChampTookFullTeamDamageSurvived"}),
        stats.number({"outnumberedKills"}),
        stats.sum({"baronTakedowns", "dragonTakedowns", "riftHeraldTakedowns"}),
        stats.sum({"junglerTakedownsNearDamagedEpicMonster", "takedownOnFirstTurret",
                   "epicMonsterKillsWithin30SecondsOfSpawn"}),
        stats.sum({"killsNearEnemyTurret", "killsUnderOwnTurret"}),
        stats.number({"soloKills"}),
        stats.number({"takedownsFirstXMinutes"}),
        stats.number({"enemyJungleMonsterKills"}),
        lane_advantage(stats),
        stats.number({"turretPlatesTaken"}),
        stats.number({"bountyGold"}),
        stats.number({"killingSprees"}),
        stats.number({"skillshotsDodged"}),
        stats.number({"controlWardTimeCoverageInRiverOrEnemyHalf"}),
        stats.number({"wardTakedowns"}),
    };
}

double rare_event_bonus(const Statistics& stats) {
    constexpr double most = 3;
    // One steal and two saved allies give 1 + 0.7 = 1.7 points; two solo barons and a steal would
    // give 4 and are cut to 3. The two names for steals are alternatives, not added up.
    return std::min(most, stats.positive_number({"epicMonsterSteals", "objectivesStolen"}) +
                              0.35 * stats.positive_number({"saveAllyFromDeath"}) +
                              1.5 * stats.positive_number({"soloBaronKills"}) +
                              1.5 * stats.positive_number({"perfectGame"}));
}

TeamTotals totals_of(const std::vector<Player>& players, std::int64_t team) {
    // The statistic is a pointer to a member, either a plain double such as kills or a Number;
    // wrapping it in Number lets one lambda serve both. Players without the value add 0.
    const auto sum = [&](auto statistic) {
        double total = 0;
        for (const Player& player : players)
            if (player.team_id == team) total += Number(player.*statistic).value_or(0);
        // Keeps the later divisions away from zero, for example for a team without a kill.
        return std::max(total, 1.0);
    };
    return {
        .kills = sum(&Player::kills),
        .gold = sum(&Player::gold_earned),
        .champion_damage = sum(&Player::champion_damage),
        .total_damage = sum(&Player::total_damage),
        .damage_taken = sum(&Player::damage_taken),
        .ally_healing = sum(&Player::ally_healing),
        .heal_shield = sum(&Player::heal_shield),
    };
}

}

// Adding 1 to the deaths keeps a deathless game finite. Ten kills and assists with 4 deaths give
// log 3, about 1.10; twenty give log 5, about 1.61.
double Player::kda() const { return std::log(1 + (kills + assists) / (deaths + 1)); }

// Each death adds 12% to the divisor: 1000 damage a minute with 5 deaths counts as 1000 / 1.6 =
// 625.
Number Player::damage_taken_for_each_death() const {
    const Number taken = per_minute(damage_taken);
    return taken ? Number(*taken / (1 + 0.12 * deaths)) : Number();
}

Number Player::per_minute(Number statistic) const { return statistic ? Number(*statistic / minutes) : Number(); }

std::optional<Player> parse_impact_participant(const Json& participant) {
    const Statistics stats(participant);
    const auto id = [&](std::string_view name) { return lenient_integer(stats.find({name})); };
    const auto role = role_of(stats, participant["timeline"]);
    // An id below 1 counts as missing. Later code relies on this, since the ranking turns the
    // champion id into an unsigned index.
    if (!role || id("participantId") < 1 || id("teamId") < 1 || id("championId") < 1) return {};
    return Player{
        .participant_id = id("participantId"),
        .team_id = id("teamId"),
        .champion_id = id("championId"),
        .role = *role,
        .win = json_truthy(stats.find({"win"})),
        .kills = stats.positive_number({"kills"}),
        .deaths = stats.positive_number({"deaths"}),
        .assists = stats.positive_number({"assists"}),
        .rare_event_bonus = rare_event_bonus(stats),
        .gold_earned = stats.number({"goldEarned"}),
        .champion_damage = stats.number({"totalDamageDealtToChampions", "damageToChampions"}),
        .total_damage = stats.number({"totalDamageDealt"}),
        .damage_taken = stats.number({"totalDamageTaken", "damageTaken"}),
        .creep_score = stats.sum({"totalMinionsKilled", "neutralMinionsKilled"}),
        .vision_score = stats.number({"visionScore"}),
        .crowd_control =
            stats.number({"timeCCingOthers", "totalTimeCrowdControlDealt", "enemyChampionImmobilizations"}),
        .ally_healing = ally_healing(stats),
        .heal_shield = stats.number({"effectiveHealAndShielding", "totalHeal"}),
        .turret_takedowns = stats.number({"turretTakedowns", "turretKills", "towersKilled"}),
        .epic_objectives = epic_objectives(stats),
        .objective_participation = objective_participation(stats),
        .level = stats.number({"champLevel", "level"}),
        .largest_killing_spree = stats.number({"largestKillingSpree"}),
        .largest_multi_kill = stats.number({"largestMultiKill"}),
        .challenge_facts = challenge_facts(stats),
        .team = {},
    };
}

// Needs all players of a team in the list at once, or the totals come out too small and the shares
// too large. The totals are summed from statistics that this loop doesn't change, so the order of
// the players doesn't matter.
void add_team_totals(std::vector<Player>& players, double minutes) {
    for (Player& player : players) {
        player.team = totals_of(players, player.team_id);
        player.minutes = std::max(minutes, 1.0);
    }
}

}
