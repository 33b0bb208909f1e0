#pragma once
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Parts of a text that others take the place of. All offsets are bytes.
namespace tarnivel::diagnostics {

struct Span {
    std::size_t begin, end;
};
using Spans = std::vector<Span>;

std::string_view part_of(std::string_view text, Span span);
std::string replaced(std::string_view text, Spans spans, std::string_view replacement);  // what overlaps once

// Words as programs write them: ASCII letters and digits, "-" and "_"
bool is_word_byte(char c);
std::optional<Span> next_word(std::string_view text, std::size_t from);

// A text in which upper and lower case are the same. Only ASCII has cases here, so that all places stay where they are.
class CaselessText {
public:
    explicit CaselessText(std::string text);

    void replace(std::string_view phrase, std::string_view replacement, bool whole_words);  // the phrase in lower case
    std::string take() { return std::move(text_); }

private:
    std::string text_, plain_;
};

}
