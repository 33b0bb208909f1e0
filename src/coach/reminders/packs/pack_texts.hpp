#pragma once
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// Packs travel between players. So no text in them may hold a link, an address, a long number or characters that
// nobody sees. All checks fail with "unsafe_pack_text".
namespace tarnivel::coach {

enum class EmptyText { refused, allowed };
Result<> check_pack_text(std::string_view text, std::size_t most_characters, EmptyText empty = EmptyText::refused);
std::string in_one_line(std::string text);  // with blanks where lines broke
Result<> check_pack_multiline_text(std::string_view text);
Result<> check_pack_value_texts(const Json& value);  // every text in it, but no names of members

}
