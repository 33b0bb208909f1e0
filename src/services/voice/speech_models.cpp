/*
 * Reads the list of speech models from the built-in JSON and turns its "recognition" entries into
 * assets.
 */
#include "services/voice/speech_models.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"

namespace tarnivel::voice {

// An entry without a usable size gets 0 bytes.
PublishedFile::PublishedFile(const Json& entry)
    : url(text_of(entry["url"])), bytes(entry["bytes"].as_u64().value_or(0)), sha256(text_of(entry["sha256"])) {}

Asset::Asset(const Json& entry)
    : PublishedFile(entry), path(text_of(entry["path"])), domestic_url(text_of(entry["domestic_url"])) {}

// Replacement goes by top-level key: another document's "recognition" takes the place of the whole
// list, and keys it lacks stay built in.
Json speech_models() {
    Json models = json_resource("voice/speech_models.json");
    if (const auto path = env("TARNIVEL_SPEECH_MODELS"))
        if (const auto others = read_json(*path))
            for (const auto& [key, value] : others->members()) models.set(key, value);
    return models;
}

std::vector<Asset> asr_file_manifest(const Json& models) {
    std::vector<Asset> files;
    for (const Json& entry : models["recognition"].items()) files.emplace_back(entry);
    return files;
}

}
