#pragma once
#include <array>
#include <optional>
#include <string>
#include <string_view>

// The companion's windows: the figure on the desktop, and the panels that stand around it.
namespace tarnivel::companion {

struct Surface {
    std::string_view label;    // of its window
    std::string_view page;     // the persona and the language follow
    std::string_view mark;     // on the root element of its page
    bool takes_focus = false;  // whoever clicks it types there
};
inline constexpr std::array<Surface, 6> surfaces{{
    {"companion-pet",
     "index.html?tarnivel_companion_pet=1&desktop=true&tarnivel=true&persona=", "companion-pet-window"},
    {"companion-input",
     "index.html?tarnivel_companion_surface=input&desktop=true&tarnivel=true&persona=", "companion-input-window", true},
    {"companion-reply",
     "index.html?tarnivel_companion_surface=reply&desktop=true&tarnivel=true&persona=", "companion-reply-window"},
    {"companion-menu",
     "index.html?tarnivel_companion_surface=menu&desktop=true&tarnivel=true&persona=", "companion-menu-window", true},
    {"companion-blocking",
     "index.html?tarnivel_companion_surface=blocking&desktop=true&tarnivel=true&persona=", "companion-blocking-window"},
    {"companion-screen-picker",
     "index.html?tarnivel_companion_surface=screen_picker&desktop=true&tarnivel=true&persona=",
     "companion-screen-picker-window"},
}};
inline constexpr std::string_view pet = surfaces[0].label;

const Surface* find_surface(std::string_view label);
bool is_companion_surface_label(std::string_view label);

std::string surface_title(const Surface& surface, std::string_view locale);
// The page may not ask for the language, so its address tells it.
std::string surface_page(const Surface& surface, std::string_view persona, std::string_view locale);
std::string surface_marker(const Surface& surface);  // a script

// As whom the companion appears: "viviro", "didi" or "general_default"; nothing for an unknown name.
std::optional<std::string_view> normalize_persona_slot(std::string_view name);
std::optional<std::string_view> persona_from_environment();

// The variables that switch these on; nothing while they are off.
std::optional<std::string_view> companion_native_window_switch();  // without it there is no companion at all
std::optional<std::string_view> click_through_switch();
std::optional<std::string_view> region_hit_test_switch();
bool companion_native_window_auto_open_enabled();
std::optional<bool> auto_open_by_environment();  // nothing where nobody has set it

}
