/*
 * Draws controls in a look of their own and leaves their behaviour to whatever pass_on() reaches.
 * attach() adds the style to a window; handle() then keeps erasing and painting to itself and
 * passes the other messages on, noting on the way where the mouse is and how the focus came. A
 * paint asks face() for the colours that fit the type and the state, and paint_face() lays the
 * box, the sign and the text over each other. Pushed, checked and enabled are asked of the window
 * at each paint, not kept here.
 */
#include "plugin/control_style.hpp"
#include <numbers>
#include <utility>

namespace tarnivel::installer {

namespace {
constexpr Colour black = 0xFF171717, white = 0xFFF2F2F2, disabled_text = 0xFF969696;
}

ControlType control_type(std::string_view word) {
    using enum ControlType;
    // A logo has no word here, so "logo" gives plain: it needs a picture and is attached with its
    // type directly.
    constexpr std::pair<std::string_view, ControlType> words[] = {{"primary", primary},   {"disclosure", disclosure},
                                                                  {"checkbox", checkbox}, {"close", close},
                                                                  {"reset", reset},       {"link", link},
                                                                  {"path", path}};
    for (const auto& [name, type] : words)
        if (name == word) return type;
    return plain;
}

void ControlStyle::attach(WindowHandle control, ControlType type, Picture image) {
    Window* const window = Window::find(control);
    if (!window || window->handler<ControlStyle>()) return;
    window->add_handler(std::unique_ptr<MessageHandler>(new ControlStyle(*window, type, std::move(image))));
    window->invalidate();
}

void ControlStyle::handle(const Event& event) {
    switch (event.message) {
        // Nothing to erase: paint() covers the whole client area at once, and a background put
        // there first would flicker.
        case Message::erase_background:
            return;
        case Message::paint:
            return paint(event.canvas);
        // Changes nothing that is drawn here, so unlike the messages below it causes no repaint.
        case Message::timer:
            return pass_on(event);
        case Message::mouse_move:
        case Message::mouse_leave:
            return follow_mouse(event);
        default:
            break;
    }
    const bool is_disclosure = type_ == ControlType::disclosure;
    // Noted before the message goes on, so that a paint on the way already knows. After a click on
    // a disclosure, face() leaves out the keyboard's highlight although the control has the focus;
    // the next key brings it back.
    if (event.message == Message::button_down) by_mouse_ = is_disclosure;
    if (event.message == Message::key_down || event.message == Message::lost_focus) by_mouse_ = false;
    // True just while the release of the space key is passed on. Whoever is told of the switch
    // within that call can ask is_switched_by_key(), as OptionsPage does to leave out the
    // movement; afterwards it would be too late.
    const bool switches = is_disclosure && event.message == Message::key_up && event.value == space_key;
    if (switches) space_up_ = true;
    pass_on(event);
    if (switches) space_up_ = false;
    window_.invalidate();
}

void ControlStyle::follow_mouse(const Event& event) {
    if (type_ != ControlType::logo) {
        hovered_ = event.message == Message::mouse_move;
        window_.invalidate();
    }
    pass_on(event);
}

bool ControlStyle::shows_focus() const { return window_.is_enabled() && window_.has_focus() && desktop().shows_focus; }

void ControlStyle::paint(cairo_t* canvas) const {
    using enum ControlType;
    const int width = window_.client().width(), height = window_.client().height();
    // The frame keeps a unit free on each side: at 96 dpi, 3 pixels would leave it 1.
    if (width <= 3 || height <= 3) return;
    // The picture is opaque and covers the corners outside the round box too, so its ground has to
    // match what the control lies on.
    const bool lies_on_panel = type_ == plain || type_ == checkbox || type_ == reset;
    const Picture picture(width, height);
    set_colour(picture.canvas(), lies_on_panel ? colours::panel : colours::page);
    cairo_paint(picture.canvas());
    if (type_ == logo)
        image_.draw_stretched(picture.canvas(), window_.client());
    else
        paint_face(picture.canvas());
    picture.draw_on(canvas, 0, 0);
}

ControlStyle::Face ControlStyle::face() const {
    using enum ControlType;
    const bool pressed = window_.is_pushed(), enabled = window_.is_enabled();
    // Pressed goes before hovered. A result of 0 means no fill, which leaves the ground from
    // paint() to be seen.
    const auto by_state = [&](Colour when_pressed, Colour when_hovered, Colour otherwise) {
        if (pressed) return when_pressed;
        return hovered_ ? when_hovered : otherwise;
    };
    const Colour text = enabled ? colours::bright : disabled_text;
    switch (type_) {
        case primary:
            if (!enabled) return {.fill = 0xFF333333, .text = text};
            return {.fill = by_state(0xFFD5D5D5, 0xFFFFFFFF, white), .text = black};
        case plain:
            return {.fill = by_state(0xFF292929, 0xFF3C3C3C, 0xFF303030), .outline = 0xFF484848, .text = text};
        case disclosure: {
            // A disclosure shows the keyboard's focus by a lighter fill instead of an outline.
            // While it is pressed that fill gives way to the one for pressed, or the press
            // couldn't be seen.
            const bool by_key = shows_focus() && !by_mouse_;
            const bool is_bright = window_.is_checked() || by_key || hovered_;
            return {.fill = by_key && !pressed ? 0xFF606060 : by_state(0xFF303030, colours::panel, 0),
                    .text = is_bright ? colours::bright : colours::dim};
        }
        case checkbox:
            return {.fill = enabled ? by_state(0xFF2D2D2D, 0xFF2D2D2D, 0) : 0, .text = text};
        case close:
            return {.fill = by_state(0xFF303030, colours::panel, 0),
                    .text = window_.is_checked() || hovered_ ? colours::bright : colours::dim};
        case reset:
        case link:
            return {.fill = by_state(0xFF343434, 0xFF2D2D2D, 0), .text = 0xFFDEDEDE};
        default:
            return {.text = text};
    }
}

void ControlStyle::paint_face(cairo_t* canvas) const {
    const double unit = dpi_scale();
    // Room for the outline, which lies half outside the frame: at 96 dpi the focus pen of 1.5
    // around the edge at 1 reaches from 0.25 to 1.75, still within the window.
    const Box frame{unit, unit, window_.client().width() - 2 * unit, window_.client().height() - 2 * unit};
    // With the frame's height as diameter the ends become half circles: a height of 34 gives a
    // radius of 17.
    const double diameter = type_ == ControlType::primary ? frame.height : 20 * unit;
    const Face look = face();
    if (type_ != ControlType::disclosure && shows_focus())
        draw_round_box(canvas, frame, diameter, look.fill, 0xFFAAAAAA, 1.5 * unit);
    else
        draw_round_box(canvas, frame, diameter, look.fill, look.outline, unit);

    // The cross and the check box need no font, so they are drawn before a window without one ends
    // the work.
    if (type_ == ControlType::close) return paint_cross(canvas, look.text);
    if (type_ == ControlType::checkbox) paint_check_box(canvas);
    if (!window_.font()) return;
    if (type_ == ControlType::disclosure) return paint_disclosure(canvas, look.text);
    paint_text(canvas, look.text);
}

void ControlStyle::paint_cross(cairo_t* canvas, Colour colour) const {
    const double unit = dpi_scale(), arm = 4.5 * unit;
    const double x = window_.client().width() / 2.0, y = window_.client().height() / 2.0;
    cairo_move_to(canvas, x - arm, y - arm);
    cairo_line_to(canvas, x + arm, y + arm);
    cairo_move_to(canvas, x + arm, y - arm);
    cairo_line_to(canvas, x - arm, y + arm);
    set_colour(canvas, colour);
    cairo_set_line_width(canvas, 1.4 * unit);
    cairo_stroke(canvas);
}

void ControlStyle::paint_check_box(cairo_t* canvas) const {
    const double unit = dpi_scale(), middle = window_.client().height() / 2.0;
    const bool enabled = window_.is_enabled(), checked = window_.is_checked();
    const Colour on = enabled ? white : 0xFF888888;
    const Colour edge = !enabled ? 0xFF595959 : checked ? white : 0xFF828282;
    // In units, the box reaches from 6 to 22 and the tick below from 10 to 18, both around 14. The
    // text of paint_text() begins at 30, so a change here has to keep these in step.
    draw_round_box(canvas, {6 * unit, middle - 8 * unit, 16 * unit, 16 * unit}, 8 * unit, checked ? on : 0xFF181818,
                   edge, unit);
    if (!checked) return;
    cairo_move_to(canvas, 10 * unit, middle);
    cairo_line_to(canvas, 13 * unit, middle + 3 * unit);
    cairo_line_to(canvas, 18 * unit, middle - 3 * unit);
    set_colour(canvas, black);
    cairo_set_line_width(canvas, 1.6 * unit);
    cairo_set_line_join(canvas, CAIRO_LINE_JOIN_ROUND);
    cairo_stroke(canvas);
}

void ControlStyle::paint_text(cairo_t* canvas, Colour colour) const {
    const double unit = dpi_scale();
    double left = 6 * unit;
    TextLook look{.colour = colour};
    if (type_ == ControlType::checkbox || type_ == ControlType::path) {
        left = type_ == ControlType::checkbox ? 30 * unit : 0;
        look.alignment = PANGO_ALIGN_LEFT;
    }
    // The end of a path tells more than its middle.
    if (type_ == ControlType::path) look.shortened = PANGO_ELLIPSIZE_MIDDLE;
    // The 6 units at the right stay free for each type. A check box 200 units wide leaves its text
    // 200 - 30 - 6 = 164.
    const double width = window_.client().width(), height = window_.client().height();
    draw_text(canvas, *window_.font(), window_.text(), {left, 0, width - left - 6 * unit, height}, look);
}

// The text and a chevron behind it, together in the middle.
void ControlStyle::paint_disclosure(cairo_t* canvas, Colour colour) const {
    const double unit = dpi_scale(), width = window_.client().width(), height = window_.client().height();
    const double text = text_width(canvas, *window_.font(), window_.text());
    // The 18 units are the chevron's share: its middle is 11 behind the text and its arms reach 4
    // to each side, from 7 to 15. With a width of 200 and a text of 100, the text begins at 41 and
    // the chevron's middle is at 152.
    const double left = (width - text - 18 * unit) / 2;
    draw_text(canvas, *window_.font(), window_.text(), {left, 0, text, height}, {.colour = colour});

    // Moves and turns the canvas for good, so the chevron has to come last. It points up at
    // rotation 0, to the right at a half and down at 1.
    cairo_translate(canvas, left + text + 11 * unit, height / 2);
    cairo_rotate(canvas, rotation_ * std::numbers::pi);
    cairo_move_to(canvas, -4 * unit, 2 * unit);
    cairo_line_to(canvas, 0, -2 * unit);
    cairo_line_to(canvas, 4 * unit, 2 * unit);
    set_colour(canvas, colour);
    cairo_set_line_width(canvas, 1.5 * unit);
    cairo_set_line_join(canvas, CAIRO_LINE_JOIN_ROUND);
    cairo_stroke(canvas);
}

}
