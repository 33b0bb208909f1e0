#pragma once
#include <algorithm>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "coach/reminders/texts/match_details.hpp"

// The steps that fill a rule's text. A placeholder whose fact isn't known leaves the rule without a text.
namespace tarnivel::coach {

struct TextFacts {
    const RuleMatchDetails& details;
    bool is_english = false;

    const Json& param(std::string_view name) const { return details.params[name]; }
    const Json& metric(std::string_view name) const { return details.metrics[name]; }
    // From the conditions, else from the jungler's call that one of them met
    std::optional<std::string_view> captured(std::string_view name) const {
        const auto text = param(name).as_text();
        return text || !details.jungle_call ? text : (*details.jungle_call)[name].as_text();
    }
    // One of the words that fill texts
    template <class... A>
    std::string say(std::string_view key, const A&... values) const {
        return std::string(native_text(locale_for(is_english), fmt::format("word.{}", key), values...));
    }
};

// The word for a value from outside: word("lane", "top", false) is "上路".
inline std::optional<std::string_view> word(std::string_view kind, std::string_view value, bool is_english) {
    return find_native_text(locale_for(is_english), fmt::format("word.{}.{}", kind, value));
}
// Only of those that are there or not; the others come in numbers.
inline std::optional<std::string_view> single_objective(std::string_view objective, bool is_english) {
    if (!one_of(objective, {"elder", "baron", "dragon", "herald"})) return {};
    return word("objective", objective, is_english);
}

using Filling = std::optional<std::string>;
struct Placeholder {
    std::string_view name;
    Filling (*fill)(const TextFacts& facts, std::string_view name);
};
inline Filling written(std::optional<std::string_view> text) { return text ? Filling(*text) : std::nullopt; }
Filling fill_placeholders(std::string text, std::span<const Placeholder> placeholders, const TextFacts& facts);

// In the order in which they follow one another
Filling fill_jungle_call(std::string text, const TextFacts& facts);
Filling fill_numbers(std::string text, const TextFacts& facts);
std::string fill_champions(std::string text, const TextFacts& facts);
Filling fill_comparisons(std::string text, const TextFacts& facts);
Filling fill_events(std::string text, const TextFacts& facts);

// Values that several of them write
std::optional<std::string> champion_display_name(std::string_view key, bool is_english);
std::optional<std::string_view> role_label(std::string_view role, bool is_english);
std::vector<std::string> role_labels(const Json& roles, bool is_english);  // elements that aren't texts are left out
std::string whole_number(double value);                                    // the nearest one
std::string spoken_gold_gap(double gap, bool is_english);

}
