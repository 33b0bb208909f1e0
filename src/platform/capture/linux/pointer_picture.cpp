/*
 * Fetches the mouse pointer's present image and place through the XFixes extension, over a
 * connection opened for this one call.
 */
#include "platform/capture/pointer_picture.hpp"
#include <xcb/xfixes.h>
#include "platform/system/linux/x_connection.hpp"

namespace tarnivel {

std::optional<PointerPicture> pointer_picture() {
    const auto display = XConnection::open();
    if (!display) return {};
    // The display answers only who has named the version that he knows.
    const auto version = ::xcb_xfixes_query_version(display->get(), XCB_XFIXES_MAJOR_VERSION, XCB_XFIXES_MINOR_VERSION);
    // Sent before the version's answer is awaited, which saves a round trip; the display still
    // handles the two in order.
    const auto asked = ::xcb_xfixes_get_cursor_image(display->get());
    const Reply<xcb_xfixes_query_version_reply_t> known(
        ::xcb_xfixes_query_version_reply(display->get(), version, nullptr));
    const Reply<xcb_xfixes_get_cursor_image_reply_t> image(
        ::xcb_xfixes_get_cursor_image_reply(display->get(), asked, nullptr));
    if (!known || !image) return {};
    const std::uint32_t* const pixels = ::xcb_xfixes_get_cursor_image_cursor_image(image.get());
    // The display gives the place of the hot spot, so its offset is taken off to get the image's
    // corner: 500 with a hot spot at 4 starts at 496.
    return PointerPicture{{image->x - image->xhot, image->y - image->yhot, image->width, image->height},
                          {pixels, pixels + ::xcb_xfixes_get_cursor_image_cursor_image_length(image.get())}};
}

}
