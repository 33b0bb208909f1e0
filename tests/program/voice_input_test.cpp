/*
 * Starts the program against a scripted sound server, model publisher and backend, and follows
 * speech from the microphone to what the pages show. Some tests play the part of the overlay's
 * page and call its commands by name, others press real keys and read the page's text. Where a
 * speech model is needed, a manifest with addresses, sizes and hashes is written and named in
 * TARNIVEL_SPEECH_MODELS before the program starts, and the model is then installed. Tests inside
 * a match go through play_in first, since the overlay may not record before that.
 */
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "services/lcu/client_http.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/net/scripted_server.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/sound_server.hpp"
#include "support/speech_model.hpp"

namespace tarnivel::test {
namespace {

struct VoiceInput : CoachedMatch {
    // A command that is refused comes back as a plain text, one that succeeds as an object. So the
    // tests compare the answer with a sentence in the one case and look into its fields in the
    // other.
    static Json ask_overlay(StartedProgram& program, std::string_view command, const Json& arguments = Json::object()) {
        return program.invoke("overlay-main", command, arguments);
    }
    // Until the overlay's page may record
    void play_in(StartedProgram& program) {
        // The steps build on each other: the main window, then the match, then the overlay's page.
        // ASSERT_TRUE needs a function that returns void, and when it fails it leaves only
        // play_in, not the test that called it.
        program.wait_for_main_window();
        begin_match();
        // Boolean() turns the undefined of a page that isn't set up yet into a plain false, so the
        // comparison with true just goes on waiting.
        ASSERT_TRUE(eventually(
            [&] { return program.evaluate_if_there("overlay-main", "Boolean(window.tarnivel)") == Json(true); }));
        const Json owner = Json::object({{"payload", Json::object({{"op", "input_owner"}, {"mounted", true}})}});
        // The page is announced as the owner of the input again on each attempt, so an
        // announcement that came too early does no harm. The preflight answers with a text as long
        // as it refuses.
        ASSERT_TRUE(eventually([&] {
            ask_overlay(program, "coach_voice_control", owner);
            return !ask_overlay(program, "companion_voice_input_preflight").is_text();
        }));
    }
};

// No command to stop is sent here. The recording that the command opened has to be closed by the
// program itself, on nothing but the change of phase.
TEST_F(VoiceInput, HearsThePlayerUntilTheMatchEnds) {
    const SoundServer sound;
    sound.plug_in("headset", "Headset");
    sound.hum(440);
    StartedProgram program = start(Json::object());
    play_in(program);
    EXPECT_EQ(ask_overlay(program, "companion_voice_capture_start", Json::object({{"turnId", "t"}}))["success"],
              Json(true));
    // Without this check the wait for zero recordings below would also pass if none had ever been
    // opened.
    EXPECT_EQ(sound.recordings(), 1u);

    client.update(lcu::resource::gameflow_phase, "EndOfGame");
    EXPECT_TRUE(eventually([&] { return sound.recordings() == 0; }));
}

// The model is fetched as the user's would be, but takes for speech whatever is loud.
TEST_F(VoiceInput, IsCutIntoWhatThePlayerSays) {
    const std::string model =
        read_file(source_folder() / "tests" / "platform" / "speech" / "loud_is_speech.onnx").value();
    ScriptedServer publisher;
    publisher.answer("GET /model", {.status = 200, .body = model});
    // Size and hash are taken from the very bytes that the publisher serves, so the manifest stays
    // true when the model file is replaced.
    const Json file =
        Json::object({{"url", publisher.url("/model")}, {"bytes", model.size()}, {"sha256", sha256_hex(model)}});
    // Set before start, so that the program finds the manifest in its environment, and kept by
    // this local until the test ends.
    const Variable models("TARNIVEL_SPEECH_MODELS",
                          folder.write("models.json", Json::object({{"voice_activity", file}}).to_text()).string());
    const SoundServer sound;
    sound.plug_in("headset", "Headset");
    StartedProgram program = start(Json::object());
    play_in(program);
    const Json session = Json::object({{"generation", "s"}, {"asrMode", "cloud"}});
    // Asked once too early on purpose: the refusal says that the component isn't installed yet,
    // which shows that the success two lines below is owed to the installation.
    EXPECT_EQ(ask_overlay(program, "companion_voice_activity_start", session), Json("自动听组件尚未安装"));
    EXPECT_EQ(ask_overlay(program, "companion_voice_activity_install")["modelInstalled"], Json(true));
    ASSERT_EQ(ask_overlay(program, "companion_voice_activity_start", session)["success"], Json(true));

    // The sound begins after listening has started and ends before a segment is asked for. So one
    // loud second lies between two quiet stretches, and there is something to cut on both sides.
    const std::string voice = sound.hum(440);
    EXPECT_TRUE(Scope().sleep(1s));
    sound.end(voice);
    Json heard;
    // Each attempt overwrites what was heard, and the loop ends with the one whose reason fits, so
    // the checks below look at that segment. With asrMode "cloud" it carries the audio itself.
    ASSERT_TRUE(eventually([&] {
        heard = ask_overlay(program, "companion_voice_activity_transcribe_next", session);
        return heard["reason"] == Json("cloud_segment");
    }));
    // The part before the colon is the generation given in session, here "s", so a segment can be
    // told from those of another session.
    EXPECT_TRUE(heard["segmentId"].as_text().value_or("").starts_with("s:"));
    EXPECT_TRUE(heard["audioBase64"].as_text().value_or("").starts_with("UklGR"));
}

// By the commands that the overlay's page calls while a key is held. The models are as small as they are untrue, the
// engine is the real one.
TEST_F(VoiceInput, TurnsWhatThePlayerSaysIntoATimerOfFlash) {
    ScriptedServer publisher;
    const PublishedSpeechModel model(publisher);
    const Variable models(
        "TARNIVEL_SPEECH_MODELS",
        folder.write("models.json", Json::object({{"recognition", model.manifest()}}).to_text()).string());
    const SoundServer sound;
    sound.plug_in("headset", "Headset");
    // This tone is never ended, so both calls of listen below have something to record.
    sound.hum(low_tone);
    StartedProgram program = start(Json::object());
    play_in(program);
    play(story_at(600));

    // Wraps the fields the way the command wants them: {"op": "input_prewarm"} is sent as
    // {"payload": {"op": "input_prewarm"}}.
    const auto control = [&](std::initializer_list<Json::Field> payload) {
        return ask_overlay(program, "coach_voice_control", Json::object({{"payload", Json::object(payload)}}));
    };
    const Json chinese = Json::object({{"language", "zh"}});
    // One turn of a held key: start, two seconds of sound, stop, transcribe. All three commands
    // carry the same turnId, and audio and duration are passed on just as the stop returned them.
    // The result is an object with the text, or a plain text if the transcription is refused.
    const auto listen = [&](const char* turn) {
        EXPECT_EQ(ask_overlay(program, "companion_voice_capture_start", Json::object({{"turnId", turn}}))["success"],
                  Json(true));
        EXPECT_TRUE(Scope().sleep(2s));
        const Json recording = ask_overlay(program, "companion_voice_capture_stop", Json::object({{"turnId", turn}}));
        return ask_overlay(program, "companion_local_asr_transcribe",
                           Json::object({{"turnId", turn},
                                         {"audioBase64", recording["audioBase64"]},
                                         {"durationMs", recording["durationMs"]},
                                         {"language", "zh"}}));
    };
    // The installation answers only when it is done, so its own result already says "ready" and
    // needs no waiting.
    EXPECT_EQ(ask_overlay(program, "companion_local_asr_get_status", chinese)["state"], Json("missing"));
    EXPECT_EQ(ask_overlay(program, "companion_local_asr_install", chinese)["state"], Json("ready"));

    const fs::path vocabulary =
        profile.data_folder() / "companion" / "asr" / "tarnivel-asr-zh-v2-6f16bd378457" / "Qwen3-0.6B" / "vocab.json";
    std::string damaged = read_file(vocabulary).value();
    // Only the first byte changes and the length stays as it was, so a look at the size alone
    // would not find the damage.
    damaged.front() = 'x';
    replace_file(vocabulary, damaged).value();
    // A damaged file counts as no installation at all: the answer is the sentence for a missing
    // component, not a wrong transcription. Installing again then has to repair it.
    EXPECT_EQ(listen("a"), Json("本地语音组件尚未安装"));
    EXPECT_EQ(ask_overlay(program, "companion_local_asr_install", chinese)["state"], Json("ready"));

    // The page has asked for it already, when there was no model.
    control({{"op", "input_prewarm"}, {"enabled", false}});
    // Switched off above and on again here, so that this is a new request and not a repetition of
    // the page's own.
    EXPECT_EQ(control({{"op", "input_prewarm"}, {"enabled", true}, {"language", "zh"}})["accepted"], Json(true));
    const fs::path log = profile.data_folder() / "logs" / "tarnivel.log";
    // "accepted" says only that the request was taken. The end of the warming is seen in the log
    // alone, which may not exist at first, hence the empty text in its place.
    EXPECT_TRUE(eventually([&] { return read_file(log).value_or("").contains("game ASR prewarm completed"); }));
    const Json heard = listen("b");
    EXPECT_EQ(heard["text"], Json("对面中单没闪"));
    // What was heard is handed on unchanged as a command, as the page would do. The sentence says
    // that the enemy mid laner has no Flash, and the answer notes it with an estimate of about 300
    // seconds.
    const Json answer = control({{"op", "input_command"}, {"text", heard["text"]}, {"source", "voice"}});
    EXPECT_EQ(answer["success"], Json(true)) << answer.to_text();
    EXPECT_EQ(answer["message"], Json("已记录敌方中单闪现，按已知信息估算约300秒。"));
}

// With the real page, keys and microphone
TEST_F(VoiceInput, ShowsATimerOfFlashWhenThePlayerSpeaks) {
    // The same sentence is spoken twice, first while a key is held and then with the microphone
    // open all the time. The second way needs the voice_activity model as well, because no key
    // marks where the speech begins and ends. The test installs only the recognition, so the
    // program has to fetch the other by itself.
    ScriptedServer publisher;
    const PublishedSpeechModel model(publisher);
    const std::string activity =
        read_file(source_folder() / "tests" / "platform" / "speech" / "loud_is_speech.onnx").value();
    publisher.answer("GET /model", {.status = 200, .body = activity});
    const Json activity_file =
        Json::object({{"url", publisher.url("/model")}, {"bytes", activity.size()}, {"sha256", sha256_hex(activity)}});
    const Json files = Json::object({{"recognition", model.manifest()}, {"voice_activity", activity_file}});
    const Variable models("TARNIVEL_SPEECH_MODELS", folder.write("models.json", files.to_text()).string());
    const SoundServer sound;
    sound.plug_in("headset", "Headset");
    StartedProgram program = start(Json::object());
    play_in(program);
    const ScriptedGameWindow window({0, 40, 1280, 720}, display.name());
    // The game's window has to have the focus before a key is pressed, as it would while somebody
    // plays.
    ASSERT_TRUE(window.wait_for("focused"));
    play(story_at(600));
    const Json chinese = Json::object({{"language", "zh"}});
    ASSERT_EQ(ask_overlay(program, "companion_local_asr_install", chinese)["state"], Json("ready"));

    const auto speak = [&] {
        const std::string voice = sound.hum(low_tone);
        EXPECT_TRUE(Scope().sleep(2s));
        sound.end(voice);
    };
    // Kept as the text of an expression, so that it can be waited for and, with "!" put before it,
    // also for its opposite.
    const std::string answer = "document.body.innerText.includes('已记录敌方中单闪现，按已知信息估算约300秒。')";
    // The key goes down before the tone begins and up after it has ended, so the recording holds
    // all of it.
    display.press_key('v');
    speak();
    display.release_key('v');
    program.wait_until("overlay-main", answer);
    program.wait_until("overlay-main", R"(/\d:\d\d/.test(
        document.querySelector("[data-surface=flash-timers]")?.textContent ?? ""))");

