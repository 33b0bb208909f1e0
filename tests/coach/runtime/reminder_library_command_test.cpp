/*
 * Sends the windows' own requests through VoiceControl and checks what becomes of the player's
 * reminder library. ask passes a payload on as it is; change adds the operation and the library's
 * present revision, without which a change is refused; outcome reduces the answer to "ok" or the
 * error's text. in_force lists the rules a match would use, which can differ from those that are
 * stored. enter sets the phase of the game, since many answers depend on whether a match is going
 * on and which window asks.
 */
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "coach/reminders/library/game_rules.hpp"
#include "coach/reminders/library/library_command.hpp"
#include "coach/reminders/library/reminder_session_runtime.hpp"
#include "coach/reminders/library/stored_library.hpp"
#include "coach/reminders/rules/rule_branches.hpp"
#include "coach/runtime/running_coach.hpp"
#include "coach/voice/voice_control.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "support/stored_reminders.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// A player with one plan "d1" that holds one reminder, as his windows reach him
struct Player {
    RunningCoach coach;
    const VoiceControl control{coach.services, {}};

    explicit Player(Json rule) : coach(reminder_settings(std::move(rule)).to_text()) {}

    Result<Json> ask(std::string_view window, std::string_view payload) {
        return control.coach_voice_control(window, parsed(payload));
    }

    // With the revision that the page has seen
    Result<Json> change(std::string_view request, std::string_view window = "main") {
        Json payload = parsed(request);
        payload.set("op", "reminder_library");
        // Read anew for each request, so a test can make several changes in a row although each
        // one raises the revision.
        payload.set("expectedRevision", library().revision);
        return control.coach_voice_control(window, payload);
    }
    std::string outcome(std::string_view request, std::string_view window = "main") {
        const auto answer = change(request, window);
        return answer ? "ok" : answer.error().text();
    }

    // Returns a copy; editing it leaves the stored library as it is until it is committed.
    ReminderLibrary library() { return *current_reminder_library(coach.services).value(); }
    std::vector<std::string> in_force() {
        std::vector<std::string> ids;
        const Json rules = *load_game_reminder_rules(coach.services);
        for (const Json& rule : rules.items()) ids.emplace_back(text_of(rule["id"]));
        return ids;
    }
    void enter(std::string_view phase) { coach.bridge.inner.lock()->raw_gameflow_phase = phase; }
};
struct PlayersLibrary : testing::Test, Player {
    PlayersLibrary() : Player(stored_rule()) {}
};

TEST_F(PlayersLibrary, AReminderWithoutAPlanIsKeptAndShownButNeverFires) {
    // With no plan applied, a saved reminder has no plan to go into and lands among the loose
    // rules, which are kept but not in force.
    ASSERT_EQ(outcome(R"({"action": "apply", "deckId": null})"), "ok");
    const Json saved = ask("main", fmt::format(R"({{"op": "reminders_save", "expectedRules": [], "rules": [{}]}})",
                                               stored_rule("new").to_text()))
                           .value();
    EXPECT_EQ(saved, Json::array({stored_rule("new")}));
    EXPECT_EQ(ask("main", R"({"op": "reminders_get"})").value(), saved);
    EXPECT_EQ(library().loose_rules, saved);
    EXPECT_THAT(in_force(), IsEmpty());

    ASSERT_EQ(outcome(R"({"action": "create", "deckId": "mine", "name": "My plan"})"), "ok");
    // A null source means the loose rules. The move empties that list, and applying the plan then
    // puts the reminder in force.
    ASSERT_EQ(outcome(R"({"action": "move_rule", "fromDeckId": null, "deckId": "mine", "ruleId": "new"})"), "ok");
    ASSERT_EQ(outcome(R"({"action": "apply", "deckId": "mine"})"), "ok");
    EXPECT_THAT(in_force(), ElementsAre("new"));
    EXPECT_THAT(library().loose_rules.items(), IsEmpty());

    ASSERT_EQ(outcome(R"({"action": "apply", "deckId": null})"), "ok");
    ASSERT_TRUE(ask("main", fmt::format(R"({{"op": "reminders_save", "expectedRules": [], "rules": [{}]}})",
                                        stored_rule("gone").to_text())));
    // The expected rules name what the page has seen, so leaving "gone" out of the new list is a
    // deletion and not a conflict.
    ASSERT_TRUE(ask("main", fmt::format(R"({{"op": "reminders_save", "expectedRules": [{}], "rules": []}})",
                                        stored_rule("gone").to_text())));
    EXPECT_THAT(library().loose_rules.items(), IsEmpty()) << "what he saw he can delete";
}

