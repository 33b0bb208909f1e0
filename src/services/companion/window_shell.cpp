#include "services/companion/window_shell.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::companion {

void open_companion_at_startup(const bridge::ServiceContext&) { missing<"companion: opening at start">(); }
void hide_companion_windows_after_auth_change(const bridge::ServiceContext&) { missing<"companion: hiding">(); }

void show_game_phase(const bridge::ServiceContext&, const std::string&, bool) { missing<"companion: presence">(); }

void show_game_connection(const bridge::ServiceContext&, bool) { missing<"companion: connection to the client">(); }

void follow_companion_shortcut(const bridge::ServiceContext&, std::string_view) { missing<"companion: shortcuts">(); }

}
