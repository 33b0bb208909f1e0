/*
 * Gives the same match in four forms: a live record, the official match, its timeline and a
 * finished package. The live record is read from the story at 600 seconds, and the official match
 * takes its champions and names from there, so those two can't drift apart. The timeline and the
 * package are written by hand and have to be kept in step with them.
 */
#pragma once
#include "base/core/json_fields.hpp"
#include "services/telemetry/growth/match_binding.hpp"
#include "support/net/match_story.hpp"
#include "support/parsed.hpp"

// The made-up match as the game and the official record tell of it. 1 to 5 are the blue team, each team from top to
// support; the player is the third, "p-1".
namespace tarnivel::telemetry::measured {

// "p-1" is also the puuid that official_match() gives to participant 3; a change here must be made
// there too.
inline const settings::AccountScope player{"tarnivel:1", "riot:p-1", "t"};

inline LiveRecord live_record() {
    const Json snapshot = test::story_at(600);
    // The player's own place isn't written down but found by matching the active player's names
    // against the roster. A story without that player would fail at value().
    return {.binding = {.assigned_role = MatchRole::mid, .scope = player, .roles_by_puuid = {}},
            .roster = live_binding_roster(snapshot).value(),
            .own_place =
                live_player_by_name(live_binding_roster(snapshot).value(), player_name_keys(snapshot["activePlayer"]))
                    .value(),
            .game_id = 7001,
            .queue_id = 420};
}

// In the form of the match history service, which has positions among the figures
inline Json official_match() {
    // Indexed by place % 5, so participants 3 and 8 (places 2 and 7) both get "MIDDLE" and face
    // each other.
    constexpr std::string_view positions[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};
    const Json snapshot = test::story_at(600);
    const LiveRecord record = live_record();
    Json match = parsed(R"({"gameId": 7001, "queueId": 420, "mapId": 11, "gameVersion": "16.24.1.1",
                            "gameDuration": 1500})");
    for (int id = 1; id <= 10; ++id) {
        const auto place = static_cast<std::size_t>(id - 1);
        match.member("participants")
            .push(Json::object({{"participantId", id},
                                {"teamId", id <= 5 ? 100 : 200},
                                {"championId", record.roster[place].champion},
                                {"stats", Json::object({{"teamPosition", positions[place % 5]},
                                                        {"totalMinionsKilled", 180},
                                                        {"neutralMinionsKilled", 16}})}}));
        // The other nine get made-up ids such as "x-4", which differ from those of the story.
        Json identity = Json::object({{"puuid", id == 3 ? "p-1" : fmt::format("x-{}", id)}});
        const std::string name(text_of(snapshot["allPlayers"][place]["riotId"]));
        // "Tester#EUW" is split into "Tester" and "EUW"; a name without '#' would land whole in
        // both fields.
        identity.set("gameName", name.substr(0, name.find('#')));
        identity.set("tagLine", name.substr(name.find('#') + 1));
        match.member("participantIdentities")
            .push(Json::object({{"participantId", id}, {"player", std::move(identity)}}));
    }
    return match;
}

// Times are milliseconds. At 600 s participant 3 has 70 + 4 = 74 minions against 61, and 4600 -
// 4300 = 300 more xp than participant 8. Some numbers are written as 70.0 and others as 4, so a
// reader has to take both. The end at 1500000 fits the gameDuration of 1500 in official_match().
inline Json official_timeline() {
    return parsed(R"({"frames": [
        {"timestamp": 600000.0, "participantFrames": {
            "3": {"minionsKilled": 70.0, "jungleMinionsKilled": 4, "xp": 4600},
            "8": {"minionsKilled": 61, "jungleMinionsKilled": 0, "xp": 4300}},
         "events": [
            {"type": "ITEM_PURCHASED", "timestamp": 5000, "participantId": 3, "itemId": 1055},
            {"type": "CHAMPION_KILL", "timestamp": 300000, "killerId": 3, "victimId": 8, "position": {"x": 7000, "y": 7100}},
            {"type": "CHAMPION_KILL", "timestamp": 500000, "killerId": 8, "victimId": 3, "assistingParticipantIds": [7],
             "position": {"x": 6000, "y": 6100}}]},
        {"timestamp": 840000, "participantFrames": {"3": {"minionsKilled": 100, "jungleMinionsKilled": 8}}, "events": [
            {"type": "CHAMPION_KILL", "timestamp": 700000, "killerId": 2, "victimId": 9, "assistingParticipantIds": [3],
             "position": {"x": 12900, "y": 2000}},
            {"type": "GAME_END", "timestamp": 1500000}]}]})");
}

// The two literals join into one line without a space between them. The values 7001, 420, 11 and
// 16, 24 are those of official_match().
inline constexpr const char* official_package =
    R"({"a":[10,0,0,0,0],"b":2,"g":7001,"i":3,"m":11,"o":[[4,3,74,1,135,600000],[8,3,8.0,1,0,0],[1,3,1.0,1,0,0],)"
    R"([5,3,300.0,1,0,0],[32,3,1.0,1,0,0],[18,3,1.0,1,0,0]],"p":[16,24],"q":420,"r":3,"v":1,"x":[[6,3],[10,3]]})";

}
