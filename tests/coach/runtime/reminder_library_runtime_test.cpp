/*
 * Runs the stored reminder library, and the rules drawn from it, against a RunningCoach whose
 * settings document each test chooses. The first group reads with current_reminder_library,
 * changes a copy, hands it to commit_reminder_library together with the library the change began
 * with, and then compares the result, the stored setting and the next read. The second group goes
 * through replace_reminder_rules, which takes a flat list as an editor holds it, and
 * load_game_reminder_rules, which gives the rules in force. Rules for one match depend on the
 * gameflow phase kept behind the bridge's lock, which RunningCoach sets to InProgress and some
 * tests move on.
 */
#include <gmock/gmock.h>
#include <thread>
#include "coach/reminders/engine/state.hpp"
#include "coach/reminders/library/game_rules.hpp"
#include "coach/reminders/library/reminder_rules_runtime.hpp"
#include "coach/reminders/library/reminder_session_runtime.hpp"
#include "coach/reminders/library/stored_library.hpp"
#include "coach/runtime/running_coach.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "support/stored_reminders.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;

const std::string rule = stored_rule().to_text();

// A document under one of the keys, with the rule in the deck "A"
std::string stored(std::string_view key, std::string_view tag, std::string_view more = "") {
    // Doubled braces come out as single ones, and {:0>64} turns the 0 into 64 zeros. `more` lands
    // behind the library's closing brace, so it has to begin with a comma. Tests count on from
    // revision 4 and epoch 2, so a change here moves the 5s and 3s expected below.
    return fmt::format(
        R"({{"{}": {{"schemaVersion": "{}", "legacyFingerprint": "{:0>64}", "revision": 4, "executionEpoch": 2,
            "appliedDeckIds": ["A"], "decks": [{{"id": "A", "name": "A", "rules": [{}]}}], "looseRules": []}}{}}})",
        key, tag, 0, rule, more);
}
// Both contain `rule` and must stay below it, because globals of one file are initialised in the
// order they are defined.
const std::string newest = stored("coachReminderLibraryV4", "coach_reminder_library_v4"),
                  older = stored("coachReminderLibraryV3", "coach_reminder_library_v3");

// Success becomes the empty text, so a single comparison covers both ways a call can end, and a
// failing test prints the error itself.
std::string outcome(const auto& result) { return result ? "" : result.error().text(); }

// Only the name differs from the original; revision, schema version and fingerprint are carried
// over, as they would be in a real edit. The library needs at least one deck.
ReminderLibrary renamed(const ReminderLibrary& library, std::string name) {
    ReminderLibrary changed = library;
    changed.decks[0].name = std::move(name);
    return changed;
}

TEST(ReminderLibraryRuntime, FindsTheLibraryInEachOfItsPlaces) {
    struct Case {
        std::string settings;
        const char* outcome;
        std::uint64_t revision;
    };
    // A key accepts only its own tag: V4 with a v3 tag is an error. So is null under V4, which
    // doesn't count as absent. The last case shows that a good V4 library is enough, whatever lies
    // under V3. A bare list of rules becomes the first deck of a library with revision 0.
    const Case cases[] = {
        {newest, "", 4},
        {older, "", 4},
        {stored("coachReminderLibraryV2", "coach_reminder_library_v2"), "", 4},
        {fmt::format(R"({{"coachCustomRemindersV1": [{}]}})", rule), "", 0},
        {stored("coachReminderLibraryV4", "coach_reminder_library_v3"), "invalid_reminder_library", 0},
        {R"({"coachReminderLibraryV4": null})", "invalid_reminder_library", 0},
        {stored("coachReminderLibraryV4", "coach_reminder_library_v4", R"(, "coachReminderLibraryV3": 7)"), "", 4},
    };
    for (const Case& c : cases) {
        const RunningCoach coach(c.settings);
        const auto library = current_reminder_library(coach.services);
        EXPECT_EQ(outcome(library), c.outcome) << c.settings;
        // The revision in a refused case is only a filler and is never compared.
        if (!library) continue;
        EXPECT_EQ((*library)->revision, c.revision) << c.settings;
        EXPECT_THAT((*library)->decks.at(0).rules.items(), ElementsAre(parsed(rule))) << c.settings;
    }
}

