/*
 * Cuts text into pieces and gives each a key under which its different forms compare equal.
 * split_pieces lets Pieces walk the text once, taking a word, a number or a single character at a
 * time; words get their key from stem. The pieces' texts are views into the given text, which must
 * outlive them. Apart from that, one function replaces traditional characters and one recognises a
 * single typing slip.
 */
#include "service/reader/language/spelling.hpp"
#include <algorithm>
#include <unordered_map>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "service/reader/language/documents.hpp"

namespace tarnivel::reader {

namespace {

// Leaves the word alone if fewer than `shortest_left` letters would remain, so "king" doesn't
// become "k".
bool take_ending(std::string& word, std::string_view ending, std::size_t shortest_left) {
    if (!word.ends_with(ending) || word.size() < ending.size() + shortest_left) return false;
    word.resize(word.size() - ending.size());
    return true;
}

// "dies", "stopped" and "taking" become what "die", "stop" and "take" become, too. It needn't be a word.
std::string stem(std::string word) {
    // "her", "let", "run", and "rat", as players call Twitch
    const bool is_like_another = one_of(word, {"here", "lets", "rune", "runes", "rate", "rates", "rated", "rating"});
    if (word.size() < 4 || is_like_another) return word;
    // The plural goes first, so that the ending before it is seen: "timings" becomes "timing",
    // then "tim", and "time" loses its "e" to become "tim" as well.
    if (!word.ends_with("ss")) take_ending(word, "s", 3);
    if (!take_ending(word, "ing", 3)) take_ending(word, "ed", 3);
    // "stopped" is "stopp" by now and loses one "p" to equal "stop". The endings above leave at
    // least three letters, so the second last one exists.
    const bool is_doubled = word.back() == word[word.size() - 2];
    if (word.size() > 3 && (is_doubled || word.ends_with('e'))) word.pop_back();
    return word;
}

bool is_apostrophe(std::string_view character) { return one_of(character, {"'", "’", "‘", "`"}); }

class Pieces {
public:
    explicit Pieces(std::string_view text) : rest_(text) {}

    std::vector<Piece> all() {
        while (!rest_.empty()) {
            const std::string_view next = first_characters(rest_, 1);
            if (is_ascii_letter(next.front()))
                take_word();
            else if (is_ascii_digit(next.front()))
                take_number();
            else if (next == "-" && !pieces_.empty() && pieces_.back().is_word &&
                     pieces_.back().text.end() == rest_.data())
                rest_.remove_prefix(1);  // "anti-heal" is "anti heal"
            else
                take(next.size(), std::string(next));
        }
        return std::move(pieces_);
    }

private:
    void take(std::size_t size, std::string key, bool is_word = false, bool is_number = false) {
        const std::string_view text = rest_.substr(0, size);
        rest_.remove_prefix(size);
        // White space is consumed but makes no piece.
        if (!trim(text).empty()) pieces_.push_back({text, std::move(key), is_word, is_number});
    }

    void take_word() {
        std::string letters;
        std::size_t size = 0;
        while (size < rest_.size()) {
            const std::string_view next = first_characters(rest_.substr(size), 1);
            const std::string_view after = rest_.substr(size + next.size());
            if (is_ascii_letter(next.front()))
                letters += next;
            else if (!is_apostrophe(next) || after.empty() || !is_ascii_letter(after.front()))
                break;
            // An apostrophe counts towards the length but not the letters, and only if a letter
            // follows: "don't" has the key "dont", while a closing quote stays outside.
            size += next.size();
        }
        take(size, stem(ascii_lower(letters)), true);
    }

    // "1,300", "1.5" and "14:30" are one number each.
    void take_number() {
        std::size_t size = 0;
        const auto is_digit = [&](std::size_t at) { return at < rest_.size() && is_ascii_digit(rest_[at]); };
        // A point, comma or colon belongs to the number only if a digit follows, so the full stop
        // in "at 14:30." is a piece of its own.
        while (is_digit(size) ||
               (size < rest_.size() && std::string_view(".,:").contains(rest_[size]) && is_digit(size + 1)))
            ++size;
        std::string digits(rest_.substr(0, size));
        std::erase(digits, ',');
        take(size, std::move(digits), false, true);
    }

    std::string_view rest_;
    std::vector<Piece> pieces_;
};

}

std::string in_simplified_characters(std::string_view text) {
    static const auto simplified = [] {
        const Json table = json_document("characters.json");
        const auto from = characters(text_of(table["traditional"])), to = characters(text_of(table["simplified"]));
        std::unordered_map<char32_t, char32_t> made;
        // Both lists go in step, the character at i replacing the one at i. `at` throws if the
        // simplified list is shorter.
        for (std::size_t i = 0; i < from.size(); ++i) made.emplace(from[i], to.at(i));
        return made;
    }();
    std::string written;
    for (const char32_t character : characters(text)) {
        const auto known = simplified.find(character);
        append_character(written, known == simplified.end() ? character : known->second);
    }
    return written;
}

std::vector<Piece> split_pieces(std::string_view text) { return Pieces(text).all(); }

bool is_one_slip_away(std::string_view a, std::string_view b) {
    if (a.size() > b.size()) std::swap(a, b);
    // What both share at the start is cut off, so the slip must be at the first place left:
    // "baorn" and "baron" leave "orn" and "ron", which differ by a swap. Equal words leave nothing
    // and aren't a slip. Bytes are compared, not characters.
    const auto same = static_cast<std::size_t>(std::ranges::mismatch(a, b).in1 - a.begin());
    const std::string_view left = a.substr(same), right = b.substr(same);
    if (a.size() + 1 == b.size()) return left == right.substr(1);
    if (a.size() != b.size() || left.empty()) return false;
    return left.substr(1) == right.substr(1) ||
           (left.size() > 1 && left[0] == right[1] && left[1] == right[0] && left.substr(2) == right.substr(2));
}

}
