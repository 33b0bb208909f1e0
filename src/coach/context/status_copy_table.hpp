#pragma once
#include <array>
#include <span>
#include <string_view>

namespace tarnivel::coach {

// What a status says: the situation, and two things that the player can do about it. Keys and texts are templates,
// whose placeholders stand in braces; a segment ".v0", ".v1" … at the end of a key numbers the wordings of one
// situation.
struct StatusCopyRow {
    std::string_view key, situation;
    std::array<std::string_view, 2> options;
    bool is_unconfirmed = false;  // says that something must be looked at first
};
std::span<const StatusCopyRow> status_copy_table();

}
