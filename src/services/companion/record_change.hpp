#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace tarnivel::companion {

// Why a part of the companion's record changes, and when: Unix time.
struct Change {
    std::string_view reason;
    std::uint64_t now_ms = 0;
};

// What such a part keeps of its last change
struct LastChange {
    std::string reason = "runtime_bootstrap";
    std::uint64_t at_ms = 0;
};

LastChange last_change_by(Change change);

// Free texts of whoever changes something: without the white space around them, and cut to what a page shows.
inline constexpr std::size_t longest_text = 160;                              // characters
std::string_view trim_or(std::string_view text, std::string_view otherwise);  // when no more is there
std::string clip_text_or_default(std::string_view text, std::string_view otherwise = {});

}
