#pragma once
#include <xcb/xcb.h>
#include <cstdlib>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/result.hpp"

// A short connection to the display, for questions about other programs' windows. Requests are sent first and their
// answers read afterwards, so that many cost one round trip; a window that vanishes meanwhile just gives no answer.
namespace tarnivel {

struct FreeReply {
    void operator()(void* reply) const { std::free(reply); }
};
template <class T>
using Reply = std::unique_ptr<T, FreeReply>;

class XConnection {
public:
    static Result<XConnection> open();  // "no_display" when there is none

    xcb_connection_t* get() const { return connection_.get(); }
    xcb_window_t root() const { return root_; }
    std::vector<xcb_atom_t> atoms(std::span<const char* const> names) const;

    // Returns once the display has taken all that was sent.
    void finish() const;

private:
    struct Disconnect {
        void operator()(xcb_connection_t* connection) const { ::xcb_disconnect(connection); }
    };
    std::unique_ptr<xcb_connection_t, Disconnect> connection_;
    xcb_window_t root_ = 0;
};

// As much of a property as any title or list of windows needs.
xcb_get_property_cookie_t ask_property(const XConnection& display, xcb_window_t window, xcb_atom_t property);

class Property {
public:
    Property(const XConnection& display, xcb_get_property_cookie_t cookie)
        : reply_(::xcb_get_property_reply(display.get(), cookie, nullptr)) {}
    std::string_view text() const;
    std::span<const std::uint32_t> numbers() const;
    std::uint32_t number() const { return numbers().empty() ? 0 : numbers().front(); }
    bool exists() const { return reply_ && reply_->type != XCB_ATOM_NONE; }
    xcb_atom_t type() const { return exists() ? reply_->type : xcb_atom_t{XCB_ATOM_NONE}; }

private:
    Reply<xcb_get_property_reply_t> reply_;
};

}
