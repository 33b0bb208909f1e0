#pragma once
#include <cstdint>
#include <filesystem>
#include <string>
#include "base/core/async.hpp"
#include "platform/net/http.hpp"

namespace tarnivel::voice {

// A file that is fetched from where it was published, and known by its content
struct PublishedFile {
    std::string address;
    std::uint64_t size = 0;
    std::string sha256;
};

// What automatic listening tells speech from noise by. The user installs it when he first wants to be listened to.
// Failures are texts for the user.
class VoiceActivityModel {
public:
    static const PublishedFile published;

    // The folder of the program's data
    explicit VoiceActivityModel(const std::filesystem::path& data_folder, PublishedFile file = published);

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
