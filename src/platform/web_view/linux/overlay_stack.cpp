/*
 * Mirrors the X server's stacking order in windows_ and corrects the overlays' places when that
 * order changes. Events of the root window wake hear_changes() through the main loop; it updates
 * the mirror and, after a move in the stack or a newly shown window, has put_in_order_soon() start
 * a single delayed pass. The pass compares the visible overlays with the desktop's windows, sets
 * attached ones beside their partner and raises the rest if something covers them. These moves
 * come back as events as well, so a pass must send nothing once the order is right, or it would
 * call up the next one without end.
 */
#include "platform/web_view/linux/overlay_stack.hpp"
#include <glib-unix.h>
#include <algorithm>

namespace tarnivel {

namespace {
// A window that is being dragged tells of every pixel, and two programs that both want to be on top mustn't race.
constexpr unsigned settle_ms = 50;
}

// Without a display display_ stays empty and no source is added, and put_in_order_soon() then
// returns at once.
OverlayStack::OverlayStack(Application::State& application) : application_(application) {
    auto display = XConnection::open();
    if (!display) return;
    display_ = std::move(*display);
    // Asked for before the tree is read, so that no change between the two is lost.
    const std::uint32_t events = XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY;
    ::xcb_change_window_attributes(display_->get(), display_->root(), XCB_CW_EVENT_MASK, &events);
    const Reply<xcb_query_tree_reply_t> tree(
        ::xcb_query_tree_reply(display_->get(), ::xcb_query_tree(display_->get(), display_->root()), nullptr));
    if (tree) {
        const std::span children(::xcb_query_tree_children(tree.get()), tree->children_len);
        // X lists the children from the lowest up, the same order that windows_ keeps.
        windows_.assign(children.begin(), children.end());
    }
    const auto changed = [](int, GIOCondition, void* self) -> gboolean {
        static_cast<OverlayStack*>(self)->hear_changes();
        return G_SOURCE_CONTINUE;
    };
    changes_ = ::g_unix_fd_add(::xcb_get_file_descriptor(display_->get()), G_IO_IN, changed, this);
    // Waiting for the tree's reply may already have moved events from the socket into XCB's queue,
    // where the watch on the descriptor doesn't see them.
    hear_changes();
}

OverlayStack::~OverlayStack() {
    // Both sources hold a bare pointer to this object, so they must go before it does.
    if (changes_) ::g_source_remove(changes_);
    if (pending_) ::g_source_remove(pending_);
}

void OverlayStack::hear_changes() {
    bool order_changed = false;
    while (const Reply<xcb_generic_event_t> event{::xcb_poll_for_event(display_->get())}) {
        // The top bit only marks events that another client sent; without the mask those would
        // match no kind.
        const auto kind = event->response_type & 0x7F;
        if (kind == XCB_CONFIGURE_NOTIFY) {
            const auto& change = reinterpret_cast<const xcb_configure_notify_event_t&>(*event);
            // With |= the call is made even if order_changed is already true; windows_ needs each
            // of these events.
            order_changed |= note_place(change.window, change.above_sibling);
        } else if (kind == XCB_CREATE_NOTIFY) {
            // A new window starts at the top of the stack, which is the end of the list.
            windows_.push_back(reinterpret_cast<const xcb_create_notify_event_t&>(*event).window);
        } else if (kind == XCB_REPARENT_NOTIFY) {
            const auto& change = reinterpret_cast<const xcb_reparent_notify_event_t&>(*event);
            // A window that gets a frame is no longer a child of the root, so it leaves the list;
            // one that comes back to the root lands on top.
            std::erase(windows_, change.window);
            if (change.parent == display_->root()) windows_.push_back(change.window);
        } else if (kind == XCB_DESTROY_NOTIFY) {
            std::erase(windows_, reinterpret_cast<const xcb_destroy_notify_event_t&>(*event).window);
        } else {
            // Showing a window doesn't move it in the stack, but it may cover an overlay from now
            // on.
            order_changed |= kind == XCB_MAP_NOTIFY;
        }
    }
    if (order_changed) put_in_order_soon();
}

// Whether it has another place now; the same event tells of windows that only move or grow.
bool OverlayStack::note_place(std::uint32_t window, std::uint32_t below) {
    // With windows_ {A, B, C} and the news that C lies on A: B is before C, not A, so C is taken
    // out and put in after A, giving {A, C, B}. Had the news named B, nothing would have changed.
    // The lowest window has 0 below it.
    const auto known = std::ranges::find(windows_, window);
    if (known != windows_.end()) {
        if (below == (known == windows_.begin() ? 0 : *std::prev(known))) return false;
        windows_.erase(known);
    }
    // Looked up only now, because erasing has shifted the list. If nothing matches, as with 0, the
    // window goes to the bottom.
    const auto lower = std::ranges::find(windows_, below);
    windows_.insert(lower == windows_.end() ? windows_.begin() : std::next(lower), window);
    return true;
}

void OverlayStack::put_in_order_soon() {
    // Calls during the wait join the pass that is already due. They don't put it off, so a long
    // drag can't hold it back.
    if (pending_ || !display_) return;
    const auto now = [](void* self) -> gboolean {
        auto& stack = *static_cast<OverlayStack*>(self);
        // Cleared before the pass, so that the changes heard at its end can ask for another.
        stack.pending_ = 0;
        guarded([&] { stack.put_in_order(); });
        return G_SOURCE_REMOVE;
    };
    pending_ = ::g_timeout_add(settle_ms, now, this);
}

OverlayStack::Overlays OverlayStack::visible_overlays() const {
    Overlays overlays;
    for (const auto& window : application_.open_windows()) {
        const auto facts = window->facts.lock();
        if (!window->options.overlay || !facts->visible || !facts->handle) continue;
        (facts->always_on_top ? overlays.on_top : overlays.attached)
            .push_back({facts->handle, window->options.layer, facts->stays_above, facts->stays_below});
    }
    // Overlays of equal layer keep the order in which open_windows() gives them.
    std::ranges::stable_sort(overlays.on_top, {}, &Overlay::layer);
    std::ranges::stable_sort(overlays.attached, {}, &Overlay::layer);
    return overlays;
}

void OverlayStack::put_in_order() {
    const auto [on_top, attached] = visible_overlays();
    if (on_top.empty() && attached.empty()) return;
    const auto windows = list_windows();
    if (!windows) return;
    for (const Overlay& overlay : attached) attach(overlay, *windows);
    // Each raise goes to the very top, so from the lowest up the highest layer ends there: 1, 2, 3
    // leaves 3 uppermost.
    if (is_covered(on_top, *windows))
        for (const Overlay& overlay : on_top) raise(overlay.id);
    ::xcb_flush(display_->get());
    hear_changes();  // sending can take in what has happened meanwhile, and nothing tells of that again
}

// By another program's window, or by one of a lower layer. Menus may lie above them for their moment.
bool OverlayStack::is_covered(const std::vector<Overlay>& on_top, const std::vector<DesktopWindow>& windows) const {
    // The desktop's list runs from the top down, on_top from the lowest up, hence the walk from
    // its end. For on_top {A, B}, the list "menu, B, A" is in order, while "A, B" is not, since A
    // comes where B is due.
    auto next = on_top.rbegin();
    for (const DesktopWindow& window : windows) {
        if (next == on_top.rend()) return false;
        if (window.id == next->id)
            ++next;
        else if (window.managed || std::ranges::find(on_top, window.id, &Overlay::id) != on_top.end())
            return true;
    }
    return false;
}

void OverlayStack::attach(const Overlay& overlay, const std::vector<DesktopWindow>& windows) {
    const auto place = std::ranges::find(windows, overlay.id, &DesktopWindow::id);
    // If both are given, above wins.
    const auto other = std::ranges::find(windows, overlay.above ? overlay.above : overlay.below, &DesktopWindow::id);
    if (place == windows.end() || other == windows.end()) return;
    // Menus and other overlays may lie between the two.
    const auto upper = overlay.above ? place : other, lower = overlay.above ? other : place;
    // Nearer the front of the list means higher on the screen.
    if (upper < lower && std::none_of(std::next(upper), lower, [](const auto& window) { return window.managed; }))
        return;
    // X accepts only a sibling as the neighbour, and a managed window's sibling is its frame, not
    // the window itself.
    put_beside(overlay.id, other->frame, overlay.above ? XCB_STACK_MODE_ABOVE : XCB_STACK_MODE_BELOW);
}

void OverlayStack::raise(WindowId window) {
    const std::uint32_t mode = XCB_STACK_MODE_ABOVE;
    ::xcb_configure_window(display_->get(), static_cast<xcb_window_t>(window), XCB_CONFIG_WINDOW_STACK_MODE, &mode);
}

void OverlayStack::put_beside(WindowId window, WindowId other, std::uint32_t side) {
    // The values must come in the order of their mask bits: the sibling first, then the mode.
    const std::uint32_t values[] = {static_cast<std::uint32_t>(other), side};
    ::xcb_configure_window(display_->get(), static_cast<xcb_window_t>(window),
                           XCB_CONFIG_WINDOW_SIBLING | XCB_CONFIG_WINDOW_STACK_MODE, values);
}

}
