#include "platform/system/clipboard.hpp"
#include <gtk/gtk.h>
#include "platform/system/linux/ui_thread.hpp"
#include "platform/system/shell.hpp"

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

Result<> copy_file(const Scope& scope, const std::filesystem::path& file) {
    const auto offer = [url = file_url(file)](const std::function<void()>& finished) {
        // File managers want to know besides that it is to be copied, not moved.
        enum Form : guint { as_address, as_copied_file };
        char address[] = "text/uri-list", copied_file[] = "x-special/gnome-copied-files";
        const GtkTargetEntry forms[] = {{address, 0, as_address}, {copied_file, 0, as_copied_file}};
        const auto give = [](GtkClipboard*, GtkSelectionData* wanted, guint form, gpointer data) {
            const auto& text = *static_cast<std::string*>(data);
            const std::string given = form == as_address ? text + "\r\n" : "copy\n" + text;
            ::gtk_selection_data_set(wanted, ::gtk_selection_data_get_target(wanted), 8,
                                     reinterpret_cast<const guchar*>(given.data()), static_cast<gint>(given.size()));
        };
        const auto forget = [](GtkClipboard*, gpointer data) { delete static_cast<std::string*>(data); };
        auto held = std::make_unique<std::string>(url);
        if (::gtk_clipboard_set_with_data(clipboard(), forms, std::size(forms), give, forget, held.get()))
            static_cast<void>(held.release());
        finished();
    };
    return run_on_ui_thread(scope, {.begin = offer, .cancel = {}});
}

Result<> copy_picture(const Scope& scope, const RgbaPicture& picture) {
    constexpr int point = 4;
    const auto width = static_cast<int>(picture.width), height = static_cast<int>(picture.height);
    GBytes* const pixels = ::g_bytes_new(picture.pixels.data(), picture.pixels.size());
    const std::shared_ptr<GdkPixbuf> offered(
        ::gdk_pixbuf_new_from_bytes(pixels, GDK_COLORSPACE_RGB, TRUE, 8, width, height, width * point),
        [](GdkPixbuf* held) { g_object_unref(held); });
    ::g_bytes_unref(pixels);
    return run_on_ui_thread(scope, {.begin =
                                        [offered](const std::function<void()>& finished) {
                                            ::gtk_clipboard_set_image(clipboard(), offered.get());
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
