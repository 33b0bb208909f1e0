#pragma once
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "platform/speech/speech_recognizer.hpp"

namespace tarnivel::voice {

// How models come off the disk
struct RecognizerLoaders {
    std::function<LoadedRecognizer(const std::filesystem::path& folder, const std::string& words_to_expect)> funasr =
        load_funasr_recognizer;
    std::function<LoadedRecognizer(const std::filesystem::path& folder, const std::string& language)> whisper =
        load_whisper_recognizer;
};

// The models that are loaded: one that knows Chinese and the English among it, and one for English, which waits on the
// disk until somebody speaks that. Failures are texts for the user.
class LocalRecognizerSet {
public:
    struct Key {
        std::string hot_words, language;
        std::filesystem::path model_dir;
        bool operator==(const Key&) const = default;
    };
    static Result<LocalRecognizerSet> load_local_recognizers(Key key, const RecognizerLoaders& loaders);

    const Key& key() const { return key_; }

    struct Transcript {
        std::string text;
        bool whisper_was_used = false;
    };
    // Asks whether the folder has the files for English when it hears that.
    Result<Transcript> transcribe_pieces(const Scope& scope, SoundSamples samples, const RecognizerLoaders& loaders,
                                         const std::function<bool()>& has_english);

private:
    explicit LocalRecognizerSet(Key key) : key_(std::move(key)) {}
    bool is_english_only() const { return key_.language == "en"; }
    Result<> load_whisper(const RecognizerLoaders& loaders);

    Key key_;
    std::unique_ptr<SpeechRecognizer> funasr_, whisper_;
};

// Adds what was said in the next piece, without what both have of the seam.
std::string append_piece_text(std::string transcript, std::string_view piece);

std::string clean_transcript(std::string_view text);  // without the models' own marks

}
