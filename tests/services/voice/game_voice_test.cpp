/*
 * Checks how GameVoice shares one microphone between the match overlay, the companion's windows
 * and a voice room. The real CaptureTurns and AutoListen work on a scripted room, while the game's
 * phase, the sign-in, the overlay and the companion's state are plain fields that the tests
 * change. What GameVoice tells the others is written to a list of news in the order it happens,
 * and room.open() shows whether a microphone is still in use. Most tests enter a match with play()
 * first.
 */
#include "services/voice/game_voice.hpp"
#include <gmock/gmock.h>
#include <future>
#include "services/voice/scripted_sound.hpp"
#include "support/patience.hpp"

namespace tarnivel::voice {
namespace {

using testing::ElementsAre, testing::IsEmpty;

// Never finds speech, so a listening session keeps the microphone open without producing segments.
struct DeafDetector : SpeechDetector {
    void take(SoundSamples) override {}
    void end() override {}
    bool hears_speech() const override { return false; }
    std::optional<std::vector<float>> next_utterance() override { return {}; }
};

class GameVoiceTest : public testing::Test {
protected:
    static std::string said(const Result<Json>& answer) { return answer ? answer->to_text() : answer.error().text(); }
    // Empties the list as well, so that each check sees only what has happened since the one
    // before.
    std::vector<std::string> take_news() { return std::exchange(news, {}); }

    // A match in which the overlay's page listens
    void play() {
        // The phase is set before the sync because GameVoice can also ask for it through its
        // callback. The news of entering the match is dropped, to leave the tests with their own.
        phase = GamePhase::in_progress;
        game.sync_game_voice_with_phase(phase);
        game.resync_game_voice(true);
        take_news();
    }
    // Gives the refusal, or an empty text where the window may have the microphone. The result
    // itself is let go on return, so one question doesn't hold up the next.
    std::string ask(std::string_view window, MicrophoneUse use) {
        const auto held = game.acquire_for_companion(window, use);
        return held ? "" : held.error().text();
    }

    ScriptedSound room;
    // The callbacks below read these fields at the time of the call, so a test changes the
    // surroundings by assigning to them.
    GamePhase phase = GamePhase::lobby;
    bool is_signed_in = true, has_overlay = true, is_room_recording = false;
    CompanionListening companion;
    std::vector<std::string> news;

