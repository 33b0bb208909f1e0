#pragma once
#include <memory>
#include <string>
#include "commands/program/window.hpp"
#include "platform/web_view/tray.hpp"
#include "services/companion/companion_windows.hpp"

namespace tarnivel::commands {

// The program's icon in the notification area, and its menu in the user's language. One managed object.
class SystemTray {
public:
    SystemTray(Application& application, settings::Settings& settings, TaskPool& tasks, MainWindowControl& windows,
               ProgramExit& exit)
        : application_(application), settings_(settings), tasks_(tasks), windows_(windows), exit_(exit) {}

    Result<> set_up(MainWindowScale& scale);
    void sync();  // brings texts, ticks and enabled items up to date; nothing before set_up has succeeded

private:
    void chosen(const std::string& id);
    std::vector<TrayItem> menu() const;
    void restore_window(std::string_view failure);

    companion::CompanionWindows& companion_windows() const;
    void toggle_companion();
    void open_companion();
    void reset_companion();
    void explain_refusal(std::string_view reason);

    Application& application_;
    settings::Settings& settings_;
    TaskPool& tasks_;
    MainWindowControl& windows_;
    ProgramExit& exit_;
    MainWindowScale* scale_ = nullptr;
    std::unique_ptr<Tray> tray_;
};

// The companion's two entries, by what there is of its window
struct CompanionTrayState {
    std::string_view toggle;  // its text
    bool toggle_enabled = false, reset_enabled = false;
    bool hides = false;  // what the first one does; else it opens
};
CompanionTrayState companion_tray_state(const companion::CompanionWindows::TrayFlags& figure);

// "100%", or "100% (Auto-fitted to 80%)" for the chosen one when the monitor allowed less.
std::string scale_preset_label(std::string_view locale, unsigned preset, unsigned user_percent,
                               const DisplayScaleInfo& info);

}
