#pragma once
#include <string_view>
#include "platform/web_view/web_window.hpp"

// For finding out why the main window's content is blurred or of the wrong size.
namespace tarnivel::diagnostics {

Json sanitize_renderer_viewport(const Json& report);  // what the page measures, within reason

// Logs the window's size and scale beside its page's zoom and what the page measures. Other windows are left out.
void record_main_viewport_diagnostic(const WebWindow& window, std::string_view reason, Json renderer = {});

}
