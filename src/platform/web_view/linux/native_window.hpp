#pragma once
#include <gtk/gtk.h>
#include <cmath>
#include <optional>
#include "platform/web_view/linux/page_view.hpp"
#include "platform/web_view/linux/text_scale.hpp"

namespace tarnivel {

// A window on the X display. Belongs to the user-interface thread; WebWindow is the handle that others have.
class NativeWindow {
public:
    explicit NativeWindow(WebWindow::State& state);
    ~NativeWindow();
    NativeWindow(const NativeWindow&) = delete;

    PageView& page() { return page_; }
    GtkWindow* toplevel() const { return window_; }

    void show();
    void hide();
    void focus();
    void minimise(bool on);
    void maximise(bool on);
    void ask_to_close();
    void disappear();  // at once, while the object itself still waits for its end

    void move(PhysicalPosition position);
    void resize(PhysicalSize size);
    void centre();
    void set_minimum_size(std::optional<LogicalSize> size);
    void set_maximum_size(std::optional<LogicalSize> size);
    void set_resizable(bool on);
    void set_always_on_top(bool on);
    void restack();
    void set_takes_focus(bool on);
    void set_click_through(bool on);
    void set_clickable_areas(const std::vector<Bounds>& areas);
    void cut_to_visible_areas();
    void start_dragging();
    void follow_page_scale();  // a page keeps its room: its window grows with it

private:
    unsigned long owner_of_keyboard() const;
    void return_keyboard();
    void add_page();
    void lay_out();
    void keep_page_awake();
    void apply_size_limits();
    void set_input_region(cairo_region_t* region);
    void keep_place();
    void note_geometry();
    void follow_pointer(double x, double y);
    void finish_dragging();
    // The toolkit counts in pixels of its own: several of the screen, and several for one of a page.
    int toolkit_scale() const { return gtk_widget_get_scale_factor(GTK_WIDGET(window_.get())); }
    double page_scale() const { return text_scale() * state_.enlargement(); }
    double scale() const { return toolkit_scale() * page_scale(); }
    int physical(double logical) const { return int(std::lround(logical * scale())); }
    int pixels(double logical) const { return std::max(1, int(std::lround(logical * page_scale()))); }
    GdkWindow* surface() const { return gtk_widget_get_window(GTK_WIDGET(window_.get())); }

    void on_compositor();
    void on_monitors();
    gboolean on_delete(GdkEvent*);
    gboolean on_configure(GdkEvent*);
    gboolean on_state(GdkEventWindowState* event);
    gboolean on_focus(GdkEventFocus* event);
    gboolean on_press(GdkEventButton* event);
    gboolean on_motion(GdkEventMotion* event);
    gboolean on_release(GdkEventButton* event);
    void on_scale(GParamSpec*);
    void on_text_scale(GParamSpec*) { follow_page_scale(); }

    WebWindow::State& state_;
    Ref<GtkWindow> window_;
    PageView page_;

    LogicalSize size_;
    std::optional<LogicalSize> minimum_size_, maximum_size_;
    bool resizable_ = true;
    unsigned long keyboard_from_ = 0;  // the window that had it before this overlay took it
    bool placed_ = false;              // has a position of its own, which hiding must not lose
    PhysicalPosition place_;           // where it was put last
    WindowFacts reported_;
    struct Grip {
        double x, y;  // of the pointer, from the window's corner
    };
    Grip pressed_{};            // where the left button went down last
    std::optional<Grip> drag_;  // while the player drags the window by it
};

}
