#include "base/game/sentences/filling.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/sentences/moments.hpp"

namespace tarnivel::sentences {

std::optional<std::string> Filling::fill(std::string_view phrase) {
    std::string filled;
    for (std::size_t open = phrase.find('{'); open != phrase.npos; open = phrase.find('{')) {
        const std::size_t end = phrase.find('}', open);
        const std::string_view place = phrase.substr(open + 1, end - open - 1);
        const auto said = place == "?" ? "{?}" : value_for(place);
        if (!said) return {};
        filled.append(phrase.substr(0, open)).append(*said);
        phrase.remove_prefix(end + 1);
    }
    return filled + std::string(phrase);
}

std::optional<std::string> Filling::value_for(std::string_view place) {
    const std::size_t usual = place.find('=');
    for (const std::string_view style : split(place.substr(0, usual), '|')) {
        const std::string_view group = style.substr(0, style.find('/'));
        // "Give us a shout when Xerath is alive": who is named counts before a whole side.
        for (const bool is_named : {true, false})
            for (std::size_t i = 0; i < words_.size(); ++i) {
                const Meaning* meaning = is_taken_[i] ? nullptr : words_[i].as(group);
                if (!meaning || (group == "lane" && meaning->value == "self")) continue;
                if (is_named && words_[i].as("side") && !means_any(words_[i], {"champion", "role"})) continue;
                is_taken_[i] = true;
                const Json& written = reminder_table()["written"][style][meaning->value];
                return std::string(written.as_text().value_or(meaning->value));
            }
    }
    return usual == place.npos ? std::nullopt : std::optional(std::string(place.substr(usual + 1)));
}

}
