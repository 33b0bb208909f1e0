/*
 * Checks how a piece of advice is concluded once its gates are known: an open gate can turn go
 * into prepare, swap the action and choose a key that names the cause. The rank that decides
 * between candidates is worked out in the same step. Only a concluded candidate is then turned
 * into its record.
 */
#include "coach/lanes/status_candidate.hpp"
#include <gtest/gtest.h>

namespace tarnivel::coach {
namespace {

TEST(StatusCandidate, WhoHasToWaitIsToldWhatToDoInstead) {
    struct Case {
        std::string_view role, action, verdict;
        std::vector<std::string_view> blocked, missing;
        std::uint8_t priority;
        const char* expected;  // action, verdict, rank and key
    };
    // For ADC and SUPPORT the kind of action lifts the rank: wave_wait goes from 58 to 158,
    // farm_with_cover from 50 to 250, back_off from 100 to 400. For MID a priority of 80 stays 80,
    // while a short_trade that may go rises from 50 to 64.
    const Case cases[] = {
        {"ADC",
         "farm",
         "go",
         {"local_numbers", "self_health"},
         {},
         50,
         "supply_check prepare 180 role_conclusion.blocked.self_health.{role}.{lane}"},
        {"SUPPORT",
         "roam",
         "go",
         {"partner_near"},
         {},
         50,
         "roam prepare 150 role_conclusion.blocked.partner_near.support.{role}.{lane}"},
        {"ADC", "roam", "go", {"something"}, {}, 50, "roam prepare 140 role_conclusion.blocked.other.{role}.{lane}"},
        {"SUPPORT",
         "roam",
         "go",
         {},
         {"partner_near"},
         120,
         "roam prepare 99 role_conclusion.missing.partner_alive_or_near.support.{role}.{lane}"},
        {"ADC",
         "recall",
         "go",
         {},
         {"safe_reset"},
         50,
         "supply_check prepare 145 role_conclusion.missing.recall_or_supply.{role}.{lane}"},
        {"ADC", "wave_wait", "go", {}, {}, 58, "wave_wait go 158 k"},
        {"ADC", "farm_with_cover", "go", {}, {}, 50, "farm_with_cover go 250 k"},
        {"ADC", "back_off", "danger", {"self_health"}, {}, 100, "back_off danger 400 k"},
        {"SUPPORT", "opponent_dead_push", "go", {}, {}, 80, "opponent_dead_push go 280 k"},
        {"SUPPORT", "opponent_dead_push", "prepare", {}, {"x"}, 66, "opponent_dead_push prepare 265 k"},
        {"MID", "opponent_dead_push", "go", {}, {}, 80, "opponent_dead_push go 80 k"},
        {"MID", "short_trade", "go", {}, {}, 50, "short_trade go 64 k"},
        {"MID",
         "short_trade",
         "prepare",
         {"wave_hp_mass"},
         {},
         50,
         "short_trade prepare 50 trade_copy.{role}.short_trade.blocked.wave_hp_mass.{lane}"},
        {"MID", "recall", "prepare", {"self_health"}, {}, 50, "recall prepare 50 k"},
    };
    for (const Case& c : cases) {
        // The gates take the missing ones before the blocked ones, the reverse of the order in
        // Case.
        RoleStatusCandidate candidate{.gates = {{}, c.missing, c.blocked},
                                      .action = c.action,
                                      .candidate_action = c.action,
                                      .verdict = c.verdict,
                                      .key = "k",
                                      .priority = c.priority};
        conclude_role_candidate(match_role_named(c.role), candidate);
        EXPECT_EQ(fmt::format("{} {} {} {}", candidate.action, candidate.verdict, candidate.rank, candidate.key),
                  c.expected);
    }
}

TEST(StatusCandidate, ItsRecordHasTheTextsOfItsKey) {
    // Of two blocked gates one is named as the cause, and it isn't the first in the list:
    // self_resource goes before wave_can_leave here, as self_health goes before local_numbers
    // above.
    RoleStatusCandidate candidate{.gates = {{}, {}, {"wave_can_leave", "self_resource"}}, .action = "farm"};
    // This has to run before the record is made, since it settles the key from which the texts
    // come.
    conclude_role_candidate(MatchRole::adc, candidate);
    const Json record = role_candidate_json(candidate);
    EXPECT_EQ(record["limitingCause"], "self_resource");
    EXPECT_EQ(record["candidateState"], "blocked");
    EXPECT_EQ(record["label"], "技能余量不足");
    EXPECT_EQ(record["short"], "找位补给 · 稳线补刀");
}

}
}
