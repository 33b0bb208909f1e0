/*
 * Keeps windows in one map by handle and carries messages to them. send() asks the handler added
 * last, which may pass the event down until answer() gives the window's own reply; that reply may
 * change focus or state and so send further messages. A destroyed window leaves the map at once,
 * but its object waits in gone until the outermost send() returns. Timers fire only as
 * let_time_pass() moves the clock.
 */
#include "windows/windows.hpp"
#include <algorithm>
#include <numbers>
#include <utility>

namespace tarnivel::installer {

namespace {

// By their handles, which are never used again.
std::map<WindowHandle, std::unique_ptr<Window>>& windows() {
    static std::map<WindowHandle, std::unique_ptr<Window>> all;
    return all;
}

// Windows that went while one of them answered a message, until all have answered.
std::vector<std::unique_ptr<Window>> gone;
// Depth of nested send() calls; gone may be emptied only at 0.
int answering = 0;

// size is a corner's diameter: 20 gives a radius of 10. Angles grow clockwise, as y points down,
// and cairo joins the arcs with straight edges.
void clip_to_corners(cairo_t* canvas, int width, int height, int size) {
    const double radius = size / 2.0, quarter = std::numbers::pi / 2;
    cairo_new_sub_path(canvas);
    cairo_arc(canvas, radius, radius, radius, 2 * quarter, 3 * quarter);
    cairo_arc(canvas, width - radius, radius, radius, 3 * quarter, 4 * quarter);
    cairo_arc(canvas, width - radius, height - radius, radius, 0, quarter);
    cairo_arc(canvas, radius, height - radius, radius, quarter, 2 * quarter);
    cairo_close_path(canvas);
    cairo_clip(canvas);
}

}

Desktop& desktop() {
    static Desktop desktop;
    return desktop;
}

Window& Window::create(Options options) {
    static WindowHandle last = 0x10000;
    // The first handle is 0x10001, so 0 stays free, and an old handle finds nothing rather than a
    // newer window.
    ++last;
    return *windows().emplace(last, std::unique_ptr<Window>(new Window(last, std::move(options)))).first->second;
}

Window* Window::find(WindowHandle handle) {
    const auto found = windows().find(handle);
    return found == windows().end() ? nullptr : found->second.get();
}

void Window::destroy() {
    for (Window* child : children()) child->destroy();
    if (has_focus()) desktop().focused = 0;
    const auto own = windows().find(handle_);
    if (own == windows().end()) return;
    // Ownership moves out before the entry is erased, as a handler of this window may still be
    // running. Outside any message the object is deleted below, so nothing may use it after that.
    gone.push_back(std::move(own->second));
    windows().erase(own);
    if (answering == 0) gone.clear();
}

// Ordered by handle, thus oldest first, so print() draws newer siblings over older ones.
std::vector<Window*> Window::children() const {
    std::vector<Window*> found;
    for (const auto& [handle, window] : windows())
        if (window->options_.parent == handle_) found.push_back(window.get());
    return found;
}

Rect Window::place_in(const Window& other) const {
    const auto on_desktop = [](const Window& window) {
        Rect place = window.place();
        for (const Window* above = find(window.options_.parent); above; above = find(above->options_.parent))
            place = place.moved(above->place().left, above->place().top);
        return place;
    };
    const Rect origin = on_desktop(other);
    return on_desktop(*this).moved(-origin.left, -origin.top);
}

bool Window::has_focus() const { return desktop().focused == handle_; }

void Window::take_focus() {
    if (has_focus()) return;
    Window* const before = find(desktop().focused);
    // Set before either message goes out, so that handlers of both already see the new owner.
    desktop().focused = handle_;
    if (before) before->send({.message = Message::lost_focus});
    send({.message = Message::got_focus});
}

void Window::change(bool& state, bool on) {
    if (std::exchange(state, on) != on) send({.message = Message::state_changed});
}

void Window::set_text(std::string text) {
    options_.text = std::move(text);
    send({.message = Message::state_changed});
}

void Window::send(const Event& event) {
    ++answering;
    send_below(handlers_.size(), event);
    if (--answering == 0) gone.clear();
}

// handlers counts those still to be asked. With two, send() starts at 2 and asks index 1; its
// pass_on() comes with 1 and asks index 0, whose pass_on() comes with 0 and reaches answer().
void Window::send_below(std::size_t handlers, const Event& event) {
    if (handlers == 0) return answer(event);
    handlers_[handlers - 1]->handle(event);
}

void MessageHandler::pass_on(const Event& event) {
    const auto own = std::ranges::find(window_.handlers_, this, [](const auto& handler) { return handler.get(); });
    window_.send_below(static_cast<std::size_t>(own - window_.handlers_.begin()), event);
}

void Window::answer(const Event& event) {
    switch (event.message) {
        case Message::erase_background:
            cairo_set_source_rgb(event.canvas, 0.94, 0.94, 0.94);
            return cairo_paint(event.canvas);
        case Message::button_down:
            take_focus();
            return change(pushed_, true);
        case Message::button_up:
            return click();
        case Message::key_down:
            if (event.value == space_key) change(pushed_, true);
            return;
        case Message::key_up:
            if (event.value == space_key) click();
            return;
        default:
            return;
    }
}

void Window::click() {
    if (!pushed_ || !enabled_) return;
    change(pushed_, false);
    if (options_.kind == Kind::check_box) change(checked_, !checked_);
    // Comes last, so that it sees the box's new state.
    if (options_.clicked) options_.clicked();
}

void Window::invalidate(const Rect& part) {
    // Grows to one rectangle around both: 0, 0, 10, 10 and 50, 50, 60, 60 become 0, 0, 60, 60.
    const Rect before = invalid_.value_or(part);
    invalid_ = Rect{std::min(before.left, part.left), std::min(before.top, part.top),
                    std::max(before.right, part.right), std::max(before.bottom, part.bottom)};
}

void Window::print(cairo_t* canvas) {
    const Rect area = client();
    cairo_save(canvas);
    cairo_rectangle(canvas, 0, 0, area.width(), area.height());
    cairo_clip(canvas);
    if (corner_size_ > 0) clip_to_corners(canvas, area.width(), area.height(), corner_size_);
    for (const Message message : {Message::erase_background, Message::paint}) {
        cairo_save(canvas);
        send({.message = message, .canvas = canvas});
        cairo_restore(canvas);
    }
    for (Window* child : children()) {
        if (!child->is_visible()) continue;
        cairo_save(canvas);
        cairo_translate(canvas, child->place().left, child->place().top);
        child->print(canvas);
        cairo_restore(canvas);
    }
    cairo_restore(canvas);
    invalid_.reset();
}

void Window::set_timer(unsigned id, unsigned period_ms) {
    timers_[id] = {.period_ms = period_ms, .due_ms = desktop().now_ms + period_ms};
}

void let_time_pass(unsigned ms) {
    const std::uint64_t end = desktop().now_ms + ms;
    while (true) {
        Window* next = nullptr;
        unsigned id = 0;
        // One past the end, so that a timer due exactly at the end still fires. Of timers due
        // together, the lowest handle goes first, then the lowest id. A period of 10 set at 1 is
        // due at 11 and 21 when 25 ms pass, then waits for 31.
        std::uint64_t due = end + 1;
        for (const auto& [handle, window] : windows())
            for (const auto& [number, timer] : window->timers_)
                if (timer.due_ms < due) next = window.get(), id = number, due = timer.due_ms;
        if (!next) break;
        desktop().now_ms = due;
        Window::Timer& timer = next->timers_.at(id);
        // Moved on before the message, since its handler may stop the timer and leave this
        // reference dangling.
        timer.due_ms += timer.period_ms;
        next->send({.message = Message::timer, .value = id});
    }
    desktop().now_ms = end;
}

}
