#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/clock.hpp"
#include "base/core/result.hpp"
#include "services/bridge/lcu_connection.hpp"

// The file "game.cfg", from which the game takes its settings when it starts.
namespace tarnivel::lcu {

std::optional<std::filesystem::path> game_config_file(const bridge::LcuConnection& connection);

struct GameConfigText {
    std::string text;
    bool has_byte_order_mark = false;
};
// Fails with "replay_api_config_unreadable" or "replay_api_config_invalid_utf8".
Result<GameConfigText> read_game_cfg_text(const std::filesystem::path& file);

// The first value of that name in the section "General", as it is written.
std::optional<std::string_view> general_setting(std::string_view text, std::string_view name);
// The text with that value, which changes no other line.
std::string with_general_setting(std::string_view text, std::string_view name, std::string_view value);

// The old file stays beside the new one, named after the writer. Returns where; fails with
// "replay_api_config_write_failed" and leaves everything as it was.
Result<std::filesystem::path> write_game_cfg(const std::filesystem::path& file, const GameConfigText& content,
                                             std::string_view writer, const Clock& clock);

}
