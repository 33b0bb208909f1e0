/*
 * Checks what of a draft, its advice and its players is let through to the friends who look at a
 * shared room. Most cases give a builder JSON with good and bad values mixed and compare the whole
 * record it returns, so that a field let through by mistake fails as surely as one that is lost.
 * Small records come first, then the player summary, the dashboards and the visible draft put
 * together from such parts. The last test also checks which changes make a payload count as
 * different.
 */
#include <gmock/gmock.h>
#include "services/rooms/share_room/dashboards.hpp"
#include "services/rooms/share_room/payload.hpp"
#include "services/rooms/share_room/pick_records.hpp"
#include "services/rooms/share_room/players_summary.hpp"
#include "services/rooms/share_room/public_values.hpp"
#include "services/rooms/share_room/reference_records.hpp"
#include "services/rooms/share_room/strategy_records.hpp"
#include "services/rooms/share_room/visible_draft.hpp"
#include "support/parsed.hpp"

namespace tarnivel::rooms {
namespace {

constexpr std::uint64_t now_ms = 1'750'000'000'000;

struct Record {
    const char *given, *expected;
};
// The expected text is parsed and printed again like the result, so its spacing does not matter,
// and a failure shows the input it came from.
void expect_records(Json (*record_of)(const Json&), std::initializer_list<Record> cases) {
    for (const Record& c : cases)
        EXPECT_EQ(record_of(parsed(c.given)).to_text(), parsed(c.expected).to_text()) << c.given;
}

TEST(WhatFriendsSee, LeavesOutWhatIsInternal) {
    // Keys are recognised in camel case and in snake case, and also when the telling word is only
    // a part, as in x_puuid.
    for (const char* key : {"hostSecret", "refresh_token", "x_puuid", "summonerGameId", "debugInfo", "rawMetrics",
                            "raw_metrics", "bp_programmatic_recommendations", "source", "lastMatchID"})
        EXPECT_TRUE(is_internal_key(key)) << key;
    for (const char* key : {"request_key", "selected_pick", "summary", "url"})
        EXPECT_FALSE(is_internal_key(key)) << key;
    // Nulls in a list are dropped, so the numbering of what follows moves up. Nesting is cut off
    // at a fixed depth: the innermost list goes with its 1, and the list around it stays empty.
    expect_records([](const Json& value) { return public_value(value); },
                   {{R"({"a": [1, null, {"puuid": "p", "b": 2}], "token": "t"})", R"({"a": [1, {"b": 2}]})"},
                    {R"([[[[[[[[1]]]]]]]])", R"([[[[[[[]]]]]]])"}});
}

TEST(WhatFriendsSee, PicksWithTheirReasons) {
    // A bare name becomes a hero with that key. A pending pick gets its scores as explicit nulls.
    // A null lkr is filled from raw_metrics, here with 51. Allies are trimmed and compared without
    // regard to case, so " Zed " and "zed" give one reference, and 57.12345 is rounded to 57.123.
    // A single synergy_ref and the list synergy_refs are each filled from the other.
    expect_records(
        top_pick_record,
        {{R"("Ahri")", R"({"hero": {"key": "Ahri"}})"},
         {R"({"hero": {"key": "Ahri", "puuid": "p"}, "scoring_status": "pending"})",
          R"({"hero": {"key": "Ahri"}, "scoring_status": "pending", "total_score": null,
             "score_breakdown": {"comp_fit": null, "game_impact": null, "lane_dominance": null, "synergy": null}})"},
         {R"({"hero": "Lux", "lkr": null, "raw_metrics": {"lane_kill_rate": 51, "matchup_sample_count": 9}})",
          R"({"hero": {"key": "Lux"}, "lkr": 51, "matchup_ref": {"count": 9}})"},
         {R"({"hero": "Lux", "synergy_refs": [{"ally": " Zed ", "win_rate": 57.12345, "sample_count": 12.0},
                                             {"ally": "zed"}, {"ally": " "}]})",
          R"({"hero": {"key": "Lux"}, "synergy_ref": {"ally": "Zed", "sample_count": 12, "win_rate": 57.123},
             "synergy_refs": [{"ally": "Zed", "sample_count": 12, "win_rate": 57.123}]})"},
         {R"({"hero": "Lux", "synergy_ref": {"ally": "Zed", "win_rate": "57"}})",
          R"({"hero": {"key": "Lux"}, "synergy_ref": {"ally": "Zed", "win_rate": 57},
             "synergy_refs": [{"ally": "Zed", "win_rate": 57}]})"}});
    // A pool_threat entry or one without a hero yields null as a whole. Otherwise only the bad
    // parts suffer: the unknown basis and the sample count of 12.5 are left out, and a win rate of
    // -3 is raised to 0.
    expect_records(
        ranked_pick_ban_entry,
        {{R"({"hero": "Zed", "basis": "pool_threat"})", "null"},
         {R"({"hero": {}, "basis": "ranked_role_ban_rate"})", "null"},
         {R"({"hero": "Zed", "role": "mid", "basis": "x", "ban_rate": 12, "win_rate": -3, "sample_count": 12.5})",
          R"({"ban_rate": 12.0, "hero": {"key": "Zed"}, "role": "MID", "win_rate": 0.0})"}});
}

