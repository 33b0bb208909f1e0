#pragma once
#include <filesystem>
#include "base/core/async.hpp"
#include "platform/net/http.hpp"
#include "services/voice/speech_models.hpp"

namespace tarnivel::voice {

// What automatic listening tells speech from noise by. The user installs it when he first wants to be listened to.
// Failures are texts for the user.
class VoiceActivityModel {
public:
    VoiceActivityModel(const std::filesystem::path& data_folder, PublishedFile file);

    const std::filesystem::path& path() const { return path_; }
    Result<> verify() const;  // reads the whole file
    Result<> install(const Scope& scope, HttpClient& http);

private:
    Result<> verify(const std::filesystem::path& path) const;
    Result<> download(const Scope& scope, HttpClient& http, const std::filesystem::path& to) const;

    const std::filesystem::path path_;
    const PublishedFile file_;
    Semaphore one_install_{1};
};

}
