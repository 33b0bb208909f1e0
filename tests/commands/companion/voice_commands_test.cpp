/*
 * Drives voice input through its commands, with a sound server to record from and ports that note
 * when the coach falls silent and speaks again. A companion turn goes from start to stop to
 * complete, and its phase is read from the runtime store. Which window asks matters as much as the
 * turn: the main, pet and reply windows are treated differently, and during a match the overlay
 * may use the microphone while the main window is refused.
 */
#include <gmock/gmock.h>
#include "commands/companion/companion_voice.hpp"
#include "services/bridge/gameflow.hpp"
#include "support/commands/command_test.hpp"
#include "support/parsed.hpp"
#include "support/sound_server.hpp"

namespace tarnivel::commands {
namespace {

using testing::ElementsAre;

class VoiceCommands : public test::CommandTest {
protected:
    VoiceCommands() {
        sign_in("t");
        // VoiceInput is managed before the commands are added and used. Its ports capture the
        // fixture: the companion port returns a copy of `listening` at each call, so a test can
        // change that member between two commands.
        application.managed().manage(std::make_shared<voice::VoiceInput>(
            context,
            voice::VoicePorts{
                .pause_coach = [this](std::string_view id) { coach.push_back(fmt::format("silent for {}", id)); },
                .resume_coach = [this](std::string_view id) { coach.push_back(fmt::format("speaks after {}", id)); },
                .words_to_expect = [] { return ""; },
                .companion = [this] { return listening; },
                .reset_companion_capture = [](std::string_view) {},
                .is_voice_room_recording = [] { return false; }}));
        add_voice_capture_commands(registry, context);
        add_automatic_listening_commands(registry, context);
        add_microphone_commands(registry, context);
        add_local_speech_commands(registry, context);
    }

    void sign_in(const char* token) {
        settings.store_setting_value("authSession", Json::object({{"token", token}})).value();
    }
    // Only an answer that starts with a brace is parsed. Refusals are plain text and are kept as a
    // JSON string, so both kinds can be compared in the same way.
    Json ask(std::string command, std::string_view arguments = "{}", const std::string& window = "main") {
        const std::string answer = call(std::move(command), arguments, window);
        return answer.starts_with('{') ? parsed(answer) : Json(answer);
    }
    // Takes a new snapshot at each call, so it shows the phase after the last command.
    Json audio() { return companion::companion_runtime_store(state).to_json()["audioIngress"]; }

