#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "base/core/result.hpp"
#include "services/updates/component_updater/config.hpp"

// The documents that describe the runtime component: the signed manifest, the marker in each installed version and the
// pointer to the active one.
namespace tarnivel::updates {

inline constexpr std::string_view component_id = "ostrel";
inline constexpr std::string_view component_executable = "ostrel.exe";
inline constexpr std::uint64_t largest_component = 1536ull << 20;  // unpacked

struct ComponentFile {
    std::string path;  // relative to the version folder
    std::uint64_t size = 0;
    std::string sha256;
};

struct ComponentArchive {
    std::string url;
    std::uint64_t size = 0;
    std::string sha256;
    std::string signature;  // the whole text of the Minisign signature
};

struct ComponentPayload {
    std::string tree_sha256;
    std::uint64_t unpacked_size = 0;
    std::uint64_t file_count = 0;
    std::string entrypoint;
    std::vector<std::string> required_files;
    std::vector<ComponentFile> files;
};

struct ComponentManifest {
    std::string schema_version;
    std::string component;
    std::string channel;
    std::string target;
    std::string version;
    std::string minimum_client_version;
    std::string published_at;
    std::string notes;
    std::string fallback_installer_url;
    ComponentArchive archive;
    ComponentPayload payload;
};

Result<ComponentManifest> read_component_manifest(std::string_view json);

// The checks that come before any download; the first failure is returned.
Result<> validate_component_manifest(const ComponentManifest& manifest, const ComponentUpdateConfig& config,
                                     std::string_view program_version);

// Written into every version, and so part of what is signed.
struct ComponentMarker {
    std::string version;
    std::string tree_sha256;
};

// Nothing where the file can't be read or marks something else.
std::optional<ComponentMarker> read_component_marker(const std::filesystem::path& path);

struct InstalledComponentRef {
    std::string version;
    std::string tree_sha256;
    std::string relative_dir;  // "versions/<version>"
    std::uint64_t installed_at_ms = 0;
};

struct ActiveComponentState {
    std::optional<InstalledComponentRef> current;
    std::optional<InstalledComponentRef> previous;  // what was current before
    std::optional<InstalledComponentRef> failed;    // rolled back after its trial
};

std::optional<ActiveComponentState> read_active_component_state(const std::filesystem::path& component_root);
std::string active_component_text(const ActiveComponentState& state);

std::optional<std::filesystem::path> resolve_installed_component_dir(const std::filesystem::path& component_root,
                                                                     const InstalledComponentRef& reference);

// The path with forward slashes, when it stays below the folder that it will be joined with.
Result<std::string> safe_component_path(std::string_view path);

}
