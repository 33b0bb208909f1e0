#include "services/settings/shortcut_combo.hpp"
#include <algorithm>
#include <map>
#include "base/core/text.hpp"

namespace tarnivel::settings {

namespace {

// Names of keys whose codes follow one another.
struct KeyNames {
    std::uint32_t first_code;
    std::string_view names;
};
constexpr KeyNames key_names[] = {
    {1, "LBtn RBtn"},
    {4, "MBtn Mouse4 Mouse5"},
    {8, "Back Tab"},
    {13, "Enter"},
    {19, "Pause CapsLock"},
    {27, "Esc"},
    {32, "Space PgUp PgDn End Home Left Up Right Down"},
    {44, "PrintScreen Insert Delete"},
    {48, "0 1 2 3 4 5 6 7 8 9"},
    {65, "A B C D E F G H I J K L M N O P Q R S T U V W X Y Z"},
    {96, "Num0 Num1 Num2 Num3 Num4 Num5 Num6 Num7 Num8 Num9 Multiply Add Separator Subtract Decimal Divide"},
    {112, "F1 F2 F3 F4 F5 F6 F7 F8 F9 F10 F11 F12 F13 F14 F15 F16"},
    {144, "NumLock ScrollLock"},
    {186, "Semicolon Plus Comma Minus Period Slash Tilde"},
    {219, "LBracket Backslash RBracket Quote"},
};

std::uint32_t key_code(std::string_view name) {
    static const auto codes = [] {
        std::map<std::string_view, std::uint32_t> all;
        for (const KeyNames& run : key_names) {
            std::uint32_t code = run.first_code;
            for (const std::string_view each : split(run.names, ' ')) all[each] = code++;
        }
        return all;
    }();
    const auto found = codes.find(name);
    return found == codes.end() ? 0 : found->second;
}

std::uint8_t modifier_of(std::string_view name) {
    if (name == "Ctrl") return ShortcutCombo::ctrl;
    if (name == "Shift") return ShortcutCombo::shift;
    if (name == "Alt") return ShortcutCombo::alt;
    if (name == "Meta") return ShortcutCombo::meta;
    return 0;
}

std::string normalize_key_name(std::string_view part) {
    static constexpr std::pair<std::string_view, std::string_view> aliases[] = {
        {"ctrl", "Ctrl"},    {"control", "Ctrl"},   {"meta", "Meta"},   {"cmd", "Meta"},       {"win", "Meta"},
        {"command", "Meta"}, {"shift", "Shift"},    {"alt", "Alt"},     {"option", "Alt"},     {"esc", "Esc"},
        {"escape", "Esc"},   {"return", "Enter"},   {"space", "Space"}, {"spacebar", "Space"}, {"tilde", "Tilde"},
        {"grave", "Tilde"},  {"backquote", "Tilde"}};
    for (const auto& [alias, name] : aliases)
        if (ascii_equal(part, alias)) return std::string(name);
    return ascii_upper(part.substr(0, 1)) + std::string(part.substr(std::min<std::size_t>(1, part.size())));
}

}

std::optional<ShortcutCombo> parse_shortcut_combo(std::string_view text) {
    ShortcutCombo combo;
    for (const std::string_view part : split(text, '+')) {
        const std::string name = normalize_key_name(trim(part));
        if (const auto modifier = modifier_of(name)) {
            combo.modifiers |= modifier;
            continue;
        }
        const std::uint32_t code = key_code(name);
        if (code == 0 || combo.key != 0) return {};
        combo.key = code;
    }
    if (combo.key == 0) return {};
    return combo;
}

}
