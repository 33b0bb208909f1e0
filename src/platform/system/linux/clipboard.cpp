#include "platform/system/clipboard.hpp"
#include <gtk/gtk.h>
#include "platform/system/linux/ui_thread.hpp"

namespace tarnivel {

namespace {

GtkClipboard* clipboard() { return ::gtk_clipboard_get(GDK_SELECTION_CLIPBOARD); }

struct Request {
    std::string text;
    std::function<void()> finished;
};

}

Result<> copy_text(const Scope& scope, std::string_view text) {
    return run_on_ui_thread(scope, {.begin =
                                        [text = std::string(text)](const std::function<void()>& finished) {
                                            ::gtk_clipboard_set_text(clipboard(), text.data(),
                                                                     static_cast<int>(text.size()));
                                            finished();
                                        },
                                    .cancel = {}});
}

Result<std::string> copied_text(const Scope& scope) {
    auto request = std::make_shared<Request>();
    TRY(run_on_ui_thread(scope, {.begin =
                                     [request](std::function<void()> finished) {
                                         request->finished = std::move(finished);
                                         // The answer may come after this call has given up, so it has a share of the
                                         // request.
                                         const auto take = [](GtkClipboard*, const char* text, gpointer data) {
                                             const std::unique_ptr<std::shared_ptr<Request>> held(
                                                 static_cast<std::shared_ptr<Request>*>(data));
                                             Request& asked = **held;
                                             if (text) asked.text = text;
                                             asked.finished();
                                         };
                                         ::gtk_clipboard_request_text(clipboard(), take,
                                                                      new std::shared_ptr<Request>(request));
                                     },
                                 .cancel = {}}));
    return request->text;
}

}
