#include "platform/tracker/tracker.hpp"
#include "base/core/log.hpp"

namespace tarnivel {

namespace {

constexpr log::Target log_target{"overlay_tracker::tracker"};

// A window that is being dragged tells of every pixel.
constexpr auto between_looks = 16ms;

Json window_json(const std::optional<WindowInfo>& window) { return window ? window->to_json() : Json(); }

}

Json NativeEvent::to_json() const {
    return Json::object({{"kind", kind},
                         {"target", window_json(target)},
                         {"previous_target", window_json(previous_target)},
                         {"next_target", window_json(next_target)},
                         {"reason", reason},
                         {"fatal_code", fatal_code},
                         {"fatal_detail", fatal_detail}});
}

std::vector<NativeEvent> target_events(const std::optional<WindowInfo>& before, const std::optional<WindowInfo>& now,
                                       const std::string& reason) {
    if (!before && !now) return {};
    if (!before) return {{.kind = "target-found", .target = now, .reason = reason}};
    if (!now) return {{.kind = "target-lost", .previous_target = before, .reason = reason}};
    if (before->handle != now->handle)
        return {{.kind = "target-lost", .previous_target = before, .next_target = now, .reason = reason + ":switch"},
                {.kind = "target-found", .target = now, .previous_target = before, .reason = reason}};

    std::vector<NativeEvent> events;
    const auto add = [&](const char* kind) {
        events.push_back({.kind = kind, .target = now, .previous_target = before, .reason = reason});
    };
    if (before->bounds != now->bounds) add("target-bounds-changed");
    if (before->is_foreground != now->is_foreground || before->is_minimized != now->is_minimized)
        add("target-focus-changed");
    return events;
}

Tracker::Tracker(std::unique_ptr<WindowEvents> events, Callback callback, TargetProfile profile, TrackerOptions options)
    : events_(std::move(events)),
      callback_(std::move(callback)),
      options_(std::move(options)),
      profile_(std::move(profile)) {}

Result<std::unique_ptr<Tracker>> Tracker::start(TaskPool& tasks, Callback callback, TargetProfile profile,
                                                TrackerOptions options) {
    if (options.min_width < 0 || options.min_height < 0)
        return fail("Invalid tracker options: min_width/min_height must be >= 0");
    auto events = TRY(WindowEvents::open());
    std::unique_ptr<Tracker> tracker(
        new Tracker(std::move(events), std::move(callback), std::move(profile), std::move(options)));
    tracker->task_ = tasks.start("window tracker", [&self = *tracker](Scope& scope) { self.run(scope); });
    return tracker;
}

Tracker::~Tracker() {
    task_.request_stop();
    task_.join();
}

Result<> Tracker::update_tracker_profile(TargetProfile profile) { return send({"profile_update", std::move(profile)}); }

Result<> Tracker::request_tracker_refresh(std::string reason) { return send({std::move(reason), {}}); }

Result<> Tracker::send(Command command) {
    if (!commands_.offer(std::move(command))) return fail("Tracker is stopped");
    events_->wake();
    return {};
}

void Tracker::run(const Scope& scope) {
    log::info(log_target, "tracker.started");
    scan_for_target("start");
    for (;;) {
        const auto changes = events_->wait(scope);
        if (!changes) {
            if (!scope.stopping())
                callback_({.kind = "native-fatal", .fatal_code = "display", .fatal_detail = changes.error().text()});
            break;
        }
        follow(*changes);
        while (auto command = commands_.take()) {
            if (command->profile) profile_ = std::move(*command->profile);
            scan_for_target(command->reason);
        }
        if (!scope.sleep(between_looks)) break;
    }
    commands_.close();
    log::info(log_target, "tracker.stopped");
}

void Tracker::follow(const WindowChanges& changes) {
    if (changes.moved) ++diagnostics_.lock()->location_changes;
    if (changes.destroyed) {
        apply_observation({}, "destroy");
        scan_for_target("destroy");
    } else if (changes.desktop) {
        scan_for_target("foreground");
    } else if (changes.minimized) {
        recheck_target("minimize");
    } else if (changes.moved) {
        recheck_target("locationchange");
    }
}

void Tracker::scan_for_target(const std::string& reason) {
    ScanDiagnostics diagnostics = diagnostics_.copy();
    diagnostics.reason = reason;
    auto found = select_target(enumerate_candidates(options_, diagnostics), profile_);
    *diagnostics_.lock() = std::move(diagnostics);
    apply_observation(std::move(found), reason);
}

// The same window as it is now; nothing once it has gone or has become another.
std::optional<WindowInfo> Tracker::look_again() {
    const auto now = target_ ? find_window(parse_handle_text(target_->handle)) : std::nullopt;
    if (!now) return {};
    ScanDiagnostics diagnostics = diagnostics_.copy();
    auto found = evaluate_window(*now, WindowScan::now(options_, diagnostics), &*target_);
    if (found) ++diagnostics.quick_rechecks;
    *diagnostics_.lock() = std::move(diagnostics);
    return found;
}

void Tracker::recheck_target(const std::string& reason) {
    if (auto now = look_again())
        apply_observation(std::move(now), reason);
    else
        scan_for_target(reason);
}

void Tracker::apply_observation(std::optional<WindowInfo> now, const std::string& reason) {
    const std::optional<WindowInfo> before = std::exchange(target_, std::move(now));
    events_->watch(target_ ? std::optional(parse_handle_text(target_->handle)) : std::nullopt);
    for (const NativeEvent& event : target_events(before, target_, reason)) callback_(event);

    // It may have changed before its events were asked for.
    const bool is_new = target_ && (!before || before->handle != target_->handle);
    if (is_new) apply_observation(look_again(), reason);
}

}
