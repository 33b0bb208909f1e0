#include "services/overlays/assets/recording_places.hpp"
#include "base/core/text.hpp"
#include "services/recording/files/recording_addresses.hpp"

namespace tarnivel::overlays {

std::optional<std::string_view> within(std::string_view path, std::string_view folder) {
    if (!path.starts_with(folder)) return {};
    return path.substr(folder.size());
}

namespace {

std::optional<RecordingPlace> place_in_chosen_folder(std::string_view path) {
    const std::size_t slash = path.find('/');
    if (slash == path.npos || !recording::is_safe_recording_relative_path(path.substr(slash + 1))) return {};
    const auto folder = recording::recording_folder_by_id(path.substr(0, slash));
    if (!folder) return {};
    return RecordingPlace{*folder, std::string(path.substr(slash + 1))};
}

}

std::optional<RecordingPlace> resolve_recording_target(const AssetSources& sources, std::string_view path) {
    if (const auto rest = within(path, "recording/")) {
        const auto folder = sources.data_folder();
        return folder ? std::optional(RecordingPlace{*folder, std::string(*rest)}) : std::nullopt;
    }
    if (const auto rest = within(path, "recording-managed/")) return place_in_chosen_folder(*rest);
    const auto rest = within(path, "recording-root/");
    const auto slash = rest ? rest->find('/') : std::string_view::npos;
    const auto index = slash == std::string_view::npos ? std::nullopt : parse_u64(rest->substr(0, slash));
    const auto folders = sources.data_folders();
    if (!index || *index >= folders.size()) return {};
    return RecordingPlace{folders[*index], std::string(rest->substr(slash + 1))};
}

}
