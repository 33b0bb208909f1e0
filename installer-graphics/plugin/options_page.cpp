/*
 * Opens and closes a page's panel of options as its toggle says, with a spring for the movement.
 * attach() notes where the panels, the logo and the title lie; from then on the page draws these
 * itself. update() sets the direction and either starts a timer or goes straight to the end; each
 * tick moves the spring and repaints until stop(). In between, a picture stands in for the panel
 * and its options, whose windows stay hidden until it is fully open.
 */
#include "plugin/options_page.hpp"
#include <algorithm>
#include <span>
#include <utility>
#include "plugin/control_style.hpp"

namespace tarnivel::installer {

namespace {

constexpr unsigned timer = 0x7A31, frame_ms = 15;

Rect place_of(WindowHandle handle, const Window& page) {
    const Window* const window = Window::find(handle);
    return window ? window->place_in(page) : Rect();
}

ControlStyle* style_of(WindowHandle handle) {
    const Window* const window = Window::find(handle);
    return window ? window->handler<ControlStyle>() : nullptr;
}

void show_all(std::span<const WindowHandle> handles, bool on) {
    for (const WindowHandle handle : handles)
        if (Window* const window = Window::find(handle)) window->show(on);
}

}

void OptionsPage::attach(const OptionsWindows& windows) {
    Window* const page = Window::find(windows.page);
    if (!page || page->handler<OptionsPage>()) return;
    auto handler = std::unique_ptr<OptionsPage>(new OptionsPage(*page, windows));
    // Taken before the handler is moved away; the object itself stays where it is.
    OptionsPage& attached = *handler;
    page->add_handler(std::move(handler));
    // Hidden because paint_header() draws them, which lets them move with the panel. Their windows
    // remain the source of the image, the text and the font.
    show_all(std::array{windows.logo, windows.title}, false);
    attached.show_state();
}

// The places are read once, so the windows must already lie where they belong; later moves of them
// aren't noticed.
OptionsPage::OptionsPage(Window& page, const OptionsWindows& windows)
    : MessageHandler(page),
      windows_(windows),
      panel_(place_of(windows.panel, page)),
      inner_panel_(place_of(windows.inner_panel, page)),
      logo_(place_of(windows.logo, page)),
      title_(place_of(windows.title, page)) {}

void OptionsPage::handle(const Event& event) {
    if (event.message == Message::erase_background) return paint(event.canvas);
    // The page may have other timers, and their ticks go on to whom they belong.
    if (event.message != Message::timer || event.value != timer) return pass_on(event);
    move();
    spring_.is_settled() ? stop() : show_state();
}

void OptionsPage::move() {
    // 0 stands for no movement under way.
    if (moved_at_ms_ == 0) return;
    const std::uint64_t now = desktop().now_ms;
    // Leaves the present time for the next step and takes the last one: from 1000 to 1016 ms the
    // spring steps by 0.016 s. Steps follow the clock, so a late tick makes a longer one.
    spring_.step(static_cast<double>(now - std::exchange(moved_at_ms_, now)) / 1000);
}

void OptionsPage::update(bool animated) {
    move();  // as far as it came towards where it went before
    Window* const toggle = Window::find(windows_.toggle);
    // The toggle alone decides; a missing one counts as closed.
    spring_.opens = toggle && toggle->is_checked();
    // The options are about to be hidden, and the focus must not stay in a window that can't be
    // seen.
    if (!spring_.opens && toggle && std::ranges::find(windows_.options, desktop().focused) != windows_.options.end())
        toggle->take_focus();
    animated&& begins_to_move() ? show_state() : stop();
}

// Not for who uses the keyboard: he is at the options before they have come.
bool OptionsPage::begins_to_move() {
    const ControlStyle* const toggle = style_of(windows_.toggle);
    if (!desktop().animates || (toggle && toggle->is_switched_by_key())) return false;
    // When the direction changes on the way, the picture at hand is used again. A panel without a
    // size gives an empty one, and then update() goes to the end at once.
    if (!picture_) picture_ = std::make_unique<Picture>(picture_of_panel());
    if (!*picture_) return false;
    window_.set_timer(timer, frame_ms);
    moved_at_ms_ = desktop().now_ms;
    return true;
}

void OptionsPage::stop() {
    window_.stop_timer(timer);
    moved_at_ms_ = 0;
    // Dropped so that the next movement shows the options as they are then.
    picture_.reset();
    // Has to come before show_state(), which reads the position.
    spring_.settle();
    show_state();
}

void OptionsPage::show_state() {
    // On the way neither group is shown: at 0.4 the options are still hidden, and so is what
    // belongs to the closed page.
    show_all(windows_.options, spring_.opens && spring_.position == 1);
    show_all(windows_.when_closed, !spring_.opens && spring_.position == 0);
    if (ControlStyle* const style = style_of(windows_.toggle)) style->turn(spring_.position);
    if (Window* const toggle = Window::find(windows_.toggle)) toggle->invalidate();
    // Matches the 6 units in paint(), rounded up so that no row of the lower panel is left behind:
    // at 120 dpi, 7.5 becomes 8.
    const int below = static_cast<int>(std::ceil(6 * dpi_scale()));  // where the panel comes from
    window_.invalidate({std::min(panel_.left, inner_panel_.left), std::min(panel_.top, inner_panel_.top),
                        std::max(panel_.right, inner_panel_.right),
                        std::max(panel_.bottom, inner_panel_.bottom) + below});
}

void OptionsPage::paint(cairo_t* canvas) const {
    const Rect area = window_.client();
    if (area.width() <= 0 || area.height() <= 0) return;
    const Picture page(area.width(), area.height());
    set_colour(page.canvas(), colours::page);
    cairo_paint(page.canvas());

    const double unit = dpi_scale(), away = 1 - spring_.position;
    // Halfway at 96 dpi, the picture is half transparent and 3 pixels low, and the header is 23
    // pixels low. Without a picture the panel is either fully open and drawn directly, or not
    // there.
    if (picture_ && spring_.position > 0) {
        picture_->draw_on(page.canvas(), panel_.left, panel_.top + std::round(6 * unit * away), spring_.position);
    } else if (away == 0) {
        draw_panel(page.canvas(), panel_, 36, colours::panel);
        draw_panel(page.canvas(), inner_panel_, 20, colours::inner_panel);
    }
    paint_header(page.canvas(), static_cast<int>(std::lround(46 * unit * away)));
    keep_windows_visible(canvas);
    page.draw_on(canvas, 0, 0);
}

void OptionsPage::paint_header(cairo_t* canvas, int offset) const {
    if (const ControlStyle* const logo = style_of(windows_.logo); logo && logo->image())
        logo->image().draw_stretched(canvas, logo_.moved(0, offset));
    const Window* const title = Window::find(windows_.title);
    if (!title || !title->font()) return;
    const Rect place = title_.moved(0, offset);
    draw_text(canvas, *title->font(), title->text(),
              {double(place.left), double(place.top), double(place.width()), double(place.height())}, {});
}

// What lies on the page draws itself; painted over first, it would flicker.
void OptionsPage::keep_windows_visible(cairo_t* canvas) const {
    const auto exclude = [&](WindowHandle handle) {
        const Window* const other = Window::find(handle);
        if (!other || !other->is_visible()) return;
        const Rect place = other->place_in(window_);
        // Under the even-odd rule the inner rectangle counts twice and becomes a hole. Each clip
        // narrows the one before, so holes add up; in a single path, two that overlap would fill
        // each other again.
        cairo_set_fill_rule(canvas, CAIRO_FILL_RULE_EVEN_ODD);
        cairo_rectangle(canvas, 0, 0, window_.client().width(), window_.client().height());
        cairo_rectangle(canvas, place.left, place.top, place.width(), place.height());
        cairo_clip(canvas);
    };
    std::ranges::for_each(windows_.options, exclude);
    std::ranges::for_each(windows_.when_closed, exclude);
}

Picture OptionsPage::picture_of_panel() const {
    Picture picture(panel_.width(), panel_.height());
    if (!picture) return picture;
    cairo_t* const canvas = picture.canvas();
    // Fills the corners outside the round panel, so that they fade in as page and not as black or
    // nothing.
    set_colour(canvas, colours::page);
    cairo_paint(canvas);
    // From here on the page's coordinates hold: the panel's top left corner lands on the picture's
    // first pixel.
    cairo_translate(canvas, -panel_.left, -panel_.top);
    draw_panel(canvas, panel_, 36, colours::panel);
    draw_panel(canvas, inner_panel_, 20, colours::inner_panel);
    for (const WindowHandle handle : windows_.options) {
        Window* const option = Window::find(handle);
        if (!option) continue;
        const Rect place = option->place_in(window_);
        cairo_save(canvas);
        cairo_translate(canvas, place.left, place.top);
        // Prints at the option's own origin, which is why the canvas is moved for it and put back
        // for the next one.
        option->print(canvas);
        cairo_restore(canvas);
    }
    return picture;
}

}
