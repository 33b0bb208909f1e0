/*
 * Here a rule is kept quiet for the sake of something else: a built-in reminder, another pack at
 * the same moment, words just said, or too many lines at once. Rules are fired as in the other
 * engine tests, and voice_verdicts is read to see which rule was held back, in whose favour and
 * why. Times and wording are chosen so that one cause is at work in each step, and the state
 * carries what was said from one fire to the next.
 */
#include "coach/reminders/engine/suppression.hpp"
#include <gmock/gmock.h>
#include "coach/reminders/engine/delivery_limits.hpp"
#include "coach/reminders/engine/state.hpp"
#include "firing_fixture.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct Suppression : FiringTest {
    // A pack's rule with one condition
    static Json pack_rule(std::string_view deck, std::string_view condition,
                          std::string_view text = "Careful at {place}.") {
        // The deck's name goes into the rule's id and origin, so two decks give two rules of
        // different packs, and a rule's own cooldown can't explain why the second one is silent.
        Json made = rule(fmt::format("rule-{}", deck));
        made.set("_packDeckId", deck);
        made.set("origin", fmt::format("plaza:{}@1", deck));
        made.set("text", text);
        made.set("conditions", Json::array({parsed(condition)}));
        return made;
    }
};

TEST_F(Suppression, TheProgramsOwnRemindersComeFirst) {
    const LivePlayer opponent{.role = MatchRole::mid, .champion = "zed"};
    const LivePlayer other{.role = MatchRole::top, .champion = "garen"};
    constexpr const char* hourglass =
        R"({"kind": "item", "team": "enemy", "position": "any", "itemId": 3157, "compare": "gte"})";
    constexpr const char* back = R"({"kind": "stat", "metric": "lane_return", "team": "enemy", "position": "self"})";
    constexpr const char* ward = R"({"kind": "at_time", "team": "my", "position": "self", "value": 140})";
    constexpr const char* baron = R"({"kind": "objective_spawn", "objective": "baron", "value": 60})";
    constexpr const char* grubs = R"({"kind": "objective_spawn", "objective": "voidgrubs", "value": 30})";
    struct Case {
        const char *name, *condition;
        std::string_view role;
        const LivePlayer* buyer;
        const char* family;  // that covers it
    };
    // Coverage hangs on the player as well as on the condition. The hourglass is covered when the
    // buyer is Zed, who shares the player's role, but not for Garen from the top lane; the warding
    // reminder covers a top laner and not a jungler.
    for (const Case& c : {Case{"the opponent's item", hourglass, "MID", &opponent, "opponents"},
                          {"another one's", hourglass, "MID", &other, ""},
                          {"nobody's", hourglass, "MID", nullptr, ""},
                          {"a return", back, "MID", nullptr, "returns"},
                          {"warding", ward, "TOP", nullptr, "opening"},
                          {"a jungler doesn't hear of it", ward, "JUNGLE", nullptr, ""},
                          {"baron", baron, "SUPPORT", nullptr, "resources"},
                          {"not for him", grubs, "ADC", nullptr, ""}}) {
        match.role = c.role;
        RuleOutcome outcome;
        outcome.player = c.buyer;
        Json covered = pack_rule("a", c.condition);
        // The cases reuse one rule id at the same time, so without a fresh state an earlier case
        // would silence a later one.
        state = {};
        EXPECT_EQ(fire(0, {covered}, outcome) == 0, *c.family != 0) << c.name;
        ASSERT_EQ(state.voice_verdicts.size(), *c.family ? 1 : 0) << c.name;
        if (!*c.family) continue;
        // The verdict holds the text as it would have been spoken, with {place} already filled in.
        EXPECT_EQ(state.voice_verdicts[0], Json::object({{"ruleId", "rule-a"},
                                                         {"text", "Careful at the river."},
                                                         {"gameTime", 0.0},
                                                         {"builtin", c.family},
                                                         {"reason", "merged_with_builtin"}}));
        // The same rule at the same time passes once the family is switched off, which shows that
        // the family alone had held it back.
        match.readings = Json::object({{"disabledSystemReminders", Json::array({c.family})}});
        EXPECT_EQ(fire(0, {covered}, outcome), 1u) << "switched off: " << c.name;
        match.readings = {};
        state = {};
        covered.set("_builtinOverride", true);
        EXPECT_EQ(fire(0, {covered}, outcome), 1u) << "wanted all the same: " << c.name;
    }
}

