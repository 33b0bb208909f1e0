#include "platform/tracker/window_events.hpp"
#include <sys/eventfd.h>
#include <unistd.h>
#include <array>
#include "base/core/file_streams.hpp"
#include "platform/system/linux/descriptor_watch.hpp"
#include "platform/system/linux/x_connection.hpp"

namespace tarnivel {

namespace {

class XWindowEvents final : public WindowEvents {
public:
    explicit XWindowEvents(XConnection display) : display_(std::move(display)) {
        static constexpr const char* names[] = {"_NET_ACTIVE_WINDOW", "_NET_CLIENT_LIST", "_NET_WM_STATE", "WM_STATE"};
        std::ranges::copy(display_.atoms(names), atoms_.begin());
        select(display_.root(), XCB_EVENT_MASK_PROPERTY_CHANGE);
        follow_clients();
    }

    void watch(std::optional<WindowId> window) override {
        watched_ = static_cast<xcb_window_t>(window.value_or(XCB_WINDOW_NONE));
        if (window) select(watched_, of_a_window);  // the window manager needn't know it
        display_.finish();
    }

    void wake() override {
        const std::uint64_t one = 1;
        static_cast<void>(!::write(wake_.descriptor(), &one, sizeof one));
    }

    Result<WindowChanges> wait(const Scope& scope) override {
        for (;;) {
            WindowChanges changes;
            while (const Reply<xcb_generic_event_t> event{::xcb_poll_for_event(display_.get())}) note(*event, changes);
            if (::xcb_connection_has_error(display_.get())) return fail("display lost");
            if (std::exchange(clients_changed_, false)) follow_clients();
            std::uint64_t woken = 0;
            const bool asked = ::read(wake_.descriptor(), &woken, sizeof woken) > 0;
            if (asked || changes.desktop || changes.destroyed || changes.minimized || changes.moved) return changes;

            std::array waited{pollfd{.fd = ::xcb_get_file_descriptor(display_.get()), .events = POLLIN},
                              pollfd{.fd = wake_.descriptor(), .events = POLLIN}};
            TRY(wait_ready(scope, waited));
        }
    }

private:
    static constexpr std::uint32_t of_a_window = XCB_EVENT_MASK_STRUCTURE_NOTIFY | XCB_EVENT_MASK_PROPERTY_CHANGE;

    void select(xcb_window_t window, std::uint32_t events) {
        ::xcb_change_window_attributes(display_.get(), window, XCB_CW_EVENT_MASK, &events);
    }

    // A new window is listed before it can be seen, so each one tells when that has happened. From the return on
    // nothing is missed.
    void follow_clients() {
        const Property clients(display_, ask_property(display_, display_.root(), atoms_[1]));
        for (const xcb_window_t client : clients.numbers()) select(client, of_a_window);
        display_.finish();
    }

    void note(const xcb_generic_event_t& event, WindowChanges& changes) {
        const auto tell = [&](xcb_window_t window) {
            (window == watched_ ? changes.minimized : changes.desktop) = true;
        };
        switch (event.response_type & 0x7F) {
            case XCB_PROPERTY_NOTIFY: {
                const auto& property = reinterpret_cast<const xcb_property_notify_event_t&>(event);
                const auto [active, clients, state, old_state] = atoms_;
                if (property.atom == clients) clients_changed_ = true;
                if (property.atom == active || property.atom == clients) changes.desktop = true;
                if (property.atom == state || property.atom == old_state) tell(property.window);
                break;
            }
            case XCB_MAP_NOTIFY:
                tell(reinterpret_cast<const xcb_map_notify_event_t&>(event).window);
                break;
            case XCB_CONFIGURE_NOTIFY:
                if (reinterpret_cast<const xcb_configure_notify_event_t&>(event).window == watched_)
                    changes.moved = true;
                break;
            case XCB_DESTROY_NOTIFY:
                if (reinterpret_cast<const xcb_destroy_notify_event_t&>(event).window == watched_)
                    changes.destroyed = true;
                break;
            default:
                break;
        }
    }

    XConnection display_;
    std::array<xcb_atom_t, 4> atoms_{};
    xcb_window_t watched_ = XCB_WINDOW_NONE;
    bool clients_changed_ = false;
    OpenFile wake_{::eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)};
};

}

Result<std::unique_ptr<WindowEvents>> WindowEvents::open() {
    return std::make_unique<XWindowEvents>(TRY(XConnection::open()));
}

}
