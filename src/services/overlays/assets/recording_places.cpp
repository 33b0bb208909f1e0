#include "services/overlays/assets/recording_places.hpp"
#include "base/core/missing.hpp"
#include "base/core/text.hpp"

namespace tarnivel::overlays {

std::optional<std::string_view> within(std::string_view path, std::string_view folder) {
    if (!path.starts_with(folder)) return {};
    return path.substr(folder.size());
}

std::optional<RecordingPlace> resolve_recording_target(const AssetSources& sources, std::string_view path) {
    if (const auto rest = within(path, "recording/")) {
        const auto folder = sources.data_folder();
        return folder ? std::optional(RecordingPlace{*folder, std::string(*rest)}) : std::nullopt;
    }
    if (path.starts_with("recording-managed/")) return missing<"recording: folders that the user chose">();
    const auto rest = within(path, "recording-root/");
    const auto slash = rest ? rest->find('/') : std::string_view::npos;
    const auto index = slash == std::string_view::npos ? std::nullopt : parse_u64(rest->substr(0, slash));
    const auto folders = sources.data_folders();
    if (!index || *index >= folders.size()) return {};
    return RecordingPlace{folders[*index], std::string(rest->substr(slash + 1))};
}

}
