#include "services/companion/gateway_outcome.hpp"
#include <gmock/gmock.h>
#include <random>
#include "services/companion/runtime_store.hpp"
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
        "gates": {"queueWaiting": true}, "turnTrace": {"mainScreen": {"status": "idle"}}, "gatewayCode": "1"})");
    for (int i = 0; i < 5000; ++i) {
        Json disturbed = document;
        disturb(disturbed, chance);
        store_session_apply_gateway_outcome(store, disturbed);
        const Json session = store.read([](const RuntimeRecord& record) { return record.session.to_json(); });
        ASSERT_EQ(parse_json(session.to_text()), session) << disturbed.to_text();
    }
}

}
}
