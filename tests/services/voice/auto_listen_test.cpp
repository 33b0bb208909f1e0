/*
 * Drives AutoListen with scripted microphones, a manual clock and a detector that goes by
 * loudness. Sound put into the room reaches the detector, finished utterances wait as numbered
 * segments, and next() takes them out one at a time. Taking a segment is also what makes a session
 * recover a lost microphone or look for a new default one, so several tests call next() just to
 * let that happen. The status is then read for the outcome.
 */
#include "services/voice/auto_listen.hpp"
#include <gmock/gmock.h>
#include "services/voice/scripted_sound.hpp"
#include "support/patience.hpp"

namespace tarnivel::voice {
namespace {

using testing::ElementsAre;

// Takes for speech whatever is loud, and for the end of it the first silence.
class LoudnessDetector : public SpeechDetector {
public:
    explicit LoudnessDetector(std::atomic<int>& taken) : taken_(taken) {}
    void take(SoundSamples samples) override {
        ++taken_;
        // One sample stands for the whole window, which is enough because say() fills its windows
        // evenly.
        speaks_ = samples.front() != 0;
        if (speaks_)
            said_.insert(said_.end(), samples.begin(), samples.end());
        else
            end();
    }
    void end() override {
        // Silence after silence adds no utterance, since an empty one is not queued.
        if (!said_.empty()) over_.push_back(std::exchange(said_, {}));
    }
    bool hears_speech() const override { return speaks_; }
    std::optional<std::vector<float>> next_utterance() override {
        if (over_.empty()) return {};
        auto first = std::move(over_.front());
        over_.erase(over_.begin());
        return first;
    }

private:
    // Belongs to the fixture and counts on when a session gets a new detector. It is atomic
    // because say() polls it while windows are being taken.
    std::atomic<int>& taken_;
    bool speaks_ = false;
    std::vector<float> said_;
    std::vector<std::vector<float>> over_;
};

class AutoListenTest : public testing::Test {
protected:
    // Speaks for so many windows, adds two silent ones, and returns once the detector has taken
    // them all. A test can then ask for segments without racing the listener.
    void say(const std::string& microphone, int windows) {
        room.say(microphone, std::vector<float>(SpeechDetector::window * static_cast<std::size_t>(windows), 0.5F));
        // The first window ends it, and the second one is only looked at once that is done.
        room.say(microphone, std::vector<float>(SpeechDetector::window * 2));
        // Both counts run through the whole test and are never reset, also not when a session
        // starts again.
        said += windows + 2;
        ASSERT_TRUE(test::eventually([&] { return taken == said; }));
    }
    Json status(const char* key) {
        const Json all = listening.voice_activity_status();
        return all[key];
    }
    std::string next() {
        const auto segment = listening.take_voice_activity_segment("s");
        if (!segment) return segment.error().text();
        return *segment ? fmt::format("{} {} ms", (*segment)->segment_id, (*segment)->speech.duration_ms) : "nothing";
    }

