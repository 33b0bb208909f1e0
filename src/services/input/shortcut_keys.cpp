#include "services/input/shortcut_keys.hpp"
#include <algorithm>

namespace tarnivel::input {

namespace {

std::uint8_t modifier_of(std::uint32_t key) {
    using enum settings::ShortcutCombo::Modifier;
    switch (key) {
        case 160:
        case 161:
            return shift;
        case 162:
        case 163:
            return ctrl;
        case 164:
        case 165:
            return alt;
        case 91:
        case 92:
            return meta;
        default:
            return 0;
    }
}

}

void ShortcutKeys::follow(const KeyAction& action) {
    if (const std::uint8_t modifier = modifier_of(action.key)) {
        modifiers_ = static_cast<std::uint8_t>(action.is_press ? modifiers_ | modifier : modifiers_ & ~modifier);
        return;
    }
    if (!action.is_press) return;
    if (const auto binding = match_shortcut(action.key)) pressed_(*binding);
}

std::optional<settings::ShortcutBinding> ShortcutKeys::match_shortcut(std::uint32_t key) const {
    const auto bindings = bindings_.lock();
    const auto found =
        std::ranges::find(*bindings, settings::ShortcutCombo{key, modifiers_}, &settings::ShortcutBinding::parsed);
    if (found == bindings->end()) return {};
    return *found;
}

std::string_view front_end_name(std::string_view action) {
    static constexpr std::pair<std::string_view, std::string_view> names[] = {
        {"toggleView", "toggleView"},
        {"modePrev", "mode_prev"},
        {"modeNext", "mode_next"},
        {"prevPage", "nav_prev"},
        {"nextPage", "nav_next"},
        {"scrollUp", "scroll_up"},
        {"scrollDown", "scroll_down"},
        {"dismissCurrentBuild", "dismiss_current_build"},
        {"hideCurrentGuidance", "hide_guidance"}};
    const auto* const found = std::ranges::find(names, action, &std::pair<std::string_view, std::string_view>::first);
    return found == std::end(names) ? std::string_view() : found->second;
}

}
