/*
 * Checks how matches move a training profile forward, how the profile is kept per user and
 * account, and what the replay settings and the prompt say of it. The profile tests work on plain
 * values: each result is settled into a profile, and the refresh that follows may lead to the next
 * tier. The stored tests go through a bridge state over a database in a temporary folder, where a
 * change is answered from memory even if it can't be written. One fixed time stands in for the
 * present in all changes to a profile, so no result depends on the real clock.
 */
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/resources.hpp"
#include "base/game/training_policy.hpp"
#include "coach/quests/training_challenge/profile_store.hpp"
#include "coach/quests/training_challenge/prompt.hpp"
#include "coach/quests/training_challenge/replay_config.hpp"
#include "coach/quests/training_challenge/views.hpp"
#include "services/match_store/match_data_hub.hpp"
#include "services/match_store/training_profiles.hpp"
#include "support/match_data.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

constexpr std::uint64_t now = 1'797'854'400'000;

TEST(TrainingCatalogue, IsSound) {
    EXPECT_EQ(training_challenge_ids().size(), 12);
    // Spaces around an id are ignored, but its case is not, so the same word in capitals finds
    // nothing.
    EXPECT_EQ(find_training_challenge("  loss_control ")->id, "loss_control");
    EXPECT_EQ(find_training_challenge("LOSS_CONTROL"), nullptr);
    // An unknown challenge id or tier is no error here: the lookup falls back to a default
    // challenge, and to the first tier of a challenge that lacks the one asked for.
    EXPECT_EQ(training_challenge_or_default("x").tier_or_first("master").success_target, 3);
    EXPECT_EQ(training_challenge_or_default("loss_control").tier_or_first("diamond").tier, "gold_plus");
    EXPECT_FALSE(training_challenges_offered());

    // Each broken catalogue is made from the shipped one, so that a single change is what the
    // error must name.
    Json document = json_resource("training/catalog.json");
    // The field is there, but as a floating-point number, and that is refused in the same words as
    // a missing one.
    document.member("challenges").item(1).set("attemptLimit", 5.0);
    EXPECT_EQ(read_training_catalogue(document).error().text(),
              "training challenge catalog missing number field attemptLimit");
    // Copying the first challenge over the second also removes the bad limit set above, so the
    // repeated id is the only thing left to complain about.
    document.member("challenges").item(1) = document["challenges"][0];
    EXPECT_EQ(read_training_catalogue(document).error().text(),
              "duplicate training challenge catalog id gank_opportunity_control");
}

// Number 0 gives a match without an id. There are four records on purpose, one more than a profile
// keeps for a match.
ChallengeResult match(int id, std::uint64_t attempts, std::uint64_t successes, std::uint64_t unassessed = 0) {
    return {.challenge_id = "loss_control",
            .tier = "gold_plus",
            .match_id = id ? std::to_string(id) : "",
            .attempts = attempts,
            .successes = successes,
            .unassessed = unassessed,
            .records = parsed("[1,2,3,4]")};
}

TEST(TrainingProfile, AMatchCountsByWhatIsSureOfIt) {
    struct Case {
        std::uint64_t attempts, successes, unassessed;
        const char* outcome;
        std::uint64_t streak;  // after a good match
    };
    // Two sure successes complete a match. With 2, 1, 1 the unassessed one could still make it
    // two, so nothing is decided and the streak stays at 1. With 2, 0, 1 even a good verdict would
    // leave it at one, so the match is missed and the streak falls to 0.
    for (const Case& c :
         {Case{3, 2, 0, "completed", 2}, Case{3, 1, 0, "missed", 0}, Case{2, 1, 1, "unassessed", 1},
          Case{2, 0, 1, "missed", 0}, Case{0, 0, 3, "unassessed", 1}, Case{0, 0, 0, "not_triggered", 1}}) {
        TrainingProfile profile;
        // A good match comes first, because a streak of 1 lets the three effects be told apart: 2
        // is raised, 1 is left alone and 0 is reset.
        settle_challenge_match(profile, match(1, 3, 3), now);
        settle_challenge_match(profile, match(2, c.attempts, c.successes, c.unassessed), now);
        const TierProgress& progress = profile.progress_of("loss_control", "gold_plus");
        EXPECT_EQ(progress.last_match_outcome, c.outcome);
        EXPECT_EQ(progress.current_streak, c.streak) << c.outcome;
        // The newest match comes first, and only three of its four records are kept.
        EXPECT_EQ(profile.recent_matches_of("loss_control")[0].records.size(), 3);
        // Matches that leave the streak alone still enter the weekly history.
        EXPECT_EQ(profile.weekly_history.entries.size(), 2);
    }
    TrainingProfile profile;
    settle_challenge_match(profile, match(1, 3, 3), now);
    // The repeat has no successes, so if it were counted it would reset the streak to 0 instead of
    // leaving it at 1.
    settle_challenge_match(profile, match(1, 3, 0), now);
    EXPECT_EQ(profile.progress_of("loss_control", "gold_plus").current_streak, 1) << "each match counts once";
    // Ten more good matches make eleven in all, of which the list keeps eight.
    for (int id = 2; id < 12; ++id) settle_challenge_match(profile, match(id, 3, 3), now);
    EXPECT_EQ(profile.recent_matches_of("loss_control").size(), 8);
}

