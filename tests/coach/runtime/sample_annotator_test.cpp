/*
 * Follows one evidence object through repeated annotation while the surroundings fill up. While no
 * runtime is managed the map evidence stays null, a runtime without a signed-in player gives a
 * reason instead, and after sign-in the quest state and plan come from the live state.
 */
#include "coach/runtime/sample_annotator.hpp"
#include "coach/runtime/ticking_coach.hpp"

namespace tarnivel::coach {
namespace {

TEST_F(CoachTickTest, ASampleTellsWhatTheScreenShowed) {
    const recording::SampleAnnotator annotate = sample_annotator(context);
    live_client::LiveClientSnapshot snapshot;
    snapshot.document = parsed(R"({"allPlayers": []})");
    recording::SampleEvidence evidence;
    annotate(evidence, snapshot);
    EXPECT_TRUE(evidence.map_evidence.is_null()) << "nobody coaches";

    // The empty owner makes this pointer delete nothing, so the application can use coach without
    // taking ownership of it.
    application.managed().manage(std::shared_ptr<CoachRuntime>(std::shared_ptr<void>(), &coach));
    const auto reason = [&] {
        annotate(evidence, snapshot);
        return evidence.map_evidence["availability"]["reason"];
    };
    EXPECT_EQ(reason(), Json("runtime_auth_required"));
    sign_in();
    EXPECT_NE(reason(), Json("runtime_auth_required"));
    EXPECT_FALSE(evidence.map_evidence["availability"]["status"].is_null());
    coach.live.lock()->quests.current_quest_plan = Json::object({{"planId", "p"}});
    coach.live.lock()->quests.last_quest_state = Json::object({{"role", "MID"}});
    annotate(evidence, snapshot);
    EXPECT_EQ(evidence.quests["role"], Json("MID"));
    EXPECT_EQ(evidence.coach_references["questPlan"]["planId"], Json("p"));
}

}
}
