#pragma once
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>
#include "platform/web_view/application.hpp"
#include "services/bridge/service_context.hpp"
#include "services/overlays/places/rects.hpp"
#include "services/overlays/windows/host_failure.hpp"
#include "services/overlays/windows/native_calls.hpp"

namespace tarnivel::overlays {

// A show that fails with this is no failed attempt: the windows may appear once the program has started.
inline constexpr std::string_view still_starting = "main window is still starting";

// Makes the overlay windows and handles them on the desktop: they stand above the game, never take its focus, and
// leave it the mouse unless something on them may be clicked. Their pages always fill them. One managed object. Usable
// from any thread; nothing here waits for a window.
class WindowFactory {
public:
    // What lies above the overlays.
    struct Program {
        std::function<bool()> is_launcher_active;
        std::function<void(std::string_view reason)> request_full_restart;
    };
    WindowFactory(const bridge::ServiceContext& context, Program program);

    // Hidden at first. One that exists already is returned as it is. Needs the managed `InitScript`.
    Result<WebWindow> create_overlay_window(std::string_view label, std::string url, const LogicalRect& rect);

    // After an error the window is hidden and lets the mouse through.
    Result<> show_overlay_window(const WebWindow& window, bool click_through);
    Result<> hide_overlay_window(const WebWindow& window);
    Result<> hide_if_visible(const WebWindow& window);  // also takes its mouse away
    Result<> hide_registered_overlay_window(std::string_view label);

    std::vector<WebWindow> overlay_windows() const;
    // And the process of their pages. Those that are made afterwards have a new one.
    void end_overlay_windows();

    // Where the main overlay's page shows something during a match. On a desktop that can't blend windows, the overlay
    // hides the game everywhere else, so there it consists of its panels alone.
    void set_main_overlay_panels(const WebWindow& window, std::vector<Bounds> panels);

    // Whether the mouse goes through. The main overlay never takes it during a match, whatever is requested.
    Result<> apply_overlay_mouse_policy(const WebWindow& window, bool requested_ignore);
    struct AppliedPolicies {
        std::vector<std::string> applied, failed;  // labels
    };
    AppliedPolicies reapply_overlay_mouse_policies(bool force_all);

    // Draft panels that were unpinned go up and down with the client's window.
    void reassert_overlay_topmost(const WebWindow& window, bool force_when_hidden);
    Result<> set_overlay_topmost(const WebWindow& window, bool on);
    bool overlay_should_stay_on_top(std::string_view label) const;  // all but the draft panels that were unpinned

    NativeCalls& native_calls() { return native_calls_; }
    HostFailures& host_failures() { return host_failures_; }

private:
    WindowOptions overlay_window_options(std::string_view label, std::string url, const LogicalRect& rect) const;
    bool lies_on_the_game(const WebWindow& window) const;
    void cut_to_panels(const WebWindow& window);
    void stay_above_client(const WebWindow& window);
    Result<> reveal(const WebWindow& window, bool ignore);
    Result<> apply_overlay_mouse_policy_with_retry(const WebWindow& window, bool requested_ignore,
                                                   std::string_view stage);

    const bridge::ServiceContext context_;
    const Program program_;
    NativeCalls native_calls_;
    HostFailures host_failures_;
    std::atomic<int> web_processes_ = 1;
    Guarded<std::vector<Bounds>> main_overlay_panels_;
    // Who lets the mouse through, as far as that is known.
    Guarded<std::map<std::string, bool, std::less<>>> mouse_ignored_;
};

bool overlay_mouse_policy_for(std::string_view label, bool visible, bool main_mouse_ignored);
LogicalSize min_size_for_label(std::string_view label);

}
