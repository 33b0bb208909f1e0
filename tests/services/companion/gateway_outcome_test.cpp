#include "services/companion/gateway_outcome.hpp"
#include <gmock/gmock.h>
#include <random>
#include "services/companion/replies.hpp"
#include "support/disturbed.hpp"
#include "support/parsed.hpp"

namespace tarnivel::companion {
namespace {

class CompanionGateway : public testing::Test {
protected:
    Json tell(const char* outcome) {
        store_session_apply_gateway_outcome(store, parsed(outcome));
        return store.to_json()["session"];
    }

    ManualClock clock;
    RuntimeStore store{clock};
};

TEST_F(CompanionGateway, SaysWhetherTheCompanionMayRun) {
    const struct {
        const char *document, *phase;
        std::vector<std::string> flags;  // that are set
    } cases[] = {
        {R"({"outcome": "queue_waiting"})", "queueing", {"queueWaiting", "runtimeSuspended"}},
        {R"({"outcome": "force_logout_required"})", "ended", {"forceLogoutRequired", "runtimeSuspended", "terminal"}},
        {R"({"outcome": "allowed", "phase": " speaking "})", "replying", {"runtimeAllowed"}},
        {R"({"outcome": "maintenance", "runtimeAllowed": "yes"})",
         "suspended",
         {"maintenanceActive", "runtimeAllowed", "runtimeSuspended"}},
        {R"({"outcome": "ok", "actions": ["logout_user"]})", "idle", {"forceLogoutRequired", "runtimeAllowed"}},
        {R"({"outcome_plan": {"outcome": "rebind_required"}, "dispatch_allowed": "1"})",
         "suspended",
         {"dispatchAllowed", "rebindRequired", "runtimeSuspended"}},
        {R"({"authority": 1, "authority_snapshot": {"queue_waiting": true}, "runtimeGates": {"maintenance": "true"}})",
         "idle",
         {"maintenanceActive", "queueWaiting", "runtimeSuspended"}},
        {R"({"next_actions": ["teardown_runtime", 5]})", "idle", {"runtimeAllowed", "runtimeSuspended"}},
    };
    for (const auto& c : cases) {
        store_forget_user(store);
        const Json session = tell(c.document);
        std::vector<std::string> flags;
        for (const auto& [key, value] : session["gatewayOutcome"].members())
            if (value == Json(true)) flags.emplace_back(key);
        EXPECT_EQ(flags, c.flags) << c.document;
        EXPECT_EQ(session["phase"], Json(c.phase)) << c.document;
    }
}

TEST_F(CompanionGateway, WhatItDoesNotMentionStays) {
    tell(R"({"outcome": "ok", "actions": ["suspend_runtime"], "gatewayCode": "900", "gateway_message": "hello"})");
    const Json before = store.to_json()["session"];
    clock.advance(1s);
    for (const char* nothing : {"[]", R"("a")", R"({"gatewayCode": "901"})", R"({"outcome": " ", "actions": 1})"})
        EXPECT_EQ(tell(nothing)["gatewayOutcome"], before["gatewayOutcome"]) << nothing;
    EXPECT_EQ(before["transportContext"]["gatewayMessage"], Json("hello"));
    const Json later = tell(R"({"phase": "sleep"})");
    EXPECT_EQ(later["phase"], Json("suspended"));
    EXPECT_EQ(later["gatewayOutcome"]["runtimeSuspended"], Json(true));

    const Json traced = tell(R"({"session_context": {"turn_trace": {"main_screen": {"source_active": "yes"},
                                                                    "replyActive": true}}})");
    EXPECT_EQ(traced["turnTrace"]["mainScreenSourceActive"], Json(true));
    EXPECT_EQ(traced["replyActive"], Json(true));
}

