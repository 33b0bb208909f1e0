/*
 * Installs speech models, tells how far that has come, and turns recorded speech into text with
 * them. An install fetches the files into a staging folder, verifies them and moves them into
 * place, while status_ carries its progress to whoever asks. Transcription and preparation both go
 * through ensure_local_recognizers, which keeps one loaded set and replaces it when the language
 * or the expected words call for another. The lock on that set is held for a whole transcription,
 * so the next one waits.
 */
#include "services/voice/local_asr_engine.hpp"
#include <algorithm>
#include "services/voice/asset_download.hpp"
#include "services/voice/transcription.hpp"
#include "services/voice/voice_latency.hpp"
#include "services/voice/voice_texts.hpp"

namespace tarnivel::voice {

LocalAsrEngine::LocalAsrEngine(const std::filesystem::path& data_folder, std::vector<Asset> files, Clock& clock,
                               RecognizerLoaders loaders)
    : has_folder_(!data_folder.empty()),
      component_(data_folder, std::move(files)),
      clock_(clock),
      loaders_(std::move(loaders)) {}

Result<> LocalAsrEngine::check_folder() const {
    if (!has_folder_) return fail(voice_text("speech_without_place"));
    return {};
}

// What lies on the disk is compared with what status_ remembers, and the status is corrected where
// they differ, for example when the files were deleted while the program ran.
Result<Json> LocalAsrEngine::local_asr_status(std::string_view language) {
    using enum LocalAsrInstallState;
    TRY(check_folder());
    const bool installed = component_.verify_asr_files(component_.asr_model_dir(language), language).has_value();
    bool has_gone = false;
    InstallStatus now;
    {
        const auto status = status_.lock();
        // There is one status for all languages. While English downloads, a question about Chinese
        // is answered from the disk alone, so that it doesn't wipe the progress of the running
        // install.
        if (status->state == downloading && status->language != language)
            return build_local_asr_status({.state = installed ? ready : missing}, language);
        if (status->language != language)
            *status = {.language = std::string(language), .total_bytes = component_.asr_manifest_total_bytes(language)};
        // Files that are there also end an earlier failure. A download is left alone: install()
        // sets its outcome itself, once the old recognizers are dropped.
        if (installed && status->state != downloading) {
            status->state = ready;
            status->message.clear();
        } else if (!installed && status->state == ready) {
            status->state = missing;
            has_gone = true;
        }
        now = *status;
    }
    // Done after the lock on the status is gone: a transcription can hold the recognizers for
    // seconds, and questions about the status would have to wait with it.
    if (has_gone) *recognizers_.lock() = {};
    return build_local_asr_status(now, language);
}

// Takes no lock, so install() can call it while it holds the status. The total is the larger of
// the two values because a status made on the spot, as for another language during a download, has
// a total of 0.
Json LocalAsrEngine::build_local_asr_status(const InstallStatus& status, std::string_view language) const {
    using enum LocalAsrInstallState;
    std::string_view state;
    std::string message;
    switch (status.state) {
        case missing:
            state = "missing";
            message = language == "zh" ? voice_text("speech_needs_chinese") : voice_text("speech_needs_download");
            break;
        case downloading:
            state = "downloading";
            message = voice_text("speech_downloading");
            break;
        case ready:
            state = "ready";
            message = voice_text("speech_ready");
            break;
        case failed:
            state = "failed";
            message = status.message.empty() ? voice_text("speech_failed") : status.message;
            break;
    }
    return Json::object({{"schemaVersion", "tarnivel_companion_local_asr_status_v1"},
                         {"state", state},
                         {"available", status.state == ready},
                         {"canInstall", status.state == missing || status.state == failed},
                         {"modelName", SpeechComponent::asr_component_name(language)},
                         {"downloadedBytes", status.downloaded_bytes},
                         {"totalBytes", std::max(status.total_bytes, component_.asr_manifest_total_bytes(language))},
                         {"message", message}});
}

Result<> LocalAsrEngine::check_local_speech(std::string_view language) {
    const auto status = local_asr_status(language);
    if (!status || (*status)["available"].as_bool() != true) return fail(voice_text("speech_not_prepared"));
    return {};
}

Result<Json> LocalAsrEngine::install(const Scope& scope, HttpClient& http, const std::string& language) {
    using enum LocalAsrInstallState;
    TRY(check_folder());
    // A second install waits here. If the first was for the same language, the check below then
    // finds its files and nothing is fetched twice.
    const auto permit = TRY(one_install_.acquire(scope));
    if (component_.verify_asr_files(component_.asr_model_dir(language), language)) return local_asr_status(language);
    std::error_code error;
    std::filesystem::create_directories(component_.asr_root_dir(), error);
    if (error) return fail(voice_text("speech_without_folder"));
    *status_.lock() = {
        .language = language, .total_bytes = component_.asr_manifest_total_bytes(language), .state = downloading};
    const auto fetched = fetch_component(scope, http, language);
    // The loaded set may come from the folder that was just replaced. It is dropped before the
    // status says ready, and without holding the status meanwhile.
    if (fetched) *recognizers_.lock() = {};
    const auto status = status_.lock();
    if (!fetched) {
        status->state = failed;
        status->message = fetched.error().text();
        return std::unexpected(fetched.error());
    }
    status->state = ready;
    // Shows the full amount even if the last report came short of it.
    status->downloaded_bytes = status->total_bytes;
    return build_local_asr_status(*status, language);
}

// The folder takes its place only when all is in it.
Result<> LocalAsrEngine::fetch_component(const Scope& scope, HttpClient& http, const std::string& language) {
    const std::string name = SpeechComponent::asr_component_name(language);
    // Staging lies in the same root as the final folder, so the rename at the end moves a folder
    // rather than copying files. It isn't cleared on failure, which leaves the fetched files for
    // the next attempt.
    const auto staging = component_.asr_root_dir() / (name + ".installing"), work = staging / name,
               installed = component_.asr_root_dir() / name;
    // Bytes of the files already done. With 300 behind it and 50 of the next file loaded, the
    // status shows 350.
    std::uint64_t fetched = 0;
    for (const Asset* asset : component_.asr_manifest_assets(language)) {
        TRY(fetch(scope, http, *asset, work, language, fetched));
        fetched += asset->bytes;
    }
    // The old models are still in place here, so a bad download doesn't cost the user a working
    // install.
    TRY(component_.verify_asr_files(work, language));
    std::error_code error;
    // A folder can't be renamed onto one that has files in it. Where there is none yet, remove_all
    // reports no error.
    std::filesystem::remove_all(installed, error);
    if (error) return fail(voice_text("speech_folder_not_cleared"));
    std::filesystem::rename(work, installed, error);
    if (error) return fail(voice_text("speech_not_installed"));
    std::filesystem::remove_all(staging, error);
    if (error) return fail(voice_text("speech_folder_not_cleared"));
    return {};
}

Result<> LocalAsrEngine::fetch(const Scope& scope, HttpClient& http, const Asset& asset,
                               const std::filesystem::path& folder, std::string_view language,
                               std::uint64_t fetched_before) {
    const auto target = folder / asset.path;
    std::error_code error;
    std::filesystem::create_directories(target.parent_path(), error);
    if (error) return fail(voice_text("speech_folder_not_made"));
    const auto fetch_from = [&](const std::string& url) {
        return download_asr_asset(
            scope, http, {.file = asset, .url = url, .target = target, .report = [&](std::uint64_t downloaded) {
                              // Locked anew for each report, so the status can be read between
                              // them.
                              status_.lock()->downloaded_bytes = fetched_before + downloaded;
                          }});
    };
    // Who speaks English is less likely to be in China.
    const bool is_abroad = language == "en";
    // The first failure is dropped and the other address tried; the caller sees only the second
    // one's error.
    if (fetch_from(is_abroad ? asset.url : asset.domestic_url)) return {};
    return fetch_from(is_abroad ? asset.domestic_url : asset.url);
}

// The access returned is the lock itself: the set can't be replaced or dropped until the caller
// lets go of it.
Result<LocalAsrEngine::Slot::Access<std::optional<LocalRecognizerSet>>> LocalAsrEngine::ensure_local_recognizers(
    const std::string& hot_words, const std::string& language) {
    TRY(check_folder());
    LocalRecognizerSet::Key key{
        .hot_words = hot_words, .language = language, .model_dir = component_.asr_model_dir(language)};
    // Runs on each call, even for a loaded set, so files that have gone are noticed. The contents
    // are checked only before a load.
    TRY(component_.verify_asr_files(key.model_dir, language));
    auto loaded = recognizers_.lock();
    // Who expects no words can do with those that others expected: the models take a gigabyte to load again.
    if (*loaded && key.hot_words.empty()) key.hot_words = (*loaded)->key().hot_words;
    if (*loaded && (*loaded)->key() == key) return loaded;
    *loaded = {};
    // The old set has been freed by now, so two never fill the memory together. If this or the
    // load fails, the slot stays empty and the next call tries again.
    TRY(component_.verify_asr_contents(key.model_dir, language));
    *loaded = TRY(LocalRecognizerSet::load_local_recognizers(std::move(key), loaders_));
    return loaded;
}

Result<> LocalAsrEngine::prepare(const std::string& words_to_expect, const std::string& language) {
    // The access is let go at once, and the set stays loaded.
    TRY(ensure_local_recognizers(words_to_expect, language));
    return {};
}

Result<Json> LocalAsrEngine::transcribe_local_speech(const Scope& scope, const SpeechToRead& request) {
    // Taken before everything else, so the latency includes the wait for the lock and the loading
    // of models.
    const TimePoint started_at = clock_.now();
    // Speech that can't be read fails here, before it waits for the recognizers or loads any.
    const std::vector<float> samples = TRY(read_captured_speech(request.speech.audio_base64));
    const auto loaded = TRY(ensure_local_recognizers(request.words_to_expect, request.language));
    LocalRecognizerSet& recognizers = **loaded;
    // The check of the English files is passed as a callback, so it runs only if transcribe_pieces
    // asks for it.
    const auto transcript = TRY(recognizers.transcribe_pieces(scope, samples, loaders_, [&] {
        return component_.verify_asr_contents(recognizers.key().model_dir, "en").has_value();
    }));
    const std::string text = clean_transcript(transcript.text);
    if (text.empty()) return fail(voice_text("nothing_heard"));
    // durationMs is the length of the speech, not of the work: 48,000 samples give 3,000.
    return Json::object(
        {{"schemaVersion", "tarnivel_companion_asr_response_v1"},
         {"text", text},
         {"language", "auto"},
         {"durationMs", samples.size() * 1000 / microphone_sample_rate},
         {"provider", transcript.whisper_was_used ? "local_bilingual_nano_whisper" : "local_funasr_nano"},
         {"latency", build_voice_latency(clock_.now(), {}, started_at)}});
}

}
