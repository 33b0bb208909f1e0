/*
 * Scores one sample match from end to end, then takes steps of the scoring by themselves: reading
 * a player, comparing a lane, naming reasons, weighing the teams and choosing badges. Many cases
 * start from a complete match or player and lay a few differing members over it, so a changed
 * result comes from those members.
 */
#include "base/game/match_impact.hpp"
#include <gmock/gmock.h>
#include "base/game/match_impact/ranking.hpp"
#include "base/game/match_impact/scores.hpp"
#include "support/parsed.hpp"
#include "support/scored_match.hpp"

namespace tarnivel::match_impact {
namespace {

using testing::ElementsAre;

// Writes a line for a row that has an honor and skips the others. The values are JSON text, so
// strings keep their quotes while null rows leave no trace.
std::string best_of_teams(const Json& scorecard) {
    std::string best;
    for (const Json& row : scorecard["participants"].items())
        if (!row["honor"].is_null())
            best += fmt::format("{} {} {}\n", row["participantId"].to_text(), row["honor"].to_text(),
                                row["honorConfidence"].to_text());
    return best;
}

std::vector<double> column(const Json& scorecard, std::string_view key) {
    std::vector<double> values;
    for (const Json& row : scorecard["participants"].items()) values.push_back(row[key].as_f64().value());
    return values;
}

TEST(MatchImpact, ScoresTenPlayers) {
    const Json scorecard = score_match_impact(scored_match());
    EXPECT_THAT(column(scorecard, "score"), ElementsAre(35.9, 55.6, 60.8, 50.6, 38.2, 57.9, 53.6, 39.4, 43.8, 52.0));
    EXPECT_EQ(best_of_teams(scorecard), "3 \"winning_team_best\" 1.0\n6 \"losing_team_best\" 1.0\n");
    // Ranks are counted within a team, so the 60.8 of player 3 and the 57.9 of player 6 are both
    // first, and these two hold the honors.
    EXPECT_THAT(column(scorecard, "teamRank"), ElementsAre(5, 2, 1, 3, 4, 1, 2, 5, 4, 3));

    // Comparing what is left as a whole also catches a member that was added or lost. The players
    // are checked above, and the hash has its own check in the timeline test.
    Json about = scorecard;
    about.erase("participants");
    about.erase("inputHash");
    EXPECT_EQ(about, parsed(R"({"confidence":0.84,"gameId":7,"modelRevision":"frozen_model_unavailable",
        "rankingModelApplied":false,"schemaVersion":"match_impact_scorecard_v1",
        "scoreVersion":"tarnivel_match_impact_v1","status":"scored",
        "sourceCoverage":{"detail":true,"fullRoster":true,"roles":true,"timeline":false}})"));
}

TEST(MatchImpact, SaysWhyItScoresNothing) {
    struct Case {
        const char* name;
        const char* match;                   // members that differ
        std::pair<int, const char*> player;  // and those of one player; of number 0 that of nobody
        const char* expected;
    };
    // The duration limit lies at 300: 299.9 is ineligible, and 300 counts even as text. A missing
    // list is insufficient data, but a list of nine is ineligible, as are teams of six and four.
    const Case cases[] = {
        {"as it is", "{}", {}, "scored"},
        {"too short", R"({"gameDuration":299.9})", {}, "ineligible"},
        {"just long enough", R"({"gameDuration":"300","queueId":"420.4"})", {}, "scored"},
        {"no duration", R"({"gameDuration":null})", {}, "ineligible"},
        {"other queue", R"({"queueId":450,"gameMode":"ARAM"})", {}, "ineligible"},
        {"custom game", R"({"queueId":0,"gameMode":" classic "})", {}, "scored"},
        {"no list", R"({"participants":7})", {}, "insufficient_data"},
        {"nine", R"({"participants":[1,2,3,4,5,6,7,8,9]})", {}, "ineligible"},
        {"unknown role", "{}", {3, R"({"teamPosition":"NONE"})"}, "insufficient_data"},
        {"the same role twice", "{}", {3, R"({"teamPosition":"TOP"})"}, "insufficient_data"},
        {"six against four", "{}", {3, R"({"teamId":200})"}, "ineligible"},
        {"without champion", "{}", {3, R"({"championId":0})"}, "insufficient_data"},
        {"too little known of one",
         "{}",
         {5, R"({"turretTakedowns":null,"dragonTakedowns":null})"},
         "insufficient_data"},
    };
    for (const Case& c : cases) {
        Json match = changed(scored_match(), c.match);
        const auto& [number, differs] = c.player;
        // Numbers count from 1 and items from 0, so player 3 is item 2. A 0 must not get in here,
        // as it would become a huge index.
        if (number) {
            Json& player = match.member("participants").item(static_cast<std::size_t>(number - 1));
            player = changed(player, differs);
        }
        const Json scorecard = score_match_impact(match);
        EXPECT_EQ(scorecard["status"], c.expected) << c.name;
        if (scorecard["status"] != "scored") {
            EXPECT_EQ(scorecard.size(), 6U) << c.name;
            EXPECT_EQ(scorecard["confidence"], 0) << c.name;
        }
    }
}

TEST(MatchImpact, ReadsAMatchWhereverItLies) {
    const Json scores = score_match_impact(scored_match())["participants"];
    for (const char* place : {"info", "game", "data"}) {
        // The outer participants is a decoy: the name is right but it is no list, and it must not
        // keep the match inside from being found.
        const Json wrapped = Json::object({{place, scored_match()}, {"participants", "?"}});
        EXPECT_EQ(score_match_impact(wrapped)["participants"], scores) << place;
    }
}

// A timeline of one frame in which gold grows with the id. Player 6 has 2400, more than the 2000
// of player 5, so the second team leads whichever players are compared.
Json timeline_at(double timestamp) {
    Json players;
    for (int id = 1; id <= 10; ++id) players.set(std::to_string(id), Json::object({{"totalGold", 400 * id}}));
    return Json::object(
        {{"frames", Json::array({Json::object({{"timestamp", timestamp}, {"participantFrames", players}})})}});
}

TEST(MatchImpact, ATimelineMakesItSurerButChangesNoScore) {
    // The second value says whether the timeline is usable. For this match the limit lies between
    // 1'019'000 and 1'021'000.
    const std::pair<double, bool> cases[] = {{900, true}, {1'019'000, true}, {1'021'000, false}};
    const Json match = scored_match(), without = score_match_impact(match);
    for (const auto& [timestamp, usable] : cases) {
        const Json timeline = timeline_at(timestamp);
        const Json with = score_match_impact(match, &timeline, {.with_audit = true});
        EXPECT_EQ(with["sourceCoverage"]["timeline"], usable) << timestamp;
        EXPECT_EQ(column(with, "score"), column(without, "score")) << timestamp;
        EXPECT_EQ(with["confidence"], usable ? 0.94 : 0.84) << timestamp;
        // The hash takes in the timeline even when that is not usable, so equal scores do not mean
        // equal hashes.
        EXPECT_NE(with["inputHash"], without["inputHash"]) << timestamp;
        const Json& lead = with["participants"][5]["_auditTrace"]["timelineCandidateAdjustment"];
        EXPECT_EQ(lead.as_f64() > 2.5, usable) << timestamp << lead.to_text();
    }
    EXPECT_EQ(without["inputHash"], match_impact_input_hash(match));
    EXPECT_FALSE(without["participants"][0].contains("_auditTrace"));
}

// --- Its parts ---

Json with_stats(std::string_view stats) {
    // A minimal player that can be read. Members in stats replace those of the same name, so a
    // teamPosition given there takes the place of TOP.
    return changed(parsed(R"({"participantId":1,"teamId":100,"championId":1,"teamPosition":"TOP"})"), stats);
}

TEST(MatchImpactPlayers, AreReadFromAnySource) {
    // The position ? says nothing, so duo_support in the timeline gives the role. Text is taken
    // for numbers and for the win, deaths of -1 are raised to 0, and a participation of 45 is a
    // percentage and becomes 0.45. Gold of null stays unknown rather than 0.
    const Player player = *parse_impact_participant(with_stats(R"({"teamPosition":"?","timeline":{"role":"duo_support"},
        "stats":{"kills":"3","deaths":-1,"win":" Victory","neutralMinionsKilled":4,"totalHeal":5,
                 "challenges":{"pickKillWithAlly":6,"maxLevelLeadLaneOpponent":2,"soloBaronKills":1}},
        "epicMonsterSteals":2,"objectiveParticipation":45,"goldEarned":null})"));
    EXPECT_EQ(role_names[player.role], "UTILITY");
    EXPECT_TRUE(player.win);
    EXPECT_EQ(player.kills, 3);
    EXPECT_EQ(player.deaths, 0);
    EXPECT_EQ(player.creep_score, 4);
    EXPECT_EQ(player.ally_healing, 5);
    EXPECT_EQ(player.objective_participation, 0.45);
    EXPECT_EQ(player.gold_earned, std::nullopt);
    EXPECT_EQ(player.rare_event_bonus, 3) << "never more";
    EXPECT_EQ(player.challenge_facts[0], 6);
    EXPECT_EQ(player.challenge_facts[11], 20) << "the lead in the lane";
    EXPECT_FALSE(parse_impact_participant(with_stats(R"({"participantId":null})")));
}

TEST(MatchImpactScores, CompareALane) {
    std::vector<Player> players = {
        *parse_impact_participant(with_stats(R"({"kills":5,"deaths":2,"turretTakedowns":3})")),
        *parse_impact_participant(with_stats(R"({"kills":5,"deaths":6,"turretTakedowns":1})"))};
    // with_stats puts both into team 100. The second has to move before the totals are added, or
    // its kills would count for the wrong team.
    players[1].team_id = 200;
    add_team_totals(players, 30);
    const auto [combat, objectives, tempo, utility] = lane_matchup(players[0], players[1]).dimensions;
    EXPECT_GT(combat.score, 50.0) << "who dies less is ahead";
    // Turrets alone, 3 against 1, cover 0.3 of the objectives, which is too little for a score.
    EXPECT_EQ(objectives.score, std::nullopt);
    EXPECT_NEAR(objectives.coverage, 0.3, 1e-9);
    EXPECT_NEAR(*lane_matchup(players[0], players[0]).dimensions[0].score, 50, 1e-9);
}

TEST(MatchImpactScores, NameWhatStoodOut) {
    struct Case {
        std::array<Number, 4> scores;
        const char* reasons;
    };
    // Two reasons are the limit, taken in the order of the dimensions and not by their distance
    // from 50: the second case has its lowest score, 30, in last place and leaves it out. 60 and
    // 40 count, 57.9 and 42.1 do not, and an unknown score is passed over.
    const Case cases[] = {
        {{70, 60, 55, 30}, R"([{"id":"combat_edge","tone":"positive"},{"id":"objective_edge","tone":"positive"}])"},
        {{40, 35, {}, 30}, R"([{"id":"combat_edge","tone":"negative"},{"id":"objective_edge","tone":"negative"}])"},
        {{57.9, 42.1, {}, 50}, "[]"},
    };
    for (const auto& [scores, reasons] : cases) {
        Matchup matchup;
        for (std::size_t i = 0; i < scores.size(); ++i) matchup.dimensions[i].score = scores[i];
        EXPECT_EQ(matchup.reasons(), parsed(reasons));
    }
}

TEST(MatchImpactScores, TheBetterTeamGains) {
    std::vector<Player> players(2);
    players[0].team_id = 100;
    players[1].team_id = 200;
    EXPECT_EQ(team_strength_adjustment(players, 100), 0) << "nothing known";
    players[0].gold_earned = 60;
    players[1].gold_earned = 40;
    players[0].champion_damage = 9;
    EXPECT_NEAR(team_strength_adjustment(players, 100), 3.6, 1e-9) << "gold alone: the damage of one team says nothing";
    EXPECT_NEAR(team_strength_adjustment(players, 200), -3.6, 1e-9);
}

TEST(MatchImpactBadges, AreForTheBestWhenThatIsSure) {
    const Json scorecard = parsed(R"({"status":"scored","participants":[
        {"participantId":1,"championId":9,"teamId":100,"honor":"winning_team_best","honorConfidence":0.75,"score":70.5,
         "teamRank":1,"confidence":0.9},
        {"participantId":2,"championId":9,"teamId":200,"honor":"losing_team_best","honorConfidence":0.74},
        {"participantId":3,"championId":8,"teamId":200,"honor":"losing_team_best","honorConfidence":0.9},
        {"participantId":4,"championId":7,"teamId":200,"honor":null,"honorConfidence":0}]})");
    // Tells two answers apart: null for a player who was found but gets no badge, and nobody when
    // no row fits. A 0 stands for an id that is not known.
    const auto badge = [&](int participant, int champion, int team, bool enabled = true) {
        const auto found = derive_match_impact_badges(scorecard, participant, champion, team, enabled);
        return found ? (*found)["badge"].to_text() : "nobody";
    };
    EXPECT_EQ(badge(1, 0, 0), R"("MVP")");
    EXPECT_EQ(badge(1, 0, 0, false), "null");
    EXPECT_EQ(badge(2, 0, 0), "null");
    EXPECT_EQ(badge(3, 0, 0), R"("SVP")");
    EXPECT_EQ(badge(4, 0, 0), "null");
    EXPECT_EQ(badge(5, 9, 100), "nobody") << "a known id decides alone";
    // Without a participant id the champion decides, together with the team if there is one.
    // Champion 9 alone leads to player 1; with team 200 it leads to player 2, whose 0.74 is just
    // short of the 0.75 that suffices.
    EXPECT_EQ(badge(0, 9, 0), R"("MVP")");
    EXPECT_EQ(badge(0, 9, 200), "null");
    EXPECT_EQ(derive_match_impact_badges(scorecard, 1, 0, 0, false),
              parsed(R"({"badge":null,"confidence":0.9,"honorConfidence":0.75,"score":70.5,
                  "scoreVersion":"tarnivel_match_impact_v1","teamRank":1})"));
    // A card that was not scored gives no answer at all, even for a player in its list.
    EXPECT_EQ(derive_match_impact_badges(changed(scorecard, R"({"status":"ineligible"})"), 1, 0, 0, true),
              std::nullopt);
}

}
}
