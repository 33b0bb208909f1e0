/*
 * Holds the number rounding, the length limits and the action lists that the combo answers share.
 * SpokenLine grows by pieces that pass its fits check, and ended closes it with the full stop that
 * fits has already counted. The two list functions share joined and differ in separator and in the
 * word for a basic attack.
 */
#include "coach/questions/combos/combo_words.hpp"
#include <algorithm>
#include <cmath>
#include <vector>
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

std::string joined(std::span<const std::string> actions, std::string_view locale, std::string_view attack,
                   std::string_view separator) {
    std::vector<std::string> labels;
    for (const std::string& action : actions) {
        // Every action that starts with ITEM gets the same label, so different items can't be told
        // apart in the result. Actions not treated here, such as Q, appear as they are.
        if (action == "AA")
            labels.emplace_back(attack);
        else if (action.starts_with("ITEM"))
            labels.emplace_back(native_text(locale, "combos.item_active"));
        else
            labels.emplace_back(action == "IGNITE" ? native_text(locale, "combos.ignite") : action);
    }
    return join(labels, separator);
}

}

// To the nearest ten, halves away from zero: 634 gives 630, 635 gives 640.
std::int64_t in_tens(double value) { return rounded_i64(std::round(value / 10) * 10); }
// Always downwards: 849 gives 840. Below 10 it goes down to a whole number instead, so 9.7 gives 9
// and not 0.
std::int64_t tens_below(double value) {
    return rounded_i64(value < 10 ? std::floor(value) : std::floor(value / 10) * 10);
}
std::string whole(double value) { return fmt::format("{:.0f}", value); }

std::string tenths_in_words(int count) {
    // The index is clamped to 0..10, which the eleven entries cover. Count 0 reads "less than one
    // tenth".
    constexpr const char* digits[] = {"不到一", "一", "二", "三", "四", "五", "六", "七", "八", "九", "十"};
    return std::string(digits[std::clamp(count, 0, 10)]) + "成";
}

bool is_english(std::string_view locale) { return locale == "en-US"; }
std::size_t longest_line(std::string_view locale) { return is_english(locale) ? 110 : 36; }
std::string_view full_stop(std::string_view locale) { return is_english(locale) ? "." : "。"; }
std::string without_full_stop(std::string_view text) {
    // Repeats until a pass removes nothing, as both kinds of stop may follow each other: ".。"
    // loses the Chinese one in the first pass and the other in the second. The size removed is in
    // bytes, so the Chinese stop goes as a whole.
    for (bool goes_on = true; goes_on;) {
        goes_on = false;
        for (const std::string_view stop : {".", "。"})
            if (text.ends_with(stop)) {
                text.remove_suffix(stop.size());
                goes_on = true;
            }
    }
    return std::string(text);
}

// The 1 is for the full stop. The head given to the constructor isn't checked, so a line can be
// too long from the start; then nothing more fits.
bool SpokenLine::fits(std::size_t more) const { return count_characters(text) + more + 1 <= longest_line(locale_); }
bool SpokenLine::add(std::string_view piece) { return add(piece, is_english(locale_) ? "; " : "；"); }
bool SpokenLine::add(std::string_view piece, std::string_view separator, std::size_t reserve) {
    // All or nothing: a refused piece leaves the text as it was. The reserve is room kept for a
    // later piece and isn't used up here.
    if (piece.empty() || !fits(count_characters(piece) + count_characters(separator) + reserve)) return false;
    text += separator;
    text += piece;
    return true;
}
std::string SpokenLine::ended() const { return text + std::string(full_stop(locale_)); }

std::string arrows_between(std::span<const std::string> actions, std::string_view locale) {
    return joined(actions, locale, "A", " → ");
}
std::string listed_actions(std::span<const std::string> actions, std::string_view locale) {
    return joined(actions, locale, native_text(locale, "combos.attack"), is_english(locale) ? ", " : "、");
}

}