TEST(TrainingProfile, GoodMatchesInARowLeadToTheNextTier) {
    TrainingProfile profile;
    select_training_challenge(profile, *find_training_challenge("loss_control"), now);
    // Each row holds a tier, the good matches it takes, and the state and tier that follow. The
    // last tier has no successor, so it stays where it is and only its state becomes completed.
    for (const auto& [tier, matches, state, next] :
         {std::tuple("gold_plus", 2, "active", "emerald_plus"), std::tuple("emerald_plus", 3, "active", "master"),
          std::tuple("master", 3, "completed", "master")}) {
        // The numbers start at 1 again in each tier, so a match id that was used up in one tier
        // must still count in the next.
        for (int id = 1; id <= matches; ++id) {
            // Looking before each match makes sure that the step up doesn't come early: after two
            // good matches in emerald_plus the tier must still be the same.
            EXPECT_EQ(profile.active.tier, tier);
            ChallengeResult result = match(id, 3, 3);
            // The helper names gold_plus, and progress is kept per tier, so the result has to
            // carry the tier being played.
            result.tier = tier;
            settle_challenge_match(profile, result, now);
            refresh_training_profile(profile, now);
        }
        EXPECT_EQ(profile.active.tier, next);
        EXPECT_EQ(profile.active.state, state);
    }
    // Completion belongs to the challenge and not to the selection: another challenge starts as
    // active, and going back finds the first one still completed.
    select_training_challenge(profile, *find_training_challenge("mid_lane_impact"), now);
    EXPECT_EQ(profile.active.state, "active");
    select_training_challenge(profile, *find_training_challenge("loss_control"), now);
    EXPECT_EQ(profile.active.state, "completed");
}

TEST(TrainingProfile, IsReadStrictlyAndRepaired) {
    TrainingProfile profile;
    // Number 0 has no match id, so the round trip below begins with the least complete match there
    // can be.
    settle_challenge_match(profile, match(0, 3, 3), now);
    const Json document = training_profile_json(profile);
    EXPECT_EQ(training_profile_json(read_training_profile(document).value()), document);

    // These are the defects that reading repairs: an unknown active challenge becomes the default
    // one, a blank state becomes active, an unknown entry is dropped, and a missing weekly history
    // is accepted.
    Json old = document;
    old.member("active").set("challengeId", "gone");
    old.member("active").set("state", " ");
    old.member("challenges").set("gone", parsed(R"({"tiers": {}})"));
    old.erase("weeklyHistory");
    const TrainingProfile read = read_training_profile(old).value();
    EXPECT_EQ(read.active.challenge_id, "gank_opportunity_control");
    EXPECT_EQ(read.active.state, "active");
    EXPECT_FALSE(read.challenges.contains("gone"));

    // A wrong type or a missing counter is not repaired but makes the whole read fail, so that
    // progress is never replaced by a guess.
    Json broken = document;
    broken.member("active").set("selectedAtMs", "1");
    EXPECT_FALSE(read_training_profile(broken));
    broken = document;
    broken.member("challenges").member("loss_control").member("tiers").member("gold_plus").erase("bestStreak");
    EXPECT_FALSE(read_training_profile(broken));
    EXPECT_FALSE(read_training_profile(parsed("[]")));
}

struct StoredTraining : testing::Test {
    test::MatchDataFolder data;
    ManualClock clock;
    // Members are built in the order of their declaration and destroyed in reverse. The state
    // takes the clock, so it has to stand after it, and after the folder that holds its data.
    bridge::BridgeState state{clock};
    const ProfileOwner owner{"tarnivel:u", "riot:p-1"};

    // The change keeps only a view of the id, so the text must outlive it, as the literals used
    // here do. The id must also be in the catalogue, because the result of the search is used
    // without a check.
    static ProfileChange choose(std::string_view id) {
        return
            [id](TrainingProfile& profile) { select_training_challenge(profile, *find_training_challenge(id), now); };
    }
    std::string selected(const ProfileOwner& whose) {
        return current_training_profile(state, whose).active.challenge_id;
    }
};

TEST_F(StoredTraining, AChangeThatTheDatabaseRefusesIsMadeWithTheNext) {
    change_training_profile(state, owner, choose("loss_control"));
    Database database = match_store::open_match_data_hub().value();
    // Renaming the table makes the next write fail while the state still holds the profile in
    // memory.
    ASSERT_TRUE(database.run("ALTER TABLE training_challenge_state RENAME TO gone"));
    EXPECT_EQ(change_training_profile(state, owner, choose("mid_lane_impact")).active.challenge_id, "mid_lane_impact");
    EXPECT_EQ(selected(owner), "mid_lane_impact");
    ASSERT_TRUE(database.run("ALTER TABLE gone RENAME TO training_challenge_state"));

    // This change selects nothing. If mid_lane_impact is stored afterwards, it can only come from
    // the refused change, written together with this one.
    change_training_profile(state, owner,
                            [](TrainingProfile& profile) { settle_challenge_match(profile, match(1, 3, 3), now); });
    // A second state has nothing in memory, so what it tells must come from the database.
    bridge::BridgeState later{clock};
    const TrainingProfile stored = current_training_profile(later, owner);
    EXPECT_EQ(stored.active.challenge_id, "mid_lane_impact");
    EXPECT_EQ(stored.progress_of("loss_control", "gold_plus").current_streak, 1);
    EXPECT_EQ(selected({"tarnivel:u", "riot:p-2"}), "gank_opportunity_control");
}

