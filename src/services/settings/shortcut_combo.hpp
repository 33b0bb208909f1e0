#pragma once
#include <compare>
#include <cstdint>
#include <optional>
#include <string_view>

namespace tarnivel::settings {

// Keys that are pressed together, written "Ctrl+Alt+M"
struct ShortcutCombo {
    enum Modifier : std::uint8_t { ctrl = 1, shift = 2, alt = 4, meta = 8 };
    std::uint32_t key = 0;  // a virtual-key code of Windows; mouse buttons have one too
    std::uint8_t modifiers = 0;
    auto operator<=>(const ShortcutCombo&) const = default;
};
std::optional<ShortcutCombo> parse_shortcut_combo(std::string_view text);

}
