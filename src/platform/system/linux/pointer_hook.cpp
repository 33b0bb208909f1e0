#include "platform/system/pointer_hook.hpp"
#include <poll.h>
#include <sys/eventfd.h>
#include <xcb/xinput.h>
#include "base/core/file_streams.hpp"
#include "platform/system/linux/raw_input.hpp"

namespace tarnivel {

namespace {

// X11 asks about a press by a grab that freezes the pointer until it is answered. So that no click beside is ever
// delayed, the buttons are grabbed only while the pointer is at a place where the guard keeps presses; where the
// pointer is, raw events tell, and what they can't keep from anybody is told from them as well.
constexpr std::uint8_t left = 1, wheel_up = 4, wheel_down = 5;
constexpr std::array taken_buttons{left, wheel_up, wheel_down};
constexpr std::uint16_t other_buttons = XCB_BUTTON_MASK_2 | XCB_BUTTON_MASK_3;
constexpr Duration between_looks = 4ms;  // a mouse may move a thousand times a second

// Both give the number of the last request; events with a lower one come from before.
unsigned let_go_of_buttons(const XConnection& display) {
    unsigned last = 0;
    for (const std::uint8_t button : taken_buttons)
        last = ::xcb_ungrab_button(display.get(), button, display.root(), XCB_MOD_MASK_ANY).sequence;
    return last;
}
// Nothing when another program has one of them
std::optional<unsigned> take_buttons(const XConnection& display) {
    constexpr std::uint16_t events =
        XCB_EVENT_MASK_BUTTON_PRESS | XCB_EVENT_MASK_BUTTON_RELEASE | XCB_EVENT_MASK_POINTER_MOTION;
    std::array<xcb_void_cookie_t, taken_buttons.size()> asked{};
    for (std::size_t i = 0; i < asked.size(); ++i)
        asked[i] = ::xcb_grab_button_checked(display.get(), false, display.root(), events, XCB_GRAB_MODE_SYNC,
                                             XCB_GRAB_MODE_ASYNC, XCB_WINDOW_NONE, XCB_CURSOR_NONE, taken_buttons[i],
                                             XCB_MOD_MASK_ANY);
    bool is_refused = false;
    for (const auto cookie : asked)
        if (const Reply<xcb_generic_error_t> refusal{::xcb_request_check(display.get(), cookie)}) is_refused = true;
    if (!is_refused) return asked.back().sequence;
    let_go_of_buttons(display);
    return {};
}

// Raw events name the button as the mouse does. For left-handed people another one is the "left" button.
std::uint32_t find_left_button(const XConnection& display) {
    const Reply<xcb_get_pointer_mapping_reply_t> mapping(
        ::xcb_get_pointer_mapping_reply(display.get(), ::xcb_get_pointer_mapping(display.get()), nullptr));
    if (!mapping) return left;
    const std::span buttons(::xcb_get_pointer_mapping_map(mapping.get()), mapping->map_len);
    const auto found = std::ranges::find(buttons, left);
    return found == buttons.end() ? left : static_cast<std::uint32_t>(found - buttons.begin()) + 1;
}

bool is_wheel(std::uint8_t button) { return button == wheel_up || button == wheel_down; }

}

struct PointerHook::Connection {
    XConnection display;
    std::uint8_t input_extension = 0;
    OpenFile wake{::eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)};
};

namespace {

class MouseWatch {
public:
    MouseWatch(const XConnection& display, std::uint8_t input_extension, PointerGuard& guard)
        : display_(display), input_extension_(input_extension), raw_left_(find_left_button(display)), guard_(guard) {
        select_raw_input(display_, XCB_INPUT_XI_EVENT_MASK_RAW_MOTION | XCB_INPUT_XI_EVENT_MASK_RAW_BUTTON_PRESS |
                                       XCB_INPUT_XI_EVENT_MASK_RAW_BUTTON_RELEASE);
    }
    MouseWatch(const MouseWatch&) = delete;
    ~MouseWatch() {
        select_raw_input(display_, 0);
        let_go_of_buttons(display_);
        // A press that has just come still gets to its window.
        ::xcb_allow_events(to(), XCB_ALLOW_REPLAY_POINTER, XCB_CURRENT_TIME);
        ::xcb_ungrab_pointer(to(), XCB_CURRENT_TIME);
        display_.finish();
        while (const Reply<xcb_generic_event_t> late{::xcb_poll_for_queued_event(to())}) {
        }
    }

