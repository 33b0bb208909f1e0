/*
 * Clears an install folder of running programs before an update. stop_install_processes() gives
 * them time to leave by themselves, ends those that stay, and then lists once more to decide
 * whether it succeeded. Folders that unrelated programs may share are refused beforehand, since
 * everything that runs from below the folder is ended.
 */
#include "platform/system/install_processes.hpp"
#include <algorithm>
#include <system_error>
#include "base/core/env_flags.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "platform/system/folders.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

namespace {

constexpr log::Target target{"tarnivel_app_lib::install_processes::windows_processes"};
constexpr Duration grace = 5s, between_looks = 200ms, last_wait = 1s;

std::string comparable(const fs::path& path) { return to_lower(replace_all(path.string(), "/", "\\")); }

void end_process(const InstallProcess& found) {
    if (!found.process.running()) return;
    const log::Fields fields = {{"pid", found.process.pid()}, {"image", found.image}};
    // A process may also have ended by itself in between; the second look keeps that from being
    // logged as a failure.
    if (found.process.end())
        log::info(target, "update: stopped install process", fields);
    else if (found.process.running())
        log::warn(target, "update: could not stop install process", fields);
}

bool is_in_path(const fs::path& folder) {
    const std::string path = env_or("PATH", "");
    return std::ranges::any_of(split(path, ':'), [&](std::string_view each) {
        std::error_code unlike;
        // Compares the folders themselves and not their spelling, so links count; one that doesn't
        // exist is no match.
        return !each.empty() && fs::equivalent(each, folder, unlike);
    });
}

}

bool runs_among_other_programs() {
    const auto program = executable_path();
    return program && is_in_path(program->parent_path());
}

// Images are compared with their links resolved, so install_dir has to come resolved as well.
std::vector<InstallProcess> list_install_processes(const fs::path& install_dir) {
    std::string prefix = comparable(install_dir);
    while (prefix.ends_with('\\')) prefix.pop_back();
    // With the backslash at its end, "/opt/tarnivel" doesn't also match "/opt/tarnivel-beta/app".
    prefix += '\\';

    std::vector<InstallProcess> found;
    for (const ProcessEntry& entry : list_processes()) {
        if (entry.pid == own_process_id()) continue;
        // Opened before the path is read, and asked below whether it still runs: a number that was
        // reused in between can't pair this handle with another program's path.
        auto process = ProcessHandle::open(entry.pid);
        const auto image = process_image_path(entry.pid);
        if (!process || !image) continue;
        std::error_code error;
        const fs::path real = fs::canonical(*image, error);
        if (error || !is_utf8(real.string())) continue;
        const std::string text = comparable(real);
        if (text.size() > prefix.size() && text.starts_with(prefix) && process->running())
            found.push_back({real.string(), *std::move(process)});
    }
    return found;
}

Result<> stop_install_processes(const Scope& scope) {
    const fs::path executable = TRY(executable_path());
    std::error_code error;
    const fs::path real = fs::canonical(executable, error);
    if (error) return fail(error.message());
    if (!real.has_parent_path()) return fail("app install directory unavailable");
    return stop_install_processes(scope, real.parent_path());
}

Result<> stop_install_processes(const Scope& scope, const fs::path& install_dir) {
    if (!install_dir.has_relative_path()) return fail("app install directory is a volume root");
    if (is_in_path(install_dir)) return fail("app install directory holds other programs");
    const TimePoint deadline = scope.clock().now() + grace;
    std::vector<InstallProcess> left = list_install_processes(install_dir);
    while (!left.empty() && scope.clock().now() < deadline) {
        // Fails only when the caller's scope ends, which gives up the whole stop. The end of the
        // grace period just leads on to ending the processes.
        TRY(scope.sleep(between_looks));
        left = list_install_processes(install_dir);
    }
    if (left.empty()) return {};

    std::ranges::for_each(left, end_process);
    // One second for all of them together, not for each.
    const Scope last = scope.within(last_wait);
    for (const InstallProcess& process : left)
        if (!process.process.wait(last)) break;
    // A fresh list decides, so a process that was started meanwhile counts too.
    if (!list_install_processes(install_dir).empty()) return fail("update_processes_running");
    return {};
}

}
