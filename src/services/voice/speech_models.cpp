#include "services/voice/speech_models.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"

namespace tarnivel::voice {

PublishedFile::PublishedFile(const Json& entry)
    : address(text_of(entry["address"])), size(entry["size"].as_u64().value_or(0)), sha256(text_of(entry["sha256"])) {}

Json speech_models() {
    if (const auto path = env("TARNIVEL_SPEECH_MODELS"))
        if (auto others = read_json(*path)) return *std::move(others);
    return json_resource("voice/speech_models.json");
}

}
