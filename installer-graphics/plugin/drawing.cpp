/*
 * Puts cairo, Pango and GdkPixbuf behind a few calls for boxes, texts and pictures. Measuring and
 * drawing a text share lay_out(), so that a width from text_width() fits what draw_text() shows.
 * Sizes are in pixels, and callers multiply by dpi_scale() themselves, except for the factor of
 * draw_panel(). A Picture holds a surface and the canvas that draws on it, to be filled first and
 * then put on another canvas.
 */
#include "plugin/drawing.hpp"
#include <gdk/gdk.h>
#include <pango/pangocairo.h>
#include <numbers>

namespace tarnivel::installer {

namespace {

struct Unref {
    void operator()(void* object) const { g_object_unref(object); }
    // A font description is no GObject and has its own way to be freed; its exact pointer type
    // makes this overload win over void*.
    void operator()(PangoFontDescription* font) const { pango_font_description_free(font); }
};
using Layout = std::unique_ptr<PangoLayout, Unref>;

Layout lay_out(cairo_t* canvas, const Font& font, const std::string& text) {
    Layout layout(pango_cairo_create_layout(canvas));
    const std::unique_ptr<PangoFontDescription, Unref> description(pango_font_description_new());
    pango_font_description_set_family(description.get(), font.family.c_str());
    // Pango counts in 1024ths: 16 pixels become 16384. An absolute size isn't scaled by the
    // resolution once more.
    pango_font_description_set_absolute_size(description.get(), font.pixels * PANGO_SCALE);
    if (font.is_bold) pango_font_description_set_weight(description.get(), PANGO_WEIGHT_BOLD);
    // The layout takes a copy, so the description may go at the end of this function.
    pango_layout_set_font_description(layout.get(), description.get());
    pango_layout_set_single_paragraph_mode(layout.get(), true);
    pango_layout_set_text(layout.get(), text.c_str(), -1);
    return layout;
}

void add_round_box(cairo_t* canvas, const Box& box, double diameter) {
    const double radius = diameter / 2, quarter = std::numbers::pi / 2;
    const double right = box.x + box.width - radius, bottom = box.y + box.height - radius;
    // Without a new sub-path, a line would lead here from wherever the path stood. The arcs run
    // clockwise from the left edge, and cairo joins them with the straight sides. The diameter
    // must not exceed the box's width or height, or the arcs would cross.
    cairo_new_sub_path(canvas);
    cairo_arc(canvas, box.x + radius, box.y + radius, radius, 2 * quarter, 3 * quarter);
    cairo_arc(canvas, right, box.y + radius, radius, 3 * quarter, 4 * quarter);
    cairo_arc(canvas, right, bottom, radius, 0, quarter);
    cairo_arc(canvas, box.x + radius, bottom, radius, quarter, 2 * quarter);
    cairo_close_path(canvas);
}

}

double dpi_scale() { return desktop().dpi ? desktop().dpi / 96.0 : 1; }

void set_colour(cairo_t* canvas, Colour colour) {
    // For 0xFF222222, a shift of 16 leaves 0x22, 34 of 255 or about 0.13. Alpha is the top byte
    // but comes last for cairo.
    const auto part = [&](int shift) { return (colour >> shift & 0xFF) / 255.0; };
    cairo_set_source_rgba(canvas, part(16), part(8), part(0), part(24));
}

void draw_round_box(cairo_t* canvas, const Box& box, double diameter, Colour fill, Colour outline, double pen) {
    add_round_box(canvas, box, diameter);
    if (fill) {
        set_colour(canvas, fill);
        cairo_fill_preserve(canvas);
    }
    if (outline) {
        set_colour(canvas, outline);
        cairo_set_line_width(canvas, pen);
        cairo_stroke_preserve(canvas);
    }
    // Both steps above keep the path for each other; left behind, it would become part of the next
    // shape.
    cairo_new_path(canvas);
}

void draw_panel(cairo_t* canvas, const Rect& panel, double factor, Colour fill) {
    const double pen = dpi_scale();
    // The pen is centred on the edge, so half a pen inwards keeps it within the panel: with a left
    // of 10 and a pen of 1, it covers 10 to 11. At 144 dpi a factor of 36 gives a diameter of 54
    // pixels.
    draw_round_box(canvas, {panel.left + pen / 2, panel.top + pen / 2, panel.width() - pen, panel.height() - pen},
                   factor * pen, fill, colours::outline, pen);
}

double text_width(cairo_t* canvas, const Font& font, const std::string& text) {
    int width = 0;
    pango_layout_get_pixel_size(lay_out(canvas, font, text).get(), &width, nullptr);
    return width;
}

void draw_text(cairo_t* canvas, const Font& font, const std::string& text, const Box& box, const TextLook& look) {
    // Pango takes -1 for no limit, so a box without room must not get that far.
    if (box.width <= 0) return;
    const Layout layout = lay_out(canvas, font, text);
    pango_layout_set_width(layout.get(), static_cast<int>(box.width * PANGO_SCALE));
    pango_layout_set_alignment(layout.get(), look.alignment);
    // Before the height is measured: shortening keeps the text on one line, where a width alone
    // would wrap it and make it higher.
    pango_layout_set_ellipsize(layout.get(), look.shortened);
    int height = 0;
    pango_layout_get_pixel_size(layout.get(), nullptr, &height);
    set_colour(canvas, look.colour);
    cairo_move_to(canvas, box.x, box.y + (box.height - height) / 2);
    pango_cairo_show_layout(canvas, layout.get());
}

// Cairo returns objects in an error state rather than null, so a failure shows later, in operator
// bool. The canvas needs the surface, which is declared and therefore made first.
Picture::Picture(int width, int height)
    : surface_(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height)), canvas_(cairo_create(surface_.get())) {}

