/*
 * Has the main overlay publish a view of the draft and the panels read their share of it, all
 * through one request function that takes the asking window and a JSON request. The store keeps
 * the published view between requests, and it counts only for the draft session it was made in.
 * Which request is answered depends on the window's label, the switches, the phase and whether the
 * panel is visible. The last test does the same with pages, which hear of a new view by an event.
 */
#include "services/overlays/draft/draft_panels.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/overlay_test.hpp"
#include "support/pages/page_test.hpp"
#include "support/parsed.hpp"

namespace tarnivel::overlays {
namespace {

// The sessionKey must match the session that begin_rift_draft sets, or publishing is refused.
constexpr const char* published = R"({"kind":"publish","view":{"sessionKey":"draft-1","isLightTheme":true,
    "normalizedAlgo":{"best":1},"bp":["ban"],"challenge":{"id":"c"}}})";

// Signs in, sets the switches and puts the state into a draft on map 11. The settings are
// committed before the state is locked, and the lock lasts to the end.
void begin_rift_draft(settings::Settings& settings, bridge::BridgeState& state, const char* toggles) {
    settings.commit_setting_value("authSession", parsed(R"({"token":"t"})")).value();
    settings.commit_setting_value("overlayToggles", parsed(toggles)).value();
    const auto inner = state.inner.lock();
    inner->raw_gameflow_phase = "ChampSelect";
    inner->map_id = 11;
    inner->draft_session_id = "draft-1";
}

struct DraftPanels : OverlayTest {
    DraftPanels() {
        managed.lend(store);
        begin_rift_draft(settings, state,
                         R"({"draftBpStandalone":true,"draftSummaryStandalone":true,"draftTeamStandalone":true})");
    }

    // Gives the answer as JSON text, or the error text. Asking under a label that has a window
    // already reaches that window; the test of the pin relies on it.
    std::string ask(std::string_view label, const char* request) {
        const auto answer = overlay_draft_panel_state(context, create(label), parsed(request));
        return answer ? answer->to_text() : answer.error().text();
    }

    DraftPanelProjectionStore store;
};

TEST_F(DraftPanels, MayStandAloneWhenThereIsSomethingToShow) {
    // One digit for each panel index, from bp at 0 to team at 3.
    const auto enabled = [&](const char* toggles) {
        settings.commit_setting_value("overlayToggles", parsed(toggles)).value();
        std::string panels;
        for (int panel = 0; panel < 4; ++panel) panels += draft_panel_enabled(settings, panel) ? '1' : '0';
        return panels;
    };
    EXPECT_EQ(enabled("{}"), "0000");
    // Only a real true counts, so the 1 doesn't enable the summary; and "no" isn't false, so it
    // doesn't switch bp off.
    EXPECT_EQ(enabled(R"({"draftBpStandalone":true,"draftSummaryStandalone":1,"bp":"no"})"), "1000");
    const std::string all = R"("draftBpStandalone":true,"draftSummaryStandalone":true,"draftChallengeStandalone":true,
                               "draftTeamStandalone":true)";
    // The challenge panel at index 2 isn't enabled by its switch here.
    EXPECT_EQ(enabled(("{" + all + "}").c_str()), "1101");
    // Switching off bp takes the other panels along, but not the team panel.
    EXPECT_EQ(enabled((R"({"bp":false,)" + all + "}").c_str()), "0001");
}

TEST_F(DraftPanels, ShowWhatTheMainOverlayPublished) {
    EXPECT_EQ(ask("overlay-draft-bp", R"({"kind":"read"})"), "null");
    EXPECT_EQ(ask("overlay-main", published), "null");
    // Each panel gets only its own part: bp the bans and the algo, the summary the algo alone. The
    // challenge that was published too appears in neither.
    EXPECT_EQ(ask("overlay-draft-bp", R"({"kind":"read"})"),
              R"({"content":{"bp":["ban"],"normalizedAlgo":{"best":1}},"isLightTheme":true,"sessionKey":"draft-1"})");
    EXPECT_EQ(ask("overlay-draft-summary", R"({"kind":"read"})"),
              R"({"content":{"normalizedAlgo":{"best":1}},"isLightTheme":true,"sessionKey":"draft-1"})");
    // Panel 2 gets the challenge together with the decision, which isn't part of the view but
    // passed in separately.
    EXPECT_EQ(build_draft_panel_view({.challenge = "c"}, 2, "accepted")["content"].to_text(),
              R"({"challenge":"c","matchDecision":"accepted"})");

    // The stored view still belongs to draft-1, so it reads as null, and publishing it again is
    // refused.
    state.inner.lock()->draft_session_id = "draft-2";
    EXPECT_EQ(ask("overlay-draft-bp", R"({"kind":"read"})"), "null") << "another draft's";
    EXPECT_EQ(ask("overlay-main", published), "draft_panel_session_changed");
}

