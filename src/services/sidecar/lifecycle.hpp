#pragma once
#include <string_view>
#include "services/sidecar/sidecar_core.hpp"

// The sidecar's process comes and goes. All answers are the health payload.
namespace tarnivel::sidecar {

// Takes over a sidecar of this program that serves already, or starts one. Does nothing while another start or a stop
// is under way, or nothing wants a sidecar.
Json start_sidecar(const Scope& scope, SidecarCore& core, std::string_view reason);

enum class Demand { keep, drop };  // it stays wanted: a start follows
Json stop_sidecar(const Scope& scope, SidecarCore& core, Demand demand);
Json kill_sidecar_process(const Scope& scope, SidecarCore& core);  // nobody is signed in: forgets what was seen too

// For the end of the program: nothing starts after it.
void shutdown_sidecar(const Scope& scope, SidecarCore& core, std::string_view reason);

// In smooth mode it rests, and ends after a while.
void enter_smooth_pause(SidecarCore& core);
void pause_sidecar_capture(const Scope& scope, SidecarCore& core);

}
