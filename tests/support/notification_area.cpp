/*
 * Acts as the desktop's notification area on an X display, so that programs under test find a
 * place for their icons. A thread opens a panel, claims the tray selection and then takes in each
 * icon that asks for it. Apart from opening and closing, the connection is used by this thread
 * alone.
 */
#include "support/notification_area.hpp"
#include <X11/Xlib.h>
#include <X11/extensions/Xfixes.h>
#include <poll.h>

namespace tarnivel::test {

namespace {

Window open_panel(Display* display, Atom area) {
    const Window root = DefaultRootWindow(display);
    XSetWindowAttributes without_frame{};
    // Keeps a window manager from framing or moving the panel.
    without_frame.override_redirect = True;
    const int size = NotificationArea::size;
    const Window panel = XCreateWindow(display, root, 0, 0, size, size, 0, CopyFromParent, InputOutput, nullptr,
                                       CWOverrideRedirect, &without_frame);
    XMapRaised(display, panel);
    // Claimed before the announcement, because programs that hear it look up the selection's
    // owner.
    XSetSelectionOwner(display, area, panel, CurrentTime);

    XEvent here{};
    here.xclient.type = ClientMessage;
    here.xclient.window = root;
    here.xclient.message_type = XInternAtom(display, "MANAGER", False);
    here.xclient.format = 32;
    here.xclient.data.l[1] = long(area);
    here.xclient.data.l[2] = long(panel);
    XSendEvent(display, root, False, StructureNotifyMask, &here);
    XFlush(display);
    return panel;
}

void take_in(Display* display, Window icon, Window panel) {
    // Without this, closing the connection would destroy the icon together with the panel, which
    // is its parent from the next line on.
    XFixesChangeSaveSet(display, icon, SetModeInsert, SaveSetRoot, SaveSetUnmap);  // it outlives the panel
    XReparentWindow(display, icon, panel, 0, 0);
    XResizeWindow(display, icon, NotificationArea::size, NotificationArea::size);
    XMapWindow(display, icon);
    XFlush(display);
}

}

// Returns without waiting for the panel, which may appear a little later.
NotificationArea::NotificationArea(const std::string& display)
    : connection_(XOpenDisplay(display.c_str())), panel_([this](const std::stop_token& end) { serve(end); }) {}

NotificationArea::~NotificationArea() {
    panel_.request_stop();
    // The thread uses the connection until it ends, so it has to be joined before the connection
    // closes.
    panel_.join();
    XCloseDisplay(static_cast<Display*>(connection_));
}

void NotificationArea::serve(const std::stop_token& end) const {
    auto* display = static_cast<Display*>(connection_);
    const Window panel = open_panel(display, XInternAtom(display, "_NET_SYSTEM_TRAY_S0", False));
    const Atom request = XInternAtom(display, "_NET_SYSTEM_TRAY_OPCODE", False);
    while (!end.stop_requested()) {
        pollfd news{.fd = ConnectionNumber(display), .events = POLLIN, .revents = 0};
        // Xlib may already have read events into its own queue, where poll wouldn't notice them,
        // so XPending goes first. The 20 ms bound how long a stop request waits.
        if (XPending(display) == 0 && ::poll(&news, 1, 20) <= 0) continue;
        XEvent event;
        XNextEvent(display, &event);
        const bool asks = event.type == ClientMessage && event.xclient.message_type == request;
        // In a tray message, l[1] is the opcode, with 0 for a request to dock, and l[2] is the
        // icon's window. Other opcodes are ignored.
        if (asks && event.xclient.data.l[1] == 0) take_in(display, Window(event.xclient.data.l[2]), panel);
    }
}

}
