/*
 * Opens a voice room in a running match, speaks while a key is held, and checks what reaches the
 * scripted backend as a message. The words come from a local model in one test and from the
 * backend's own transcription in the other. The fixture prepares the room's answers and the
 * microphone, play_in brings up match, game window and room in this order, and
 * speak_holding_the_key makes one recording. Messages are counted by the request line kept in the
 * fixture, which also serves to answer them.
 */
#include "support/backend/scripted_backend.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/sound_server.hpp"
#include "support/speech_model.hpp"

// What the player says in the game, for friends to read.
namespace tarnivel::test {
namespace {

struct SpokenLines : CoachedMatch {
    // Members are initialized before this body runs, so message, end, backend and sound can be
    // used here although they are declared further down. The answers are in place before a program
    // starts.
    SpokenLines() {
        backend.answer("POST /api/voice-rooms", parsed(R"({"room_id": "v1", "host_secret": "h", "share_code": "3KD8",
                                                           "share_url": "https://share.example/v1"})"));
        backend.answer("GET /api/voice-rooms/blocked-terms", parsed(R"({"terms": ["xyz"], "version": "2"})"));
        backend.answer("POST /api/voice-rooms/v1/heartbeat", Json::object());
        backend.answer(message, Json::object());
        backend.answer(end, Json::object());
        sound.plug_in("headset", "Headset");
    }
    void play_in(StartedProgram& program) {
        program.wait_for_main_window();
        begin_match();
        // The window is made only when the match has begun, hence the optional. Keys are pressed
        // later, when it has the focus.
        window.emplace(Bounds{0, 40, 1280, 720}, display.name());
        ASSERT_TRUE(window->wait_for("focused"));
        play(story_at(600));
        ASSERT_EQ(program.invoke("main", "voice_room_start", parsed(R"({"name": "Friends"})"))["success"], Json(true));
    }
    static Json room(StartedProgram& program) { return program.invoke("main", "voice_room_status")["room"]; }
    // Waits for the room's own word at both ends: the tone starts when the recording runs and
    // stops when it is over, so no part of the recording depends on how fast the key is noticed.
    // Whatever is passed as meanwhile happens after two seconds, with the key still down.
    void speak_holding_the_key(
        StartedProgram& program, const std::function<void()>& meanwhile = [] {}) {
        display.press_key('x');
        EXPECT_TRUE(eventually([&] { return room(program)["recording"] == Json(true); }));
        const std::string voice = sound.hum(low_tone);
        EXPECT_TRUE(Scope().sleep(2s));
        meanwhile();
        display.release_key('x');
        EXPECT_TRUE(eventually([&] { return room(program)["recording"] == Json(false); }));
        sound.end(voice);
    }

    const std::string message = "POST /api/voice-rooms/v1/messages", end = "DELETE /api/voice-rooms/v1";
    ScriptedBackend backend;
    const SoundServer sound;
    std::optional<ScriptedGameWindow> window;
};

TEST_F(SpokenLines, AreSentAsTextUnlessThePlayerWrites) {
    ScriptedServer publisher;
    const PublishedSpeechModel model(publisher);
    const Variable models(
        "TARNIVEL_SPEECH_MODELS",
        folder.write("models.json", Json::object({{"recognition", model.manifest()}}).to_text()).string());
    StartedProgram program = start(Json::object());
    program.wait_for_main_window();
    ASSERT_EQ(program.invoke("main", "companion_local_asr_install", parsed(R"({"language": "zh"})"))["state"],
              Json("ready"));
    play_in(program);
    constexpr unsigned long enter = 0xff0d;
    // Enter while the key is held means that the player has begun to write, so what he says is
    // dropped. The count is taken after the recording has ended.
    speak_holding_the_key(program, [&] {
        display.press_key(enter);
        display.release_key(enter);
    });
    EXPECT_EQ(backend.times_seen(message), 0);
    // A second Enter ends the writing. Without it the next recording would fall into the same
    // case.
    display.press_key(enter);
    display.release_key(enter);

    speak_holding_the_key(program);
    ASSERT_TRUE(backend.wait_for(message));
    // The loop checks nothing if there is no message, so the wait before it and the count after it
    // belong to the test: one message, with this text.
    for (const ServerRequest& request : backend.seen())
        if (request.path().ends_with("/messages")) {
            EXPECT_EQ(parsed(request.body)["text"], Json("对面中单没闪"));
        }
    EXPECT_EQ(backend.times_seen(message), 1);
    // Signing out has to close the room too: the backend is told by the DELETE, and the program
    // goes back to idle.
    program.invoke("main", "auth_clear_session");
    ASSERT_TRUE(backend.wait_for(end));
    EXPECT_EQ(room(program)["status"], Json("idle"));
}

TEST_F(SpokenLines, AreReadByTheServiceWhereThereIsNoModel) {
    backend.answer("GET /api/asr/status", parsed(R"({"available": true})"));
    // Only a space is heard, which counts as silence: no message, and no error either.
    backend.answer("POST /api/asr", parsed(R"({"text": " "})"));
    StartedProgram program = start(parsed(R"({"clientLocale": "en-US"})"));
    play_in(program);
    // The blocked terms arrive on their own time. Speaking before version "2" is known could let
    // "xyz" through.
    ASSERT_TRUE(eventually([&] { return room(program)["blockedTermsVersion"] == Json("2"); }));
    speak_holding_the_key(program);
    ASSERT_TRUE(backend.wait_for("POST /api/asr"));
    // Gives an error the time to appear, since there is no event to wait for when nothing is to
    // happen.
    EXPECT_TRUE(Scope().sleep(500ms));
    EXPECT_EQ(room(program)["lastError"], Json("")) << "nobody has spoken";
    // The term is found although spaces surround it. The player is told, and the count of messages
    // is still zero, for the silence before as well.
    backend.answer("POST /api/asr", parsed(R"({"text": " xyz "})"));
    speak_holding_the_key(program);
    program.wait_until("overlay-main", "document.body.innerText.includes('Not sent. Say it in other words.')");
    EXPECT_EQ(backend.times_seen(message), 0);
    backend.answer("POST /api/asr", parsed(R"({"text": " Dragon "})"));
    speak_holding_the_key(program);
    ASSERT_TRUE(backend.wait_for(message));
    EXPECT_EQ(program.invoke("main", "voice_room_control", parsed(R"({"action": "stop"})"))["success"], Json(true));
}

}
}
