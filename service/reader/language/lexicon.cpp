/*
 * Stores words with their meanings and finds them again in a row of pieces. Each word is split
 * into keys, and words with the same keys share one entry, filed under the first key. A lookup
 * therefore compares only entries that begin like the text, while the search for a mistyped word
 * goes through all of them.
 */
#include "service/reader/language/lexicon.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"

namespace tarnivel::reader {

namespace {

bool starts_with(std::span<const Piece> pieces, const std::vector<std::string>& keys) {
    return keys.size() <= pieces.size() && std::ranges::equal(pieces.first(keys.size()), keys, {}, &Piece::key);
}

// Many short words differ in one letter, few in the order of theirs.
constexpr std::size_t shortest_slip = 4;
// Where the shorter word has just four letters, both must have the same letters: "wark" is never
// read as "ward".
bool may_be_meant(std::string_view word, std::string_view typed) {
    const std::size_t shorter = std::min(word.size(), typed.size());
    return shorter >= shortest_slip && word.front() == typed.front() && is_one_slip_away(word, typed) &&
           (shorter > shortest_slip || std::ranges::is_permutation(word, typed));
}

}

void Lexicon::add(const Json& table) {
    for (const auto& [group, values] : table.members())
        for (const auto& [value, words] : values.members())
            for (std::string_view word : split(text_of(words), ',')) add(trim(word), {group, value});
}

void Lexicon::add(std::string_view word, const Meaning& meaning) {
    std::vector<std::string> keys;
    for (Piece& piece : split_pieces(word)) keys.push_back(std::move(piece.key));
    if (keys.empty()) return;
    auto& entries = by_first_key_[keys.front()];
    auto entry = std::ranges::find(entries, keys, &Entry::keys);
    // This can move the entries of the same first key, so pointers that longest or mistyped
    // returned earlier may not be used after an add.
    if (entry == entries.end()) entry = entries.insert(entry, {std::move(keys), {}, {}});
    entry->written.push_back(ascii_lower(word));
    entry->meanings.push_back(meaning);
}

// The entry must cover the whole word, as longest is also content with its beginning.
bool Lexicon::has(std::string_view word) const {
    const std::vector<Piece> pieces = split_pieces(word);
    const Entry* entry = longest(pieces);
    return entry && entry->keys.size() == pieces.size();
}

const Lexicon::Entry* Lexicon::longest(std::span<const Piece> pieces) const {
    if (pieces.empty()) return nullptr;
    const auto entries = by_first_key_.find(pieces.front().key);
    if (entries == by_first_key_.end()) return nullptr;
    const Entry* found = nullptr;
    for (const Entry& entry : entries->second)
        if (starts_with(pieces, entry.keys) && (!found || entry.keys.size() > found->keys.size())) found = &entry;
    return found;
}

// Compares with the words as they were written, in lower case, not with their keys, since one
// entry can have several spellings.
const Lexicon::Entry* Lexicon::mistyped(const Piece& piece) const {
    const std::string typed = ascii_lower(piece.text);
    if (!piece.is_word || typed.size() < shortest_slip) return nullptr;
    const Entry* found = nullptr;
    for (const auto& [key, entries] : by_first_key_)
        for (const Entry& entry : entries) {
            const auto is_meant = [&](std::string_view word) { return may_be_meant(word, typed); };
            if (entry.keys.size() > 1 || std::ranges::none_of(entry.written, is_meant)) continue;
            // No two entries have the same keys, so a second match means that the word could be
            // either, and none is chosen.
            if (found && found->keys != entry.keys) return nullptr;
            found = &entry;
        }
    return found;
}

}
