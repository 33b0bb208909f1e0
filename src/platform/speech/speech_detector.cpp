/*
 * Runs the engine's voice detector behind the SpeechDetector interface. make_speech_detector()
 * fills the engine's settings, creates a detector and hands it to an EngineSpeechDetector, which
 * owns it from then on. Samples go in through take(); finished utterances queue up in the engine
 * until next_utterance() fetches them one by one, and end() closes the one still open.
 */
#include "platform/speech/speech_detector.hpp"
#include <cstdint>
#include "platform/speech/speech_engine.hpp"

namespace tarnivel {

namespace {

// As the engine's documentation has them
struct SileroModel {
    const char* model;
    float threshold;
    float min_silence_duration;
    float min_speech_duration;
    std::int32_t window_size;
    float max_speech_duration;
};
struct DetectorConfig {
    SileroModel silero;
    std::int32_t sample_rate;
    std::int32_t thread_count;
    const char* provider;
    std::int32_t debug;
    char others[256];  // models of other kinds, which come after it and differ between versions
};
// Belongs to the engine, samples included, until it is given back.
struct Utterance {
    std::int32_t start;
    const float* samples;
    std::int32_t count;
};
struct Detector;

// Can't be copied, as two owners would destroy the same detector twice.
class EngineSpeechDetector : public SpeechDetector {
public:
    EngineSpeechDetector(const SpeechEngine& engine, Detector* detector) : engine_(engine), detector_(detector) {}
    ~EngineSpeechDetector() override { call("SherpaOnnxDestroyVoiceActivityDetector"); }
    EngineSpeechDetector(const EngineSpeechDetector&) = delete;

    void take(SoundSamples samples) override {
        take_(detector_, samples.data(), static_cast<std::int32_t>(samples.size()));
    }
    void end() override { call("SherpaOnnxVoiceActivityDetectorFlush"); }
    bool hears_speech() const override { return detected_(detector_) != 0; }

    std::optional<std::vector<float>> next_utterance() override {
        if (is_empty_(detector_) != 0) return {};
        const Utterance* const first =
            engine_.function<const Utterance*(Detector*)>("SherpaOnnxVoiceActivityDetectorFront")(detector_);
        // Copied before the segment is destroyed, because the samples go with it.
        std::vector<float> samples(first->samples, first->samples + first->count);
        engine_.function<void(const Utterance*)>("SherpaOnnxDestroySpeechSegment")(first);
        // Looking at the front doesn't remove it; without this the same utterance would come
        // again.
        call("SherpaOnnxVoiceActivityDetectorPop");
        return samples;
    }

private:
    void call(const char* name) const { engine_.function<void(Detector*)>(name)(detector_); }

    // Must stay above the function pointers: members are initialised in the order of their
    // declaration, and those look themselves up through it.
    const SpeechEngine& engine_;
    Detector* const detector_;
    // Asked for every window
    void (*const take_)(Detector*, const float*, std::int32_t) =
        engine_.function<void(Detector*, const float*, std::int32_t)>("SherpaOnnxVoiceActivityDetectorAcceptWaveform");
    std::int32_t (*const detected_)(Detector*) =
        engine_.function<std::int32_t(Detector*)>("SherpaOnnxVoiceActivityDetectorDetected");
    std::int32_t (*const is_empty_)(Detector*) =
        engine_.function<std::int32_t(Detector*)>("SherpaOnnxVoiceActivityDetectorEmpty");
};

}

Result<std::unique_ptr<SpeechDetector>> make_speech_detector(const std::filesystem::path& model) {
    // More than the 30 seconds set as the longest speech, so that a whole utterance has room.
    constexpr float buffered_seconds = 35;
    const SpeechEngine* const engine = TRY(SpeechEngine::load());
    // Fields not named here become zero, the room in `others` too. The model's path is only
    // pointed to, and outlives the call that reads it.
    const DetectorConfig config{.silero = {.model = model.c_str(),
                                           .threshold = 0.3F,
                                           .min_silence_duration = 0.416F,
                                           .min_speech_duration = 0.064F,
                                           .window_size = SpeechDetector::window,
                                           .max_speech_duration = 30},
                                .sample_rate = microphone_sample_rate,
                                .thread_count = 1,
                                .provider = "cpu"};
    auto* const detector = engine->function<Detector*(const DetectorConfig*, float)>(
        "SherpaOnnxCreateVoiceActivityDetector")(&config, buffered_seconds);
    // Checked before the object is made, so its destructor never gets a null detector.
    if (!detector) return fail("speech_model_unusable");
    return std::make_unique<EngineSpeechDetector>(*engine, detector);
}

}