TEST(WhatFriendsSee, StrategiesInKnownWordsAlone) {
    // Phases made of bare strings are dropped. JG is another word for JUNGLE, so actors names it
    // once, while the executors keep ADC twice for adc and bot. Two nodes that differ only in the
    // case of the stage and in required become one, with required false. The delta of -100.5 and
    // the unknown kind are left out.
    expect_records(strategy_phases_record,
                   {{R"({"early": ["a", "b"], "mid": [{"title": "Push", "actors": ["jungle", "JG", "Mid", 7],
             "execution_nodes": [{"hero": "Lux", "role": "mid", "skill": "Q", "stage": "Payoff", "required": true},
                                 {"hero": "Lux", "role": "mid", "skill": "Q", "stage": "payoff", "required": false}],
             "action_details": [{"text": "Go", "actor_scope": "team", "actor_group": {"executors": ["adc", "bot", "x"]}}],
             "evidence": {"coverage": 49.5, "my_wr": 51, "delta_pp": -100.5, "kind": "guess"}}]})",
                     R"({"mid": [{"title": "Push", "actors": ["JUNGLE", "MID"],
             "execution_nodes": [{"hero": "Lux", "role": "MID", "skill": "Q", "stage": "payoff", "required": false}],
             "action_details": [{"text": "Go", "actor_scope": "team", "actors": [], "actor_groups": {"executors": ["ADC", "ADC"]}}],
             "evidence": {"coverage": 50.0, "my_wr": 51.0}}]})"}});
    // A null under ADC does not block its other name, so bottom supplies Jinx. A list stays a
    // list, without its empty entries.
    expect_records(roles_record, {{R"({"ADC": null, "bottom": "Jinx", "roam": "x"})", R"({"ADC": "Jinx"})"},
                                  {"null", "{}"},
                                  {R"([{"role": "TOP", "puuid": "p"}, {}])", R"([{"role": "TOP"}])"}});
}

TEST(WhatFriendsSee, FiguresWithinTheirRange) {
    // Figures out of range are left out here, not moved to the limit: 100.5 percent, a ratio of
    // 101:1 and a time with 65 seconds all vanish. The rate given as text goes too, while ratio
    // and time are text by nature. The null lkr stays.
    expect_records(lane_forecast_entry,
                   {{R"({"role": "MID", "lkr": null, "sample_count": 1000000001, "reference_basis": "current_ranked",
             "historical_reference": {"reference_basis": "current_ranked", "metrics": {"damage_dealt": 25000,
                "matchup_win_rate": 100.5, "lane_kill_rate": "45", "kda_score": "3.45:1", "first_tower_time": "14'05\""}},
             "data_context": {"source": "ranked", "url": "ftp://x", "bundle_id": 7, "source_file_sha256": "abc"}})",
                     R"({"role": "MID", "lkr": null, "reference_basis": "current_ranked",
             "historical_reference": {"metrics": {"damage_dealt": 25000.0, "kda_score": "3.45:1",
                                                  "first_tower_time": "14'05\""}},
             "data_context": {"source": "ranked"}})"},
                    {R"({"historical_reference": {"metrics": {"kda_score": "101:1", "first_tower_time": "14'65"}}})",
                     R"({"historical_reference": {"metrics": {}}})"}});
    const char* impact = R"({"score": 87.25, "confidence": "0.456", "badge": "mvp",
                             "scoreVersion": "tarnivel_match_impact_v1"})";
    // Counts are brought into range instead, so -3 kills become 0 and champion 20000 becomes
    // 10000. The text "true" is no boolean and gives null. The impact is rounded, 87.25 to 87.3
    // and 0.456 to 0.46, and a badge in small letters is not accepted.
    const Json game =
        Json::object({{"win", "true"}, {"kills", -3}, {"championId", 20000}, {"matchImpact", parsed(impact)}});
    const Json games = recent_game_entries(Json::array({game, game}));
    EXPECT_EQ(games[0],
              parsed(R"({"win": null, "kills": 0, "deaths": 0, "assists": 0, "championId": 10000, "position": "",
        "matchImpact": {"badge": null, "confidence": 0.46, "score": 87.3, "scoreVersion": "tarnivel_match_impact_v1"}})"));
    // Both games are the same, so only the place in the list decides that the second has no
    // impact.
    EXPECT_FALSE(games[1].contains("matchImpact"));
}

