/*
 * Ends scripted matches and checks the review that follows: on the card after the game, on the
 * main window's page, in the log of spoken lines and in the database. Tests hold or change the
 * service's answer to put an event between question and answer, such as a full disk, a new sign-in
 * or another player. Some then start the program again on the same profile, which shows what was
 * stored rather than only displayed. Page checks are JavaScript expressions that are evaluated
 * until they give true.
 */
#include <iostream>
#include <regex>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "services/lcu/client_http.hpp"
#include "services/match_store/match_data_hub.hpp"
#include "services/settings/account_identity.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/client_matches.hpp"
#include "support/client_timeline.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/recording/made_video.hpp"
#include "support/recording/written_recording.hpp"
#include "support/small_disk.hpp"

// What a player learns from a match once it's over.
namespace tarnivel::test {
namespace {

constexpr std::string_view ask_review = "POST /api/review/analyze";
constexpr const char* card = "overlay-postgame";

struct Reviews : CoachedMatch {
    Reviews() {
        client.answer(lcu::resource::game_detail(7001), client_match(7001));
        // Timeline times are in milliseconds: the kill at 95'400 is the entry that the sent review
        // must have at 95.4 seconds.
        client.answer("/lol-match-history/v1/game-timelines/7001",
                      client_timeline(30, {{95'400, champion_kill(1, 6)}, {600'000, champion_kill(6, 1)}}));
    }
    void play_match() {
        begin_match();
        play(story_at(300));
    }
    void end_match() { client.update(lcu::resource::gameflow_phase, "EndOfGame"); }
    // Turning the text into JSON gives a quoted and escaped JavaScript string, so quotes in it
    // can't end the expression early.
    static std::string says(std::string_view text) {
        return fmt::format("document.body?.innerText.includes({})", Json(text).to_text());
    }
    // While the element is missing the expression gives null, so a wait tries again; after the
    // click it gives true, which ends the wait, so that the button is clicked once.
    static std::string click(std::string_view selector) {
        return fmt::format("(found => found && (found.click(), true))(document.querySelector({}))",
                           Json(selector).to_text());
    }
    // The card's window comes only when there is something to show.
    static void wait_for_card(StartedProgram& program, const std::string& script) {
        EXPECT_TRUE(eventually([&] { return program.evaluate_if_there(card, script) == Json(true); })) << script;
    }
    // The pattern can't cross a closing brace, so the phase and the receipt have to stand in the
    // same object, phase first. The line becomes part of the regular expression unescaped: pass
    // only plain text such as "postgame:7001:".
    bool is_spoken(const std::string& line) const {
        const std::string log = read_file(profile.data_folder() / "logs/tarnivel.log").value_or("");
        return std::regex_search(log, std::regex(R"re("phase":"started"[^}]*"receiptId":")re" + line));
    }
    // Gives the first review request, unpacked up to 64 MiB (64 << 20 bytes). A body that can't be
    // unpacked is parsed as it came, and without any request the result is an empty Json.
    static Json sent_review(const ScriptedBackend& backend) {
        for (const ServerRequest& request : backend.seen())
            if (request.method == "POST" && request.path().starts_with("/api/review/analyze"))
                return parsed(gunzip(request.body, 64 << 20).value_or(request.body));
        return {};
    }
    // A database that can't be opened or read gives -1, which keeps it apart from one that holds
    // no reviews.
    static std::int64_t stored_reviews() {
        auto database = match_store::open_match_data_hub_read_only();
        const auto found = database ? database->value("SELECT count(*) FROM review_cache") : Result<SqlValue>();
        const auto* number = found ? std::get_if<std::int64_t>(&*found) : nullptr;
        return number ? *number : -1;
    }

    // The profile belongs to the base class, so it still exists here and the log can be read
    // before its folder goes.
    ~Reviews() override {
        if (HasFailure()) std::cerr << read_file(profile.data_folder() / "logs/tarnivel.log").value_or("") << "\n";
    }
    Variable appdata{"APPDATA", profile.data_folder().parent_path().string()};
};

const Json review = parsed(R"({"data": {"debrief": {"headline": "打得很稳", "focus_point": "过河前先看小地图"}}})");

TEST_F(Reviews, ComeUpByThemselvesAndStayAfterARestart) {
    ScriptedBackend backend;
    backend.answer(ask_review, review);
    {
        StartedProgram program = start(parsed(R"({"activeVisualConfig": {"coachVoiceEnabled": true}})"));
        play_match();
        end_match();
        wait_for_card(program, says("打得很稳"));
        EXPECT_TRUE(eventually([&] { return is_spoken("postgame:7001:"); }));
        wait_for_card(program, says("过河前先看小地图"));
        program.wait_until("main", says("过河前先看小地图"));

        // The card is at least 160 pixels tall: with 120 pixels of text the window should still
        // have 160. Less than 2 pixels of difference are allowed for rounding.
        const char* as_tall_as_text =
            "Math.abs(innerHeight - Math.max(160, document.querySelector('.card').offsetHeight)) < 2";
        wait_for_card(program, as_tall_as_text);
        client.update(lcu::resource::gameflow_phase, "None");  // and its window is placed anew
        EXPECT_TRUE(Scope().sleep(2s));
        // Evaluated once instead of waited for, since the height must have lasted through the
        // pause and not merely come right at some time.
        EXPECT_EQ(program.evaluate_if_there(card, as_tall_as_text), Json(true));
        end_match();

        const Json sent = sent_review(backend);
        EXPECT_EQ(sent["tier"], "debrief");
        EXPECT_EQ(sent["postgamePayload"]["core"]["match"]["result"], "WIN");
        EXPECT_EQ(sent["postgamePayload"]["core"]["timeline"][0]["t"], 95.4);
    }
    // The first program has ended with its block, so what the card shows now comes from the
    // profile.
    StartedProgram again = start(Json::object());
    wait_for_card(again, says("打得很稳"));
    // The count covers both runs: neither the second end of the game nor the restart may ask the
    // service again.
    EXPECT_EQ(backend.times_seen(ask_review), 1);
    wait_for_card(again, click(".card footer .button"));
    again.wait_until("main", "location.hash === '#/matches/7001/review'");
    again.wait_until("main", says("打得很稳"));
}

TEST_F(Reviews, WaitUntilTheDiskHasRoom) {
    const SmallDisk disk(profile.data_folder());
    if (!disk.is_there()) GTEST_SKIP() << "this system allows tests no disk of their own";
    // The first evaluation only changes the address, and its void gives undefined, so the wait
    // goes on. Once the address is right, the value is that of the expression appended to it.
    const std::string page =
        "location.hash !== '#/matches/7001/review' ? void (location.hash = '#/matches/7001/review') : ";
    ScriptedBackend backend;
    backend.hold(ask_review);
    {
        StartedProgram program = start(Json::object());
        play_match();
        end_match();
        ASSERT_TRUE(backend.wait_for(ask_review));
        // Filled only after the question has gone out and before its answer is released, so that
        // saving the review is what fails.
        disk.fill();
        backend.answer(ask_review, review);
        program.wait_until("main", page + says("磁盘满了，这篇复盘还没有保存"));
        disk.make_room();
        program.wait_until("main", "!" + says("磁盘满了"));
    }
    StartedProgram again = start(Json::object());
    again.wait_until("main", page + says("过河前先看小地图"));
    // One request over both runs means that the review was kept in memory and written once there
    // was room, not asked for anew.
    EXPECT_EQ(backend.times_seen(ask_review), 1);
}

TEST_F(Reviews, WaitForASignIn) {
    ScriptedBackend backend;
    backend.answer(ask_review, parsed(R"({"detail": {"message": "expired"}})"), 401);
    StartedProgram program = start(Json::object());
    play_match();
    end_match();
    wait_for_card(program, click(".card footer .button"));
    program.wait_until("main", "location.hash === '#/settings/account'");
    // The good answer has to be ready before the sign-in, because nothing else in the test makes
    // the program ask again.
    backend.answer(ask_review, review);
    backend.admit("lena");
    program.invoke("main", "auth_persist_session",
                   parsed(R"({"payload": {"token": "another token", "user": "lena"}})"));
    wait_for_card(program, says("打得很稳"));
}

TEST_F(Reviews, AreForNobodyElse) {
    ScriptedBackend backend;
    backend.hold(ask_review);
    StartedProgram program = start(Json::object());
    play_match();
    end_match();
    ASSERT_TRUE(backend.wait_for(ask_review));
    client.update("/lol-summoner/v1/current-summoner",
                  parsed(R"({"puuid": "p-2", "gameName": "Ben", "tagLine": "EUW"})"));
    // Waits until the program has noticed the new player; an answer released earlier could still
    // be stored for the one before.
    program.wait_until("main", says("Ben"));
    backend.answer(ask_review, review);
    EXPECT_TRUE(Scope().sleep(2s));  // for what would come
    EXPECT_EQ(stored_reviews(), 0);
    // The card's window may not exist at all, so anything but true will do.
    EXPECT_TRUE(program.evaluate_if_there(card, says("打得很稳")) != Json(true));
}

TEST_F(Reviews, LeadToTheSceneInTheVideo) {
    WrittenRecording recorded(profile.data_folder() / "data/raw", "game_7001_video", 7001,
                              {settings::account_key_for_puuid("p-1"), settings::user_scope_key_for_identity("lena")});
    const fs::path video = recorded.folder / "scenes" / recording::playback_file_name;
    fs::create_directories(video.parent_path());
    make_recorded_video(video, 60, "color=blue:s=640x360:r=30");
    // Scene times count from the match's start. The video begins at second 60, so the death at 95
    // lies 35 seconds into it.
    recorded.add_scene("kill", 75);
    recorded.add_scene("death", 95);
    cut_off(video);  // its recorder was killed, so that the index is the one that the program adds
    ASSERT_TRUE(recorder::validate_and_repair_playback_mp4(video));
    recorded.finish_with_video(60);

    StartedProgram program = start(parsed(R"({"clientLocale": "en-US"})"));
    program.wait_for("main_ready");
    program.wait_until("main",
                       "location.hash = '#/matches/7001/scenes', dispatchEvent(new PopStateEvent('popstate')), true");
    // It shows how it came to what happened 35 seconds after its beginning.
    const std::string plays =
        "(video => !video?.paused && video?.currentTime >= 27 && video.currentTime < 35)"
        "(document.querySelector('video'))";
    const std::string death = "[...document.querySelectorAll('.line')].find(line => line.innerText.includes('Death'))";
    program.wait_until("main", fmt::format("(line => line && (line.click(), true))({})", death));
    program.wait_until("main", plays);
    // Moves away from the scene first; otherwise the next check could pass merely because the
    // video was still playing there.
    program.wait_until("main", "(video => (video.currentTime = 50, true))(document.querySelector('video'))");
    program.wait_until("main", "document.querySelector('video').currentTime >= 50");
    program.wait_until("main", fmt::format("({}.click(), true)", death));
    program.wait_until("main", plays);
    // The page stays at the moment that he sees, also while he looks for it.
    program.wait_until("main",
                       "(video => (video.pause(), video.currentTime = 50, true))(document.querySelector('video'))");
    // Second 50 of the video is second 60 + 50 = 110 of the match, shown as 1:50.
    program.wait_until("main", says("1:50"));

    // The map moves with the video, so both stay in sight; but who writes a reminder needs the room.
    const std::string stays = "getComputedStyle(document.querySelector('.video')).position === 'sticky'";
    program.wait_until("main", stays);
    program.wait_until("main", click(".scene-reminder .button"));
    // Setting a field's value from a script raises no event, so the page hears of the words only
    // through the input event.
    program.wait_until("main", R"((words => words && (words.value = 'Look at the map',
        words.dispatchEvent(new InputEvent('input', { bubbles: true })), true))
        (document.querySelector('.reminder-words textarea')))");
    EXPECT_EQ(program.evaluate("main", stays), Json(false));
    program.wait_until("main", click("form menu .main"));
    program.wait_until("main", "document.querySelector('.column .notice') !== null");
    EXPECT_EQ(program.evaluate("main", stays), Json(true));
}

TEST_F(Reviews, WithoutAServiceSayWhatTheProgramKnowsItself) {
    {
        StartedProgram program = start(parsed(R"({"clientLocale": "en-US"})"));
        play_match();
        end_match();
        wait_for_card(program, says("Open the review page and try again shortly."));
        wait_for_card(program, click(".card footer .button"));
        program.wait_until("main", says("You died to"));
        program.wait_until("main", says("The video: only what happened each minute was recorded"));
        // No backend exists in this test, so asking again by hand must end in a message and leave
        // the program's own findings readable.
        program.wait_until("main", click(".review-buttons .button"));
        program.wait_until("main", says("No service reviews matches right now"));
    }
    client.update(lcu::resource::gameflow_phase, "None");
}

}
}
