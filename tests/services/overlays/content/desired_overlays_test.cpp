/*
 * Checks which overlays are wanted at a given moment and which of them must leave again. The
 * wanted set comes from phase, mode, switches and sign-in; a second step takes labels out of it
 * when the client's window is no longer in front, and a third question is whether a single label
 * is out of place in a phase. The last test covers how a draft on Summoner's Rift is recognised.
 * Each case gets a fresh state, so nothing carries over from one to the next.
 */
#include "services/overlays/content/desired_overlays.hpp"
#include <gmock/gmock.h>
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/game_window.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/settings/settings.hpp"
#include "support/parsed.hpp"

namespace tarnivel::overlays {
namespace {

// The game stands in front in each case of the first test, so the window is never what makes two
// of them differ.
const WindowInfo game{
    .process_name = "League of Legends.exe", .kind = "game", .is_foreground = true, .bounds = {0, 0, 1280, 720}};

// The settings are built from a document in memory. Leaving out the session is what makes the user
// signed out.
settings::Settings settings_with(std::string_view toggles, bool signed_in = true) {
    Json document = Json::object({{"overlayToggles", parsed(toggles)}});
    if (signed_in) document.set("authSession", parsed(R"({"token":"t"})"));
    return settings::Settings("/nowhere/settings.json", settings::SettingsDocument(std::move(document)));
}

// Cuts "overlay-" from each label and joins the rest with spaces: overlay-economy and overlay-main
// give "economy main". sizeof counts the closing zero, hence the 1 taken off.
std::string listed(const LabelSet& labels) {
    std::string text;
    for (const std::string& label : labels) text += (text.empty() ? "" : " ") + label.substr(sizeof "overlay-" - 1);
    return text;
}

TEST(DesiredOverlays, FollowPhaseModeAndSwitches) {
    struct Case {
        const char* name;
        OverlayMoment moment;
        const char* toggles;
        const char* expected;
        // Goes into the state as the held scoreboard key, not into the moment.
        bool scoreboard = false;
    };
    const OverlayMoment match{.phase = GamePhase::in_progress},
        draft{.phase = GamePhase::champ_select, .rift_draft = true};
    // Switches that are missing, or hold something other than true or false, leave the default:
    // "bp":"no" still shows the main overlay. The key brings up the economy only in a running
    // match. The standalone panels come only in a draft on the Rift, where lane is on unless
    // switched off.
    const Case cases[] = {
        {"a match", match, "{}", "main"},
        {"with the scoreboard", match, "{}", "economy main", true},
        {"not before it has begun", {.phase = GamePhase::game_start}, "{}", "main", true},
        {"switched off", match, R"({"bp":false,"economy":false})", "", true},
        {"no switch", match, R"({"bp":"no"})", "main"},
        {"a draft", draft, "{}", "lane main"},
        {"its panels alone", draft, R"({"lane":false,"draftTeamStandalone":true,"draftBpStandalone":true})",
         "draft-bp draft-team main"},
        {"a draft elsewhere", {.phase = GamePhase::champ_select}, R"({"draftBpStandalone":true})", "main"},
        {"a Mayhem draft", {.phase = GamePhase::champ_select, .is_mayhem = true}, "{}", "main mayhem-draft"},
        {"a Mayhem match", {.phase = GamePhase::in_progress, .is_mayhem = true}, R"({"bp":false})", ""},
        {"its augments",
         {.phase = GamePhase::in_progress, .is_mayhem = true, .mayhem_augment_ready = true},
         "{}",
         "main mayhem"},
        {"the desktop", {.phase = GamePhase::lobby}, "{}", ""},
    };
    for (const Case& c : cases) {
        bridge::BridgeState state;
        state.area<bridge::TrackedWindow>().lock()->latest = game;
        state.area<OverlayState>().lock()->scoreboard_key_held = c.scoreboard;
        EXPECT_EQ(listed(desired_overlays_for_phase(settings_with(c.toggles), state, c.moment)), c.expected) << c.name;
        // Signed out, the same moment with the same switches wants nothing.
        EXPECT_EQ(listed(desired_overlays_for_phase(settings_with(c.toggles, false), state, c.moment)), "") << c.name;
    }
}

// The Mayhem match among the cases above loses its main overlay to the same switch. The difference
// here is the state, which itself has a match in progress in queue 2400.
TEST(DesiredOverlays, KeepTheMayhemPanelWhateverTheSwitchSays) {
    bridge::BridgeState state;
    state.inner.lock()->raw_gameflow_phase = "InProgress";
    state.inner.lock()->queue_id = 2400;
    EXPECT_EQ(listed(desired_overlays_for_phase(settings_with(R"({"bp":false})"), state,
                                                {.phase = GamePhase::in_progress, .is_mayhem = true})),
              "main");
}

TEST(DesiredOverlays, LeaveWithTheClientsWindow) {
    using Mode = PregameLayout::Mode;
    struct Case {
        const char* name;
        Mode mode;
        bool foreground, minimized;
        std::string_view focused;
        const char* expected;
    };
    // The lane panel stays in every case. When the client is behind, the others stay only if one
    // of the overlay windows has the focus; floating keeps main but not the draft panel. Minimised
    // outweighs the focus, and the focus of the window "main" doesn't count as an overlay's.
    const Case cases[] = {
        {"in front", Mode::docked, true, false, "", "draft-bp lane main"},
        {"behind", Mode::docked, false, false, "", "lane"},
        {"behind, floating", Mode::floating, false, false, "", "lane main"},
        {"behind a panel", Mode::docked, false, false, "overlay-draft-team", "draft-bp lane main"},
        {"minimised", Mode::docked, false, true, "overlay-main", "lane"},
        {"behind Home", Mode::docked, false, false, "main", "lane"},
    };
    for (const Case& c : cases) {
        bridge::BridgeState state;
        LabelSet labels{"overlay-main", "overlay-lane", "overlay-draft-bp"};
        // Takes labels out of the set in place, so the second call works on what the first has
        // left.
        const auto hide = [&] {
            hide_pregame_overlays_when_client_inactive(
                state, {.phase = GamePhase::champ_select}, [&](std::string_view label) { return label == c.focused; },
                labels);
        };
        state.area<OverlayState>().lock()->pregame_layout.mode = c.mode;
        hide();
        // As long as no window has been tracked, nobody can say that the client is inactive, and
        // nothing may be hidden.
        EXPECT_EQ(labels.size(), 3u) << "without a window";
        state.area<bridge::TrackedWindow>().lock()->latest = WindowInfo{
            .process_name = "LeagueClientUx.exe", .is_foreground = c.foreground, .is_minimized = c.minimized};
        hide();
        EXPECT_EQ(listed(labels), c.expected) << c.name;
    }
}

TEST(DesiredOverlays, AreOutOfPlaceElsewhere) {
    struct Case {
        std::string_view label, phase;
        bool game_gone, hidden;
    };
    // That the game is gone matters only in a running match: it hides main there but not in the
    // draft. An empty phase hides main as well, while the postgame overlay may stay in the lobby.
    const Case cases[] = {
        {"overlay-main", "InProgress", false, false},
        {"overlay-main", "InProgress", true, true},
        {"overlay-main", "ChampSelect", true, false},
        {"overlay-main", "EndOfGame", false, true},
        {"overlay-main", "", false, true},
        {"overlay-economy", "ChampSelect", false, true},
        {"overlay-lane", "ChampSelect", false, false},
        {"overlay-draft-bp", "InProgress", false, true},
        {"overlay-draft-bp", "ChampSelect", true, false},
        {"overlay-postgame", "Lobby", true, false},
    };
    for (const Case& c : cases)
        EXPECT_EQ(overlay_hidden_for_phase(c.label, game_phase_named(c.phase), c.game_gone), c.hidden)
            << c.label << " " << c.phase;
}

TEST(DesiredOverlays, KnowTheDraftsOfSummonersRift) {
    struct Case {
        std::int64_t map, queue;
        const char* mode;
        bool expected;
    };
    // A known map decides alone: 12 says no despite queue 420. With map 0 the queue decides, so
    // 450 says no despite CLASSIC. Only when both are 0 does the mode count, with spaces and case
    // ignored.
    for (const Case& c : {Case{11, 0, "", true}, Case{12, 420, "CLASSIC", false}, Case{0, 420, "", true},
                          Case{0, 450, "CLASSIC", false}, Case{0, 0, " classic ", true}, Case{0, 0, "ARAM", false}}) {
        bridge::BridgeState state;
        {
            // The block gives the lock back before the question below is put to the state.
            const auto inner = state.inner.lock();
            std::tie(inner->map_id, inner->queue_id, inner->game_mode) = std::tuple(c.map, c.queue, c.mode);
        }
        EXPECT_EQ(is_rift_draft_queue(state, false), c.expected) << c.map << " " << c.queue << c.mode;
        EXPECT_FALSE(is_rift_draft_queue(state, true));
    }
}

}
}