Picture Picture::load(const std::string& file) {
    const std::unique_ptr<GdkPixbuf, Unref> pixels(gdk_pixbuf_new_from_file(file.c_str(), nullptr));
    if (!pixels) return {0, 0};
    Picture picture(gdk_pixbuf_get_width(pixels.get()), gdk_pixbuf_get_height(pixels.get()));
    gdk_cairo_set_source_pixbuf(picture.canvas(), pixels.get(), 0, 0);
    cairo_paint(picture.canvas());
    return picture;
}

Picture::operator bool() const {
    // A surface of 0 by 0 is no error to cairo, so the size is asked as well.
    return cairo_status(canvas()) == CAIRO_STATUS_SUCCESS && cairo_image_surface_get_width(surface_.get()) > 0 &&
           cairo_image_surface_get_height(surface_.get()) > 0;
}

void Picture::draw_on(cairo_t* canvas, double x, double y, double alpha) const {
    cairo_set_source_surface(canvas, surface_.get(), x, y);
    cairo_paint_with_alpha(canvas, alpha);
}

void Picture::draw_stretched(cairo_t* canvas, const Rect& place) const {
    cairo_save(canvas);
    // The clip is needed because the padded edge goes on without end. A picture of 100 by 50 in a
    // place of 200 by 100 is scaled by 2 both ways; an empty one must not come here, as its size
    // is the divisor.
    cairo_rectangle(canvas, place.left, place.top, place.width(), place.height());
    cairo_clip(canvas);
    cairo_translate(canvas, place.left, place.top);
    cairo_scale(canvas, double(place.width()) / cairo_image_surface_get_width(surface_.get()),
                double(place.height()) / cairo_image_surface_get_height(surface_.get()));
    cairo_set_source_surface(canvas, surface_.get(), 0, 0);
    cairo_pattern_set_filter(cairo_get_source(canvas), CAIRO_FILTER_BEST);
    cairo_pattern_set_extend(cairo_get_source(canvas), CAIRO_EXTEND_PAD);  // no dark edge from outside
    cairo_paint(canvas);
    cairo_restore(canvas);
}

}
