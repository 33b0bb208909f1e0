#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/async.hpp"
#include "platform/net/http.hpp"
#include "services/voice/captured_speech.hpp"
#include "services/voice/local_recognizers.hpp"
#include "services/voice/speech_component.hpp"

namespace tarnivel::voice {

struct SpeechToRead {
    CapturedSpeech speech;
    std::string words_to_expect;  // with commas between them
    std::string language;
};

// Turns speech into text on this machine. The models come when the user asks for them, are loaded when somebody speaks,
// and stay loaded for the next one who expects the same words in the same language. Languages are those of
// speech_language(); failures are texts for the user.
class LocalAsrEngine {
public:
    // Without a data folder nothing can be installed.
    LocalAsrEngine(const std::filesystem::path& data_folder, std::vector<Asset> files, Clock& clock,
                   RecognizerLoaders loaders = {});

    // {schemaVersion, state, available, canInstall, modelName, downloadedBytes, totalBytes, message}
    Result<Json> local_asr_status(std::string_view language);
    Result<> check_local_speech(std::string_view language);  // whether it is there

    // Returns when the models are there, which takes as long as a gigabyte or two take. One install at a time; what a
    // failed one has fetched stays for the next.
    Result<Json> install(const Scope& scope, HttpClient& http, const std::string& language);

    // {schemaVersion, text, language, durationMs, provider, latency}. One at a time; takes seconds.
    Result<Json> transcribe_local_speech(const Scope& scope, const SpeechToRead& request);

    // What the next transcription would load first
    Result<> prepare(const std::string& words_to_expect, const std::string& language);

private:
    enum class LocalAsrInstallState : std::uint8_t { missing, downloading, ready, failed };
    struct InstallStatus {
        std::string language, message;
        std::uint64_t downloaded_bytes = 0, total_bytes = 0;
        LocalAsrInstallState state = LocalAsrInstallState::missing;
    };
    using Slot = Guarded<std::optional<LocalRecognizerSet>>;

    Json build_local_asr_status(const InstallStatus& status, std::string_view language) const;
    Result<> check_folder() const;
    Result<> fetch_component(const Scope& scope, HttpClient& http, const std::string& language);
    Result<> fetch(const Scope& scope, HttpClient& http, const Asset& asset, const std::filesystem::path& folder,
                   std::string_view language, std::uint64_t fetched_before);
    Result<Slot::Access<std::optional<LocalRecognizerSet>>> ensure_local_recognizers(const std::string& hot_words,
                                                                                     const std::string& language);

    const bool has_folder_;
    SpeechComponent component_;
    Clock& clock_;
    const RecognizerLoaders loaders_;
    Guarded<InstallStatus> status_;
    Slot recognizers_;
    Semaphore one_install_{1};
};

}
