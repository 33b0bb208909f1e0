/*
 * Shortens texts to a number of characters, preferably at the end of a sentence or clause. Lengths
 * are counted in decoded characters, not bytes, so a cut never splits a Chinese one. Voice lines
 * and captions share the search for a mark and the closing of the cut text, but differ in how far
 * back they look and in how they end without a mark. Texts within their limit are only trimmed.
 */
#include "coach/questions/caption_texts.hpp"
#include <algorithm>
#include <span>
#include <vector>
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

using Characters = std::vector<char32_t>;

std::string text_of_first(const Characters& text, std::size_t count) {
    return from_characters({text.data(), std::min(count, text.size())});
}

// Where a sentence or clause ends; not the comma of "1,500" or the point of "2.5".
bool ends_piece(const Characters& text, std::size_t at, std::u32string_view marks) {
    // A mark counts as part of a number only with a digit on both sides, so the point in "by 5.
    // Then" still ends a piece.
    const bool is_in_number =
        at > 0 && at + 1 < text.size() && is_ascii_digit(text[at - 1]) && is_ascii_digit(text[at + 1]);
    return marks.contains(text[at]) && !is_in_number;
}

// A text that ends within a sentence gets a full stop all the same.
std::string closed(std::string_view text, std::string_view stop) {
    // Only a comma or semicolon at the end is replaced; a text that ends in another mark keeps it.
    text = trim(text);
    for (const std::string_view mark : {",", ";", "，", "；"})
        if (text.ends_with(mark)) return std::string(text.substr(0, text.size() - mark.size())) + std::string(stop);
    return std::string(text);
}

}

std::string clip_voice_line(std::string_view text, std::string_view locale) {
    const bool is_english = locale == "en-US";
    const std::string_view stop = is_english ? "." : "。";
    const std::size_t most = is_english ? 110 : 25;
    const Characters all = characters(trim(text));
    if (all.size() <= most) return std::string(trim(text));
    // Looks back as far as the first character: if the last mark within the 110 of an English line
    // is a comma at 80, the line ends there with a full stop. Without a mark it is cut one
    // character short, to leave room for the stop.
    for (std::size_t end = most; end > 0; --end)
        if (ends_piece(all, end - 1, U"!,.;?！，；？。")) return closed(text_of_first(all, end), stop);
    return text_of_first(all, most - 1) + std::string(stop);
}

std::string clip_caption(std::string_view text, std::size_t most) {
    constexpr std::size_t look_back = 20;
    const Characters all = characters(trim(text));
    if (all.size() <= most) return std::string(trim(text));
    // With a limit of 60, marks from the 40th character on are considered. The bound is at least 1
    // because the loop counts an unsigned number down and would never end with a bound of 0.
    const std::size_t earliest = std::max<std::size_t>(most > look_back ? most - look_back : 1, 1);
    for (std::size_t end = most; end >= earliest; --end)
        if (ends_piece(all, end - 1, U"！，；？。")) return closed(text_of_first(all, end), "。");
    return text_of_first(all, most > 0 ? most - 1 : 0) + "…";
}

std::string finish_caption(std::string_view text, std::string_view locale) {
    constexpr std::size_t most = 60;
    return locale == "en-US" ? std::string(trim(text)) : clip_caption(text, most);
}

std::optional<std::string> short_question_text(std::string_view text) {
    constexpr std::size_t most = 30;
    std::vector<std::string> words;
    for (const std::string_view word : split_white_space(text)) words.emplace_back(word);
    // Joining the words again turns line breaks and runs of spaces into single spaces before the
    // length is measured. A longer line keeps 29 characters and the ellipsis.
    const std::string line = join(words, " ");
    if (line.empty()) return {};
    return count_characters(line) <= most ? line : std::string(first_characters(line, most - 1)) + "…";
}

}
