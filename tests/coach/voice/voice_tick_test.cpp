/*
 * Checks what the voice tick makes of the player's health and how the coach falls silent while the
 * player speaks. A tick is compared with the state left by the one before: a loss of health marks
 * the player busy, cancels ordinary lines and may stop the one playing, and a new match id starts
 * the comparison afresh. Interrupts are separate and end by their reason or by a time limit. Since
 * all this lives in shared state, the order of ticks within a test matters.
 */
#include "coach/voice/voice_tick.hpp"
#include <gmock/gmock.h>
#include "coach/voice/voice_interrupts.hpp"
#include "coach/voice/voice_room.hpp"
#include "services/bridge/game_window.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct TickRoom : VoiceRoom {
    // What the overlay hears of the player: "busy dead alive narrationCalm ..."
    std::string state_after(std::string_view player, std::string_view others = "[]") {
        clock.advance(1s);
        const Json snapshot = parsed(fmt::format(R"({{"activePlayer": {}, "allPlayers": {}}})", player, others));
        // Older messages must go first, so that the flags below and a later stops() see this tick
        // alone.
        news.clear();
        publish_coach_voice_tick(windows, {live_match(snapshot), Json(), MatchRole::mid, 600, now(), game_id}, true,
                                 {});
        std::string flags;
        for (const std::string& line : news)
            if (const auto at = line.find("health-state "); at != line.npos) {
                // 13 is the length of the searched text with its trailing space, so the cut begins
                // at the JSON payload. The expected strings also depend on the order in which
                // members() yields the keys.
                const Json state = parsed(std::string_view(line).substr(at + 13));
                for (const auto& [key, value] : state.members())
                    if (value.as_bool() == true) flags += key + " ";
            }
        return flags;
    }
    std::string state_at(double health) {
        return state_after(fmt::format(R"({{"championStats": {{"currentHealth": {}, "maxHealth": 1000}}}})", health));
    }
    void speak(std::string_view label, const Json& card, std::uint64_t priority = 40) {
        coach_voice_state().lock()->current_playback = {.label = std::string(label),
                                                        .token = "A",
                                                        .payload = card,
                                                        .priority = priority,
                                                        .playing_until_ms = now() + 2500};
    }
    int stops() {
        return static_cast<int>(std::ranges::count_if(
            news, [](const std::string& line) { return line.contains("tarn:voice-playback-interrupt"); }));
    }
};

TEST(VoiceTick, APlayerWhoIsHurtOrDeadIsBusy) {
    TickRoom room;
    EXPECT_EQ(room.state_at(500), "alive foreground narrationCalm ");
    // A loss of 0.5 out of 1000 is too little to count; the next one, from 499.5 to 498, is 1.5
    // and does.
    EXPECT_EQ(room.state_at(499.5), "alive foreground narrationCalm ");
    EXPECT_THAT(room.take_news(), testing::Each(testing::Not(testing::HasSubstr("cancel"))));
    EXPECT_EQ(room.state_at(498), "alive busy foreground narrationCalm ");
    EXPECT_EQ(room.news.back(),
              R"(overlay-main tarn:coach-voice-cancel {"dead":false,"ordinaryOnly":true,"reason":"player_busy"})");
    // The blow keeps the player busy for three more ticks at the same health. The fourth, 4 s
    // after it, is calm again.
    for (int second = 1; second <= 3; ++second) EXPECT_EQ(room.state_at(498), "alive busy foreground narrationCalm ");
    EXPECT_EQ(room.state_at(498), "alive foreground narrationCalm ");
    EXPECT_EQ(room.state_at(0), "busy dead foreground narrationCalm ");
    EXPECT_EQ(room.state_after("{}"), "busy foreground ") << "nothing is known of him";

    room.game_id = "7002";
    // Health seen in match 7001 no longer counts, and a low value alone doesn't make the player
    // busy: that takes a loss.
    EXPECT_EQ(room.state_at(100), "alive foreground narrationCalm ") << "a new match begins calmly";
    room.game_id = "";
    room.state_at(100);
    EXPECT_EQ(coach_voice_state().lock()->game_id, "7002");
    // Health of 100 alone would mean alive, but the entry of the same name in allPlayers says
    // dead, and that wins.
    const std::string player = R"({"summonerName": "a", "championStats": {"currentHealth": 100, "maxHealth": 1000}})";
    EXPECT_EQ(room.state_after(player, R"([{"summonerName": "a", "isDead": true}])"),
              "busy dead foreground narrationCalm ");
}