TEST_F(DraftPanels, RefuseWhatIsNotTheirs) {
    // Only this panel is shown, which is why its browseRole gets through while the summary,
    // switched on but not shown, is inactive.
    create("overlay-draft-bp").show().value();
    struct Case {
        const char* window;
        const char* request;
        const char* answer;
    };
    // Requests are checked for their form first: a pinned of 1 is reported as such, although the
    // team window isn't shown and a proper setPin is refused as inactive. Roles must be in
    // capitals.
    const Case cases[] = {
        {"overlay-draft-bp", published, "overlay_main_only"},
        {"overlay-main", R"({"kind":"publish","view":{"sessionKey":"draft-1"}})", "missing field `isLightTheme`"},
        {"overlay-main", R"({"kind":"read"})", "draft_projection_window_only"},
        {"overlay-draft-team", R"({"kind":"read"})", "draft_projection_window_only"},
        {"overlay-draft-challenge", R"({"kind":"read"})", "draft_panel_inactive"},
        {"overlay-draft-summary", R"({"kind":"browseRole","role":"MID"})", "draft_panel_inactive"},
        {"overlay-draft-bp", R"({"kind":"browseRole","role":"mid"})", "invalid_bp_role_request"},
        {"overlay-draft-bp", R"({"kind":"browseRole","role":"MID"})", "null"},
        {"overlay-main", R"({"kind":"readPin"})", "draft_panel_window_only"},
        {"overlay-main", R"({"kind":"setPin","pinned":true})", "draft_panel_window_only"},
        {"overlay-draft-team", R"({"kind":"setPin","pinned":true})", "draft_panel_inactive"},
        {"overlay-draft-team", R"({"kind":"setPin","pinned":1})", "invalid value for field `pinned`"},
        {"overlay-draft-team", R"({"kind":"close"})", "invalid value for field `kind`"},
    };
    for (const Case& c : cases) EXPECT_EQ(ask(c.window, c.request), c.answer) << c.window << c.request;

    // Hidden by hand, the panel is inactive even though its switch is on.
    state.area<OverlayState>().lock()->manually_hidden_overlays.emplace("overlay-draft-bp");
    EXPECT_EQ(ask("overlay-draft-bp", R"({"kind":"read"})"), "draft_panel_inactive");
    // The panel is still hidden by hand, yet the phase is what gets reported, so it is checked
    // first.
    set_phase("InProgress");
    EXPECT_EQ(ask("overlay-draft-bp", R"({"kind":"read"})"), "rift_draft_only");
}

TEST_F(DraftPanels, StayOnTopAsTheUserWants) {
    const WebWindow panel = create("overlay-draft-team");
    // Needed for setPin, which a panel that isn't shown may not use.
    panel.show().value();
    // Nothing is stored yet, so pinned is the default.
    EXPECT_EQ(ask("overlay-draft-team", R"({"kind":"readPin"})"), R"({"pinned":true})");
    EXPECT_EQ(ask("overlay-draft-team", R"({"kind":"setPin","pinned":false})"), R"({"pinned":false})");
    EXPECT_EQ(panel.is_always_on_top(), false);
    EXPECT_EQ(ask("overlay-draft-team", R"({"kind":"readPin"})"), R"({"pinned":false})");
    // The wish is kept in the settings, not just applied to the window.
    EXPECT_EQ(settings.document()["draftTeamPinned"], Json(false));
}

// Pages need the application of PageTest, so this fixture builds its own context around it instead
// of using OverlayTest. The context refers to the members above it, which therefore come first.
struct DraftPanelPages : test::PageTest {
    test::TemporaryFolder folder;
    settings::Settings settings{folder.path() / "settings.json", settings::SettingsDocument()};
    bridge::BridgeState state;
    TaskPool tasks;
    bridge::ServiceContext context{*application, state, settings, tasks};
};

TEST_F(DraftPanelPages, HearOfANewView) {
    begin_rift_draft(settings, state, R"({"draftBpStandalone":true})");
    DraftPanelProjectionStore store;
    application->managed().lend(store);
    // Both windows load this page. It listens before it says that it is ready, since a view sent
    // earlier would go unheard.
    pages["panel"] = page(R"(
        await listen("tarn:overlay-draft-panel-view", (payload) => finish(payload));
        await invoke("ready");)");
    commands["ready"] = [this](Invocation invocation) {
        // Publishes in the name of the main overlay whichever page has called, and again at each
        // call. So the panel hears a view even if the main overlay was ready before it.
        overlay_draft_panel_state(context, *application->window("overlay-main"), parsed(published)).value();
        invocation.resolve({});
    };
    const Json heard = run([this] {
        // Opened first, because "ready" looks this window up by its label and uses it without
        // asking whether it is there.
        open({.label = "overlay-main", .page = "panel"});
        open({.label = "overlay-draft-bp", .page = "panel"});
    });
    EXPECT_EQ(heard[0]["content"]["bp"], parsed(R"(["ban"])"));
}

}
}