TEST(ReminderLibraryRuntime, ANewUserBeginsWithTheProgramsOwnRules) {
    const RunningCoach coach(R"({"clientLocale": "en-US"})");
    const SharedLibrary library = current_reminder_library(coach.services).value();
    EXPECT_EQ(library->revision, 1);
    EXPECT_EQ(library->decks.at(1).name, "Top Lane Core");
    // Nothing but a read has happened so far, so it was the read that stored the first library, as
    // revision 1.
    EXPECT_EQ(coach.settings.read_setting_value("coachReminderLibraryV4")["revision"], 1);
    EXPECT_EQ(*current_reminder_library(coach.services).value(), *library);
    EXPECT_FALSE(load_game_reminder_rules(coach.services)->empty());
}

TEST(ReminderLibraryRuntime, ReadsAgainOnlyWhenTheRevisionHasChanged) {
    RunningCoach coach(newest);
    const auto first = current_reminder_library(coach.services).value();
    // Without a star this compares the pointers, not what they point to: the second read has to
    // hand out the same object, not an equal one.
    EXPECT_EQ(current_reminder_library(coach.services).value(), first) << "the very same";
    Json document = *coach.settings.read_setting_value("coachReminderLibraryV4");
    document.set("revision", 5);
    // Writes past commit_reminder_library, straight into the settings. Only the revision in the
    // document, now 5 instead of 4, can show that the library held from the first read is out of
    // date.
    ASSERT_TRUE(coach.settings.commit_setting_value("coachReminderLibraryV4", document));
    EXPECT_EQ(current_reminder_library(coach.services).value()->revision, 5);
}

TEST(ReminderLibraryRuntime, StoresWhatHasChanged) {
    RunningCoach coach(newest);
    const SharedLibrary library = current_reminder_library(coach.services).value();
    const settings::SettingsDocument before = coach.settings.document();
    // A commit that changes nothing keeps revision 4 and leaves the settings as they were.
    EXPECT_EQ(commit_reminder_library(coach.services, *library, *library).value()->revision, 4);
    EXPECT_TRUE(coach.settings.document().same_values(before));

    ReminderLibrary changed = renamed(*library, "New");
    // The caller's revision doesn't count: the stored one is 4, so the result is 5 and not 78.
    changed.revision = 77;
    // The library has a rule "r1" but none called "gone", so one of the two sources is left after
    // the commit.
    changed.review_sources = {{"r1", "7", "riot:p", "tarnivel:u"}, {"gone", "7", "riot:p", "tarnivel:u"}};
    const SharedLibrary stored = commit_reminder_library(coach.services, changed, *library).value();
    EXPECT_EQ(stored->revision, 5);
    EXPECT_EQ(stored->review_sources.size(), 1);
    EXPECT_EQ(*current_reminder_library(coach.services).value(), *stored);

    ReminderLibrary last = *stored;
    // The largest 64-bit number, where adding one would wrap round to 0 and make the newest
    // library look like the oldest.
    last.revision = std::uint64_t(-1);
    EXPECT_EQ(outcome(commit_reminder_library(coach.services, renamed(last, "Newer"), last)),
              "reminder_revision_exhausted");
}

// Nothing can be written there any more.
void lose_settings_folder(const RunningCoach& coach) {
    // A plain file takes the folder's place. With the folder merely deleted, a write could succeed
    // by creating it again.
    fs::remove_all(coach.folder.path());
    create_file(coach.folder.path(), "").value();
}

