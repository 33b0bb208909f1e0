/*
 * Checks which rules are in force for the running game when the library comes from settings and
 * the game from the bridge. A test stores a library, may call play() to make the champion, role
 * and time of match 7001 known, and then loads the rules through the shared service context. The
 * runtime keeps state between loads: the merged library, the rules and teaching cards of the
 * session, and the published lessons. Tests reach into that state under its locks to set up a case
 * or to see what a load left behind.
 */
#include "coach/reminders/library/game_rules.hpp"
#include <gtest/gtest.h>
#include "coach/context/lane_assignment.hpp"
#include "coach/reminders/library/reminder_runtime.hpp"
#include "coach/reminders/packs/official_lessons.hpp"
#include "coach/reminders/packs/pack_rules.hpp"
#include "coach/reminders/rules/rule_check.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/settings.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::coach {

namespace {

Json rule(const char* id, const char* more = "{}") {
    // Rules from here share one condition, so those that carry an origin and sit in different
    // decks compete for the same moment.
    Json made = parsed(R"({"enabled":true,"cooldownSec":30,"op":"and","conditions":[
        {"kind":"at_time","value":300,"team":"my","position":"self","compare":"gte"}]})");
    made.set("id", id);
    made.set("text", fmt::format("Text of {}.", id));
    // The extra fields are applied last, so they can replace the defaults above as well as add to
    // them.
    return changed(std::move(made), more);
}

// A signed-in player's match 7001, with a library of two decks that are both switched on
struct GameRulesTest : testing::Test {
    // Members are built in the order they are declared and destroyed in reverse. Settings
    // therefore come after the folder whose path they use, and the context comes after the four
    // objects it is made from.
    Application application{ApplicationOptions()};
    bridge::BridgeState bridge;
    test::TemporaryFolder folder;
    settings::Settings settings{folder.path() / "settings.json",
                                settings::SettingsDocument(parsed(R"({"authSession":{"token":"t"}})"))};
    TaskPool tasks;
    const bridge::ServiceContext context{application, bridge, settings, tasks};
    // Raised before each store, so two libraries with the same rules still differ.
    std::uint64_t revision = 0;

    GameRulesTest() {
        // The runtime has to be registered before anything loads rules, since runtime() below
        // looks it up there.
        application.managed().manage(std::make_shared<ReminderRuntime>());
        const auto inner = bridge.inner.lock();
        inner->raw_gameflow_phase = "InProgress";
        inner->gameflow_session = parsed(R"({"gameData": {"gameId": 7001}})");
    }

    ReminderRuntime& runtime() { return application.managed().get<ReminderRuntime>(); }

    // Writes a whole library with d1 ahead of d2, so d1 wins a shared moment unless the choices
    // say otherwise. Unwrapping the result makes a refused write fail the test at once.
    void store(std::vector<Json> first, std::vector<Json> second = {}, Json choices = Json::object()) {
        const auto deck = [](const char* id, std::vector<Json> rules) {
            return Json::object({{"id", id}, {"name", id}, {"rules", Json(std::move(rules))}});
        };
        const Json library =
            Json::object({{"schemaVersion", "coach_reminder_library_v4"},
                          {"legacyFingerprint", std::string(64, '0')},
                          {"revision", ++revision},
                          {"executionEpoch", 3},
                          {"appliedDeckIds", Json::array({"d1", "d2"})},
                          {"conflictChoices", std::move(choices)},
                          {"decks", Json::array({deck("d1", std::move(first)), deck("d2", std::move(second))})},
                          {"looseRules", Json::array()}});
        settings.store_setting_value("coachReminderLibraryV4", library).value();
    }

    std::string ids_in_force() {
        std::string ids;
        // Loads afresh on each call, so a test can change settings or the bridge between two calls
        // and see the effect.
        const Json rules = *load_game_reminder_rules(context);
        for (const Json& each : rules.items())
            ids += fmt::format("{}{}", ids.empty() ? "" : " ", *each["id"].as_text());
        return ids;
    }

