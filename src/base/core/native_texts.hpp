#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace tarnivel {

// A text that the native side shows or says itself (tray, boxes, captions, answers). The documents of resources/texts/
// hold both languages side by side, one for each area. English for "en-US" exactly, Chinese for everything else. An
// unknown key is a defect and throws std::logic_error.
std::string_view native_text(std::string_view locale, std::string_view key);

constexpr std::string_view locale_for(bool is_english) { return is_english ? "en-US" : "zh-CN"; }

// The English of a text that was made in Chinese, whole and before its reader was known, such as an error's. The area
// is what its key begins with ("hearing."). Empty for what isn't one of these texts.
std::string_view native_text_in_english(std::string_view area, std::string_view chinese);

// A text that may not be there, as what its key is made of comes from outside
std::optional<std::string_view> find_native_text(std::string_view locale, std::string_view key);

// With the values in the places of {}; or by name, as languages differ in their order: fmt::arg("lane", lane) for
// {lane}
template <class... A>
std::string native_text(std::string_view locale, std::string_view key, const A&... values);

}

#include <fmt/format.h>
template <class... A>
std::string tarnivel::native_text(std::string_view locale, std::string_view key, const A&... values) {
    return fmt::format(fmt::runtime(native_text(locale, key)), values...);
}