// While the coach has no voice, nothing tells that a lesson began.
TEST_F(PlayersLibrary, ALessonWhoseTimeCameWasSilentBecauseTheVoiceIsOff) {
    const auto reason = [&] {
        const Json session = ask("main", R"({"op": "reminder_library", "action": "snapshot"})").value()["session"];
        // During a match the session is the answer itself; afterwards the same cards are found
        // under lastMatch.
        const Json& match = session.contains("lastMatch") ? session["lastMatch"] : session;
        return std::string(text_of(match["teachingCards"][0]["sentences"][0]["reason"]));
    };
    const auto give_voice = [&](bool on) {
        coach.settings.store_setting_value("activeVisualConfig", Json::object({{"coachVoiceEnabled", on}})).value();
    };
    give_voice(true);
    // Called for its effect: the snapshot starts the session that the card is registered in below.
    reason();  // the match has begun
    {
        const auto session = lock_reminder_session(coach.services);
        register_teaching_card(
            *session,
            parsed(R"({"id": "lesson", "enabled": true, "teachingCardSource": "S", "branches": [{"id": "s1"}]})"),
            CardMatch::own, "MID");
        // Counts a firing for the sentence without any report that speech began. Rule and branch
        // ids are joined into the key under which the count is looked up.
        session->progress.counts[derived_branch_id("lesson", "s1")].fires = 1;
    }
    EXPECT_EQ(reason(), "Triggered, no speech-start acknowledgement yet");
    give_voice(false);
    EXPECT_EQ(reason(), "Voice is off");
    enter("Lobby");
    EXPECT_EQ(reason(), "Voice is off") << "also when he looks back at it";
}

TEST_F(PlayersLibrary, ChangesOnlyWhatThePageHasSeen) {
    // Sent through ask and not change, so it has no revision at all; that is treated like an
    // outdated one.
    EXPECT_EQ(
        ask("main", R"({"op": "reminder_library", "action": "rename", "deckId": "d1", "name": "New"})").error().text(),
        "reminders_changed");
    // This request and the next have the same expectedRevision of 2. The library revision alone
    // makes the difference: 9 is refused, 1 is taken and becomes 2.
    EXPECT_EQ(
        ask("main", R"({"op": "reminder_library", "action": "import_official_pack", "packId": "enemy-jungler-watch",
                              "locale": "en-US", "expectedRevision": 2, "expectedLibraryRevision": 9})")
            .error()
            .text(),
        "reminders_changed");
    const Json installed = ask("main", R"({"op": "reminder_library", "action": "import_official_pack",
        "packId": "enemy-jungler-watch", "locale": "en-US", "expectedRevision": 2, "expectedLibraryRevision": 1})")
                               .value();
    EXPECT_EQ(installed["library"]["revision"], 2);
    EXPECT_EQ(installed["importedDeckId"], installed["library"]["decks"][1]["id"]);
    coach.news();
    EXPECT_EQ(change(R"({"action": "rename", "deckId": "d1", "name": "New"})").value()["library"]["decks"][0]["name"],
              "New");
}

