/*
 * Sends input_prewarm requests to a room that manages a VoiceInput and compares the answers, so
 * that the window, the type of enabled and the language are each seen to be checked.
 */
#include <gmock/gmock.h>
#include "coach/voice/voice_room.hpp"
#include "services/voice/voice_input.hpp"

namespace tarnivel::coach {
namespace {

TEST(InputPrewarm, IsSwitchedByTheOverlayInALanguageOfItsOwn) {
    VoiceRoom room;
    voice::VoicePorts ports;
    ports.words_to_expect = [] { return std::string(); };
    room.application.managed().manage(std::make_shared<voice::VoiceInput>(room.context, ports));
    struct Case {
        const char *payload, *answer, *window = "overlay-main";
    };
    // Only text is held against the known languages: "fr" is refused, while the number 7 is
    // accepted just as "zh" is.
    const Case cases[] = {
        {R"("enabled": true)", "voice_surface_unavailable", "main"},
        {R"("enabled": 1)", "invalid_input_prewarm"},
        {R"("enabled": true, "language": "fr")", "invalid_input_prewarm_language"},
        {R"("enabled": true, "language": 7)", R"({"accepted":true})"},
        {R"("enabled": true, "language": "zh")", R"({"accepted":true})"},
        {R"("enabled": false)", R"({"accepted":true})"},
    };
    for (const auto& [payload, answer, window] : cases)
        EXPECT_EQ(room.ask(parsed(fmt::format(R"({{"op": "input_prewarm", {}}})", payload)), window), answer);
}

}
}
