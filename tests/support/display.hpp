#pragma once
#include <cstdint>
#include <string>

namespace tarnivel::test {

// A virtual screen of its own with a small window manager, on a display number that nobody else has. Both end with
// this object, and with the test program whatever becomes of it.
class Display {
public:
    explicit Display(int width = 1280, int height = 800);
    ~Display();
    Display(const Display&) = delete;

    const std::string& name() const;  // ":7", for the variable DISPLAY

    // Set by name(): whoever runs the tests learns from it which of them wait for windows.
    static inline bool was_asked_for = false;

    // What a player does, at a point of the screen.
    void move_pointer(int x, int y);
    void press(unsigned button = 1);  // 1 is the left one, 3 the right one; 4 and 5 turn the wheel
    void release(unsigned button = 1);
    void click(int x, int y, unsigned button = 1);

    void press_key(unsigned long symbol);  // as X11 names the key
    void release_key(unsigned long symbol);
    void use_keyboard_layout(const std::string& name);  // "ru"
    bool grab_keyboard();                               // as a game does that wants all keys for itself

    void become(int width, int height);  // as when a smaller monitor is the one that is left

    std::uint32_t colour_at(int x, int y);  // 0xRRGGBB, as it is seen

    // Blends transparent windows with what lies below them. Without one they lie on black.
    void start_compositor();
    void stop_compositor();

private:
    void open(int width, int height);
    void close();
    bool has_window_manager();
    void wait_for_compositor(bool there);

    std::string name_;
    int server_ = 0, manager_ = 0, compositor_ = 0;  // their processes
    void* connection_ = nullptr;
};

}
