/*
 * Reads patterns of wanted meanings and checks words against them. read_slots makes one Slot of
 * each pattern between spaces, a Slot tries its alternatives on a word, and says_all and says_one
 * ask that of a whole sentence.
 */
#include "service/reader/language/slots.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"

namespace tarnivel::reader {

Slot::Slot(std::string_view text) {
    for (std::string_view part : split(text, '|')) {
        // "objective:scuttle" is cut into group and value. Without a colon the whole part is the
        // group, and the empty value fits any.
        const std::size_t colon = part.find(':');
        any_.push_back(
            {std::string(part.substr(0, colon)), std::string(colon == part.npos ? "" : part.substr(colon + 1))});
    }
}

const Meaning* Slot::in(const Word& word) const {
    for (const Meaning& wanted : any_)
        for (const auto* all : {&word.meanings, &word.plain})
            for (const Meaning& meaning : *all)
                if (meaning.group == wanted.group && (wanted.value.empty() || meaning.value == wanted.value))
                    return &meaning;
    return nullptr;
}

bool Slot::is_in(std::span<const Word> words) const {
    return std::ranges::any_of(words, [&](const Word& word) { return in(word) != nullptr; });
}

std::vector<Slot> read_slots(const Json& text) {
    std::vector<Slot> slots;
    for (std::string_view slot : split_white_space(text_of(text))) slots.emplace_back(slot);
    return slots;
}

// One word may fill several slots, in any order. With no slots this is true, but says_one is
// false.
bool says_all(std::span<const Slot> slots, std::span<const Word> words) {
    return std::ranges::all_of(slots, [&](const Slot& slot) { return slot.is_in(words); });
}

bool says_one(std::span<const Slot> slots, std::span<const Word> words) {
    return std::ranges::any_of(slots, [&](const Slot& slot) { return slot.is_in(words); });
}

}
