/*
 * Lets one copy run per session and per data folder, and points the user to the other copy when
 * this one has to give way. The session's guard comes first, from acquire_single_instance_guard(),
 * and then goes through hold_data_folder(), which adds the folder's lock to it. Both stay taken
 * while the guard's held pointer lives, so the caller has to keep it. The notice for a copy on
 * this desktop looks for that copy's window by title and executable before it falls back to a
 * message.
 */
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
constexpr Duration folder_limit = 2s;
// With a pause of 100 ms after each pass, the search goes on for about a second.
constexpr int search_passes = 10;
constexpr Duration search_pause = 100ms;

using Slot = std::optional<WindowId> InstanceWindowSearch::*;
// Titles are compared whole, so "Tarnivel" doesn't also catch "Tarnivel Startup", and the order of
// the rows doesn't matter. A window whose title changes needs the new one here, or the search
// passes it by.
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
    // A null member pointer tests false, which tells the caller that the window isn't one of ours.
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

MessageBox running_elsewhere(const std::string& machine) {
    const std::string name = machine.empty() ? "?" : machine;
    return {.caption = "Tarnivel",
            .text = fmt::format(
                "Tarnivel is already running on the computer \"{0}\", with the same files.\n"
                "Quit it there first, then start it here. Two at once would overwrite each other's settings.\n\n"
                "Tarnivel 已在电脑“{0}”上运行，使用的是同一份文件。\n"
                "请先在那里退出，再从这里启动；同时运行会互相覆盖设置。",
                name)};
}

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
    // Waiting is only for a name that is taken, and only for a copy that was asked to wait; an
    // outcome of unavailable goes back at once.
    return taken && relaunch_wait_requested() ? wait_for_instance_mutex(name, scope) : guard;
}

InstanceGuard hold_data_folder(InstanceGuard guard, const fs::path& folder, const Scope& scope) {
    // A copy that has just ended may take a moment to be gone for a file server.
    const Scope limited = scope.within(folder_limit);
    InstanceGuard second = lock_data_folder(folder);
    while (second.outcome == InstanceGuard::Outcome::already_running && limited.sleep(relaunch_pause))
        second = lock_data_folder(folder);
    // The guard that was passed in ends here, and gives up its own hold on the mutex with it.
    if (second.outcome == InstanceGuard::Outcome::already_running) return second;
    // Where there is no such lock, this machine's own has to do.
    using Both = std::pair<std::shared_ptr<const void>, std::shared_ptr<const void>>;
    // One pointer now owns both locks, so they are freed together. Without a second one the guard
    // goes back as it came.
    if (second.held) guard.held = std::make_shared<const Both>(std::move(guard.held), std::move(second.held));
    return guard;
}

InstanceGuard wait_for_instance_mutex(std::string_view name, const Scope& scope) {
    const Scope limited = scope.within(relaunch_limit);
    // Starts as taken so that the loop is entered. The loop sleeps before its first attempt, as
    // the caller has just made one; if the scope has ended by then, this value is the result.
    InstanceGuard guard{.outcome = InstanceGuard::Outcome::already_running};
    while (guard.outcome == InstanceGuard::Outcome::already_running && limited.sleep(relaunch_pause))
        guard = create_instance_mutex(name);
    return guard;
}

void show_already_running_notice(const Scope& scope) {
    for (int pass = 0; pass < search_passes; ++pass) {
        // Where the desktop refuses, there is nothing left to do: the user knows the window by then.
        if (const auto window = running_instance_window()) return static_cast<void>(restore_and_focus(*window));
        // A copy that is still starting may not have its window yet, hence the repeated look. When
        // the scope ends, no message is shown either.
        if (!scope.sleep(search_pause)) return;
    }
    // Without a display there is nobody to tell.
    static_cast<void>(show_message_box(scope, already_running));
}

void show_running_elsewhere_notice(const std::string& machine, const Scope& scope) {
    const MessageBox notice = running_elsewhere(machine);
    // The terminal gets the text as well, for when no message box can appear.
    std::fprintf(stderr, "%s\n", notice.text.c_str());
    static_cast<void>(show_message_box(scope, notice));
}

std::string instance_guard_name(std::string_view identifier) {
    constexpr std::string_view kept = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789.-_";
    std::string name;
    // "a b" and "a/b" both become "a_b" and so share a guard. The range is checked before the
    // cast: U+0141 cut to one byte would be 0x41 and pass for "A".
    for (const char32_t c : characters(identifier))
        name += c < 0x80 && kept.contains(static_cast<char>(c)) ? static_cast<char>(c) : '_';
    return "Local\\Tarnivel-" + (name.empty() ? "com.tarnivel.desktop" : name);
}

std::optional<WindowId> InstanceWindowSearch::found() const { return launcher ? launcher : main ? main : companion; }

// Both sides of a comparison have to come through here. Links are resolved if possible, else the
// path is taken as given; an unresolvable "/opt/Tarnivel/App" becomes "\opt\tarnivel\app".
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
    // Looked up only after the title has matched, so other programs' windows rarely cost a query.
    const auto path = executable(window.pid);
    if (!path || normalize_exe_path(*path) != search.executable) return true;

    // Of several companions the topmost counts, of several main windows the lowest.
    if (slot != &InstanceWindowSearch::companion || !search.companion) search.*slot = window.id;
    // found() prefers the launcher to the other two, so no later window can change its answer.
    return slot != &InstanceWindowSearch::launcher;
}

}
