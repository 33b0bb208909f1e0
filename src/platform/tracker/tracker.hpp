#pragma once
#include <functional>
#include <memory>
#include "base/core/async.hpp"
#include "platform/tracker/window_events.hpp"
#include "platform/tracker/window_info.hpp"

namespace tarnivel {

// One change of the window that the tracker follows.
struct NativeEvent {
    std::string kind;  // "target-found", "target-lost", "target-bounds-changed", "target-focus-changed", "native-fatal"
    std::optional<WindowInfo> target;           // after the change
    std::optional<WindowInfo> previous_target;  // before it
    std::optional<WindowInfo> next_target;      // what took the place of a lost one
    std::string reason;
    std::optional<std::string> fatal_code;
    std::optional<std::string> fatal_detail;

    Json to_json() const;
};

// What to tell when the window that counts was one and is another.
std::vector<NativeEvent> target_events(const std::optional<WindowInfo>& before, const std::optional<WindowInfo>& now,
                                       const std::string& reason);

// Follows one window among those of the game and its client, by the desktop's own events.
class Tracker {
public:
    // Called on the tracker's thread, one event after the other. Must not end the tracker.
    using Callback = std::function<void(const NativeEvent&)>;

    // The profile counts from the first look on. Fails with "no_display".
    static Result<std::unique_ptr<Tracker>> start(TaskPool& tasks, Callback callback, TargetProfile profile = {});
    ~Tracker();  // no call is made after it

    void update_tracker_profile(TargetProfile profile);

private:
    Tracker(std::unique_ptr<WindowEvents> events, Callback callback, TargetProfile profile);
    void run(const Scope& scope);
    void scan_for_target(const std::string& reason);
    void recheck_target(const std::string& reason);
    void apply_observation(std::optional<WindowInfo> now, const std::string& reason);

    std::unique_ptr<WindowEvents> events_;
    Callback callback_;
    Guarded<std::optional<TargetProfile>> next_profile_;

    // The thread's own.
    TargetProfile profile_;
    std::optional<WindowInfo> target_;

    Task task_;
};

}
