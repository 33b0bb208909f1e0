#pragma once
#include <optional>
#include <string>
#include <string_view>

// A line in which the player says that an enemy has used Flash: "对面中单没闪", "their jungler burned flash". People
// say it in a thousand ways, in two languages at once, and the recogniser of speech adds its own.
namespace tarnivel::coach {

// In small letters, with single spaces and none beside Chinese characters
std::string normalize_report_text(std::string_view line);

// The many ways become few: "没闪", "has no flash", "flash on cooldown" and their like. Nothing for what is no report.
std::optional<std::string> rewrite_report_text(std::string_view line);

// Questions and guesses, and what is said of the player's own team or of a Flash that is ready
bool is_excluded_report(std::string_view text);

// Without "please record" and the like in front
std::string_view strip_request_prefixes(std::string_view text);

// A Chinese word may stand anywhere; an English one counts only as a whole. npos without one.
std::size_t find_term(std::string_view text, std::string_view term, std::size_t from = 0);
bool starts_with_term(std::string_view text, std::string_view term);

}
