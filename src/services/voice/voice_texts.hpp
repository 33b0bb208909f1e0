#pragma once
#include "base/core/native_texts.hpp"

// What listening says of itself, mostly why it can't. It is made in Chinese, before anybody knows who reads it: pages
// have words of their own for many of these texts and know them by the Chinese one (`shared/hearing_trouble.ts`,
// `voice_input/texts.ts`), commands translate the others by `native_text_in_english`.
namespace tarnivel::voice {

inline constexpr std::string_view texts_about_listening = "hearing.";

template <class... A>
std::string voice_text(std::string_view key, const A&... values) {
    return std::string(native_text("zh-CN", std::string(texts_about_listening) + std::string(key), values...));
}

}
