/*
 * Checks the data with which the main overlay page starts, first as a JSON value and then as
 * events that a real page receives. The value is built from the bridge state and the settings at
 * the time of the call, so each test changes that state and builds it again. In the page tests the
 * script calls the ready command, and the handler given for it does the work under test while the
 * page is alive. The last test follows whether lessons may be shown as the overlay window comes
 * and goes.
 */
#include "commands/overlay/main_bootstrap.hpp"
#include <gmock/gmock.h>
#include "coach/reminders/library/lesson_overlay.hpp"
#include "coach/reminders/library/reminder_runtime.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/draft_choices.hpp"
#include "services/settings/settings.hpp"
#include "support/pages/page_test.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

// A draft with so many players on each side.
Json draft(int allies, int enemies) {
    // The local player sits in cell 0 and is the one with the position "utility". Enemy cells
    // start at 5, and champion ids are the cell plus one, so that no player has champion 0, which
    // would look like no choice.
    Json session = Json::object({{"localPlayerCellId", 0}, {"gameId", 7}});
    for (int cell = 0; cell < allies; ++cell)
        session.member("myTeam").push(
            Json::object({{"cellId", cell}, {"championId", cell + 1}, {"assignedPosition", cell ? "top" : "utility"}}));
    for (int cell = 5; cell < 5 + enemies; ++cell)
        session.member("theirTeam").push(Json::object({{"cellId", cell}, {"championId", cell + 1}}));
    return session;
}

// The context keeps references to the state, the settings and the task pool, so it is declared
// after them. The settings are given as a document, with a path that isn't meant to exist.
struct MainBootstrap : test::PageTest {
    bridge::BridgeState state;
    settings::Settings settings{
        "/nowhere/settings.json",
        settings::SettingsDocument(parsed(R"({"activeShortcuts":{"tabWin":1,"refresh":"F5"}})"))};
    TaskPool tasks;
    bridge::ServiceContext context{*application, state, settings, tasks};
};

TEST_F(MainBootstrap, DescribesTheDraft) {
    EXPECT_TRUE(build_overlay_main_bootstrap(context)["draftSession"].is_null());
    struct Case {
        int allies, enemies;
        bool all_locked, allies_locked;
    };
    // Five champions on a side make it locked. With 5:3 the allies are locked but the draft isn't,
    // and with 4:5 neither is, however complete the enemies are.
    for (const Case& c : {Case{5, 5, true, true}, Case{5, 3, false, true}, Case{4, 5, false, false}}) {
        state.inner.lock()->champ_select_session = draft(c.allies, c.enemies);
        const Json session = build_overlay_main_bootstrap(context)["draftSession"];
        EXPECT_EQ(session["allLocked"], Json(c.all_locked)) << c.allies << ":" << c.enemies;
        EXPECT_EQ(session["allyLocked"], Json(c.allies_locked)) << c.allies << ":" << c.enemies;
        EXPECT_EQ(session["enemyVisibleCount"], Json(c.enemies));
        EXPECT_EQ(session["bpFocusedRole"], Json("SUPPORT"));
        EXPECT_EQ(session["sessionKey"], Json(state.inner.lock()->draft_session_id));
    }
    // A role that was chosen for the draft wins over the position "utility" in the session.
    state.area<bridge::DraftChoices>().lock()->draft_focus_role = "MID";
    EXPECT_EQ(build_overlay_main_bootstrap(context)["draftSession"]["detectedUserRole"], Json("MID"));

    // The mayhem context replaces the mode and the session key, while the team still comes from
    // the stored session, the last 4:5 draft, hence four allies.
    state.inner.lock()->mayhem_draft_context = parsed(R"({"isMayhem":true,"sessionKey":"mayhem-7"})");
    const Json mayhem = build_overlay_main_bootstrap(context)["draftSession"];
    EXPECT_EQ(mayhem["modeKind"], Json("mayhem"));
    EXPECT_EQ(mayhem["sessionKey"], Json("mayhem-7"));
    EXPECT_EQ(mayhem["myTeam"].size(), 4u);
}

TEST_F(MainBootstrap, ReachesThePageAsAWholeAndInParts) {
    state.inner.lock()->raw_gameflow_phase = "Lobby";
    // All listeners are in place before the page calls ready, so no event can be missed. The two
    // large payloads are cut down to a count of keys and a scene, and the list keeps the order of
    // arrival.
    pages["overlay"] = page(R"(
        const heard = [];
        const short = {"overlay-main-bootstrap": (all) => Object.keys(all).length,
                       "overlay-runtime-snapshot": ({scene}) => scene};
        for (const name of ["overlay-main-bootstrap", "overlay-runtime-snapshot", "game-phase", "coach-mode-update",
                            "update-visuals", "shortcuts-updated", "lcu-update", "draft-session-update",
                            "overlay-presentation-update", "algo-result", "mayhem-overlay-data"])
            await listen("tarn:" + name, (payload) => {
                heard.push([name, short[name] ? short[name](payload[0]) : payload[0]]);
            });
        await invoke("ready");
        finish(heard);)");
    // The events are sent before the call is resolved, because the page ends its list as soon as
    // ready returns.
    commands["ready"] = [this](Invocation invocation) {
        send_overlay_main_bootstrap(*application, build_overlay_main_bootstrap(context));
        invocation.resolve({});
    };
    const Json heard = run([this] { open({.label = "overlay-main", .page = "overlay"}); });
    // Eleven names are listened for and seven are heard: without a draft or results there is
    // nothing to send for the others. The shortcut tabWin is missing because its value is the
    // number 1 and not text.
    EXPECT_EQ(heard.to_text(),
              parsed(R"([["overlay-main-bootstrap",14],["overlay-runtime-snapshot","hidden"],["game-phase","Lobby"],
        ["coach-mode-update",{"mode":"smart"}],["shortcuts-updated",{"refresh":"F5"}],
        ["lcu-update",{"gamePhase":"Lobby","lcuTransportAvailable":false,"lcuTransportEverReady":false,
            "lcuTransportGeneration":0}],
        ["overlay-presentation-update",
            {"presentation":"","reason":"overlay_main_bootstrap","scene":"hidden","show":false}]])")
                  .to_text());
}

TEST_F(MainBootstrap, LessonsAreGivenWhileTheirPageIsThere) {
    pages["overlay"] = page("invoke('ready');");
    // The runtime is shared with the application, so the test can read its flag while the overlay
    // code changes it.
    const auto reminders = std::make_shared<coach::ReminderRuntime>();
    application->managed().manage(reminders);
    coach::show_lessons_on_main_overlay(context);
    EXPECT_FALSE(reminders->shows_lessons) << "there is no window";
    WebWindow overlay;
    commands["ready"] = [&](const Invocation&) {
        coach::show_lessons_on_main_overlay(context);
        EXPECT_TRUE(reminders->shows_lessons);
        EXPECT_TRUE(overlay.destroy());
        // The flag is read in a posted task and not right after destroy, so that the application
        // can first deal with the end of the window.
        application->post([&] { finish(reminders->shows_lessons.load()); });
    };
    EXPECT_EQ(run([&] { overlay = open({.label = "overlay-main", .page = "overlay"}); }), Json(false));
}

}
}
