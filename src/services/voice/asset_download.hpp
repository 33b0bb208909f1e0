#pragma once
#include <filesystem>
#include <functional>
#include <string>
#include "base/core/async.hpp"
#include "platform/net/http.hpp"
#include "services/voice/speech_models.hpp"

namespace tarnivel::voice {

// One large file on its way to the disk. What is there already isn't fetched again.
struct AssetDownload {
    const PublishedFile& file;
    const std::string& url;  // one of its addresses
    const std::filesystem::path& target;
    std::function<void(std::uint64_t downloaded)> report;
};

// Afterwards the whole file is there and has been checked. Failures are texts for the user.
Result<> download_asr_asset(const Scope& scope, HttpClient& http, const AssetDownload& job);

}
