#include "services/settings/earlier_installs.hpp"
#include <string>
#include "platform/system/folders.hpp"
#include "platform/system/runtime_env.hpp"

namespace tarnivel::settings {

namespace fs = std::filesystem;

namespace {

constexpr const char* lite_identifier = "com.tarnivel.lite";
constexpr const char* lite_product = "Dovrane";

std::vector<fs::path> in_folders(std::initializer_list<const char*> folders, const fs::path& file) {
    const auto roaming = roaming_folder();
    if (!roaming) return {};
    std::vector<fs::path> paths;
    for (const char* folder : folders) paths.push_back(*roaming / folder / file);
    return paths;
}

std::vector<fs::path> match_files(const fs::path& file) {
    return in_folders({lite_identifier, "Tarnivel", "Tarnivel Lite", lite_product, "tarn-lite-client", "Electron"},
                      file);
}

std::vector<fs::path> match_cache_files(const char* folder, std::int64_t game_id) {
    if (game_id <= 0) return {};
    return match_files(fs::path(folder) / (std::to_string(game_id) + ".json"));
}

}

Result<fs::path> legacy_lite_app_data_dir() {
    return TRY(roaming_folder())
    / lite_identifier;
}
Result<fs::path> legacy_lite_data_dir() {
    return TRY(roaming_folder())
    / lite_product;
}

std::vector<fs::path> app_data_dir_candidates() {
    std::vector<fs::path> folders;
    for (auto folder : {app_data_dir(), legacy_lite_app_data_dir(), legacy_lite_data_dir()})
        if (folder) folders.push_back(std::move(*folder));
    return folders;
}

std::vector<fs::path> legacy_settings_candidates() {
    return in_folders({"com.tarnivel.desktop", "com.tarnivel.desktop.dev", "com.tarnivel.desktop.beta", lite_identifier,
                       lite_product},
                      "settings.json");
}

std::vector<fs::path> legacy_match_history_paths() { return match_files("match_history.json"); }

std::vector<fs::path> legacy_match_detail_cache_dir(std::int64_t game_id) {
    return match_cache_files("match_detail_cache", game_id);
}

std::vector<fs::path> legacy_match_timeline_cache_dir(std::int64_t game_id) {
    return match_cache_files("match_timeline_cache", game_id);
}

}
