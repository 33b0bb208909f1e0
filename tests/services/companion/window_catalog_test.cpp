/*
 * Checks what the companion knows of the desktop: the ordered catalog of windows and the state of
 * their thumbnails, which windows are left out, how displays are ordered and found, and which
 * event a change of foreground brings. The fixture hands whole listings to one catalog and moves
 * its own clock forward with each refresh or thumbnail note. The catalog and activity tests build
 * on their earlier steps, so a step added in between can change the counts and events expected
 * later.
 */
#include "services/companion/window_catalog.hpp"
#include <gmock/gmock.h>
#include "base/core/text.hpp"
#include "services/companion/desktop_activity.hpp"
#include "services/companion/desktop_windows.hpp"
#include "services/companion/display_catalog.hpp"

namespace tarnivel::companion {
namespace {

// The title repeats the process name so that order() can tell windows apart by it, and the ids
// come from the handle: 0x1a2b becomes "window:0x1a2b".
CatalogWindow window(WindowId id, std::string_view process, std::uint32_t process_id) {
    const std::string handle = handle_text(id);
    return {.key = "window:" + handle,
            .kind = "window_source",
            .window_id = "window:" + handle,
            .native_handle = handle,
            .title = std::string(process),
            .process_id = process_id,
            .thread_id = process_id,
            .process_name = std::string(process),
            .width = 800,
            .height = 600};
}

class CompanionCatalog : public testing::Test {
protected:
    void refresh(std::vector<CatalogWindow> listed) {
        // The blanks around the reason are expected to be gone in lastScanReason.
        catalog.refresh(std::move(listed), *games, {" test ", ++now_ms});
    }
    std::string order() const {
        std::string names;
        for (const CatalogWindow& known : catalog.windows())
            names += fmt::format("{}{}", names.empty() ? "" : ", ", known.title);
        return names;
    }
    Json lane() const { return catalog.to_json()["thumbnailLane"]; }

