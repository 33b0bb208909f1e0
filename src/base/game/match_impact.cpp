/*
 * Scores the ten players of a finished match and ranks each team. score_match_impact leads the
 * way: read_players turns away matches that can't be scored and gathers the players, score_players
 * blends two scores per player into a Scorecard, the frozen model may then work on these scores,
 * and only after that rank_teams sets the ranks and row_json writes the rows. The Scorecard refers
 * to the player list without owning it, so the list must outlive it. derive_match_impact_badges
 * reads a finished scorecard as plain JSON and needs none of this state.
 */
#include "base/game/match_impact.hpp"
#include <algorithm>
#include <cmath>
#include <compare>
#include <map>
#include "base/core/codecs.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/hashing.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/match_impact/ranking.hpp"
#include "base/game/match_impact/scores.hpp"
#include "base/game/match_queues.hpp"

namespace tarnivel {

using namespace match_impact;

namespace {

// The two add up to 1, so the blend is a weighted mean: scores of 60 and 40 give 0.767745 * 60 +
// 0.232255 * 40, about 55.35.
constexpr double team_contribution_blend = 0.767745, role_relative_blend = 0.232255;
constexpr double least_coverage = 0.75;  // of what a score should rest on

// A field of the match, which some sources wrap into another object. The first place that has it counts.
const Json& match_field(const Json& detail, std::string_view key) {
    for (const Json* place : {&detail, &detail["info"], &detail["game"], &detail["data"]})
        if (const Json* found = place->find(key)) return *found;
    static const Json none;
    return none;
}

const Json* match_participants(const Json& detail) {
    // A "participants" that isn't an array doesn't end the search; an inner place can still supply
    // the list.
    for (const Json* place : {&detail, &detail["info"], &detail["game"], &detail["data"]})
        if (const Json& found = (*place)["participants"]; found.is_array()) return &found;
    return nullptr;
}

std::int64_t match_impact_game_id(const Json& detail) {
    for (const Json* place : {&detail, &detail["metadata"], &detail["info"], &detail["game"]})
        if (const Json* found = place->find("gameId")) return lenient_integer(*found);
    return 0;
}

// Either the queue or the mode is enough, but the length must fit as well. Exactly 300 seconds
// pass; a missing duration counts as 0 and fails.
bool is_eligible(const Json& detail) {
    constexpr double shortest_match = 300;  // seconds
    return (is_usual_queue(lenient_integer(match_field(detail, "queueId"))) ||
            ascii_equal(json_trimmed_string(match_field(detail, "gameMode")), "CLASSIC")) &&
           lenient_number(match_field(detail, "gameDuration")).value_or(0) >= shortest_match;
}

// --- The timeline: who led in the lane after a quarter of an hour ---

std::int64_t normalize_timestamp_ms(const Json& timestamp) {
    constexpr std::int64_t longest_in_seconds = 100'000;
    const std::int64_t time = lenient_integer(timestamp);
    // Tells the unit by size: 900 is taken as seconds and becomes 900,000, while 900,000 stays as
    // it is. The cast to double comes first since the absolute value of the smallest integer would
    // overflow.
    return std::abs(static_cast<double>(time)) > longest_in_seconds ? time : time * 1000;
}

const Json* lane_snapshot_frame(const Json& timeline) {
    constexpr double snapshot_at = 900'000, tolerance = 120'000;
    const Json* nearest = nullptr;
    double distance = tolerance;
    for (const Json& frame : timeline["frames"].items()) {
        const double away = std::abs(static_cast<double>(normalize_timestamp_ms(frame["timestamp"])) - snapshot_at);
        // The first frame may lie right on the tolerance, so minutes 13 to 17 count. After that
        // only a strictly nearer frame replaces it, and of two equally near ones the earlier in
        // the list stays.
        if (nearest ? away >= distance : away > distance) continue;
        nearest = &frame;
        distance = away;
    }
    return nearest;
}

const Json& find_participant_frame(const Json& frame, std::int64_t participant) {
    const Json& players = frame["participantFrames"];
    if (const Json* found = players.find(std::to_string(participant))) return *found;
    // When no key is the id itself, the id inside the players' frames decides.
    for (const auto& [key, player] : players.members())
        if (lenient_integer(player["participantId"]) == participant) return player;
    static const Json none;
    return none;
}

// The frame, if it tells the gold of all players
const Json* usable_snapshot(const Json* timeline, const std::vector<Player>& players) {
    const Json* frame = timeline ? lane_snapshot_frame(*timeline) : nullptr;
    // Dereferences the frame, so it may run only behind the null check in the return below.
    const auto has_gold = [&](const Player& player) {
        return lenient_number(find_participant_frame(*frame, player.participant_id)["totalGold"]).has_value();
    };
    return frame && std::ranges::all_of(players, has_gold) ? frame : nullptr;
}

// Told in the audit only; no score depends on it.
double timeline_candidate_adjustment(const Json* frame, const Player& player, const Player& opponent) {
    if (!frame) return 0;
    const Json& own = find_participant_frame(*frame, player.participant_id);
    const Json& other = find_participant_frame(*frame, opponent.participant_id);
    const auto lead = [&](std::string_view key) {
        return lenient_number(own[key]).value_or(0) - lenient_number(other[key]).value_or(0);
    };
    const double minions = lead("minionsKilled") + lead("jungleMinionsKilled");
    // The hyperbolic tangent keeps the result between -5 and 5. Leads of 1200 gold, 1000 xp and 30
    // minions make (1 + 1 + 1) / 3 = 1, and 5 * tanh(1) is about 3.8. A value missing on one side
    // counts as 0 there.
    return 5 * std::tanh((lead("totalGold") / 1200 + lead("xp") / 1000 + minions / 30) / 3);
}

// --- The scorecard ---

enum class Unscored { ineligible, insufficient_data };

Json unscored(Unscored why, const Json& detail) {
    return Json::object({
        {"confidence", 0},
        {"gameId", match_impact_game_id(detail)},
        {"participants", Json::array()},
        {"schemaVersion", "match_impact_scorecard_v1"},
        {"scoreVersion", score_version},
        {"status", why == Unscored::ineligible ? "ineligible" : "insufficient_data"},
    });
}

// The kind of refusal depends on the order of the checks: no list at all is insufficient data, a
// list of nine or eleven makes the match ineligible, and ten entries of which one can't be parsed
// are insufficient data again.
std::expected<std::vector<Player>, Unscored> read_players(const Json& detail) {
    if (!is_eligible(detail)) return std::unexpected(Unscored::ineligible);
    const Json* participants = match_participants(detail);
    if (!participants) return std::unexpected(Unscored::insufficient_data);
    if (participants->size() != 10) return std::unexpected(Unscored::ineligible);

    std::vector<Player> players;
    for (const Json& participant : participants->items())
        if (auto player = parse_impact_participant(participant)) players.push_back(std::move(*player));
    if (players.size() < 10) return std::unexpected(Unscored::insufficient_data);

    std::map<std::int64_t, std::vector<std::size_t>> roles_of_teams;
    for (const Player& player : players) roles_of_teams[player.team_id].push_back(player.role);
    // With ten players in two teams, five in the first leave five for the second, so one size is
    // enough to check.
    if (roles_of_teams.size() != 2 || roles_of_teams.begin()->second.size() != 5)
        return std::unexpected(Unscored::ineligible);
    for (auto& [team, roles] : roles_of_teams) {
        // Sorting puts equal roles side by side, where adjacent_find sees them. score_players
        // relies on roles being unique within a team, as it takes the opponent of a role without
        // checking that there is one.
        std::ranges::sort(roles);
        if (std::ranges::adjacent_find(roles) != roles.end()) return std::unexpected(Unscored::insufficient_data);
    }
    add_team_totals(players, lenient_number(match_field(detail, "gameDuration")).value_or(0) / 60);
    return players;
}

// What the row of a player says beside the scores
struct Row {
    Matchup matchup;
    double contribution_coverage = 0;
    double confidence = 0;
    int team_rank = 0;
    double honor_confidence = 0;
};

struct Scorecard {
    // A reference, and the scores hold pointers into the same list, so it must not move or grow
    // while the card is in use.
    const std::vector<Player>& players;
    std::vector<ScoredPlayer> scores;  // in the order of the players, as the rows
    std::vector<Row> rows;
    bool has_timeline = false;
};

// One player with too little coverage makes the result empty for the whole match, not just for
// that row.
std::optional<Scorecard> score_players(const std::vector<Player>& players, const Json* timeline, bool with_audit) {
    constexpr double role_offsets[role_count] = {0.912, 1.559, -1.894, 1.392, -1.969};
    const Json* const snapshot = usable_snapshot(timeline, players);
    const std::vector<Measured> contributions = team_contribution_scores(players);
    Scorecard card{.players = players, .has_timeline = snapshot != nullptr};
    for (std::size_t i = 0; i < players.size(); ++i) {
        const Player& player = players[i];
        const Player& opponent = *std::ranges::find_if(
            players, [&](const Player& other) { return other.team_id != player.team_id && other.role == player.role; });
        const Matchup matchup = lane_matchup(player, opponent);
        const Measured role_relative = matchup.overall(player.role), contribution = contributions[i];
        const double coverage =
            team_contribution_blend * contribution.coverage + role_relative_blend * role_relative.coverage;
        // Both limits count: with a role-relative coverage of 1 the contribution must still reach
        // about 0.674, as 0.767745 * 0.674 + 0.232255 is about 0.75. The check has to come before
        // the scores are dereferenced.
        if (role_relative.coverage < least_coverage || coverage < least_coverage) return {};

        const double role_offset = role_offsets[player.role];
        const double ranking = team_contribution_blend * *contribution.score +
                               role_relative_blend * *role_relative.score + role_offset + player.rare_event_bonus;
        // The same for the whole team, so it moves the raw and shown scores but stays out of the
        // ranking score, where it couldn't change the order within a team.
        const double strength = team_strength_adjustment(players, player.team_id);
        const double raw = std::clamp(ranking + strength, 0.0, 100.0);
        card.scores.push_back({
            .player = &player,
            .role_relative_score = *role_relative.score,
            .ranking_score = ranking,
            .raw_score = raw,
            .shown_score = tenths(raw),
            .audit = {},
        });
        // Full coverage gives a confidence of 0.75 + 0.15 = 0.9, and a usable timeline lifts that
        // to 1. At the least coverage of 0.75 it is 0.5625 + 0.15 = 0.7125 without one, before
        // rounding.
        card.rows.push_back({
            .matchup = matchup,
            .contribution_coverage = contribution.coverage,
            .confidence = hundredths(std::min(0.75 * coverage + 0.15 + (snapshot ? 0.1 : 0), 1.0)),
        });
        if (!with_audit) continue;
        card.scores.back().audit = Json::object({
            {"combinedCoverage", coverage},
            {"rankingScore", ranking},
            {"rareEventBonus", player.rare_event_bonus},
            {"rawScore", raw},
            {"roleOffset", role_offset},
            {"roleRelativeBlend", role_relative_blend},
            {"roleRelativeCoverage", role_relative.coverage},
            {"roleRelativeScore", *role_relative.score},
            {"teamContributionBlend", team_contribution_blend},
            {"teamContributionCoverage", contribution.coverage},
            {"teamContributionScore", *contribution.score},
            {"teamStrengthAdjustment", strength},
            {"timelineAdjustment", 0},
            {"timelineCandidateAdjustment", timeline_candidate_adjustment(snapshot, player, opponent)},
        });
    }
    return card;
}

// The best of a team is the surer, the further the second is behind.
void rank_teams(Scorecard& card) {
    // A lead of 3 gives 3 / 4 = 0.75 without a timeline and is capped at 1 with one.
    const double clear_lead = card.has_timeline ? 2 : 4;
    std::map<std::int64_t, std::vector<std::size_t>> teams;
    for (std::size_t i = 0; i < card.players.size(); ++i) teams[card.players[i].team_id].push_back(i);
    for (auto& [id, team] : teams) {
        const auto score = [&](std::size_t i) { return card.scores[i].ranking_score; };
        std::ranges::sort(team, [&](std::size_t a, std::size_t b) {
            // strong_order ranks all doubles, NaN included, which keeps the comparison valid for
            // sort. Equal scores go to the lower participant id, so the result doesn't depend on
            // the order of the input.
            if (const auto order = std::strong_order(score(a), score(b)); order != 0) return order > 0;
            return card.players[a].participant_id < card.players[b].participant_id;
        });
        for (std::size_t place = 0; place < team.size(); ++place)
            card.rows[team[place]].team_rank = static_cast<int>(place) + 1;
        const double lead = std::max(score(team[0]) - score(team[1]), 0.0);
        card.rows[team[0]].honor_confidence = hundredths(std::min(lead / clear_lead, 1.0));
    }
}

// Moves the audit out of the scored player, so it is good for one call per player.
Json row_json(ScoredPlayer& scored, const Row& row) {
    const Player& player = *scored.player;
    Json dimensions, coverage;
    for (std::size_t i = 0; i < Matchup::names.size(); ++i) {
        const Measured& dimension = row.matchup.dimensions[i];
        // A dimension without a score becomes null, yet its coverage is still written.
        dimensions.set(Matchup::names[i], dimension.score ? Json(tenths(*dimension.score)) : Json());
        coverage.set(Matchup::names[i], dimension.coverage);
    }
    coverage.set("teamContribution", row.contribution_coverage);
    const bool is_best = row.team_rank == 1;
    Json json = Json::object({
        {"championId", player.champion_id},
        {"confidence", row.confidence},
        {"dimensionCoverage", std::move(coverage)},
        {"dimensions", std::move(dimensions)},
        {"honor", !is_best     ? Json()
                  : player.win ? "winning_team_best"
                               : "losing_team_best"},
        {"honorConfidence", is_best ? Json(row.honor_confidence) : Json(0)},
        {"participantId", player.participant_id},
        {"rareEventBonus", tenths(player.rare_event_bonus)},
        {"reasons", row.matchup.reasons()},
        {"role", role_names[player.role]},
        {"score", scored.shown_score},
        {"teamId", player.team_id},
        {"teamRank", row.team_rank},
        {"timelineAdjustment", 0},
        {"win", player.win},
    });
    if (!scored.audit.is_null()) json.set("_auditTrace", std::move(scored.audit));
    return json;
}

}

Json score_match_impact(const Json& detail, const Json* timeline, const MatchImpactOptions& options) {
    const auto players = read_players(detail);
    if (!players) return unscored(players.error(), detail);
    auto card = score_players(*players, timeline, options.with_audit);
    if (!card) return unscored(Unscored::insufficient_data, detail);
    // Must come before rank_teams, which sorts by the ranking scores held in the list passed here.
    // Without a model this step is skipped.
    const bool model_applied = options.model && apply_frozen_model(*options.model, card->scores);
    rank_teams(*card);

    double confidence = 0;
    Json::Items rows;
    for (std::size_t i = 0; i < card->rows.size(); ++i) {
        // read_players lets through exactly ten players, hence the fixed divisor below.
        confidence += card->rows[i].confidence;
        rows.push_back(row_json(card->scores[i], card->rows[i]));
    }
    return Json::object({
        {"confidence", hundredths(confidence / 10)},
        {"gameId", match_impact_game_id(detail)},
        {"inputHash", match_impact_input_hash(detail, timeline, options.model)},
        {"modelRevision", frozen_model_revision(options.model)},
        {"participants", std::move(rows)},
        {"rankingModelApplied", model_applied},
        {"schemaVersion", "match_impact_scorecard_v1"},
        {"scoreVersion", score_version},
        {"sourceCoverage",
         Json::object({{"detail", true}, {"fullRoster", true}, {"roles", true}, {"timeline", card->has_timeline}})},
        {"status", "scored"},
    });
}

// Score version and model revision go in with the documents, so a change of either makes a stored
// hash differ. The timeline counts as soon as it is given, even when none of its frames is usable.
std::string match_impact_input_hash(const Json& detail, const Json* timeline, const FrozenModel* model) {
    Hasher hash(Digest::sha1);
    hash.add(score_version).add(frozen_model_revision(model)).add(detail.to_text());
    if (timeline) hash.add(timeline->to_text());
    return to_hex(hash.finish());
}

std::optional<Json> derive_match_impact_badges(const Json& scorecard, std::int64_t participant_id,
                                               std::int64_t champion_id, std::int64_t team_id, bool badges_enabled) {
    constexpr double sure = 0.75;
    if (scorecard["status"] != Json("scored")) return {};
    const auto is_player = [&](const Json& row) {
        const auto has = [&](std::string_view key, std::int64_t id) { return lenient_integer(row[key]) == id; };
        // A known participant id decides alone. Otherwise the champion does, narrowed by the team
        // if that is known; with neither id no row matches.
        if (participant_id > 0) return has("participantId", participant_id);
        return champion_id > 0 && has("championId", champion_id) && (team_id <= 0 || has("teamId", team_id));
    };
    const auto rows = scorecard["participants"].items();
    const auto row = std::ranges::find_if(rows, is_player);
    if (row == rows.end()) return {};

    const double honor_confidence = lenient_number((*row)["honorConfidence"]).value_or(0);
    Json badge;
    // A lead of 3 points without a timeline, or 1.5 with one, just reaches the limit. Below it the
    // badge stays null, while the rest of the result is returned all the same.
    if (badges_enabled && honor_confidence >= sure) {
        if ((*row)["honor"] == Json("winning_team_best")) badge = "MVP";
        if ((*row)["honor"] == Json("losing_team_best")) badge = "SVP";
    }
    const Json* confidence = row->find("confidence");
    return Json::object({
        {"badge", badge},
        {"confidence", confidence ? *confidence : Json(0)},
        {"honorConfidence", honor_confidence},
        {"score", (*row)["score"]},
        {"scoreVersion", score_version},
        {"teamRank", (*row)["teamRank"]},
    });
}

// Not the usual switch: "on" doesn't count.
bool match_impact_badges_enabled() {
    const std::string value = ascii_lower(trim(env_or("TARNIVEL_MATCH_IMPACT_BADGES_ENABLED", "")));
    // Case and surrounding spaces don't matter, so " YES " counts; a word other than these three
    // doesn't.
    return value == "true" || value == "yes" || value == "1";
}

}
