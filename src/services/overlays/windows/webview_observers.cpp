/*
 * Keeps one record for each observed window label, saying how far the watch over its page has
 * come. Registering starts a new generation, and updates have to name that generation to count.
 * Installing ties the two to a window's events: it registers, attaches the handler, then reports
 * "observing".
 */
#include "services/overlays/windows/webview_observers.hpp"
#include <algorithm>
#include "base/core/log.hpp"

namespace tarnivel::overlays {

namespace {

constexpr log::Target log_target{"tarnivel_app_lib::client_diagnostics::webview_failures"};

constexpr std::string_view observed_labels[] = {
    "main",           "overlay-main",         "overlay-lane",    "overlay-economy",      "overlay-build",
    "overlay-mayhem", "overlay-mayhem-draft", "overlay-minimap", "overlay-lane-confirm", "overlay-postgame"};
constexpr std::string_view final_state = "disposed", states[] = {"observing", "failed", final_state};

}

void WebviewObservers::install_process_failure_observer(const WebWindow& window) {
    const auto generation = register_webview_observer(window.label());
    if (!generation) return;
    // The handler keeps a pointer to this object, which therefore has to outlive the window's
    // events. A process that ends is logged without changing the record; only the window's
    // destruction does that.
    window.on_event([this, generation = *generation](const WebWindow& observed, const WindowEvent& event) {
        if (event.kind == WindowEvent::Kind::process_ended)
            log::error(log_target, "web process ended", {{"label", observed.label()}, {"reason", event.reason}});
        if (event.kind == WindowEvent::Kind::destroyed)
            update_webview_observer(observed.label(), generation, final_state);
    });
    // Reported only once the handler is attached. If the window is already destroyed by then,
    // "disposed" stands and this update is ignored.
    update_webview_observer(window.label(), *generation, "observing");
}

std::optional<std::uint64_t> WebviewObservers::register_webview_observer(std::string_view label) {
    const auto known = std::ranges::find(observed_labels, label);
    if (known == std::end(observed_labels)) return {};
    auto observers = observers_.lock();
    // The key is the constant's own text, not the caller's label, because the map stores only a
    // view. The same goes for the state in updates.
    WebviewSurfaceObserver& observer = (*observers)[*known];
    // Resets state and codes but counts the generation on, so a label's first window gets 1.
    observer = {.generation = observer.generation + 1, .updated_at_ms = clock_.unix_ms()};
    return observer.generation;
}

void WebviewObservers::update_webview_observer(std::string_view label, std::uint64_t generation, std::string_view state,
                                               int kind_code, int detail_code) {
    const auto known = std::ranges::find(states, state);
    auto observers = observers_.lock();
    const auto observer = observers->find(label);
    if (known == std::end(states) || observer == observers->end()) return;
    // When a window of generation 1 is destroyed after its successor registered as 2, the late
    // report is dropped. A disposed record changes again only through a new registration.
    if (observer->second.generation != generation || observer->second.state == final_state) return;
    observer->second = {*known, generation, kind_code, detail_code, clock_.unix_ms()};
}

std::optional<WebviewSurfaceObserver> WebviewObservers::webview_observer(std::string_view label) const {
    const auto observers = observers_.lock();
    const auto observer = observers->find(label);
    return observer == observers->end() ? std::nullopt : std::optional(observer->second);
}

}
