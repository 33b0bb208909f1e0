#pragma once
#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "platform/web_view/web_window.hpp"

namespace tarnivel::diagnostics {

// A page's process that ended or doesn't answer, as the web view tells it
struct WebviewFailure {
    std::optional<int> kind, reason, exit_code, query_error;
    bool operator==(const WebviewFailure&) const = default;
};
std::string_view failure_name(const WebviewFailure& failure);

struct WebviewSurfaceObserver {
    std::string_view state = "pending";  // "observing", "failed", "disposed"
    std::uint64_t generation = 0;
    std::optional<int> registration_error;
    std::uint64_t updated_at_ms = 0;
    bool operator==(const WebviewSurfaceObserver&) const = default;
};

// The failures of the pages of the main window and the overlays, so that support can tell a crashed page from a crashed
// game. One managed object.
class WebviewFailures {
public:
    // Hears of each new failure that was logged.
    using Listener = std::function<void(std::string_view label, const WebviewFailure& failure)>;
    explicit WebviewFailures(Clock& clock, Listener tell = {}) : clock_(clock), tell_(std::move(tell)) {}

    // Follows the window to its end; nothing for labels that have no record.
    void install_process_failure_observer(const WebWindow& window);

    // The generation tells late reports of an earlier window from those of this one.
    std::optional<std::uint64_t> register_webview_observer(std::string_view label);
    void update_webview_observer(std::string_view label, std::uint64_t generation, std::string_view state,
                                 std::optional<int> registration_error = {});
    void record_webview_process_failure(std::string_view label, std::uint64_t generation,
                                        const WebviewFailure& failure);
    Json snapshot() const;

private:
    struct Entry {
        std::string_view surface;
        std::uint64_t generation = 0;
        WebviewFailure failure;
        std::uint64_t first_ms = 0, last_ms = 0, repeats = 1;

        bool is_repeated_by(const Entry& later) const;
        Json to_json() const;
    };
    struct State {
        std::map<std::string_view, WebviewSurfaceObserver> observers;
        std::deque<Entry> recent;
        std::deque<std::uint64_t> logged_at_ms;
        std::uint64_t failures = 0, evicted = 0, not_logged = 0;

        bool take(Entry entry);  // true when it is to be logged
    };

    Clock& clock_;
    const Listener tell_;
    Guarded<State> state_;
};

}