TEST(WhatFriendsSee, NoAllyWhomRankedChampSelectHides) {
    const auto document = [](std::string_view phase) {
        Json inspector = parsed(R"({"queryStage": {"queueId": 420, "active": true},
            "teams": {"ally": ["ally-0", "enemy-1", 7, "ally-x", "ally-1", "ally-2"], "enemy": ["enemy-0"]},
            "players": {"ally-0": {"isSelf": true, "status": "loaded", "identity": {"gameName": "Lena", "puuid": "p"}},
                        "ally-1": {"status": "loaded", "championId": 103, "identity": {"gameName": "Mia"},
                                   "recentGames": [{"kills": 3}]},
                        "enemy-0": {"status": "Visible"}},
            "summary": {"hiddenPlayers": 0, "totalPlayers": 10}})");
        inspector.member("queryStage").set("phase", phase);
        return inspector;
    };
    const Json hidden = build_share_players_summary(document("champ-select"));
    // An enemy slot among the allies, a number, a malformed slot and ally-2, who has no player
    // record, are all dropped.
    EXPECT_EQ(hidden["teams"]["ally"], parsed(R"(["ally-0", "ally-1"])"));
    EXPECT_EQ(hidden["players"]["ally-0"]["identity"], parsed(R"({"gameName": "Lena", "tagLine": ""})"));
    // The hidden ally keeps the champion, which the draft shows anyway, but loses the name and the
    // recent games.
    EXPECT_EQ(hidden["players"]["ally-1"], parsed(R"({"assignedPosition": "", "championId": 103, "index": 0,
        "isSelf": false, "side": "ally", "slotId": "ally-1", "status": "hidden", "visibilityReason": "queue_hidden"})"));
    EXPECT_EQ(hidden["players"]["enemy-0"]["status"], Json("unavailable"));
    // The count given was 0, so it has to be made anew after Mia is hidden.
    EXPECT_EQ(hidden["summary"]["hiddenPlayers"], Json(1));
    EXPECT_THAT(hidden.to_text(), testing::Not(testing::HasSubstr("Mia")));
    // The phase alone makes the difference: the same document names her in the lobby and gives no
    // summary at all in the game.
    EXPECT_EQ(build_share_players_summary(document("lobby"))["players"]["ally-1"]["identity"]["gameName"], Json("Mia"));
    EXPECT_TRUE(build_share_players_summary(document("in-game")).is_null());
}

TEST(WhatFriendsSee, DashboardsFromWhereverTheServiceHasThem) {
    // Even without any advice the draft part has its empty lists and the role asked for, so a
    // reader finds the same fields each time.
    const Json empty = build_share_dashboards({}, "mid", {}, now_ms);
    EXPECT_EQ(empty["bp"], parsed(R"({"role": "MID", "top_picks": [], "better_options": [], "trap_list": [],
                                      "kpis": {}, "meta": {}, "updated_at": 1750000000000})"));
    EXPECT_EQ(empty["team_strategy"], Json::object());
    // The null top_picks inside the dashboard gives way to the outer list. "nowhere" is no role,
    // and the requested "sup" is not taken either, so the caller's "top" decides. The strategy is
    // drawn from the master plan, whose threats become risks.
    const Json full = build_share_dashboards(parsed(R"({"request_key": "k", "top_picks": ["Zed"],
        "dashboard": {"bp_recommendation": {"top_picks": null, "role": "nowhere", "draft_decision": {}},
                      "meta": {"requested_role": "sup"}},
        "master_plan": {"global_win_condition": "Scale", "threats": ["Dive"], "debug": "x"},
        "team_strategy": {"headline_execution": {"phase": "Mid"}}})"),
                                             "top", {}, now_ms);
    EXPECT_EQ(full["bp"]["top_picks"], parsed(R"([{"hero": {"key": "Zed"}}])"));
    EXPECT_EQ(full["bp"]["role"], Json("TOP"));
    EXPECT_EQ(full["bp"]["draft_decision"], parsed(R"({"likely_enemy_picks": [], "recommended_bans": []})"));
    EXPECT_THAT(std::string(text_of(full["bp"]["meta"]["analysis_revision"])),
                testing::MatchesRegex("r1-[0-9a-f]{16}"));
    EXPECT_EQ(full["team_strategy"], parsed(R"({"risks": ["Dive"], "win_condition": "Scale"})"));
}

