#pragma once
#include <span>
#include <string>
#include <unordered_map>
#include <vector>
#include "base/core/json.hpp"
#include "service/reader/language/spelling.hpp"

namespace tarnivel::reader {

// One thing that a word can mean: {"objective", "dragon"}, {"person", "敌方打野"}
struct Meaning {
    std::string group, value;

    auto operator<=>(const Meaning&) const = default;
};

// Words and what they mean. A word may consist of several pieces, and the longest one counts.
class Lexicon {
public:
    // {group: {value: "word, another word"}}
    void add(const Json& table);
    void add(std::string_view word, const Meaning& meaning);

    bool has(std::string_view word) const;

    struct Entry {
        std::vector<std::string> keys;
        std::vector<std::string> written;  // "minute" and "minutes" have the same keys
        std::vector<Meaning> meanings;
    };
    const Entry* longest(std::span<const Piece> pieces) const;
    // An English word that isn't there, read as the only one that it can be with a slip of the finger
    const Entry* mistyped(const Piece& piece) const;

private:
    std::unordered_map<std::string, std::vector<Entry>> by_first_key_;
};

}