TEST_F(PlayersLibrary, SavesTheRulesOfAPlanBesideThoseOfTheMatch) {
    // The page has 30 where the library has 30.0.
    ReminderLibrary library = this->library();
    // Numbers have to be compared by value when the page's rules are checked. Compared as text, 30
    // and 30.0 would differ and each save below would be refused.
    library.decks[0].rules.item(0).set("cooldownSec", 30.0);
    ASSERT_TRUE(commit_reminder_library(coach.services, library, this->library()));
    const std::string own = stored_rule("s1", R"({"sessionOnly": true})").to_text(), old = stored_rule().to_text(),
                      edited = stored_rule("r1", R"({"text": "Ward later."})").to_text();
    const Json session = ask("main", R"({"op": "reminder_library", "action": "snapshot"})").value()["session"];
    EXPECT_EQ(session["inGame"], true);
    // The expected list is what the page last saw, the plan's rules and the match's together. The
    // two are saved in one list even though a rule marked sessionOnly belongs to the match.
    const auto save = [&](std::string_view expected, std::string_view rules) {
        return outcome(fmt::format(R"({{"action": "save_rules", "deckId": "d1", "sessionId": {}, "expectedRules": [{}],
                                        "rules": [{}]}})",
                                   session["sessionId"].to_text(), expected, rules));
    };
    EXPECT_EQ(save("", edited), "reminders_changed");
    EXPECT_EQ(save(old, fmt::format("{}, {}", old, own)), "ok");
    // After s1 was added, a page that knows only r1 is out of date. If it could save, s1 would be
    // lost without the player having seen it.
    EXPECT_EQ(save(old, edited), "reminders_changed") << "the match's rules belong to the list";
    EXPECT_EQ(save(fmt::format("{}, {}", old, own), fmt::format("{}, {}", edited, own)), "ok");
    EXPECT_EQ(text_of(std::as_const(this->library().decks[0].rules)[0]["text"]), "Ward later.");
    EXPECT_THAT(in_force(), ElementsAre("r1", "s1"));

    // The match is over but its session can still be used, so the player can keep a rule that was
    // meant for this match alone.
    enter("EndOfGame");
    const Json kept = change(fmt::format(R"({{"action": "batch_save", "deckId": "d1", "sessionId": {},
                                              "ids": ["s1", "unknown"]}})",
                                         session["sessionId"].to_text()))
                          .value();
    // Each id has its own result: the unknown one fails without undoing the one beside it. The
    // plan then holds r1 and s1.
    EXPECT_EQ(kept["items"], parsed(R"([{"id": "s1", "status": "saved"}, {"id": "unknown", "status": "failed",
                                         "message": "This one wasn't saved. Try again later."}])"));
    EXPECT_EQ(kept["stopped"], false);
    EXPECT_EQ(this->library().decks[0].rules.size(), 2);
    // Back in the lobby the session has ended, and the same request is stopped as a whole.
    enter("Lobby");
    EXPECT_EQ(change(fmt::format(R"({{"action": "batch_save", "deckId": "d1", "sessionId": {}, "ids": ["s1"]}})",
                                 session["sessionId"].to_text()))
                  .value()["stopped"],
              true);
}

TEST_F(PlayersLibrary, TheOverlayMayChangeLittle) {
    const std::string lit = stored_rule("r1", R"({"light": {"color": "red"}})").to_text(),
                      plain = stored_rule().to_text();
    // The session id fits no match. Outside a match the request gets as far as that check and
    // fails there; during one, the ban on light reminders answers first.
    const std::string light = fmt::format(
        R"({{"action": "save_rules", "deckId": "d1", "sessionId": "another", "expectedRules": [{}], "rules": [{}]}})",
        plain, lit);
    struct Case {
        std::string request;
        const char *in_match, *outside;
    };
    // The first three are closed to the overlay in any phase. A bad code is reported as such in
    // both, so importing by code is open to it. An official pack is refused during a match before
    // its id is looked up; outside one, the unknown id is what fails.
    const Case cases[] = {
        {R"({"action": "set_builtin_teaching_enabled"})", "voice_surface_unavailable", "voice_surface_unavailable"},
        {R"({"action": "import_creator_pack"})", "voice_surface_unavailable", "voice_surface_unavailable"},
        {R"({"action": "save_rules", "reviewSource": {}})", "voice_surface_unavailable", "voice_surface_unavailable"},
        {light, "ingame_light_reminder", "reminders_changed"},
        {R"({"action": "import_pack", "code": "TVR1.x"})", "invalid_pack_code", "invalid_pack_code"},
        {R"({"action": "import_official_pack", "packId": "x", "locale": "en-US"})", "ingame_light_reminder",
         "official_pack_missing"},
        {R"({"action": "rename", "deckId": "d1", "name": "New"})", "ok", "ok"},
    };
    for (const Case& c : cases) {
        enter("InProgress");
        EXPECT_EQ(outcome(c.request, "overlay-main"), c.in_match) << c.request;
        enter("Lobby");
        EXPECT_EQ(outcome(c.request, "overlay-main"), c.outside) << c.request;
    }
    enter("InProgress");
    EXPECT_EQ(ask("overlay-main", fmt::format(R"({{"op": "reminders_save", "rules": [{}]}})", lit)).error().text(),
              "ingame_light_reminder");
    // The same light reminder that the overlay was refused is accepted from the main window in the
    // same match.
    EXPECT_TRUE(ask("main", fmt::format(R"({{"op": "reminders_save", "rules": [{}]}})", lit)));
}