    // Everything that has happened. Fails when the display has gone.
    Result<> follow() {
        while (const Reply<xcb_generic_event_t> event{::xcb_poll_for_event(to())}) take(*event);
        return ::xcb_connection_has_error(to()) ? fail("no_display") : Result<>();
    }

    void moved() { has_moved_ = true; }
    bool has_moved() const { return has_moved_; }

    // Whether a press at the pointer's place might be kept
    void look() {
        has_moved_ = false;
        if (is_held_) return;  // its moves come by themselves
        const auto pointer = ask_pointer();
        if (!pointer) return;
        const bool wanted = guard_.keeps(action(Kind::move, *pointer, pointer->mask));
        guard_.answered();
        if (wanted == is_grabbed_) return;
        const auto changed_at = wanted ? take_buttons(display_) : let_go_of_buttons(display_);
        ::xcb_flush(to());
        if (!changed_at) return;
        is_grabbed_ = wanted;
        changed_at_ = *changed_at;
    }

private:
    using Kind = PointerAction::Kind;

    xcb_connection_t* to() const { return display_.get(); }

    Reply<xcb_query_pointer_reply_t> ask_pointer() const {
        return Reply<xcb_query_pointer_reply_t>(
            ::xcb_query_pointer_reply(to(), ::xcb_query_pointer(to(), display_.root()), nullptr));
    }

    static PointerAction action(Kind kind, const auto& where, unsigned buttons) {
        return {
            .kind = kind, .x = where.root_x, .y = where.root_y, .other_button_down = (buttons & other_buttons) != 0};
    }

    void take(const xcb_generic_event_t& event) {
        switch (event.response_type & 0x7f) {
            case XCB_BUTTON_PRESS:
                return pressed(reinterpret_cast<const xcb_button_press_event_t&>(event));
            case XCB_BUTTON_RELEASE:
                return released(reinterpret_cast<const xcb_button_release_event_t&>(event));
            case XCB_MOTION_NOTIFY:
                return dragged(reinterpret_cast<const xcb_motion_notify_event_t&>(event));
            case XCB_GE_GENERIC:
                return take_raw(reinterpret_cast<const xcb_ge_generic_event_t&>(event));
            default:
                return;
        }
    }

    void dragged(const xcb_motion_notify_event_t& event) {
        if (!is_held_) return;
        guard_.keeps(action(Kind::move, event, event.state));
        guard_.answered();
    }

    // The pointer stands still until one of these answers.
    void let_on(xcb_allow_t how) {
        ::xcb_allow_events(to(), how, XCB_CURRENT_TIME);
        ::xcb_flush(to());
    }

    void pressed(const xcb_button_press_event_t& event) {
        if (is_held_) return pressed_another(event);
        PointerAction pressed = action(event.detail == left ? Kind::press : Kind::wheel, event, event.state);
        if (is_wheel(event.detail)) pressed.wheel = event.detail == wheel_up ? 120 : -120;
        const bool kept = guard_.keeps(pressed);
        is_held_ = kept && event.detail == left;
        // Held like this, the pointer stops again at the next button, which can then still be given to the window.
        let_on(!kept ? XCB_ALLOW_REPLAY_POINTER : is_held_ ? XCB_ALLOW_SYNC_POINTER : XCB_ALLOW_ASYNC_POINTER);
        guard_.answered();
    }

    void pressed_another(const xcb_button_press_event_t& event) {
        if (is_wheel(event.detail)) return let_on(XCB_ALLOW_SYNC_POINTER);
        // Any other button belongs to the window, and with it all that follows.
        let_on(XCB_ALLOW_REPLAY_POINTER);
        is_held_ = false;
        guard_.keeps(action(Kind::release, event, other_buttons));
        guard_.answered();
    }

