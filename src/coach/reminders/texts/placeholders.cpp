#include "coach/reminders/texts/placeholders.hpp"
#include <cmath>
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"

namespace tarnivel::coach {

namespace {

// Nobody says "99 seconds".
std::string say_long_time(std::string text, std::string_view written, std::string_view value, const TextFacts& facts) {
    constexpr std::int64_t counted_up_to = 90, half_a_minute = 30;
    const auto seconds = parse_i64(value);
    const std::string in_seconds = fmt::format("{}{}", written, facts.is_english ? " seconds" : "秒");
    if (!seconds || *seconds < counted_up_to || !text.contains(in_seconds)) return text;
    const std::int64_t halves = (*seconds + half_a_minute / 2) / half_a_minute;
    const char* phrase = halves == 3 ? "minute_and_half" : halves % 2 ? "minutes_and_half" : "minutes";
    return replace_all(std::move(text), in_seconds, facts.say(phrase, fmt::arg("minutes", halves / 2)));
}

}

Filling fill_placeholders(std::string text, std::span<const Placeholder> placeholders, const TextFacts& facts) {
    for (const Placeholder& placeholder : placeholders) {
        if (!text.contains('{')) break;
        const std::string written = fmt::format("{{{}}}", placeholder.name);
        if (!text.contains(written)) continue;
        const Filling value = placeholder.fill(facts, placeholder.name);
        if (!value) return {};
        text = say_long_time(std::move(text), written, *value, facts);
        text = replace_all(std::move(text), written, *value);
    }
    return text;
}

std::optional<std::string> champion_display_name(std::string_view key, bool is_english) {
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
    const double size = std::round(std::abs(gap) / 100) * 100;
    const std::string_view locale = locale_for(is_english);
    if (size < 100) return std::string(native_text(locale, "word.about_even"));
    return native_text(locale, gap > 0 ? "word.gold_ahead" : "word.gold_behind", fmt::arg("gold", whole_number(size)));
}

}
