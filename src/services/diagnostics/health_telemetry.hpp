#pragma once
#include <string_view>

namespace tarnivel {
class Application;
class TaskPool;
}

namespace tarnivel::diagnostics {

// Notes that a session runs and how the one before it ended.
void start_health_telemetry_session(std::string_view version);
void start_health_telemetry_report(Application& application, TaskPool& tasks);  // unless it is switched off
void mark_session_clean_exit();

}