    void play(std::string_view role) {
        const Json snapshot = parsed(R"({"activePlayer": {"summonerName": "Me"}, "gameData": {"gameTime": 300.0},
            "allPlayers": [{"summonerName": "Me", "team": "ORDER", "championName": "Ahri", "level": 3}]})");
        const Json evidence = Json::object();
        // The game id has to be that of the session in the bridge, or the context isn't used for
        // the rules. The player found in the snapshot is on Ahri, three hundred seconds into the
        // game.
        remember_match_context(context, {read_match_with_lanes(snapshot, evidence), evidence, match_role_named(role),
                                         300, 1'000'000, "7001"});
    }
};

}

TEST_F(GameRulesTest, LetOneOfTwoDecksSpeakUnlessThePlayerChooses) {
    const Json a = rule("a", R"({"origin":"plaza:a@1"})"), b = rule("b", R"({"origin":"plaza:b@1"})");
    store({a}, {b});
    const Json rules = *load_game_reminder_rules(context);
    EXPECT_EQ(ids_in_force(), "a");
    EXPECT_EQ(rules[0]["_packSuppressed"], parsed(R"([{"ruleId":"b","text":"Text of b."}])"));
    // This is the executionEpoch that store() writes.
    EXPECT_EQ(rules[0]["_densityEpoch"], 3);

    // The signature comes from the rule as written, before any load. Since b has the same
    // conditions, the one entry settles the matter for both.
    const std::string trigger = rule_condition_signature(a);
    store({a}, {b}, Json::object({{trigger, "b"}}));
    EXPECT_EQ(ids_in_force(), "b");
    store({a}, {b}, Json::object({{trigger, "both"}}));
    EXPECT_EQ(ids_in_force(), "a b");
    EXPECT_EQ((*load_game_reminder_rules(context))[1]["_packBoth"], true);
}

TEST_F(GameRulesTest, AreThoseOfThePlayersChampionAndRole) {
    // None of these has an origin, so they count as the player's own and don't compete although
    // their condition is the same.
    store({rule("top", R"({"roles":["TOP"]})"), rule("mid", R"({"roles":["MID"]})"),
           rule("zed", R"({"matchScope":{"ownChampion":"Zed"}})")});
    // No context has been remembered yet, so neither role nor champion can rule anything out.
    EXPECT_EQ(ids_in_force(), "top mid zed");
    play("MID");
    // The role removes top, and Ahri as the champion removes zed.
    EXPECT_EQ(ids_in_force(), "mid");
    play("TOP");
    EXPECT_EQ(ids_in_force(), "top");
    bridge.inner.lock()->gameflow_session = parsed(R"({"gameData": {"gameId": 7002}})");
    EXPECT_EQ(ids_in_force(), "top mid zed");  // nothing is known of the next match
}

TEST_F(GameRulesTest, FollowThePlayersPreferences) {
    Json branched = rule("branched");
    // The rule has a branch, which is what the second setting below turns off. It disappears whole
    // and doesn't fall back to its own conditions.
    branched.set("branches", Json::array({rule("one", R"({"interval":1})")}));
    store({branched, rule("detailed", R"({"tier":"detailed"})"),
           rule("plain", R"({"tier":"quiet","cooldownByDensity":{"detailed":5}})")});
    settings.store_setting_value("reminderDensity", "detailed").value();
    settings.store_setting_value("reminderMultiEnabled", false).value();
    EXPECT_EQ(ids_in_force(), "detailed plain");
    // The rule starts with a cooldown of 30, and its entry for the chosen density replaces that
    // with 5. Its quiet tier doesn't keep it out of the detailed density.
    EXPECT_EQ((*load_game_reminder_rules(context))[1]["cooldownSec"], 5);
}

TEST_F(GameRulesTest, AreMergedOnceForEachLibrary) {
    store({rule("a")});
    const auto merged = [&] {
        load_game_reminder_rules(context);
        // Reads what the load left in the cache, so the test can tell a reused merge from a new
        // one.
        return runtime().library_cache.lock()->match_rules->rules;
    };
    const auto first = merged();
    EXPECT_EQ(merged(), first);
    // The rule is the same and only the revision has moved on. That alone must lead to a new
    // merge.
    store({rule("a")});
    EXPECT_NE(merged(), first);
}

