#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/native_texts.hpp"

// What the talk about a new reminder says. It is held in Chinese, the language in which conditions are worded, and
// translated when it leaves.
namespace tarnivel::coach {

template <class... A>
std::string authoring_text(std::string_view key, const A&... values) {
    return std::string(native_text("zh-CN", "authoring." + std::string(key), values...));
}

// The same text in English; nothing for one that isn't ours, such as what the player said.
std::optional<std::string> authoring_message(std::string_view text);

}
