/*
 * Plays scripted moments of a match to the running program and follows one reminder, r1, to
 * wherever it shows: as a card on the socket, as text on the overlay, as receipts of speech in the
 * log and as events in the archive. Each test gives start() the condition of that reminder, begins
 * a match and then plays moments on either side of where the condition is met. Whatever is to be
 * heard or read on the overlay needs wait_for_overlay first. As speech takes its time and machines
 * may be slow, the checks wait for a trace of it instead of for a fixed time.
 */
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "services/lcu/client_http.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/net/match_story.hpp"
#include "support/net/socket_listener.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/sound_server.hpp"
#include "support/stored_reminders.hpp"

// The player's own reminders during a match, as a tool on this machine hears of them.
namespace tarnivel::test {
namespace {

struct RemindersInAMatch : CoachedMatch {
    // What the game reports as having happened, in each moment that play() sends. The list only
    // grows, also when a test starts the program a second time, so new events need ids that
    // weren't used before.
    Json events = Json::array({event(0, 0.5, "GameStart")});

    static Json event(int id, double time, const char* name, const char* killer = "") {
        return Json::object({{"EventID", id}, {"EventName", name}, {"EventTime", time}, {"KillerName", killer}});
    }

    // That an opponent is back in his lane would cut a reminder short.
    StartedProgram start(std::string_view condition,
                         std::string_view settings = R"({"activeVisualConfig": {"coachVoiceEnabled": true},
                                                         "disabledSystemReminders": ["returns"]})") {
        // The sound gives the overlay something to ring before it speaks. The cooldown of ten
        // seconds matters to tests that expect silence: they have to look later than that, or mean
        // the cooldown too.
        Json rule = stored_rule("r1", R"({"sound": "ding", "cooldownSec": 10})");
        rule.set("conditions", Json::array({parsed(condition)}));
        return CoachedMatch::start(reminder_settings(std::move(rule), settings));
    }

    // What comes while the overlay's page still loads, nobody hears.
    static void wait_for_overlay(StartedProgram& program) {
        program.wait_until("overlay-main", "document.documentElement.lang === 'en-US'");  // as soon as it is drawn
    }

    // Hides the base's play() and puts this fixture's events in place of the story's own. A test
    // that changes the match itself calls CoachedMatch::play and keeps those of the story.
    void play(double game_time) {
        Json match = story_at(game_time);
        match.member("events").set("Events", events);
        CoachedMatch::play(std::move(match));
    }

    // The same key stands on the card as its receiptId, for example "notice:r1:1". Lines about
    // anything else don't count.
    static bool is_about_rule(const Json& spoken) { return text_of(spoken["receiptId"]).starts_with("notice:r1:"); }

    // The phases of the lines that were to be spoken
    std::vector<std::string> receipts(const std::function<bool(const Json&)>& is_wanted = {}) const {
        // Reads the log from its start each time, so earlier lines are counted again; who wants to
        // know of something new compares with a count taken before. A log that isn't there yet
        // gives an empty list.
        std::vector<std::string> phases;
        const std::string log = read_file(profile.data_folder() / "logs" / "tarnivel.log").value_or("");
        for (std::string_view line : split(log, '\n'))
            if (const auto at = line.find("receipt={"); at != line.npos) {
                // The JSON begins at the first brace after the mark and reaches to the end of the
                // line.
                const Json receipt = parsed(line.substr(line.find('{', at)));
                if (is_wanted && !is_wanted(receipt)) continue;
                phases.push_back(fmt::format("{} {}", text_of(receipt["phase"]), text_of(receipt["playbackMode"])));
            }
        return phases;
    }

    void expect_heard() const {
        // Waits for two receipts and then compares them all, whatever line they belong to.
        // Anything else that was spoken would make the list differ.
        ASSERT_TRUE(eventually([&] { return receipts().size() >= 2; }));
        EXPECT_THAT(receipts(), testing::ElementsAre("started audio", "ended audio"));
    }

    // How often the player's line has begun to sound. On a busy machine it may be too late for that.
    std::ptrdiff_t times_begun() const { return std::ranges::count(receipts(is_about_rule), "started audio"); }

