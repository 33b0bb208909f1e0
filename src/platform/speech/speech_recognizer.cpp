/*
 * Reads speech with a Whisper or a FunASR model through the engine's C functions. Each public
 * loader fills its model's part of one shared settings struct, and load() adds the common values,
 * creates the recognizer and wraps it in an EngineRecognizer. Each read() then makes a stream of
 * its own, feeds it, decodes it and copies the text out. Creating and decoding run inside
 * catch_engine_failure(), so that exceptions become logged errors.
 */
#include "platform/speech/speech_recognizer.hpp"
#include <cstdint>
#include <exception>
#include "base/core/log.hpp"
#include "platform/speech/speech_engine.hpp"

namespace tarnivel {

namespace {

constexpr log::Target target{"tarnivel_app_lib::speech_engine"};

// As the engine's documentation has them. Models that aren't used here are only room between those that are.
using Text = const char*;
struct WhisperModel {
    Text encoder, decoder, language, task;
    std::int32_t tail_paddings, enable_token_timestamps, enable_segment_timestamps;
};
struct FunasrNanoModel {
    Text encoder_adaptor, llm, embedding, tokenizer, system_prompt, user_prompt;
    std::int32_t max_new_tokens;
    float temperature, top_p;
    std::int32_t seed;
    Text language;
    std::int32_t itn;
    Text hotwords;
};
// The offsets count, not the names. Two integers and five pointers put whisper at 8 + 40 = 48. It
// takes 48 bytes with its padding; two pointers, two integers and 25 pointers follow, which puts
// funasr_nano at 96 + 16 + 8 + 200 = 320.
struct RecognizerConfig {
    std::int32_t sample_rate, feature_dim;
    Text before_whisper[5];
    WhisperModel whisper;
    Text tdnn, tokens;
    std::int32_t num_threads, debug;
    Text between[25];
    FunasrNanoModel funasr_nano;
    char others[512];  // more than comes after it, and all zero: that stands for the engine's own choice
};
// Stops the build when a changed field or another pointer size would shift what the engine reads.
static_assert(offsetof(RecognizerConfig, whisper) == 48 && offsetof(RecognizerConfig, funasr_nano) == 320);

struct Recognizer;
struct Stream;
// Only read through a pointer that the engine returns, never made here, so leaving out its later
// fields does no harm.
struct Transcript {
    Text text;
    // more that nobody reads here
};

// What the engine throws comes from its own copy of other libraries.
template <class F>
Result<> catch_engine_failure(std::string_view doing, F run) {
    // Stays like this when the exception isn't recognised as a std::exception, which the second
    // handler is there for.
    std::string why = "unknown";
    try {
        run();
        return {};
    } catch (const std::exception& failure) {
        why = failure.what();
    } catch (...) {
    }
    log::warn(target, "the speech engine failed", {{"doing", doing}, {"error", why}});
    return fail("speech_engine_failed");
}

// Owns the recognizer and can't be copied, or it would be destroyed twice. The engine itself is
// only referred to.
class EngineRecognizer : public SpeechRecognizer {
public:
    EngineRecognizer(const SpeechEngine& engine, const Recognizer* recognizer)
        : engine_(engine), recognizer_(recognizer) {}
    ~EngineRecognizer() override {
        engine_.function<void(const Recognizer*)>("SherpaOnnxDestroyOfflineRecognizer")(recognizer_);
    }
    EngineRecognizer(const EngineRecognizer&) = delete;

