#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/clock.hpp"
#include "base/core/result.hpp"
#include "services/updates/component_updater/manifest.hpp"

// The component's folder tree: immutable version folders, and the pointer that names the active one.
namespace tarnivel::updates {

struct ComponentInstallResult {
    std::string version;
    std::string notes;
    std::uint64_t archive_size = 0;
};

// Room for the archive, its content and a margin. The free space is nothing where it can't be told.
Result<> check_component_disk_space(const ComponentManifest& manifest, std::optional<std::uint64_t> free_bytes);

// The archive must have passed the checks of its download. A version that is already there is never rewritten: it must
// prove to be exactly the signed one.
Result<ComponentInstallResult> install_component_version(const std::filesystem::path& component_root,
                                                         const std::filesystem::path& archive,
                                                         const ComponentManifest& manifest, const Clock& clock);

// Readers see the old pointer or the new one, never a part.
Result<> write_active_state(const std::filesystem::path& component_root, const ActiveComponentState& state,
                            const Clock& clock);

// Makes the version before current again when the given executable is the active version's and failed: at once when it
// couldn't be started, else only during the trial after its installation. True when the pointer was moved.
enum class RollBack { always, during_trial };
bool roll_back_failed_component(const std::filesystem::path& component_root, const std::filesystem::path& executable,
                                RollBack when, const Clock& clock);

}
