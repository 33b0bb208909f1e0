/*
 * Tests the payload from which a finished match is reviewed, and the helpers around it. Most tests
 * make a match detail and a timeline, let postgame_payload() join them with a match context, and
 * read single fields back out of the resulting JSON. The others call the settlement, the minimap
 * thinning and the win trend directly on JSON built by hand. The made timelines grow by fixed
 * amounts a minute, so an expected number can be worked out from the minute asked for.
 */
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "base/core/json_size.hpp"
#include "base/game/match_context.hpp"
#include "commands/postgame/payload/minimap_budget.hpp"
#include "commands/postgame/payload/payload_checks.hpp"
#include "commands/postgame/payload/postgame_payload.hpp"
#include "commands/postgame/payload/recording_supplements.hpp"
#include "commands/postgame/payload/settlement.hpp"
#include "support/client_matches.hpp"
#include "support/client_timeline.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

using test::champion_kill;
using test::client_match;
using test::client_timeline;

// Who is reviewed is the first of ten, "A1", on top; the sixth stands against him.
Result<Json> payload_of(const Json& detail, const Json& timeline = {}) {
    // The context is made from the same detail that goes into the payload, so both name the same
    // players. A null timeline, which is the default, also changes the source to "unavailable".
    return postgame_payload({.game_id = 7001,
                             .detail = detail,
                             .timeline = timeline,
                             .detail_source = "lcu",
                             .timeline_source = timeline.is_null() ? "unavailable" : "sgp"},
                            build_match_context_from_detail(detail, "p-1", "lcu"), {});
}

// As the match history service tells it: with everybody's role
Json match_with_roles() {
    constexpr const char* roles[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};
    Json detail = client_match(7001);
    // i % 5 gives the same role to participants 1 and 6, to 2 and 7 and so on, so each player has
    // exactly one opponent in his role.
    for (int i = 0; i < 10; ++i) detail.member("participants").item(i).set("teamPosition", roles[i % 5]);
    return detail;
}

Json payload_with(const Json& timeline) { return payload_of(match_with_roles(), timeline).value(); }

TEST(PostgamePayload, WhatNoPlayerTookHasNoTeam) {
    // The event does carry teamId 200, but that must not be told as the team that took the tower.
    // The killer decides the team, and 0 is no participant, so the field stays null.
    const Json payload = payload_with(client_timeline(
        30,
        {{600'000,
          parsed(R"({"type": "BUILDING_KILL", "killerId": 0, "teamId": 200, "buildingType": "TOWER_BUILDING"})")}}));
    EXPECT_EQ(payload["core"]["timeline"][0]["team"], Json());
}

