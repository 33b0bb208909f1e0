#include "platform/tracker/tracker.hpp"
#include <gmock/gmock.h>
#include <unistd.h>
#include "platform/system/linux/x_connection.hpp"
#include "support/display.hpp"
#include "support/patience.hpp"

namespace tarnivel {
namespace {

// A window as the League client might open it.
class ClientWindow {
public:
    explicit ClientWindow(std::string_view title) : id_(::xcb_generate_id(display_.get())) {
        ::xcb_create_window(display_.get(), XCB_COPY_FROM_PARENT, id_, display_.root(), 10, 10, 300, 200, 0,
                            XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, 0, nullptr);
        const char* names[] = {"_NET_WM_PID", "WM_STATE"};
        const auto atoms = display_.atoms(names);
        const auto pid = static_cast<std::uint32_t>(::getpid());
        ::xcb_change_property(display_.get(), XCB_PROP_MODE_REPLACE, id_, atoms[0], XCB_ATOM_CARDINAL, 32, 1, &pid);
        ::xcb_change_property(display_.get(), XCB_PROP_MODE_REPLACE, id_, XCB_ATOM_WM_NAME, XCB_ATOM_STRING, 8,
                              static_cast<std::uint32_t>(title.size()), title.data());
        ::xcb_map_window(display_.get(), id_);
        // The test's window manager may sleep on a request that it has read already; anything new wakes it.
        while (!Property(display_, ask_property(display_, id_, atoms[1])).exists()) {
            ::xcb_change_property(display_.get(), XCB_PROP_MODE_REPLACE, display_.root(), atoms[0], XCB_ATOM_CARDINAL,
                                  32, 1, &pid);
            std::this_thread::sleep_for(1ms);
        }
    }
    ~ClientWindow() {
        ::xcb_destroy_window(display_.get(), id_);
        display_.finish();
    }
    void resize(std::uint32_t width) {
        ::xcb_configure_window(display_.get(), id_, XCB_CONFIG_WINDOW_WIDTH, &width);
        display_.finish();
    }
    std::string handle() const { return fmt::format("{:#x}", id_); }

private:
    XConnection display_ = XConnection::open().value();
    xcb_window_t id_;
};

struct TrackerTest : testing::Test {
    static void SetUpTestSuite() {
        static const test::Display display;
        setenv("DISPLAY", display.name().c_str(), 1);
    }
    TaskPool tasks;
    Queue<NativeEvent> events;

    std::unique_ptr<Tracker> follow(TargetProfile profile = {}) {
        return Tracker::start(
                   tasks, [this](const NativeEvent& event) { events.offer(event); }, std::move(profile))
            .value();
    }
    // The next event of this kind; a new window also gets the focus at some time.
    NativeEvent next(std::string_view kind) {
        for (;;) {
            auto event = events.pop(Scope().within(test::patience));
            if (!event) return {.reason = "nothing"};
            if (event->kind == kind) return *event;
        }
    }
};

TEST_F(TrackerTest, FollowsAWindowFromItsAppearanceToItsEnd) {
    const auto tracker = follow();
    auto window = std::make_unique<ClientWindow>("League of Legends");
    const NativeEvent found = next("target-found");
    ASSERT_TRUE(found.target) << found.reason;
    EXPECT_EQ(found.target->handle, window->handle());
    EXPECT_EQ(found.target->kind, "title_match");

    window->resize(400);
    const NativeEvent resized = next("target-bounds-changed");
    ASSERT_TRUE(resized.target) << resized.reason;
    EXPECT_EQ(resized.target->bounds.width, 400);
    EXPECT_EQ(resized.previous_target->bounds.width, 300);

    window.reset();
    const NativeEvent lost = next("target-lost");
    ASSERT_TRUE(lost.previous_target) << lost.reason;
    EXPECT_FALSE(lost.next_target);
}

TEST_F(TrackerTest, TurnsToAnotherWindowWithItsProfile) {
    const ClientWindow client("League of Legends"), game("League of Legends (TM) Client");
    const auto tracker = follow({.kinds = {"title_match"}});
    EXPECT_EQ(next("target-found").target->handle, client.handle());
    EXPECT_TRUE(tracker->update_tracker_profile({.kinds = {"game"}}));
    const NativeEvent lost = next("target-lost");
    EXPECT_EQ(lost.reason, "profile_update:switch");
    EXPECT_EQ(lost.next_target->handle, game.handle());
    EXPECT_EQ(next("target-found").target->handle, game.handle());
}

TEST_F(TrackerTest, LooksAgainWhenAsked) {
    EXPECT_EQ(Tracker::start(tasks, [](const NativeEvent&) {}, {}, {.min_width = -1}).error().text(),
              "Invalid tracker options: min_width/min_height must be >= 0");

    const ClientWindow client("League of Legends");
    const auto tracker = follow();
    const NativeEvent found = next("target-found");
    ASSERT_TRUE(found.target) << found.reason;
    EXPECT_TRUE(test::eventually([&] { return game_window_is_foreground(*found.target); }))
        << "a new window gets the focus at some time";
    EXPECT_TRUE(tracker->request_tracker_refresh("asked"));
    ASSERT_TRUE(test::eventually([&] { return tracker->scan_diagnostics().reason == "asked"; }));
    const ScanDiagnostics diagnostics = tracker->scan_diagnostics();
    EXPECT_EQ(diagnostics.accepted, 1u);
    EXPECT_THAT(diagnostics.entries, testing::Contains(testing::StartsWith("reason=candidate;title=League of")));
}

TEST(TargetEvents, TellWhatHasChanged) {
    const WindowInfo window{.handle = "0x1", .title = "a"};
    WindowInfo moved = window, other = window, renamed = window;
    moved.bounds.x = 1;
    moved.is_minimized = true;
    other.handle = "0x2";
    renamed.title = "b";
    const auto told = [](const std::optional<WindowInfo>& before, const std::optional<WindowInfo>& now) {
        std::string text;
        for (const NativeEvent& event : target_events(before, now, "r")) text += event.kind + " " + event.reason + ",";
        return text;
    };
    EXPECT_EQ(told({}, {}), "");
    EXPECT_EQ(told({}, window), "target-found r,");
    EXPECT_EQ(told(window, {}), "target-lost r,");
    EXPECT_EQ(told(window, other), "target-lost r:switch,target-found r,");
    EXPECT_EQ(told(window, moved), "target-bounds-changed r,target-focus-changed r,");
    EXPECT_EQ(told(window, renamed), "");
}

}
}