    void released(const xcb_button_release_event_t& event) {
        const bool was_held = is_held_ && event.detail == left;
        let_on(is_held_ && !was_held ? XCB_ALLOW_SYNC_POINTER : XCB_ALLOW_ASYNC_POINTER);
        if (!was_held) return;
        is_held_ = false;
        has_moved_ = true;
        guard_.keeps(action(Kind::release, event, event.state));
        guard_.answered();
    }

    void take_raw(const xcb_ge_generic_event_t& event) {
        if (event.extension != input_extension_) return;
        if (event.event_type == XCB_INPUT_RAW_MOTION) return moved();
        const auto& button = reinterpret_cast<const xcb_input_raw_button_press_event_t&>(event);
        if (button.detail != raw_left_ || is_held_) return;
        const bool is_press = event.event_type == XCB_INPUT_RAW_BUTTON_PRESS;
        // One that is asked about comes once more.
        const bool was_grabbed = (button.full_sequence >= changed_at_) == is_grabbed_;
        if (is_press && was_grabbed) return;
        const auto pointer = ask_pointer();
        if (!pointer) return;
        PointerAction passed = action(is_press ? Kind::press : Kind::release, *pointer, pointer->mask);
        passed.passed_on = true;
        guard_.keeps(passed);
        guard_.answered();
    }

    const XConnection& display_;
    const std::uint8_t input_extension_;
    const std::uint32_t raw_left_;
    PointerGuard& guard_;
    bool has_moved_ = true;
    bool is_grabbed_ = false;
    unsigned changed_at_ = 0;  // the request that made it so
    bool is_held_ = false;     // a press that was kept
};

int milliseconds_until(TimePoint when, const Scope& scope) {
    if (when == Scope::never) return -1;
    const auto left_over = std::chrono::ceil<std::chrono::milliseconds>(when - scope.clock().now());
    return static_cast<int>(std::clamp<std::int64_t>(left_over.count(), 0, 60'000));
}

}

PointerHook::PointerHook(std::unique_ptr<Connection> connection) : connection_(std::move(connection)) {}
PointerHook::~PointerHook() = default;

Result<std::unique_ptr<PointerHook>> PointerHook::open() {
    auto connection = std::make_unique<Connection>(TRY(XConnection::open()));
    auto extension = find_raw_input(connection->display);
    if (!extension) return fail("pointer_unavailable");
    connection->input_extension = *extension;
    // Tried now, so that a refusal is known before the pointer gets to where presses are kept
    if (!take_buttons(connection->display)) return fail("pointer_taken");
    let_go_of_buttons(connection->display);
    connection->display.finish();
    return std::unique_ptr<PointerHook>(new PointerHook(std::move(connection)));
}

Result<> PointerHook::serve(const Scope& scope, PointerGuard& guard) {
    const std::stop_callback on_stop(scope.stop(), [this] { look_again(); });
    MouseWatch mouse(connection_->display, connection_->input_extension, guard);
    TimePoint next_look = TimePoint::min();
    while (scope.check()) {
        TRY(mouse.follow());
        if (mouse.has_moved() && scope.clock().now() >= next_look) {
            mouse.look();
            next_look = scope.clock().now() + between_looks;
            continue;  // more may have come with the answer
        }
        pollfd sources[] = {{::xcb_get_file_descriptor(connection_->display.get()), POLLIN, 0},
                            {connection_->wake.descriptor(), POLLIN, 0}};
        const TimePoint wait_until = mouse.has_moved() ? std::min(next_look, scope.deadline()) : scope.deadline();
        ::poll(sources, std::size(sources), milliseconds_until(wait_until, scope));
        eventfd_t count;
        if (sources[1].revents != 0 && ::eventfd_read(connection_->wake.descriptor(), &count) == 0) mouse.moved();
    }
    return {};
}

void PointerHook::look_again() { ::eventfd_write(connection_->wake.descriptor(), 1); }

}
