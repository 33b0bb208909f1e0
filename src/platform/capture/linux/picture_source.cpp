/*
 * Takes pictures of the screen or of single windows from an X display. Visible pictures read a
 * window as the screen has it; own pictures read the content that the Composite extension keeps
 * apart, even where other windows cover it. Each source owns its connection and reads through
 * SharedPixels on it. The functions at the end check the extensions before they build a source, so
 * the classes rely on them being there.
 */
#include "platform/capture/picture_source.hpp"
#include <xcb/composite.h>
#include "platform/capture/linux/shared_pixels.hpp"

namespace tarnivel {

namespace {

bool has_extension(const XConnection& display, xcb_extension_t& extension) {
    // The result is null when the connection has failed. It belongs to the connection's cache and
    // is not freed here.
    const auto* found = ::xcb_get_extension_data(display.get(), &extension);
    return found && found->present;
}

// Of the screen, or of a window as the screen has it
class VisiblePictures : public PictureSource {
public:
    VisiblePictures(XConnection display, xcb_window_t window) : display_(std::move(display)), window_(window) {}

    Result<DisplayPicture> take(const std::optional<Bounds>& part) override {
        if (part) return pixels_.take(window_, *part);
        const Reply<xcb_get_geometry_reply_t> whole(
            ::xcb_get_geometry_reply(display_.get(), ::xcb_get_geometry(display_.get(), window_), nullptr));
        // The end of the window is noticed only here, when the whole is asked for; a given part
        // leaves ended_ as it was.
        ended_ = !whole;
        if (ended_) return fail(std::string(nothing_shown));
        return pixels_.take(window_, {0, 0, whole->width, whole->height});
    }
    bool has_ended() const override { return ended_; }

private:
    const XConnection display_;
    const xcb_window_t window_;
    // Must be declared after display_: it holds a reference to it and detaches its memory through
    // it when destroyed.
    SharedPixels pixels_{display_};
    bool ended_ = false;
};

// Reads a window's content through a pixmap name that can go stale. take() gets a name, reads the
// pixels and then looks at the window's events; if these have cleared content_, the picture may be
// of old content and another round begins.
class OwnPictures : public PictureSource {
public:
    OwnPictures(XConnection display, xcb_window_t window) : display_(std::move(display)), window_(window) {
        // These events tell of resizing, showing, hiding and destruction, and are asked for before
        // the first name so that no later change is missed. Automatic redirection keeps the
        // content apart while the display still draws the window on the screen.
        const std::uint32_t changes = XCB_EVENT_MASK_STRUCTURE_NOTIFY;
        ::xcb_change_window_attributes(display_.get(), window_, XCB_CW_EVENT_MASK, &changes);
        ::xcb_composite_redirect_window(display_.get(), window_, XCB_COMPOSITE_REDIRECT_AUTOMATIC);
    }

    Result<DisplayPicture> take(const std::optional<Bounds>& part) override {
        constexpr int most_tries = 3;  // while somebody drags the window's edge
        for (int tries = 0; tries < most_tries; ++tries) {
            TRY(name_content());
            const Bounds wanted = part.value_or(Bounds{0, 0, width_, height_});
            // The pixmap includes the window's border, while the part counts from inside it: with
            // a border of 2, x 10 is read at 12.
            auto taken = pixels_.take(content_, {border_ + wanted.x, border_ + wanted.y, wanted.width, wanted.height});
            // The display tells of a change before it answers, so the picture is the window's latest or is taken again.
            note_changes();
            // The name still holds, or there is no window to try again with. taken may be a
            // failure, which is passed on as it is.
            if (content_ || gone_) return taken;
        }
        return fail("the window keeps changing its size");
    }
    bool has_ended() const override { return gone_; }

private:
    // The content keeps its name until the window gets a new one, by a change of its size or by being shown again.
    Result<> name_content() {
        // Events since the last picture may have made the name stale or ended the window, so they
        // are read before content_ is trusted.
        note_changes();
        if (gone_) return fail(std::string(nothing_shown));
        if (content_) return {};
        // Both requests go out before either answer is awaited, which saves a round trip. A resize
        // between them arrives as a configure event with another size, and take() then starts
        // over.
        const auto asked = ::xcb_get_geometry(display_.get(), window_);
        const xcb_pixmap_t content = ::xcb_generate_id(display_.get());
        const auto named = ::xcb_composite_name_window_pixmap_checked(display_.get(), window_, content);
        const Reply<xcb_get_geometry_reply_t> place(::xcb_get_geometry_reply(display_.get(), asked, nullptr));
        const Reply<xcb_generic_error_t> refused(::xcb_request_check(display_.get(), named));
        // Without geometry the window no longer exists. If only the name is refused, as for a
        // window that is not shown, gone_ stays false and a later take() may succeed.
        gone_ = !place;
        if (gone_ || refused) return fail(std::string(nothing_shown));
        width_ = place->width;
        height_ = place->height;
        border_ = place->border_width;
        // Set last: while content_ is not zero, the name, size and border belong together.
        content_ = content;
        return {};
    }