TEST_F(CompanionGateway, SaysWhoAnswersAndWhatHeTakes) {
    const Json first = tell(R"({"modelLane": {"model_id": "m-1", "hostRoute": {"httpBase": "h"}, "ws_base": "w",
        "capabilitySnapshot": {"supportsVoice": "yes", "maxContextTokens": 4294967296},
        "availabilityByModel": [1, 2]}})");
    const Json& lane = first["modelLane"];
    EXPECT_EQ(first["lastTransitionReason"], Json("model_lane_trace_applied"));
    EXPECT_EQ(lane["hostRouteResolved"], Json(true));
    EXPECT_EQ(lane["supportsVoice"], Json(true));
    EXPECT_EQ(lane["maxContextTokens"], Json());
    EXPECT_EQ(lane["availabilityModelCount"], Json(2));
    const Json routed = tell(R"({"route": {"capability_snapshot": {"max_context_tokens": "8192"}}})")["modelLane"];
    EXPECT_EQ(routed["selected"], Json(true)) << "as before";
    EXPECT_EQ(routed["hostRouteResolved"], Json(false));
    EXPECT_EQ(routed["maxContextTokens"], Json(8192));

    const auto policy = [&](const char* document) { return tell(document)["providerPolicyAudit"]; };
    EXPECT_EQ(policy(R"({"providerPolicyAudit": {}})")["uncertaintyMode"], Json("limited"));
    EXPECT_EQ(policy(R"({"providerPolicyAudit": {"selectedRails": ["presence"]}})")["uncertaintyMode"], Json("normal"));
    const Json dropped = policy(R"({"session_context": {"runtime_gates": {"drop_reasons": [
        "main_screen_stream_disabled", "main_screen_source_missing", "presence_not_ready", "unknown"]}}})");
    EXPECT_EQ(dropped["droppedRails"], parsed(R"(["main_screen", "presence"])"));
    EXPECT_EQ(dropped["uncertaintyMode"], Json("degraded"));
    EXPECT_EQ(dropped["correctionMode"], Json("rail_uncertainty_guarded"));
    const Json blocked = policy(R"({"authority": {"terminal": true, "queueWaiting": true}, "providerPolicyAudit":
        {"replyPolicy": {"playback_required": "1"}, "correctionMode": "own"}})");
    EXPECT_EQ(blocked["uncertaintyMode"], Json("blocked"));
    EXPECT_EQ(blocked["correctionMode"], Json("own"));
    EXPECT_EQ(blocked["replyPolicy"]["requiresPlaybackDrain"], Json(true));
}

TEST_F(CompanionGateway, ASignInEndsTheVerdictOfTheLastOne) {
    tell(R"({"outcome": "allowed", "actions": ["logout_user"]})");
    EXPECT_EQ(store.to_json()["railGovernor"]["status"], Json("terminal"));
    store_admit_user(store);
    EXPECT_EQ(tell(R"({"outcome": "allowed"})")["gatewayOutcome"]["forceLogoutRequired"], Json(false));
    EXPECT_EQ(store.to_json()["railGovernor"]["status"], Json("ready"));
    const Json before = store.to_json();
    clock.advance(1s);
    store_admit_user(store);
    EXPECT_EQ(store.to_json(), before) << "a new token says nothing";
}

TEST_F(CompanionGateway, WhateverStrangersSendItCanBeWritten) {
    std::minstd_rand chance(54);
    const Json document = parsed(R"({"outcome": "maintenance", "phase": "reply", "actions": ["a"], "terminal": false,
        "gates": {"queueWaiting": true}, "turnTrace": {"mainScreen": {"status": "idle"}}, "gatewayCode": "1",
        "route": {"modelLane": {"capabilitySnapshot": {"maxContextTokens": 5}, "availabilityByModel": [1]}},
        "providerPolicyAudit": {"dropReasons": ["presence_a"], "replyPolicy": {"mode": "a"}},
        "item": {"replyTurnId": "a", "reply": {"text": "b c", "visible": true}, "content": {"replyPlan": {}}}})");
    for (int i = 0; i < 5000; ++i) {
        Json disturbed = document;
        disturb(disturbed, chance);
        store_session_apply_gateway_outcome(store, disturbed);
        store_apply_reply_downlink(store, disturbed);
        const Json session = store.read([](const RuntimeRecord& record) { return record.session.to_json(); });
        ASSERT_EQ(parse_json(session.to_text()), session) << disturbed.to_text();
    }
}

}
}
