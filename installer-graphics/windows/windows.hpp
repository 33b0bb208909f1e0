#pragma once
#include <cairo.h>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

// An installer's windows, in memory: enough of them for a library that gives them another look, and for pictures of it.
namespace tarnivel::installer {

struct Rect {
    int left = 0, top = 0, right = 0, bottom = 0;
    int width() const { return right - left; }
    int height() const { return bottom - top; }
    Rect moved(int x, int y) const { return {left + x, top + y, right + x, bottom + y}; }
    bool operator==(const Rect&) const = default;
};

struct Font {
    std::string family = "Sans";
    double pixels = 13;
    bool is_bold = false;
};

enum class Message {
    erase_background,  // these two draw into the event's canvas
    paint,
    mouse_move,
    mouse_leave,
    button_down,  // of the mouse, the left one
    button_up,
    key_down,
    key_up,
    got_focus,
    lost_focus,
    state_changed,  // it is enabled, checked or pushed, or no longer, or its text is another
    timer
};
struct Event {
    Message message;
    cairo_t* canvas = nullptr;
    unsigned value = 0;  // the key's or the timer's number
};
inline constexpr unsigned space_key = 0x20;

class Window;

// What stands before a window's own answer to its messages. It belongs to the window.
class MessageHandler {
public:
    virtual ~MessageHandler() = default;
    virtual void handle(const Event& event) = 0;

protected:
    explicit MessageHandler(Window& window) : window_(window) {}
    void pass_on(const Event& event);  // to who answered before
    Window& window_;
};

using WindowHandle = std::uintptr_t;  // 0 is none

class Window {
public:
    enum class Kind { plain, button, check_box };
    struct Options {
        Kind kind = Kind::plain;
        WindowHandle parent = 0;
        Rect place;  // in its parent, else on the desktop
        std::string text;
        std::optional<Font> font = Font();
        bool visible = true;
        std::function<void()> clicked;
    };
    static Window& create(Options options);
    static Window* find(WindowHandle handle);  // null once it has gone
    void destroy();                            // with all that lies in it

    WindowHandle handle() const { return handle_; }
    const std::string& text() const { return options_.text; }
    const std::optional<Font>& font() const { return options_.font; }

    Rect place() const { return options_.place; }
    void set_place(const Rect& place) { options_.place = place; }
    void set_round_corners(int size) { corner_size_ = size; }  // what lies outside them isn't there
    Rect client() const { return {0, 0, place().width(), place().height()}; }
    Rect place_in(const Window& other) const;

    bool is_visible() const { return options_.visible; }
    bool is_enabled() const { return enabled_; }
    bool is_checked() const { return checked_; }
    bool is_pushed() const { return pushed_; }
    bool has_focus() const;
    void show(bool on) { options_.visible = on; }
    void enable(bool on) { change(enabled_, on); }
    void check(bool on) { change(checked_, on); }
    void set_text(std::string text);
    void take_focus();

    template <class Handler>
    Handler* handler() const {
        for (const auto& handler : handlers_)
            if (auto* found = dynamic_cast<Handler*>(handler.get())) return found;
        return nullptr;
    }
    void add_handler(std::unique_ptr<MessageHandler> handler) { handlers_.push_back(std::move(handler)); }
    void send(const Event& event);

    // Which part has to be drawn again; nothing once it has been.
    void invalidate(const Rect& part);
    void invalidate() { invalidate(client()); }
    const std::optional<Rect>& invalid() const { return invalid_; }
    void print(cairo_t* canvas);  // with the visible windows in it, whether or not it is visible itself

    void set_timer(unsigned id, unsigned period_ms);
    void stop_timer(unsigned id) { timers_.erase(id); }

private:
    friend class MessageHandler;
    friend void let_time_pass(unsigned ms);
    struct Timer {
        unsigned period_ms = 0;
        std::uint64_t due_ms = 0;
    };

    Window(WindowHandle handle, Options options) : handle_(handle), options_(std::move(options)) {}
    void send_below(std::size_t handlers, const Event& event);
    void answer(const Event& event);  // as a window of its kind does by itself
    void change(bool& state, bool on);
    void click();
    std::vector<Window*> children() const;

    const WindowHandle handle_;
    Options options_;
    bool enabled_ = true, checked_ = false, pushed_ = false;
    int corner_size_ = 0;
    std::optional<Rect> invalid_;
    std::vector<std::unique_ptr<MessageHandler>> handlers_;  // the last one is asked first
    std::map<unsigned, Timer> timers_;
};

// What all windows share
struct Desktop {
    std::optional<Rect> work_area = Rect{0, 0, 1920, 1040};
    unsigned dpi = 96;  // 0 when it can't be told
    bool animates = true;
    bool shows_focus = true;  // not while only the mouse is used
    std::uint64_t now_ms = 1;
    WindowHandle focused = 0;
};
Desktop& desktop();
void let_time_pass(unsigned ms);  // timers get their messages meanwhile

}
