#pragma once
#include <optional>
#include <string_view>

// By a few short sentences the player steers the lesson that is read to him.
namespace tarnivel::coach {

// "previous", "next", "skip", "pause" or "resume"
std::optional<std::string_view> parse_mainline_command(std::string_view line);

std::string_view mainline_command_reply(std::string_view action, bool was_done, bool in_english);

}
