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

Tracker::Tracker(std::unique_ptr<WindowEvents> events, Callback callback, TargetProfile profile)
    : events_(std::move(events)), callback_(std::move(callback)), profile_(std::move(profile)) {}

Result<std::unique_ptr<Tracker>> Tracker::start(TaskPool& tasks, Callback callback, TargetProfile profile) {
    auto events = TRY(WindowEvents::open());
    std::unique_ptr<Tracker> tracker(new Tracker(std::move(events), std::move(callback), std::move(profile)));
    tracker->task_ = tasks.start("window tracker", [&self = *tracker](Scope& scope) { self.run(scope); });
    return tracker;
}

Tracker::~Tracker() {
    task_.request_stop();
    task_.join();
}

void Tracker::update_tracker_profile(TargetProfile profile) {
    *next_profile_.lock() = std::move(profile);
    events_->wake();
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
        if (changes->destroyed) apply_observation({}, "destroy");
        if (auto profile = std::exchange(*next_profile_.lock(), std::nullopt)) {
            profile_ = std::move(*profile);
            scan_for_target("profile_update");
        } else if (changes->destroyed) {
            scan_for_target("destroy");
        } else if (changes->desktop) {
            scan_for_target("foreground");
        } else if (changes->changed) {
            recheck_target("locationchange");
        }
        if (!scope.sleep(between_looks)) break;
    }
    log::info(log_target, "tracker.stopped");
}

void Tracker::scan_for_target(const std::string& reason) {
    apply_observation(select_target(enumerate_candidates(), profile_), reason);
}

void Tracker::recheck_target(const std::string& reason) {
    auto now = target_ ? look_again(*target_) : std::nullopt;
    if (now)
        apply_observation(std::move(now), reason);
    else
        scan_for_target(reason);
}

void Tracker::apply_observation(std::optional<WindowInfo> now, const std::string& reason) {
    const std::optional<WindowInfo> before = std::exchange(target_, std::move(now));
    events_->watch(target_ ? std::optional(window_id(*target_)) : std::nullopt);
    for (const NativeEvent& event : target_events(before, target_, reason)) callback_(event);

    // It may have changed before its events were asked for.
    const bool is_new = target_ && (!before || before->handle != target_->handle);
    if (is_new) apply_observation(look_again(*target_), reason);
}

}
