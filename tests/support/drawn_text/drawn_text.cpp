/*
 * Draws text with Pango and Cairo in memory, without a display, and passes it on as rows of three
 * bytes a pixel with no gaps. draw_text makes such a frame, drawn_nameplate packs one into JSON as
 * base64, and put_picture copies one row by row into a larger frame.
 */
#include "support/drawn_text/drawn_text.hpp"
#include <pango/pangocairo.h>
#include <algorithm>
#include "base/core/codecs.hpp"

namespace tarnivel::test {

namespace {
void set_colour(cairo_t* drawing, std::uint32_t colour) {
    cairo_set_source_rgb(drawing, (colour >> 16 & 255) / 255.0, (colour >> 8 & 255) / 255.0, (colour & 255) / 255.0);
}
}

BgrFrame draw_text(const DrawnText& text) {
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, text.width, text.height);
    cairo_t* drawing = cairo_create(surface);
    set_colour(drawing, text.background);
    cairo_paint(drawing);
    set_colour(drawing, text.colour);
    cairo_move_to(drawing, text.x, text.y);

    PangoLayout* layout = pango_cairo_create_layout(drawing);
    PangoFontDescription* font = pango_font_description_from_string("DejaVu Sans");
    // Pango counts in 1024ths, so 15 pixels are 15360. An absolute size doesn't depend on the
    // screen's resolution.
    pango_font_description_set_absolute_size(font, text.size * PANGO_SCALE);
    pango_layout_set_font_description(layout, font);
    pango_layout_set_text(layout, text.text.c_str(), -1);
    pango_cairo_show_layout(drawing, layout);
    pango_font_description_free(font);
    g_object_unref(layout);
    // Cairo may still hold back drawing; the pixels are read directly below, so it must be
    // finished first.
    cairo_surface_flush(surface);

    BgrFrame frame{.width = text.width, .height = text.height, .pixels = {}};
    for (int y = 0; y < text.height; ++y) {
        const unsigned char* row = cairo_image_surface_get_data(surface) + y * cairo_image_surface_get_stride(surface);
        // Cairo keeps four bytes a pixel, on a little-endian machine blue, green, red and an
        // unused one, which is left out. Its rows may be padded, hence the stride above.
        for (int x = 0; x < text.width; ++x) frame.pixels.insert(frame.pixels.end(), row + 4 * x, row + 4 * x + 3);
    }
    cairo_destroy(drawing);
    cairo_surface_destroy(surface);
    return frame;
}

Json drawn_nameplate(std::string_view hero, const std::string& name) {
    const BgrFrame picture = draw_text({.text = name, .width = 120, .height = 20, .x = 3, .y = 0});
    return Json::object({{"id", hero},
                         {"width", picture.width},
                         {"height", picture.height},
                         {"bgr", to_base64(std::string(picture.pixels.begin(), picture.pixels.end()))}});
}

void put_picture(BgrFrame& onto, const BgrFrame& picture, int x, int y) {
    for (int row = 0; row < picture.height; ++row)
        std::copy_n(picture.pixels.begin() + 3 * row * picture.width, 3 * picture.width,
                    onto.pixels.begin() + 3 * ((y + row) * onto.width + x));
}

}
