/*
 * Checks that window places reach the settings without a write for each step of a drag, and come
 * back from them. A remembered place is in the store's cache at once, while a background task
 * writes it to the "windowMemories" setting, timed by a clock that the tests move by hand.
 * Destroying the store writes what is still pending, so several tests reset it before they look at
 * the settings. A store built anew on the same settings then stands for the next start of the
 * program.
 */
#include "services/overlays/places/window_memories.hpp"
#include <gtest/gtest.h>
#include "services/overlays/places/monitor_areas.hpp"
#include "services/settings/settings_file.hpp"
#include "support/captured.hpp"
#include "support/full_disk.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::overlays {
namespace {

class WindowMemories : public testing::Test {
protected:
    // "old" is complete, "thin" has a viewport only one pixel wide, which isn't carried along, and
    // the width of "broken" is text, so it doesn't load.
    static constexpr const char* stored = R"({"windowMemories": {
        "old": {"x": 1, "y": 2, "width": 3.5, "height": 4,
                "referenceViewport": {"x": 0, "y": 0, "width": 1920, "height": 1080}},
        "thin": {"x": 1, "y": 2, "width": 3, "height": 4,
                 "referenceViewport": {"x": 0, "y": 0, "width": 1, "height": 1080}},
        "broken": {"x": 1, "y": 2, "width": "3", "height": 4}}})";

    test::TemporaryFolder folder;
    ManualClock clock;
    settings::Settings settings{folder.path() / "settings.json", settings::SettingsDocument(parsed(stored))};
    TaskPool tasks{clock};
    // The store works on the settings and the task pool, so it is declared after them and
    // destroyed before them. It is optional so that a test can end it early and start another.
    std::optional<WindowMemoryStore> store{std::in_place, settings, tasks};

    // Lets the store finish what is due now.
    void settle() { ASSERT_TRUE(clock.wait_for_sleepers(1)); }
    // Reads the setting afresh on each call, so it can be polled while the store writes. A key
    // without an entry gives null.
    Json member(std::string_view key) const { return (*settings.read_setting_value("windowMemories"))[key]; }
};

// The first place is written without any move of the clock. The nine that follow share one write
// 500 ms later, which takes only the last of them, x = 9.
TEST_F(WindowMemories, WriteADragAtOnceAndThenItsLastPlace) {
    settle();
    store->remember_window_geometry("a", {0, 0, 10, 10});
    EXPECT_TRUE(test::eventually([&] { return member("a")["x"].as_f64() == 0; }));

    for (double x = 1; x <= 9; ++x) store->remember_window_geometry("a", {x, 0, 10, 10});
    EXPECT_EQ(store->cached_window_memory("a"), (LogicalRect{9, 0, 10, 10}));
    clock.advance(499ms);
    // Waits until the writer sleeps again. Otherwise the next check could pass merely because the
    // writer hadn't run yet.
    settle();
    EXPECT_EQ(member("a")["x"].as_f64(), 0);
    clock.advance(1ms);
    EXPECT_TRUE(test::eventually([&] { return member("a")["x"] == Json(9.0); }));
    EXPECT_EQ(store->load_window_memories("a"), (LogicalRect{9, 0, 10, 10}));
    EXPECT_EQ(store->load_window_memories("old"), (LogicalRect{1, 2, 3.5, 4})) << "others stay as they are";
}

// The place is picked when the write happens, not when it is asked for: {2, 0} arrives while the
// write is held up, and the first entry to appear already has x = 2.
TEST_F(WindowMemories, WriteWhereAWindowIsWhenItsTurnComes) {
    settle();
    ASSERT_TRUE(settings.change_settings([&](settings::SettingsDocument&) -> Result<> {
        // The store waits until this is written.
        EXPECT_TRUE(test::eventually([&] { return !store->remember_window_geometry("a", {1, 0, 10, 10}); }));
        store->remember_window_geometry("a", {2, 0, 10, 10});
        return {};
    }));
    EXPECT_TRUE(test::eventually([&] { return !member("a").is_null(); }));
    EXPECT_EQ(member("a")["x"].as_f64(), 2);
}

