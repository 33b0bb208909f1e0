/*
 * Keeps one model file on the disk and fetches it when it is absent or doesn't match its published
 * size and hash. install lets one caller in at a time, downloads into a ".part" file next to the
 * target, verifies that and renames it into place. The final path therefore gets a new file after
 * its content has been checked. Failures carry a text for the user that names the step.
 */
#include "services/voice/voice_activity_model.hpp"
#include <fstream>
#include "base/core/hashing.hpp"
#include "services/voice/voice_texts.hpp"

namespace tarnivel::voice {

VoiceActivityModel::VoiceActivityModel(const std::filesystem::path& data_folder, PublishedFile file)
    : path_(data_folder / "companion" / "vad" / "silero_vad.onnx"), file_(std::move(file)) {}

Result<> VoiceActivityModel::verify() const { return verify(path_); }

Result<> VoiceActivityModel::verify(const std::filesystem::path& path) const {
    std::error_code error;
    // The size is compared first, which spares the hashing of a file that is absent or plainly
    // another.
    if (std::filesystem::file_size(path, error) != file_.bytes || error) return fail(voice_text("detector_missing"));
    const auto digest = file_sha256_hex(path);
    if (!digest) return fail(voice_text("detector_unreadable"));
    if (*digest != file_.sha256) return fail(voice_text("detector_damaged"));
    return {};
}

Result<> VoiceActivityModel::install(const Scope& scope, HttpClient& http) {
    const auto permit = TRY(one_install_.acquire(scope));
    // Asked after the permit is there: whoever waited for another install finds the file ready and
    // downloads nothing.
    if (verify()) return {};
    std::error_code error;
    std::filesystem::create_directories(path_.parent_path(), error);
    if (error) return fail(voice_text("detector_without_folder"));
    std::filesystem::path part = path_;
    part += ".part";
    // Runs on every way out. After a successful rename there is nothing left to remove.
    const AtExit clean_up([&] {
        std::error_code ignored;
        std::filesystem::remove(part, ignored);
    });
    // The file is closed when download returns, so verify reads all of it and the rename meets no
    // open handle of ours.
    TRY(download(scope, http, part));
    if (!verify(part)) return fail(voice_text("detector_damaged"));
    std::filesystem::rename(part, path_, error);
    if (error) return fail(voice_text("detector_not_installed"));
    return {};
}

Result<> VoiceActivityModel::download(const Scope& scope, HttpClient& http, const std::filesystem::path& to) const {
    constexpr std::size_t largest = 1 << 20;
    std::ofstream file(to, std::ios::binary | std::ios::trunc);
    if (!file) return fail(voice_text("detector_not_saved"));
    bool has_begun = false;
    HttpRequest request{.url = file_.url,
                        .headers = {{"User-Agent", "Tarnivel-Desktop/2 voice-activity-model-installer"}},
                        .limits = {.connect = 15s, .total = 120s, .body = largest},
                        .decoded = false,
                        .redirects = 5};
    // What these two refuse with is the answer for the user; all other errors are the network's.
    std::string refusal;
    // Keeps the text outside the response, so that it can be told from an error of the network
    // once send returns.
    const auto refuse = [&](std::string why) {
        refusal = std::move(why);
        return fail(refusal);
    };
    request.answered = [&](const HttpResponse& head) -> Result<> {
        const auto size = head.header("content-length");
        // Stops before the body when the announced size is wrong. An answer without that header
        // goes on, and verify finds a wrong size later.
        if (head.ok() && size && *size != std::to_string(file_.bytes))
            return refuse(voice_text("detector_of_other_size"));
        return {};
    };
    request.receive = [&](std::string_view piece) -> Result<> {
        has_begun = true;
        if (!file.write(piece.data(), static_cast<std::streamsize>(piece.size())))
            return refuse(voice_text("detector_not_saved"));
        return {};
    };
    const auto response = http.send(scope, std::move(request));
    // Comes before the response is looked at, since a refusal makes send fail too and would
    // otherwise read as an interrupted download.
    if (!refusal.empty()) return fail(refusal);
    if (!response)
        return fail(response.error().cause() == http_failure::too_large ? voice_text("detector_too_large")
                    : has_begun                                         ? voice_text("detector_interrupted")
                                                                        : voice_text("detector_not_fetched"));
    if (!response->ok()) return fail(voice_text("detector_not_fetched"));
    // Buffered bytes may fail to reach the disk just now, after each write has succeeded.
    if (!file.flush()) return fail(voice_text("detector_not_saved"));
    return {};
}

}
