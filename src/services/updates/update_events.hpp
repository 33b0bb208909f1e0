#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"
#include "services/updates/component_updater/installation.hpp"
#include "services/updates/component_updater/manifest.hpp"

// What pages are told about component updates. The program version is the program's own, not the component's.
namespace tarnivel::updates {

Json component_download_status(const ComponentManifest& manifest, std::string_view program_version,
                               std::uint64_t downloaded);

// Answers with `success`, `status` (also the payload of the event "update-status") and `update`.
Json check_component_update(const ComponentManifest& manifest, std::string_view program_version);
Json apply_component_update(const ComponentInstallResult& installed, std::string_view program_version);

}