    ScriptedSound room;
    ManualClock clock;
    std::atomic<int> taken = 0;
    int said = 0;
    bool is_installed = true;
    AutoListen listening{{.source = room.source,
                          .clock = clock,
                          .check_model = [this]() -> Result<> {
                              if (!is_installed) return fail("自动听组件尚未安装");
                              return {};
                          },
                          .make_detector = [this] { return std::make_unique<LoudnessDetector>(taken); }}};
};

TEST_F(AutoListenTest, KeepsTheLastThingsThatWereSaid) {
    ASSERT_TRUE(listening.start_voice_activity_session("s", ""));
    // A window lasts 32 ms, as 10 of them make 320 ms. One window is too short to be kept, and it
    // uses up no number either: the 20 windows below come out as s:2, so the 10 before them were
    // s:1.
    say("head", 1);  // a cough
    for (const int windows : {10, 20, 30, 40}) say("head", windows);
    // Four utterances were long enough but three are kept, and the oldest, s:1, gives way.
    EXPECT_EQ(status("pendingSegments").as_u64(), 3u);
    for (const char* segment : {"s:2 640 ms", "s:3 960 ms", "s:4 1280 ms", "nothing"}) EXPECT_EQ(next(), segment);
    // An id that isn't the session's stops nothing, while no id at all stops whatever runs.
    listening.stop_voice_activity("another");
    EXPECT_EQ(status("listening").as_bool(), true);
    listening.stop_voice_activity();
    EXPECT_EQ(room.open(), 0u);
}

TEST_F(AutoListenTest, GoesOnWithAnotherMicrophoneWhenItsOwnIsLost) {
    ASSERT_TRUE(listening.start_voice_activity_session("s", ""));
    say("head", 10);
    room.unplug("head");
    EXPECT_EQ(status("lastError").as_text(), "麦克风连接中断，正在尝试恢复");

    // The segment said before the loss is still handed out, though the attempt to reopen a
    // microphone fails in the same call.
    room.refuses = true;
    EXPECT_EQ(next(), "s:1 320 ms");
    EXPECT_EQ(status("lastError").as_text(), "麦克风恢复失败：麦克风无法开始采集");

    room.refuses = false;
    room.list = MicrophoneList{.microphones = {{"desk", "Desk"}}, .default_id = "desk"};
    say("head", 20);  // said before the change, and kept
    EXPECT_EQ(next(), "s:2 640 ms");
    // The new microphone is opened before the old one is closed.
    EXPECT_THAT(room.order, ElementsAre("open head", "open desk", "close head"));
    EXPECT_EQ(status("lastError").as_text(), "");
    EXPECT_EQ(status("activeDeviceLabel").as_text(), "Desk");
    say("desk", 30);
    EXPECT_EQ(next(), "s:3 960 ms");
}

TEST_F(AutoListenTest, FollowsTheDefaultMicrophone) {
    ASSERT_TRUE(listening.start_voice_activity_session("s", ""));
    room.list->default_id = "desk";
    EXPECT_EQ(next(), "nothing");
    EXPECT_EQ(status("activeDeviceLabel").as_text(), "Headset") << "looks only every two seconds";
    // The list was last read when the session started, so the change of default shows only after
    // these two seconds.
    clock.advance(2s);
    EXPECT_EQ(next(), "nothing");
    EXPECT_EQ(status("activeDeviceLabel").as_text(), "Desk");
}

TEST_F(AutoListenTest, ForgetsATroubleThatHasPassed) {
    ASSERT_TRUE(listening.start_voice_activity_session("s", ""));
    // Keeps the working list for later. While the list can't be read the session goes on, and the
    // next reading that succeeds clears the error.
    const auto before = std::exchange(room.list, fail("timed_out"));
    clock.advance(2s);
    EXPECT_EQ(next(), "nothing");
    EXPECT_EQ(status("lastError").as_text(), "无法读取麦克风列表");
    room.list = before;
    clock.advance(2s);
    EXPECT_EQ(next(), "nothing");
    EXPECT_EQ(status("lastError").as_text(), "");
}

TEST_F(AutoListenTest, HearsTheBeginningOfSpeechWhereTheMachineIsNotHeard) {
    for (const bool cancels_echo : {false, true}) {
        room.list->microphones[1].cancels_echo = cancels_echo;
        ASSERT_TRUE(listening.start_voice_activity_session("s", ""));
        // 31 windows are 992 ms and 33 are 1,056 ms, one on either side of the second that speech
        // must last before its start is told.
        say("head", 31);
        EXPECT_FALSE(listening.take_voice_activity_speech_start("s")) << "less than a second";
        say("head", 33);
        // Without echo cancelling the start is never told, as the machine's own voice could be
        // what is heard. With it, the start is told once, and asking again gives false.
        EXPECT_EQ(listening.take_voice_activity_speech_start("s"), cancels_echo);
        EXPECT_FALSE(listening.take_voice_activity_speech_start("s"));
    }
}

TEST_F(AutoListenTest, SaysWhatItLacks) {
    // Asking with no session is no error. Asking under an id that another session has replaced is
    // one, as the last line shows.
    EXPECT_EQ(next(), "nothing");
    EXPECT_EQ(listening.start_voice_activity_session(" ", "").error().text(), "缺少自动听会话标识");
    is_installed = false;
    EXPECT_EQ(listening.start_voice_activity_session("s", "").error().text(), "自动听组件尚未安装");
    EXPECT_EQ(status("canInstall").as_bool(), true);
    is_installed = true;
    room.refuses = true;
    EXPECT_EQ(listening.start_voice_activity_session("s", "").error().text(), "麦克风无法开始采集");
    EXPECT_EQ(status("listening").as_bool(), false);
    room.refuses = false;
    ASSERT_TRUE(listening.start_voice_activity_session("t", ""));
    EXPECT_EQ(next(), "这次自动听已经结束");
}

}
}
