#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "services/lcu/client_http.hpp"
#include "support/net/scripted_server.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/sound_server.hpp"

namespace tarnivel::test {
namespace {

struct VoiceInput : CoachedMatch {
    static Json ask_overlay(StartedProgram& program, std::string_view command, const Json& arguments = Json::object()) {
        return program.invoke("overlay-main", command, arguments);
    }
    // Until the overlay's page may record
    void play_in(StartedProgram& program) {
        program.wait_for("main_ready");
        begin_match();
        ASSERT_TRUE(eventually(
            [&] { return program.evaluate_if_there("overlay-main", "Boolean(window.tarnivel)") == Json(true); }));
        const Json owner = Json::object({{"payload", Json::object({{"op", "input_owner"}, {"mounted", true}})}});
        ASSERT_TRUE(eventually([&] {
            ask_overlay(program, "coach_voice_control", owner);
            return !ask_overlay(program, "companion_voice_input_preflight").is_text();
        }));
    }
};

TEST_F(VoiceInput, HearsThePlayerUntilTheMatchEnds) {
    const SoundServer sound;
    sound.plug_in("headset", "Headset");
    sound.hum(440);
    StartedProgram program = start(Json::object());
    play_in(program);
    EXPECT_EQ(ask_overlay(program, "companion_voice_capture_start", Json::object({{"turnId", "t"}}))["success"],
              Json(true));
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
    const Json file =
        Json::object({{"address", publisher.url("/model")}, {"size", model.size()}, {"sha256", sha256_hex(model)}});
    const Variable models("TARNIVEL_SPEECH_MODELS",
                          folder.write("models.json", Json::object({{"voice_activity", file}}).to_text()).string());
    const SoundServer sound;
    sound.plug_in("headset", "Headset");
    StartedProgram program = start(Json::object());
    play_in(program);
    const Json session = Json::object({{"generation", "s"}, {"asrMode", "cloud"}});
    EXPECT_EQ(ask_overlay(program, "companion_voice_activity_start", session), Json("自动听组件尚未安装"));
    EXPECT_EQ(ask_overlay(program, "companion_voice_activity_install")["modelInstalled"], Json(true));
    ASSERT_EQ(ask_overlay(program, "companion_voice_activity_start", session)["success"], Json(true));

    const std::string voice = sound.hum(440);
    EXPECT_TRUE(Scope().sleep(1s));
    sound.end(voice);
    Json heard;
    ASSERT_TRUE(eventually([&] {
        heard = ask_overlay(program, "companion_voice_activity_transcribe_next", session);
        return heard["reason"] == Json("cloud_segment");
    }));
    EXPECT_EQ(heard["segmentId"], Json("s:1"));
    EXPECT_TRUE(heard["audioBase64"].as_text().value_or("").starts_with("UklGR"));
}

}
}
