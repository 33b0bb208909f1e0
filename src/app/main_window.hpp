#pragma once
#include "commands/program/main_window_scale.hpp"
#include "commands/program/window.hpp"
#include "platform/web_view/application.hpp"

namespace tarnivel::app {

std::string main_window_init_payload(const std::string& api_base);  // of this run; empty for the build's

// Proves the page to the program's WebSocket server, which then tells it the sign-in token.
std::string ws_client_key_payload(std::string_view key);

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