    void note_changes() {
        while (const Reply<xcb_generic_event_t> event{::xcb_poll_for_event(display_.get())}) {
            // The top bit only marks events that another client sent.
            const int kind = event->response_type & 0x7F;
            // The fields mean something only for a configure event, so kind is tested before they
            // are read.
            const auto& place = reinterpret_cast<const xcb_configure_notify_event_t&>(*event);
            // A window that keeps its size keeps its pixmap: 800x600 dragged elsewhere stays
            // valid, 801x600 does not.
            const bool moved = kind == XCB_CONFIGURE_NOTIFY && place.width == width_ && place.height == height_;
            if (kind == XCB_DESTROY_NOTIFY) gone_ = true;
            if (kind == XCB_MAP_NOTIFY || kind == XCB_UNMAP_NOTIFY || (kind == XCB_CONFIGURE_NOTIFY && !moved))
                forget_content();
        }
        // A broken connection brings no events, so it has to be asked about separately.
        if (::xcb_connection_has_error(display_.get())) gone_ = true;
    }

    void forget_content() {
        // Zeroes the name as it frees it, so a second event in the same batch frees nothing twice.
        if (content_) ::xcb_free_pixmap(display_.get(), std::exchange(content_, 0));
    }

    const XConnection display_;
    const xcb_window_t window_;
    SharedPixels pixels_{display_};
    xcb_pixmap_t content_ = 0;
    int width_ = 0, height_ = 0, border_ = 0;
    bool gone_ = false;
};

Result<std::unique_ptr<PictureSource>> visible_pictures(XConnection display, xcb_window_t window) {
    if (!has_extension(display, xcb_shm_id)) return fail("the display shares no memory");
    return std::make_unique<VisiblePictures>(std::move(display), window);
}

}

Result<std::unique_ptr<PictureSource>> own_pictures_of(WindowId window) {
    XConnection display = TRY(XConnection::open());
    if (!has_extension(display, xcb_shm_id)) return fail("the display shares no memory");
    if (!has_extension(display, xcb_composite_id)) return fail("the display has no pictures of single windows");
    return std::make_unique<OwnPictures>(std::move(display), static_cast<xcb_window_t>(window));
}

bool has_own_pictures() {
    const auto display = XConnection::open();
    // Asks for the same two extensions without which own_pictures_of() refuses.
    return display && has_extension(*display, xcb_composite_id) && has_extension(*display, xcb_shm_id);
}

Result<std::unique_ptr<PictureSource>> visible_pictures_of(WindowId window) {
    return visible_pictures(TRY(XConnection::open()), static_cast<xcb_window_t>(window));
}

Result<std::unique_ptr<PictureSource>> pictures_of_screen() {
    XConnection display = TRY(XConnection::open());
    // Read before the connection is moved away in the next line.
    const xcb_window_t screen = display.root();
    return visible_pictures(std::move(display), screen);
}

bool is_composited() {
    const auto display = XConnection::open();
    if (!display) return false;
    // A compositing manager shows its presence by owning this selection; the number at the end is
    // the screen's, so only screen 0 is asked about.
    const auto compositor = display->atoms(std::array{"_NET_WM_CM_S0"});
    const Reply<xcb_get_selection_owner_reply_t> owner(::xcb_get_selection_owner_reply(
        display->get(), ::xcb_get_selection_owner(display->get(), compositor.front()), nullptr));
    return owner && owner->owner != XCB_WINDOW_NONE;
}

}
