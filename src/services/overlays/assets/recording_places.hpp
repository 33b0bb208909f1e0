#pragma once
#include "services/overlays/assets/asset_protocol.hpp"

namespace tarnivel::overlays {

// What a path goes on with after the folder; nothing when it doesn't begin with it.
std::optional<std::string_view> within(std::string_view path, std::string_view folder);

// The folder that holds the recordings, and the rest of the path
struct RecordingPlace {
    std::filesystem::path folder;
    std::string path;
};
std::optional<RecordingPlace> resolve_recording_target(const AssetSources& sources, std::string_view path);

}
