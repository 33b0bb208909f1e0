/*
 * Puts a page into a GTK window on X11 and carries out what is asked of that window: place, size,
 * focus, shape and dragging. Requests come in physical pixels or logical sizes and are turned into
 * the toolkit's units; signals of the window and its screen come back through the on_ methods,
 * which write state_.facts and then tell the listeners. Ordinary windows leave much to the window
 * manager. Overlays are popups that it doesn't manage, so their place, their dragging and the
 * return of the keyboard are handled here. The window has to be realized before its surface() is
 * used, and facts is unlocked before listeners are told.
 */
#include "platform/web_view/linux/native_window.hpp"
#include <X11/Xlib.h>
#include <X11/extensions/shape.h>
#include <gdk/gdkx.h>
#include <cmath>
#include "platform/web_view/linux/images.hpp"
#include "platform/web_view/linux/overlay_stack.hpp"

namespace tarnivel {

namespace {
Ref<GtkWindow> create_window(const WindowOptions& options) {
    // A popup bypasses the window manager, which is why overlays are raised, moved and given the
    // keyboard by hand further down.
    GtkWidget* widget = gtk_window_new(options.overlay ? GTK_WINDOW_POPUP : GTK_WINDOW_TOPLEVEL);
    GtkWindow* window = GTK_WINDOW(widget);
    gtk_window_set_title(window, options.title.c_str());
    gtk_window_set_role(window, options.label.c_str());
    gtk_window_set_decorated(window, options.decorated);
    gtk_window_set_skip_taskbar_hint(window, !options.in_taskbar);
    gtk_window_set_skip_pager_hint(window, !options.in_taskbar);
    gtk_window_set_accept_focus(window, options.takes_focus);
    // Showing a window thus doesn't take the keyboard from whoever has it; focus() is the way to
    // ask for it.
    gtk_window_set_focus_on_map(window, FALSE);
    gtk_window_set_keep_above(window, options.always_on_top);
    if (auto icon = read_image(options.icon)) gtk_window_set_icon(window, icon);
    if (options.transparent) {
        // None without a compositing display: the page then has a black ground.
        if (GdkVisual* visual = gdk_screen_get_rgba_visual(gtk_widget_get_screen(widget)))
            gtk_widget_set_visual(widget, visual);
        // Keeps the toolkit from painting its own background beneath the page.
        gtk_widget_set_app_paintable(widget, TRUE);
    }
    // The toolkit owns the first reference to a toplevel, so this adds one. The destructor ends
    // the toolkit's by gtk_widget_destroy(), and window_ then lets go of ours.
    return Ref<GtkWindow>::to(window);
}

::Window window_with_keyboard() {
    ::Window window = None;
    // Xlib insists on a place for the revert mode, which nobody needs here.
    int otherwise = 0;
    XGetInputFocus(gdk_x11_get_default_xdisplay(), &window, &otherwise);
    return window;
}

// Which may have gone meanwhile
void give_keyboard(::Window window) {
    // X answers with an error when the window is gone or isn't viewable, and the toolkit ends the
    // program on an error outside a trap.
    GdkDisplay* display = gdk_display_get_default();
    gdk_x11_display_error_trap_push(display);
    XSetInputFocus(gdk_x11_get_default_xdisplay(), window, RevertToParent, CurrentTime);
    gdk_x11_display_error_trap_pop_ignored(display);
}

// All that the area touches
cairo_rectangle_int_t around(const Bounds& area, double scale) {
    // Both edges are rounded outwards, and the size is their difference. At scale 1.5, x 10.5 and
    // width 20.2 give 15.75 and 46.05, so 15 and 47: a width of 32. Rounding up the width by
    // itself would give 31 and miss the last pixel.
    const int left = int(std::floor(area.x * scale)), top = int(std::floor(area.y * scale));
    return {left, top, int(std::ceil((area.x + area.width) * scale)) - left,
            int(std::ceil((area.y + area.height) * scale)) - top};
}
}

// The order counts: signals and page first, then limits and size, then realizing, since the X
// window that the later steps change and whose handle goes into facts doesn't exist before that.
NativeWindow::NativeWindow(WebWindow::State& state)
    : state_(state),
      window_(create_window(state.options)),
      page_(state),
      size_(state.options.size),
      minimum_size_(state.options.minimum_size),
      resizable_(state.options.resizable) {
    const WindowOptions& options = state.options;
    connect<&NativeWindow::on_delete>(window_, "delete-event", this);
    for (const char* tells_place : {"configure-event", "map-event"})
        connect<&NativeWindow::on_configure>(window_, tells_place, this);
    connect<&NativeWindow::on_state>(window_, "window-state-event", this);
    connect<&NativeWindow::on_focus>(window_, "focus-in-event", this);
    connect<&NativeWindow::on_focus>(window_, "focus-out-event", this);
    connect<&NativeWindow::on_motion>(window_, "motion-notify-event", this);
    connect<&NativeWindow::on_release>(window_, "button-release-event", this);
    connect<&NativeWindow::on_scale>(window_, "notify::scale-factor", this);
    // The screen outlives this window, so these three connections have to be cut in the
    // destructor.
    connect<&NativeWindow::on_text_scale>(gtk_window_get_screen(window_), "notify::resolution", this);
    connect<&NativeWindow::on_compositor>(gtk_window_get_screen(window_), "composited-changed", this);
    connect<&NativeWindow::on_monitors>(gtk_window_get_screen(window_), "monitors-changed", this);

    add_page();
    apply_size_limits();
    gtk_window_set_default_size(window_, pixels(size_.width), pixels(size_.height));
    gtk_widget_realize(GTK_WIDGET(window_.get()));
    lay_out();
    // Compositors leave out the shadow of who says that it has its own. Theirs would frame the whole window, not what
    // is drawn in it.
    if (options.transparent) gdk_window_set_shadow_width(surface(), 0, 0, 0, 0);
    // Together with GDK_FUNC_ALL the other flags name what is taken away, so this allows all but
    // maximising.
    if (!options.maximisable) gdk_window_set_functions(surface(), GdkWMFunction(GDK_FUNC_ALL | GDK_FUNC_MAXIMIZE));
    if (options.click_through) set_click_through(true);
    {
        // The block ends the lock before centre() and move(), which take it themselves.
        auto facts = state_.facts.lock();
        facts->handle = gdk_x11_window_get_xid(surface());
        facts->scale = scale();
        facts->inner_size =
            facts->outer_size = {pixels(size_.width) * toolkit_scale(), pixels(size_.height) * toolkit_scale()};
    }
    // An explicit position comes second and so wins over centring.
    if (options.centred) centre();
    if (options.position) move({physical(options.position->x), physical(options.position->y)});
    if (options.visible)
        show();
    else
        keep_page_awake();
}

// The handlers hold a bare pointer to this object, so they are cut before the window is destroyed:
// destroying can itself send signals.
NativeWindow::~NativeWindow() {
    g_signal_handlers_disconnect_by_data(page_.widget(), this);
    g_signal_handlers_disconnect_by_data(window_, this);
    g_signal_handlers_disconnect_by_data(gtk_window_get_screen(window_), this);
    gtk_widget_destroy(GTK_WIDGET(window_.get()));
}

// Runs again when on_compositor() learns that the page needs it, so the press handler is connected
// here, to the widget that the page has at that time.
void NativeWindow::add_page() {
    connect<&NativeWindow::on_press>(page_.widget(), "button-press-event", this);
    gtk_container_add(GTK_CONTAINER(window_.get()), page_.widget());
    gtk_widget_show(page_.widget());
}

// A hidden window is made whole too, so that its page lays out at its real size.
void NativeWindow::lay_out() {
    GtkAllocation whole{0, 0, pixels(size_.width), pixels(size_.height)};
    gtk_widget_size_allocate(GTK_WIDGET(window_.get()), &whole);
}

void NativeWindow::show() {
    // Window managers forget where a hidden window was.
    PhysicalPosition last = state_.facts.lock()->outer_position;
    // A window that was never placed is left to the window manager. Otherwise the last place is
    // asked for again before showing.
    if (placed_ && !gtk_widget_get_visible(GTK_WIDGET(window_.get()))) move(last);
    gtk_widget_show(GTK_WIDGET(window_.get()));
    keep_place();
    if (state_.options.overlay) gdk_window_raise(surface());
}

// The toolkit loses one in some hundred moves of a hidden window, so an overlay is put where it should be as soon as it
// is shown, and whenever the display tells another place. Nobody else moves these.
void NativeWindow::keep_place() {
    if (!state_.options.overlay || !placed_) return;
    // Compared in the toolkit's units, cut off as in move(): at scale 2 a place of 301 is 150 on
    // both sides. In physical pixels the 300 read back would differ from 301 for good, and each
    // configure event would move the window again.
    const int by = toolkit_scale(), left = place_.x / by, top = place_.y / by;
    int x = 0, y = 0;
    gdk_window_get_origin(surface(), &x, &y);
    if (x != left || y != top) gdk_window_move(surface(), left, top);
}

void NativeWindow::hide() {
    // Must come before hiding: X takes the keyboard from a window that is unmapped, and
    // return_keyboard() acts only while this one still has it.
    return_keyboard();
    gtk_widget_hide(GTK_WIDGET(window_.get()));
    keep_page_awake();
}

// The engine slows the timers of a page whose view isn't mapped to one tick a second. Pages work while their window is
// hidden, and must be ready when it is shown; so their view alone stays mapped. Animation frames wait for the window.
void NativeWindow::keep_page_awake() {
    if (!gtk_widget_get_mapped(page_.widget())) gtk_widget_map(page_.widget());
}

void NativeWindow::focus() {
    // X refuses the keyboard to a window that isn't viewable.
    if (!gtk_widget_get_visible(GTK_WIDGET(window_.get()))) return;
    // The server's present time keeps window managers from turning the request down as older than
    // the user's last action.
    if (!state_.options.overlay) return gtk_window_present_with_time(window_, gdk_x11_get_server_time(surface()));
    if (!gtk_window_get_accept_focus(window_)) return;
    const ::Window own = gdk_x11_window_get_xid(surface());
    // When this window already has the keyboard, the earlier owner stays noted; asking again would
    // note the overlay itself.
    if (window_with_keyboard() != own) keyboard_from_ = owner_of_keyboard();
    give_keyboard(own);
}

// Another overlay only has it for its moment, too.
unsigned long NativeWindow::owner_of_keyboard() const {
    // If overlay A took the keyboard from the game and B now takes it from A, B notes the game,
    // not A. When B is done the keyboard goes to the game, even if A is hidden by then.
    const ::Window now = window_with_keyboard();
    if (const auto application = state_.application.lock())
        for (const auto& other : application->open_windows())
            if (other->native && other->options.overlay && other->facts.lock()->handle == now)
                return other->native->keyboard_from_;
    return now;
}

// Not every window manager notices that an overlay had the keyboard, and then nobody has it any more.
void NativeWindow::return_keyboard() {
    // Cleared at once, so the keyboard is given back one time at most. If another window has it by
    // now, the user has moved on, and it stays there.
    const ::Window from = std::exchange(keyboard_from_, 0);
    if (from && window_with_keyboard() == gdk_x11_window_get_xid(surface())) give_keyboard(from);
}

void NativeWindow::minimise(bool on) { on ? gtk_window_iconify(window_) : gtk_window_deiconify(window_); }
void NativeWindow::maximise(bool on) { on ? gtk_window_maximize(window_) : gtk_window_unmaximize(window_); }

void NativeWindow::ask_to_close() {
    // Listeners refuse by changing the request while tell() runs; its answer is read right after.
    WindowEvent request{.kind = WindowEvent::Kind::close_requested};
    state_.tell(request);
    if (!request.refuse_close) static_cast<void>(WebWindow(state_.shared_from_this()).destroy());
}

// Unlike hide(), this neither gives back the keyboard nor keeps the page awake.
void NativeWindow::disappear() { gtk_widget_hide(GTK_WIDGET(window_.get())); }

void NativeWindow::move(PhysicalPosition position) {
    // From now on show() and keep_place() hold the window to this place.
    placed_ = true;
    place_ = position;
    {
        // Noted at once, because on_configure() ignores hidden windows. Inner and outer are the
        // same until note_geometry() measures the frame.
        auto facts = state_.facts.lock();
        facts->outer_position = facts->inner_position = position;
    }
    gtk_window_move(window_, position.x / toolkit_scale(), position.y / toolkit_scale());
}

void NativeWindow::resize(PhysicalSize size) {
    {
        auto facts = state_.facts.lock();
        facts->outer_size = facts->inner_size = size;
    }
    // The logical size is what lasts: at a scale of 1.5, 1200 by 900 is kept as 800 by 600.
    size_ = {double(size.width) / scale(), double(size.height) / scale()};
    // Before the resize, because a window that isn't resizable has its old size as both limits,
    // and these would hold it there.
    apply_size_limits();
    gtk_window_resize(window_, pixels(size_.width), pixels(size_.height));
    if (!gtk_widget_get_visible(GTK_WIDGET(window_.get()))) lay_out();
}

void NativeWindow::centre() {
    GdkDisplay* display = gdk_display_get_default();
    GdkMonitor* monitor = surface() ? gdk_display_get_monitor_at_window(display, surface()) : nullptr;
    // Falls back to the primary monitor and then to the first, for a window without a surface or a
    // display that names no primary one.
    if (!monitor) monitor = gdk_display_get_primary_monitor(display);
    if (!monitor) monitor = gdk_display_get_monitor(display, 0);
    GdkRectangle area;
    gdk_monitor_get_workarea(monitor, &area);
    // Reckoned in the toolkit's units; move() wants physical pixels. In an area 1920 wide from 0,
    // a window of 800 starts at 560, at scale 2 that is 1120. One 1200 high in an area of 1080
    // would start at -60, so the maximum below keeps its top edge reachable.
    int x = area.x + (area.width - pixels(size_.width)) / 2;
    int y = area.y + (area.height - pixels(size_.height)) / 2;
    move({std::max(area.x, x) * toolkit_scale(), std::max(area.y, y) * toolkit_scale()});
}

void NativeWindow::set_minimum_size(std::optional<LogicalSize> size) {
    minimum_size_ = size;
    apply_size_limits();
}
void NativeWindow::set_maximum_size(std::optional<LogicalSize> size) {
    maximum_size_ = size;
    apply_size_limits();
}
// Limits set while this is off are remembered and count once it is on again.
void NativeWindow::set_resizable(bool on) {
    resizable_ = on;
    apply_size_limits();
}

// The toolkit's own switch would shrink a window that can't be resized to what its content asks for: nothing.
void NativeWindow::apply_size_limits() {
    GdkGeometry limits{};
    // A fixed window has its present size as least and greatest, so size_ must be up to date
    // before each call.
    auto [least, most] =
        resizable_ ? std::pair(minimum_size_, maximum_size_) : std::pair(std::optional(size_), std::optional(size_));
    // Both hints are passed each time, so a limit that isn't set needs a value that doesn't
    // restrict: 1 below and 32767 above.
    limits.min_width = least ? pixels(least->width) : 1;
    limits.min_height = least ? pixels(least->height) : 1;
    limits.max_width = most ? pixels(most->width) : 32767;
    limits.max_height = most ? pixels(most->height) : 32767;
    gtk_window_set_geometry_hints(window_, nullptr, &limits, GdkWindowHints(GDK_HINT_MIN_SIZE | GDK_HINT_MAX_SIZE));
}

void NativeWindow::set_always_on_top(bool on) {
    gtk_window_set_keep_above(window_, on);
    // The hint above speaks to the window manager, which doesn't manage overlays, so these are
    // raised directly.
    if (on && state_.options.overlay) gdk_window_raise(surface());
    restack();
}

void NativeWindow::restack() {
    // Does nothing once the application has gone.
    if (auto application = state_.application.lock()) application->overlays->put_in_order_soon();
}

void NativeWindow::set_takes_focus(bool on) {
    // An overlay that may no longer take the keyboard doesn't keep it either.
    if (!on) return_keyboard();
    gtk_window_set_accept_focus(window_, on);
}

void NativeWindow::set_click_through(bool on) {
    // An empty region lets all clicks through, whereas none makes the whole window take them.
    // Turning this off therefore also drops areas from set_clickable_areas(): both write the same
    // region, and the last call counts.
    cairo_region_t* nothing = on ? cairo_region_create() : nullptr;
    set_input_region(nothing);
}

void NativeWindow::set_clickable_areas(const std::vector<Bounds>& areas) {
    cairo_region_t* region = cairo_region_create();
    for (const Bounds& area : areas) {
        // The toolkit's region counts in its own units, while cut_to_visible_areas() hands device
        // pixels to Xlib; hence another scale there. Without any areas the region stays empty, and
        // clicks go through.
        const cairo_rectangle_int_t rectangle = around(area, page_scale());
        cairo_region_union_rectangle(region, &rectangle);
    }
    set_input_region(region);
}

void NativeWindow::on_compositor() {
    // The cut depends on whether a compositor runs, so it is renewed even when the page itself
    // needs no change.
    cut_to_visible_areas();
    if (!page_.follow_compositor()) return;
    add_page();
    // A visible window lays out and maps a new child by itself; a hidden one needs both done by
    // hand.
    if (gtk_widget_get_visible(GTK_WIDGET(window_.get()))) return;
    lay_out();
    keep_page_awake();
}

void NativeWindow::on_monitors() { state_.tell(WindowEvent::Kind::monitors_changed); }

// The toolkit's own call for this has no effect on windows of this kind.
void NativeWindow::cut_to_visible_areas() {
    ::Display* display = gdk_x11_get_default_xdisplay();
    const ::Window window = gdk_x11_window_get_xid(surface());
    // A copy, so that the lock isn't held while the display is spoken to.
    const auto visible = state_.facts.lock()->visible_areas;
    if (!visible || gdk_screen_is_composited(gtk_window_get_screen(window_))) {
        // An empty mask takes away an earlier cut. With a compositor, transparency does this work.
        XShapeCombineMask(display, window, ShapeBounding, 0, 0, None, ShapeSet);
    } else {
        std::vector<XRectangle> areas;
        for (const Bounds& area : *visible) {
            const auto [x, y, width, height] = around(area, scale());
            areas.push_back({static_cast<short>(x), static_cast<short>(y), static_cast<unsigned short>(width),
                             static_cast<unsigned short>(height)});
        }
        // The areas come in no promised order, hence Unsorted. An empty list leaves nothing of the
        // window to see, unlike no list at all, which shows the whole.
        XShapeCombineRectangles(display, window, ShapeBounding, 0, 0, areas.data(), static_cast<int>(areas.size()),
                                ShapeSet, Unsorted);
        // What wasn't part of the window has no picture yet. The page sends only what changes in its own, and parts of
        // an earlier one stay where less than the whole is drawn.
        gtk_widget_queue_draw(GTK_WIDGET(window_.get()));
    }
    gdk_display_flush(gdk_display_get_default());
}

// Takes the region; none means the whole window.
void NativeWindow::set_input_region(cairo_region_t* region) {
    // The widget keeps a copy, so ours can be freed straight after.
    gtk_widget_input_shape_combine_region(GTK_WIDGET(window_.get()), region);
    if (region) cairo_region_destroy(region);
    gdk_display_flush(gdk_display_get_default());  // the very next click already counts
}

void NativeWindow::note_geometry() {
    const int by = toolkit_scale();
    GdkRectangle inner{}, outer{};
    gdk_window_get_origin(surface(), &inner.x, &inner.y);
    inner.width = gdk_window_get_width(surface());
    inner.height = gdk_window_get_height(surface());
    outer = inner;
    // Only windows with a frame from the window manager differ inside and outside; for others the
    // outer rectangle stays the inner one.
    if (state_.options.decorated && !state_.options.overlay) gdk_window_get_frame_extents(surface(), &outer);
    // Locked after the display has answered, so other users of the facts don't wait for that.
    auto facts = state_.facts.lock();
    facts->scale = scale();
    facts->inner_position = {inner.x * by, inner.y * by};
    facts->inner_size = {inner.width * by, inner.height * by};
    facts->outer_position = {outer.x * by, outer.y * by};
    facts->outer_size = {outer.width * by, outer.height * by};
}

gboolean NativeWindow::on_delete(GdkEvent*) {
    ask_to_close();
    // Stops the toolkit's own handler, which would destroy the window even if a listener had
    // refused.
    return TRUE;
}

gboolean NativeWindow::on_configure(GdkEvent*) {
    // Where a hidden window will be is known from the requests alone.
    if (!gtk_widget_get_mapped(GTK_WIDGET(window_.get()))) return FALSE;
    // An overlay is put back first, so that its corrected place is noted.
    keep_place();
    note_geometry();
    WindowFacts now = state_.facts.copy();
    bool moved = now.outer_position != reported_.outer_position;
    bool resized = now.inner_size != reported_.inner_size;
    // Brought up to date before anyone is told: a listener may move or resize the window, and the
    // next event must be compared with what was told here. Events that change neither place nor
    // size tell nothing.
    reported_.outer_position = now.outer_position;
    reported_.inner_size = now.inner_size;
    if (moved) state_.tell(WindowEvent::Kind::moved);
    if (resized) state_.tell(WindowEvent::Kind::resized);
    return FALSE;
}

gboolean NativeWindow::on_state(GdkEventWindowState* event) {
    auto facts = state_.facts.lock();
    facts->minimised = event->new_window_state & GDK_WINDOW_STATE_ICONIFIED;
    facts->maximised = event->new_window_state & GDK_WINDOW_STATE_MAXIMIZED;
    return FALSE;
}

gboolean NativeWindow::on_focus(GdkEventFocus* event) {
    // The lock ends with this statement, so listeners can read the facts.
    state_.facts.lock()->focused = event->in;
    state_.tell(event->in ? WindowEvent::Kind::focused : WindowEvent::Kind::unfocused);
    return FALSE;
}

void NativeWindow::on_scale(GParamSpec*) {
    if (auto application = state_.application.lock()) application->scale = toolkit_scale() * text_scale();
    note_geometry();
    state_.tell(WindowEvent::Kind::scale_changed);
}

void NativeWindow::follow_page_scale() {
    // The zoom comes first. The logical size then stays and the physical one follows: at a scale
    // of 1.25, 800 becomes 1000. The visible areas are cut again below because they are scaled as
    // well.
    page_.set_zoom(state_.facts.lock()->zoom);
    resize({physical(size_.width), physical(size_.height)});
    state_.facts.lock()->scale = scale();
    if (auto application = state_.application.lock()) application->scale = toolkit_scale() * text_scale();
    cut_to_visible_areas();
    state_.tell(WindowEvent::Kind::scale_changed);
}

gboolean NativeWindow::on_press(GdkEventButton* event) {
    int left = 0, top = 0;
    gtk_window_get_position(window_, &left, &top);
    // Kept relative to the window's corner, for start_dragging(): with the window at 100 and the
    // pointer at 130, that is 30. Root coordinates are used since the event's own refer to the
    // page's widget.
    if (event->button == GDK_BUTTON_PRIMARY) pressed_ = {event->x_root - left, event->y_root - top};
    state_.tell(WindowEvent::Kind::pressed);
    // The page still gets the press.
    return FALSE;
}

// The window manager moves the windows that it knows. Overlays follow the pointer themselves. It has gone on since the
// page was pressed, so the window is held where that was; after a tap the button is up again, and nothing is held.
void NativeWindow::start_dragging() {
    GdkSeat* seat = gdk_display_get_default_seat(gdk_display_get_default());
    double x = 0, y = 0;
    GdkModifierType held{};
    gdk_window_get_device_position_double(gdk_screen_get_root_window(gtk_window_get_screen(window_)),
                                          gdk_seat_get_pointer(seat), &x, &y, &held);
    if (!(held & GDK_BUTTON1_MASK)) return;
    if (!state_.options.overlay) {
        int left = 0, top = 0;
        gtk_window_get_position(window_, &left, &top);
        // The point of the press is put together again from the window's present place, so the
        // window manager starts from there and not from where the pointer is now.
        return gtk_window_begin_move_drag(window_, GDK_BUTTON_PRIMARY, left + int(pressed_.x), top + int(pressed_.y),
                                          GDK_CURRENT_TIME);
    }
    // With the grab, motion and release reach this window also when the pointer has left it, and
    // go to it instead of the page.
    auto grabbed =
        gdk_seat_grab(seat, surface(), GDK_SEAT_CAPABILITY_ALL_POINTING, FALSE, nullptr, nullptr, nullptr, nullptr);
    if (grabbed != GDK_GRAB_SUCCESS) return;
    // Set only once the grab has worked, because a set drag_ is what makes on_motion() and
    // on_release() act. The call below makes up for the way that the pointer has gone since the
    // press.
    drag_ = pressed_;
    follow_pointer(x, y);
}

// Needs drag_ to be set. place_ has to follow each step, or keep_place() would pull the overlay
// back to where it was at the next configure event. The facts follow through on_configure().
void NativeWindow::follow_pointer(double x, double y) {
    const int left = int(x - drag_->x), top = int(y - drag_->y);
    placed_ = true;
    place_ = {left * toolkit_scale(), top * toolkit_scale()};
    gtk_window_move(window_, left, top);
}

gboolean NativeWindow::on_motion(GdkEventMotion* event) {
    if (!drag_) return FALSE;
    // Motion without the button means that its release was missed, so the drag ends here instead
    // of sticking to the pointer.
    if (event->state & GDK_BUTTON1_MASK)
        follow_pointer(event->x_root, event->y_root);
    else
        finish_dragging();
    return TRUE;
}

gboolean NativeWindow::on_release(GdkEventButton*) {
    if (!drag_) return FALSE;
    finish_dragging();
    return TRUE;
}

// Ends the drag for both on_motion() and on_release(); without the ungrab, the pointer's events
// would keep coming to this window.
void NativeWindow::finish_dragging() {
    drag_.reset();
    gdk_seat_ungrab(gdk_display_get_default_seat(gdk_display_get_default()));
}

}
