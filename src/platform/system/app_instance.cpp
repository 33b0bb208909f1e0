#include "platform/system/app_instance.hpp"
#include "base/core/text.hpp"
#include "platform/system/folders.hpp"
#include "platform/system/message_box.hpp"
#include "platform/system/process_snapshot.hpp"
#include "platform/system/runtime_privilege.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

namespace {

constexpr Duration relaunch_limit = 20s;
constexpr Duration relaunch_pause = 250ms;
constexpr int search_passes = 10;
constexpr Duration search_pause = 100ms;

using Slot = std::optional<WindowId> InstanceWindowSearch::*;
constexpr std::pair<std::string_view, Slot> slots_by_title[] = {
    {"Tarnivel Startup", &InstanceWindowSearch::launcher},
    {"Tarnivel 启动", &InstanceWindowSearch::launcher},
    {"Tarnivel", &InstanceWindowSearch::main},
    {"Tarnivel 桌宠", &InstanceWindowSearch::companion},
    {"Tarnivel Companion", &InstanceWindowSearch::companion},
};

Slot slot_for(std::string_view title) {
    for (const auto& [known, slot] : slots_by_title)
        if (title == known) return slot;
    return nullptr;
}

// In both languages: the settings that hold the user's choice belong to the copy that is running.
const MessageBox already_running{
    .caption = "Tarnivel",
    .text =
        "Tarnivel is already running.\n"
        "Bring the open window back from the taskbar; if the companion is hidden, click \"Show\" on the companion "
        "tab.\n\n"
        "Tarnivel 已在运行。\n"
        "请从任务栏切回已打开的主窗口；桌宠已收起时，在桌宠页点击“恢复”。"};

std::optional<WindowId> running_instance_window() {
    const auto own_path = executable_path();
    const auto windows = list_windows();
    if (!own_path || !windows) return {};
    InstanceWindowSearch search{.executable = normalize_exe_path(*own_path)};
    for (const DesktopWindow& window : *windows)
        if (!find_running_instance_window(window, process_image_path, search)) break;
    return search.found();
}

}

InstanceGuard acquire_single_instance_guard(std::string_view identifier, const Scope& scope) {
    const std::string name = instance_guard_name(identifier);
    InstanceGuard guard = create_instance_mutex(name);
    const bool taken = guard.outcome == InstanceGuard::Outcome::already_running;
    return taken && relaunch_wait_requested() ? wait_for_instance_mutex(name, scope) : guard;
}

InstanceGuard wait_for_instance_mutex(std::string_view name, const Scope& scope) {
    const Scope limited = scope.within(relaunch_limit);
    InstanceGuard guard{.outcome = InstanceGuard::Outcome::already_running};
    while (guard.outcome == InstanceGuard::Outcome::already_running && limited.sleep(relaunch_pause))
        guard = create_instance_mutex(name);
    return guard;
}

void show_already_running_notice(const Scope& scope) {
    for (int pass = 0; pass < search_passes; ++pass) {
        // Where the desktop refuses, there is nothing left to do: the user knows the window by then.
        if (const auto window = running_instance_window()) return static_cast<void>(restore_and_focus(*window));
        if (!scope.sleep(search_pause)) return;
    }
    // Without a display there is nobody to tell.
    static_cast<void>(show_message_box(scope, already_running));
}

std::string instance_guard_name(std::string_view identifier) {
    constexpr std::string_view kept = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789.-_";
    std::string name;
    for (const char32_t c : characters(identifier))
        name += c < 0x80 && kept.contains(static_cast<char>(c)) ? static_cast<char>(c) : '_';
    return "Local\\Tarnivel-" + (name.empty() ? "com.tarnivel.desktop" : name);
}

std::optional<WindowId> InstanceWindowSearch::found() const { return launcher ? launcher : main ? main : companion; }

std::string normalize_exe_path(const fs::path& path) {
    std::error_code error;
    const fs::path canonical = fs::canonical(path, error);
    const std::string text = repair_utf8((error ? path : canonical).native());
    return ascii_lower(trim(replace_all(text, "/", "\\")));
}

bool find_running_instance_window(const DesktopWindow& window,
                                  const std::function<std::optional<fs::path>(std::uint32_t pid)>& executable,
                                  InstanceWindowSearch& search) {
    const Slot slot = slot_for(window.title);
    if (!slot || window.pid == 0) return true;
    const auto path = executable(window.pid);
    if (!path || normalize_exe_path(*path) != search.executable) return true;

    // Of several companions the topmost counts, of several main windows the lowest.
    if (slot != &InstanceWindowSearch::companion || !search.companion) search.*slot = window.id;
    return slot != &InstanceWindowSearch::launcher;
}

}
