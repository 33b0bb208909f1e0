#include "services/lcu/client_http.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/sound_server.hpp"

namespace tarnivel::test {
namespace {

struct VoiceInput : CoachedMatch {
    static Json ask_overlay(StartedProgram& program, std::string_view command, const Json& arguments) {
        return program.invoke("overlay-main", command, arguments);
    }
    static Json start_turn(StartedProgram& program) {
        ask_overlay(program, "coach_voice_control",
                    Json::object({{"payload", Json::object({{"op", "input_owner"}, {"mounted", true}})}}));
        return ask_overlay(program, "companion_voice_capture_start", Json::object({{"turnId", "t"}}));
    }
};

TEST_F(VoiceInput, HearsThePlayerUntilTheMatchEnds) {
    const SoundServer sound;
    sound.plug_in("headset", "Headset");
    sound.hum(440);
    StartedProgram program = start(Json::object());
    program.wait_for("main_ready");
    begin_match();
    program.wait_until("overlay-main", "Boolean(window.tarnivel)");
    ASSERT_TRUE(eventually([&] { return start_turn(program)["success"].as_bool() == true; }));
    EXPECT_EQ(sound.recordings(), 1u);

    client.update(lcu::resource::gameflow_phase, "EndOfGame");
    EXPECT_TRUE(eventually([&] { return sound.recordings() == 0; }));
}

}
}
