#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

// What a rule's text can leave open: "{enemy_top}".
namespace tarnivel::coach {

// The names between braces, in their order
std::vector<std::string_view> placeholders_in(std::string_view text);
// The lowest pack engine that fills the placeholder; nothing when no engine does.
std::optional<std::uint64_t> placeholder_engine(std::string_view name);
bool is_numbered_value(std::string_view name);  // "value1" to "value99", also with "_lead"

}
