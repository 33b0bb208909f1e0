#pragma once
#include "commands/program/display_scale.hpp"
#include "commands/program/window.hpp"
#include "platform/web_view/application.hpp"

namespace tarnivel::app {

// Run before the scripts of the main, overlay and companion pages: what they need to know of this run from the start.
// One managed object.
struct InitScript {
    std::string text;
};

std::string main_window_init_payload(std::string_view api_base, std::string_view ws_client_key);

struct MainWindowParts {
    Application& application;
    settings::Settings& settings;
    commands::MainWindowControl& control;
    commands::MainWindowScale& scale;
    std::function<void()> sync_tray_menu;
};

// Made hidden; shown when its page is ready. On the user-interface thread.
Result<WebWindow> create_main_webview(const MainWindowParts& parts);

}
