#include "platform/system/message_box.hpp"
#include <gtk/gtk.h>
#include "platform/system/journal.hpp"
#include "platform/system/linux/ui_thread.hpp"

namespace tarnivel {

namespace {

using Kind = MessageBox::Kind;
using Buttons = MessageBox::Buttons;

constexpr std::pair<MessageAnswer, const char*> answer_names[] = {{MessageAnswer::ok, "ok"},
                                                                  {MessageAnswer::cancel, "cancel"},
                                                                  {MessageAnswer::yes, "yes"},
                                                                  {MessageAnswer::no, "no"}};

MessageAnswer answer_when_closed(Buttons buttons) {
    switch (buttons) {
        case Buttons::ok_cancel:
            return MessageAnswer::cancel;
        case Buttons::yes_no:
            return MessageAnswer::no;
        default:
            return MessageAnswer::ok;
    }
}

MessageAnswer answer_of(int response, Buttons buttons) {
    switch (response) {
        case GTK_RESPONSE_OK:
            return MessageAnswer::ok;
        case GTK_RESPONSE_YES:
            return MessageAnswer::yes;
        default:
            return answer_when_closed(buttons);
    }
}

MessageAnswer write_down(const MessageBox& box) {
    journal::write("message_box", Json::object({{"caption", box.caption}, {"text", box.text}}));
    const auto chosen = journal::chosen_answer();
    for (const auto& [answer, name] : answer_names)
        if (chosen == name) return answer;
    return answer_when_closed(box.buttons);
}

GtkMessageType type_of(Kind kind) {
    switch (kind) {
        case Kind::warning:
            return GTK_MESSAGE_WARNING;
        case Kind::error:
            return GTK_MESSAGE_ERROR;
        case Kind::question:
            return GTK_MESSAGE_QUESTION;
        default:
            return GTK_MESSAGE_INFO;
    }
}

GtkButtonsType type_of(Buttons buttons) {
    switch (buttons) {
        case Buttons::ok_cancel:
            return GTK_BUTTONS_OK_CANCEL;
        case Buttons::yes_no:
            return GTK_BUTTONS_YES_NO;
        default:
            return GTK_BUTTONS_OK;
    }
}

// The open box. Used on the user-interface thread alone, but for the answer once it has finished.
struct OpenBox {
    MessageBox content;
    GtkWidget* dialog = nullptr;
    std::function<void()> finished;
    MessageAnswer answer{};

    void show() {
        dialog = ::gtk_message_dialog_new(nullptr, GtkDialogFlags(0), type_of(content.kind), type_of(content.buttons),
                                          "%s", content.text.c_str());
        ::gtk_window_set_title(GTK_WINDOW(dialog), content.caption.c_str());
        ::gtk_window_set_keep_above(GTK_WINDOW(dialog), true);
        ::gtk_window_set_position(GTK_WINDOW(dialog), GTK_WIN_POS_CENTER);
        ::g_signal_connect(dialog, "response", G_CALLBACK(+[](GtkDialog*, int response, OpenBox* box) {
                               box->answer = answer_of(response, box->content.buttons);
                               box->close();
                               // The waiting task may drop the box as soon as it hears of the answer.
                               const auto tell = std::move(box->finished);
                               tell();
                           }),
                           this);
        ::gtk_window_present(GTK_WINDOW(dialog));
    }
    void close() {
        if (dialog) ::gtk_widget_destroy(std::exchange(dialog, nullptr));
    }
};

}

Result<MessageAnswer> show_message_box(const Scope& scope, const MessageBox& box) {
    if (journal::active()) return write_down(box);
    auto open = std::make_shared<OpenBox>();
    open->content = box;
    TRY(run_on_ui_thread(scope, {.begin =
                                     [open](std::function<void()> finished) {
                                         open->finished = std::move(finished);
                                         open->show();
                                     },
                                 .cancel = [open] { open->close(); }}));
    return open->answer;
}

}
