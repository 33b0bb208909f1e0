#pragma once
#include "base/core/native_texts.hpp"

// Texts that stand in reminders and their sessions, such as why a sentence isn't spoken. They are stored in Chinese;
// `native_text_in_english(stored_texts, ...)` translates them for who reads English.
namespace tarnivel::coach {

inline constexpr std::string_view stored_texts = "reminder.";

inline std::string_view stored_text(std::string_view key) {
    return native_text("zh-CN", std::string(stored_texts) + std::string(key));
}

}
