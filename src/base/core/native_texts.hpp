#pragma once
#include <string>
#include <string_view>

namespace tarnivel {

// A text that the native side shows itself (tray, boxes, captions), from resources/texts/. English for "en-US" exactly,
// Chinese for everything else. An unknown key is a defect and throws std::logic_error.
std::string_view native_text(std::string_view locale, std::string_view key);

// With the values in the places of {}.
template <class... A>
std::string native_text(std::string_view locale, std::string_view key, const A&... values);

}

#include <fmt/format.h>
template <class... A>
std::string tarnivel::native_text(std::string_view locale, std::string_view key, const A&... values) {
    return fmt::format(fmt::runtime(native_text(locale, key)), values...);
}
