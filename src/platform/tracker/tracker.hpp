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

    // The profile counts from the first look on. Fails with "no_display" or for options that make no sense.
    static Result<std::unique_ptr<Tracker>> start(TaskPool& tasks, Callback callback, TargetProfile profile = {},
                                                  TrackerOptions options = {});
    ~Tracker();  // no call is made after it

    // Both look at all windows again. They fail with "Tracker is stopped" once the display has gone.
    Result<> update_tracker_profile(TargetProfile profile);
    Result<> request_tracker_refresh(std::string reason);

    ScanDiagnostics scan_diagnostics() const { return diagnostics_.copy(); }

private:
    struct Command {
        std::string reason;
        std::optional<TargetProfile> profile;
    };
    Tracker(std::unique_ptr<WindowEvents> events, Callback callback, TargetProfile profile, TrackerOptions options);
    Result<> send(Command command);
    void run(const Scope& scope);
    void follow(const WindowChanges& changes);
    void scan_for_target(const std::string& reason);
    void recheck_target(const std::string& reason);
    std::optional<WindowInfo> look_again();
    void apply_observation(std::optional<WindowInfo> now, const std::string& reason);

    std::unique_ptr<WindowEvents> events_;
    Callback callback_;
    const TrackerOptions options_;
    Queue<Command> commands_;
    Guarded<ScanDiagnostics> diagnostics_;

    // The thread's own.
    TargetProfile profile_;
    std::optional<WindowInfo> target_;

    Task task_;
};

}