TEST(PostgamePayload, TellsTheMatchInItsPlayersWords) {
    // Event times go in as milliseconds and come out as seconds: 95'400 becomes 95.4, and 01:35
    // once the fraction is cut off for the clock. One assist is by participant 2 and one by 0, so
    // the list of assists and the list of slots end up with different lengths.
    const Json payload = payload_with(client_timeline(
        30, {{95'400, champion_kill(
                          1, 6, parsed(R"({"assistingParticipantIds": [2, 0], "position": {"x": 1200, "y": 9000}})"))},
             {400'000, champion_kill(3, 8)},
             {600'000, parsed(R"({"type": "ELITE_MONSTER_KILL", "killerId": 7, "monsterType": "DRAGON"})")},
             {1'800'000, parsed(R"({"type": "GAME_END", "winningTeam": 100})")}}));
    const Json& core = payload["core"];
    EXPECT_EQ(payload["accountKey"], "riot:p-1");
    EXPECT_EQ(core["match"]["result"], "WIN");
    EXPECT_EQ(core["match"]["duration_s"], 1800);
    EXPECT_EQ(core["match"], payload["match_info"]);
    EXPECT_EQ(core["quality"]["warnings"], Json::array());

    const Json& kill = core["timeline"][0];
    EXPECT_EQ(kill["t"], 95.4) << "the event's own time, not that of its minute's end";
    EXPECT_EQ(kill["time"], "01:35");
    EXPECT_EQ(kill["actor_slot"], core["match"]["focus_player_slot"]);
    EXPECT_EQ(kill["team"], "ALLY");
    EXPECT_EQ(kill["assists"].size(), 2u);
    EXPECT_EQ(kill["assist_slots"].size(), 1u) << "nobody has the number 0";
    EXPECT_EQ(kill["raw"]["position"], parsed(R"({"x": 1200.0, "y": 9000.0})"));
    EXPECT_EQ(core["timeline"].size(), 4u);

    EXPECT_EQ(core["episodes"].size(), 2u) << "his own fight and the dragon, not the fight of others";
    // The episode goes on for 12 seconds after the kill: 95.4 + 12 = 107.4.
    EXPECT_EQ(core["episodes"][0]["end_s"], 107.4);
    // The lead grows by 100 a minute, as the 1000 at 600 seconds below shows. So 100 is the state
    // at 60 seconds, the last full minute before the kill at 95.4, and nothing from after the kill
    // gets into it.
    EXPECT_EQ(core["episodes"][0]["pre_state"]["team"]["gold_diff"], 100);
    // One point for each frame, those of minute 0 and minute 30 included.
    EXPECT_EQ(payload["postgame_gold_trend"].size(), 31u);
    EXPECT_EQ(payload["postgame_gold_trend"][10], parsed(R"({"diff": 1000.0, "t": 600.0})"));

    const Json& authority = payload["postgame_authority"];
    EXPECT_EQ(authority["players"].size(), 10u);
    EXPECT_EQ(authority["players"][0]["scoreboard"],
              parsed(R"({"assists": 10, "deaths": 2, "kills": 5, "win": true})"));
    // The differences are texts, not numbers. The lane lead grows by one a minute here, so each
    // value equals its minute.
    EXPECT_EQ(authority["segmented_metrics_v1"]["data_panel"],
              parsed(R"({"cs_diff_10": "10", "cs_diff_14": "14", "cs_diff_20": "20"})"));
    EXPECT_TRUE(authority["coordinate_evidence"]["official_timeline"]["available"].as_bool().value());
    EXPECT_EQ(authority["sgp_available"], true);
    EXPECT_EQ(validate_payload(payload)["ok"], true);
}

// As the client writes it: each frame comes a little later after its full minute than the one before.
TEST(PostgamePayload, ComparesTheLaneAtFullMinutesThoughFramesComeLate) {
    Json timeline = client_timeline(21);
    std::int64_t late_ms = 0;
    // late_ms adds up over the frames: the first is 17 ms late, that of minute 10 is 11 * 17 = 187
    // ms late and that of minute 20 is 357 ms late. Taking the last frame that isn't after the
    // full minute would find minute 9 and answer "9" instead of "10".
    for (Json& frame : timeline.member("frames").items())
        frame.set("timestamp", *frame["timestamp"].as_i64() + (late_ms += 17));
    EXPECT_EQ(payload_with(timeline)["postgame_authority"]["segmented_metrics_v1"]["data_panel"],
              parsed(R"({"cs_diff_10": "10", "cs_diff_14": "14", "cs_diff_20": "20"})"));
}

TEST(PostgamePayload, KnowsWhenThePlayerWentShoppingBeforeTheMinionsCame) {
    // Small times must not be mistaken for seconds. 9000 read as seconds would be 9000 / 3600 =
    // 2.5 hours, but it is 9 seconds after the start. Skill and item events are kept in separate
    // lists, and each list has to convert its times.
    const Json payload =
        payload_with(client_timeline(20, {{4500, parsed(R"({"type": "SKILL_LEVEL_UP", "participantId": 1})")},
                                          {9000, parsed(R"({"type": "ITEM_PURCHASED", "participantId": 1})")},
                                          {12'000, parsed(R"({"type": "ITEM_PURCHASED", "participantId": 1})")}}));
    const Json& events = payload["postgame_authority"]["authority_snapshot"]["event_index"];
    EXPECT_EQ(events["skill_level_events"][0]["t_s"], 4.5);
    EXPECT_EQ(events["focus_item_events"][0]["t_s"], 9.0) << "not after two and a half hours";
    EXPECT_EQ(events["focus_item_events"][1]["t_s"], 12.0);
}

TEST(PostgamePayload, SaysWhatIsMissing) {
    // Without a timeline the payload is still made: the warning names what is missing, the event
    // list is empty rather than null, and the coach timeline keeps its schema version beside
    // available = false.
    const Json payload = payload_of(match_with_roles()).value();
    EXPECT_EQ(payload["core"]["quality"]["warnings"], Json::array({"timeline_unavailable"}));
    EXPECT_EQ(payload["core"]["timeline"], Json::array());
    EXPECT_EQ(payload["postgame_authority"]["coach_timeline_v1"],
              parsed(R"({"available": false, "schema_version": "coach_timeline_v1"})"));
    EXPECT_EQ(payload["postgame_authority"]["available"], true) << "the detail is there";
}

TEST(PostgamePayload, IsOnlyMadeWhenItIsSureWhoIsReviewed) {
    Json nine = client_match(7001);
    nine.member("participants").item(9) = Json();
    // In the first case no participant bears the name the context is made for. In the second the
    // context is made from match 7002, while 7001 is asked for.
    const std::tuple<Json, std::string_view, std::string_view> cases[] = {
        {client_match(7001), "somebody else", "focus_identity_unresolved"},
        {client_match(7002), "p-1", "match_context_game_id_mismatch"},
    };
    for (const auto& [detail, player, reason] : cases) {
        const auto payload = postgame_payload({.game_id = 7001, .detail = detail, .timeline = {}},
                                              build_match_context_from_detail(detail, player, "lcu"), {});
        // Has to be an ASSERT, since the next line reads the error, which is there only when no
        // payload was made.
        ASSERT_FALSE(payload) << reason;
        EXPECT_EQ(payload.error().text(), reason);
    }
}

TEST(PostgamePayload, OfALongMatchKeepsEventsOfItsWholeLength) {
    Json timeline = client_timeline(40);
    // 200 kills, 12 seconds apart and five to a frame, so the last is at 2'388'000 ms in frame 39.
    // Killers are 2 to 5 and victims 7 to 10, which keeps both the reviewed player and his
    // opponent out of them.
    for (int i = 0; i < 200; ++i)
        timeline.member("frames").item(i / 5).member("events").push(
            champion_kill(2 + i % 4, 7 + i % 4, Json::object({{"timestamp", 12'000 * i}})));
    // The one kill of the reviewed player comes last of 201 events. Cutting the list off after the
    // first 60 would lose it.
    timeline.member("frames").item(39).member("events").push(
        champion_kill(1, 6, Json::object({{"timestamp", 2'399'000}})));
    const Json payload = payload_with(timeline);
    const auto events = payload["core"]["timeline"].items();
    ASSERT_EQ(events.size(), 60u);
    EXPECT_EQ(events.back()["t"], 2399.0) << "his own kill";
    EXPECT_EQ(events.front()["t"], 0.0);
    // Less than 120 seconds means that fewer than ten of the 12-second steps lie between two kept
    // events. Even thinning from 201 to 60 would leave about 40 seconds.
    for (std::size_t i = 1; i < events.size(); ++i)
        EXPECT_LT(*events[i]["t"].as_f64() - *events[i - 1]["t"].as_f64(), 120) << "no long part is left out";
}

TEST(CoachTimeline, TellsWhoDealtTheDamageOfAKill) {
    const Json payload = payload_with(
        client_timeline(30, {{1000, parsed(R"({"type": "ITEM_PURCHASED", "participantId": 1, "itemId": 1055})")},
                             {700'000, champion_kill(6, 1, parsed(R"({"victimDamageReceived": [
            {"participantId": 6, "magicDamage": 300, "spellName": "AhriQ", "spellSlot": 0},
            {"participantId": 6, "trueDamage": 80, "spellName": "SummonerDot", "spellSlot": 4},
            {"participantId": 7, "physicalDamage": 380},
            {"participantId": 0, "physicalDamage": 152.4, "spellName": "TurretBasicAttack2"}]})"))},
                             {1'800'000, parsed(R"({"type": "GAME_END"})")}}));
    const Json& told = payload["postgame_authority"]["coach_timeline_v1"];
    EXPECT_EQ(told["completeness"], parsed(R"({"events_complete": true, "frames_complete": true,
                                               "source_event_count": 3, "source_frame_count": 31})"));
    // 700'000 ms is 11.67 minutes, so the event belongs to frame 12, the one that closes its
    // minute.
    const Json& kill = told["timeline"]["frames"][12]["events"][0];
    // Damage is added up over all kinds for each participant: 300 magic + 80 true = 380 for 6, as
    // much as 7 dealt. Participant 0 isn't listed as a player; the turret's 152.4 is told apart,
    // as 152.
    EXPECT_EQ(kill["victimDamageBy"],
              parsed(R"([{"damage": 380, "participantId": 6}, {"damage": 380, "participantId": 7}])"));
    EXPECT_EQ(kill["victimReceivedIgnite"], true);
    EXPECT_EQ(kill["victimTurretDamageAmount"], 152);
    // The name SummonerDot is kept, as it is what shows the ignite, while that of an ordinary
    // spell is dropped from the entry.
    EXPECT_EQ(kill["victimDamageReceived"][1]["spellName"], "SummonerDot");
    EXPECT_FALSE(kill["victimDamageReceived"][0].contains("spellName"));
}

TEST(Settlement, StandsInForTheOfficialDetail) {
    // gameDuration is 0 on purpose, so the length has to be taken from gameLength. The queue comes
    // as a name and has to become the number 440.
    Json stats = parsed(R"({"gameId": 7001, "gameDuration": 0, "gameLength": 1834, "queueType": "RANKED_FLEX_SR"})");
    for (const int team : {100, 200}) {
        Json players = Json::array();
        // The first team gets p-1 to p-5, the second p-6 to p-10. The winners' stats have only WIN
        // and the losers' only LOSE, so a loss must be read from a missing WIN or from LOSE.
        for (int n = 1; n <= 5; ++n)
            players.push(Json::object({{"championId", team + n},
                                       {"puuid", fmt::format("p-{}", team == 100 ? n : 5 + n)},
                                       {"selectedPosition", "TOP"},
                                       {"items", parsed(R"([3031, 0, -1, "x", 6672])")},
                                       {"stats", Json::object({{"CHAMPIONS_KILLED", 7},
                                                               {team == 100 ? "WIN" : "LOSE", 1},
                                                               {"MINIONS_KILLED", 150}})}}));
        stats.member("teams").push(
            Json::object({{"teamId", team}, {"isWinningTeam", team == 100}, {"players", std::move(players)}}));
    }
    const auto settlement = postgame_settlement(stats, 7001, "p-1");
    ASSERT_TRUE(settlement);
    const Json& detail = (*settlement)["data"];
    EXPECT_EQ(detail["queueId"], 440);
    EXPECT_EQ(detail["gameDuration"], 1834);
    // An item keeps the number of its place: -1 and "x" are left out without moving 6672 from
    // item4 to item2, while 0 stays as an empty place. The 150 minions fill both minion fields.
    EXPECT_EQ(detail["participants"][0]["stats"],
              parsed(R"({"item0": 3031, "item1": 0, "item4": 6672, "kills": 7, "minionsKilled": 150,
                         "totalMinionsKilled": 150, "win": true})"));
    EXPECT_EQ(detail["participants"][5]["stats"]["win"], false);
    // Detail and context of the settlement have to fit each other, as the payload is refused when
    // they name different matches or nobody can be found.
    EXPECT_TRUE(
        postgame_payload({.game_id = 7001, .detail = detail, .timeline = {}}, (*settlement)["matchContext"], {}));

    EXPECT_FALSE(postgame_settlement(stats, 7002, "p-1")) << "another match";
    // "p-11" begins with "p-1", so names have to be compared whole.
    EXPECT_FALSE(postgame_settlement(stats, 7001, "p-11")) << "he wasn't in it";
    // With both teams numbered 100 there are no two sides, and nothing is made. This changes stats
    // for good, so it has to stay the last check.
    stats.member("teams").item(1).set("teamId", 100);
    EXPECT_FALSE(postgame_settlement(stats, 7001, "p-1"));
}

TEST(MinimapBudget, ThinsEvenlyAndSaysSo) {
    Json timeline = Json::array();
    // One sample a second from 100 to 1099 seconds, each padded with text so that the size in
    // bytes means something.
    for (int i = 0; i < 1000; ++i)
        timeline.push(Json::object({{"game_time_ms", 100'000 + 1000 * i}, {"x", std::string(70, 'x')}}));
    const std::size_t whole = json_text_size(timeline);
    Json payload = parsed(R"({"postgame_authority": {"coordinate_evidence": {"user_perspective_minimap": {}}}})");
    // A reference into the payload, so the timeline set through it is the one that
    // thin_minimap_timeline() finds and shortens.
    Json& minimap =
        payload.member("postgame_authority").member("coordinate_evidence").member("user_perspective_minimap");
    minimap.set("timeline", timeline);

    // The window is given in seconds, the samples are in milliseconds. It is widened by 6 seconds
    // on each side: 104 to 156 makes 53 samples, of which 24 are kept.
    const Json window = minimap_of_window(minimap, 110, 150);
    EXPECT_EQ(window["timeline"].size(), 24u);
    EXPECT_EQ(window["timeline"][0]["game_time_ms"], 104'000);
    EXPECT_EQ(window["timeline_window"]["window_samples"], 53);

    // A timeline of exactly the allowed size fits, so nothing is changed and the answer is false.
    EXPECT_FALSE(thin_minimap_timeline(payload, whole));
    ASSERT_TRUE(thin_minimap_timeline(payload, 50'000));
    // The second thinning works on what the first one left, but original_samples and
    // original_bytes must still tell of the first 1000 samples.
    ASSERT_TRUE(thin_minimap_timeline(payload, 20'000));
    const Json& thinned =
        std::as_const(payload).at_pointer("/postgame_authority/coordinate_evidence/user_perspective_minimap");
    EXPECT_LE(json_text_size(thinned["timeline"]), 20'000u);
    // The lower bound keeps the thinning from throwing away more than it must: at least nine
    // tenths of the budget are used.
    EXPECT_GT(json_text_size(thinned["timeline"]), 18'000u);
    EXPECT_EQ(thinned["timeline_thinning"]["original_samples"], 1000);
    EXPECT_EQ(thinned["timeline_thinning"]["original_bytes"], whole);
    EXPECT_EQ(thinned["timeline"].items().back()["game_time_ms"], 1'099'000) << "the end stays";
}

TEST(WinTrend, HasAPointEachFifteenSeconds) {
    std::vector<Json> samples;
    // Out of order on purpose. 0 and 10 share the first quarter of a minute, 15 and 29 the second,
    // 30 and 44.9 the third, which leaves three points in order of time.
    for (const double time : {44.9, 0.0, 10.0, 15.0, 29.0, 30.0})
        samples.push_back(Json::object({{"gameTime", time}, {"matchStateValue", parsed(R"(
            {"schemaVersion": "match_state_value_sample_v1", "usable": true, "p": 0.5})")}}));
    // A chance of 1.2 lies above 1, so the sample is dropped although it calls itself usable, and
    // no point appears at 60.
    samples.push_back(parsed(R"({"gameTime": 60, "matchStateValue": {"schemaVersion": "match_state_value_sample_v1",
                                 "usable": true, "p": 1.2}})"));
    EXPECT_EQ(win_trend(samples), parsed(R"([{"p": 0.5, "t": 0.0}, {"p": 0.5, "t": 15.0}, {"p": 0.5, "t": 30.0}])"));
}

}
}