TEST_F(PlayersLibrary, APackIsNotRenewedDuringAMatch) {
    const Json exported = ask("main", R"({"op": "reminder_library", "action": "export_pack", "deckId": "d1"})").value();
    // The text form of a Json string includes its quotes, so the code can be put into the requests
    // below without adding any.
    const std::string code = exported["code"].to_text();
    EXPECT_EQ(outcome(fmt::format(R"({{"action": "update_pack", "deckId": "d1", "code": {}}})", code)),
              "pack_update_in_game");
    // Importing adds a plan beside the others and is allowed during the match, unlike the update
    // above.
    const Json taken = change(fmt::format(R"({{"action": "import_pack", "code": {}}})", code)).value();
    EXPECT_EQ(taken["library"]["decks"][1]["id"], taken["importedDeckId"]);
    enter("Lobby");
    EXPECT_EQ(outcome(fmt::format(R"({{"action": "update_pack", "deckId": {}, "code": {}}})",
                                  taken["importedDeckId"].to_text(), code)),
              "invalid_pack_source");
}

// What another player passes on: a plan with one reminder five minutes into the match
std::string shared_code(std::string_view text) {
    Player another(stored_rule("his", fmt::format(R"({{"text": "{}"}})", text)));
    return another.ask("main", R"({"op": "reminder_library", "action": "export_pack", "deckId": "d1"})")
        .value()["code"]
        .to_text();
}

TEST_F(PlayersLibrary, OfTwoPacksThatSpeakAtOnceOnlyTheChosenOneIsHeard) {
    // The starting plan is removed, so that each list of rules in force below holds those of the
    // packs alone.
    ASSERT_EQ(outcome(R"({"action": "delete", "deckId": "d1"})"), "ok");
    std::vector<std::string> decks, rules;
    for (const char* text : {"Ward now.", "Buy boots."}) {
        const Json taken = change(fmt::format(R"({{"action": "import_pack", "code": {}}})", shared_code(text))).value();
        // The list still has its old length here, which is the index of the plan just added: 0 for
        // the first pack, 1 for the second.
        const Json& deck = taken["library"]["decks"][decks.size()];
        decks.emplace_back(text_of(deck["id"]));
        rules.emplace_back(text_of(deck["rules"][0]["id"]));
        EXPECT_EQ(deck["rules"][0]["text"], text);
        EXPECT_EQ(deck["rules"].size(), 1);
        // Both packs come from a rule called "his", so an import has to give out new ids;
        // otherwise the two couldn't be told apart.
        EXPECT_NE(rules.back(), "his");
        EXPECT_THAT(in_force(), testing::Not(testing::Contains(rules.back()))) << "it is off at first";
        ASSERT_EQ(outcome(fmt::format(R"({{"action": "apply", "deckId": "{}"}})", decks.back())), "ok");
    }
    // Both plans are applied, but their reminders share a trigger. Until the player chooses, the
    // one applied first is heard.
    EXPECT_THAT(in_force(), ElementsAre(rules[0]));
    const Json found = ask("main", fmt::format(R"({{"op": "reminder_library", "action": "pack_conflicts",
                                                    "deckIds": ["{}", "{}"]}})",
                                               decks[0], decks[1]))
                           .value()["conflicts"];
    ASSERT_EQ(found.size(), 1);
    EXPECT_EQ(found[0]["kind"], "trigger");
    // The choice is stored under the trigger's key and names the rule to be heard, here the
    // second, which turns the result around.
    ASSERT_EQ(outcome(fmt::format(R"({{"action": "conflict_choices", "choices": {{{}: "{}"}}}})",
                                  found[0]["triggerKey"].to_text(), rules[1])),
              "ok");
    EXPECT_THAT(in_force(), ElementsAre(rules[1]));
}

TEST_F(PlayersLibrary, ACodeThatWasMistypedChangesNothing) {
    std::string code = shared_code("Ward now.");
    // The code still has its quotes at both ends. The middle is well inside them, so the request
    // stays valid JSON and just the code is wrong.
    char& letter = code[code.size() / 2];
    // Picks a letter that is sure to differ from the one that was there.
    letter = letter == 'A' ? 'B' : 'A';
    const settings::SettingsDocument before = coach.settings.document();
    // Which error comes depends on the letter that was hit: the code may no longer be readable, or
    // it can be read but fails its checksum.
    EXPECT_THAT(outcome(fmt::format(R"({{"action": "import_pack", "code": {}}})", code)),
                testing::AnyOf("pack_checksum_mismatch", "invalid_pack_code"));
    // Compares the whole settings document, so a plan that was only partly written would show up
    // too.
    EXPECT_TRUE(coach.settings.document().same_values(before));
}

}
}