    // The match's file in the archive of what was taught, once the page has told of the end of the player's line
    fs::path archive_after_line() const {
        // Looks every 50 ms until the file holds exactly a beginning and an end for r1. A file
        // that is missing, or can't be parsed at that moment, just counts as not ready.
        const Scope limit = Scope().within(patience);
        std::error_code ignored;
        std::string kept;
        do {
            for (const auto& file :
                 fs::recursive_directory_iterator(profile.data_folder() / "mainline_teaching_v1", ignored)) {
                if (file.path().filename() != "7001.json") continue;
                std::vector<std::string_view> kinds;
                const Json archive = read_json(file.path()).value_or(Json());
                for (const Json& event : archive["voiceEvents"].items())
                    if (is_about_rule(event)) kinds.push_back(text_of(event["kind"]));
                // A busy machine cuts it short.
                if (kinds.size() == 2 && kinds[0] == "playing" && one_of(kinds[1], {"ended", "interrupted"}))
                    return file.path();
                // Remembered only for the message, so that a failure shows what was kept beside
                // what the log told.
                kept = archive["voiceEvents"].to_text();
            }
        } while (limit.sleep(50ms));
        throw std::runtime_error(fmt::format("of the line was kept {}, and told {}", kept, join(receipts(), ", ")));
    }

    // A card without such a decision has no text here and so doesn't match.
    static bool is_of_rule(const Json& card) { return card["coachNoticeDecision"]["ruleId"].as_text() == "r1"; }
    static Json next_card(SocketListener& listener) { return listener.next("LIVE_GUIDANCE_UPDATE", is_of_rule); }
    // Unlike next_card it doesn't wait. It takes what has come so far, and a card that next_card
    // has returned isn't found again.
    static std::vector<Json> cards(SocketListener& listener) {
        std::vector<Json> found;
        for (const Json& message : listener.until_now())
            if (message["type"].as_text() == "LIVE_GUIDANCE_UPDATE" && is_of_rule(message["data"]))
                found.push_back(message["data"]);
        return found;
    }
};

TEST_F(RemindersInAMatch, TheFirstComesOnceAndInTime) {
    StartedProgram program = start(R"({"kind": "at_time", "value": 300, "team": "my", "position": "self",
                                       "compare": "gte"})");
    program.wait_for("main_ready");
    SocketListener listener;
    begin_match();
    play(290);
    EXPECT_THAT(cards(listener), testing::IsEmpty());
    play(300);
    const Json card = next_card(listener), &notice = card["coachNoticeDecision"], &speech = card["speech"];
    EXPECT_EQ(card["displayMode"], Json("coach_notice"));
    EXPECT_EQ(card["primaryTip"], Json("Ward now."));
    EXPECT_EQ(card["displayDurationMs"], Json(10'000));
    EXPECT_EQ(notice["kind"], Json("custom"));
    EXPECT_EQ(notice["gameId"], Json("7001"));
    EXPECT_EQ(notice["role"], Json("MID"));
    EXPECT_EQ(notice["eventKey"], Json("notice:r1:1"));
    // The notice holds for 22 seconds from when it was observed, longer than the ten seconds that
    // its card is shown.
    EXPECT_EQ(lenient_i64(notice["expiresAtMs"]) - lenient_i64(notice["observedAtMs"]), 22'000);
    EXPECT_EQ(speech["enabled"], Json(true));
    // One key ties the decision, the speech and its receipt together; receipts() and the archive
    // are searched by it.
    EXPECT_EQ(speech["semanticKey"], notice["eventKey"]);
    EXPECT_EQ(speech["receiptId"], notice["eventKey"]);
    EXPECT_EQ(speech["priority"], Json(40));
    EXPECT_EQ(speech["estimatedDurationMs"], Json(900));
    // The condition still holds at 301, so a second card would mean that the reminder comes with
    // every moment instead of once.
    play(301);
    EXPECT_THAT(cards(listener), testing::IsEmpty());
}

// From the fountain he needs 34.2 seconds to the middle.
TEST_F(RemindersInAMatch, KnowTheWayBackToTheLane) {
    // The 34.2 seconds are just under the limit of 35, so the condition is met as soon as he
    // stands alive at the fountain.
    StartedProgram program = start(R"({"kind": "self_travel", "target": "mid", "seconds": 35, "team": "my",
                                       "position": "self", "compare": "lte"})");
    program.wait_for("main_ready");
    SocketListener listener;
    begin_match();
    // The player is the third in the list. The respawn time is set along with his death, so that
    // the two agree.
    auto play_for = [&](double game_time, bool is_dead) {
        Json match = story_at(game_time);
        Json& me = match.member("allPlayers").item(2);
        me.set("isDead", is_dead);
        me.set("respawnTimer", is_dead ? 10.0 : 0.0);
        CoachedMatch::play(std::move(match));
    };
    play_for(600, true);
    EXPECT_THAT(cards(listener), testing::IsEmpty());
    // Alive again ten seconds later, which is the respawn time told before. One second on he is
    // still within the limit, but nothing new has happened.
    play_for(610, false);
    EXPECT_EQ(next_card(listener)["primaryTip"], Json("Ward now."));
    play_for(611, false);
    EXPECT_THAT(cards(listener), testing::IsEmpty());
}

TEST_F(RemindersInAMatch, TheOverlaySpeaksThem) {
    StartedProgram program = start(R"({"kind": "at_time", "value": 300, "team": "my", "position": "self",
                                       "compare": "gte"})");
    program.wait_for("main_ready");
    begin_match();
    play(290);
    wait_for_overlay(program);
    // Counts how often an audio context is closed, which shows that a sound was played to its end.
    // It has to be in place before 300 is played; the class still extends the browser's own, as
    // that is looked up before the name is replaced.
    program.evaluate("overlay-main", R"(
        window.AudioContext = class extends AudioContext { close() { window.rung += 1; return super.close(); } };
        window.rung = 0)");
    play(300);
    program.wait_until("overlay-main", "window.rung");
    expect_heard();
}