    Result<std::string> read(SoundSamples samples) override {
        // A new stream for each reading, so nothing carries over from the last one. It is
        // destroyed on failure too, as it lives outside the guarded part.
        const std::unique_ptr<const Stream, void (*)(const Stream*)> stream(
            engine_.function<const Stream*(const Recognizer*)>("SherpaOnnxCreateOfflineStream")(recognizer_),
            engine_.function<void(const Stream*)>("SherpaOnnxDestroyOfflineStream"));
        // Declared out here because the guarded function returns nothing and the text has to
        // outlive the transcript.
        std::string text;
        TRY(catch_engine_failure("reading speech", [&] {
            engine_.function<void(const Stream*, std::int32_t, const float*, std::int32_t)>(
                "SherpaOnnxAcceptWaveformOffline")(stream.get(), microphone_sample_rate, samples.data(),
                                                   static_cast<std::int32_t>(samples.size()));
            engine_.function<void(const Recognizer*, const Stream*)>("SherpaOnnxDecodeOfflineStream")(recognizer_,
                                                                                                      stream.get());
            // Asked for only after decoding, and given back to the engine once the text is copied.
            const std::unique_ptr<const Transcript, void (*)(const Transcript*)> transcript(
                engine_.function<const Transcript*(const Stream*)>("SherpaOnnxGetOfflineStreamResult")(stream.get()),
                engine_.function<void(const Transcript*)>("SherpaOnnxDestroyOfflineRecognizerResult"));
            // Without a transcript or a text the result is an empty string, not an error.
            if (transcript && transcript->text) text = transcript->text;
        }));
        return text;
    }

private:
    const SpeechEngine& engine_;
    const Recognizer* const recognizer_;
};

// The copy of the settings still holds the caller's pointers, so the strings behind them must live
// until this returns.
LoadedRecognizer load(RecognizerConfig config) {
    config.sample_rate = microphone_sample_rate;
    config.feature_dim = 80;
    config.num_threads = 4;
    const SpeechEngine* const engine = TRY(SpeechEngine::load());
    const Recognizer* recognizer = nullptr;
    TRY(catch_engine_failure("loading a model", [&] {
        recognizer =
            engine->function<const Recognizer*(const RecognizerConfig*)>("SherpaOnnxCreateOfflineRecognizer")(&config);
    }));
    // The engine can also refuse a model without throwing, by returning null.
    if (!recognizer) return fail("speech_model_unusable");
    return std::make_unique<EngineRecognizer>(*engine, recognizer);
}

}

LoadedRecognizer load_funasr_recognizer(const std::filesystem::path& folder, const std::string& words_to_expect) {
    // Named variables, because the settings hold bare pointers: a temporary string would be gone
    // before load() reads it.
    const std::string encoder = folder / "encoder_adaptor.int8.onnx", llm = folder / "llm.int8.onnx",
                      embedding = folder / "embedding.int8.onnx", tokenizer = folder / "Qwen3-0.6B";
    // What isn't named stays null or zero, the Whisper part included. With a temperature this
    // close to zero, sampling practically picks the likeliest token, and the fixed seed keeps the
    // rest repeatable. The token limit caps how long a text can get.
    return load({.funasr_nano = {.encoder_adaptor = encoder.c_str(),
                                 .llm = llm.c_str(),
                                 .embedding = embedding.c_str(),
                                 .tokenizer = tokenizer.c_str(),
                                 .system_prompt = "You are a helpful assistant.",
                                 .user_prompt = "语音转写：",
                                 .max_new_tokens = 128,
                                 .temperature = 0.000001F,
                                 .top_p = 0.8F,
                                 .seed = 42,
                                 .itn = 1,
                                 .hotwords = words_to_expect.c_str()}});
}

LoadedRecognizer load_whisper_recognizer(const std::filesystem::path& folder, const std::string& language) {
    const std::string encoder = folder / "english" / "turbo-encoder.int8.onnx",
                      decoder = folder / "english" / "turbo-decoder.int8.onnx",
                      tokens = folder / "english" / "turbo-tokens.txt";
    // Here the FunASR part stays empty instead. The tokens are a file of their own and belong to
    // the outer settings, not to the Whisper part.
    return load({.whisper = {.encoder = encoder.c_str(),
                             .decoder = decoder.c_str(),
                             .language = language.c_str(),
                             .task = "transcribe",
                             .tail_paddings = -1},
                 .tokens = tokens.c_str()});
}

}
