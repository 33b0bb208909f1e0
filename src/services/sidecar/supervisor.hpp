#pragma once
#include <string>
#include "services/sidecar/sidecar_core.hpp"

// While the sidecar runs: shows it its window and the match, and asks what it sees.
namespace tarnivel::sidecar {

void run_supervisor_loop(const Scope& scope, SidecarCore& core);

// Names the newest frame that the program has; with it the sidecar can wait for the next one. Empty when there is none.
using FrameToken = std::string;
FrameToken run_supervisor_pass(const Scope& scope, SidecarCore& core, const FrameToken& previous);
FrameToken frame_wait_token(const Json& health);
Duration frame_wait_delay(const FrameToken& previous, const FrameToken& token, Duration elapsed);

bool health_reports_state(const Json& health);

// The sidecar didn't answer as it should. After some such failures in a row it is started anew.
void handle_poll_failure(const Scope& scope, SidecarCore& core, const std::string& error, const SidecarRun& run);

}
