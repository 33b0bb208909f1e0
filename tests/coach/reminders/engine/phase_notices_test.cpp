/*
 * Leads reminders through the phases of the game client, from entering a phase to having its
 * notice spoken. Each reported phase goes to enter_reminder_phase, and the rules are evaluated
 * only if it agrees. The state remembers the phase, the match and what has fired, so the tests
 * must report phases in a believable order. A notice that fired is then accepted for its phase and
 * scope, and marked once it has been spoken.
 */
#include "coach/reminders/engine/phase_notices.hpp"
#include <gmock/gmock.h>
#include "coach/reminders/engine/state.hpp"
#include "support/stored_reminders.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr std::uint64_t moment = 1'000'000'000;

struct PhaseReminders : testing::Test {
    ReminderEngineState state;
    Json rule = stored_rule("r", R"({"text": "Well played.", "conditions": [
        {"kind": "game_phase", "phase": "EndOfGame", "team": "my", "position": "self", "compare": "gte"}]})");

    // One report from the client. The result is empty both when the phase is turned away and when
    // no rule fires.
    std::vector<std::string> enter(std::string_view phase, std::uint64_t after = 0, std::string_view scope = "me") {
        std::vector<std::string> texts;
        if (!enter_reminder_phase(state, game_phase_named(phase), scope)) return texts;
        for (const Json& notice : evaluate_phase_rules(state, Json::array({rule}), moment + after, true))
            texts.emplace_back(notice["text"].as_text().value());
        return texts;
    }
    // As a tick does
    void see_match() { state.game_id = "7001"; }
    // Leaves the state in a match whose id is known, which a rule for EndOfGame needs before it
    // can fire.
    void play() {
        enter("ChampSelect");
        enter("InProgress");
        see_match();
    }
};

