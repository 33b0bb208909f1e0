/*
 * Holds the recorder's JSON message lines to two promises. A valid line that is read into a
 * command or event and written again must come out byte for byte the same, and a line that is
 * incomplete, ambiguous or out of range must not be read at all. The samples are therefore
 * compared as whole strings, so their key order, spacing and number formats are part of the test.
 */
#include "platform/recorder/messages.hpp"
#include <gtest/gtest.h>
#include "base/core/text.hpp"

namespace tarnivel::recorder {
namespace {

// `targetHwnd` is 2^64 - 1, which a double cannot hold exactly, so a reader that takes numbers
// through floating point would fail here.
constexpr std::string_view start_line =
    R"({"cmd":"start","sessionId":"s1","targetHwnd":18446744073709551615,"targetPid":7,"monitorHandle":0,)"
    R"("outputPath":"/tmp/a b.mp4","outputWidth":1280,"outputHeight":720,"fps":30,"bitrateBps":6000000,)"
    R"("preferredRoutes":["wgc_window_borderless","dda_client_roi"],"audioPreference":"game_audio",)"
    R"("firstFrameTimeoutMs":8000})";

TEST(RecorderMessages, AreReadBackAsTheyWereWritten) {
    const auto start = read_command(start_line);
    ASSERT_TRUE(start);
    EXPECT_EQ(write_command(*start), start_line);

    const std::string_view events[] = {
        R"({"event":"interruption","kind":"video_source_interrupted","observed_at_unix_ms":5,"width":null,"height":null,"reason":"x"})",
        R"({"event":"progress","frame_count":3,"dropped_frames":0,"last_media_sec":12.0,"last_qpc_100ns":-1,"source_width":2,"source_height":4,"audio_packets":0,"audio_backend":"disabled","audio_warning":null,"capture_backend":"b","route":"dda_client_roi","fallback_reason":"r"})",
        R"({"event":"probe_completed","ok":true,"reason":"ok","hardwareEncoderName":"e","adapterName":null,"supportsNv12Vp":true,"supportsFragmentedMp4":true,"audioAacReady":false,"videoSampleCount":12,"audioSampleCount":0})",
        R"({"event":"fatal","code":"c","detail":"two\nlines"})",
    };
    for (const std::string_view line : events) {
        const auto event = read_event(line);
        ASSERT_TRUE(event) << line;
        EXPECT_EQ(write_event(*event), line);
    }
}

TEST(RecorderMessages, RefuseWhatIsNotWhole) {
    const std::string start(start_line);
    struct Case {
        std::string line;
        bool is_read;
    };
    // Unknown keys and any key order are accepted, and so is an empty route list, but a repeated
    // key is not. 4294967296 is 2^32, one more than 32 unsigned bits hold, and must be refused
    // rather than wrap round to 0.
    const Case cases[] = {
        {R"({"extra":[1],"cmd":"stop"})", true},
        {R"({"ack_id":18446744073709551615,"cmd":"pause"})", true},
        {R"({"cmd":"pause","ack_id":1.0})", false},
        {R"({"cmd":"pause","ack_id":-1})", false},
        {R"({"cmd":"pause","ack_id":"1"})", false},
        {R"({"cmd":"pause"})", false},
        {R"({"cmd":"Stop"})", false},
        {R"({"cmd":"stop","cmd":"stop"})", false},
        {R"({"cmd":"stop"} x)", false},
        {R"(["stop"])", false},
        {replace_all(start, R"("fps":30)", R"("fps":4294967296)"), false},
        {replace_all(start, R"("fps":30,)", ""), false},
        {replace_all(start, R"("wgc_window_borderless","dda_client_roi")", ""), true},
        {replace_all(start, "dda_client_roi", "DdaClientRoi"), false},
    };
    for (const Case& c : cases) EXPECT_EQ(read_command(c.line).has_value(), c.is_read) << c.line;
    // A byte 0xFF occurs nowhere in valid UTF-8, so JSON text cannot carry this path and writing
    // has to fail.
    EXPECT_FALSE(write_command(RequestSnapshot{1, "/tmp/\xFF.png"}));
}

}
}
