/*
 * Plays a coached match from second 299 on, ends it, and checks what the review after the game
 * knows of it. The fixture scripts the client's own record of match 7001, while the live story
 * adds a kill at the same moment, so both sources agree. The payload that the program gives after
 * the game is then handed back to it for analysis, and the request that reaches the backend must
 * still carry what the coach said.
 */
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/json_fields.hpp"
#include "services/lcu/client_http.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/client_matches.hpp"
#include "support/client_timeline.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/stored_reminders.hpp"

namespace tarnivel::test {
namespace {

// The made-up match with the names and champions that its players had in the game
Json official_story() {
    // Players, picks and participants are matched by their place in three lists, so these must
    // keep the same order of ten.
    const Json players = story_at(0)["allPlayers"], picks = story_session()["gameData"]["playerChampionSelections"];
    Json detail = client_match(7001);
    for (int place = 0; place < 10; ++place) {
        detail.member("participants").item(place).set("championId", picks[place]["championId"]);
        detail.member("participantIdentities")
            .item(place)
            .set("player", Json::object({{"puuid", story_puuid(place)},
                                         {"gameName", players[place]["riotIdGameName"]},
                                         {"tagLine", "EUW"}}));
    }
    return detail;
}

// Around a kill more is recorded than at other times.
Json story_with_kill(double game_time) {
    // The kill is part of the story from 300 seconds on: at 299 the events are unchanged, at 300
    // and later they hold it.
    Json match = story_at(game_time);
    if (game_time >= 300)
        match.member("events").member("Events").push(parsed(R"({"EventID": 90, "EventName": "ChampionKill",
            "EventTime": 300.0, "KillerName": "Tester", "VictimName": "Syndra"})"));
    return match;
}

// The official timeline has its kill at 300'000 ms, the same moment as EventTime 300.0 in
// story_with_kill.
struct DeepReview : CoachedMatch {
    DeepReview() {
        client.answer(lcu::resource::game_detail(7001), official_story());
        client.answer("/lol-match-history/v1/game-timelines/7001",
                      client_timeline(30, {{300'000, champion_kill(3, 8)}}));
    }
    // Counts the spoken lines that have ended by what the log says of them. A log that can't be
    // read yet counts as 0, so this can be polled from the start. Moving on by one character after
    // a find keeps the search from finding the same place again.
    int lines_heard() const {
        const std::string log = read_file(profile.data_folder() / "logs/tarnivel.log").value_or("");
        int count = 0;
        for (std::size_t at = 0; (at = log.find(R"("phase":"ended")", at)) != log.npos; ++at) ++count;
        return count;
    }
};

TEST_F(DeepReview, KnowsWhatTheCoachSaidAndWhoWasWhere) {
    // The first condition of a stored rule holds the second of the game at which it speaks, so
    // replacing its value is enough to set the time.
    const auto rule_at = [](const char* id, int second, const char* text) {
        Json rule = stored_rule(id, Json::object({{"text", text}}).to_text());
        rule.member("conditions").item(0).set("value", second);
        return rule;
    };
    Json settings = reminder_settings(rule_at("r1", 303, "Help Jinx now."),
                                      R"({"activeVisualConfig": {"coachVoiceEnabled": true}})");
    settings.member("coachReminderLibraryV4")
        .member("decks")
        .item(0)
        .member("rules")
        .push(rule_at("r2", 308, "Ward the river."));
    ScriptedBackend backend;
    StartedProgram program = start(settings);
    program.wait_for("main_ready");
    begin_match();
    // Starting at 299 puts the kill at 300 and the rules at 303 and 308 a few seconds ahead. The
    // phase changes after both lines have ended, or the second could be cut off by the end of the
    // game.
    play_on(299, story_with_kill);
    ASSERT_TRUE(eventually([&] { return lines_heard() == 2; }));
    client.update(lcu::resource::gameflow_phase, "EndOfGame");

    Json answer, timeline;
    // The payload may come before the coach's timeline is in it, so it is asked for anew until it
    // is. The last answer stays in the variables outside and is used by the checks and the
    // analysis below.
    const auto has_told = [&] {
        answer = program.invoke("main", "postgame_get_payload_by_game_id",
                                parsed(R"({"payload": {"gameId": 7001, "tier": "deep"}})"));
        timeline = std::as_const(answer)["payload"]["postgame_authority"]["coach_timeline_v1"];
        return timeline.contains("coachSaid");
    };
    ASSERT_TRUE(eventually(has_told)) << timeline.to_text();
    const Json& said = timeline["coachSaid"];
    // Two lines were heard, yet one is expected here: that of second 308, without "Help Jinx now."
    // of second 303.
    ASSERT_EQ(said.size(), 1u) << said.to_text();
    EXPECT_EQ(said[0]["text"], "Ward the river.");
    EXPECT_NEAR(said[0]["gameTimeMs"].as_f64().value_or(0), 308'000, 1500);
    EXPECT_GE(timeline["ownState"].size(), 3u);
    EXPECT_EQ(std::as_const(answer)["minimapEvents"]["officialEvents"].size(), 1u);

    constexpr std::string_view ask_review = "POST /api/review/analyze";
    backend.answer(ask_review, parsed(R"({"locale": "en-US", "rawText": "You helped in time."})"));
    Json order = parsed(R"({"gameId": 7001, "tier": "deep"})");
    order.set("postgamePayload", std::as_const(answer)["payload"]);
    program.invoke("main", "postgame_analyze", Json::object({{"payload", std::move(order)}}));
    std::string sent;
    for (const ServerRequest& request : backend.seen())
        if (request.path().starts_with("/api/review/analyze")) sent = request.body;
    // The body is unpacked up to 64 << 20 bytes, which is 64 MiB. If that fails it is parsed as it
    // was sent, so both a packed and a plain request will do.
    const Json payload = parsed(gunzip(sent, 64 << 20).value_or(sent))["postgamePayload"];
    const Json& told = payload["postgame_authority"]["coach_timeline_v1"];
    EXPECT_EQ(told["coachSaid"], said);
    EXPECT_EQ(told["positionCandidatesV1"]["rows"][60][1][1][1],
              parsed(R"({"grade": "exact", "observation_ms": 60000, "x": 2000.0, "y": 101.0})"));
}

}
}
