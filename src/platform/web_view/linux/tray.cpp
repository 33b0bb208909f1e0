/*
 * Shows an icon in the notification area with a menu built from TrayItem entries, and passes
 * clicks and choices to the callbacks in TrayOptions. The widgets live in State and are made and
 * changed on the user-interface thread: create waits for that, while later changes are requested
 * without waiting. A choice reads its id from the widget's name, and a change finds its widget by
 * id in items. State is shared, so a change still queued keeps it alive after the Tray has gone.
 */
#include "platform/web_view/tray.hpp"
#include <gtk/gtk.h>
#include <map>
#include "platform/web_view/application_state.hpp"
#include "platform/web_view/linux/images.hpp"

// The toolkit has marked its status icon as outdated without a successor. It is the one that works wherever there is a
// notification area, and the only one that tells a click from opening the menu.
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"

namespace tarnivel {

struct Tray::State {
    State(TrayOptions given, std::shared_ptr<Application::State> owner)
        : options(std::move(given)), application(std::move(owner)) {}
    ~State();

    void build(GtkMenuShell* menu, const std::vector<TrayItem>& items);
    GtkWidget* build(const TrayItem& item);
    void choose(GtkMenuItem* item);
    void click();
    void open_menu(guint button, guint time);
    void tell_shown(GParamSpec*);

    TrayOptions options;
    const std::shared_ptr<Application::State> application;
    // Filled before the Tray exists and only read afterwards, so change can look here without a
    // lock or a switch of threads.
    std::set<std::string, std::less<>> ids;  // for any thread; fixed once made