    TaskPool tasks;
    CaptureTurns turns{room.source, tasks};
    AutoListen listening{{.source = room.source,
                          .clock = system_clock(),
                          .check_model = []() -> Result<> { return {}; },
                          .make_detector = [] { return std::make_unique<DeafDetector>(); }}};
    // Has to stay the last member: it refers to the turns, the listening and the room, which must
    // be built before it and outlive it.
    GameVoice game{
        {.turns = turns,
         .listening = listening,
         .source = room.source,
         .ports = {.pause_coach = [this](std::string_view id) { news.push_back(fmt::format("silence {}", id)); },
                   .resume_coach = [this](std::string_view id) { news.push_back(fmt::format("speak {}", id)); },
                   .companion = [this] { return companion; },
                   .reset_companion_capture =
                       [this](std::string_view reason) { news.push_back(fmt::format("reset {}", reason)); },
                   .is_voice_room_recording = [this] { return is_room_recording; }},
         .phase = [this] { return phase; },
         .has_overlay = [this] { return has_overlay; },
         .is_signed_in = [this] { return is_signed_in; },
         .check_local_speech = [](std::string_view) -> Result<> { return {}; },
         .release_key = [this](std::string_view reason) { news.push_back(fmt::format("key up {}", reason)); },
         .tell_companion = [this](const Json& notice) { news.push_back(notice.to_text()); }}};
};

TEST_F(GameVoiceTest, NobodyWaitsForAMicrophoneToAskWhetherThereIsVoice) {
    play();
    // Lives outside the callback, because the future of std::async waits in its destructor.
    // Inside, a blocked answer would hang the test instead of failing it.
    std::future<bool> answer;
    bool is_answered = false;
    // Runs while the microphone is being opened, in the middle of begin_game_voice_turn. If the
    // question needed a lock held there, it would not be answered within the patience, and
    // is_answered would stay false.
    room.opening = [&] {
        answer = std::async(std::launch::async, [this] { return game.asr_prewarm_allowed(); });
        is_answered = answer.wait_for(test::patience) == std::future_status::ready;
    };
    ASSERT_TRUE(game.begin_game_voice_turn("a", ""));
    EXPECT_TRUE(is_answered);
    EXPECT_TRUE(answer.get());
}

TEST_F(GameVoiceTest, TakesTheMicrophoneForAMatchAndGivesItBack) {
    companion.turn_id = "pet";
    const std::string taken = R"({"gameVoiceActive":false,"reason":"game_voice_owner"})",
                      taken_by_page = R"({"gameVoiceActive":true,"reason":"game_voice_owner"})",
                      left = R"({"gameVoiceActive":false,"reason":"game_left"})";
    game.resync_game_voice(true);
    EXPECT_THAT(take_news(), IsEmpty()) << "no match yet";
    // A page that stops listening is told that the game is left, even if no match has begun.
    game.resync_game_voice(false);
    EXPECT_THAT(take_news(), ElementsAre("key up game_left", left));

    // Three syncs in a row lead to one announcement, as the phases after game_start change nothing
    // about who owns the microphone.
    for (const GamePhase next : {GamePhase::game_start, GamePhase::in_progress, GamePhase::in_progress}) {
        phase = next;
        game.sync_game_voice_with_phase(phase);
    }
    EXPECT_THAT(take_news(), ElementsAre("speak pet", "reset game_voice_owner", taken));
    // The page's first call changes gameVoiceActive to true and is told. The second finds nothing
    // new and stays silent.
    for (int i = 0; i < 2; ++i) game.resync_game_voice(true);
    EXPECT_THAT(take_news(), ElementsAre("speak pet", "reset game_voice_owner", taken_by_page));

    ASSERT_TRUE(game.begin_game_voice_turn("a", ""));
    EXPECT_EQ(room.open(), 1u);
    take_news();
    // The end of the match closes the open turn by itself. The coach may speak again for turn a
    // first, then for the companion's turn, and the key is released before the companion hears of
    // it.
    phase = GamePhase::end_of_game;
    game.sync_game_voice_with_phase(phase);
    EXPECT_EQ(room.open(), 0u);
    EXPECT_THAT(take_news(), ElementsAre("speak a", "speak pet", "key up game_left", left));

    play();
    // The phase is still in_progress, so the missing overlay alone ends the game's hold.
    has_overlay = false;
    game.sync_game_voice_with_phase(phase);
    EXPECT_THAT(take_news(), ElementsAre("key up game_left", left)) << "the page's window has gone";
}

TEST_F(GameVoiceTest, LeadsATurnFromItsBeginningToItsText) {
    play();
    EXPECT_EQ(said(game.begin_game_voice_turn(" a ", "")), R"({"success":true,"turnId":"a"})");
    EXPECT_THAT(take_news(), ElementsAre("reset game_voice_owner", "silence a"));
    // An id that isn't the current turn's is refused and leaves the turn running, which is why a
    // can still be ended below.
    EXPECT_EQ(said(game.end_game_voice_turn("b")), "voice_input_replaced");
    // A turn counts as recorded only after it has been ended with its sound.
    EXPECT_FALSE(game.check_recorded_turn("a"));
    room.say("head", sound(1s));
    EXPECT_EQ(game.end_game_voice_turn("a").value()["durationMs"].as_u64(), 1000u);
    EXPECT_THAT(take_news(), ElementsAre("speak a"));
    EXPECT_TRUE(game.check_recorded_turn("a"));

    using enum GameVoice::Outcome;
    // Submitting is a step on the way and keeps the turn. Success finishes it, so a second success
    // finds no turn of that id any more.
    EXPECT_EQ(said(game.finish_game_voice_turn("a", submitting)), R"({"phase":"submitting","success":false})");
    EXPECT_EQ(said(game.finish_game_voice_turn("a", success)), R"({"phase":"complete","success":true})");
    EXPECT_EQ(said(game.finish_game_voice_turn("a", success)), "voice_input_replaced");

    ASSERT_TRUE(game.begin_game_voice_turn("c", ""));
    // The id of a finished turn cancels nothing, while an empty id cancels whichever turn is open.
    EXPECT_EQ(said(game.cancel_game_voice_capture("a")), R"({"success":false})");
    EXPECT_EQ(room.open(), 1u);
    EXPECT_EQ(said(game.cancel_game_voice_capture("")), R"({"success":true})");
    EXPECT_EQ(room.open(), 0u);
}

TEST_F(GameVoiceTest, RefusesTheOverlayWhatItCannotHave) {
    EXPECT_EQ(said(game.begin_game_voice_turn("a", "")), "game_left");
    play();
    EXPECT_EQ(said(game.begin_game_voice_turn(" ", "")), "缺少语音回合标识");
    is_room_recording = true;
    EXPECT_EQ(said(game.begin_game_voice_turn("a", "")), "voice_input_busy");
    is_room_recording = false;
    room.list = fail("no_sound_server");
    EXPECT_EQ(said(game.begin_game_voice_turn("a", "")), "没有找到可用的麦克风");
    // The microphone list is still broken here, so this answer also shows that the sign-in is
    // checked before the microphones.
    is_signed_in = false;
    EXPECT_EQ(said(game.begin_game_voice_turn("a", "")), "auth_required");
    EXPECT_THAT(take_news(), IsEmpty()) << "the companion keeps the microphone";
}

TEST_F(GameVoiceTest, IsSilentAfterASignOut) {
    play();
    // No turn is open yet, so only the key is released. With a turn open, the coach gets its voice
    // back and the capture is reset too.
    game.stop_game_voice_for_sign_out();
    EXPECT_THAT(take_news(), ElementsAre("key up auth_required"));
    ASSERT_TRUE(game.begin_game_voice_turn("a", ""));
    take_news();
    game.stop_game_voice_for_sign_out();
    EXPECT_EQ(room.open(), 0u);
    EXPECT_THAT(take_news(), ElementsAre("speak a", "reset auth_required", "key up auth_required"));
}

TEST_F(GameVoiceTest, ClosesTheMicrophoneOfACompanionThatMayNotListen) {
    // Each case lets a window acquire the microphone, starts turn a, then changes the companion's
    // state to `later` and asks GameVoice to silence it. The window that asked decides which rules
    // count: being blocked closes a turn of the pet's, but not one of the main window's. The
    // turn's id matters as well, since in the last case the companion is busy with b and the
    // capture of a is none of its business.
    const struct {
        const char* name;
        const char* window;
        CompanionListening later;
        bool goes_on;
    } cases[] = {
        {"nothing has changed", "companion-pet", {.turn_id = "a", .is_capturing = true}, true},
        {"it is held back", "companion-pet", {.turn_id = "a", .is_capturing = true, .is_blocked = true}, false},
        {"the main window's", "main", {.turn_id = "a", .is_capturing = true, .is_blocked = true}, true},
        {"nobody waits for it", "main", {.turn_id = "a"}, false},
        {"a friend's line", "companion-pet", {.turn_id = "b", .is_blocked = true}, true},
    };
    for (const auto& c : cases) {
        companion = {};
        EXPECT_EQ(ask(c.window, MicrophoneUse::one_turn), "");
        ASSERT_TRUE(turns.start_voice_capture("a", ""));
        companion = c.later;
        game.silence_companion();
        EXPECT_EQ(room.open(), c.goes_on ? 1u : 0u) << c.name;
        // Closes what a surviving case left open, so that the next one starts with no microphone
        // in use.
        turns.cancel_voice_capture();
    }
}

TEST_F(GameVoiceTest, ALineForFriendsIsHeardByNobodyElse) {
    EXPECT_TRUE(game.acquire_for_room());
    // Either kind of use by the companion is enough to refuse the room.
    for (const CompanionListening& busy : {CompanionListening{.is_capturing = true}, {.is_listening = true}}) {
        companion = busy;
        EXPECT_FALSE(game.acquire_for_room());
    }
    companion = {};
    play();
    ASSERT_TRUE(game.begin_game_voice_turn("a", ""));
    EXPECT_FALSE(game.acquire_for_room());
}

TEST_F(GameVoiceTest, WhatAPageHearsEndsWithIt) {
    // A failed ASSERT leaves only this lambda, not the test around it.
    const auto listen = [&](const char* window) {
        EXPECT_EQ(ask(window, MicrophoneUse::listening), "");
        ASSERT_TRUE(listening.start_voice_activity_session("s", ""));
    };
    listen("companion-pet");
    // Another page's leaving must not end what this one hears.
    game.leave_companion_page("companion-input");
    EXPECT_EQ(room.open(), 1u);
    game.leave_companion_page("companion-pet");
    EXPECT_EQ(room.open(), 0u);
    EXPECT_THAT(take_news(), ElementsAre("reset companion_page_left"));

    listen("companion-input");
    game.stop_game_voice_for_sign_out();
    EXPECT_EQ(room.open(), 0u);

    play();
    // This session belongs to the match and not to a companion page, so neither of the next two
    // calls may stop it.
    ASSERT_TRUE(game.begin_game_auto_listen("match", "", {}));
    game.silence_companion();
    game.leave_companion_page("companion-pet");
    EXPECT_EQ(room.open(), 1u) << "the coach listens";
}

TEST_F(GameVoiceTest, LetsOtherWindowsHaveTheMicrophoneOutsideMatches) {
    constexpr auto one_turn = MicrophoneUse::one_turn;
    struct Case {
        const char* window;
        MicrophoneUse use;
        CompanionListening companion;
        const char* refusal;
    };
    // The pairs show which reason wins when several apply. The pet's listening is refused as busy
    // although it is muted too, and its single turn is refused for the muting although it is
    // blocked too. A running capture stops the main window, but not a single turn of the pet's
    // own.
    const Case in_lobby[] = {
        {"main", one_turn, {}, ""},
        {"main", MicrophoneUse::listening, {}, "voice_surface_unavailable"},
        {"main", one_turn, {.is_capturing = true}, "voice_input_busy"},
        {"main", one_turn, {.is_muted = true}, "麦克风已静音，请先开启语音输入"},
        {"companion-pet", one_turn, {.is_capturing = true}, ""},
        {"companion-pet", MicrophoneUse::listening, {.is_capturing = true, .is_muted = true}, "voice_input_busy"},
        {"companion-input", MicrophoneUse::listening, {.holds_back = true}, "当前陪伴状态暂时不能自动听"},
        {"companion-input", one_turn, {.is_blocked = true}, "当前陪伴状态暂时不能录音"},
        {"companion-pet", one_turn, {.is_muted = true, .is_blocked = true}, "安静陪伴时不会录音"},
        {"companion-reply", one_turn, {}, "voice_surface_unavailable"},
        {"overlay-main", one_turn, {}, "game_left"},
    };
    for (const Case& c : in_lobby) {
        companion = c.companion;
        EXPECT_EQ(ask(c.window, c.use), c.refusal) << c.window;
    }
    companion = {};
    play();
    for (const char* window : {"main", "companion-pet"}) EXPECT_EQ(ask(window, one_turn), "game_voice_active");
    // Acquiring is refused to both windows during a match, but this check is milder and lets the
    // companion's window through.
    EXPECT_EQ(game.check_voice_surface("main").error().text(), "game_voice_active");
    EXPECT_TRUE(game.check_voice_surface("companion-pet"));
    // The match is still on, so the sign-in is asked about before the match.
    is_signed_in = false;
    EXPECT_EQ(ask("main", one_turn), "auth_required");
}

}
}
