/*
 * Drives the dialogs and the tray of the application inside a running GTK loop and compares the
 * answers they give. The code under test opens a dialog, a task looks for that dialog among the
 * toplevel windows of GTK and sends it a response, and the answer comes back through a callback or
 * as the result of a blocking call. Each test goes on from step to step by posting to the
 * application, until finish() ends run().
 */
#include "platform/web_view/dialogs.hpp"
#include <gtk/gtk.h>
#include "platform/web_view/tray.hpp"
#include "support/notification_area.hpp"
#include "support/pages/page_test.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::test {

class Dialogs : public PageTest {
protected:
    // The dialog that is open, as the user would find it.
    static GtkWidget* open_dialog() {
        // The caller owns the list but not the widgets in it, so only the list is freed. With
        // several dialogs visible the last in the list is taken, with none the result is null.
        GList* windows = gtk_window_list_toplevels();
        GtkWidget* found = nullptr;
        for (GList* each = windows; each; each = each->next)
            if (GTK_IS_DIALOG(each->data) && gtk_widget_get_visible(GTK_WIDGET(each->data)))
                found = GTK_WIDGET(each->data);
        g_list_free(windows);
        return found;
    }
};

TEST_F(Dialogs, TellWhichButtonWasChosen) {
    std::vector<std::optional<std::size_t>> answers;
    run([&] {
        auto ask = [&](int response) {
            // A %s in the text would ask for an argument that is not there if the text were taken
            // for a printf format.
            show_dialog(*application, MessageDialog{.title = "Close?", .text = "100 %s", .buttons = {"Cancel", "Quit"}},
                        [&](std::optional<std::size_t> button) { answers.push_back(button); });
            // The dialog is looked up when the posted task runs. By then this call of ask has
            // returned, so the task keeps its own copy of response.
            application->post([response] { gtk_dialog_response(GTK_DIALOG(open_dialog()), response); });
        };
        // Response 1 stands for the second button, Quit, and comes back as index 1. Closing the
        // window chooses no button and comes back as nullopt.
        ask(1);
        ask(GTK_RESPONSE_DELETE_EVENT);
        application->post([&] {
            EXPECT_EQ(open_dialog(), nullptr);
            finish("done");
        });
    });
    EXPECT_EQ(answers, (std::vector<std::optional<std::size_t>>{1, std::nullopt}));
}

TEST_F(Dialogs, LetATaskWaitForAPath) {
    TemporaryFolder folder;
    // Declared after folder, so that the thread is joined before the folder is removed.
    std::jthread task;
    run([&] {
        task = std::jthread([&] {
            const FileDialog save{.kind = FileDialog::Kind::save_file,
                                  .title = "Save",
                                  .start_folder = folder.path(),
                                  .file_name = "picture.png"};
            // The toolkit ignores an answer while it still reads the folder, so the user insists.
            auto ask = [&](int response) {
                // On return the result is made first; then the destructor of user requests its
                // stop and joins it, so it answers no later dialog.
                std::jthread user([&](const std::stop_token& answered) {
                    while (!answered.stop_requested())
                        static_cast<void>(application->call(Scope(), [&] {
                            if (GtkWidget* dialog = open_dialog()) gtk_dialog_response(GTK_DIALOG(dialog), response);
                        }));
                });
                return ask_for_path(*application, Scope(), save).value();
            };
            EXPECT_EQ(ask(GTK_RESPONSE_ACCEPT), folder.path() / "picture.png");
            EXPECT_EQ(ask(GTK_RESPONSE_CANCEL), std::nullopt);

            std::stop_source stop;
            // The stop is requested only once the dialog can be seen, so the call is cancelled
            // while it waits, not before it starts.
            std::jthread impatient([&] {
                while (application->call(Scope(), open_dialog) == nullptr) std::this_thread::yield();
                stop.request_stop();
            });
            const Scope scope(system_clock(), stop.get_token());
            EXPECT_EQ(ask_for_path(*application, scope, save).error().text(), cancelled);
            EXPECT_EQ(application->call(Scope(), open_dialog), nullptr) << "it closes with its scope";
            application->post([&] { finish("done"); });
        });
    });
}

TEST_F(Dialogs, TheTrayComesAndGoesWithTheNotificationArea) {
    std::optional<NotificationArea> area;
    std::unique_ptr<Tray> tray;
    std::vector<bool> told;
    // Removes the area if there is one and makes it otherwise. The cast to void gives both arms
    // the same type.
    const auto change_area = [&] { area ? area.reset() : void(area.emplace(display().name())); };
    const auto shown = [&](bool there) {
        told.push_back(there);
        told.size() < 3 ? application->post(change_area) : finish("done");
    };
    run([&] {
        tray = Tray::create(*application, {.tooltip = "Test", .shown = shown}).value();
        application->post(change_area);
    });
    EXPECT_EQ(told, (std::vector{true, false, true}));
    // The callback of the tray refers to told and change_area, which would be destroyed before the
    // tray without this.
    tray.reset();
}

}
