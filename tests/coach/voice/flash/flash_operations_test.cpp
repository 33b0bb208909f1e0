/*
 * Drives the flash operations as the windows do, with JSON requests through VoiceRoom, and checks
 * the answers, the running timers and the news sent out. The fixture first publishes a tick for
 * match 7001, without which there would be no enemies to report on. A change to a timer is
 * expected to send one piece of news, and a refused request none. The last test calls
 * ScoreboardFlash directly instead.
 */
#include <gmock/gmock.h>
#include "coach/voice/flash/flash_room.hpp"
#include "coach/voice/flash/flash_timers.hpp"
#include "coach/voice/flash/scoreboard_flash.hpp"
#include "coach/voice/voice_room.hpp"

namespace tarnivel::coach {
namespace {

using testing::IsEmpty;
using testing::SizeIs;
using testing::StartsWith;

// The whole answer to a request that changed nothing, compared as text, so the order of its fields
// counts.
constexpr const char* ignored = R"({"handled":false,"recorded":false})";

struct FlashOperations : testing::Test {
    FlashOperations() : room(R"({"clientLocale": "en-US", "authSession": {"token": "t"}})") { tick(); }

    void tick() {
        // Lends its roster and game JSON only; the timers under test are those behind
        // flash_timers_for_game, not the ones in match.state.
        const FlashRoom match;
        const Json client = Json::object({{"enemyLaneAssignments", match.roster}});
        publish_coach_voice_tick(
            room.windows, {live_match(match.game), client, MatchRole::mid, 600, room.now(), room.game_id}, true, {});
        // Publishing may leave news behind, which would spoil the counts in the tests.
        room.news.clear();
    }
    std::string ask(std::string_view payload, std::string_view window = "overlay-main") {
        return room.ask(parsed(payload), window);
    }
    std::string running() {
        std::string text;
        const Json shown = flash_timers_for_game("7001", room.now());
        for (const Json& timer : shown["timers"].items())
            text += fmt::format("{} {} ", text_of(timer["champion"]),
                                (timer["expiresAtMs"].as_u64().value() - room.now()) / 1000);
        return text;
    }
    VoiceRoom room;
};

TEST_F(FlashOperations, TellAllWindowsWhatHasChanged) {
    EXPECT_THAT(ask(R"({"op": "report_flash", "text": "Enemy mid, no flash."})", "companion-input"),
                testing::HasSubstr(R"("recorded":true)"));
    EXPECT_THAT(
        room.take_news(),
        testing::ElementsAre(StartsWith(R"(all tarn:coach-flash-timers-update {"gameId":"7001","observedAtMs":)")));
    // A misheard verb is accepted from speech only, and this request doesn't say that it was
    // spoken.
    EXPECT_EQ(ask(R"({"op": "report_flash", "text": "enemy mid blue flash"})"), ignored);
    EXPECT_THAT(room.take_news(), IsEmpty());

    ask(R"({"op": "click_flash", "champion": "Zed", "elapsedSeconds": 600})");
    ask(R"({"op": "adjust_flash", "champion": "Ahri", "deltaSeconds": -90})");
    // Both figures are held within limits. 600 elapsed seconds still leave Zed 60 of his 300, and
    // a change of -90 counts as -60, so Ahri goes from 300 to 240.
    EXPECT_EQ(running(), "Zed 60 Ahri 240 ");
    ask(R"({"op": "clear_flash", "role": "JUNGLE"})");
    EXPECT_EQ(running(), "Ahri 240 ");
    EXPECT_THAT(room.take_news(), SizeIs(3));
    // The main window may read the timers but, as the next request shows, not clear one.
    EXPECT_EQ(ask(R"({"op": "flash_state"})", "main"), flash_timers_for_game("7001", room.now()).to_text());
    EXPECT_EQ(ask(R"({"op": "clear_flash", "role": "MID"})", "main"), "voice_surface_unavailable");
    EXPECT_TRUE(flash_timers_for_game("7002", room.now()).is_null());
}

TEST_F(FlashOperations, ThePlayerMayHaveSwitchedThemOff) {
    ask(R"({"op": "click_flash", "champion": "Ahri"})");
    room.settings.store_setting_value("disabledSystemReminders", parsed(R"(["flash"])")).value();
    EXPECT_EQ(ask(R"({"op": "report_flash", "text": "enemy top no flash"})"), ignored);
    EXPECT_EQ(ask(R"({"op": "click_flash", "champion": "Zed"})"), ignored);
    // Switching the reminder off stops new timers, yet one that already runs can still be changed:
    // 300 - 10 = 290.
    ask(R"({"op": "adjust_flash", "champion": "Ahri", "deltaSeconds": -10})");
    EXPECT_EQ(running(), "Ahri 290 ");

    // Without a session even clearing is refused, and no window is told.
    room.settings.store_setting_value("authSession", Json()).value();
    room.news.clear();
    EXPECT_EQ(ask(R"({"op": "clear_flash", "champion": "Ahri"})"), ignored);
    EXPECT_THAT(room.take_news(), IsEmpty());
}

TEST_F(FlashOperations, TheScoreboardReportsWhatItReads) {
    ScoreboardFlash scoreboard(room.context, room.windows);
    EXPECT_EQ(scoreboard.match().enemy_lanes["ADC"], Json("Jinx"));
    EXPECT_THAT(scoreboard.match().snapshot["allPlayers"].items(), SizeIs(6));
    scoreboard.handle_scoreboard_click_flash({.role = "ADC", .champion = "Jinx", .source = "chat_ocr"});
    EXPECT_EQ(running(), "Jinx 300 ");
    EXPECT_THAT(room.take_news(), SizeIs(1));
}

}
}
