#pragma once
#include <cairo.h>
#include <pango/pango.h>
#include <cstdint>
#include <memory>
#include <string>
#include "windows/windows.hpp"

namespace tarnivel::installer {

using Colour = std::uint32_t;  // alpha, red, green and blue; 0 draws nothing
namespace colours {
inline constexpr Colour page = 0xFF111111, panel = 0xFF222222, inner_panel = 0xFF181818, outline = 0xFF3B3B3B,
                        bright = 0xFFF5F5F5, dim = 0xFFB8B8B8;
}

struct Box {
    double x = 0, y = 0, width = 0, height = 0;
};

double dpi_scale();  // 1 when the display doesn't tell

void set_colour(cairo_t* canvas, Colour colour);
// The corners' circles have this diameter.
void draw_round_box(cairo_t* canvas, const Box& box, double diameter, Colour fill, Colour outline, double pen);
// The same with the usual outline, which stays inside. The factor is the diameter in pens.
void draw_panel(cairo_t* canvas, const Rect& panel, double factor, Colour fill);

struct TextLook {
    Colour colour = colours::bright;
    PangoAlignment alignment = PANGO_ALIGN_CENTER;
    PangoEllipsizeMode shortened = PANGO_ELLIPSIZE_END;
};
double text_width(cairo_t* canvas, const Font& font, const std::string& text);
void draw_text(cairo_t* canvas, const Font& font, const std::string& text, const Box& box, const TextLook& look);

// A picture that is drawn unseen and shown at once.
class Picture {
public:
    Picture(int width, int height);
    static Picture load(const std::string& file);  // false when it can't be read
    explicit operator bool() const;

    cairo_t* canvas() const { return canvas_.get(); }
    void draw_on(cairo_t* canvas, double x, double y, double alpha = 1) const;
    void draw_stretched(cairo_t* canvas, const Rect& place) const;

private:
    struct Release {
        void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
        void operator()(cairo_t* canvas) const { cairo_destroy(canvas); }
    };
    std::unique_ptr<cairo_surface_t, Release> surface_;
    std::unique_ptr<cairo_t, Release> canvas_;
};

}
