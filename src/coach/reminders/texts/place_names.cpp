/*
 * Looks up how places and areas are called, in Chinese or English, from a resource that is read
 * once. It gives either the phrase for one key or a text in all its possible wordings.
 */
#include "coach/reminders/texts/place_names.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

// Read on first use and kept until the program ends, so the views that place_phrase returns stay
// valid.
const Json& place_names() {
    static const Json names = json_resource("reminders/place_names.json");
    return names;
}

}

std::optional<std::string_view> place_phrase(std::string_view group, std::string_view key, bool is_english) {
    // Each entry is a pair, with Chinese at 0 and English at 1.
    return place_names()[group][key][is_english ? 1 : 0].as_text();
}

// Goes through both groups because {place} can be filled from either. A text without {place} comes
// back once for each entry, unchanged.
std::vector<std::string> expand_place_variants(std::string_view text, bool is_english) {
    std::vector<std::string> variants;
    for (const std::string_view group : {"places", "areas"})
        for (const auto& [key, names] : place_names()[group].members())
            variants.push_back(replace_all(std::string(text), "{place}", text_of(names[is_english ? 1 : 0])));
    return variants;
}

}
