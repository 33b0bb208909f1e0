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
        const auto atoms = display_.atoms(names);
        std::ranges::copy(atoms, atoms_.begin());
        select(display_.root(), XCB_EVENT_MASK_PROPERTY_CHANGE);
    }

    void watch(std::optional<WindowId> window) override {
        const auto wanted = static_cast<xcb_window_t>(window.value_or(XCB_WINDOW_NONE));
        if (wanted == watched_) return;
        if (watched_ != XCB_WINDOW_NONE) select(watched_, XCB_EVENT_MASK_NO_EVENT);
        if (wanted != XCB_WINDOW_NONE) select(wanted, XCB_EVENT_MASK_STRUCTURE_NOTIFY | XCB_EVENT_MASK_PROPERTY_CHANGE);
        watched_ = wanted;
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
            std::uint64_t woken = 0;
            const bool asked = ::read(wake_.descriptor(), &woken, sizeof woken) > 0;
            if (asked || changes.desktop || changes.destroyed || changes.changed) return changes;

            std::array waited{pollfd{.fd = ::xcb_get_file_descriptor(display_.get()), .events = POLLIN},
                              pollfd{.fd = wake_.descriptor(), .events = POLLIN}};
            TRY(wait_ready(scope, waited));
        }
    }

private:
    void select(xcb_window_t window, std::uint32_t events) {
        ::xcb_change_window_attributes(display_.get(), window, XCB_CW_EVENT_MASK, &events);
        ::xcb_flush(display_.get());
    }

    void note(const xcb_generic_event_t& event, WindowChanges& changes) const {
        switch (event.response_type & 0x7F) {
            case XCB_PROPERTY_NOTIFY: {
                const auto& property = reinterpret_cast<const xcb_property_notify_event_t&>(event);
                const auto [active, clients, state, old_state] = atoms_;
                if (property.atom == active || property.atom == clients) changes.desktop = true;
                if (property.atom == state || property.atom == old_state) changes.changed = true;
                break;
            }
            case XCB_DESTROY_NOTIFY:
                if (reinterpret_cast<const xcb_destroy_notify_event_t&>(event).window == watched_)
                    changes.destroyed = true;
                break;
            case XCB_CONFIGURE_NOTIFY:
            case XCB_MAP_NOTIFY:
            case XCB_UNMAP_NOTIFY:
                changes.changed = true;
                break;
            default:
                break;
        }
    }

    XConnection display_;
    std::array<xcb_atom_t, 4> atoms_{};
    xcb_window_t watched_ = XCB_WINDOW_NONE;
    OpenFile wake_{::eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)};
};

}

Result<std::unique_ptr<WindowEvents>> WindowEvents::open() {
    return std::make_unique<XWindowEvents>(TRY(XConnection::open()));
}

}
