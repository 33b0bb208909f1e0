#pragma once
#include <cstdint>
#include <string>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::voice {

// A file that is fetched from where it was published, and known by its content
struct PublishedFile {
    std::string url;
    std::uint64_t bytes = 0;
    std::string sha256;

    explicit PublishedFile(const Json& entry);
};

// One of those that turn speech into text
struct Asset : PublishedFile {
    std::string path;          // in their folder
    std::string domestic_url;  // the same file, where mainland China reaches it

    explicit Asset(const Json& entry);
};

// The models that the program fetches when the user wants to speak to it: resources/voice/speech_models.json. What the
// document that TARNIVEL_SPEECH_MODELS names has takes the place of these.
Json speech_models();
std::vector<Asset> asr_file_manifest(const Json& models);

}
