#pragma once
#include <cmath>
#include <numbers>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "platform/system/microphones.hpp"
#include "support/net/scripted_server.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::test {

inline constexpr int low_tone = 200, high_tone = 3000;  // hertz

inline std::vector<float> tone(double hertz) {  // two seconds
    std::vector<float> samples(2 * microphone_sample_rate);
    const double step = 2 * std::numbers::pi * hertz / microphone_sample_rate;
    for (std::size_t i = 0; i < samples.size(); ++i)
        samples[i] = static_cast<float>(0.3 * std::sin(step * static_cast<double>(i)));
    return samples;
}

inline const fs::path& speech_model_folder() {
    static const fs::path folder = source_folder() / "tests" / "platform" / "speech" / "two_sentences";
    return folder;
}

// What turns speech into text, published as the real models are. It hears «对面中单没闪» in low tones and «enemy mid no
// flash» in high ones, which the model for English takes for «Enemy mid has no Flash.».
class PublishedSpeechModel {
public:
    // The English sentence may be another one, of as many words.
    explicit PublishedSpeechModel(ScriptedServer& server, const std::vector<std::string>& english = {})
        : server_(server) {
        for (const char* path :
             {"Qwen3-0.6B/merges.txt", "Qwen3-0.6B/tokenizer.json", "Qwen3-0.6B/vocab.json", "embedding.int8.onnx",
              "encoder_adaptor.int8.onnx", "llm.int8.onnx", "english/turbo-decoder.int8.onnx",
              "english/turbo-encoder.int8.onnx", "english/turbo-tokens.txt"})
            publish(path, std::string_view(path).ends_with("tokens.txt") ? spoken(english) : file(path));
    }

    // Each line of the file is a token in Base64 and its number.
    static std::string spoken(const std::vector<std::string>& english) {
        std::string tokens = file("english/turbo-tokens.txt");
        const std::string sentence[] = {"Enemy", " mid", " has", " no", " Flash", "."};
        for (std::size_t i = 0; i < english.size(); ++i)
            tokens = replace_all(std::move(tokens), to_base64(sentence[i]) + " ", to_base64(english[i]) + " ");
        return tokens;
    }
    static std::string file(std::string_view path) { return read_file(speech_model_folder() / path).value(); }
    const Json& manifest() const { return manifest_; }  // as "recognition" in resources/voice/speech_models.json

private:
    void publish(const std::string& path, const std::string& content) {
        for (const char* address : {"GET /home/", "GET /abroad/"})
            server_.answer(address + path, {.status = 200, .body = content});
        manifest_.push(Json::object({{"path", path},
                                     {"bytes", content.size()},
                                     {"sha256", sha256_hex(content)},
                                     {"url", server_.url("/abroad/" + path)},
                                     {"domestic_url", server_.url("/home/" + path)}}));
    }

    ScriptedServer& server_;
    Json manifest_ = Json::array();
};

}