    const SharedGameCatalog games = default_game_catalog(0);
    // Has to stand before catalog: members are initialised in the order they are declared, and
    // catalog starts from this time.
    std::uint64_t now_ms = 100;
    WindowCatalog catalog{now_ms};
};

TEST_F(CompanionCatalog, HasGamesFirstAndTheCompanionsOwnLast) {
    EXPECT_EQ(lane()["status"], Json("idle"));
    EXPECT_EQ(lane()["unavailableCount"], Json(0));
    const std::string own = "desktop_pet, main_screen, second_window";
    for (int i = 0; i < 3; ++i) refresh({});
    EXPECT_EQ(order(), own);
    refresh({window(1, "browser", 10), window(2, "League of Legends.exe", 20), window(3, "notes", 30)});
    EXPECT_EQ(order(), "League of Legends.exe, browser, notes, " + own);
    const Json known = catalog.to_json();
    EXPECT_EQ(known["windows"][0]["gameKey"], Json("league_of_legends"));
    EXPECT_EQ(known["windows"][0].size(), 23u);
    EXPECT_EQ(known["lastScanReason"], Json("test"));
    // Four refreshes so far, three of them with empty listings.
    EXPECT_EQ(known["rosterRevision"], Json(4));
    EXPECT_EQ(lane()["status"], Json("pending"));
    // Six windows are known by now, the three just listed and the companion's own three; three are
    // pending and three unavailable.
    EXPECT_EQ(lane()["pendingCount"], Json(3));
    EXPECT_EQ(lane()["unavailableCount"], Json(3));
}

TEST_F(CompanionCatalog, AHandleThatAnotherProgramHasGotIsAnotherWindow) {
    refresh({window(0x1a2b, "notes", 10), window(2, "browser", 20)});
    const std::string first = catalog.find("window:0x1a2b")->instance_id;
    catalog.note_thumbnail("window:0x1a2b", parse_thumbnail_state("READY "), " memory://x ", ++now_ms);
    // The same handle with the same process stays the same instance and keeps its picture through
    // a refresh.
    refresh({window(0x1a2b, "notes", 10)});
    EXPECT_EQ(catalog.find("window:0x1a2b")->instance_id, first);
    EXPECT_EQ(catalog.find("window:0x1a2b")->thumbnail_ref, "memory://x");
    EXPECT_EQ(lane()["lastWindowId"], Json("window:0x1a2b"));

    // The handle is the same, but it now belongs to process 11. The entry gets a new instance id,
    // its thumbnail starts over as pending, and the lane forgets the window it last spoke of.
    refresh({window(0x1a2b, "bank", 11)});
    EXPECT_NE(catalog.find("window:0x1a2b")->instance_id, first);
    EXPECT_EQ(catalog.find("window:0x1a2b")->thumbnail, ThumbnailState::pending);
    EXPECT_EQ(lane()["lastWindowId"], Json("")) << "what the other one showed is nobody's business";
}

TEST_F(CompanionCatalog, TellsHowItsPicturesAre) {
    refresh({window(1, "notes", 10)});
    // Each row has the word said, the state it becomes, the reference kept and the error told.
    // "ref" is passed every time but kept only for a ready picture, and an unknown word such as
    // "done" counts as pending.
    const std::tuple<const char*, const char*, const char*, const char*> cases[] = {
        {"failed", "failed", "", "thumbnail_delta_failed"},
        {" Ready", "ready", "ref", ""},
        {"unavailable", "unavailable", "", "thumbnail_unavailable"},
        {"done", "pending", "", ""},
    };
    for (const auto& [said, state, reference, error] : cases) {
        // Read before the note, so the check is for one step more, whatever the count was.
        const Json before = lane()["sequence"];
        catalog.note_thumbnail("window:0x1", parse_thumbnail_state(said), "ref", ++now_ms);
        EXPECT_EQ(lane()["lastState"], Json(state)) << said;
        EXPECT_EQ(lane()["lastDataRef"], Json(reference)) << said;
        EXPECT_EQ(lane()["lastError"], Json(error)) << said;
        EXPECT_EQ(lane()["sequence"], Json(*before.as_u64() + 1));
    }
    // A note about a window that isn't in the catalog changes nothing at all, not even the
    // sequence.
    const Json before = catalog.to_json();
    catalog.note_thumbnail("window:0x9", ThumbnailState::ready, "ref", ++now_ms);
    EXPECT_EQ(catalog.to_json(), before);
}

TEST(CompanionWindowList, LeavesOutWhatIsNoProgramOfTheUser) {
    // Case and ".exe" make no difference to the process, and a blank title or process is enough to
    // be left out. For msedgewebview2 the title counts: "wv_" has to be followed by digits and
    // nothing else, so "wv_12" is left out but "wv_" and "wv_1a" stay.
    const std::tuple<const char*, const char*, bool> cases[] = {{"notes.exe", "My notes", false},
                                                                {"", "A title", true},
                                                                {"notes", " ", true},
                                                                {"Explorer.EXE", "Files", true},
                                                                {"Tarnivel.exe", "x", true},
                                                                {"notes", "PROGRAM Manager", true},
                                                                {"notes", "设置", true},
                                                                {"msedgewebview2", "wv_12", true},
                                                                {"msedgewebview2", "wv_", false},
                                                                {"msedgewebview2", "wv_1a", false},
                                                                {"hp.omen.omeninstallmonitor", "x", true}};
    for (const auto& [process, title, is_excluded] : cases)
        EXPECT_EQ(is_excluded_window(process, title), is_excluded) << process << " " << title;
}

TEST(CompanionDisplays, AreFoundByWhatTheyAreCalled) {
    // The primary display comes first although it isn't the leftmost, the others follow from left
    // to right, and the one without a size is dropped. That makes left, at -800, entry 1 and
    // middle entry 2.
    const auto displays = displays_of({{.name = "right", .bounds = {800, 0, 800, 600}, .primary = true},
                                       {.name = "middle", .bounds = {0, 0, 800, 600}},
                                       {.name = "off", .bounds = {}},
                                       {.name = "left", .bounds = {-800, 0, 800, 600}}});
    const Json catalog = display_catalog_json(displays, 5);
    EXPECT_EQ(catalog["displays"].size(), 3u);
    EXPECT_EQ(catalog["displays"][0]["title"], Json("主屏幕"));
    EXPECT_EQ(catalog["displays"][1]["title"], Json("副屏 1"));
    EXPECT_EQ(catalog["displays"][1]["x"], Json(-800));
    EXPECT_EQ(catalog["displays"][2]["displayIndex"], Json(2));

    EXPECT_EQ(display_device_key(" Left "), display_device_key("left"));
    EXPECT_EQ(native_display_source_id("MONITOR-1"), "native-display:monitor-1");
    // All three names, the blank one too, lead to the primary display, which is the first entry.
    // The answers are pointers into displays, so the entry itself is compared.
    for (const std::string& name : {std::string("Primary-Display"), std::string(" "), std::string("SCREEN:0:0")})
        EXPECT_EQ(display_named(displays, name), displays.data()) << name;
    EXPECT_EQ(display_named(displays, ascii_upper(displays[1].device_key)), &displays[1]);
    EXPECT_EQ(display_named(displays, displays[2].source_id), &displays[2]);
    // A display is called so, but only its device key or source id finds it.
    EXPECT_EQ(display_named(displays, "middle"), nullptr);
}

TEST(CompanionDesktopActivity, TellsWhatTheUserTurnsTo) {
    DesktopActivity activity(0);
    PresenceState presence;
    std::uint64_t now_ms = 0;
    // Gives the kind of the newest event only when observe() reports a change, as the record would
    // otherwise still show an older one. Each look is one millisecond later than the last.
    const auto look = [&] {
        const bool changed = activity.observe(presence, {" seen ", ++now_ms});
        const Json record = activity.to_json();
        return std::string(changed ? *record["lastEvent"]["kind"].as_text() : "-");
    };
    const auto turn_to = [&](WindowId id, std::uint32_t process_id) {
        presence.foreground = ForegroundWindow{.id = id, .process_id = process_id, .process_name = "notes"};
    };
    turn_to(1, 10);
    EXPECT_EQ(look(), "-") << "the first look has nothing to compare";
    EXPECT_EQ(activity.to_json()["status"], Json("foreground"));
    EXPECT_EQ(look(), "-");
    presence.fullscreen_mode = FullscreenMode::borderless_fullscreen;
    EXPECT_EQ(look(), "fullscreen_changed");
    // Going fullscreen isn't turning to another window, so the start stays at 1, the time of the
    // first look.
    EXPECT_EQ(activity.to_json()["foregroundStartedAtMs"], Json(1));
    // The window id is the same, but another process owns it, and that alone counts as a change.
    turn_to(1, 11);
    EXPECT_EQ(look(), "foreground_changed");
    presence.foreground.reset();
    EXPECT_EQ(look(), "foreground_cleared");
    // Process 0 counts as no window, so nothing changes after the foreground was cleared. The next
    // real window is therefore "entered" and not "changed".
    turn_to(1, 0);
    EXPECT_EQ(look(), "-") << "a window of nobody";
    turn_to(2, 11);
    EXPECT_EQ(look(), "foreground_entered");
    presence.desktop_session.is_interactive = false;
    EXPECT_EQ(look(), "session_suspended");
    EXPECT_EQ(look(), "-");
    EXPECT_EQ(activity.to_json()["currentWindow"], Json());
    presence.desktop_session.is_interactive = true;
    EXPECT_EQ(look(), "session_resumed");
    // Fullscreen, changed, cleared, entered, suspended and resumed make six; looks that gave "-"
    // aren't counted.
    EXPECT_EQ(activity.to_json()["eventSequence"], Json(6));
}

}
}
