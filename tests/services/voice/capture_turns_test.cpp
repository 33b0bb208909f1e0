/*
 * Records turns with CaptureTurns from a scripted microphone and checks what a completed turn
 * hands over. A turn is started under an id, sound is put into the room, the manual clock is
 * moved, and result() completes the turn and sums it up in one line. One turn exists at a time,
 * and a limit closes the microphone of a turn that nobody completes.
 */
#include "services/voice/capture_turns.hpp"
#include <gmock/gmock.h>
#include "base/core/codecs.hpp"
#include "services/voice/scripted_sound.hpp"
#include "support/patience.hpp"

namespace tarnivel::voice {
namespace {

class CaptureTurnsTest : public testing::Test {
protected:
    std::string result(std::string_view turn) {
        const auto result = turns.complete_voice_capture(turn);
        if (!result) return result.error().text();
        // The audio is a WAV file with a 44-byte header and two bytes per sample, so 32,044 bytes
        // are 16,000 samples. Audio that is empty has no header to take off.
        const std::size_t bytes = from_base64(result->speech.audio_base64).value().size();
        return fmt::format("{} {} ms, {} samples", result->reason(), result->speech.duration_ms,
                           bytes == 0 ? 0 : (bytes - 44) / 2);
    }

    ScriptedSound room;
    ManualClock clock;
    TaskPool tasks{clock};
    CaptureTurns turns{room.source, tasks};
};

TEST_F(CaptureTurnsTest, GiveWhatWasSaidMeanwhile) {
    // The duration is the longer of sound and holding time: 1 s held for 1,200 ms gives 1200, and
    // 600 ms held for no time gives 600. A turn that is too short keeps its duration but hands
    // over no audio.
    const struct {
        Duration said, held;
        const char* result;
    } cases[] = {{1s, 1200ms, "captured 1200 ms, 16000 samples"},
                 {200ms, 300ms, "recording_too_short 300 ms, 0 samples"},
                 {0ms, 2s, "recording_too_short 2000 ms, 0 samples"},
                 {600ms, 0ms, "captured 600 ms, 9600 samples"}};
    for (const auto& c : cases) {
        // The id is trimmed, so the turn can be completed as "turn".
        ASSERT_TRUE(turns.start_voice_capture(" turn ", ""));
        room.say("head", sound(c.said));
        clock.advance(c.held);
        EXPECT_EQ(result("turn"), c.result);
    }
}

TEST_F(CaptureTurnsTest, AreReplacedByTheNextOne) {
    ASSERT_TRUE(turns.start_voice_capture("a", ""));
    room.say("head", sound(1s));
    ASSERT_TRUE(turns.start_voice_capture("b", ""));
    room.say("head", sound(2s));
    EXPECT_EQ(result("a"), "这次录音已经结束");
    // A late cancel from the replaced turn must not touch the new one.
    EXPECT_FALSE(turns.cancel_voice_capture("a"));
    EXPECT_EQ(result("b"), "captured 2000 ms, 32000 samples");
    EXPECT_EQ(result("b"), "当前没有正在录音");
    EXPECT_EQ(room.open(), 0u);

    ASSERT_TRUE(turns.start_voice_capture("c", ""));
    EXPECT_TRUE(turns.cancel_voice_capture());
    EXPECT_EQ(room.open(), 0u);
    EXPECT_EQ(turns.start_voice_capture(" ", "").error().text(), "缺少语音回合标识");
}

TEST_F(CaptureTurnsTest, CloseTheMicrophoneWhenNobodyCompletesThem) {
    ASSERT_TRUE(turns.start_voice_capture("a", ""));
    // 40 s are said, but 30 s are kept, which is 480,000 samples at 16,000 a second.
    room.say("head", sound(20s));
    room.say("head", sound(20s));
    ASSERT_TRUE(clock.wait_for_sleepers(1));
    clock.advance(30s);
    EXPECT_TRUE(test::eventually([&] { return room.open() == 0; }));
    // Time after the limit no longer counts towards the duration.
    clock.advance(60s);
    EXPECT_EQ(result("a"), "captured 30000 ms, 480000 samples");
}

}
}