TEST(ReminderLibraryRuntime, WhatCannotBeStoredHasNotHappened) {
    RunningCoach coach(newest);
    // The coach has read its settings by now, so reading still works from memory and only writing
    // fails.
    lose_settings_folder(coach);
    const SharedLibrary library = current_reminder_library(coach.services).value();
    EXPECT_FALSE(commit_reminder_library(coach.services, renamed(*library, "New"), *library));
    EXPECT_EQ(current_reminder_library(coach.services).value(), library);
    // One rule is meant for the library and one for this match only. The save fails as a whole, so
    // the list afterwards shows neither of them, just "r1".
    const Json rules = Json::array({stored_rule("r2"), stored_rule("s", R"({"sessionOnly": true})")});
    EXPECT_FALSE(replace_reminder_rules(coach.services, rules, {}));
    EXPECT_EQ(library_rules_without_context(coach.services), Json::array({stored_rule("r1")}));
}

TEST(ReminderLibraryRuntime, MakesALibraryOnlyOnceOfWhatIsStored) {
    // Neither has a library in its settings: the first has only the old list, the second nothing,
    // and no folder to write to. A library that can't be found in the settings must still be the
    // same object on the next read.
    RunningCoach older_user(fmt::format(R"({{"coachCustomRemindersV1": [{}]}})", rule)), new_user;
    lose_settings_folder(new_user);
    for (RunningCoach* coach : {&older_user, &new_user}) {
        const SharedLibrary made = current_reminder_library(coach->services).value();
        EXPECT_EQ(current_reminder_library(coach->services).value(), made) << "the very same";
    }
    // Once the old list itself changes, the library made from it has to be made anew.
    ASSERT_TRUE(older_user.settings.commit_setting_value("coachCustomRemindersV1", Json::array()));
    EXPECT_TRUE(current_reminder_library(older_user.services).value()->decks[0].rules.empty());
}

TEST(ReminderLibraryRuntime, MovesToTheNewestPlaceOnlyOnce) {
    RunningCoach coach(older);
    const SharedLibrary library = current_reminder_library(coach.services).value();
    ASSERT_TRUE(commit_reminder_library(coach.services, renamed(*library, "New"), *library));
    // A library with the v3 schema stays under the V3 key, where its revision goes from 4 to 5.
    EXPECT_FALSE(coach.settings.document().contains("coachReminderLibraryV4"));
    EXPECT_EQ(coach.settings.read_setting_value("coachReminderLibraryV3")["revision"], 5);

    ReminderLibrary raised = renamed(*library, "Raised");
    // The schema version decides the key: raising it is what moves the library to V4.
    raised.schema_version = library_v4;
    const SharedLibrary newer = commit_reminder_library(coach.services, raised, *library).value();
    EXPECT_NE(newer->legacy_fingerprint, library->legacy_fingerprint);
    EXPECT_EQ(current_reminder_library(coach.services).value()->decks[0].name, "Raised");
    // The same base, still at revision 4, was accepted for "Raised" although V3 already held 5.
    // After the move it is refused, or a late change to the old library would compete with the new
    // one.
    EXPECT_EQ(outcome(commit_reminder_library(coach.services, renamed(*library, "Late"), *library)),
              "reminders_changed");
}

TEST(ReminderLibraryRuntime, OlderVersionsReadItWhileNothingNewIsUsed) {
    // With reminderMultiEnabled off and no rules at all, the library needs nothing beyond the v2
    // schema, so the commit writes it under the V2 key with the v2 tag.
    RunningCoach coach(R"({"reminderMultiEnabled": false, "coachCustomRemindersV1": []})");
    const SharedLibrary library = current_reminder_library(coach.services).value();
    ASSERT_TRUE(commit_reminder_library(coach.services, renamed(*library, "New"), *library));
    EXPECT_EQ(coach.settings.read_setting_value("coachReminderLibraryV2")["schemaVersion"],
              "coach_reminder_library_v2");
    EXPECT_EQ(current_reminder_library(coach.services).value()->decks[0].name, "New");
}

