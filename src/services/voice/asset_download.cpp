#include "services/voice/asset_download.hpp"
#include <fstream>
#include <limits>
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "services/voice/voice_texts.hpp"

namespace tarnivel::voice {

namespace {

Result<> remove_asr_partial_file(const std::filesystem::path& file) {
    std::error_code error;
    std::filesystem::remove(file, error);
    if (error) return fail(voice_text("speech_part_not_cleared"));
    return {};
}

// A file that has come in part, and what is said to be the rest of it
class PartialFile {
public:
    explicit PartialFile(const AssetDownload& job) : job_(job) {}

    // What is longer than the file can be is no part of it.
    Result<> open() {
        std::error_code error;
        const std::uint64_t size = std::filesystem::file_size(job_.target, error);
        downloaded_ = error ? 0 : size;
        if (downloaded_ <= job_.file.bytes) return {};
        downloaded_ = 0;
        return remove_asr_partial_file(job_.target);
    }

    bool is_complete() const { return downloaded_ == job_.file.bytes; }

    // Fails only where another attempt can't help.
    Result<> fetch_rest(const Scope& scope, HttpClient& http) {
        HttpRequest request{.url = job_.url,
                            .headers = {{"User-Agent", "Tarnivel-Desktop/2 local-asr-model-installer"}},
                            .limits = {.connect = 15s, .total = 900s, .body = std::numeric_limits<std::size_t>::max()},
                            .decoded = false,
                            .http_1 = true,
                            .redirects = 10};
        if (downloaded_ > 0) request.headers.emplace_back("Range", fmt::format("bytes={}-", downloaded_));
        Result<> outcome;
        const auto note = [&outcome](Result<> step) { return outcome = std::move(step); };
        request.answered = [&](const HttpResponse& head) { return head.ok() ? note(begin(head)) : Result<>(); };
        request.receive = [&](std::string_view piece) { return note(append(piece)); };
        // Whatever the network does, the next attempt goes on from here.
        static_cast<void>(http.send(scope, std::move(request)));
        if (out_.is_open()) {
            out_.close();
            if (!out_ && outcome) return fail(voice_text("speech_not_saved"));
        }
        return outcome;
    }

private:
    Result<> begin(const HttpResponse& head) {
        constexpr int partial = 206;
        const bool goes_on = downloaded_ > 0 && head.status == partial;
        if (!goes_on) downloaded_ = 0;
        const auto announced = parse_u64(head.header("content-length").value_or(""));
        if (announced && *announced > job_.file.bytes - downloaded_) return fail(voice_text("speech_of_other_size"));
        out_.clear();
        out_.open(job_.target, std::ios::binary | (goes_on ? std::ios::app : std::ios::trunc));
        if (!out_) return fail(voice_text("speech_not_saved"));
        return {};
    }

    Result<> append(std::string_view piece) {
        if (piece.size() > job_.file.bytes - downloaded_) return fail(voice_text("speech_of_other_size"));
        if (!out_.write(piece.data(), static_cast<std::streamsize>(piece.size())))
            return fail(voice_text("speech_not_saved"));
        downloaded_ += piece.size();
        job_.report(downloaded_);
        return {};
    }

    const AssetDownload& job_;
    std::uint64_t downloaded_ = 0;
    std::ofstream out_;
};

}

Result<> download_asr_asset(const Scope& scope, HttpClient& http, const AssetDownload& job) {
    constexpr int attempts = 8;
    PartialFile file(job);
    TRY(file.open());
    for (int attempt = 0; attempt < attempts && !file.is_complete(); ++attempt) {
        TRY(scope.sleep(attempt * 400ms));
        TRY(file.fetch_rest(scope, http));
    }
    if (!file.is_complete()) return fail(voice_text("speech_interrupted"));
    const auto digest = file_sha256_hex(job.target);
    if (!digest) return fail(voice_text("speech_unreadable"));
    if (*digest == job.file.sha256) return {};
    TRY(remove_asr_partial_file(job.target));
    return fail(voice_text("speech_damaged"));
}

}
