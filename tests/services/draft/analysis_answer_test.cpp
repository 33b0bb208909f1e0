/*
 * Follows an analysis answer from its envelope to the result that pages show. The advice is
 * unwrapped first, then its rows get uniform names, and the result is built with the role and
 * source of the request. Finishing a result ties it to the current question and pick, and a lineup
 * strategy can be merged in afterwards. Most steps take and return plain Json, so the tests
 * compare whole documents.
 */
#include "services/draft/analysis_answer.hpp"
#include <gmock/gmock.h>
#include "services/draft/draft_result.hpp"
#include "services/draft/lineup_coach.hpp"
#include "services/draft/metric_rows.hpp"
#include "services/draft/realtime_analysis.hpp"
#include "support/parsed.hpp"

namespace tarnivel::draft {
namespace {

TEST(AnalysisAnswer, FindsTheAdviceInItsEnvelopes) {
    struct Case {
        const char* what;
        const char* answer;
        const char* advice;  // empty: there is none
    };
    // JSON is found even inside a quoted text with words before it. A dashboard fills its gaps
    // from the nearest place first, so "kpis" is 2 from its own recommendation and not 4 from
    // outside. An empty list of picks counts as a gap and is filled with [3].
    const Case cases[] = {
        {"texts inside texts", R"("see {\"results\":{\"bp\":\"{\\\"overview\\\":1}\"}}")", R"({"overview":1})"},
        {"a dashboard takes what it lacks from around it",
         R"({"data":{"dashboard":{"top_picks":[],"kpis":1,"bp_recommendation":{"kpis":2}},"top_picks":[3],"kpis":4,"meta":5}})",
         R"({"top_picks":[3],"kpis":2,"meta":5,"bp_recommendation":{"kpis":2}})"},
        {"at the top", R"({"top_picks":[1]})", R"({"top_picks":[1]})"},
        {"nothing of use", R"({"data":{"meta":1},"ok":true})", ""},
        {"no object", "[1]", ""},
    };
    for (const Case& c : cases) {
        const auto found = unwrap_algo_payload(parsed(c.answer));
        // Compares presence with the first character of the expected text, which is 0 for an empty
        // one.
        ASSERT_EQ(found.has_value(), *c.advice != 0) << c.what;
        if (found) {
            EXPECT_EQ(found->advice, parsed(c.advice)) << c.what;
        }
    }
}

TEST(AnalysisAnswer, GivesEachFigureOneName) {
    // One figure under one name comes out as "wr" and under all its names in the raw metrics.
    EXPECT_EQ(normalize_matchup_row(parsed(R"({"matchupWinRate":0.53})")), parsed(R"({"matchupWinRate":0.53,"wr":0.53,
                         "raw_metrics":{"wr":0.53,"matchup_wr":0.53,"matchup_win_rate":0.53}})"));
    // A null in the raw metrics counts as an answer. It wins over the 0.4 beside it and is copied
    // to the other raw name, while the row's own member keeps its value.
    EXPECT_EQ(normalize_matchup_row(parsed(R"({"raw_metrics":{"lkr":null},"lane_kill_rate":0.4})")),
              parsed(R"({"lane_kill_rate":0.4,"lkr":null,"raw_metrics":{"lkr":null,"lane_kill_rate":null}})"));
    // The enemy may be given as a bare name, and the sample count is taken from the nested
    // reference.
    const Json row =
        normalize_matchup_row(parsed(R"({"enemy_laner":"Darius","win_rate":0.5,"matchup_ref":{"count":120}})"));
    EXPECT_EQ(row["raw_metrics"]["matchup_enemy_key"], "Darius");
    EXPECT_EQ(row["wr"], 0.5);
    EXPECT_EQ(row["matchup_sample_count"], 120);
    EXPECT_EQ(normalize_role_metric_row(parsed(R"({"wr":0.48})"), "TOP"),
              parsed(R"({"wr":0.48,"matchup_wr":0.48,"role":"TOP"})"));
}

TEST(AnalysisAnswer, BecomesTheResultThatPagesRead) {
    auto answer = unwrap_algo_payload(parsed(R"({"data":{"dashboard":{"top_picks":[{"hero":{"key":"Garen"},
        "matchupWinRate":0.53}],"match_forecast":{"matchups":{"TOP":{"wr":0.48}}}}}})"));
    ASSERT_TRUE(answer);
    // The address is not part of the answer itself. It has to be set before building, which moves
    // the answer away and puts the address into the dashboard's meta.
    answer->source_url = "u";
    const Json result = build_algo_result(*std::move(answer), {"key", "TOP", "balanced"});
    // The picks and the lanes have been through the normalising of rows, and "matchups" is read
    // under the name "lanes".
    EXPECT_EQ(result["top_picks"][0]["wr"], 0.53);
    EXPECT_EQ(result["match_forecast"]["lanes"]["TOP"]["matchup_wr"], 0.48);
    EXPECT_EQ(result["_role"], "TOP");
    EXPECT_EQ(result["dashboard"]["meta"]["source_url"], "u");
    EXPECT_EQ(result["dashboard"]["meta"]["requested_role"], "TOP");
}

