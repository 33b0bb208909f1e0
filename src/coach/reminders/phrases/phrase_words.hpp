#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <utility>
#include "base/core/json.hpp"

// What the readers of phrases share: words at the ends of a text, numbers and quotes. All texts point into the phrase.
namespace tarnivel::coach {

// Take a word off the text; false, and nothing changes, when it isn't there.
bool take_start(std::string_view& text, std::string_view word);
bool take_end(std::string_view& text, std::string_view word);

struct PhraseWord {
    std::string_view word, meaning;
};
using PhraseWords = std::span<const PhraseWord>;
std::optional<std::string_view> meaning_of(PhraseWords words, std::string_view text);     // of the whole text
std::optional<std::string_view> take_meaning(PhraseWords words, std::string_view& text);  // of its beginning

using TextHalves = std::pair<std::string_view, std::string_view>;
std::optional<TextHalves> split_once(std::string_view text, std::string_view separator);
std::string_view without_trailing(std::string_view text, std::span<const std::string_view> endings);  // all of them

// Without the white space and the punctuation around it
std::string_view normalize_phrase(std::string_view text);

// What a text is about, without "when" before and after it: one word on each side
std::string_view condition_phrase_core(std::string_view text);

// A quoted beginning, 「…」, “…” or "…", and what follows it
std::optional<TextHalves> unquote(std::string_view text);
// What is quoted when that is all, else the text itself
std::string_view unquoted_whole(std::string_view text);
bool has_quote(std::string_view text);

// "12", "+7", "十五", "一百零五", up to 999 in words
std::optional<std::int64_t> read_count(std::string_view text);
std::optional<std::int64_t> read_digits(std::string_view text);   // digits alone
std::optional<std::int64_t> read_seconds(std::string_view text);  // "两分钟", "1分30秒", "90秒"

bool is_question_text(std::string_view text);

// A condition about the player himself
Json own_condition(std::string_view kind);

// A gold difference of which the player hasn't said yet whether he means being ahead or behind
bool gold_direction_pending(std::string_view phrase);

}