TEST_F(PhaseReminders, FireWhenTheirPhaseBegins) {
    enter("ChampSelect");
    enter("InProgress");
    EXPECT_EQ(state.pending_phase, "InProgress") << "for the first tick of the match";
    see_match();
    EXPECT_THAT(enter("EndOfGame"), ElementsAre("Well played."));
    // A minute is longer than the 30 s cooldown, so the silence comes from the phase being the
    // same one still.
    EXPECT_THAT(enter("EndOfGame", 60'000), IsEmpty()) << "the client tells it in every tick";
    const Json& notice = state.notice_memory.begin()->second;
    EXPECT_EQ(notice["schemaVersion"], Json("coach_phase_notice_v1"));
    EXPECT_EQ(notice["kind"], Json("custom_phase"));
    EXPECT_EQ(notice["phase"], Json("EndOfGame"));
    EXPECT_EQ(notice["receiptId"], notice["eventKey"]);
    EXPECT_TRUE(notice["ruleVersion"].is_text());
}

TEST_F(PhaseReminders, NeedAMatchAndAChange) {
    see_match();
    EXPECT_THAT(enter("EndOfGame"), IsEmpty()) << "nobody knows when it began";
    enter("Lobby");
    EXPECT_THAT(enter("EndOfGame"), IsEmpty()) << "of which match?";
    play();
    // The match was played under the scope "me". Another scope doesn't inherit it, though its
    // phases change in the usual way.
    enter("WaitingForStats", 0, "somebody else");
    EXPECT_THAT(enter("EndOfGame", 0, "somebody else"), IsEmpty());
}

TEST_F(PhaseReminders, AskForTheWayTheirConditionsAreJoined) {
    const Json end =
        parsed(R"({"kind": "game_phase", "phase": "EndOfGame", "team": "my", "position": "self", "compare": "gte"})");
    const Json begin =
        parsed(R"({"kind": "game_phase", "phase": "InProgress", "team": "my", "position": "self", "compare": "gte"})");
    const Json other = parsed(R"({"kind": "at_time", "value": 1, "team": "my", "position": "self", "compare": "gte"})");
    struct Case {
        const char* name;
        const char* op;
        std::vector<Json> conditions;
        const char* logic;
        bool fires;
    };
    // Here at_time can't be judged. Without conditionLogic it silences even a rule joined by "or";
    // with the logic spelled out, the phase alone is one complete way, while "and" still needs
    // both. The items are places in the list of conditions.
    for (const Case& c :
         {Case{"both phases", "and", {end, begin}, nullptr, false},
          {"either", "or", {end, begin}, nullptr, true},
          {"another kind", "or", {end, other}, nullptr, false},
          {"another kind as another way", "or", {end, other}, R"({"op": "or", "items": [0, 1]})", true},
          {"another kind beside it", "and", {end, other}, R"({"op": "and", "items": [0, 1]})", false}}) {
        state = {};
        rule.set("op", c.op);
        rule.set("conditions", c.conditions);
        // The rule is shared by all cases, so the logic of an earlier one must not stay behind.
        rule.erase("conditionLogic");
        if (c.logic) rule.set("conditionLogic", parsed(c.logic));
        play();
        EXPECT_EQ(enter("EndOfGame").size(), c.fires ? 1u : 0u) << c.name;
    }
}

TEST_F(PhaseReminders, KeepTheirCooldown) {
    play();
    EXPECT_EQ(enter("EndOfGame").size(), 1u);
    for (const auto& [after, fires] : {std::pair(29'999, 0u), {30'000, 1u}}) {
        // Leaving the phase makes the next EndOfGame a new beginning. Otherwise the rule would
        // stay silent for that reason, and the cooldown, counted from the first firing, wouldn't
        // be tested.
        enter("WaitingForStats");
        EXPECT_EQ(enter("EndOfGame", static_cast<std::uint64_t>(after)).size(), fires) << after;
    }
}

TEST_F(PhaseReminders, ADelayedOneComesInItsPhase) {
    rule.set("delaySec", 5);
    play();
    // The delay runs from this first report. The later ones repeat the phase and don't start it
    // again: 4999 ms is too early, 5000 ms is enough.
    EXPECT_THAT(enter("EndOfGame"), IsEmpty());
    EXPECT_THAT(enter("EndOfGame", 4999), IsEmpty());
    EXPECT_THAT(enter("EndOfGame", 5000), ElementsAre("Well played."));
}

TEST_F(PhaseReminders, WithoutATextOnlyShowSomething) {
    // The placeholder has no value at the end of a game, so there is no text to say. With a sound
    // the notice still comes, with its text empty. It comes at the same moment as the first try,
    // so a try without result starts no cooldown.
    rule.set("text", "It is {dragon_in}");
    play();
    EXPECT_THAT(enter("EndOfGame"), IsEmpty());
    enter("WaitingForStats");
    rule.set("sound", "ding");
    EXPECT_THAT(enter("EndOfGame"), ElementsAre(""));
}

TEST_F(PhaseReminders, AreSpokenOnceInTheirPhase) {
    play();
    enter("EndOfGame");
    const Json notice = phase_notices_json(state)[0];
    // Acceptance ends 3 s after the notice was made, with the third second itself already too
    // late.
    EXPECT_TRUE(accept_phase_notice(state, notice, GamePhase::end_of_game, "me", moment + 2999));
    EXPECT_FALSE(accept_phase_notice(state, notice, GamePhase::end_of_game, "me", moment + 3000));
    EXPECT_FALSE(accept_phase_notice(state, notice, GamePhase::lobby, "me", moment));
    EXPECT_FALSE(accept_phase_notice(state, notice, GamePhase::end_of_game, "you", moment));
    // Being accepted above didn't use the notice up; it takes mark_notice_spoken to do that.
    EXPECT_TRUE(phase_notice_unspoken(state, notice));
    mark_notice_spoken(state, notice);
    EXPECT_FALSE(phase_notice_unspoken(state, notice));
}

}
}
