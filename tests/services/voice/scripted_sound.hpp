#pragma once
#include <map>
#include <numbers>
#include "base/core/async.hpp"
#include "services/voice/voice_input_devices.hpp"

namespace tarnivel::voice {

// Microphones that hear what a test says into them.
class ScriptedSound {
public:
    Result<MicrophoneList> list{
        MicrophoneList{.microphones = {{"desk", "Desk"}, {"head", "Headset"}}, .default_id = "head"}};

    const SoundSource source{
        .list = [this] { return list; },
        .record = [this](const std::string& id,
                         MicrophoneListener listener) -> Result<std::unique_ptr<MicrophoneRecording>> {
            if (refuses) return fail("microphone_unavailable");
            if (opening) opening();
            order.push_back("open " + id);
            const auto all = open_.lock();
            return std::make_unique<Recording>(*this, all->emplace(id, std::move(listener)));
        }};

    void say(const std::string& id, const std::vector<float>& samples) {
        for (auto [at, end] = range(id); at != end; ++at) at->second.heard(samples);
    }
    void unplug(const std::string& id) {
        for (auto [at, end] = range(id); at != end; ++at) at->second.lost();
    }
    std::size_t open() { return open_.lock()->size(); }

    bool refuses = false;
    std::function<void()> opening;   // what happens meanwhile
    std::vector<std::string> order;  // in which they were opened and closed

private:
    using Open = std::multimap<std::string, MicrophoneListener>;
    struct Recording : MicrophoneRecording {
        Recording(ScriptedSound& owner, Open::iterator place) : sound(owner), at(place) {}
        ~Recording() override {
            sound.order.push_back("close " + at->first);
            sound.open_.lock()->erase(at);
        }
        ScriptedSound& sound;
        Open::iterator at;
    };

    std::pair<Open::iterator, Open::iterator> range(const std::string& id) { return open_.lock()->equal_range(id); }

    Guarded<Open> open_;
};

inline std::vector<float> sound(Duration length, float loudness = 0.5F) {
    return std::vector<float>(static_cast<std::size_t>(length / 1us) * microphone_sample_rate / 1'000'000, loudness);
}

}
