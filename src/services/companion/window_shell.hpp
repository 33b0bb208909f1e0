#pragma once
#include <string_view>
#include "services/bridge/service_context.hpp"

namespace tarnivel::lcu {
struct PhaseReport;
}

namespace tarnivel::companion {

// Opens the companion's window by itself after a start, when the user wants that.
void open_companion_at_startup(const bridge::ServiceContext& context);

// Another user is signed in now, or nobody: what the companion shows and knows belongs to the last one.
void leave_companion_with_user(const bridge::ServiceContext& context);

// He has signed in, perhaps after the service had wanted him signed out.
void admit_companion_user(const bridge::ServiceContext& context);

// What the companion knows of the player: whether the League client runs, the phase of the game, and whether he is
// playing.
void show_game_connection(const bridge::ServiceContext& context, bool connected);
void show_game_phase(const bridge::ServiceContext& context, const lcu::PhaseReport& report);

// The player has pressed one of the companion's own shortcuts.
void follow_companion_shortcut(const bridge::ServiceContext& context, std::string_view action);

}
