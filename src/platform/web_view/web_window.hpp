#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "base/core/result.hpp"
#include "platform/system/bounds.hpp"
#include "platform/web_view/geometry.hpp"

namespace tarnivel {

class WebWindow;

struct WindowEvent {
    enum class Kind {
        load_started,
        load_finished,
        load_failed,           // also when an error was the answer; not for a load that another one replaced
        process_ended,         // the page's web process crashed, or used too much memory; the page is loaded again
        process_unresponsive,  // it has owed an answer for some seconds
        page_lost,             // its processes have ended one after the other; it is loaded again all the same
        moved,
        resized,
        scale_changed,
        monitors_changed,  // of the desktop: one has gone, come or got another size
        focused,
        unfocused,
        pressed,  // by the mouse
        close_requested,
        destroyed,
    };
    Kind kind;
    std::string url;            // of the page that loads
    std::string reason;         // why a load failed or a process ended
    int reason_code = 0;        // of a process, as the web view numbers it
    bool refuse_close = false;  // set by a handler of close_requested to keep the window
};
using WindowEventHandler = std::function<void(const WebWindow&, WindowEvent&)>;

struct WindowOptions {
    std::string label;                // the name by which commands, events and permissions know the window
    std::string page = "index.html";  // one of the application's own pages, with its query, or a whole URL
    std::string title;
    LogicalSize size{800, 600};  // of the content, without frame
    std::optional<LogicalSize> minimum_size;
    std::optional<LogicalPosition> position;
    bool centred = false;
    bool resizable = true;
    bool maximisable = true;
    bool decorated = true;
    bool transparent = false;
    bool always_on_top = false;
    bool in_taskbar = true;
    bool takes_focus = true;  // false: neither showing nor clicking it takes the keyboard from another window
    bool visible = true;
    bool click_through = false;
    // The window manager never sees an overlay. Only so does a full-screen game keep its clicks, its focus and its
    // place on the screen while the window is above it.
    bool overlay = false;
    int layer = 0;                     // overlays of a higher one lie above those of a lower one
    std::string icon;                  // PNG; empty: the application's
    std::vector<std::string> scripts;  // run in this order before each own page's scripts, in its top frame only
    std::string web_process =
        "application";            // windows of one name share a process: much less memory, one crash for all
    WindowEventHandler on_event;  // hears everything from the first load on
};

// A handle: copies name the same window, and it may outlive it (then every request fails with "window closed").
// Usable from any thread, and never waits: requests are carried out in the order in which they were made, and the
// questions answer from what is known of the window, earlier requests included.
class WebWindow {
public:
    struct State;
    WebWindow() = default;
    explicit WebWindow(std::shared_ptr<State> state) : state_(std::move(state)) {}

    const std::string& label() const;
    const std::shared_ptr<State>& state() const { return state_; }
    explicit operator bool() const { return state_ != nullptr; }
    bool operator==(const WebWindow&) const = default;

    Result<> show() const;  // never takes the focus
    Result<> hide() const;
    Result<> focus() const;
    Result<> set_minimised(bool on) const;
    Result<> set_maximised(bool on) const;
    Result<> close() const;    // asks the handlers first, as the user's click on the frame does
    Result<> destroy() const;  // doesn't ask

    Result<> set_position(LogicalPosition position) const;
    Result<> set_position(PhysicalPosition position) const;
    Result<> set_size(LogicalSize size) const;
    Result<> set_size(PhysicalSize size) const;
    Result<> set_minimum_size(std::optional<LogicalSize> size) const;
    Result<> set_maximum_size(std::optional<LogicalSize> size) const;
    Result<> centre() const;
    Result<> set_resizable(bool on) const;
    Result<> set_always_on_top(bool on) const;
    // An overlay that isn't always on top goes up and down with this window of another program, just above or below it.
    // The last request counts.
    Result<> stay_above(unsigned long other) const;
    Result<> stay_below(unsigned long other) const;
    Result<> set_takes_focus(bool on) const;
    Result<> set_click_through(bool on) const;
    Result<> set_clickable_areas(
        std::vector<Bounds> areas) const;  // in logical pixels of the page; elsewhere the mouse goes through
    // What a transparent page shows nothing on stays black where no compositor blends windows. There, only these areas
    // of the window exist; none means all of it.
    Result<> set_visible_areas(std::optional<std::vector<Bounds>> areas) const;
    Result<> set_zoom(double factor) const;
    Result<> start_dragging() const;  // moves with the mouse until its button is released

    Result<std::optional<std::vector<Bounds>>> visible_areas() const;
    Result<bool> is_visible() const;
    Result<bool> is_minimised() const;
    Result<bool> is_maximised() const;
    Result<bool> is_focused() const;
    Result<bool> is_always_on_top() const;
    Result<bool> is_click_through() const;
    Result<std::string> title() const;
    Result<double> scale() const;  // physical pixels for each logical one
    Result<double> zoom() const;
    Result<PhysicalPosition> outer_position() const;
    Result<PhysicalSize> outer_size() const;
    Result<PhysicalPosition> inner_position() const;
    Result<PhysicalSize> inner_size() const;
    Result<std::string> url() const;              // of the page that is shown
    Result<unsigned long> native_handle() const;  // the X11 window; fails until the window has been made

    Result<> load(std::string page) const;  // as in WindowOptions
    Result<> show_document(
        std::string html) const;  // in place of a page that couldn't be loaded; may not call commands
    Result<> reload() const;
    Result<> renew_process() const;  // its page begins anew in another web process, and so do those that share it
    Result<> evaluate(std::string script) const;
    // The answers come on the user-interface thread, also when the window goes away before.
    Result<> evaluate(std::string script, std::function<void(Result<Json>)> answered) const;
    // The page as a PNG, or a part of it; only what is on the screen of it.
    Result<> take_picture(std::function<void(Result<std::string>)> answered, std::optional<PageArea> part = {}) const;

    void on_event(WindowEventHandler handler) const;

private:
    std::shared_ptr<State> state_;
};

}
