/*
 * Converts a match summary whose participants carry all their fields directly into one that
 * separates identities from participants and puts the numbers under "stats".
 * normalize_sgp_game_summary() hands back a document that has this form already. Otherwise it
 * finds the game, turns each player into an identity and a participant, converts the teams and
 * adds the game's remaining fields. The participantId, written to both player records, ties them
 * together. Only a game without players gives no result.
 */
#include "base/game/lcu_sgp_summary.hpp"
#include "base/game/match_fields.hpp"

namespace tarnivel {

namespace {

Json integer(const Json& value) { return json_i64_coerced(value); }

// Scores of modes that are long gone. Readers expect them, the service doesn't tell them.
const Json& default_statistics() {
    // Built once; statistics_of() takes a copy for each player and writes over that.
    static const Json defaults = [] {
        Json statistics;
        for (std::string_view flag :
             {"causedEarlySurrender", "earlySurrenderAccomplice", "firstInhibitorAssist", "firstInhibitorKill"})
            statistics.set(flag, false);
        for (std::string_view score :
             {"combatPlayerScore", "objectivePlayerScore", "totalPlayerScore", "totalScoreRank"})
            statistics.set(score, 0);
        for (int i = 0; i < 10; ++i) statistics.set("playerScore" + std::to_string(i), 0);
        return statistics;
    }();
    return defaults;
}

Json sgp_participant_identity(const Json& participant, const std::string& platform) {
    const std::string summoner_name = lenient_text(participant["summonerName"]);
    const std::string riot_name = lenient_text(participant["riotIdGameName"]);
    // Each name stands in for the other when one is empty. With both present, gameName takes the
    // Riot name and summonerName keeps its own.
    const std::string& game_name = riot_name.empty() ? summoner_name : riot_name;
    return Json::object({
        {"participantId", integer(participant["participantId"])},
        {"player", Json::object({
                       {"accountId", 0},
                       {"currentAccountId", 0},
                       {"currentPlatformId", platform},
                       {"gameName", game_name},
                       {"matchHistoryUri", ""},
                       {"platformId", platform},
                       {"profileIcon", first_present_key(participant, {"profileIcon", "profileIconId"})},
                       {"puuid", lenient_text(participant["puuid"])},
                       {"summonerId", first_present_key(participant, {"summonerId", "summoner_id"})},
                       {"summonerName", summoner_name.empty() ? game_name : summoner_name},
                       {"tagLine", lenient_text(first_present_key(participant, {"riotIdTagline", "tagLine"}))},
                   })},
    });
}

void set_runes(Json& statistics, const Json& styles) {
    // Counts on across the styles, because the rune keys don't tell the style. With four
    // selections in the first style and two in the second, the latter become perk4 and perk5. The
    // order of styles in the document thus decides the numbers.
    int number = 0;
    for (const Json& style : styles.items()) {
        const std::string kind = lenient_text(style["description"]);
        // The description decides which style is which, not its place in the list.
        if (kind == "primaryStyle") statistics.set("perkPrimaryStyle", style["style"]);
        if (kind == "subStyle") statistics.set("perkSubStyle", style["style"]);
        for (const Json& selection : style["selections"].items()) {
            const std::string rune = "perk" + std::to_string(number++);
            statistics.set(rune, selection["perk"]);
            // The second value of the fifth rune, var2, ends up as perk4Var2.
            for (int i = 1; i <= 3; ++i)
                statistics.set(rune + "Var" + std::to_string(i), selection["var" + std::to_string(i)]);
        }
    }
}

// Everything that the service says of a player, with what the client calls otherwise under its name there too.
Json statistics_of(const Json& participant) {
    // The order of writing sets the precedence, as a later value replaces an earlier one of the
    // same key. Defaults come first, so that whatever the participant brings along overrides them.
    Json statistics = default_statistics();
    statistics.set("magicalDamageTaken", participant["magicDamageTaken"]);
    statistics.set("neutralMinionsKilledEnemyJungle", participant["totalEnemyJungleMinionsKilled"]);
    statistics.set("neutralMinionsKilledTeamJungle", participant["totalAllyJungleMinionsKilled"]);
    statistics.set("totalTimeCrowdControlDealt", participant["totalTimeCCDealt"]);
    // Comes after the renamed fields, so a participant that already has magicalDamageTaken keeps
    // that value instead of the one from magicDamageTaken.
    for (const auto& [key, value] : participant.members()) statistics.set(key, value);
    // Comes last, so rune keys made from the styles win over fields of the same name in the
    // participant.
    set_runes(statistics, participant["perks"]["styles"]);
    return statistics;
}

Json normalize_sgp_participant(const Json& participant) {
    Json timeline = Json::object({
        {"lane", lenient_text(participant["lane"])},
        {"participantId", integer(participant["participantId"])},
        {"role", lenient_text(first_present_key(participant, {"role", "individualPosition", "teamPosition"}))},
    });
    // Empty objects: a reader finds the keys, but no values per minute in them.
    for (std::string_view deltas :
         {"creepsPerMinDeltas", "csDiffPerMinDeltas", "damageTakenDiffPerMinDeltas", "damageTakenPerMinDeltas",
          "goldPerMinDeltas", "xpDiffPerMinDeltas", "xpPerMinDeltas"})
        timeline.set(deltas, Json::object());
    return Json::object({
        {"championId", integer(participant["championId"])},
        {"highestAchievedSeasonTier", ""},
        {"participantId", integer(participant["participantId"])},
        {"spell1Id", first_present_key(participant, {"spell1Id", "summoner1Id"})},
        {"spell2Id", first_present_key(participant, {"spell2Id", "summoner2Id"})},
        {"stats", statistics_of(participant)},
        {"teamId", integer(participant["teamId"])},
        {"timeline", std::move(timeline)},
    });
}

// The second argument is the id of the team with the first blood, or 0 for none. The test for a
// positive id keeps a team whose own id is 0 from matching that 0.
Json normalize_sgp_team(const Json& team, std::int64_t first_blood_team) {
    const Json& objectives = team["objectives"];
    const auto kills = [&](std::string_view of) { return integer(objectives[of]["kills"]); };
    const auto first = [&](std::string_view of) { return json_flag_coerced(objectives[of]["first"]); };
    const std::int64_t id = json_i64_coerced(team["teamId"]);
    // Only an absent list becomes an empty one; what stands under "bans" is passed on unchanged.
    const Json* bans = team.find("bans");
    return Json::object({
        {"bans", bans ? *bans : Json::array()},
        {"baronKills", kills("baron")},
        {"dominionVictoryScore", 0},
        {"dragonKills", kills("dragon")},
        {"firstBaron", first("baron")},
        {"firstBlood", first_blood_team > 0 && id == first_blood_team},
        {"firstDargon", first("dragon")},  // the client's own spelling
        {"firstInhibitor", first("inhibitor")},
        {"firstTower", first("tower")},
        {"hordeKills", kills("horde")},
        {"inhibitorKills", kills("inhibitor")},
        {"riftHeraldKills", kills("riftHerald")},
        {"teamId", id},
        {"towerKills", kills("tower")},
        {"vilemawKills", 0},
        {"win", json_flag_coerced(team["win"]) ? "Win" : "Fail"},
    });
}

// The first player flagged with the kill decides. If his teamId is 200, normalize_sgp_team() sets
// firstBlood for team 200 alone; 0 sets it for no team.
std::int64_t first_blood_team(std::span<const Json> participants) {
    for (const Json& participant : participants)
        if (json_flag_coerced(participant["firstBloodKill"])) return json_i64_coerced(participant["teamId"]);
    return 0;
}

}

std::optional<Json> normalize_sgp_game_summary(const Json& document) {
    // Looks only at the outermost level and must come before the search for players: such a
    // document would otherwise be converted a second time.
    if (document.contains("participantIdentities") && document.contains("participants")) return document;
    // The game may be wrapped under "json"; without an object there, the document itself is taken
    // as the game.
    const Json& game = document["json"].is_object() ? document["json"] : document;
    const std::span<const Json> players = game["participants"].items();
    if (players.empty()) return {};

    const std::string platform = lenient_text(game["platformId"]);
    Json::Items identities, participants, teams;
    for (const Json& player : players) {
        identities.push_back(sgp_participant_identity(player, platform));
        participants.push_back(normalize_sgp_participant(player));
    }
    for (const Json& team : game["teams"].items()) teams.push_back(normalize_sgp_team(team, first_blood_team(players)));

    Json detail;
    // The two lists are left out because their converted forms take the same names below. Other
    // fields go over as they are.
    for (const auto& [key, value] : game.members())
        if (key != "participants" && key != "teams") detail.set(key, value);
    // Has to follow the copying, which would otherwise put the unusable id back. With a gameId of
    // 0 and 123 in the metadata, the result has 123; if the metadata has no positive id either,
    // the copied value stays.
    if (json_i64_coerced(game["gameId"]) < 1)
        if (const auto id = positive(json_i64_coerced(document["metadata"]["gameId"]))) detail.set("gameId", *id);
    detail.set("participantIdentities", std::move(identities));
    detail.set("participants", std::move(participants));
    detail.set("teams", std::move(teams));
    return detail;
}

}