TEST_F(Suppression, OnePackSpeaksAtAMoment) {
    auto at = [](std::string_view deck, int second) {
        return pack_rule(deck, fmt::format(R"({{"kind": "at_time", "value": {}}})", second),
                         fmt::format("{} at {{place}}", deck));
    };
    // The rules' own times, 300 and 305, lie five seconds apart and count as one moment, so alpha
    // speaks and bravo is noted with alpha as the other. With 306 bravo is six seconds away and
    // has a moment of its own.
    EXPECT_EQ(fire(300'000, {at("alpha", 300), at("bravo", 305)}), 1u);
    ASSERT_EQ(state.voice_verdicts.size(), 1u);
    EXPECT_EQ(state.voice_verdicts[0]["ruleId"], Json("rule-bravo"));
    EXPECT_EQ(state.voice_verdicts[0]["text"], Json("bravo at the river"));
    EXPECT_EQ(state.voice_verdicts[0]["otherRuleId"], Json("rule-alpha"));
    EXPECT_EQ(state.voice_verdicts[0]["otherText"], Json("alpha at the river"));
    EXPECT_EQ(fire(306'000, {at("bravo", 306)}), 1u);
    Json both = at("charlie", 300);
    // charlie shares the moment at 300 with alpha, which has spoken for it, but the flag lets both
    // be heard.
    both.set("_packBoth", true);
    EXPECT_EQ(fire(400'000, {both}), 1u);
}

TEST_F(Suppression, EachSlotOfAnIntervalIsAMomentOfItsOwn) {
    auto every = [](std::string_view deck) { return pack_rule(deck, R"({"kind": "interval", "value": 120})", deck); };
    // Slots of 120 s begin at 240 and 360. At 300 bravo is still in the slot that alpha has used,
    // a whole minute later; at 360 a new one begins. The texts are just the decks' names, so
    // likeness of words plays no part.
    EXPECT_EQ(fire(240'000, {every("alpha")}), 1u);
    EXPECT_EQ(fire(300'000, {every("bravo")}), 0u);
    EXPECT_EQ(fire(360'000, {every("bravo")}), 1u);
}

TEST_F(Suppression, WhatWasNotHeardLeavesTheMomentToOthers) {
    auto at = [](std::string_view deck) { return pack_rule(deck, R"({"kind": "at_time", "value": 300})"); };
    ASSERT_EQ(fire(300'000, {at("alpha")}), 1u);
    release_notice_fire(state, notices[0]);
    EXPECT_EQ(fire(301'000, {at("bravo")}), 1u);
}

TEST_F(Suppression, NamesTheRulesForWhichOneSpeaks) {
    Json winner = rule("a");
    // These were already passed over in favour of a when the rule arrives. Firing it writes one
    // verdict for each of them, in the list's order, with a as the other rule.
    winner.set("_packSuppressed", parsed(R"([{"ruleId": "b", "text": "B"}, {"ruleId": "c", "text": "C"}])"));
    EXPECT_EQ(fire(0, {winner}), 1u);
    ASSERT_EQ(state.voice_verdicts.size(), 2u);
    EXPECT_EQ(state.voice_verdicts[1]["ruleId"], Json("c"));
    EXPECT_EQ(state.voice_verdicts[1]["otherRuleId"], Json("a"));
}

TEST_F(Suppression, NobodyRepeatsWhatWasJustSaid) {
    constexpr const char* condition = R"({"kind": "stat"})";
    auto says = [&](std::string_view deck, std::string_view text) { return pack_rule(deck, condition, text); };
    EXPECT_EQ(fire(600'000, {says("alpha", "Ward the river")}), 1u);
    // Only the exclamation mark differs, so the words still count as the same after 20 s. After 61
    // s they may be said again.
    EXPECT_EQ(fire(620'000, {says("bravo", "Ward the river!")}), 0u);
    EXPECT_EQ(state.voice_verdicts.at(0)["semanticDuplicate"], Json(true));
    EXPECT_EQ(fire(661'000, {says("bravo", "Ward the river!")}), 1u);
}

TEST_F(Suppression, NoThreeComeAtOnce) {
    constexpr const char* condition = R"({"kind": "stat"})";
    auto says = [&](std::string_view deck, std::string_view text) { return pack_rule(deck, condition, text); };
    EXPECT_EQ(fire(600'000, {says("alpha", "Ward the river")}), 1u);
    EXPECT_EQ(fire(602'000, {says("bravo", "Buy boots")}), 1u);
    // Two lines have been spoken within the last five seconds, alpha's 4,999 ms ago, and a third
    // is refused. One millisecond later alpha's is out of the window and charlie may speak. The
    // verdict names bravo, the later of the two.
    EXPECT_EQ(fire(604'999, {says("charlie", "Their mid is level six")}), 0u);
    EXPECT_EQ(state.voice_verdicts.at(0)["reason"], Json("same_moment_limit"));
    EXPECT_EQ(state.voice_verdicts.at(0)["otherRuleId"], Json("rule-bravo"));
    EXPECT_EQ(fire(605'000, {says("charlie", "Their mid is level six")}), 1u);
}

}
}