TEST_F(StoredTraining, AProfileThatCantBeReadIsNeverReplaced) {
    const Json unknown = parsed(R"({"schemaVersion": "training_challenge_profile_v9"})");
    // The callback ignores what is stored and returns the document to put in its place, which
    // plants a row of a schema that the reader doesn't know.
    ASSERT_TRUE(match_store::update_training_challenge_profile(
        owner.user, owner.account, [&](const auto&) -> Result<std::optional<Json>> { return unknown; }));
    EXPECT_EQ(change_training_profile(state, owner, choose("mid_lane_impact")).active.challenge_id, "mid_lane_impact");
    // The change above was answered as if made, but the row must stay as it was, or a profile that
    // this program can't read would be lost.
    EXPECT_EQ(match_store::load_training_challenge_profile_row(owner.user, owner.account).value(), unknown);
}

TEST_F(StoredTraining, TheOldFileGoesToTheFirstAccount) {
    TrainingProfile old;
    // The change is applied to a local profile, so the state learns of it only through the file.
    choose("top_lane_impact")(old);
    const fs::path file = data.path() / "training_challenges" / "profile_v1.json";
    replace_json(file, training_profile_json(old)).value();
    // The order of the questions matters. The guest asks first, gets the default and must not use
    // up the file; then the first real account takes it over, and the second one finds it already
    // taken.
    EXPECT_EQ(selected({"guest:local", "riot:unbound"}), "gank_opportunity_control");
    EXPECT_EQ(selected(owner), "top_lane_impact");
    EXPECT_EQ(selected({"tarnivel:u", "riot:p-2"}), "gank_opportunity_control");
    EXPECT_TRUE(fs::exists(file));
}

TEST(TrainingReplay, SaysWhatIsTrained) {
    const test::TemporaryFolder folder;
    // A variable that holds only spaces counts as not set, so the other one decides.
    const test::Variable first("TARNIVEL_TRAINING_CHALLENGE_REPLAY_CONFIG", "  ");
    auto load = [&](const char* document) {
        // The variable is set only while the lambda runs, and each call writes the same file anew,
        // so no case sees the settings of another.
        const test::Variable second("TARNIVEL_RUNTIME_REPLAY_CONFIG", folder.write("c.json", document).string());
        return load_training_replay_config();
    };
    EXPECT_FALSE(load_training_replay_config());
    // The text "no" is not a boolean and so doesn't switch the challenge off. The keys may be
    // written with underscores, as here, or in camel case, as below.
    const auto whole = load(R"({"training_challenge": {"challenge_id": "loss_control", "enabled": "no"}})");
    EXPECT_EQ(whole->challenge->role, "JUNGLE");
    EXPECT_TRUE(whole->challenge->enabled);
    // An unknown challenge leaves the settings valid but without a challenge.
    EXPECT_FALSE(load(R"({"trainingChallenge": {"challengeId": "x"}})")->challenge);
    // Of the four lines one is empty and one is broken JSON. Both are skipped, which leaves the
    // signals 1 and 2. A signal file that doesn't exist, however, makes the whole load fail.
    folder.write("s.jsonl", "1\n\n{\n2");
    EXPECT_EQ(load(R"({"runtimeSignals": "s.jsonl"})")->runtime_signals.size(), 2);
    EXPECT_FALSE(load(R"({"runtimeSignals": "gone.jsonl"})"));
}

TEST(TrainingPrompt, SaysWhetherTheRoleFits) {
    struct Case {
        const char *role, *decision, *status;
        bool can_accept;
    };
    // Spaces and case don't matter in the role, nor case in the decision, and an unknown decision
    // is the same as none. A role that doesn't fit outweighs an acceptance: the third case tells
    // that nothing is recorded although the player accepted.
    for (const Case& c : {Case{" jungle ", "Accepted", "已接受，进入游戏后开始记录", true},
                          Case{"JUNGLE", "maybe", "进入游戏前确认是否接受本局挑战", true},
                          Case{"middle", "accepted", "这局不是打野，挑战不记录", false},
                          Case{"", "skipped", "这局不记录，连续进度不受影响", false}}) {
        const Json prompt = training_prompt({}, "s", c.role, c.decision);
        EXPECT_EQ(prompt["statusLabel"], c.status);
        EXPECT_EQ(prompt["canAccept"], c.can_accept) << c.role;
        EXPECT_FALSE(prompt["challenge"].contains("weeklyHistory"));
    }
}

}
}