TEST(ReminderLibraryRuntime, ANewEpochMakesEveryRuleNew) {
    RunningCoach coach(newest);
    const std::string key = narration_session_key(coach.services);
    // The key ends in the execution epoch, 2 in the stored document. Raising the epoch to 3
    // therefore gives another key, and being a stored change it also raises the revision to 5.
    EXPECT_THAT(key, testing::EndsWith(":2"));
    ASSERT_TRUE(advance_reminder_execution_epoch(coach.services));
    const SharedLibrary library = current_reminder_library(coach.services).value();
    EXPECT_EQ(library->execution_epoch, 3);
    EXPECT_EQ(library->revision, 5);
    EXPECT_NE(narration_session_key(coach.services), key);
}

TEST(ReminderLibraryRuntime, ChangesThatMeetAreAllKept) {
    constexpr int changes = 8;
    RunningCoach coach;
    {
        // The threads are joined when the vector goes at the end of this block, so the read below
        // comes after all the changes. The coach is declared outside and outlives them.
        std::vector<std::jthread> threads;
        for (int i = 0; i < changes; ++i)
            threads.emplace_back([&] {
                // Nobody has a library yet, so the threads also race to make the first one. Made
                // twice, it would show in the deck count.
                static_cast<void>(load_game_reminder_rules(coach.services));
                EXPECT_TRUE(advance_reminder_execution_epoch(coach.services));
            });
    }
    const SharedLibrary library = current_reminder_library(coach.services).value();
    EXPECT_EQ(library->decks.size(), 6) << "the first library is made once";
    // Revision 1 for the first library and one for each of the 8 changes makes 9; an update
    // overwritten by another thread would leave less.
    EXPECT_EQ(library->revision, 1 + changes);
}

TEST(ReminderRulesRuntime, TheMatchTakesOverTheRulesInForce) {
    RunningCoach coach(newest);
    // A notice on show for a rule that isn't in the library; it has to go when the new rules are
    // taken over. The lock ends with this statement, before the rules are published.
    coach.live.lock()->notices.capsules = {"7", {parsed(R"({"ruleId": "gone"})")}};
    publish_reminder_rules_changed(coach.services);
    const auto state = coach.live.lock();
    ASSERT_TRUE(state->reminders->rules_snapshot);
    EXPECT_EQ(*state->reminders->rules_snapshot, *load_game_reminder_rules(coach.services));
    EXPECT_TRUE(state->reminders->rules_valid);
    EXPECT_THAT(state->notices.capsules.capsules, testing::IsEmpty());
}

TEST(ReminderRulesRuntime, TheEditorSavesTheListItBeganWith) {
    struct Case {
        const char* name;
        std::string settings;
        Json rules, expected;
        const char* outcome;
    };
    const Json now = Json::array({stored_rule("r1")}), branches = parsed(fmt::format("[{}]", rule));
    const Json branched = Json::array({stored_rule("r1"), stored_rule("r2", R"({"branches": []})")});
    const std::string paused =
        stored("coachReminderLibraryV4", "coach_reminder_library_v4", R"(, "reminderMultiEnabled": false)");
    // `expected` is the list the editor started from. An empty array is a real claim that there
    // were no rules, and fails against "r1", while the {} passed in other tests asks for no
    // comparison. `branched` is refused for a different reason in each of its cases: the pause is
    // noticed before the empty branches are.
    const Case cases[] = {
        {"an edit", newest, Json::array({stored_rule("r1", R"({"text": "New"})")}), now, ""},
        {"begun with others", newest, now, Json::array(), "reminders_changed"},
        {"not a rule", newest, Json::array({stored_rule("r1", R"({"op": 1})")}), now, "invalid_reminder"},
        {"new branches while they are off", paused, branched, now, "multi_reminder_paused"},
        {"new branches", newest, branched, now, "invalid_reminder_branches"},
    };
    for (const Case& c : cases) {
        RunningCoach coach(c.settings);
        const auto saved = replace_reminder_rules(coach.services, c.rules, c.expected);
        EXPECT_EQ(outcome(saved), c.outcome) << c.name;
        // After a failure value_or compares the rules with themselves, so this line tests
        // successes only; the next one checks that a refused list left the old one in place.
        EXPECT_EQ(saved.value_or(c.rules), c.rules) << c.name;
        EXPECT_EQ(library_rules_without_context(coach.services), saved ? c.rules : now) << c.name;
    }
}