TEST(AnalysisAnswer, AFirstPickCountsWhenItIsWhole) {
    // The question that the answer has to fit: no hero and no team yet, the role chosen by the
    // user, and one active pick of the own side.
    const Json body = parsed(R"({"userRole":"TOP","myHero":"None","myTeam":[],"context":{
        "firstPick":{"schemaVersion":"bp_first_pick_v1","gamePhase":"ChampSelect","role":"TOP",
                     "roleSource":"user_selection","localPlayerCellId":0},
        "draftContext":{"action_type":"PICK","next_side":"ALLY","active_action_count":1}}})");
    // Varies status and picks and keeps the rest matching the question. Doubled braces stand for
    // single ones in a format string.
    const auto counts = [&](const char* status, const char* picks) {
        return is_complete_first_pick_answer(
            parsed(fmt::format(R"({{"meta":{{"draft_mode":"first_pick","lineup_scope":"confirmed_only",
                "requested_role":"TOP","candidate_status":"{}"}},"selected_pick":null,"top_picks":{}}})",
                               status, picks)),
            body);
    };
    EXPECT_TRUE(counts("ready", R"([{"hero":{"key":"A"}},{"hero":{"key":"B"}}])"));
    // The same hero twice is not a usable choice, and neither is "ready" without picks. An empty
    // list is complete when the status says that candidates are unavailable.
    EXPECT_FALSE(counts("ready", R"([{"hero":{"key":"A"}},{"hero":{"key":"A"}}])"));
    EXPECT_FALSE(counts("ready", "[]"));
    EXPECT_TRUE(counts("unavailable", "[]"));
}

// The old picks were based on a provisional lineup. They stay as long as the request key is the
// same, and under another key they are emptied and marked as pending, so that no page shows them
// for the new question.
TEST(DraftResult, WhatWasProvisionalForAnotherQuestionGoes) {
    const Json old = parsed(
        R"({"request_key":"a","_role":"MID","top_picks":[1],"dashboard":{"meta":{"lineup_scope":"provisional"}}})");
    const CurrentPick pick{"pick", "context"};
    EXPECT_EQ(finalize_algo_result(old, pick, "a")["top_picks"], parsed("[1]"));
    const Json other = finalize_algo_result(old, pick, "b");
    EXPECT_EQ(other["top_picks"], parsed("[]"));
    EXPECT_EQ(other["meta"]["candidate_status"], "pending");
    EXPECT_EQ(other["request_key"], "b");
    // The current pick is written into the dashboard as well as into the result around it.
    EXPECT_EQ(other["dashboard"]["selected_pick"], "pick");
}

TEST(LineupCoach, ComesIntoTheResultAndItsDashboard) {
    const Json result = parsed(R"({"dashboard":{"overview":{"summary":"old"},"meta":{}}})");
    // The headline is blank, so the coach's sentence takes its place, without the spaces around
    // it. It also replaces the old summary in the dashboard.
    const auto merged = merge_lineup_strategy(result, parsed(R"({"headline":"  ","strategy_generation":{"mode":"ai"},
        "team_strategy":{"lineup_coach":{"one_sentence":" Win late "},"strategies":{"early":1}}})"));
    ASSERT_TRUE(merged);
    EXPECT_EQ((*merged)["headline"], "Win late");
    EXPECT_EQ((*merged)["dashboard"]["overview"], parsed(R"({"summary":"Win late","match_identity":"Win late"})"));
    EXPECT_EQ((*merged)["dashboard"]["meta"]["strategy_generation_mode"], "ai");
    EXPECT_EQ(lineup_coach_line(*merged), "Win late");
    // A strategy that is a list and not an object gives nothing to merge, which is told by an
    // empty answer and not by an unchanged result.
    EXPECT_FALSE(merge_lineup_strategy(result, parsed(R"({"team_strategy":[]})")));
}

}
}
