#pragma once
#include <string_view>
#include "services/bridge/service_context.hpp"

namespace tarnivel::lcu {
struct PhaseReport;
}

namespace tarnivel::companion {

// Opens the companion's window by itself after a start, when the user wants that or had it open before.
void open_companion_at_startup(const bridge::ServiceContext& context);

// Another user is signed in now, or nobody: what the companion shows and knows belongs to the last one.
void leave_companion_with_user(const bridge::ServiceContext& context);

// He has signed in, perhaps after the service had wanted him signed out, and finds the companion as he left it.
void admit_companion_user(const bridge::ServiceContext& context);

// What the companion knows of the player: whether the League client runs, the phase of the game, and whether he is
// playing.
void show_game_connection(const bridge::ServiceContext& context, bool connected);
void show_game_phase(const bridge::ServiceContext& context, const lcu::PhaseReport& report);

// The player's shortcuts: he wants to write to the companion, or calls one of its personas.
void open_companion_chat(const bridge::ServiceContext& context);
struct PersonaCall {
    std::string_view action;   // of the shortcut
    std::string_view persona;  // who is called by it
    std::string_view name;     // under which pages hear of it
};
inline constexpr PersonaCall persona_calls[] = {{"companionViviro", "viviro", "companion_viviro"},
                                                {"vedividavAvar", "didi", "vedividav_avar"}};
void call_persona(const bridge::ServiceContext& context, const PersonaCall& call);

}
