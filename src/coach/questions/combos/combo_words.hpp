#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include "base/core/native_texts.hpp"

// How answers about combos are worded: figures in tens, and lines that can be listened to in the middle of a fight.
namespace tarnivel::coach {

std::int64_t in_tens(double value);
std::int64_t tens_below(double value);  // a threshold must not be told too high
std::string whole(double value);
std::string tenths_in_words(int count);  // "三成", as Chinese answers tell shares

// A spoken line, to which pieces are added as long as there is room. What doesn't fit is left out.
class SpokenLine {
public:
    SpokenLine(std::string_view locale, std::string head) : text(std::move(head)), locale_(locale) {}

    bool add(std::string_view piece);  // as a clause of its own
    bool add(std::string_view piece, std::string_view separator, std::size_t reserve = 0);
    bool fits(std::size_t more) const;  // so many characters, with the full stop
    std::string ended() const;

    std::string text;

private:
    std::string_view locale_;
};
bool is_english(std::string_view locale);
std::size_t longest_line(std::string_view locale);
std::string_view full_stop(std::string_view locale);
std::string without_full_stop(std::string_view text);

// "E → A → item active", or "E, auto, item active" to be listened to
std::string arrows_between(std::span<const std::string> actions, std::string_view locale);
std::string listed_actions(std::span<const std::string> actions, std::string_view locale);

}
