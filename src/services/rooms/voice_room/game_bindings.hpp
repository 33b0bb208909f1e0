#pragma once
#include <filesystem>
#include <optional>
#include <set>
#include <string_view>
#include "base/core/json.hpp"
#include "services/settings/shortcut_combo.hpp"

// Whether the game itself uses a key, by the files in which it keeps its own.
namespace tarnivel::rooms {

struct GameBindings {
    std::set<settings::ShortcutCombo> keys;
    bool has_unknown = false;  // some that can't be read
};
// Nothing for a text that is no such file.
std::optional<GameBindings> parse_input_ini_bindings(std::string_view text);
std::optional<GameBindings> parse_persisted_settings_bindings(std::string_view text);

// {status, conflict, conflictCount}; status "checked", "partial", "unavailable" or, for the shortcut, "invalid".
// Without a folder the game can't be found.
Json check_game_bindings(const std::optional<std::filesystem::path>& install, std::string_view shortcut);

}
