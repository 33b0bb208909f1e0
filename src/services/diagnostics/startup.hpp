#pragma once
#include <string_view>
#include "platform/web_view/web_window.hpp"

// How far the start of the program has come, for finding out why a main window never showed. Each milestone is recorded
// once, in the log and, with TARNIVEL_STARTUP_DIAGNOSTIC_FILE naming a new file, as a line there.
namespace tarnivel::diagnostics {

void mark_startup_milestone(std::string_view stage, const WebWindow& window = {});
std::string_view furthest_startup_stage();

// What the main window's page reports of itself; false for another window or an unknown stage.
bool accept_renderer_startup_stage(const WebWindow& window, const Json& payload);

}
