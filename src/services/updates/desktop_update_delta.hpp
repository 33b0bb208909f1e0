#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "base/core/result.hpp"
#include "base/core/urls.hpp"
#include "services/updates/installer_delta.hpp"

// The program's own update by patch: the new installer is rebuilt from the one that installed the running version.
namespace tarnivel::updates {

struct DeltaUpdateContext {
    Json manifest;  // the signed update manifest
    std::string channel;
    std::string current_version;
    std::string target_version;
    Url installer_url;
    std::string installer_signature;  // of the full installer
    std::string public_key;
    std::filesystem::path update_base_dir;
};

// The patch that leads from the running version to the offered one; nothing when there is none.
Result<std::optional<DeltaManifest>> parse_delta_manifest(const DeltaUpdateContext& context);

// The kept installer of the running version; nothing when there is none for this version and channel.
Result<std::optional<std::string>> load_update_base(const DeltaUpdateContext& context, const DeltaManifest& delta);

// The new installer, which must carry the full installer's own signature.
Result<std::string> rebuild_delta_installer(const DeltaUpdateContext& context, const DeltaManifest& delta,
                                            std::string_view base, std::string_view patch);

// Starts the installer once the file has proved to be the verified bytes; it can't be changed in between.
Result<> launch_staged_installer(const std::filesystem::path& staged, std::string_view verified);

// What the installer is told: where to install to, and with what the program is to be started again.
std::string installer_parameters(const std::vector<std::string>& program_arguments,
                                 const std::filesystem::path& install_dir);

// Keeps the installer of the version that now runs as the base of the next patch. The pending record names the version
// and channel that were installed; one of another version is passed over.
Result<> store_update_base(const std::filesystem::path& base_dir, const std::filesystem::path& installer,
                           const Json& pending, std::string_view running_version);

}
