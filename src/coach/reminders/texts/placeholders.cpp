/*
 * Holds the replacement that the placeholder tables share, and the helpers that word champions,
 * roles and gold. A text passes through a table entry by entry, and the first entry that is needed
 * but has no value ends it with an empty result.
 */
#include "coach/reminders/texts/placeholders.hpp"
#include <cmath>
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"

namespace tarnivel::coach {

Filling fill_placeholders(std::string text, std::span<const Placeholder> placeholders, const TextFacts& facts) {
    for (const Placeholder& placeholder : placeholders) {
        // Saves going through the rest of a long table once no brace is left.
        if (!text.contains('{')) break;
        // The doubled braces stand for literal ones, so "gold" becomes "{gold}".
        const std::string written = fmt::format("{{{}}}", placeholder.name);
        // Skipping comes before the fill, so an unknown value matters only to texts that speak of
        // it.
        if (!text.contains(written)) continue;
        const Filling value = placeholder.fill(facts, placeholder.name);
        if (!value) return {};
        text = replace_all(std::move(text), written, *value);
    }
    return text;
}

std::optional<std::string> champion_display_name(std::string_view key, bool is_english) {
    // Two lookups that can both fail: from the key to the id, then from the id to the name in the
    // language.
    const auto id = champion_id_by_name(key);
    const auto name = id ? champion_localized_name(*id, is_english ? "en-US" : "zh-CN") : std::nullopt;
    return name ? std::optional(std::string(*name)) : std::nullopt;
}

std::optional<std::string_view> role_label(std::string_view role, bool is_english) {
    return word("role", role, is_english);
}

std::vector<std::string> role_labels(const Json& roles, bool is_english) {
    std::vector<std::string> labels;
    for (const Json& role : roles.items())
        if (const auto text = role.as_text()) labels.emplace_back(role_label(*text, is_english).value_or("Support"));
    return labels;
}

std::string whole_number(double value) { return std::to_string(rounded_i64(value)); }

std::string spoken_gold_gap(double gap, bool is_english) {
    // Rounded to hundreds before it is judged: 1260 is said as 1300, 50 becomes 100, and 40
    // becomes 0 and so "about even". The sign is left to the choice of words.
    const double size = std::round(std::abs(gap) / 100) * 100;
    const std::string_view locale = locale_for(is_english);
    if (size < 100) return std::string(native_text(locale, "word.about_even"));
    return native_text(locale, gap > 0 ? "word.gold_ahead" : "word.gold_behind", fmt::arg("gold", whole_number(size)));
}

}
