#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "platform/system/clipboard.hpp"
#include "platform/system/desktop.hpp"
#include "platform/system/message_box.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

using test::serve_until;

GtkDialog* open_box() {
    GtkDialog* found = nullptr;
    GList* const windows = ::gtk_window_list_toplevels();
    for (GList* next = windows; next; next = next->next)
        if (GTK_IS_MESSAGE_DIALOG(next->data) && ::gtk_widget_get_mapped(GTK_WIDGET(next->data)))
            found = GTK_DIALOG(next->data);
    ::g_list_free(windows);
    return found;
}

const MessageBox question{.kind = MessageBox::Kind::question,
                          .buttons = MessageBox::Buttons::yes_no,
                          .caption = "Tarnivel",
                          .text = "100 % <b>plain</b> text?"};

class Dialogs : public testing::Test {
protected:
    void SetUp() override { test::use_desktop(); }
    TaskPool tasks;
};

TEST_F(Dialogs, AnswerTheMainThreadWhileItsWindowsGoOn) {
    const std::pair<int, MessageAnswer> cases[] = {{GTK_RESPONSE_YES, MessageAnswer::yes},
                                                   {GTK_RESPONSE_NO, MessageAnswer::no},
                                                   {GTK_RESPONSE_DELETE_EVENT, MessageAnswer::no}};
    for (const auto& [response, expected] : cases) {
        int answer_with = response;
        // Runs inside the loop that the box keeps going.
        ::g_timeout_add(
            5,
            [](gpointer data) -> gboolean {
                GtkDialog* const box = open_box();
                if (!box) return G_SOURCE_CONTINUE;
                char* text = nullptr;
                ::g_object_get(box, "text", &text, nullptr);
                EXPECT_EQ(text, question.text);
                ::g_free(text);
                ::gtk_dialog_response(box, *static_cast<int*>(data));
                return G_SOURCE_REMOVE;
            },
            &answer_with);
        EXPECT_EQ(show_message_box(Scope().within(test::patience), question), expected);
        EXPECT_EQ(open_box(), nullptr);
    }
}

TEST_F(Dialogs, AnswerTasksAndEndWithThem) {
    std::atomic<bool> answered = false;
    tasks.start("asks", [&](Scope& scope) {
        EXPECT_EQ(show_message_box(scope, question), MessageAnswer::yes);
        answered = true;
    });
    ASSERT_TRUE(serve_until([] { return open_box() != nullptr; }));
    ::gtk_dialog_response(open_box(), GTK_RESPONSE_YES);
    EXPECT_TRUE(serve_until([&] { return answered.load(); }));

    const Task given_up = tasks.start(
        "gives up", [&](Scope& scope) { EXPECT_EQ(show_message_box(scope, question).error().cause(), cancelled); });
    ASSERT_TRUE(serve_until([] { return open_box() != nullptr; }));
    given_up.request_stop();
    EXPECT_TRUE(serve_until([] { return open_box() == nullptr; }));
}

TEST_F(Dialogs, AreOnlyWrittenDownForAWatcher) {
    const test::TemporaryFolder folder;
    const std::string file = (folder.path() / "journal").string();
    const test::Variable journal("TARNIVEL_SYSTEM_JOURNAL", file);
    EXPECT_EQ(show_message_box(Scope(), question), MessageAnswer::no);
    const test::Variable answer("TARNIVEL_SYSTEM_JOURNAL_ANSWER", "yes");
    EXPECT_EQ(show_message_box(Scope(), question), MessageAnswer::yes);

    const std::string line = R"({"caption":"Tarnivel","kind":"message_box","text":"100 % <b>plain</b> text?"})"
                             "\n";
    EXPECT_EQ(read_file(file), line + line);
}

TEST_F(Dialogs, ShareAPicture) {
    // Two points, red and half of blue
    const std::string png =
        from_any_base64(
            "iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAYAAAD0In+KAAAADklEQVR4nGP4z8AAQg0AD3oDfnfpf5cAAAAASUVORK5CYII=")
            .value();
    ASSERT_TRUE(copy_picture(Scope(), read_png(png).value()));
    GdkPixbuf* const picture = ::gtk_clipboard_wait_for_image(::gtk_clipboard_get(GDK_SELECTION_CLIPBOARD));
    ASSERT_TRUE(picture);
    EXPECT_EQ(::gdk_pixbuf_get_width(picture), 2);
    EXPECT_EQ(::gdk_pixbuf_get_pixels(picture)[0], 255);
    g_object_unref(picture);
}

TEST_F(Dialogs, ShareTheClipboard) {
    ASSERT_TRUE(copy_text(Scope(), "复制 me"));
    EXPECT_EQ(copied_text(Scope().within(test::patience)), "复制 me");
    std::atomic<bool> done = false;
    tasks.start("copies", [&](Scope& scope) {
        EXPECT_EQ(copied_text(scope), "复制 me");
        EXPECT_TRUE(copy_text(scope, ""));
        EXPECT_EQ(copied_text(scope), "");
        done = true;
    });
    EXPECT_TRUE(serve_until([&] { return done.load(); }));
}

}
}
