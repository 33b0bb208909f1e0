#pragma once
#include <string_view>
#include "plugin/drawing.hpp"

namespace tarnivel::installer {

enum class ControlType { primary, plain, disclosure, checkbox, close, reset, link, path, logo };
ControlType control_type(std::string_view word);  // plain for any other word

// Draws a control in place of its own looks.
class ControlStyle : public MessageHandler {
public:
    // Once for each control: the first look stays.
    static void attach(WindowHandle control, ControlType type, Picture image = Picture(0, 0));

    // For who moves with a disclosure: how far its sign has turned, of half a turn, and whether it is being switched by
    // the space key.
    void turn(double rotation) { rotation_ = rotation; }
    bool is_switched_by_key() const { return space_up_; }
    const Picture& image() const { return image_; }

private:
    ControlStyle(Window& control, ControlType type, Picture image)
        : MessageHandler(control), type_(type), image_(std::move(image)) {}
    void handle(const Event& event) override;
    void follow_mouse(const Event& event);
    void paint(cairo_t* canvas) const;
    void paint_face(cairo_t* canvas) const;
    void paint_cross(cairo_t* canvas, Colour colour) const;
    void paint_check_box(cairo_t* canvas) const;
    void paint_text(cairo_t* canvas, Colour colour) const;
    void paint_disclosure(cairo_t* canvas, Colour colour) const;

    struct Face {
        Colour fill = 0, outline = 0, text = colours::bright;
    };
    Face face() const;
    bool shows_focus() const;

    const ControlType type_;
    const Picture image_;
    bool hovered_ = false;
    bool by_mouse_ = false;  // a disclosure has the focus from a click
    bool space_up_ = false;
    double rotation_ = 0;
};

}
