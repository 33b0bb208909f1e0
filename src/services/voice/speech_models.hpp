#pragma once
#include <cstdint>
#include <string>
#include "base/core/json.hpp"

namespace tarnivel::voice {

// A file that is fetched from where it was published, and known by its content
struct PublishedFile {
    std::string address;
    std::uint64_t size = 0;
    std::string sha256;

    explicit PublishedFile(const Json& entry);
};

// The models that the program fetches when the user wants to speak to it: resources/voice/speech_models.json, or the
// document that TARNIVEL_SPEECH_MODELS names.
Json speech_models();

}