    Ref<GtkStatusIcon> icon;
    Ref<GtkWidget> menu;
    std::map<std::string, GtkMenuItem*, std::less<>> items;
    bool updating = false;  // a tick that the program sets isn't the user's choice
};

namespace {
void collect(const std::vector<TrayItem>& items, std::set<std::string, std::less<>>& ids) {
    for (const TrayItem& item : items) {
        if (!item.id.empty()) ids.insert(item.id);
        collect(item.items, ids);
    }
}
}

Tray::State::~State() {
    if (icon) {
        // The handlers hold a bare pointer to this State, so they must go before it does, even if
        // something else still holds the icon.
        g_signal_handlers_disconnect_by_data(icon, this);
        gtk_status_icon_set_visible(icon, FALSE);
    }
    if (menu) gtk_widget_destroy(menu);
}

// The two build functions call each other, one level of submenus at a time.
void Tray::State::build(GtkMenuShell* shell, const std::vector<TrayItem>& entries) {
    for (const TrayItem& entry : entries) gtk_menu_shell_append(shell, build(entry));
}

GtkWidget* Tray::State::build(const TrayItem& entry) {
    if (entry.kind == TrayItem::Kind::separator) return gtk_separator_menu_item_new();
    GtkWidget* item = entry.kind == TrayItem::Kind::check ? gtk_check_menu_item_new_with_label(entry.text.c_str())
                                                          : gtk_menu_item_new_with_label(entry.text.c_str());
    // Must come before the handler is connected: setting a tick emits "activate", which would
    // reach the program as a choice by the user.
    if (entry.kind == TrayItem::Kind::check) gtk_check_menu_item_set_active(GTK_CHECK_MENU_ITEM(item), entry.checked);
    gtk_widget_set_sensitive(item, entry.enabled);
    gtk_widget_set_name(item, entry.id.c_str());
    // With a repeated id the first item stays in the map, so later changes reach that one, though
    // both report the id when chosen.
    items.emplace(entry.id, GTK_MENU_ITEM(item));
    if (entry.kind == TrayItem::Kind::submenu) {
        GtkWidget* inner = gtk_menu_new();
        build(GTK_MENU_SHELL(inner), entry.items);
        gtk_menu_item_set_submenu(GTK_MENU_ITEM(item), inner);
    } else {
        // Connected for plain and check items alone; opening a submenu is no choice.
        g_signal_connect(item, "activate", G_CALLBACK(+[](GtkMenuItem* chosen, State* self) { self->choose(chosen); }),
                         this);
    }
    return item;
}

void Tray::State::choose(GtkMenuItem* item) {
    if (updating) return;
    std::string id = gtk_widget_get_name(GTK_WIDGET(item));
    // An exception must not pass through the toolkit's C code that called this handler, so guarded
    // catches and reports it.
    if (options.chosen) guarded([&] { options.chosen(id); });
}

void Tray::State::click() {
    if (options.clicked) guarded(options.clicked);
}

void Tray::State::open_menu(guint button, guint time) {
    // Comes before the popup so that the program can still update the menu: on this thread a
    // request made by set_text and its like runs at once while the queue is open.
    if (options.menu_opening) guarded(options.menu_opening);
    gtk_menu_popup(GTK_MENU(menu.get()), nullptr, nullptr, gtk_status_icon_position_menu, icon.get(), button, time);
}

void Tray::State::tell_shown(GParamSpec*) {
    if (options.shown) guarded([&] { options.shown(gtk_status_icon_is_embedded(icon)); });
}

Tray::Tray(std::shared_ptr<State> state) : state_(std::move(state)) {}

Tray::~Tray() {
    // Its parts belong to the user-interface thread, whichever thread lets go of it.
    auto application = state_->application;
    // The local share of the application keeps its queue alive during this call, because State may
    // let go of the last other one when it is reset here.
    application->ui.request([state = std::move(state_)]() mutable { state.reset(); });
}

Result<std::unique_ptr<Tray>> Tray::create(Application& application, TrayOptions options) {
    auto state = std::make_shared<State>(std::move(options), application.state().shared_from_this());
    collect(state->options.menu, state->ids);
    // The work may capture locals by reference because call doesn't return while it runs. If call
    // returns a failure, the work never began, and State goes away without icon or menu.
    TRY(application.call(Scope(), [&] {
        // A new menu has a floating reference that belongs to nobody; sinking it makes it one that
        // State can own.
        state->menu = Ref<GtkWidget>::take(GTK_WIDGET(g_object_ref_sink(gtk_menu_new())));
        state->build(GTK_MENU_SHELL(state->menu.get()), state->options.menu);
        gtk_widget_show_all(state->menu);

        state->icon = Ref<GtkStatusIcon>::take(gtk_status_icon_new());
        const std::string& image = state->options.icon.empty() ? application.options().icon : state->options.icon;
        // The desktop shows no icon without an image, and then nothing could be clicked.
        if (auto pixels = read_image(image))
            gtk_status_icon_set_from_pixbuf(state->icon, pixels);
        else
            gtk_status_icon_set_from_icon_name(state->icon, "application-x-executable");
        gtk_status_icon_set_tooltip_text(state->icon, state->options.tooltip.c_str());
        connect<&State::click>(state->icon, "activate", state.get());
        connect<&State::open_menu>(state->icon, "popup-menu", state.get());
        connect<&State::tell_shown>(state->icon, "notify::embedded", state.get());
    }));
    return std::unique_ptr<Tray>(new Tray(std::move(state)));
}

Result<> Tray::change(std::string_view id, std::function<void(void* item)> act) {
    // An unknown id is reported at once, on any thread. Success says that the id is known, not
    // that the change has been made yet.
    if (!state_->ids.contains(id)) return fail(fmt::format("no tray item {}", id));
    state_->application->ui.request([state = state_, id = std::string(id), act = std::move(act)] {
        // A changed tick emits "activate" before act returns, and choose ignores it while this is
        // set. A plain flag is enough, as both run on the user-interface thread.
        state->updating = true;
        act(state->items.find(id)->second);
        state->updating = false;
    });
    return {};
}

Result<> Tray::set_text(std::string_view id, std::string text) {
    return change(id, [text](void* item) { gtk_menu_item_set_label(GTK_MENU_ITEM(item), text.c_str()); });
}
Result<> Tray::set_checked(std::string_view id, bool on) {
    return change(id, [on](void* item) {
        // For an item of another kind the request does nothing, and the caller isn't told.
        if (GTK_IS_CHECK_MENU_ITEM(item)) gtk_check_menu_item_set_active(GTK_CHECK_MENU_ITEM(item), on);
    });
}
Result<> Tray::set_enabled(std::string_view id, bool on) {
    return change(id, [on](void* item) { gtk_widget_set_sensitive(GTK_WIDGET(item), on); });
}

}
