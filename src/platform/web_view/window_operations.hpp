#pragma once
#include "platform/web_view/application.hpp"

namespace tarnivel {

// What pages do with events and with their own window: "plugin:event|listen", "plugin:window|close" and so on. False
// when the command isn't one of these.
bool run_window_operation(Application& application, WebWindow::State& window, Invocation& invocation);

}
