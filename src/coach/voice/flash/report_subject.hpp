#pragma once
#include <optional>
#include <string>
#include <string_view>

// Whose Flash a line speaks of, in its own words: "对面中单" in "对面中单没闪", "zed" in "no flash on zed".
namespace tarnivel::coach {

std::optional<std::string> extract_flash_subject(std::string_view line);

// For spoken lines in which the verb was heard as another word that sounds like it: "enemy mid blue flash". Anything
// could sound like that, so who is named here must be named well.
std::optional<std::string> extract_homophone_subject(std::string_view line);
std::optional<std::string> cast_verb_for_homophone(std::string_view word);  // "blue": "blew"

}
