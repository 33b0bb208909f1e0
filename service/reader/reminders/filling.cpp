#include "service/reader/reminders/filling.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "service/reader/reminders/moments.hpp"

namespace tarnivel::reader {

bool is_interval(const Word& word, const Word& next) {
    return word.as("every") && next.as("time") && !ascii_lower(word.text).starts_with("once");
}

std::optional<std::string> Filling::fill(std::string_view phrase) {
    std::string filled;
    for (std::size_t open = phrase.find('{'); open != phrase.npos; open = phrase.find('{')) {
        const std::size_t end = phrase.find('}', open);
        const std::string_view place = phrase.substr(open + 1, end - open - 1);
        filled += phrase.substr(0, open);
        const auto said = place == "?" ? "{?}" : value_for(place, filled.ends_with("每隔"));
        if (!said) return {};
        filled += *said;
        phrase.remove_prefix(end + 1);
    }
    return filled + std::string(phrase);
}

std::optional<std::string> Filling::value_for(std::string_view place, bool is_how_often) {
    const std::size_t usual = place.find('=');
    for (const std::string_view style : split(place.substr(0, usual), '|')) {
        const std::string_view group = style.substr(0, style.find('/'));
        // "Give us a shout when Xerath is alive": who is named counts before a whole side.
        for (const bool is_named : {true, false})
            for (std::size_t i = 0; i < words_.size(); ++i) {
                const Meaning* meaning = taken_[i] ? nullptr : words_[i].as(group);
                if (!meaning || (group == "lane" && meaning->value == "self")) continue;
                if (!is_how_often && i > 0 && is_interval(words_[i - 1], words_[i])) continue;
                if (is_named && words_[i].as("side") && !means_any(words_[i], {"champion", "role"})) continue;
                const Json& written = reminder_table()["written"][style];
                if (style.contains('/') && !written.contains(meaning->value)) continue;  // "in the river" is no half
                taken_[i] = meaning;
                return std::string(written[meaning->value].as_text().value_or(meaning->value));
            }
    }
    if (usual == place.npos) return {};
    ++guessed_;
    return std::string(place.substr(usual + 1));
}

std::optional<std::size_t> Filling::somebody_beside(std::size_t word) const {
    const Meaning* person = words_[word].as("person");
    if (taken_[word] || !person || means_any(words_[word], {"self", "him", "side"})) return {};
    for (std::size_t i = 0; i < words_.size(); ++i) {
        const Meaning* other = taken_[i] ? words_[i].as("person") : nullptr;
        if (other && !words_[i].as("self") && other->value != person->value) return i;
    }
    return {};
}

std::optional<std::size_t> Filling::fellow_of(std::size_t word) const {
    if (taken_[word] || means_any(words_[word], {"self", "him", "side"})) return {};
    const auto is_moment = [](const Meaning& each) { return one_of(each.group, {"match_minute", "moment"}); };
    for (std::size_t i = 0; i < words_.size(); ++i) {
        const Meaning* taken = taken_[i];
        const auto is_another = [&](const Meaning& meaning) {
            const bool is_alike = meaning.group == taken->group || (is_moment(meaning) && is_moment(*taken)) ||
                                  (meaning.group == "small" && taken->group == "level");  // "at level 3 and 6"
            return is_alike && meaning.value != taken->value;
        };
        if (taken && std::ranges::any_of(words_[word].meanings, is_another)) return i;
    }
    return {};
}

}
