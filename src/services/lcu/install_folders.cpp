/*
 * Turns what a player typed, or what a running client reveals, into the folder of the League
 * client and judges whether a client lies there. Text goes through normalize_install_path first;
 * inspect_install_dir then moves from a launcher, root or program to the client's folder and looks
 * for telltale files, and validate_install_path sums up the outcome as one code. Nothing is kept
 * between calls, so the answers follow the disk as it is at that moment.
 */
#include "services/lcu/install_folders.hpp"
#include "base/core/text.hpp"
#include "platform/system/client_processes.hpp"
#include "platform/system/drive_paths.hpp"
#include "platform/system/process_snapshot.hpp"
#include "services/settings/settings_document.hpp"

namespace tarnivel::lcu {

namespace fs = std::filesystem;

namespace {

std::string_view strip(std::string_view text, char quote) {
    while (text.starts_with(quote)) text.remove_prefix(1);
    while (text.ends_with(quote)) text.remove_suffix(1);
    return text;
}

bool exists(std::string_view path) {
    const auto native = native_path(path);
    // With an error code, a place that can't be read counts as missing instead of throwing.
    std::error_code failed;
    return native && fs::exists(*native, failed);
}

std::string lower_name(std::string_view path) { return to_lower(drive_path_name(path)); }

// The launcher's folder, the game's root or a program stand for the client that belongs to them.
std::string client_folder(std::string path) {
    if (to_lower(path).ends_with(".exe"))
        if (auto folder = drive_path_parent(path)) path = std::move(*folder);

    const std::string name = lower_name(path);
    if (name == "leagueclient") return path;
    // For the launcher the search starts one level up: "C:\Riot Games\Riot Client\x.exe" leads to
    // "C:\Riot Games" and from there to "C:\Riot Games\LeagueClient". When neither place below
    // exists, the path comes back as given, just without the program's name.
    const auto root = name == "riot client" ? drive_path_parent(path) : path;
    if (!root) return path;
    for (const char* client : {"LeagueClient", "TCLS\\LeagueClient"})
        if (std::string found = inside_drive_path(*root, client); is_existing_folder(found)) return found;
    return path;
}

}

std::string normalize_install_path(std::string_view text) {
    const std::string plain = replace_all(replace_all(std::string(trim(text)), "\u201c", "\""), "\u201d", "\"");
    // Quotes come off from the outside in, so single quotes within double ones go too. The second
    // trim is for blanks inside the quotes.
    std::string path = replace_all(std::string(trim(strip(strip(strip(plain, '"'), '\''), '`'))), "/", "\\");
    // The backslash is required: "C:\" passes, while "C:", "Games\LoL" and network paths that
    // begin with two backslashes give an empty text.
    const bool on_drive = path.size() > 2 && is_ascii_letter(path[0]) && path[1] == ':' && path[2] == '\\';
    return on_drive ? path : std::string();
}

bool is_existing_folder(std::string_view path) {
    const auto native = native_path(path);
    std::error_code failed;
    return native && fs::is_directory(*native, failed);
}

std::string install_folder_key(std::string_view path) {
    if (const auto native = native_path(path)) {
        std::error_code missing;
        const fs::path real = fs::canonical(*native, missing);
        if (!missing) return real.string();
    }
    // The folder is missing or can't be resolved, so the text itself must serve: "C:\Games\LoL\"
    // gives "c:\games\lol".
    std::string key = to_lower(path);
    while (key.ends_with('\\')) key.pop_back();
    return key;
}

std::optional<InstallFolder> inspect_install_dir(std::string_view path) {
    std::string normal = normalize_install_path(path);
    if (normal.empty()) return {};

    InstallFolder folder{.path = client_folder(std::move(normal))};
    const std::string name = lower_name(folder.path);
    folder.game_root = folder.path;
    // The parent is kept because system.yaml is looked for there as well as beside the client.
    if (name == "leagueclient" || name == "tcls")
        if (auto parent = drive_path_parent(folder.path)) folder.game_root = std::move(*parent);

    const auto has = [](std::string_view place, std::string_view file) {
        return exists(inside_drive_path(place, file));
    };
    folder.exists = exists(folder.path);
    folder.has_client_ux = has(folder.path, "LeagueClientUx.exe") || has(folder.path, "LeagueClient.exe");
    folder.has_lockfile = has(folder.path, "lockfile");
    folder.has_system_yaml = has(folder.path, "system.yaml") || has(folder.game_root, "system.yaml");
    folder.likely_client = folder.has_client_ux || folder.has_lockfile || folder.has_system_yaml;
    // Without such files a telling word anywhere in the path is enough, so "D:\lol" counts even
    // while it is empty. The launcher's folder is excepted, or "D:\League\Riot Client" would pass
    // for the client.
    if (!folder.likely_client && name != "riot client") {
        const std::string whole = to_lower(folder.path);
        for (const char* word : {"league", "lol", "英雄联盟"}) folder.likely_client |= whole.contains(word);
    }
    return folder;
}

Json validate_install_path(std::string_view path) {
    const std::string normal = normalize_install_path(path);
    const auto found = inspect_install_dir(normal);
    const InstallFolder folder = found.value_or(InstallFolder());
    // The first test that fails names the code. Text that isn't a path on a drive also ends as
    // "empty", and that is reported as valid, since no override is a proper setting.
    const char* code = !found                  ? "empty"
                       : !folder.exists        ? "path-not-found"
                       : !folder.likely_client ? "not-leagueclient-dir"
                                               : "ok";
    return Json::object({{"provided", found.has_value()},
                         {"normalized", normal},
                         {"preferredDir", folder.path},
                         {"valid", !found || (folder.exists && folder.likely_client)},
                         {"code", code},
                         {"exists", folder.exists},
                         {"likelyLeagueClient", folder.likely_client},
                         {"hasLeagueClientUx", folder.has_client_ux},
                         {"hasLockfile", folder.has_lockfile},
                         {"hasSystemYaml", folder.has_system_yaml}});
}

// The views returned are of literals, so LcuRegionConfig can keep one after the settings document
// is gone.
std::string_view normalize_lcu_region_mode(const Json& mode) {
    const std::string text = to_lower(trim(mode.as_text().value_or("")));
    if (one_of(text, {"cn", "zh", "china", "wegame", "tencent"})) return "cn";
    if (one_of(text, {"global", "intl", "international", "riot", "world", "overseas"})) return "global";
    return "auto";
}

Json LcuRegionConfig::to_json() const {
    return Json::object(
        {{"mode", mode}, {"pathOverride", path_override}, {"pathValidation", validate_install_path(path_override)}});
}

LcuRegionConfig read_lcu_region_config(const settings::SettingsDocument& document) {
    const Json& mode = document["lcuRegionMode"];  // an object in which older versions kept both
    std::string_view path = mode["pathOverride"].as_text().value_or("");
    // This key counts only when the object holds no path. Both views point into the document;
    // normalize_install_path makes the copy that outlives it.
    if (path.empty()) path = document["lcuInstallPathOverride"].as_text().value_or("");
    return {normalize_lcu_region_mode(mode.is_object() ? mode["mode"] : mode), normalize_install_path(path)};
}

std::optional<fs::path> client_location(const bridge::LcuConnection& connection) {
    if (connection.lockfilePath) return connection.lockfilePath;
    return connection.pid ? process_image_path(*connection.pid) : std::nullopt;
}

std::optional<fs::path> league_install_dir(const bridge::LcuConnection& connection) {
    const auto file = client_location(connection);
    return file && file->has_parent_path() ? std::optional(file->parent_path()) : std::nullopt;
}

std::optional<fs::path> league_install_dir_from_client_path(const fs::path& file) {
    const std::string name = file.filename().string();
    const bool is_clients = ascii_equal(name, "lockfile") || is_client_process_name(name);
    return is_clients && file.has_parent_path() ? std::optional(file.parent_path()) : std::nullopt;
}

}
