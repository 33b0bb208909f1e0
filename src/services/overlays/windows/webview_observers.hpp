#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "platform/web_view/web_window.hpp"

namespace tarnivel::overlays {

struct WebviewSurfaceObserver {
    std::string_view state = "pending";  // "observing", "failed", "disposed"
    std::uint64_t generation = 0;
    int kind_code = 0;    // 1: the page's end can't be noticed
    int detail_code = 0;  // why not
    std::int64_t updated_at_ms = 0;
    bool operator==(const WebviewSurfaceObserver&) const = default;
};

// Whether the ends of the windows' pages are being noticed, so that support can tell a crashed page from a crashed
// game.
class WebviewObservers {
public:
    explicit WebviewObservers(Clock& clock) : clock_(clock) {}

    // Follows the window to its end; nothing for labels that have no record.
    void install_process_failure_observer(const WebWindow& window);

    // The generation tells late reports of an earlier window from those of this one.
    std::optional<std::uint64_t> register_webview_observer(std::string_view label);
    void update_webview_observer(std::string_view label, std::uint64_t generation, std::string_view state,
                                 int kind_code = 0, int detail_code = 0);
    std::optional<WebviewSurfaceObserver> webview_observer(std::string_view label) const;

private:
    Clock& clock_;
    Guarded<std::map<std::string_view, WebviewSurfaceObserver>> observers_;
};

}
