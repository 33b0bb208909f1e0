/*
 * Reads a number in digits, English words or Chinese characters from the front of a row of pieces,
 * and tells how many pieces it took. Each piece gets its worth from its own digits or from a table
 * read once. A loop keeps one open value, which a multiplier after it turns into a part of the
 * total; what is still open at the end is added last.
 */
#include "service/reader/language/amounts.hpp"
#include <algorithm>
#include <map>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "service/reader/language/documents.hpp"

namespace tarnivel::reader {

namespace {

constexpr double half = 0.5;

// What the words for numbers are worth
std::optional<double> worth(const Piece& piece) {
    static const auto numbers = [] {
        std::map<std::string, double, std::less<>> read;
        const Json table = json_document("numbers.json");
        for (const auto& [value, words] : table.members())
            for (std::string_view word : split_white_space(text_of(words)))
                read[split_pieces(word).front().key] = *parse_f64(value);
        return read;
    }();
    if (piece.is_number) return parse_f64(piece.text);
    const auto found = numbers.find(piece.key);
    return found == numbers.end() ? std::nullopt : std::optional(found->second);
}

// 十 multiplies although it is below 100, so that 二十五 becomes 2 * 10 + 5. Digits never do: "100" is
// a plain value.
bool multiplies(const Piece& piece, double value) { return !piece.is_number && (value >= 100 || piece.key == "十"); }
bool starts_with(std::span<const Piece> pieces, std::span<const std::string_view> keys) {
    return pieces.size() >= keys.size() && std::ranges::equal(pieces.first(keys.size()), keys, {}, &Piece::key);
}
bool is_article(const Piece& piece) { return one_of(piece.key, {"a", "an"}); }

}

std::optional<Amount> read_amount(std::span<const Piece> pieces) {
    double total = 0, factor = 0;
    std::optional<double> open;  // not yet multiplied
    bool has_zero = false;
    std::size_t at = 0;
    for (; at < pieces.size(); ++at) {
        const Piece& piece = pieces[at];
        const auto value = worth(piece);
        if (!value && at == 0 && is_article(piece)) continue;  // "a thousand"
        if (!value) break;
        if (*value == half) {
            if (at > 0) break;
            const bool has_article = pieces.size() > 1 && is_article(pieces[1]);
            return Amount{half, has_article ? 2u : 1u};
        }
        if (multiplies(piece, *value)) {
            const bool has_article = at == 1 && is_article(pieces[0]);
            if (!open && piece.is_word && !has_article) break;  // a lone "k"
            total += open.value_or(1) * *value;
            factor = *value;
            open.reset();
            has_zero = false;
        } else if (*value == 0 && factor > 0) {
            // The zero keeps the last digit from being read as hundreds: 一千零三 is 1003, not 1300.
            has_zero = true;
        } else if (!open) {
            open = *value;
        } else if (*open == 0 && total == 0 && !piece.is_word && !piece.is_number) {
            open = *value;  // "一分零五"
        } else if (piece.is_word && *open >= 20 && *open < 100 && *value < 10) {
            open = *open + *value;  // "twenty five"
        } else {
            break;
        }
    }
    // An article alone has moved past a piece without giving a value, so it is no number. A lone
    // zero is open and does count.
    if (at == 0 || (total == 0 && !open)) return {};
    constexpr std::string_view and_a_half[] = {"and", "a", "half"};
    if (open && total == 0 && starts_with(pieces.subspan(at), and_a_half)) return Amount{*open + half, at + 3};
    if (open) {
        // "一千三" and "1k3" leave out the hundreds.
        const bool is_shortened = factor >= 100 && !has_zero && *open < 10 && !pieces[at - 1].is_word;
        // 一千三 gives 1000 + 3 * 1000 / 10 = 1300. In 十五 the factor is only 10, so the 5 is added as
        // it is.
        total += is_shortened ? *open * factor / 10 : *open;
    }
    return Amount{total, at};
}

}
