#include <webkit2/webkit2.h>

// The least that a program with a page costs, for the comparison with Tarnivel.
int main() {
    gtk_init(nullptr, nullptr);
    GtkWidget* window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    GtkWidget* view = webkit_web_view_new();
    gtk_window_set_default_size(GTK_WINDOW(window), 1280, 800);
    gtk_container_add(GTK_CONTAINER(window), view);
    webkit_web_view_load_html(WEBKIT_WEB_VIEW(view), "<body style='background: #1f4f9f'>Page", nullptr);
    gtk_widget_show_all(window);
    gtk_main();
}
