#include "platform/tracker/window_info.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "platform/system/process_snapshot.hpp"

namespace tarnivel {

namespace {

constexpr std::string_view game_window_class = "RiotWindowClass";

bool contains_any(std::string_view text, std::initializer_list<std::string_view> parts) {
    return std::ranges::any_of(parts, [&](std::string_view part) { return text.find(part) != text.npos; });
}

bool is_known_title(std::string_view title) {
    return contains_any(to_lower(trim(title)), {"league of legends", "英雄联盟"});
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

std::string process_name_of(std::uint32_t pid) {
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

std::optional<WindowInfo> evaluate(const DesktopWindow& window, std::optional<WindowId> foreground,
                                   const WindowInfo* before = nullptr) {
    // Most windows are none of ours by their title alone, and a process costs more to look up.
    if (!window.visible || window.pid == 0 || (!window.title.empty() && !is_known_title(window.title))) return {};
    return evaluate_window(window, process_name_of(window.pid), foreground, before);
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

WindowId window_id(const WindowInfo& window) { return std::strtoull(window.handle.c_str(), nullptr, 16); }

std::optional<WindowInfo> evaluate_window(const DesktopWindow& window, std::string process_name,
                                          std::optional<WindowId> foreground, const WindowInfo* before) {
    if (!window.visible || window.pid == 0 || window.bounds.width <= 0 || window.bounds.height <= 0) return {};
    std::string title(trim(window.title));
    if (title.empty()) title = before ? before->title : synthetic_title(process_name, window.class_name);
    if (!is_known_title(title)) return {};

    WindowInfo found{.handle = fmt::format("{:#x}", window.id),
                     .process_id = window.pid,
                     .process_name = std::move(process_name),
                     .title = std::move(title),
                     .is_foreground = foreground == window.id,
                     .is_minimized = window.minimized,
                     .bounds = window.bounds};
    if (!found.process_name.empty()) {
        found.kind = classify_window_kind(found.process_name, found.title);
        return found;
    }
    // The game of a player with other rights hides its process.
    if (!before && window.class_name != game_window_class) return {};
    found.degraded_process_lookup = true;
    if (before) found.process_name = before->process_name;
    found.kind = before && !before->kind.empty() ? before->kind : "title_match";
    return found;
}

std::vector<WindowInfo> enumerate_candidates() {
    const auto windows = list_windows();
    if (!windows) return {};
    const auto foreground = active_window();
    std::vector<WindowInfo> candidates;
    for (const DesktopWindow& window : *windows)
        if (auto found = evaluate(window, foreground)) candidates.push_back(std::move(*found));
    return candidates;
}

std::optional<WindowInfo> look_again(const WindowInfo& window) {
    const auto now = find_window(window_id(window));
    return now ? evaluate(*now, active_window(), &window) : std::nullopt;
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