// The player's team has the second half of the cells, as on the red side.
const char* const red_side = R"({"gamePhase": "ChampSelect", "localPlayerCellId": 6,
    "myTeam": [{"cellId": 5, "assignedPosition": "top", "championId": 86},
               {"cellId": 6, "assignedPosition": "middle", "championId": 103, "championKey": "Ahri"}],
    "theirTeam": [{"cellId": 0, "championId": 122}],
    "actions": [[{"type": "ban", "actorCellId": 5, "championId": 238, "completed": true},
                 {"type": "ban", "actorCellId": 0, "championId": 157, "completed": true},
                 {"type": "ban", "actorCellId": 1, "championId": 64, "completed": false}],
                [{"type": "pick", "actorCellId": 6, "championId": 103, "completed": true}]],
    "matchContext": {"teams": {"ally": [{"championId": 103, "roleOptions":
        [{"role": "mid", "probability": 62.25}, {"role": "top", "probability": "62.25"}, {"role": "MID", "probability": 10}]}]}}})";

TEST(WhatFriendsSee, TheDraftFromThePlayersSide) {
    KnownDraft draft{.client = parsed(red_side), .queue = 420, .focus_role = "MID", .style = "balanced"};
    const Json view = build_share_visible_draft(draft, now_ms);
    // Cell 5 is on the player's side, so 238 is an ally ban, and cell 0 opposite gives 157. The
    // ban of 64 is not completed and appears nowhere.
    EXPECT_EQ(view["ally_bans"], parsed(R"(["238"])"));
    EXPECT_EQ(view["enemy_bans"], parsed(R"(["157"])"));
    EXPECT_EQ(view["my_hero"], Json("103"));
    EXPECT_EQ(view["my_hero_locked"], Json(true));
    // Both 62.25 values, one of them text, round to 62.3. The second MID with 10 does not replace
    // the first, and TOP comes before MID although they are equal and MID was given first.
    EXPECT_EQ(view["ally_role_options"], parsed(R"([{"hero": "103", "positions":
        [{"probability": 62.3, "role": "TOP"}, {"probability": 62.3, "role": "MID"}]}])"));
    EXPECT_FALSE(view.contains("enemy_role_options"));
    // The champion's key is used where the client gives one, otherwise the number as text.
    EXPECT_EQ(view["visible_lineup"]["my_lane_assignments"], parsed(R"({"MID": "Ahri", "TOP": "86"})"));

    // A correction replaces the lanes as a whole, so 86 loses TOP. Zed is not on the team and roam
    // is no lane, which leaves Ahri alone.
    draft.lane_correction = parsed(R"({"myLaneAssignments": {"top": "Ahri", "mid": "Zed", "roam": "Ahri"}})");
    const Json corrected = build_share_visible_draft(draft, now_ms + 1000);
    EXPECT_EQ(corrected["visible_lineup"]["my_lane_assignments"], parsed(R"({"TOP": "Ahri"})"));
    EXPECT_NE(corrected["analysis_revision"], view["analysis_revision"]);
    EXPECT_NE(share_payload_fingerprint(corrected), share_payload_fingerprint(view));
    // The two views are a second apart and must have one fingerprint, or the passing of time alone
    // would look like a changed draft.
    EXPECT_EQ(share_payload_fingerprint(build_share_visible_draft(draft, now_ms)),
              share_payload_fingerprint(corrected));
}

}
}
