/*
 * Takes a running program through a breakdown and back: the game's requests fail, its window goes,
 * the League client's process ends, and then a second client reports the match again. What the
 * program knew before has to reappear, namely the reminder that is still due and the enemy's
 * flash. The number of finished recordings marks the two halves, one after the breakdown and two
 * after the end.
 */
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "platform/system/process_snapshot.hpp"
#include "services/lcu/client_http.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/net/socket_listener.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/stored_reminders.hpp"

// Game and League client both go down in the middle of a match, and the player comes back into it.
namespace tarnivel::test {
namespace {

constexpr std::string_view match_data = "GET /liveclientdata/allgamedata";

struct LostMatch : CoachedMatch {
    LostMatch() { setenv("DISPLAY", display.name().c_str(), 1); }

    void crash_client() { ASSERT_TRUE(ProcessHandle::open(client.pid())->end()); }
    // The game's server stays up and answers with status 502, so the program meets failed answers
    // and not a closed port.
    void crash_game() { game.answer(match_data, Json(), 502); }
    // The game's own list of events begins anew.
    static Json match_again(double game_time) {
        Json match = story_at(game_time);
        match.member("events").set("Events", Json::array());
        return match;
    }
    // Can be polled from the start: a missing data/raw sets the error code and gives 0 instead of
    // throwing, and a folder without a readable manifest doesn't count.
    std::size_t finished_recordings() const {
        std::size_t finished = 0;
        std::error_code none;
        for (const auto& entry : fs::directory_iterator(profile.data_folder() / "data/raw", none))
            finished += read_json(entry.path() / "manifest.json").value_or(Json())["lifecycleStatus"] == "finished";
        return finished;
    }
    static Json next_card(SocketListener& listener) {
        return listener.next("LIVE_GUIDANCE_UPDATE", [](const Json& card) {
            return card["coachNoticeDecision"]["ruleId"].as_text() == "r1";
        })["coachNoticeDecision"];
    }
};

TEST_F(LostMatch, GoesOnWithAllThatTheCoachKnew) {
    // Due from 600 seconds on. The match breaks off at 500 and returns at 590, so the reminder can
    // come only at 601, after the break.
    StartedProgram program = start(reminder_settings(
        stored_rule("r1", R"({"conditions": [{"kind": "at_time", "value": 600, "team": "my", "position": "self",
                                              "compare": "gte"}]})")));
    program.wait_for_main_window();
    std::optional<ScriptedGameWindow> window(std::in_place, Bounds{0, 40, 1280, 720}, display.name());
    begin_match();
    play(story_at(500));
    const Json report = parsed(R"({"payload": {"op": "report_flash", "text": "Enemy mid, no flash.",
                                               "source": "voice"}})");
    // Reported once, before the breakdown, and never repeated. The timer at the end shows only if
    // the program has kept it.
    ASSERT_EQ(program.invoke("overlay-main", "coach_voice_control", report)["recorded"], Json(true));

    crash_game();
    window.reset();
    crash_client();
    ScriptedLeagueClient client_again;
    ASSERT_TRUE(client_again.wait_for("connected"));
    // The first recording has to be closed before the match returns; only then is this a second
    // half and not a short gap.
    ASSERT_TRUE(eventually([&] { return finished_recordings() == 1; })) << "nobody tells of the match";

    SocketListener listener;
    client_again.update(lcu::resource::gameflow_phase, "Reconnect");
    client_again.update(lcu::resource::gameflow_session, [] {
        Json session = story_session();
        session.member("gameData").set("gameId", 7001);
        return session;
    }());
    window.emplace(Bounds{0, 40, 1280, 720}, display.name());
    client_again.update(lcu::resource::gameflow_phase, "InProgress");
    play(match_again(590));
    play(match_again(601));
    EXPECT_EQ(next_card(listener)["gameId"], "7001");
    // The report spoke of the enemy mid; the overlay has to name the champion.
    program.wait_until("overlay-main", R"(/^×Syndra Flash ~/.test(
        document.querySelector("[data-surface=flash-timers]")?.textContent ?? ""))");

    client_again.update(lcu::resource::gameflow_phase, "EndOfGame");
    EXPECT_TRUE(eventually([&] { return finished_recordings() == 2; })) << "the rest of it is recorded too";
}

}
}
