/*
 * Turns the installer's calls into work on windows, ControlStyle and OptionsPage. Each call takes
 * its arguments off the stack in a fixed order, and takes them all before it looks whether the
 * window exists. StyleOptions has to come before UpdateOptions, which does nothing for a page
 * without its handler.
 */
#include "plugin/exports.hpp"
#include <algorithm>
#include "plugin/control_style.hpp"
#include "plugin/options_page.hpp"

using tarnivel::installer::Argument;
using tarnivel::installer::Arguments;
using tarnivel::installer::ControlStyle;
using tarnivel::installer::OptionsPage;
using tarnivel::installer::Picture;
using tarnivel::installer::Rect;
using tarnivel::installer::Window;
using tarnivel::installer::WindowHandle;

// Moved in where it would stick out; what is too large begins at the left and at the top.
static Rect inside(const Rect& area, int x, int y, int width, int height) {
    // In an area from 0 to 1920, a width of 800 at 1500 moves to 1120. A width of 2000 would put
    // the upper limit at -80; max() lifts it to 0, as std::clamp() needs limits in order.
    const int left = std::clamp(x, area.left, std::max(area.left, area.right - width));
    const int top = std::clamp(y, area.top, std::max(area.top, area.bottom - height));
    return {left, top, left + width, top + height};
}

void ResizeFrame(void*, int, char16_t*, Argument** stack, void*) {
    Arguments arguments(stack);
    Window* const window = Window::find(arguments.window());
    // Declarators are initialised from left to right, which keeps the order of the stack; as
    // arguments of one call they could be taken in any order.
    const int width = arguments.number(), height = arguments.number(), corners = arguments.number();
    if (!window) return;
    const int x = window->place().left, y = window->place().top;
    const auto& area = tarnivel::installer::desktop().work_area;
    window->set_place(area ? inside(*area, x, y, width, height) : Rect{x, y, x + width, y + height});
    window->set_round_corners(corners);
    window->invalidate();
}

void StyleButton(void*, int, char16_t*, Argument** stack, void*) {
    Arguments arguments(stack);
    // Taken in a statement of its own for the same reason: the handle has to leave the stack
    // before the word.
    const WindowHandle button = arguments.window();
    ControlStyle::attach(button, tarnivel::installer::control_type(arguments.text()));
}

void StyleLogo(void*, int, char16_t*, Argument** stack, void*) {
    Arguments arguments(stack);
    const WindowHandle window = arguments.window();
    Picture image = Picture::load(arguments.text());
    // A picture that can't be read leaves the window with its own looks.
    if (image) ControlStyle::attach(window, tarnivel::installer::ControlType::logo, std::move(image));
}

void StyleOptions(void*, int, char16_t*, Argument** stack, void*) {
    Arguments arguments(stack);
    tarnivel::installer::OptionsWindows windows;
    // This order, followed by the two lists below, is the one in which the stack must hold the
    // handles.
    for (WindowHandle* const window :
         {&windows.page, &windows.toggle, &windows.panel, &windows.inner_panel, &windows.logo, &windows.title})
        *window = arguments.window();
    for (WindowHandle& window : windows.when_closed) window = arguments.window();
    for (WindowHandle& window : windows.options) window = arguments.window();
    OptionsPage::attach(windows);
}

void UpdateOptions(void*, int, char16_t*, Argument** stack, void*) {
    Arguments arguments(stack);
    const Window* const page = Window::find(arguments.window());
    const bool animated = arguments.number() != 0;
    if (OptionsPage* const options = page ? page->handler<OptionsPage>() : nullptr) options->update(animated);
}
