/*
 * Checks when the program records from the microphone, by counting the recordings at a sound
 * server of the test's own. The fixture serves a small speech model, plugs in a headset and starts
 * the program signed in; listens() then brings the companion to the point of recording. From there
 * the tests lock the desktop, close the companion, end its pages, mute it or sign out, and wait
 * until no recording is left. The last test makes the model's download fail and reads what the
 * player is told.
 */
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "support/login/scripted_login.hpp"
#include "support/net/scripted_server.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/started_program.hpp"
#include "support/sound_server.hpp"

// When the companion may hear the player. His desktop and his microphone are the test's own.
namespace tarnivel::test {
namespace {

class CompanionHearing : public testing::Test {
protected:
    CompanionHearing() {
        const std::string model =
            read_file(source_folder() / "tests" / "platform" / "speech" / "loud_is_speech.onnx").value();
        // The size and the hash in the list are taken from the very bytes that are served, so the
        // download matches its description.
        publisher.answer("GET /model", {.status = 200, .body = model});
        const Json file =
            Json::object({{"url", publisher.url("/model")}, {"bytes", model.size()}, {"sha256", sha256_hex(model)}});
        // Has to be set before the program starts, because a process gets its environment at its
        // start. That is why both this and the program are optional members, filled here in order.
        models.emplace("TARNIVEL_SPEECH_MODELS",
                       folder.write("models.json", Json::object({{"voice_activity", file}}).to_text()).string());
        sound.plug_in("headset", "Headset");
        profile.store_settings(signed_in);
        program.emplace(profile, display,
                        StartedProgram::Options{.environment = {{"TARNIVEL_COMPANION_NATIVE_WINDOW_ENABLED", "1"}}});
        program->wait_for_main_window();
    }

    Json invoke(std::string_view command, std::string_view arguments = "{}", std::string_view window = "main") {
        return program->invoke(window, command, parsed(arguments));
    }
    // Without a key
    bool listens() {
        // Opens the companion, waits until its page has the program's script interface, and then
        // repeats install and start until the start succeeds. The answer of install is ignored, as
        // a failure shows in the start that follows. At the end there must be exactly one
        // recording, so a second one left running fails as well.
        EXPECT_EQ(invoke("companion_open_native_window")["success"], Json(true));
        return eventually([&] {
                   return program->evaluate_if_there("companion-pet", "Boolean(window.tarnivel)") == Json(true);
               }) &&
               eventually([&] {
                   invoke("companion_voice_activity_install", "{}", "companion-pet");
                   return invoke("companion_voice_activity_start", R"({"generation": "s", "asrMode": "cloud"})",
                                 "companion-pet")["success"] == Json(true);
               }) &&
               sound.recordings() == 1;
    }
    bool falls_silent() {
        return eventually([&] { return sound.recordings() == 0; });
    }

    const Json signed_in = parsed(R"({"authSession": {"token": "t", "user": "Lena"}, "clientLocale": "en-US"})");
    Display display{1920, 1080};
    Profile profile;
    TemporaryFolder folder;
    ScriptedServer publisher;
    std::optional<Variable> models;
    SoundServer sound;
    ScriptedLogin login;
    // Declared last and so destroyed first, while the servers, the folder and the display that it
    // uses still exist.
    std::optional<StartedProgram> program;
};

TEST_F(CompanionHearing, NobodyIsHeardWhoDoesNotKnowIt) {
    ASSERT_TRUE(listens());
    login.set(true, true);
    EXPECT_TRUE(falls_silent()) << "he has locked his desktop";
    login.set(true, false);

    // Each way of falling silent begins with a new recording, so that the silence can be put down
    // to that one cause.
    ASSERT_TRUE(listens());
    invoke("companion_close_native_window");
    EXPECT_TRUE(falls_silent());

    ASSERT_TRUE(listens());
    // With its web processes gone no page can ask for the recording to stop, so the program must
    // end it by itself.
    program->end_web_processes();
    EXPECT_TRUE(falls_silent());
}

TEST_F(CompanionHearing, QuietIsKeptAndSaid) {
    const auto be_quiet = [&](bool quiet) {
        // The doubled braces are format's way of writing single ones; the flag is printed as true
        // or false, which is valid JSON.
        const Json answer = invoke("companion_audio_control_apply",
                                   fmt::format(R"({{"payload": {{"muted": {}}}}})", quiet), "companion-pet");
        EXPECT_EQ(answer["audioIngress"]["muted"], Json(quiet));
    };
    ASSERT_TRUE(listens());
    be_quiet(true);
    EXPECT_TRUE(falls_silent());
    // Being muted also blocks a recording that is asked for expressly, and the refusal comes back
    // as a text that names the way out.
    EXPECT_EQ(invoke("companion_voice_capture_start", R"({"turnId": "t"})", "companion-pet"),
              Json("voice_input_error: The companion keeps quiet, so it doesn't listen. Let it speak again first."));
    be_quiet(false);
    EXPECT_EQ(invoke("companion_voice_capture_start", R"({"turnId": "t"})", "companion-pet")["success"], Json(true));
    EXPECT_EQ(sound.recordings(), 1u);
    // Signing out ends even a recording that was started on request.
    invoke("auth_clear_session");
    EXPECT_TRUE(falls_silent());
}

TEST_F(CompanionHearing, WhoIsNotHeardLearnsWhy) {
    // Replaces the fixture's good answer before the companion is opened, so the model can't be
    // fetched.
    publisher.answer("GET /model", {.status = 404});
    ASSERT_EQ(invoke("companion_open_native_window")["success"], Json(true));
    program->wait_until("companion-pet", "!!document.querySelector('.figure-place')");
    // As the menu does
    program->evaluate("main", "tarnivel.emit('tarn:companion-wish', [{listens: true}]), true");
    // Gives an empty text while there is no status element, so the polling simply goes on until
    // the message appears.
    constexpr std::string_view said = "document.querySelector('[role=status]')?.textContent ?? ''";
    EXPECT_TRUE(eventually([&] {
        return program->evaluate_if_there("companion-input", said) ==
               Json("Listening without a key needs a small download, which failed.");
    }));
}

}
}
