#pragma once
#include <string_view>
#include "services/recording/session/recording_session.hpp"

// Which files of a recording are really there.
namespace tarnivel::recording {

struct SessionAssets {
    Json paths;          // by name; null for what isn't there
    Json planned_paths;  // by name
    Json manifest;       // {schemaVersion, observedAtUnixMs, items}
};
// The status stands in where the video has no reason of its own.
SessionAssets summarize_session_assets(const RecordingSession& session, std::string_view status, std::uint64_t now_ms);

struct AssetQuestion {
    std::filesystem::path path;
    bool is_folder = false;
    bool expected = false;
    bool may_be_usable = true;
    std::string reason;  // when it isn't there
};
Json asset_availability_record(const AssetQuestion& asset);

}
