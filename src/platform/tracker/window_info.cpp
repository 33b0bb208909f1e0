#include "platform/tracker/window_info.hpp"
#include <algorithm>
#include <charconv>
#include "base/core/text.hpp"
#include "platform/system/process_snapshot.hpp"
#include "platform/system/users.hpp"

namespace tarnivel {

namespace {

constexpr std::string_view game_window_class = "RiotWindowClass";
constexpr std::string_view usual_titles[] = {"League of Legends", "英雄联盟"};
constexpr std::size_t most_entries = 8;

bool contains_any(std::string_view text, std::initializer_list<std::string_view> parts) {
    return std::ranges::any_of(parts, [&](std::string_view part) { return text.find(part) != text.npos; });
}

template <class Patterns>
bool contains_pattern(const Patterns& patterns, std::string_view title) {
    return std::ranges::any_of(patterns, [title = to_lower(title)](std::string_view pattern) {
        return title.contains(to_lower(trim(pattern)));
    });
}

bool title_matches_any(const std::vector<std::string>& patterns, std::string_view title) {
    return patterns.empty() ? contains_pattern(usual_titles, title) : contains_pattern(patterns, title);
}

std::string_view classify_process_kind(std::string_view process_name) {
    const std::string name = to_lower(process_name);
    if (contains_any(name, {"league of legends"})) return "game";
    if (contains_any(name, {"leagueclient", "riotclient"})) return "client";
    if (contains_any(name, {"wegame"})) return "launcher";
    if (contains_any(name, {"chrome", "msedge", "firefox", "qqbrowser", "opera", "electron", "360chrome"}))
        return "noise";
    return "unknown";
}

std::string_view classify_window_kind(std::string_view process_name, std::string_view title) {
    if (const auto kind = classify_process_kind(process_name); kind != "unknown") return kind;
    const std::string text = to_lower(title);
    if (contains_any(text, {"league of legends (tm) client"})) return "game";
    if (contains_any(text, {"league of legends", "英雄联盟"})) return "title_match";
    return contains_any(text, {"client"}) ? "client" : "unknown";
}

// For a window that has no title yet.
std::string_view synthetic_title(std::string_view process_name, std::string_view class_name) {
    const std::string_view kind = classify_process_kind(process_name);
    if (kind == "game") return "League of Legends (TM) Client";
    return kind == "client" || class_name == game_window_class ? "League of Legends" : "";
}

std::optional<std::string> process_name_of(std::uint32_t pid) {
    if (const auto user = process_user(pid); user && !is_player(*user)) return {};
    const auto path = process_image_path(pid);
    return path ? path->filename().string() : std::string();
}

std::string normal_process_name(std::string_view name) { return replace_all(to_lower(trim(name)), ".exe", ""); }

int kind_rank(std::string_view kind) {
    static constexpr std::pair<std::string_view, int> ranks[] = {
        {"game", 5}, {"client", 4}, {"title_match", 2}, {"launcher", 1}, {"noise", -1}};
    for (const auto& [name, rank] : ranks)
        if (name == kind) return rank;
    return 0;
}

void note(ScanDiagnostics& diagnostics, std::string_view reason, std::string_view title, std::string_view process,
          const DesktopWindow* window) {
    if (diagnostics.entries.size() >= most_entries) return;
    std::string bounds = "na";
    if (window) {
        const auto& [x, y, width, height] = window->bounds;
        bounds = fmt::format("{}x{}@{},{}", width, height, x, y);
    }
    diagnostics.entries.push_back(fmt::format("reason={};title={};proc={};class={};bounds={}", reason,
                                              first_characters(title, 48), first_characters(process, 36),
                                              first_characters(window ? window->class_name : "", 32), bounds));
}

}

Json WindowInfo::to_json() const {
    return Json::object(
        {{"handle", handle},
         {"process_id", process_id},
         {"process_name", process_name},
         {"title", title},
         {"kind", kind},
         {"is_foreground", is_foreground},
         {"is_minimized", is_minimized},
         {"degraded_process_lookup", degraded_process_lookup},
         {"bounds",
          Json::object({{"x", bounds.x}, {"y", bounds.y}, {"width", bounds.width}, {"height", bounds.height}})}});
}

WindowId parse_handle_text(std::string_view handle) {
    handle = trim(handle);
    while (handle.starts_with("0x")) handle.remove_prefix(2);
    WindowId id = 0;
    const auto [end, error] = std::from_chars(handle.data(), handle.data() + handle.size(), id, 16);
    return error == std::errc() && end == handle.data() + handle.size() ? id : 0;
}

std::optional<WindowInfo> evaluate_window(const DesktopWindow& window, const WindowScan& scan,
                                          const WindowInfo* before) {
    const auto& [options, diagnostics, foreground, process_name] = scan;
    ++diagnostics.windows_seen;
    if (!window.visible) return {};
    ++diagnostics.visible_windows;
    if (window.bounds.width <= 0 || window.bounds.height <= 0) return {};

    std::string title(trim(window.title));
    const std::string known_process = before ? before->process_name : "";
    const auto tell = [&](std::string_view reason, std::string_view process) {
        note(diagnostics, reason, title, process, &window);
    };
    const auto refuse = [&](std::string_view reason, std::string_view process) -> std::optional<WindowInfo> {
        tell(reason, process);
        return {};
    };
    // Most windows are none of ours by what they say of themselves, and a process costs more to look up.
    const bool has_title = !window.title.empty();
    if (window.bounds.width < options.min_width || window.bounds.height < options.min_height)
        return refuse("bounds-too-small", known_process);
    if (window.pid == 0 || std::ranges::count(options.excluded_process_ids, window.pid) > 0)
        return refuse("excluded-process", known_process);
    if (has_title && !title_matches_any(options.title_patterns, title))
        return refuse("title-pattern-miss", known_process);

    const std::optional<std::string> players_process = process_name(window.pid);
    if (!players_process) return refuse("another-user", known_process);
    const std::string& process = *players_process;
    if (!has_title && before) {
        title = before->title;
        tell("title-unavailable-refresh-fallback", process.empty() ? known_process : process);
    } else if (!has_title) {
        title = synthetic_title(process, window.class_name);
        if (title.empty()) return refuse("title-unavailable", process);
        tell("title-unavailable-synthetic", process);
    }

    const bool qualified = title_matches_any(options.title_patterns, title);
    if (qualified) ++diagnostics.title_matches;
    if (process.empty()) ++diagnostics.open_process_denied;
    if (!qualified) {
        if (!process.empty()) return refuse("title-pattern-miss", process);
        return refuse(before ? "open-process-denied-refresh-title-miss" : "open-process-denied-title-miss",
                      known_process);
    }
    // The game of a player with other rights hides its process.
    if (process.empty() && !before && window.class_name != game_window_class) return refuse("open-process-denied", "");

    ++diagnostics.accepted;
    WindowInfo found{.handle = fmt::format("{:#x}", window.id),
                     .process_id = window.pid,
                     .process_name = process.empty() ? known_process : process,
                     .title = title,
                     .is_foreground = foreground == window.id,
                     .is_minimized = window.minimized,
                     .degraded_process_lookup = process.empty(),
                     .bounds = window.bounds};
    if (!process.empty()) {
        tell(before ? "candidate-refresh" : "candidate", process);
        found.kind = classify_window_kind(process, title);
    } else {
        tell(before ? "candidate-degraded-refresh" : "candidate-degraded-title-match", known_process);
        found.kind = before && !before->kind.empty() ? before->kind : "title_match";
    }
    return found;
}

WindowScan WindowScan::now(const TrackerOptions& options, ScanDiagnostics& diagnostics) {
    return {options, diagnostics, active_window(), process_name_of};
}

std::vector<WindowInfo> enumerate_candidates(const TrackerOptions& options, ScanDiagnostics& diagnostics) {
    diagnostics.entries.clear();
    diagnostics.windows_seen = diagnostics.visible_windows = diagnostics.title_matches = diagnostics.accepted = 0;
    const auto windows = list_windows();
    if (!windows || windows->empty()) {
        note(diagnostics, windows ? "enum-empty" : "enum-failed", "", "", nullptr);
        diagnostics.entries.back() +=
            fmt::format(";enumOk={};lastError={}", windows.has_value(), windows ? "0" : windows.error().cause());
        return {};
    }
    const WindowScan scan = WindowScan::now(options, diagnostics);
    std::vector<WindowInfo> candidates;
    for (const DesktopWindow& window : *windows)
        if (auto found = evaluate_window(window, scan)) candidates.push_back(std::move(*found));
    return candidates;
}

bool game_window_is_foreground(const WindowInfo& window) {
    const auto foreground = active_window();
    if (!foreground || foreground != parse_handle_text(window.handle)) return false;
    const auto now = find_window(*foreground);
    return now && !now->minimized && now->pid != 0 && now->pid == window.process_id;
}

std::optional<WindowInfo> select_target(std::vector<WindowInfo> candidates, const TargetProfile& profile) {
    const auto is_wanted_process = [&](const WindowInfo& window) {
        return window.degraded_process_lookup ||
               std::ranges::any_of(profile.process_names, [&](const std::string& name) {
                   return normal_process_name(name) == normal_process_name(window.process_name);
               });
    };
    const auto is_wanted_kind = [&](const WindowInfo& window) {
        return std::ranges::find(profile.kinds, window.kind) != profile.kinds.end();
    };
    if (!profile.process_names.empty()) {
        if (std::ranges::any_of(candidates, is_wanted_process))
            std::erase_if(candidates, std::not_fn(is_wanted_process));
        else if (profile.require_process_match)
            return {};
    }
    if (std::ranges::any_of(candidates, is_wanted_kind)) std::erase_if(candidates, std::not_fn(is_wanted_kind));

    const auto order = [](const WindowInfo& window) {
        const std::int64_t area = std::int64_t{window.bounds.width} * window.bounds.height;
        return std::tuple(-kind_rank(window.kind), window.is_minimized, !window.is_foreground, -area,
                          std::string_view(window.title));
    };
    const auto best = std::ranges::min_element(candidates, {}, order);
    if (best == candidates.end()) return {};
    return std::move(*best);
}

}
