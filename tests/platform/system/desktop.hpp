#pragma once
#include <gtk/gtk.h>
#include <functional>
#include <string>

namespace tarnivel::test {

// A virtual screen for all tests of this program, because the toolkit can't change its display. The first call on the
// main thread sets the toolkit up.
void use_desktop();

// Serves the windows until the test holds; false after 10 s.
bool serve_until(const std::function<bool()>& test);

// A window of this program as the application makes them; closed with this object.
class OwnWindow {
public:
    explicit OwnWindow(const std::string& title);
    ~OwnWindow();
    OwnWindow(const OwnWindow&) = delete;
    GtkWindow* get() const { return window_; }
    std::uint64_t id() const;

private:
    GtkWindow* window_;
};

}
