#pragma once
#include "app/main_window.hpp"
#include "app/setting_services.hpp"
#include "app/startup_launcher.hpp"
#include "app/update_host.hpp"
#include "base/store/sqlite.hpp"
#include "coach/voice/voice_control.hpp"
#include "commands/dispatch/command_handler.hpp"
#include "commands/program/system_tray.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/inbound.hpp"
#include "services/bridge/service_context.hpp"
#include "services/bridge/webview_events.hpp"

namespace tarnivel::recording {
class RecordingRuntime;
}

namespace tarnivel::app {

// The running program: everything that lives as long as it does, in the order in which the parts need each other.
class Program {
public:
    Program(Application& application, settings::Settings& settings, bridge::BridgeState& bridge, TaskPool& tasks,
            commands::CommandRegistry& commands);

    // Starts every runtime component in its fixed order, as far as the environment doesn't switch it off. Nothing here
    // keeps the program from starting.
    void set_up();

    bool restarts() const { return exit_.restarts(); }

private:
    void register_commands();
    void preload_main_window();
    void start_components();
    void start_game_telemetry(recording::RecordingRuntime& recording);
    void start_match_data(const Scope& scope);
    void start_overlay_windows_runtime();
    void run_launcher_startup(Scope& scope);

    Application& application_;
    settings::Settings& settings_;
    bridge::BridgeState& bridge_;
    TaskPool& tasks_;
    commands::CommandRegistry& commands_;
    bridge::ServiceContext context_;
    bridge::InboundMessages inbound_;
    bridge::WebviewEvents webview_events_;
    coach::VoiceControl voice_control_;
    const std::string ws_client_key_;

    // Open and idle as long as the program runs: with it others can read on a full disk, and none of them is the last
    // one, which would have to write everything into the main file when it closes.
    std::optional<Database> match_data_;
    commands::Startup startup_;
    commands::ProgramExit exit_;
    commands::MainWindowControl windows_;
    commands::SystemTray tray_;
    commands::MainWindowScale scale_;
    SettingServices setting_services_;
    StartupLauncher launcher_;
    ProgramUpdateHost update_host_;
};

}
