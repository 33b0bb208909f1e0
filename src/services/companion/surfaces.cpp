#include "services/companion/surfaces.hpp"
#include <algorithm>
#include "base/core/env_flags.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"

namespace tarnivel::companion {

namespace {

constexpr std::pair<std::string_view, std::string_view> persona_names[] = {
    {"viviro", "viviro"},
    {"鸣羽", "viviro"},
    {"warm", "viviro"},
    {"coach", "viviro"},
    {"didi", "didi"},
    {"澪", "didi"},
    {"sharp", "didi"},
    {"general", "general_default"},
    {"default", "general_default"},
    {"general_default", "general_default"},
};

}

const Surface* find_surface(std::string_view label) {
    const auto* const found = std::ranges::find(surfaces, label, &Surface::label);
    return found == surfaces.end() ? nullptr : found;
}

bool is_companion_surface_label(std::string_view label) { return label.starts_with("companion-"); }

std::string surface_title(const Surface& surface, std::string_view locale) {
    return std::string(native_text(locale, fmt::format("{}.title", surface.label)));
}

std::string surface_page(const Surface& surface, std::string_view persona, std::string_view locale) {
    return fmt::format("{}{}&locale={}", surface.page, persona, locale);
}

std::string surface_marker(const Surface& surface) {
    return fmt::format("document.documentElement.dataset.tarnivelSurface='{}';", surface.mark);
}

std::optional<std::string_view> normalize_persona_slot(std::string_view name) {
    const std::string wanted = ascii_lower(trim(name));
    for (const auto& [known, slot] : persona_names)
        if (wanted == known) return slot;
    return {};
}

std::optional<std::string_view> persona_from_environment() {
    for (const char* variable :
         {"TARNIVEL_COMPANION_NATIVE_WINDOW_PERSONA", "TARNIVEL_COMPANION_DESKTOP_PET_WINDOW_PERSONA"})
        if (const auto slot = normalize_persona_slot(env_or(variable, ""))) return slot;
    return {};
}

std::optional<std::string_view> companion_native_window_switch() {
    return first_switched_on(
        {"TARNIVEL_COMPANION_NATIVE_WINDOW_ENABLED", "TARNIVEL_COMPANION_DESKTOP_PET_WINDOW_ENABLED"});
}

std::optional<std::string_view> click_through_switch() {
    return first_switched_on({"TARNIVEL_COMPANION_CLICK_THROUGH_ENABLED", "TARNIVEL_COMPANION_HIT_TEST_ENABLED"});
}

std::optional<std::string_view> region_hit_test_switch() {
    return first_switched_on({"TARNIVEL_COMPANION_REGION_HIT_TEST_ENABLED"});
}

std::optional<bool> auto_open_by_environment() {
    constexpr std::array variables{"TARNIVEL_COMPANION_NATIVE_WINDOW_AUTO_OPEN",
                                   "TARNIVEL_COMPANION_DESKTOP_PET_WINDOW_AUTO_OPEN"};
    if (std::ranges::any_of(variables, env_switch)) return true;
    const bool any = std::ranges::any_of(variables, [](const char* name) { return !trim(env_or(name, "")).empty(); });
    return any ? std::optional(false) : std::nullopt;
}

bool companion_native_window_auto_open_enabled() {
    return companion_native_window_switch() && auto_open_by_environment().value_or(false);
}

}
