/*
 * Takes the training commands through choosing a challenge, deciding on it in champion select, and
 * exchanging the profile with a synced copy. The fixture provides the account, a fixed clock and a
 * folder for match data; a test that wants to choose must first call offer_training_challenges.
 * Later expectations rest on the state earlier calls left behind, so the calls cannot be reordered
 * freely.
 */
#include "commands/settings/training_commands.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/game/training_policy.hpp"
#include "coach/quests/training_challenge/profile.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/settings/account_identity.hpp"
#include "support/commands/command_test.hpp"
#include "support/match_data.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

struct TrainingCommands : test::CommandTest {
    test::MatchDataFolder data;

    TrainingCommands() {
        // The clock stands still at this value, and the sync test expects the same number as the
        // start of the weekly history.
        clock.set_unix_ms(1'797'854'400'000);
        settings::set_current_account_puuid("p-1");
        add_training_commands(registry, context);
    }
    // The account and the offer are set through free functions and outlive the fixture. Putting
    // both back lets the next test start with nothing offered.
    ~TrainingCommands() override {
        settings::set_current_account_puuid("");
        offer_training_challenges(false);
    }

    std::string choose(std::string_view id) {
        return call("training_challenge_set_active", fmt::format(R"({{"payload": {{"challengeId": "{}"}}}})", id));
    }
    // The role sent is top whatever the challenge, which is what makes the mid lane challenge fail
    // until the session says otherwise.
    std::string decide(std::string_view decision, std::string_view challenge = "mid_lane_impact") {
        return call("training_challenge_set_match_decision",
                    fmt::format(R"({{"payload": {{"challengeId": "{}", "decision": "{}", "role": "top"}}}})", challenge,
                                decision));
    }
};

TEST_F(TrainingCommands, NothingIsChosenWhereNothingIsOffered) {
    EXPECT_EQ(parsed(call("training_challenge_get_profile"))["offered"], false);
    EXPECT_EQ(choose("mid_lane_impact"), "training_challenge_unavailable");
    EXPECT_EQ(decide("accepted"), "training_challenge_unavailable");
    EXPECT_TRUE(take_events().empty());
}

TEST_F(TrainingCommands, TheChosenChallengeIsTakenOnForItsRole) {
    offer_training_challenges(true);
    EXPECT_EQ(choose("x"), "unsupported_training_challenge");
    EXPECT_EQ(parsed(choose("mid_lane_impact"))["id"], "mid_lane_impact");
    // One event in all: the refused "x" before it must not have told the windows anything.
    EXPECT_EQ(take_events().size(), 1);
    EXPECT_EQ(parsed(call("training_challenge_get_profile"))["id"], "mid_lane_impact");

    // The challenge is chosen, but there is no champion select yet. The phase set on the next line
    // is what lets the following calls get as far as their own errors.
    EXPECT_EQ(decide("accepted"), "training_challenge_draft_changed");
    state.inner.lock()->raw_gameflow_phase = "ChampSelect";
    EXPECT_EQ(decide("accepted", "loss_control"), "inactive_training_challenge");
    EXPECT_EQ(decide("accepted"), "training_challenge_role_changed") << "he is on top";
    EXPECT_EQ(decide("pending"), "invalid_training_challenge_decision");
    // Skipping does not need the role to fit, since the call still sends top. The decision is also
    // read without regard to the capital letter.
    EXPECT_EQ(parsed(decide("Skipped"))["decision"]["decision"], "skipped");
    // Cell 2 is the local player and its position is middle, so the session's role wins over the
    // top in the payload and the answer says MID.
    state.inner.lock()->champ_select_session =
        parsed(R"({"localPlayerCellId": 2, "myTeam": [{"cellId": 2, "assignedPosition": "middle"}]})");
    const Json accepted = parsed(decide("accepted"));
    EXPECT_EQ(accepted["decision"]["role"], "MID");
    EXPECT_EQ(accepted["prompt"]["statusLabel"], "已接受，进入游戏后开始记录");
}

TEST_F(TrainingCommands, AnExportDoesNotHideTheOldFile) {
    // The profile is written to the old file name by hand, and the export runs before anything
    // else reads it. If the export left an empty new profile behind, the second call would no
    // longer find the old challenge.
    coach::TrainingProfile old;
    old.active.challenge_id = "top_lane_impact";
    replace_json(data.path() / "training_challenges" / "profile_v1.json", coach::training_profile_json(old)).value();
    EXPECT_EQ(parsed(call("training_challenge_export_sync_state"))["state"]["active"]["challengeId"],
              "top_lane_impact");
    EXPECT_EQ(parsed(call("training_challenge_get_profile"))["id"], "top_lane_impact");
}

TEST_F(TrainingCommands, TheNewerProfileCountsAndTheWeeksStayHere) {
    // The spaces around the account key are deliberate and must be tolerated. Members of more are
    // set last, so they can replace the key, as the mismatch case does.
    auto merge = [&](const Json& profile, const Json& more) {
        Json payload = Json::object({{"accountKey", " riot:p-1 "}, {"state", profile}});
        for (const auto& [key, value] : more.members()) payload.set(key, value);
        return call("training_challenge_merge_sync_state", Json::object({{"payload", payload}}).to_text());
    };
    const Json exported = parsed(call("training_challenge_export_sync_state"));
    // The weekly history is left out of the export but is still in the profile the page gets. A
    // merge must therefore keep the local one.
    EXPECT_FALSE(exported["state"].contains("weeklyHistory"));
    EXPECT_EQ(exported["clientUpdatedAtMs"], 0);
    const std::uint64_t weeks_since = 1'797'854'400'000;
    EXPECT_EQ(parsed(call("training_challenge_get_profile"))["weeklyHistory"]["coverageStartedAtMs"], weeks_since);

    Json mine = exported["state"];
    EXPECT_EQ(parsed(merge(mine, {}))["imported"], false);
    mine.member("active").set("challengeId", "top_lane_impact");
    // Merging the unchanged export brings nothing in. With a selection time of 5 the copy counts
    // as newer than a profile in which nothing was chosen, so it is imported.
    mine.member("active").set("selectedAtMs", 5);
    const Json merged = parsed(merge(mine, {}));
    EXPECT_EQ(merged["imported"], true);
    EXPECT_EQ(merged["profile"]["id"], "top_lane_impact");
    EXPECT_EQ(merged["profile"]["weeklyHistory"]["coverageStartedAtMs"], weeks_since);
    // The same profile a second time is not newer, and a client time of 9 does not make it so,
    // neither as text nor as a number under the other spelling.
    EXPECT_EQ(parsed(merge(mine, Json::object({{"clientUpdatedAtMs", "9"}, {"client_updated_at_ms", 9}})))["imported"],
              false);
    EXPECT_EQ(merge(parsed("[]"), {}), "invalid_training_challenge_sync_state");
    EXPECT_EQ(merge(mine, Json::object({{"accountKey", "riot:p-2"}})), "active_riot_account_mismatch");
    settings::set_current_account_puuid("");
    EXPECT_EQ(call("training_challenge_export_sync_state"), "active_riot_account_required");
}

}
}
