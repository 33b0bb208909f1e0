#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "base/core/result.hpp"

// What a user types for other people to see.
namespace tarnivel::settings {

// Fails with the first rule that the text breaks: "invalid_text", "text_too_long", "forbidden_characters",
// "contact_information" or "blocked_term".
Result<> check_user_text(std::string_view text, std::size_t max_characters,
                         const std::vector<std::string>& blocked_terms);

// As the rules compare it: full-width forms, capitals and Chinese full stops don't get around them.
std::string normalize_user_text(std::string_view text);

}