TEST(ReminderRulesRuntime, ARuleForThisMatchStaysOutOfTheLibrary) {
    RunningCoach coach(newest);
    const Json session_rule = stored_rule("s1", R"({"sessionOnly": true, "text": "Once"})");
    const Json rules = Json::array({stored_rule("r1"), session_rule});
    ASSERT_EQ(outcome(replace_reminder_rules(coach.services, rules, {})), "");
    EXPECT_EQ(current_reminder_library(coach.services).value()->decks[0].rules, Json::array({stored_rule("r1")}));
    const auto watched = [&] {
        std::string ids;
        // The copy keeps the list alive through the loop. Iterating directly over the result of
        // the call could leave items() pointing into a temporary that is already gone.
        const Json in_force = *load_game_reminder_rules(coach.services);
        for (const Json& each : in_force.items()) ids += *each["id"].as_text();
        return ids;
    };
    EXPECT_EQ(watched(), "r1s1");

    // Once the match is over a new rule for it can't be saved, and the whole list is refused. In
    // the lobby "s1" is no longer in force, while "r1" from the library stays.
    coach.bridge.inner.lock()->raw_gameflow_phase = "EndOfGame";
    const Json other = Json::array({stored_rule("r1"), stored_rule("s2", R"({"sessionOnly": true})")});
    EXPECT_EQ(outcome(replace_reminder_rules(coach.services, other, {})), "session_game_required");
    coach.bridge.inner.lock()->raw_gameflow_phase = "Lobby";
    EXPECT_EQ(watched(), "r1");
}

TEST(ReminderRulesRuntime, LooseRulesSurviveAListThatDoesNotShowThem) {
    RunningCoach coach(fmt::format(
        R"({{"coachReminderLibraryV4": {{"schemaVersion": "coach_reminder_library_v4", "legacyFingerprint": "{:0>64}",
            "revision": 1, "executionEpoch": 0, "appliedDeckIds": [], "decks": [], "looseRules": [{}]}}}})",
        0, rule));
    // The list neither shows "r1" nor is compared with anything, so leaving it out doesn't delete
    // it. With no deck to go into, "r2" becomes a loose rule too, ahead of the old one.
    ASSERT_EQ(outcome(replace_reminder_rules(coach.services, Json::array({stored_rule("r2")}), {})), "");
    EXPECT_EQ(current_reminder_library(coach.services).value()->loose_rules,
              Json::array({stored_rule("r2"), stored_rule("r1")}));
}

TEST(ReminderRulesRuntime, TheVoiceIsToldWhichPlacesItWillName) {
    const Json watch = stored_rule("w", R"({"origin": "official:enemy-jungler-watch@2",
        "text": "The enemy jungler was spotted near {place}.",
        "conditions": [{"kind": "enemy_jungler_seen", "area": "any", "withinSeconds": 10}]})");
    RunningCoach coach(newest);
    EXPECT_THAT(enemy_jungler_warmup_places(coach.services, "en-US"), testing::IsEmpty());
    ASSERT_EQ(outcome(replace_reminder_rules(coach.services, Json::array({watch}), {})), "");
    // The text is checked up to where {place} stood, which leaves the names of the places open.
    EXPECT_THAT(enemy_jungler_warmup_places(coach.services, "en-US"),
                testing::Contains(HasSubstr("The enemy jungler was spotted near ")));
    coach.bridge.inner.lock()->raw_gameflow_phase = "Lobby";
    EXPECT_THAT(enemy_jungler_warmup_places(coach.services, "en-US"), testing::IsEmpty());
}

}
}
