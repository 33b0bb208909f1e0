#include "services/updates/component_updater/lookup.hpp"
#include "base/core/text.hpp"
#include "base/core/versions.hpp"
#include "platform/system/folders.hpp"
#include "platform/system/runtime_env.hpp"

namespace tarnivel::updates {

namespace fs = std::filesystem;

namespace {

constexpr std::string_view marker_name = "component.json";

std::optional<ComponentMarker> shipped_marker(const ComponentPlaces& places) {
    return read_component_marker(places.shipped / marker_name);
}

bool shipped_copy_wins(const ComponentMarker& shipped, const InstalledComponentRef& current) {
    const auto shipped_version = SemanticVersion::parse(shipped.version);
    const auto current_version = SemanticVersion::parse(current.version);
    if (!shipped_version || !current_version) return true;
    return *shipped_version > *current_version && shipped.tree_sha256 != current.tree_sha256;
}

constexpr const char* remote_context = "remote component version is not valid SemVer";

}

Result<ComponentPlaces> component_places() {
    const fs::path root = TRY(app_data_dir())
    / "components" / component_id;
    const fs::path program = TRY(executable_path());
    return ComponentPlaces{.root = root, .shipped = program.parent_path() / "resources" / component_id};
}

std::optional<fs::path> installed_component_file(const ComponentPlaces& places, std::string_view name) {
    const auto relative = safe_component_path(name);
    const auto state = read_active_component_state(places.root);
    if (!relative || !state || !state->current) return {};
    const InstalledComponentRef& current = *state->current;
    if (auto shipped = shipped_marker(places); shipped && shipped_copy_wins(*shipped, current)) return {};

    const auto folder = resolve_installed_component_dir(places.root, current);
    if (!folder) return {};
    const auto marker = read_component_marker(*folder / marker_name);
    if (!marker || marker->version != current.version || marker->tree_sha256 != current.tree_sha256) return {};
    fs::path file = *folder / *relative;
    std::error_code error;
    if (!fs::is_regular_file(file, error)) return {};
    return file;
}

Result<bool> check_installed_component(const ComponentPlaces& places, const ComponentManifest& manifest) {
    const std::string& remote_tree = manifest.payload.tree_sha256;
    if (const auto state = read_active_component_state(places.root)) {
        const SemanticVersion remote = TRY(parse_version(remote_context, manifest.version));
        for (const auto* reference : {&state->current, &state->previous, &state->failed}) {
            if (!*reference) continue;
            if (ascii_equal((*reference)->tree_sha256, remote_tree)) return false;
            if (remote <= TRY(parse_version("installed component version is not valid SemVer", (*reference)->version)))
                return false;
        }
    }

    const auto installed = installed_component_file(places, marker_name);
    auto marker = installed ? read_component_marker(*installed) : std::nullopt;
    if (!marker) marker = shipped_marker(places);
    if (!marker) return true;
    if (ascii_equal(marker->tree_sha256, remote_tree)) return false;
    const SemanticVersion local = TRY(parse_version("local component version is not valid SemVer", marker->version));
    return TRY(parse_version(remote_context, manifest.version))
    > local;
}

}
