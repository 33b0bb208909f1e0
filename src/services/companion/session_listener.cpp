#include "services/companion/session_listener.hpp"
#include "base/core/log.hpp"

namespace tarnivel::companion {

namespace {

constexpr log::Target target{"tarnivel_app_lib::companion::lifecycle"};

}

void listen_to_session(const Scope& scope, RuntimeStore& store) {
    PowerSession::Listener listener{.status = "partial", .source = "win32_window_subclass", .hears_power = true};
    const auto ended = follow_desktop_session(
        scope, {.begun =
                    [&](bool hears_session) {
                        listener.hears_session = hears_session;
                        if (hears_session)
                            listener.status = "installed";
                        else
                            log::warn(target,
                                      "companion power/session listener installed without WTS session notifications; "
                                      "polling fallback remains active");
                        store_power_listener_status(store, listener);
                    },
                .slept =
                    [&](bool asleep) {
                        store_power_session_event(store, asleep ? PowerSessionEvent::power_suspend
                                                                : PowerSessionEvent::power_resume_interactive);
                    },
                .changed = [&](const DesktopSessionStatus& status) { store_desktop_session(store, status); }});
    if (scope.stopping()) return store_power_listener_status(store, {"stopped", "win32_window_destroyed"});
    store_power_listener_status(store, {"failed", listener.source});
    log::warn(target, "companion power/session lifecycle listener unavailable; polling fallback remains active",
              {{"error", ended.error().text()}});
}

}
