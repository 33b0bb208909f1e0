#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// What a rule's text can leave open: "{enemy_top}".
namespace tarnivel::coach {

// The names between braces, in their order
std::vector<std::string_view> placeholders_in(std::string_view text);
// The lowest pack engine that fills the placeholder; nothing when no engine does.
std::optional<std::uint64_t> placeholder_engine(std::string_view name);
// "[Your CS]" for "{my_cs}": for who reads it before a match has filled it in
std::string with_placeholder_names(std::string text, bool is_english);
bool is_numbered_value(std::string_view name);  // "value1" to "value99", also with "_lead"

}
