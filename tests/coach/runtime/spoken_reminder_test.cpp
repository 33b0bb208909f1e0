/*
 * Plays a reminder from its rule to the receipt: ticks make it fire, a card reaches the windows,
 * the overlay claims the voice and reports how the playback went. The notices tick, the line
 * source and the voice control work on the same services and live state. The state behind
 * coach_voice_state() outlives a fixture, so the constructor resets it. A started playback settles
 * the fire, while a skipped one takes it back.
 */
#include <gtest/gtest.h>
#include "coach/reminders/engine/state.hpp"
#include "coach/reminders/library/reminder_session_runtime.hpp"
#include "coach/runtime/coach_notices_runtime.hpp"
#include "coach/runtime/running_coach.hpp"
#include "coach/runtime/running_line_source.hpp"
#include "coach/speech/coach_voice.hpp"
#include "coach/voice/voice_control.hpp"
#include "coach/voice/voice_tick.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "support/stored_reminders.hpp"

namespace tarnivel::coach {
namespace {

// A match as the coach sees it each second, and the main overlay that speaks
struct ReminderMatch : RunningCoach {
    ReminderMatch()
        : RunningCoach(
              reminder_settings(stored_rule(), R"({"activeVisualConfig": {"coachVoiceEnabled": true}})").to_text()) {
        *coach_voice_state().lock() = {};
        // The source is lent because it is a member of this fixture; by the time this body runs it
        // is already built.
        application.managed().lend<LineSource>(source);
        snapshot =
            parsed(R"({"gameData": {"mapNumber": 11, "gameMode": "CLASSIC"}, "activePlayer": {"summonerName": "a",
            "championStats": {"currentHealth": 900, "maxHealth": 1000}}, "allPlayers": [{"summonerName": "a", "team": "ORDER",
            "position": "MIDDLE", "championName": "Ahri", "isDead": false}], "events": {"Events": []}})");
    }
    void play(double time) {
        // The clock moves one second per call, whatever the game time jumps to. The game time is
        // then set in two places, because tick() carries it separately from the snapshot.
        clock.advance(1s);
        game_time = time;
        snapshot.member("gameData").set("gameTime", time);
        run_coach_notices_tick(services, live, tick());
        publish_coach_voice_tick(windows, tick(), true, {});
    }
    // Reading the news uses it up, so other lines told in the same span are lost here. The prefix
    // with its blank is 21 characters long, and without a guidance line the result is null.
    Json shown_card() {
        for (const std::string& line : news())
            if (line.starts_with("live-guidance-update ")) return parsed(std::string_view(line).substr(21));
        return {};
    }
    // A refusal comes back as its error text, so a failed comparison shows the reason.
    std::string ask(Json payload) {
        const auto answer = control.coach_voice_control("overlay-main", payload);
        return answer ? answer->to_text() : answer.error().text();
    }
    // The receipt names the card's line by its receiptId and by the semantic key with match and
    // role in front, so a key k becomes 7:MID:k.
    std::string report(const Json& card, std::string_view phase) {
        const std::string key(card["speech"]["semanticKey"].as_text().value());
        return ask(Json::object({{"op", "receipt"},
                                 {"receipt", Json::object({{"schemaVersion", "coach_voice_receipt_v1"},
                                                           {"phase", phase},
                                                           {"gameId", "7"},
                                                           {"playbackMode", "audio"},
                                                           {"receiptId", card["speech"]["receiptId"]},
                                                           {"semanticKey", "7:MID:" + key}})}}));
    }

    RunningLineSource source{services, live};
    // Whatever window is asked about exists and is visible, and what is told to it is thrown away.
    const VoiceWindows windows{.exists = [](auto) { return true; },
                               .is_visible = [](auto) { return true; },
                               .tell = [](auto, auto, auto) {},
                               .tell_all = [](auto, auto) {},
                               .show_companion = [] {},
                               .open_captions = [] { return false; },
                               .close_captions = [] {}};
    const VoiceControl control{services, windows};
};

TEST(SpokenReminder, IsClaimedHeardAndSettled) {
    ReminderMatch match;
    match.play(299);
    match.play(300);
    const Json card = match.shown_card();
    ASSERT_EQ(card["speech"]["text"], Json("Ward now.")) << card.to_text();
    // Showing the card doesn't count yet: the fire stays pending until the started receipt below.
    EXPECT_EQ(match.live.lock()->reminders->pending_fires.size(), 1u);

    EXPECT_EQ(match.ask(Json::object({{"op", "claim"}, {"token", "A"}, {"coachDecision", card}, {"priority", 40}})),
              R"({"granted":true})");
    EXPECT_EQ(match.report(card, "started"), R"({"ok":true})");
    EXPECT_EQ(match.live.lock()->reminders->pending_fires.size(), 0u) << "it was heard, so it counts";
    EXPECT_EQ(match.report(card, "ended"), R"({"ok":true})");
    const auto session = lock_reminder_session(match.services);
    // Two receipts came in, started and ended, yet they count as one playback.
    EXPECT_EQ(session->progress.counts["r1"].playbacks, 1u);
    EXPECT_EQ(session->progress.starts["r1"], 1u);
}

TEST(SpokenReminder, WhatWasNotSpokenMayFireAgain) {
    ReminderMatch match;
    match.play(299);
    match.play(300);
    const Json card = match.shown_card();
    ASSERT_EQ(match.live.lock()->reminders->fire_counts["r1"], 1u);
    // The count went up when the reminder fired. The skipped receipt lowers it from 1 to 0, so
    // this fire no longer counts against the rule.
    EXPECT_EQ(match.report(card, "skipped"), R"({"ok":true})");
    EXPECT_EQ(match.live.lock()->reminders->fire_counts["r1"], 0u);
}

}
}
