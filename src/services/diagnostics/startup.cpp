/*
 * Records each stage of the start once, with the time it took, and tells how far the start has
 * come. Direct calls and accepted reports of the page both pass through mark_startup_milestone
 * into one tracker, made on first use and guarded by its mutex. The furthest stage is then found
 * by a fixed ranking, not by the order of arrival.
 */
#include "services/diagnostics/startup.hpp"
#include <algorithm>
#include <array>
#include <set>
#include "base/core/async.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/log.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/diagnostics/session_identity.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr log::Target target{"tarnivel_startup"};
constexpr std::size_t stage_limit = 24;

class StartupTracker {
public:
    StartupTracker() {
        // An existing file belongs to somebody else.
        if (auto path = env("TARNIVEL_STARTUP_DIAGNOSTIC_FILE"); path && create_file(*path, ""))
            if (auto opened = LineFile::open(*path)) file_.emplace(std::move(*opened));
    }

    void mark(std::string_view stage, Json record) {
        // Held through logging and appending, so the lines of the file keep the order in which
        // stages were accepted.
        std::lock_guard lock(mutex_);
        // With 24 stages stored, a further one is neither recorded nor remembered, so has stays
        // false for it.
        if (stages_.size() >= stage_limit || !stages_.emplace(stage).second) return;
        const auto elapsed = std::chrono::duration_cast<std::chrono::milliseconds>(system_clock().now() - started_);
        record.set("schemaVersion", "main_startup_diagnostic_v1");
        record.set("sessionId", diagnostic_session_id());
        record.set("stage", stage);
        record.set("elapsedMs", elapsed.count());
        record.set("version", program_version);
        log::info(target, "main startup diagnostic", {{"diagnostic", record}});
        // A failed append is ignored, as the record has already been handed to the log.
        if (file_) static_cast<void>(file_->append(record.to_text()));
    }

    bool has(std::string_view stage) const {
        std::lock_guard lock(mutex_);
        return stages_.contains(stage);
    }

private:
    mutable std::mutex mutex_;
    // Counts from the making of the tracker, which is the first milestone and not the start of the
    // process.
    const TimePoint started_ = system_clock().now();
    std::set<std::string, std::less<>> stages_;
    std::optional<LineFile> file_;
};

// Lets furthest_startup_stage ask without making the tracker, which would start its clock and
// might create the file.
std::atomic<bool> tracker_exists = false;
StartupTracker& tracker() {
    static StartupTracker tracker;
    tracker_exists = true;
    return tracker;
}

// Null means the window could not be asked, which is not the same as false.
Json known(const Result<bool>& state) { return state ? Json(*state) : Json(); }

}

void mark_startup_milestone(std::string_view stage, const WebWindow& window) {
    Json record = Json::object();
    record.set("windowVisible", window ? known(window.is_visible()) : Json());
    record.set("windowMinimized", window ? known(window.is_minimised()) : Json());
    record.set("windowFocused", window ? known(window.is_focused()) : Json());
    tracker().mark(stage, std::move(record));
}

std::string_view furthest_startup_stage() {
    // The first hit wins: with navigation_started and renderer_boot both marked, the answer is
    // "renderer_boot". A webview created after a failed try outranks that failure.
    constexpr std::array<std::string_view, 9> latest_first{
        "main_canvas_ready",  "renderer_boot",   "dom_animation_frame",   "dom_content_loaded", "navigation_finished",
        "navigation_started", "webview_created", "webview_create_failed", "setup_finished"};
    if (tracker_exists)
        for (std::string_view stage : latest_first)
            if (tracker().has(stage)) return stage;
    return "other";
}

bool accept_renderer_startup_stage(const WebWindow& window, const Json& payload) {
    constexpr std::array<std::string_view, 4> reported{"renderer_boot", "main_canvas_ready", "dom_content_loaded",
                                                       "dom_animation_frame"};
    const auto stage = payload["stage"].as_text();
    // The page can report only these four stages, so it can't claim one such as "setup_finished".
    // A repeated stage is still accepted here and then dropped by the tracker.
    if (window.label() != "main" || !stage || std::ranges::find(reported, *stage) == reported.end()) return false;
    mark_startup_milestone(*stage, window);
    return true;
}

}