// A plain move keeps the viewport that was stored with the entry. The other two calls replace it
// or take it away.
TEST_F(WindowMemories, KeepWhatAPlaceWasMeasuredAgainst) {
    const LogicalRect screen{0, 0, 1920, 1080}, game{100, 50, 1280, 720}, place{5, 6, 7, 8};
    EXPECT_EQ(store->reference_viewport("old"), screen);
    store->remember_window_geometry("old", place);
    store->remember_window_geometry("thin", place);
    store->remember_window_geometry_with_viewport("game", place, game);
    EXPECT_EQ(store->reference_viewport("game"), game);
    store.reset();  // the end of the program
    EXPECT_EQ(member("old")["referenceViewport"]["width"].as_f64(), 1920);
    EXPECT_EQ(member("old")["x"].as_f64(), 5);
    EXPECT_TRUE(member("thin")["referenceViewport"].is_null());
    EXPECT_EQ(member("game")["referenceViewport"]["x"].as_f64(), 100);

    // The new store finds "game" with the viewport written above, so the null below comes from
    // this call and not from an entry that never had one.
    store.emplace(settings, tasks);
    store->remember_window_geometry_without_viewport("game", place);
    store.reset();
    EXPECT_TRUE(member("game")["referenceViewport"].is_null());
}

TEST_F(WindowMemories, ForgetWhatTheyAreToldTo) {
    settle();
    store->remember_window_geometry("moving", {1, 1, 10, 10});
    EXPECT_TRUE(test::eventually([&] { return !member("moving").is_null(); }));
    store->remember_window_geometry_with_viewport("moving", {2, 2, 10, 10}, {0, 0, 1280, 720});  // not yet written
    // One key has a write pending and the other is known only from the settings. Both must go,
    // from the cache as well as from the setting.
    ASSERT_TRUE(store->forget_window_geometry(std::array<std::string_view, 2>{"moving", "old"}));
    EXPECT_EQ(store->cached_window_memory("moving"), std::nullopt);
    EXPECT_EQ(store->reference_viewport("moving"), std::nullopt);
    // If the pending place of "moving" had outlived the call above, this last write would bring
    // the entry back.
    store.reset();  // the end of the program
    EXPECT_TRUE(member("moving").is_null());
    EXPECT_TRUE(member("old").is_null());
    EXPECT_FALSE(member("thin").is_null()) << "others stay";
}

// Places are stored in logical units together with the scale they were measured at. 300 at twice
// today's scale is the same spot as 600 at today's, so position and viewport double while the
// panel's own size stays 320 by 400.
TEST_F(WindowMemories, KeepTheirPlaceOnTheScreenWhenPagesGrow) {
    const double scale = current_monitors().empty() ? 1 : current_monitors().front().scale;
    Json memory = parsed(R"({"x": 300, "y": 150, "width": 320, "height": 400,
                             "referenceViewport": {"x": 0, "y": 0, "width": 1920, "height": 1080}})");
    memory.set("scale", 2 * scale);
    ASSERT_TRUE(settings.commit_setting_value("windowMemories", Json::object({{"a", memory}})));
    EXPECT_EQ(store->load_window_memories("a"), (LogicalRect{600, 300, 320, 400}));
    EXPECT_EQ(store->reference_viewport("a"), (LogicalRect{0, 0, 3840, 2160}));
    // Writing the entry again stores today's scale, so the viewport has to be stored converted
    // too, 3840 wide instead of 1920.
    store->remember_window_geometry("a", {600, 300, 320, 400});
    store.reset();
    EXPECT_EQ(member("a")["scale"].as_f64(), scale);
    EXPECT_EQ(member("a")["referenceViewport"]["width"].as_f64(), 3840);
}

TEST_F(WindowMemories, SurviveWhatIsNoMemory) {
    EXPECT_EQ(store->load_window_memories("broken"), std::nullopt);
    EXPECT_EQ(store->cached_window_memory("none"), std::nullopt);
    // The whole setting is now text, which the store replaces by an object. Its only entry is the
    // new one.
    ASSERT_TRUE(settings.commit_setting_value("windowMemories", "text"));
    store->remember_window_geometry("a", {1, 2, 3, 4});
    store.reset();
    EXPECT_EQ((*settings.read_setting_value("windowMemories")).size(), 1u);
    EXPECT_EQ(member("a")["y"].as_f64(), 2);
}

TEST_F(WindowMemories, StayUntilTheDiskHasRoomForThem) {
    const test::CapturedLog log;
    {
        // The disk is full only inside this block, which includes the store's last write.
        const test::FullDisk full;
        store->remember_window_geometry("a", {1, 2, 3, 4});
        store.reset();
    }
    EXPECT_EQ(log.count("windowMemories: persist failed"), 1);
    // The file lacks the place, but the settings in memory have it, and that is what a new store
    // reads.
    store.emplace(settings, tasks);
    EXPECT_EQ(store->cached_window_memory("a"), (LogicalRect{1, 2, 3, 4}));
    // Committing an unrelated setting writes the whole document, and the place that failed before
    // goes to the disk with it.
    ASSERT_TRUE(settings.commit_setting_value("other", true));
    const auto next_start = settings::read_settings_file(settings.path()).value();
    EXPECT_EQ(next_start.document["windowMemories"]["a"]["y"].as_f64(), 2);
}

}
}
