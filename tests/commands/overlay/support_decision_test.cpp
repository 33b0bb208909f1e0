/*
 * Sends the same feedback again and again while the surroundings are completed one by one, so each
 * refusal of the command is seen in the order in which it is checked. The command needs a coach
 * runtime, then a running game, a shown tip that matches the report, a signed-in user and at last
 * a backend that accepts the event. Each step keeps what the steps before it set up.
 */
#include "commands/overlay/support_decision.hpp"
#include "coach/runtime/coach_runtime.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/settings/account_identity.hpp"
#include "services/sidecar/sidecar_manager.hpp"
#include "support/commands/command_test.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

struct SupportDecision : test::CommandTest {};

TEST_F(SupportDecision, TheBackendHearsWhatASupportThinksOfADecision) {
    const char* command = "coach_support_decision_viewed";
    add_support_decision_command(registry, context);
    const auto report = [&] {
        return call(command, R"({"payload": {"event": "feedback", "reasonCode": "helpful", "windowId": "w",
                                             "gameId": "7", "accountKey": "riot:unbound"}})",
                    "overlay-main");
    };
    EXPECT_EQ(report(), "coach_runtime_unavailable");

    test::ScriptedHttp http;
    sidecar::SidecarManager sidecar(context, http);
    live_client::LiveClientPoll poll(http, state, settings);
    backend::Service backend(http, settings);
    const auto coach = std::make_shared<coach::CoachRuntime>(context, sidecar, poll, backend);
    application.managed().manage(coach);
    EXPECT_EQ(report(), "support_pilot_game_unavailable");

    // The lock lives for one statement, so it is released before the next report runs the command.
    const auto inner = [&] { return state.inner.lock(); };
    inner()->raw_gameflow_phase = "InProgress";
    inner()->gameflow_session = parsed(R"({"gameData": {"gameId": 7}})");
    inner()->gameflow_game_id = 7;
    EXPECT_EQ(report(), "support_pilot_view_binding_mismatch") << "none is shown";

    // The window id, the game id and the account key shown here equal those in the payload of the
    // report; without them the binding check refuses it.
    coach->live.lock()->support_pilot.observation = {.window_key = "7", .game_time = 300, .fact = {}};
    coach->live.lock()->support_pilot.shown =
        parsed(R"({"gameId": "7", "accountKey": "riot:unbound", "windowId": "w"})");
    EXPECT_EQ(report(), "support_pilot_auth_required");
    settings.store_setting_value("authSession", parsed(R"({"token": "t"})")).value();
    EXPECT_EQ(report(), "support_pilot_event_unavailable");

    // Up to here no answer was scripted for this request, which gives "unavailable". A status of
    // 500 is an answer, but not an acceptance, and 204 is enough for success.
    const std::string events = "POST " + backend.first_address() + "/api/coach/strategic-tip/events";
    http.answer(events, HttpResponse{.status = 500});
    EXPECT_EQ(report(), "support_pilot_event_not_accepted");
    http.answer(events, HttpResponse{.status = 204});
    EXPECT_EQ(report(), R"({"ok":true})");
    // The time comes from the observation and not from the page: 300 seconds become 300000
    // milliseconds.
    EXPECT_EQ(parsed(http.seen().back().body)["gameTimeMs"], Json(300'000));
    // Tasks are stopped while the HTTP double, the sidecar and the backend declared above still
    // exist.
    tasks.stop_all();
}

}
}
