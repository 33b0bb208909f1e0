#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "services/recording/session/recording_session.hpp"

// Which files of a recording are really there.
namespace tarnivel::recording {

struct SessionAssets {
    Json paths;          // by name; null for what isn't there
    Json planned_paths;  // by name
    Json manifest;       // {schemaVersion, observedAtUnixMs, items}
};
inline constexpr std::string_view asset_contract = "recording_asset_manifest_v1";

// The status stands in where the video has no reason of its own.
SessionAssets summarize_session_assets(const RecordingSession& session, std::string_view status, std::uint64_t now_ms);

struct AssetQuestion {
    std::filesystem::path path;
    bool is_folder = false;
    bool expected = false;
    bool may_be_usable = true;
    std::string reason;    // when it isn't there
    bool cleaned = false;  // clean-up has deleted it
};
Json asset_availability_record(const AssetQuestion& asset);

// What decides which files a recording should have
struct ExpectedAssets {
    std::filesystem::path folder;
    bool samples = false;
    bool decision_events = false;
    bool frames = false;
    bool scenes = false;
    std::filesystem::path video;
    std::string_view video_status;
    bool video_ready = false;
    std::string video_reason;
};
struct NamedAsset {
    std::string_view name;
    AssetQuestion question;
};
std::vector<NamedAsset> session_assets(const ExpectedAssets& expected);
SessionAssets summarize_assets(const std::vector<NamedAsset>& assets, std::uint64_t now_ms);

}
