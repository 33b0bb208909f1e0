#include "platform/system/microphones.hpp"
#include <gmock/gmock.h>
#include <atomic>
#include "support/sound_server.hpp"

namespace tarnivel {
namespace {

using testing::ElementsAre, testing::UnorderedElementsAre;

TEST(Microphones, ListsThoseThatSomebodyCanSpeakInto) {
    const test::SoundServer server;
    EXPECT_TRUE(list_microphones().value().microphones.empty()) << "only the loudspeaker's echo";

    const std::string first = server.plug_in("headset", "Headset");
    server.plug_in("webcam", "Webcam");
    const MicrophoneList both = list_microphones().value();
    EXPECT_THAT(both.microphones,
                UnorderedElementsAre(Microphone{"headset", "Headset"}, Microphone{"webcam", "Webcam"}));
    EXPECT_EQ(both.default_id, "headset");

    server.end(first);
    EXPECT_THAT(list_microphones().value().microphones, ElementsAre(Microphone{"webcam", "Webcam"}));
}

TEST(Microphones, NoSoundServerIsAnAnswerAtOnce) {
    const test::TemporaryFolder folder;
    const test::Variable address("PULSE_SERVER", "unix:" + (folder.path() / "none").string());
    EXPECT_EQ(list_microphones().error().cause(), "no_sound_server");
    EXPECT_EQ(record_microphone("headset", {}).error().cause(), "no_sound_server");
}

// How often the sound goes up through nothing
std::size_t swings(const std::vector<float>& sound) {
    std::size_t count = 0;
    for (std::size_t i = 1; i < sound.size(); ++i) count += sound[i - 1] < 0 && sound[i] >= 0;
    return count;
}

TEST(Microphones, RecordUntilTheyAreLetGo) {
    const test::SoundServer server;
    server.plug_in("headset", "Headset");
    server.hum(440);
    Guarded<std::vector<float>> heard;
    const auto listen = [&](SoundSamples samples) {
        const auto all = heard.lock();
        all->insert(all->end(), samples.begin(), samples.end());
    };
    {
        const auto recording = record_microphone("headset", {.heard = listen, .lost = [] { ADD_FAILURE(); }});
        ASSERT_TRUE(recording);
        EXPECT_EQ(server.recordings(), 1u);
        ASSERT_TRUE(test::eventually([&] { return heard.lock()->size() >= microphone_sample_rate; }));
    }
    EXPECT_EQ(server.recordings(), 0u);

    // The first moments may be silent.
    std::vector<float> sound = heard.copy();
    sound.erase(sound.begin(), sound.end() - microphone_sample_rate / 2);
    EXPECT_NEAR(static_cast<double>(swings(sound)), 220, 5);
}

TEST(Microphones, TellWhenTheDeviceGoesAway) {
    const test::SoundServer server;
    const std::string headset = server.plug_in("headset", "Headset");
    server.plug_in("webcam", "Webcam");
    std::atomic<int> lost = 0;
    const auto recording = record_microphone("headset", {.heard = [](SoundSamples) {}, .lost = [&] { ++lost; }});
    ASSERT_TRUE(recording);
    server.end(headset);
    EXPECT_TRUE(test::eventually([&] { return lost == 1; }));
    EXPECT_EQ(record_microphone("headset", {}).error().cause(), "microphone_unavailable");
}

}
}
