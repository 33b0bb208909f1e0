/*
 * Finds the catalogue entry that a text read from a card names. The text is routed by script to a
 * Latin or a Han matcher, which strip it and the entries' names to comparable forms. Both let an
 * exact match decide, and otherwise take the longest near match by containment; ambiguity gives
 * null. The result points into the given entries, so they must outlive it.
 */
#include "services/mayhem/recognition/augment_names.hpp"
#include "base/core/text.hpp"

namespace tarnivel::mayhem {

namespace {

bool is_han(char32_t c) { return c >= 0x3400 && c <= 0x9FFF; }

bool has_han(std::string_view text) { return std::ranges::any_of(characters(text), is_han); }

// Spaces, punctuation and non-ASCII bytes drop out: "Ice-Cold 2" becomes "icecold2".
std::string latin_form(std::string_view text) {
    std::string form;
    for (const char c : ascii_lower(text))
        if (is_ascii_letter(char32_t(c)) || is_ascii_digit(char32_t(c))) form += c;
    return form;
}

std::vector<std::string> latin_match_keys(const AugmentEntry& entry) {
    std::string_view key = entry.key;
    for (const std::string_view prefix : {"ARAM_", "aram_"})
        if (key.starts_with(prefix)) {
            key.remove_prefix(prefix.size());
            break;
        }
    std::vector<std::string> keys{latin_form(entry.name_en), latin_form(key)};
    // A name with Han is left out, since the few Latin letters it may hold would make a misleading
    // key.
    if (!has_han(entry.name)) keys.push_back(latin_form(entry.name));
    std::erase(keys, "");
    return keys;
}

// How much of two texts agrees where one lies in the other and isn't much longer; 0 otherwise.
template <class Text>
std::size_t common_length(const Text& a, const Text& b) {
    const std::size_t least = std::min(a.size(), b.size()), most = std::max(a.size(), b.size());
    const bool contained = a.find(b) != Text::npos || b.find(a) != Text::npos;
    // The shorter must have at least 70% of the longer's length: 7 of 10 scores 7, 6 of 10 scores
    // 0.
    return contained && least * 10 >= most * 7 ? least : 0;
}

// The highest score wins, unless another has the same.
class Best {
public:
    void offer(const AugmentEntry& entry, std::size_t score, bool same_id_is_no_tie) {
        // Turning 0 away here also means that an equal score can only come once best_ is set.
        if (score == 0 || score < score_) return;
        const bool equal = score == score_;
        if (equal) {
            // A tie stays until a higher score replaces both.
            tied_ |= !same_id_is_no_tie || entry.id != best_->id;
            return;
        }
        best_ = &entry;
        score_ = score;
        tied_ = false;
    }
    const AugmentEntry* winner() const { return tied_ ? nullptr : best_; }

private:
    const AugmentEntry* best_ = nullptr;
    std::size_t score_ = 0;
    bool tied_ = false;
};

const AugmentEntry* match_latin(std::string_view text, const AugmentEntries& entries) {
    const std::string wanted = latin_form(text);
    std::size_t exact = 0;
    const AugmentEntry* found = nullptr;
    Best best;
    for (const AugmentEntry& entry : entries) {
        const auto keys = latin_match_keys(entry);
        if (std::ranges::find(keys, wanted) != keys.end()) {
            ++exact;
            found = &entry;
        }
        std::size_t score = 0;
        for (const std::string& key : keys) score = std::max(score, common_length(key, wanted));
        // Fewer than four agreeing letters are too little to go by. Entries that share an id don't
        // tie here.
        best.offer(entry, score > 3 ? score : 0, true);
    }
    // Two exact entries give none, without falling back to the near match.
    if (exact) return exact == 1 ? found : nullptr;
    return best.winner();
}

const AugmentEntry* match_han(std::string_view text, const AugmentEntries& entries) {
    const auto compact = [](std::string_view with_spaces) {
        const auto all = characters(strip_whitespace(with_spaces));
        return std::u32string(all.begin(), all.end());
    };
    const std::u32string wanted = compact(text);
    // Without this, blank text would exactly match an entry whose name is empty.
    if (wanted.empty()) return nullptr;
    std::size_t exact = 0;
    const AugmentEntry* found = nullptr;
    Best best;
    for (const AugmentEntry& entry : entries) {
        const std::u32string name = compact(entry.name);
        if (name == wanted) {
            ++exact;
            found = &entry;
        }
        const std::size_t score = common_length(name, wanted);
        // Two characters suffice, as a Han character tells more than a letter.
        best.offer(entry, score > 1 ? score : 0, false);
    }
    if (exact) return exact == 1 ? found : nullptr;
    return best.winner();
}

}

// Mixed text goes to the Han matcher, as does text without ASCII letters, such as bare digits.
const AugmentEntry* match_augment_text(std::string_view text, const AugmentEntries& entries) {
    const auto is_letter = [](char c) { return is_ascii_letter(char32_t(c)); };
    return std::ranges::any_of(text, is_letter) && !has_han(text) ? match_latin(text, entries)
                                                                  : match_han(text, entries);
}

}
