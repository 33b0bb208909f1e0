/*
 * Reads a window's icon from the X server and returns it as a square PNG. best_icon() picks one
 * picture from the list in the property, pixels_of() copies it into a GdkPixbuf, and the result is
 * scaled and written to memory. An Icon only looks into the property's data, so the Property has
 * to live until the pixels are copied.
 */
#include "platform/system/window_icon.hpp"
#include <gdk-pixbuf/gdk-pixbuf.h>
#include <memory>
#include "platform/system/linux/x_connection.hpp"

namespace tarnivel {

namespace {

// Also the length asked of the server, in 32-bit units. If that cuts the list short, best_icon()
// stops at the incomplete picture.
constexpr std::uint32_t longest_list = 4u << 20;  // of all sizes together, in points
constexpr std::uint32_t longest_side = 1024;

struct FreeObject {
    void operator()(GdkPixbuf* pixels) const { ::g_object_unref(pixels); }
};
using Pixels = std::unique_ptr<GdkPixbuf, FreeObject>;

struct Icon {
    std::uint32_t width = 0, height = 0;
    std::span<const std::uint32_t> points;  // each 0xAARRGGBB
};

// A program offers several sizes in one list: the smallest that needn't be enlarged, else the largest.
Icon best_icon(std::span<const std::uint32_t> list, std::uint32_t size) {
    Icon best;
    // Each picture is its width, its height, then width times height points.
    while (list.size() > 2) {
        const std::uint32_t width = list[0], height = list[1];
        // A bad size ends the walk, as nobody can tell where the next picture would begin. Those
        // found before still count.
        if (width == 0 || height == 0 || width > longest_side || height > longest_side) break;
        const std::size_t count = std::size_t{width} * height;
        if (list.size() - 2 < count) break;
        const bool fits = width >= size, best_fits = best.width >= size;
        // For size 32 and widths 16, 48 and 128: 16 beats the empty start, 48 beats it because it
        // fits, and 128 loses as the larger of two that fit. For size 256 the 128 would win.
        if (fits != best_fits ? fits : fits ? width < best.width : width > best.width)
            best = {width, height, list.subspan(2, count)};
        list = list.subspan(2 + count);
    }
    return best;
}

Pixels pixels_of(const Icon& icon) {
    Pixels pixels(
        ::gdk_pixbuf_new(GDK_COLORSPACE_RGB, true, 8, static_cast<int>(icon.width), static_cast<int>(icon.height)));
    if (!pixels) return pixels;
    guchar* const rows = ::gdk_pixbuf_get_pixels(pixels.get());
    const auto stride = static_cast<std::size_t>(::gdk_pixbuf_get_rowstride(pixels.get()));
    for (std::size_t i = 0; i < icon.points.size(); ++i) {
        // Rows may be padded, hence the stride. With a width of 48, point 50 lies in row 1, column
        // 2: 8 bytes after the row's start.
        guchar* const point = rows + i / icon.width * stride + i % icon.width * 4;
        const std::uint32_t colour = icon.points[i];
        // From ARGB in one number to the bytes R, G, B, A: 0x80FF0000 becomes FF 00 00 80.
        point[0] = static_cast<guchar>(colour >> 16);
        point[1] = static_cast<guchar>(colour >> 8);
        point[2] = static_cast<guchar>(colour);
        point[3] = static_cast<guchar>(colour >> 24);
    }
    return pixels;
}

}

Result<std::string> window_icon(WindowId id, int size) {
    const auto display = XConnection::open();
    // X window ids have 32 bits; a larger one would be cut down to some other window's.
    if (!display || id > std::numeric_limits<xcb_window_t>::max()) return fail("application_icon_source_unavailable");
    const xcb_atom_t name = display->atoms(std::array{"_NET_WM_ICON"}).front();
    const Property list(*display, ::xcb_get_property(display->get(), false, static_cast<xcb_window_t>(id), name,
                                                     XCB_ATOM_CARDINAL, 0, longest_list));
    const Icon icon = best_icon(list.numbers(), static_cast<std::uint32_t>(size));
    if (icon.points.empty()) return fail("application_icon_source_unavailable");

    const Pixels whole = pixels_of(icon);
    const Pixels scaled(whole ? ::gdk_pixbuf_scale_simple(whole.get(), size, size, GDK_INTERP_BILINEAR) : nullptr);
    if (!scaled) return fail("draw application icon");
    gchar* data = nullptr;
    gsize length = 0;
    if (!::gdk_pixbuf_save_to_buffer(scaled.get(), &data, &length, "png", nullptr, nullptr))
        return fail("write application icon png pixels");
    // GLib allocated the buffer, so g_free has to release it, after the string has copied it.
    const std::unique_ptr<gchar, decltype(&::g_free)> owned(data, ::g_free);
    return std::string(data, length);
}

}