TEST_F(RemindersInAMatch, WhatWasSpokenIsKept) {
    // One whole run of the program: it hears of a new kill, waits for the line's end in the
    // archive and returns that file. Up to five kills are told, so the ids go from 5 to 9 in the
    // first run and from 15 to 19 in the second.
    const auto hear_of_baron = [&](int event_id) {
        StartedProgram program = start(R"({"kind": "event", "event": "BaronKill", "byTeam": "enemy",
                                           "actorFilter": false, "team": "my", "position": "self", "compare": "gte"})");
        program.wait_for_main_window();
        // Taken before the match, to be compared after it.
        const Json flushed = program.flushed_by_windows();
        begin_match();
        play(1300);
        wait_for_overlay(program);
        // What the coach finds when it judges for the first time is no news, and a busy machine comes to that late.
        const std::ptrdiff_t known = times_begun();
        // Tells of another kill only if the last one wasn't spoken within 15 seconds. Kill 0
        // happens at 1300.5 and is played at 1301, kill 1 at 1301.5 and 1302.
        for (int kill = 0; kill < 5 && times_begun() == known; ++kill) {
            events.push(event(event_id + kill, 1300.5 + kill, "BaronKill", "Syndra"));
            play(1301 + kill);
            // The waiting is done in the condition itself: it ends when the line has begun or when
            // sleep() tells that the time is up.
            for (const Scope moment = Scope().within(15s); times_begun() == known && moment.sleep(50ms);) {
            }
        }
        const fs::path archive = archive_after_line();
        EXPECT_EQ(program.flushed_by_windows(), flushed) << "no window waits for a busy disk while a match is played";
        return archive;
    };
    const fs::path archive = hear_of_baron(5);
    // A lone brace is no JSON, so the second run finds a file for this match that it can't read.
    replace_file(archive, "{").value();
    // The new archive must get the same path, and the unreadable one must still lie in the folder
    // with its content unchanged.
    EXPECT_EQ(hear_of_baron(15), archive);
    std::vector<std::string> others;
    for (const auto& file : fs::directory_iterator(archive.parent_path()))
        if (file.path() != archive) others.push_back(read_file(file.path()).value());
    EXPECT_THAT(others, testing::ElementsAre("{")) << "the damaged one stands beside it";
}

TEST_F(RemindersInAMatch, WithoutAVoiceTheyAreRead) {
    StartedProgram program = start(R"({"kind": "at_time", "value": 300, "team": "my", "position": "self",
                                       "compare": "gte"})",
                                   R"({"activeVisualConfig": {"coachVoiceEnabled": false}})");
    program.wait_for_main_window();
    const ScriptedGameWindow window({0, 0, 1280, 720}, display.name());
    begin_match();
    play(298);
    wait_for_overlay(program);
    play(300);
    program.wait_until("overlay-main", "document.body.innerText.includes('Ward now.')");
    // Two seconds are well within the ten that a card is shown, so the text can't have gone merely
    // because its time was over.
    EXPECT_TRUE(Scope().sleep(2s));  // by then it has been refused the voice
    EXPECT_EQ(program.evaluate("overlay-main", "document.body.innerText.includes('Ward now.')"), Json(true));
}

