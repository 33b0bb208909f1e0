#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "services/bridge/lcu_connection.hpp"

namespace tarnivel::settings {
class SettingsDocument;
}

// Where the League client is installed, as the player and Windows write it ("C:\Riot Games\..."), and what the player
// has set about that.
namespace tarnivel::lcu {

// As typed or pasted, in quotes or not; empty when it isn't a path on a drive.
std::string normalize_install_path(std::string_view text);

struct InstallFolder {
    std::string path;  // of the client, which may lie deeper than the folder that was asked about
    std::string game_root;
    bool exists = false;
    bool has_client_ux = false;
    bool has_lockfile = false;
    bool has_system_yaml = false;
    bool likely_client = false;
};
std::optional<InstallFolder> inspect_install_dir(std::string_view path);  // nothing when the path is no path

bool is_existing_folder(std::string_view path);

// Two texts that name one folder have the same key: letter case, a slash at the end and links don't matter.
std::string install_folder_key(std::string_view path);

// Whether the client can be looked for there: "ok", "empty", "path-not-found" or "not-leagueclient-dir", and why.
Json validate_install_path(std::string_view path);

std::string_view normalize_lcu_region_mode(const Json& mode);  // "auto", "cn" or "global"

struct LcuRegionConfig {
    std::string_view mode = "auto";
    std::string path_override;  // empty: the client is found by itself
    bool operator==(const LcuRegionConfig&) const = default;
    Json to_json() const;  // with the path's validation
};
LcuRegionConfig read_lcu_region_config(const settings::SettingsDocument& document);

// The lockfile of a client that runs, else its program; and the folder of that. Nothing when the client hides it.
std::optional<std::filesystem::path> client_location(const bridge::LcuConnection& connection);
std::optional<std::filesystem::path> league_install_dir(const bridge::LcuConnection& connection);

// The same from a file, if that is a client's.
std::optional<std::filesystem::path> league_install_dir_from_client_path(const std::filesystem::path& file);

}
