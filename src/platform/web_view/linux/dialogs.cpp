/*
 * Shows file and message dialogs with GTK on the user-interface thread, without a nested main
 * loop. run() ties the answer to a dialog's response signal and ends the dialog afterwards.
 * show_dialog() posts the work and returns, while ask_for_path() blocks its own thread on a signal
 * that the answer raises. While the journal is active, message dialogs are written there and
 * answered from it instead of being shown.
 */
#include "platform/web_view/dialogs.hpp"
#include <gtk/gtk.h>
#include "platform/system/journal.hpp"
#include "platform/web_view/application_state.hpp"
#include "platform/web_view/linux/gobject.hpp"
#include "platform/web_view/linux/native_window.hpp"

namespace tarnivel {

namespace {
// Null when there is no window or its native part doesn't exist; the dialog then has no parent.
GtkWindow* native_window(const WebWindow& window) {
    auto state = window.state();
    return state && state->native ? state->native->toplevel() : nullptr;
}

// Shows a dialog without holding up the thread. The answer is read from its response once, then the dialog ends.
void run(GtkWidget* dialog, std::function<void(int response)> answered) {
    auto respond = [](GtkDialog* self, int response, void* kept) {
        // Taking the function out makes any further response find it empty and return. It runs
        // before the dialog is hidden, so it can still read the choice from the widget.
        auto answer = std::exchange(*static_cast<std::function<void(int)>*>(kept), nullptr);
        if (!answer) return;
        guarded([&] { answer(response); });
        // A file chooser that ends while it reads a folder trips over its own queued work; that runs before this. The
        // toolkit may have ended the dialog itself by then, when its frame was closed.
        gtk_widget_hide(GTK_WIDGET(self));
        auto end = [](void* ended) -> gboolean {
            gtk_widget_destroy(static_cast<GtkWidget*>(ended));
            return G_SOURCE_REMOVE;
        };
        // The extra reference keeps the object valid until the idle work ran, even if the toolkit
        // destroyed the widget first; g_object_unref then gives it back.
        g_idle_add_full(G_PRIORITY_LOW, end, g_object_ref(self), g_object_unref);
    };
    // The signal connection owns the function on the heap, and this deletes it when the connection
    // goes, at the latest with the dialog.
    auto forget = [](void* kept, GClosure*) { delete static_cast<std::function<void(int)>*>(kept); };
    auto* kept = new std::function<void(int)>(std::move(answered));
    g_signal_connect_data(dialog, "response", G_CALLBACK(+respond), kept, forget, GConnectFlags(0));
    gtk_window_present(GTK_WINDOW(dialog));
}

GtkWidget* create_dialog(const FileDialog& asked) {
    using Kind = FileDialog::Kind;
    auto action = asked.kind == Kind::open_file     ? GTK_FILE_CHOOSER_ACTION_OPEN
                  : asked.kind == Kind::open_folder ? GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER
                                                    : GTK_FILE_CHOOSER_ACTION_SAVE;
    // The toolkit's own texts, in the desktop's language.
    const char* accept = g_dgettext("gtk30", asked.kind == Kind::save_file ? "_Save" : "_Open");
    GtkWidget* dialog = gtk_file_chooser_dialog_new(asked.title.c_str(), native_window(asked.parent), action,
                                                    g_dgettext("gtk30", "_Cancel"), GTK_RESPONSE_CANCEL, accept,
                                                    GTK_RESPONSE_ACCEPT, nullptr);
    GtkFileChooser* chooser = GTK_FILE_CHOOSER(dialog);
    gtk_window_set_modal(GTK_WINDOW(dialog), TRUE);
    gtk_dialog_set_default_response(GTK_DIALOG(dialog), GTK_RESPONSE_ACCEPT);
    // When saving over an existing file, the accepting response comes only after the user agreed
    // to replace it.
    gtk_file_chooser_set_do_overwrite_confirmation(chooser, TRUE);
    if (!asked.start_folder.empty()) gtk_file_chooser_set_current_folder(chooser, asked.start_folder.c_str());
    // GTK allows a suggested name only in the saving mode.
    if (asked.kind == Kind::save_file) gtk_file_chooser_set_current_name(chooser, asked.file_name.c_str());
    for (const FileDialog::Filter& filter : asked.filters) {
        GtkFileFilter* native = gtk_file_filter_new();
        gtk_file_filter_set_name(native, filter.name.c_str());
        for (const std::string& extension : filter.extensions)
            gtk_file_filter_add_pattern(native, ("*." + extension).c_str());
        // The chooser takes over the new filter's floating reference, so nothing is released here.
        // "png" has become the pattern "*.png".
        gtk_file_chooser_add_filter(chooser, native);
    }
    return dialog;
}

std::optional<std::filesystem::path> chosen_path(GtkWidget* dialog, int response) {
    // Cancelling and closing the frame both end here as no path. An accepted choice can lack one
    // too, when it isn't a local file.
    if (response != GTK_RESPONSE_ACCEPT) return {};
    char* path = gtk_file_chooser_get_filename(GTK_FILE_CHOOSER(dialog));
    if (!path) return {};
    return take_text(path);
}

GtkWidget* show_now(const FileDialog& asked, PathAnswer answered) {
    GtkWidget* dialog = create_dialog(asked);
    // The plain pointer is good enough, as the function runs inside the dialog's own response
    // signal.
    run(dialog, [dialog, answered = std::move(answered)](int response) { answered(chosen_path(dialog, response)); });
    return dialog;
}
}

void show_dialog(Application& application, FileDialog dialog, PathAnswer answered) {
    application.post([dialog = std::move(dialog), answered = std::move(answered)] { show_now(dialog, answered); });
}

Result<std::optional<std::filesystem::path>> ask_for_path(Application& application, const Scope& scope,
                                                          FileDialog dialog) {
    // Waiting would stop the very loop that has to deliver the response.
    if (application.on_ui_thread()) return fail("the user-interface thread can't wait for a dialog");
    struct Answer {
        Signal given;
        std::optional<std::filesystem::path> path;
        GtkWidget* dialog = nullptr;  // while it is open; on the user-interface thread alone
    };
    // Shared with the callback, because the dialog may answer after this function has returned on
    // an ended scope.
    auto answer = std::make_shared<Answer>();
    // Returns once the dialog is shown, not when it is answered. The response comes later from the
    // main loop, so it can't clear the pointer before it is set.
    TRY(application.call(scope, [&] {
        answer->dialog = show_now(dialog, [answer](std::optional<std::filesystem::path> path) {
            answer->dialog = nullptr;
            answer->path = std::move(path);
            // Raised last, since the waiting thread reads the path as soon as it wakes.
            answer->given.raise();
        });
    }));
    if (auto waited = answer->given.wait(scope); !waited) {
        // The user may answer before this runs; the pointer is null then and nothing happens.
        // Otherwise the cancelling response takes the usual way through run(), which closes the
        // dialog. The caller gets the scope's error in both cases.
        application.post([answer] {
            if (answer->dialog) gtk_dialog_response(GTK_DIALOG(answer->dialog), GTK_RESPONSE_CANCEL);
        });
        return std::unexpected(waited.error());
    }
    return std::move(answer->path);
}

namespace {
std::optional<std::size_t> write_down(const MessageDialog& asked) {
    journal::write("message_dialog",
                   Json::object({{"title", asked.title}, {"text", asked.text}, {"buttons", asked.buttons}}));
    // The journal names a button by its text: with "No" and "Yes", the answer "Yes" gives 1. A
    // text that no button has counts as a closed dialog.
    auto chosen = std::ranges::find(asked.buttons, journal::chosen_answer().value_or(""));
    if (chosen == asked.buttons.end()) return {};
    return std::size_t(chosen - asked.buttons.begin());
}
}

void show_dialog(Application& application, MessageDialog asked, ButtonAnswer answered) {
    application.post([asked = std::move(asked), answered = std::move(answered)] {
        if (journal::active()) return answered(write_down(asked));
        // Indexed by MessageDialog::Kind, so both must keep the same order.
        static constexpr GtkMessageType types[] = {GTK_MESSAGE_INFO, GTK_MESSAGE_WARNING, GTK_MESSAGE_ERROR,
                                                   GTK_MESSAGE_QUESTION};
        // The text goes through "%s" because GTK expects a format here, and a percent sign in it
        // would be read as one.
        GtkWidget* dialog = gtk_message_dialog_new(native_window(asked.parent), GTK_DIALOG_MODAL,
                                                   types[int(asked.kind)], GTK_BUTTONS_NONE, "%s", asked.text.c_str());
        gtk_window_set_title(GTK_WINDOW(dialog), asked.title.c_str());
        int count = int(asked.buttons.size());
        // Each button's index is its response number. GTK's own responses are negative, such as
        // the one for a closed frame, so below zero means that no button was chosen.
        for (int i = 0; i < count; ++i)
            gtk_dialog_add_button(GTK_DIALOG(dialog), asked.buttons[std::size_t(i)].c_str(), i);
        gtk_dialog_set_default_response(GTK_DIALOG(dialog), count - 1);
        run(dialog,
            [answered](int response) { answered(response < 0 ? std::nullopt : std::optional(std::size_t(response))); });
    });
}

}