// The overlay's process ends with each match.
TEST_F(RemindersInAMatch, AreReadFromTheBeginningOfTheNextMatchToo) {
    StartedProgram program = start(R"({"kind": "at_time", "value": 300, "team": "my", "position": "self",
                                       "compare": "gte"})",
                                   R"({"activeVisualConfig": {"coachVoiceEnabled": false}})");
    program.wait_for_main_window();
    // Each match has a window of its own, which closes at the end of the round.
    for (const int game_id : {7001, 7002}) {
        const ScriptedGameWindow window({0, 0, 1280, 720}, display.name());
        begin_match(game_id);
        play(299);
        wait_for_overlay(program);
        play(300);
        program.wait_until("overlay-main", "document.body.innerText.includes('Ward now.')");
        // A mark on the page, which is lost when the page is loaded anew. Its absence later shows
        // that the next match won't be reading the old page.
        program.evaluate("overlay-main", "window.isOld = true");
        client.update(lcu::resource::gameflow_phase, "EndOfGame");
        if (game_id == 7002) continue;
        constexpr const char* renewed = "!window.isOld && document.readyState === 'complete'";
        // There may be no overlay to ask while its process is being replaced, so that counts as
        // not yet. After the second match nothing follows that would need it.
        ASSERT_TRUE(eventually([&] { return program.evaluate_if_there("overlay-main", renewed) == Json(true); }));
    }
}

// It ends while the first one is heard.
TEST_F(RemindersInAMatch, AreHeardWhenTheSoundServerHasStartedAgain) {
    // Declared before the program, so that it is there when the program starts and outlives it.
    SoundServer sound;
    StartedProgram program = start(R"({"kind": "interval", "value": 120, "team": "my", "position": "self",
                                       "compare": "gte"})");
    program.wait_for("main_ready");
    begin_match();
    std::atomic<double> skipped = 0;
    // Starts three seconds before the first reminder at 120. The time skipped is added at each
    // call, so the story can jump while the clock runs on.
    play_on(117, [&](double game_time) { return story_at(game_time + skipped); });
    const auto is_heard = [&] { return sound.players() > 0; };
    // Both must hold: the server sees somebody playing, and the page has reported it. Only then is
    // the restart one in the middle of a line.
    ASSERT_TRUE(eventually([&] { return is_heard() && !receipts().empty(); }));
    sound.restart();
    // From about 120 the game jumps to about 220, and the next multiple of 120 is 240.
    skipped = 100;  // the next one is due twenty seconds later
    EXPECT_TRUE(eventually(is_heard));
}

TEST_F(RemindersInAMatch, TheMainWindowSpeaksOfTheEnd) {
    StartedProgram program = start(R"({"kind": "game_phase", "phase": "EndOfGame", "team": "my", "position": "self",
                                       "compare": "gte"})");
    program.wait_for("main_ready");
    begin_match();
    play(1500);
    // It is the phase that meets the condition, not a moment of the game, so nothing more is
    // played.
    client.update(lcu::resource::gameflow_phase, "EndOfGame");
    expect_heard();
}

TEST_F(RemindersInAMatch, OnlyWhatHappensFromNowOnCounts) {
    events.push(event(5, 1250, "BaronKill", "Syndra"));
    StartedProgram program = start(R"({"kind": "event", "event": "BaronKill", "byTeam": "enemy", "actorFilter": false,
                                       "team": "my", "position": "self", "compare": "gte"})");
    program.wait_for("main_ready");
    SocketListener listener;
    begin_match();
    // The kill at 1250 is already in the list when the program looks for the first time, so it is
    // no news.
    play(1300);
    EXPECT_THAT(cards(listener), testing::IsEmpty());
    events.push(event(9, 1300.5, "BaronKill", "Syndra"));
    play(1301);
    next_card(listener);
    // Ahri doesn't count as an enemy here. The moment lies 39 seconds after the last card, beyond
    // the cooldown of ten, so only the killer's side can be the reason for the silence.
    events.push(event(12, 1339, "BaronKill", "Ahri"));
    play(1340);
    EXPECT_THAT(cards(listener), testing::IsEmpty());
}

}
}
