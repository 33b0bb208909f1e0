#include "services/input/shortcut_keys.hpp"
#include <algorithm>

namespace tarnivel::input {

namespace {

using settings::ShortcutCombo;

struct ModifierKey {
    std::uint32_t key;
    ShortcutCombo::Modifier modifier;
};
constexpr ModifierKey modifier_keys[] = {
    {160, ShortcutCombo::shift}, {161, ShortcutCombo::shift}, {162, ShortcutCombo::ctrl}, {163, ShortcutCombo::ctrl},
    {164, ShortcutCombo::alt},   {165, ShortcutCombo::alt},   {91, ShortcutCombo::meta},  {92, ShortcutCombo::meta}};

}

bool is_modifier_key(std::uint32_t key) {
    return std::ranges::find(modifier_keys, key, &ModifierKey::key) != std::end(modifier_keys);
}

std::uint8_t ShortcutKeys::modifiers() const {
    std::uint8_t held = 0;
    for (const auto& [key, modifier] : modifier_keys)
        if (down_[key]) held |= modifier;
    return held;
}

void ShortcutKeys::only_watch(const KeyAction& action) {
    if (action.key < down_.size()) down_[action.key] = action.is_press;
}

void ShortcutKeys::follow(const KeyAction& action) {
    only_watch(action);
    if (!is_modifier_key(action.key)) match_shortcut(action);
    if (!action.is_press && pending_ && !down_[pending_->parsed.key] && modifiers() == 0)
        parts_.triggered(*std::exchange(pending_, std::nullopt));
}

void ShortcutKeys::match_shortcut(const KeyAction& action) {
    using enum Binding::Trigger;
    const auto is_meant = [&, held = modifiers()](const Binding& binding) {
        return action.is_press ? binding.parsed == ShortcutCombo{action.key, held}
                               : binding.parsed.key == action.key && binding.trigger == hold;
    };
    const auto found = std::ranges::find_if(bindings_, is_meant);
    if (found == bindings_.end()) return;
    if (found->trigger == hold) return parts_.held(*found, action.is_press);
    if (found->trigger == on_press) return parts_.triggered(*found);
    if (!pending_) pending_ = *found;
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