    test::SoundServer sound;
    std::vector<std::string> coach;
    voice::CompanionListening listening;
};

TEST_F(VoiceCommands, LeadTheCompanionThroughATurn) {
    sound.plug_in("headset", "Headset");
    sound.hum(440);
    // The first sound takes a moment, and nobody tells of it.
    Duration said = 0ms;
    // A stop succeeds only once some sound was recorded, so the whole turn is tried again, each
    // time waiting 50 ms longer. The coach's notes are cleared at the start of each try; otherwise
    // failed tries would show up in the check at the end.
    ASSERT_TRUE(test::eventually([&] {
        coach.clear();
        EXPECT_EQ(ask("companion_voice_capture_start", R"({"turnId": " a "})")["turnId"], Json("a"));
        EXPECT_EQ(audio()["capturePhase"], Json("recording"));
        EXPECT_EQ(sound.recordings(), 1u);
        clock.advance(1s);
        return Scope().sleep(said += 50ms) &&
               ask("companion_voice_capture_stop", R"({"turnId": "a"})")["success"].as_bool() == true;
    }));
    // Stopping closes the recording but not the turn, which stays in transcribing until it is
    // completed.
    EXPECT_EQ(sound.recordings(), 0u);
    EXPECT_EQ(audio()["capturePhase"], Json("transcribing"));
    // Another turn's id is told that this recording has already ended, and turn "a" is left as it
    // was.
    EXPECT_EQ(ask("companion_voice_capture_complete", R"({"turnId": "b"})"), Json("这次录音已经结束"));
    // Without "success" the turn only moves on to submitting. The second call, with success true,
    // finishes it and sets the capture back to idle.
    EXPECT_EQ(ask("companion_voice_capture_complete", R"({"turnId": "a"})")["phase"], Json("submitting"));
    EXPECT_EQ(ask("companion_voice_capture_complete", R"({"turnId": "a", "success": true})")["phase"],
              Json("complete"));
    EXPECT_EQ(audio()["capturePhase"], Json("idle"));
    EXPECT_EQ(audio()["lastTransitionReason"], Json("voice_capture_submitted"));
    EXPECT_THAT(coach, ElementsAre("silent for a", "speaks after a"));
}

TEST_F(VoiceCommands, EndWhatTheCompanionIsSaying) {
    companion::RuntimeStore& store = companion::companion_runtime_store(state);
    sound.plug_in("headset", "Headset");
    companion::store_apply_reply_downlink(store, parsed(R"({"itemId": "a", "text": "It's quiet here."})"));
    // The capture never names the reply "a". Starting it is enough to end the playback, and the
    // reason is stored with the reply.
    ask("companion_voice_capture_start", R"({"turnId": "b"})");
    EXPECT_EQ(store.to_json()["session"]["reply"]["lastPlaybackEndReason"], Json("voice_capture_started"));
}

TEST_F(VoiceCommands, SayWhyNobodyIsHeard) {
    EXPECT_EQ(ask("companion_voice_capture_start", R"({"turnId": "a"})"), Json("没有找到可用的麦克风"));
    EXPECT_EQ(audio()["preflightStatus"], Json("no_input_device"));
    // The preflight gives a missing microphone as data in a normal answer, where the start above
    // is refused with a text.
    const Json check = ask("companion_voice_input_preflight");
    EXPECT_EQ(check["compatibilityCode"], Json(3));
    EXPECT_EQ(check["canAttemptCapture"], Json(false));
    // The reply window may not capture at all. It gets this bare code in either language, as the
    // check after the change of locale shows.
    EXPECT_EQ(ask("companion_voice_capture_start", R"({"turnId": "a"})", "companion-reply"),
              Json("voice_surface_unavailable"));

    // In English a refusal carries a code before its text. The preflight's message has the text
    // alone.
    settings.store_setting_value("clientLocale", "en-US").value();
    EXPECT_EQ(ask("companion_voice_capture_start", R"({"turnId": "a"})"),
              Json("voice_input_no_device: No usable microphone was found."));
    EXPECT_EQ(ask("companion_voice_input_preflight")["message"], Json("No usable microphone was found."));
    EXPECT_EQ(ask("companion_voice_activity_start", R"({"generation": "a", "language": "fr"})", "companion-pet"),
              Json("voice_input_error: Voice input failed. Please try again."));
    const auto start = [&](const char* window) {
        return ask("companion_voice_capture_start", R"({"turnId": "a"})", window);
    };
    EXPECT_EQ(start("companion-reply"), Json("voice_surface_unavailable"));
    listening.is_blocked = true;
    EXPECT_EQ(start("companion-pet"), Json("voice_input_error: The companion can't listen right now."));
    // Both flags are set now, and the text for muted wins over the one for blocked.
    listening.is_muted = true;
    EXPECT_EQ(start("companion-pet"),
              Json("voice_input_error: The companion keeps quiet, so it doesn't listen. Let it speak again first."));
}

// Its microphone closes, and the page that listens only learns of it.
TEST_F(VoiceCommands, QuietStaysWhenListeningEnds) {
    companion::RuntimeStore& store = companion::companion_runtime_store(state);
    companion::store_audio_control(store, parsed(R"({"voiceMode": "live", "listening": true})"));
    companion::store_audio_control(store, parsed(R"({"muted": true})"));
    const char* const session = R"({"generation": "a"})";
    // The refusal says that this automatic listening has already ended.
    EXPECT_EQ(ask("companion_voice_activity_transcribe_next", session, "companion-pet"), Json("这次自动听已经结束"));
    // Stopping without a next mode leaves the mute alone. Only the later stop, which names "ptt"
    // as the next mode, lifts it.
    ask("companion_voice_activity_stop", session, "companion-pet");
    EXPECT_EQ(audio()["muted"], Json(true));
    ask("companion_voice_activity_stop", R"({"nextVoiceMode": "ptt"})", "companion-pet");
    EXPECT_EQ(audio()["muted"], Json(false));
}

TEST_F(VoiceCommands, ALookAtTheMicrophoneKeepsWhatIsKnownOfIt) {
    sound.plug_in("headset", "Headset");
    EXPECT_EQ(ask("companion_voice_input_preflight")["status"], Json("device_available"));
    ask("companion_voice_capture_start", R"({"turnId": "a"})");
    ask("companion_voice_capture_cancel");
    // The capture that was started and cancelled proved the microphone works. A later preflight
    // must keep that and not fall back to knowing only that a device is there.
    EXPECT_EQ(ask("companion_voice_input_preflight")["captureReady"], Json(true));
    EXPECT_EQ(ask("companion_voice_input_device_catalog")["devices"][1]["label"], Json("Headset"));

    // The overlay is served only during a match and the main window only outside one, so the
    // change of phase turns both answers round.
    EXPECT_EQ(ask("companion_voice_input_preflight", "{}", "overlay-main"), Json("game_left"));
    bridge::set_gameflow_phase(state, "InProgress", "ws");
    // What the companion learned of the microphone is not carried over to the overlay.
    EXPECT_EQ(ask("companion_voice_input_preflight", "{}", "overlay-main")["captureReady"], Json(false));
    EXPECT_EQ(ask("companion_voice_input_preflight"), Json("game_voice_active"));
}

TEST_F(VoiceCommands, LeaveAPlayerOfAMatchAlone) {
    sound.plug_in("headset", "Headset");
    bridge::set_gameflow_phase(state, "InProgress", "ws");
    application.create_window({.label = "overlay-main"}).value();
    voice::GameVoice& game = application.managed().get<voice::VoiceInput>().game;
    // The match and the overlay window are set up before this, so that the game's voice finds both
    // when it is brought in line.
    game.resync_game_voice(true);
    EXPECT_EQ(ask("companion_voice_capture_start", R"({"turnId": "g"})", "overlay-main")["success"], Json(true));
    // The main window can't end the overlay's turn although it knows the id. Stopping is refused,
    // cancelling answers with success false, and the recording goes on.
    EXPECT_EQ(ask("companion_voice_capture_stop", R"({"turnId": "g"})"), Json("game_voice_active"));
    EXPECT_EQ(ask("companion_voice_capture_cancel"), parsed(R"({"success": false})"));
    EXPECT_EQ(sound.recordings(), 1u);
    // This asks for the local speech component to be prepared first, so the overlay got past the
    // check for a match.
    EXPECT_EQ(ask("companion_voice_activity_start", R"({"generation": "s"})", "overlay-main"),
              Json("请先准备本地语音组件"));
    EXPECT_EQ(ask("companion_voice_capture_cancel", "{}", "overlay-main")["success"], Json(true));
    EXPECT_EQ(sound.recordings(), 0u);
}

TEST_F(VoiceCommands, ReadOnlyWhatWasSaidInThisTurn) {
    const auto read = [&](std::string_view turn, const std::string& window, std::string_view language = "zh") {
        return ask(
            "companion_local_asr_transcribe",
            fmt::format(R"({{"turnId": "{}", "audioBase64": "?", "durationMs": 1, "language": "{}"}})", turn, language),
            window);
    };
    // The language is checked first, then the turn's id, then whether that turn is open. "fr" is
    // refused although no turn is open yet.
    EXPECT_EQ(read("a", "main", "fr"), Json("请选择中文或英文语音识别"));
    EXPECT_EQ(read(" ", "main"), Json("缺少语音回合标识"));
    EXPECT_EQ(read("a", "main"), Json("这次录音已经结束"));
    // Puts turn "a" straight into transcribing, the phase in which its recording may be read,
    // without using a microphone.
    companion::companion_runtime_store(state).change([](companion::RuntimeRecord& record, std::uint64_t) {
        record.audio.start_voice_capture("a", {});
        record.audio.set_capture_phase("a", companion::AudioIngress::Phase::transcribing, "", {});
    });
    EXPECT_EQ(read("b", "main"), Json("这次录音已经结束"));
    // "?" is no recording, so a complaint about its format shows that all the earlier checks were
    // passed.
    EXPECT_EQ(read("a", "main"), Json("录音格式无法识别")) << "and so it was read";
    EXPECT_EQ(read("a", "overlay-main"), Json("game_left"));

    bridge::set_gameflow_phase(state, "InProgress", "ws");
    EXPECT_EQ(read("a", "main"), Json("game_voice_active"));
    application.managed().get<voice::VoiceInput>().game.resync_game_voice(true);
    // Turn "a" was opened for the companion, not for the game, so the overlay is told that its
    // input was replaced.
    EXPECT_EQ(read("a", "overlay-main"), Json("voice_input_replaced"));
}

}
}