    // The first answer has to be gone before the second is waited for, or the last line would be
    // content with the old one.
    program.wait_until("overlay-main", "!" + answer);
    const Json by_itself = Json::object({{"payload", Json::object({{"voiceInputMode", "real_time"}})}});
    program.invoke("main", "settings_update_visuals", by_itself);
    // Nobody holds a key now, so the open recording shows that the new mode is at work. What is
    // spoken before that would be lost.
    EXPECT_TRUE(eventually([&] { return sound.recordings() == 1; }));
    speak();
    program.wait_until("overlay-main", answer);
}

// The same with a question: what he is heard to say is there first, then the answer.
TEST_F(VoiceInput, AnswersWhatThePlayerAsks) {
    ScriptedServer publisher;
    // The pieces are joined as they are, each with its own leading space, and give "When is the
    // next dragon?".
    const PublishedSpeechModel model(publisher, {"When", " is", " the", " next", " dragon", "?"});
    const Json files = Json::object({{"recognition", model.manifest()}});
    const Variable models("TARNIVEL_SPEECH_MODELS", folder.write("models.json", files.to_text()).string());
    ScriptedBackend backend;
    // The ids are copied from the request, so the plan belongs to the question that was asked. It
    // names only the kind of question and the objective; the seconds in the answer are worked out
    // by the program.
    backend.answer_with("POST /api/coach/live-question", [](const Json& request) {
        return Json::object({{"schemaVersion", "live_question_plan_v2"},
                             {"requestId", request["requestId"]},
                             {"snapshotId", request["snapshotId"]},
                             {"plan", parsed(R"({"family": "objective_timer", "objective": "dragon"})")}});
    });
    const SoundServer sound;
    sound.plug_in("headset", "Headset");
    StartedProgram program = start(parsed(R"({"clientLocale": "en-US", "activeVisualConfig":
        {"coachVoiceEnabled": true, "liveQuestionAnswersEnabled": true, "volume": 50}})"));
    play_in(program);
    const ScriptedGameWindow window({0, 40, 1280, 720}, display.name());
    ASSERT_TRUE(window.wait_for("focused"));
    // At 250 seconds of the match the first dragon, due at 300, is 300 - 250 = 50 seconds away,
    // which is the number waited for below.
    play(story_at(250));
    ASSERT_EQ(ask_overlay(program, "companion_local_asr_install", Json::object({{"language", "en"}}))["state"],
              Json("ready"));

    display.press_key('v');
    const std::string voice = sound.hum(low_tone);
    EXPECT_TRUE(Scope().sleep(2s));
    sound.end(voice);
    display.release_key('v');
    program.wait_until("overlay-main", "document.body.innerText.includes('When is the next dragon?')");
    program.wait_until("overlay-main", "document.body.innerText.includes('Dragon in 50 seconds')");
    EXPECT_EQ(backend.times_seen("POST /api/coach/live-question"), 1);
    const fs::path log = profile.data_folder() / "logs" / "tarnivel.log";
    // The log is read afresh on each attempt. Both lines have to be in it at the end, in whichever
    // order they were written.
    EXPECT_TRUE(eventually([&] {
        const std::string lines = read_file(log).value_or("");
        return lines.contains("live question timing") && lines.contains("coach voice receipt");
    }));
}

// Outside matches, on the page of his reminders
TEST_F(VoiceInput, WritesDownWhatThePlayerWantsToBeRemindedOf) {
    ScriptedServer publisher;
    const PublishedSpeechModel model(publisher, {"Remind", " me", " to", " ward", " at", " six"});
    const Json files = Json::object({{"recognition", model.manifest()}});
    const Variable models("TARNIVEL_SPEECH_MODELS", folder.write("models.json", files.to_text()).string());
    const SoundServer sound;
    sound.plug_in("headset", "Headset");
    StartedProgram program = start(parsed(R"({"clientLocale": "en-US"})"));
    program.wait_for_main_window();
    // press says whether there is a button with exactly this text, and clicks it if so. Used with
    // wait_until it is tried until the button appears and clicked just once, as the wait ends with
    // the first true. The last "true" only gives evaluate a value to return.
    program.evaluate("main", R"(window.press = (text) => {
        const button = [...document.querySelectorAll(".say-reminder button")].find((each) => each.innerText === text);
        button?.click();
        return !!button;
    }; location.hash = "/reminders"; true)");
    // Without a model the button leads to the settings instead of recording. The same button is
    // pressed again below, once the model is ready.
    program.wait_until("main", "press('Say it')");
    program.wait_until("main", "location.hash.endsWith('/settings/voice-input')");  // there it can be downloaded
    ASSERT_EQ(program.invoke("main", "companion_local_asr_install", Json::object({{"language", "en"}}))["state"],
              Json("ready"));
    program.evaluate("main", "location.hash = '/reminders'; true");
    // The tone is already there when the recording starts and is never ended. The two seconds
    // count from the moment the page offers "That's all", which shows that it is recording.
    const std::string voice = sound.hum(low_tone);
    program.wait_until("main", "press('Say it')");
    program.wait_until("main", "document.querySelector('.say-reminder').innerText.includes(\"That's all\")");
    EXPECT_TRUE(Scope().sleep(2s));
    program.evaluate("main", "press(\"That's all\")");
    // Only the beginning is compared, so what follows "ward" is left open.
    program.wait_until("main",
                       "document.querySelector('.say-reminder textarea').value.startsWith('Remind me to ward')");
}

}
}