TEST_F(GameRulesTest, IncludeWhatHoldsForThisMatchAlone) {
    store({rule("a")});
    load_game_reminder_rules(context);  // the session begins
    // Set after the first load on purpose: these rules belong to the session which that load
    // began.
    runtime().session.lock()->rules = {rule("now", R"({"sessionOnly":true})")};
    EXPECT_EQ(ids_in_force(), "a now");
    bridge.inner.lock()->raw_gameflow_phase = "EndOfGame";
    // Outside a running game the session's rule is no longer in force, though the list without
    // context still counts two rules where the library holds one.
    EXPECT_EQ(ids_in_force(), "a");
    EXPECT_EQ(library_rules_without_context(context).size(), 2u);
}

TEST_F(GameRulesTest, HaveLessonsOnlyForTheirMatchUp) {
    const auto lesson = [](const char* id, const char* champion) {
        Json card = rule(id, R"({"teachingOrigin":"imported","teachingCardSource":"Wait."})");
        // The champion of the book ties the card to a match-up. The branch is the line that is
        // spoken, so a lesson shows up in the result as a rule made from that branch.
        card.set("championBook", Json::object({{"ownChampion", champion}}));
        card.set("branches", Json::array({rule("line")}));
        return card;
    };
    store({rule("a"), lesson("ahri", "Ahri"), lesson("zed", "Zed")});
    play("MID");
    const Json rules = *load_game_reminder_rules(context);
    ASSERT_EQ(rules.size(), 2u);
    // The spoken line comes before a, although a was stored first, and it names the card it
    // belongs to. The card for Zed yields neither a rule nor a teaching card.
    EXPECT_EQ(rules[0]["_logicalRuleId"], "ahri");
    EXPECT_EQ(rules[1]["id"], "a");
    EXPECT_EQ(runtime().session.lock()->teaching_cards.size(), 1u);
    settings.store_setting_value("reminderMultiEnabled", false).value();
    // A lesson speaks through its branches, so turning branches off silences it too.
    EXPECT_EQ(ids_in_force(), "a");
}

// The program's own opening lessons, of which one can't be held against a match
TEST_F(GameRulesTest, KeepWorkingBesideABrokenLesson) {
    const auto book = [](const char* id, int until) {
        return parsed(fmt::format(R"({{"teachingQueue": {{"cardId": "{}", "champion": "Ahri", "paragraphs": [
            {{"id": "p", "kind": "overview", "text": "Hold back.", "validUntilGameTime": {}}}]}}}})",
                                  id, until));
    };
    store({rule("own")});
    play("MID");
    runtime().shows_lessons = true;
    // Lessons are kept for one game and one account. The scope is derived from the signed-in
    // token, and lessons with another scope are ignored, as the end of this test shows.
    MatchLessons lessons{.game_id = "7001", .scope = settings::auth_token_scope_hash(settings)};
    // The two books differ only in id and in how long they are valid. The one valid until 0 yields
    // no lesson, so a single one is left to hold against the match.
    for (const Json& published : {book("broken", 0), book("whole", 600)})
        for (Json& lesson : opening_lessons(published)) lessons.books.push_back(std::move(lesson));
    ASSERT_EQ(lessons.books.size(), 1u);
    const std::string lesson_id(std::as_const(lessons.books[0])["id"].as_text().value());
    *runtime().lessons.lock() = lessons;
    // A lesson's rule id is the lesson id with the paragraph's position behind it, here -0 for the
    // only paragraph. It is valid until 600 and the match stands at 300.
    EXPECT_EQ(ids_in_force(), "own " + lesson_id + "-0");
    EXPECT_TRUE(validate_reminder_rules(*load_game_reminder_rules(context)));
    EXPECT_EQ(runtime().session.lock()->teaching_cards.count(lesson_id), 1u);

    runtime().shows_lessons = false;
    EXPECT_EQ(ids_in_force(), "own");
    runtime().shows_lessons = true;
    runtime().lessons.lock()->scope = "somebody else";
    EXPECT_EQ(ids_in_force(), "own");
}

TEST_F(GameRulesTest, AreNoneWithoutALibrary) {
    // A stored value that isn't a library at all gives an empty list, not an error, so the caller
    // needs no special case.
    settings.store_setting_value("coachReminderLibraryV4", 7).value();
    EXPECT_EQ(*load_game_reminder_rules(context), Json::array());
}

}
