#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "services/overlays/scoreboard/scoreboard_roster.hpp"

// A click on an enemy's spell makes the game write a line into the chat, as players do by hand: "Zed flash".
namespace tarnivel::overlays {

// The enemies whose Flash is down by what is new in the chat, in the order of the lines, each once. Without lines from
// before, only the last ones can be new: as many as there were clicks, or those of the last moment.
std::vector<ScoreboardRosterEntry> find_flash_calls_in_chat(const std::vector<std::string>& lines_before,
                                                            const std::vector<std::string>& lines,
                                                            const std::vector<ScoreboardRosterEntry>& roster,
                                                            std::size_t clicks);

std::optional<std::string_view> chat_line_timestamp(std::string_view line);  // "[12:34] …": "12:34"

}
