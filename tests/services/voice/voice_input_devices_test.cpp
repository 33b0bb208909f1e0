#include "services/voice/voice_input_devices.hpp"
#include <gmock/gmock.h>
#include "services/voice/scripted_sound.hpp"

namespace tarnivel::voice {
namespace {

TEST(VoiceInputDevices, NameMicrophonesByKeysThatStay) {
    ScriptedSound sound;
    sound.list->microphones.push_back({"third", " "});
    sound.list->microphones.push_back({"fourth", "  A\t b "});
    const Json catalog = read_voice_input_devices(sound.source).to_json();
    std::vector<std::string> labels;
    for (const Json& device : catalog["devices"].items()) labels.emplace_back(device["label"].as_text().value());
    EXPECT_THAT(labels, testing::ElementsAre("系统默认", "Headset", "A b", "Desk", "麦克风 3"));
    // The first twelve bytes of the id's SHA-256
    EXPECT_EQ(catalog["devices"][3]["key"].as_text(), "microphone_49be417ad74080a0031b636b");
    EXPECT_EQ(catalog["systemDefaultDeviceKey"], catalog["devices"][1]["key"]);
    EXPECT_EQ(catalog["devices"][0]["available"].as_bool(), true);

    sound.list->microphones[0].name = "Another name";
    EXPECT_EQ(read_voice_input_devices(sound.source).fingerprint, catalog["fingerprint"].as_text());
    sound.list->default_id = "desk";
    EXPECT_NE(read_voice_input_devices(sound.source).fingerprint, catalog["fingerprint"].as_text());
}

TEST(VoiceInputDevices, FallBackToTheDefaultMicrophone) {
    ScriptedSound sound;
    const auto devices = read_voice_input_devices(sound.source).devices;
    const std::string desk = devices[1].key;
    const struct {
        std::string key, id;
        bool fallback;
    } cases[] = {{"", "head", false},
                 {" system_default ", "head", false},
                 {desk, "desk", false},
                 {"microphone_0", "head", true}};
    for (const auto& c : cases) {
        const CaptureTarget target = resolve_capture_target(sound.source, c.key).value();
        EXPECT_EQ(target.device.id, c.id) << c.key;
        EXPECT_EQ(target.fallback_used, c.fallback) << c.key;
    }
    sound.list->default_id.clear();
    EXPECT_EQ(resolve_capture_target(sound.source, "").error().text(), "没有找到可用的麦克风");
}

TEST(VoiceInputDevices, SayWhyThereIsNone) {
    ScriptedSound sound;
    const std::pair<Result<MicrophoneList>, const char*> cases[] = {{MicrophoneList{}, "没有找到可用的麦克风"},
                                                                    {fail("no_sound_server"), "没有找到可用的麦克风"},
                                                                    {fail("timed_out"), "无法读取麦克风列表"}};
    for (const auto& [list, error] : cases) {
        sound.list = list;
        const VoiceInputDevices none = read_voice_input_devices(sound.source);
        EXPECT_EQ(none.check_available().error().text(), error);
        EXPECT_EQ(none.to_json()["devices"][0]["available"].as_bool(), false);
    }
}

}
}
