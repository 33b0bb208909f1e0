#include "platform/system/linux/x_connection.hpp"
#include <mutex>

namespace tarnivel {

namespace {
constexpr std::uint32_t longest_property = 16384;  // in units of four bytes
}

Result<XConnection> XConnection::open() {
    XConnection display;
    int screen = 0;
    {
        // The library that looks up the display's password keeps its path in one place for all threads.
        static std::mutex connecting;
        const std::lock_guard one(connecting);
        display.connection_.reset(::xcb_connect(nullptr, &screen));
    }
    if (::xcb_connection_has_error(display.get())) return fail("no_display");
    auto screens = ::xcb_setup_roots_iterator(::xcb_get_setup(display.get()));
    for (; screen > 0 && screens.rem > 1; --screen) ::xcb_screen_next(&screens);
    display.root_ = screens.data->root;
    return display;
}

std::vector<xcb_atom_t> XConnection::atoms(std::span<const char* const> names) const {
    std::vector<xcb_intern_atom_cookie_t> asked;
    for (const std::string_view name : names)
        asked.push_back(::xcb_intern_atom(get(), false, static_cast<std::uint16_t>(name.size()), name.data()));
    std::vector<xcb_atom_t> atoms;
    for (const auto cookie : asked) {
        const Reply<xcb_intern_atom_reply_t> reply(::xcb_intern_atom_reply(get(), cookie, nullptr));
        atoms.push_back(reply ? reply->atom : static_cast<xcb_atom_t>(XCB_ATOM_NONE));
    }
    return atoms;
}

void XConnection::finish() const {
    Reply<xcb_get_input_focus_reply_t>(::xcb_get_input_focus_reply(get(), ::xcb_get_input_focus(get()), nullptr));
}

xcb_get_property_cookie_t ask_property(const XConnection& display, xcb_window_t window, xcb_atom_t property) {
    return ::xcb_get_property(display.get(), false, window, property, XCB_GET_PROPERTY_TYPE_ANY, 0, longest_property);
}

std::string_view Property::text() const {
    if (!reply_ || reply_->format != 8) return {};
    return {static_cast<const char*>(::xcb_get_property_value(reply_.get())),
            static_cast<std::size_t>(::xcb_get_property_value_length(reply_.get()))};
}

std::span<const std::uint32_t> Property::numbers() const {
    if (!reply_ || reply_->format != 32) return {};
    return {static_cast<const std::uint32_t*>(::xcb_get_property_value(reply_.get())), reply_->value_len};
}

}
