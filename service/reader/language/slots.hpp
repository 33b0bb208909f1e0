#pragma once
#include "service/reader/language/words.hpp"

namespace tarnivel::reader {

// What a word may have to mean: one of several groups, or one thing of a group, "side|self" or "objective:scuttle"
class Slot {
public:
    explicit Slot(std::string_view text);
    const Meaning* in(const Word& word) const;
    bool is_in(std::span<const Word> words) const;

private:
    std::vector<Meaning> any_;  // an empty value takes all of the group
};

std::vector<Slot> read_slots(const Json& text);  // with spaces between them
bool says_all(std::span<const Slot> slots, std::span<const Word> words);
bool says_one(std::span<const Slot> slots, std::span<const Word> words);

}
