/*
 * Checks how TradeBalance weighs gold, level, health and the wave between a top laner and his
 * opponent. Each test starts from duel(), which sets the time and the gold lead, and then fills in
 * the readings it is about. The answers have three values, and the cases keep apart a definite no
 * and an unknown, which comes from a reading that isn't there or can't be used. The limits are
 * tested on both sides, so a change to one of them shows up here.
 */
#include "coach/lanes/trade_balance.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

// Both sides' inventories carry the same champion name. It has to agree with the opponent's
// champion_key before his items are counted as his.
Json inventory(std::int64_t gold, std::uint64_t completed = 0) {
    return Json::object(
        {{"available", true}, {"nominalValue", gold}, {"completedCount", completed}, {"champion", "Opponent"}});
}

// A top laner beside his opponent
TopStatusEvidence duel(double game_time, std::int64_t lead) {
    return {.role = MatchRole::top,
            .game_time = game_time,
            .self_item_mechanics = inventory(3000 + lead),
            .opponent = OpponentSummary{.champion_key = "Opponent"},
            .opponent_item_mechanics = inventory(3000)};
}

TEST(TradeBalance, TheLongerTheMatchTheMoreGoldCounts) {
    struct Case {
        double time;
        std::int64_t lead;
        Answer behind, ahead;
    };
    using enum Answer;
    // A lead of 500 counts at 359 seconds but not at 360, where 800 is needed. At 600 seconds 800
    // no longer counts, while 1200 does at 839. From 840 on, and for a negative time, there is no
    // answer, however large the lead.
    const Case cases[] = {
        {359, 500, no, yes},      {360, 500, no, no},   {360, 800, no, yes}, {599, -800, yes, no},
        {600, -800, no, no},      {839, 1200, no, yes}, {300, -499, no, no}, {840, 5000, unknown, unknown},
        {-1, 0, unknown, unknown}};
    for (const Case& c : cases) {
        const TopStatusEvidence evidence = duel(c.time, c.lead);
        const TradeBalance balance(evidence, {});
        EXPECT_EQ(balance.economy_behind(), c.behind) << c.time << " " << c.lead;
        EXPECT_EQ(balance.economy_ahead(), c.ahead) << c.time << " " << c.lead;
    }
    TopStatusEvidence evidence = duel(300, 499);
    // The player is 499 gold ahead, yet one finished item more on the other side makes him the one
    // behind.
    evidence.opponent_item_mechanics.set("completedCount", 1);
    EXPECT_EQ(TradeBalance(evidence, {}).economy_behind(), yes) << "a finished item weighs more";
    // The names no longer agree, so the gold comparison is dropped altogether and doesn't fall
    // back to "no".
    evidence.opponent->champion_key = "Another";
    EXPECT_EQ(TradeBalance(evidence, {}).economy_behind(), unknown) << "these aren't his items";
}

TEST(TradeBalance, AMatchUpDecidesHowMuchMustSpeakForATrade) {
    using enum Answer;
    struct Case {
        const char* tier;
        std::uint64_t own, opponent;
        std::int64_t lead;
        std::optional<double> own_health, health;
        Answer advantage;
        bool needs_health;
    };
    // A favored match-up allows a trade unless he is a level or 0.2 health behind. A neutral one
    // wants a level, enough gold or 0.2 more health: 0.9 against 0.7 will do, 0.9 against 0.71
    // won't. An unfavored one wants both level and gold, or one of them and 0.2 health, or with
    // neither of them 0.3. Unknown health then gives a plain no.
    const Case cases[] = {
        {"favored", 6, 7, 900, 1, 0.1, no, false},    {"favored", 6, 6, 0, {}, {}, yes, false},
        {"favored", 6, 6, 0, 0.5, 0.7, no, false},    {"neutral", 7, 6, 0, {}, {}, yes, false},
        {"neutral", 6, 6, 900, 0.3, 0.9, yes, false}, {"neutral", 6, 6, 0, {}, {}, unknown, true},
        {"neutral", 6, 6, 0, 0.9, 0.7, yes, true},    {"neutral", 6, 6, 0, 0.9, 0.71, no, true},
        {"unfavored", 7, 6, 900, {}, {}, yes, false}, {"unfavored", 7, 6, 0, {}, {}, unknown, true},
        {"unfavored", 7, 6, 0, 0.9, 0.7, yes, true},  {"unfavored", 6, 6, 0, 0.9, 0.7, no, true},
        {"unfavored", 6, 6, 0, 1, 0.7, yes, true},    {"unfavored", 6, 6, 0, {}, {}, no, true},
    };
    for (const Case& c : cases) {
        // At 500 seconds the gold limit is 800, so a lead of 900 counts and 0 doesn't.
        TopStatusEvidence evidence = duel(500, c.lead);
        evidence.self_level = c.own;
        evidence.self_hp_ratio = c.own_health;
        evidence.opponent->level = c.opponent;
        evidence.opponent->hp_ratio = c.health;
        const Json matchup = Json::object({{"tier", c.tier}});
        const TradeBalance balance(evidence, matchup);
        const std::string name = fmt::format("{} {}:{} {}", c.tier, c.own, c.opponent, c.lead);
        EXPECT_EQ(balance.positive_trade_advantage(), c.advantage) << name;
        EXPECT_EQ(balance.trade_needs_health_edge(), c.needs_health) << name;
    }
}

TEST(TradeBalance, LittleHealthIsEnoughAgainstWhoIsNearlyBeaten) {
    using enum Answer;
    struct Case {
        std::optional<double> own, opponent;
        Answer expected;
    };
    // 0.55 is enough whatever the opponent has, and 0.39 isn't even against 0.1. Between them it
    // depends on him: 0.45 will do against 0.25 but not against 0.26. If his health is unknown the
    // answer is no, whereas not knowing one's own gives unknown.
    for (const Case& c : {Case{{}, 0.1, unknown},
                          {0.55, {}, yes},
                          {0.39, 0.1, no},
                          {0.45, 0.25, yes},
                          {0.45, 0.31, no},
                          {0.45, {}, no},
                          {0.45, 0.26, no}}) {
        TopStatusEvidence evidence = duel(500, 0);
        evidence.self_hp_ratio = c.own;
        evidence.opponent->hp_ratio = c.opponent;
        EXPECT_EQ(TradeBalance(evidence, {}).self_health_ok(), c.expected) << c.own.value_or(-1);
    }
}

TEST(TradeBalance, AWorseWaveCanBeMadeUpFor) {
    TopStatusEvidence evidence = duel(500, 0);
    evidence.self_level = 8;
    evidence.opponent->level = 6;
    // Equal health leaves the levels as the thing that makes up for the wave. Two levels ahead
    // cover a balance of -3 but not -4, and one level doesn't cover -3.
    evidence.self_hp_ratio = evidence.opponent->hp_ratio = 0.8;
    evidence.wave_balance = -3;
    EXPECT_EQ(TradeBalance(evidence, {}).wave_not_worse(), Answer::yes);
    evidence.wave_balance = -4;
    EXPECT_EQ(TradeBalance(evidence, {}).wave_not_worse(), Answer::no);
    evidence.wave_balance = -3;
    evidence.self_level = 7;
    EXPECT_EQ(TradeBalance(evidence, {}).wave_not_worse(), Answer::no);
    // Without a wave reading the answer is unknown, though the levels are known.
    evidence.wave_balance.reset();
    EXPECT_EQ(TradeBalance(evidence, {}).wave_not_worse(), Answer::unknown);
}

}
}
