/*
 * Calls the relay commands through a command registry and checks which webview events come out and
 * what stays behind in the shared state. The fixture registers the overlay events on one relay and
 * then hands that same relay to the commands, so a command and a direct call to the relay end in
 * the same event list. Cases of a table share one state and run in order, so an earlier one can
 * decide what is left at the end.
 */
#include "commands/overlay/relay_commands.hpp"
#include <gmock/gmock.h>
#include "commands/overlay/main_bootstrap.hpp"
#include "commands/overlay/overlay_state.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/draft_choices.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "support/commands/command_test.hpp"

namespace tarnivel::commands {
namespace {

struct RelayCommands : test::CommandTest {
    bridge::WebviewEvents relayed{context};

    RelayCommands() {
        add_overlay_events(relayed, context);
        add_relay_commands(registry, context, relayed);
    }
};

TEST_F(RelayCommands, AnswerOrPassOn) {
    state.inner.lock()->current_summoner = "ada";
    struct Case {
        const char* command;
        const char* arguments;
        std::vector<std::string> events;
    };
    // Roles are trimmed and put in capitals, so " mid " arrives as "MID". An automatic request
    // moves the draft focus alone, while one made by hand also selects the role. A lane correction
    // with nothing but a reason sends no event; one with assignments gets an empty object for the
    // absent side and loses the field "more".
    const Case cases[] = {
        {"runtime_send_ai_stream_chunk", R"({"payload":[1]})", {"ai-stream-chunk [1]"}},
        {"overlay_dismiss_lane_confirm_popup", "{}", {"dismiss-lane-confirm-popup null"}},
        {"runtime_request_lcu_profile", "{}", {R"(lcu-profile "ada")", R"(lcu-profile-update "ada")"}},
        {"overlay_replay_mayhem_overlay_data", "{}", {}},
        {"overlay_fetch_algo_result", "{}", {"algo-result null"}},
        {"overlay_request_role_algo", R"({"role":" mid ","automatic":true})", {R"(draft-focus-role "MID")"}},
        {"overlay_request_role_algo",
         R"({"role":"top","automatic":false})",
         {R"(select-role-for-bp "TOP")", R"(draft-focus-role "TOP")"}},
        {"overlay_select_role_for_bp", R"({"role":" "})", {R"(select-role-for-bp "")", R"(draft-focus-role "")"}},
        {"overlay_remember_coach_context", R"({"payload":{"coachNote":"x"}})", {}},
        {"overlay_set_collapse_state",
         R"({"payload":{"collapsed":true}})",
         {R"(overlay-collapse-state {"collapsed":true})"}},
        {"overlay_lane_correction", R"({"payload":{"reason":"sync"}})", {}},
        {"overlay_lane_correction",
         R"({"payload":{"myLaneAssignments":{"mid":"Ahri"},"more":1}})",
         {R"(lane-correction-update {"enemyLaneAssignments":{},"myLaneAssignments":{"mid":"Ahri"}})"}},
        {"overlay_ready_main", "{}", {}},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(call(c.command, c.arguments), "null") << c.command;
        // The events are taken after each call, so what one case sends can't be counted for the
        // next.
        EXPECT_EQ(take_events(), c.events) << c.command;
    }
    const auto choices = state.area<bridge::DraftChoices>().lock();
    // The blank role came after "TOP" and sent empty events, but it did not replace the stored
    // focus.
    EXPECT_EQ(choices->draft_focus_role, "TOP");
    EXPECT_TRUE(state.area<overlays::OverlayState>().lock()->overlay_collapsed);
    EXPECT_EQ(choices->lane_correction["myLaneAssignments"]["mid"], Json("Ahri"));
}

TEST_F(RelayCommands, StandBesideTheStateThatPagesRead) {
    add_overlay_state_commands(registry, context);
    EXPECT_EQ(call("overlay_get_mouse_policy"), R"({"ignored":true})");
    EXPECT_EQ(
        call("overlay_set_mouse_policy", R"({"ignored":false})"),
        R"({"forced":false,"ignored":false,"pendingReconcile":true,"reason":"requested","requestedIgnored":false})");
    EXPECT_EQ(call("overlay_get_mouse_policy"), R"({"ignored":false})");
    EXPECT_EQ(call("overlay_get_mayhem_overlay_data"), "null");
    settings.commit_setting_value("authSession", parse_json(R"({"token":"t"})").value()).value();
    // A blank reason is replaced by the name of the command, and a given one is trimmed.
    EXPECT_THAT(call("overlay_get_runtime_snapshot", R"({"reason":" "})"),
                testing::HasSubstr(R"("reason":"overlay_get_runtime_snapshot")"));
    EXPECT_THAT(call("overlay_get_runtime_snapshot", R"({"reason":"review "})"),
                testing::HasSubstr(R"("reason":"review")"));
    state.inner.lock()->champion_catalog[103] = {"Ahri", "Ahri"};
    EXPECT_THAT(call("overlay_get_champion_catalog"), testing::HasSubstr("Ahri"));
}

TEST_F(RelayCommands, RefuseWhatNobodyKnows) {
    // Event names are compared with their case: "algo-result" is known, "Algo-Result" is refused,
    // and the error repeats the refused name.
    EXPECT_EQ(relayed.handle_webview_event("Algo-Result", {}).error().text(), "Algo-Result");
    EXPECT_TRUE(relayed.handle_webview_event("append-crash-log", {1, 2}));
    // Of the two arguments only the first reaches the page.
    EXPECT_THAT(take_events(), testing::ElementsAre("append-crash-log 1"));
}

}
}