TEST(VoiceTick, ABlowStopsWhatIsNotPressing) {
    const Json card, narration = parsed(R"({"schemaVersion": "mainline_narration_v1"})");
    struct Case {
        const char* name;
        Json card;
        const char* window = "overlay-main";
        std::uint64_t priority = 40;
        double health = 900;
        const char* game_id = "7001";
        int stops = 1;
    };
    // Priority 90 outlasts a blow of 100, yet even 99 is stopped by a new match without any blow.
    // A narration survives a loss of 70 and is stopped by one of 80.
    const Case cases[] = {
        {"an ordinary line", card},
        {"a pressing one", card, "overlay-main", 90, 900, "7001", 0},
        {"another window's", card, "main", 40, 900, "7001", 0},
        {"without a blow", card, "overlay-main", 40, 1000, "7001", 0},
        {"a new match", card, "overlay-main", 99, 1000, "7002", 1},
        {"a narration, scratched", narration, "overlay-main", 40, 930, "7001", 0},
        {"a narration, hit hard", narration, "overlay-main", 40, 920, "7001", 1},
    };
    for (const Case& c : cases) {
        TickRoom room;
        // Gives the next tick a health to compare with. A first value is no blow, however low it
        // is.
        room.state_at(1000);
        room.speak(c.window, c.card, c.priority);
        room.game_id = c.game_id;
        room.state_at(c.health);
        EXPECT_EQ(room.stops(), c.stops) << c.name;
        EXPECT_TRUE(coach_voice_state().lock()->current_playback) << "its window releases it";
    }
}

TEST(VoiceInterrupts, TheCoachIsSilentWhileThePlayerSpeaks) {
    TickRoom room;
    // Nothing is playing yet, so the general cancel goes out without a playback interrupt.
    interrupt_coach_voice(room.windows, "ptt", room.now());
    EXPECT_THAT(room.take_news(),
                ElementsAre(R"(overlay-main tarn:coach-voice-cancel {"ordinaryOnly":true,"reason":"user_input"})"));
    room.speak("main", Json());
    room.clock.advance(10s);
    // The middle character takes three bytes in UTF-8, so the reason is 203 bytes long.
    const std::string long_reason = std::string(150, 'r') + std::string("说").append(std::string(50, 'r'));
    interrupt_coach_voice(room.windows, long_reason, room.now());
    EXPECT_EQ(room.news.back(), R"(main tarn:voice-playback-interrupt {"reason":"user_input","token":"A"})");

    room.clock.advance(29'999ms);
    EXPECT_TRUE(is_coach_voice_interrupted(room.now()));
    // Neither call ends it: ptt was replaced by the later interrupt, and passing the long reason
    // in full has no effect either. It runs out by time, 30,000 ms after it began.
    for (const std::string& other : {std::string("ptt"), long_reason}) {
        end_coach_voice_interrupt(other, room.now());
        EXPECT_TRUE(is_coach_voice_interrupted(room.now())) << other;
    }
    room.clock.advance(1ms);
    EXPECT_FALSE(is_coach_voice_interrupted(room.now()));

    interrupt_coach_voice(room.windows, "ptt", room.now());
    end_coach_voice_interrupt("ptt", room.now());
    EXPECT_FALSE(is_coach_voice_interrupted(room.now()));
    const std::uint64_t ended = coach_voice_interrupt_snapshot().ended_at_ms;
    EXPECT_EQ(ended, room.now());
    room.clock.advance(1s);
    end_coach_voice_interrupt("", room.now());
    EXPECT_EQ(coach_voice_interrupt_snapshot().ended_at_ms, ended) << "nothing was left to end";
}

TEST(VoiceInterrupts, TheKeyThatSkipsALineCountsInTheGameOnly) {
    TickRoom room;
    // No game window is tracked yet, so the key does nothing. With the game in the foreground the
    // same call reaches the overlay and passes on the press time, 5.
    skip_coach_voice_line(room.bridge, room.windows, 5);
    EXPECT_THAT(room.take_news(), IsEmpty());
    room.bridge.area<bridge::TrackedWindow>().lock()->latest = WindowInfo{
        .process_name = "League of Legends.exe", .is_foreground = true, .bounds = {.width = 1280, .height = 720}};
    skip_coach_voice_line(room.bridge, room.windows, 5);
    EXPECT_THAT(room.take_news(), ElementsAre(R"(overlay-main tarn:coach-voice-skip-line {"pressedAtMs":5})"));
}

}
}
