#pragma once
#include <filesystem>
#include <optional>
#include <string_view>
#include "base/core/result.hpp"
#include "services/updates/component_updater/manifest.hpp"

// Which copy of the component is used, and whether a newer one is worth installing. Nothing here changes the disk.
namespace tarnivel::updates {

struct ComponentPlaces {
    std::filesystem::path root;     // the installed versions and their pointer
    std::filesystem::path shipped;  // the copy that came with the program, if any
};

Result<ComponentPlaces> component_places();  // of this program

// A file of the active installed version; nothing when that is unusable or the shipped copy is newer.
std::optional<std::filesystem::path> installed_component_file(const ComponentPlaces& places, std::string_view name);

// True when the validated manifest names a version that is newer than every one recorded here, failed ones included.
Result<bool> check_installed_component(const ComponentPlaces& places, const ComponentManifest& manifest);

}
