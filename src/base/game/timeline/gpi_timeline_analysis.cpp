/*
 * Adds to a match list entry what the match's timeline tells about its player.
 * build_gpi_timeline_analysis runs the growth and the fight analysis for the same player, then
 * works on a copy of the entry: it fills gaps in the statistics, attaches a versioned record of
 * the lane figures and stores the fight breakdown. The version in that record later decides
 * whether an entry is up to date and whether its zeros can be believed.
 */
#include "base/game/timeline/gpi_timeline_analysis.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/timeline/fights.hpp"
#include "base/game/timeline/growth_metrics.hpp"

namespace tarnivel {

namespace {

// Changing this makes entries stored under the former value count as outdated, and opens their
// marked zeros to replacement.
constexpr std::string_view analysis_version = "gpi_timeline_analysis_v2";

// These go into the derived record and not to the top level of the entry. The names must match
// those that analyze_timeline_growth_metrics writes.
constexpr std::string_view lane_metrics[] = {"goldDiffAt15",  "csDiffAt15",          "xpDiffAt15",
                                             "levelDiffAt15", "damageTakenDiffAt15", "laneOpponentParticipantId"};

// What the match's own statistics may lack
struct Backfill {
    // The same name is used in the entry and in the growth metrics.
    std::string_view key;
    bool had_false_zeros = false;  // in older analyses
};
constexpr Backfill backfills[] = {
    {"deathsBefore15", true},
    {"deathsByEnemyChamps", true},
    {"takedownsFirstXMinutes", true},
    {"firstBloodParticipation", true},
    {"laneMinionsFirst10Minutes"},
    {"jungleCsBefore10Minutes"},
    {"earlyGoldDiff15"},
    {"earlyLaningPhaseGoldExpAdvantage"},
    {"laningPhaseGoldExpAdvantage"},
    {"maxCsAdvantageOnLaneOpponent"},
    {"maxLevelLeadLaneOpponent"},
    {"dragonsParticipated", true},
    {"baronsParticipated", true},
    {"heraldsParticipated", true},
    {"voidMonsterKills", true},
    {"towersParticipated", true},
    {"teamObjectives", true},
    {"objectiveParticipation", true},
    {"takedownOnFirstTurret", true},
};

// Accepts numbers, booleans and texts alike, so " False " and "0.0" are zeros too.
bool is_zero(const Json& value) {
    if (auto text = value.as_text()) return one_of(ascii_lower(trim(*text)), {"0", "0.0", "false"});
    return value.as_f64() == 0 || value.as_bool() == false;
}

const Json& analysis_of(const Json& entry) {
    return first_present_key(entry, {"gpiTimelineDerived", "gpi_timeline_derived"});
}
std::string_view version_of(const Json& analysis) {
    return text_of(first_present_key(analysis, {"analysisVersion", "analysis_version"}));
}

// An entry without a timeline analysis isn't older: its zeros come from elsewhere and are kept.
bool has_older_analysis(const Json& entry) {
    const Json& analysis = analysis_of(entry);
    return analysis["derivedFromTimeline"].as_bool() == true && trim(version_of(analysis)) != analysis_version;
}

Json derived_record(const Json& entry, const Json& metrics) {
    Json lane = Json::object();
    // Figures that the timeline couldn't give are left out instead of being stored as null.
    for (std::string_view key : lane_metrics)
        if (has_meaningful_value(metrics[key])) lane.set(key, metrics[key]);
    const Json* participant = metrics.find("participantId");
    return Json::object({
        {"analysisVersion", analysis_version},
        {"available", true},
        {"derivedFromTimeline", true},
        {"metrics", std::move(lane)},
        {"participantId", participant ? *participant : entry["participantId"]},
        {"source", metrics["source"]},
        {"timelineFrames", metrics["timelineFrames"]},
    });
}

}

Json build_gpi_timeline_analysis(const Json& entry, const Json& detail, const Json& timeline, std::string_view source,
                                 std::string_view puuid) {
    if (!entry.is_object()) return entry;
    const TimelineFocus focus{puuid, lenient_i64(first_present_key(entry, {"participantId", "participant_id"}))};
    const Json metrics = analyze_timeline_growth_metrics(detail, timeline, focus, source);
    const Json fights = analyze_timeline_team_kills(detail, timeline, focus, source);

    Json analysed = entry;
    // Without growth metrics the entry's statistics and any derived record it already has stay
    // untouched.
    if (metrics["available"].as_bool() == true) {
        analysed.set("gpiTimelineDerived", derived_record(entry, metrics));
        // Must be asked of the original entry: the copy has just received a record of the current
        // version and would never count as older.
        const bool may_hold_false_zeros = has_older_analysis(entry);
        for (const auto& [key, had_false_zeros] : backfills) {
            const Json& known = entry[key];
            // If an older analysis left "deathsBefore15" at 0 and the timeline now says 2, the 2
            // is stored. A 0 in "earlyGoldDiff15" stays, since that key isn't marked, and so does
            // a known 3 in either.
            const bool keep =
                has_meaningful_value(known) && !(may_hold_false_zeros && had_false_zeros && is_zero(known));
            if (!keep && has_meaningful_value(metrics[key])) analysed.set(key, metrics[key]);
        }
    }
    // The first record that has the member ends the search, even if its id isn't positive; the
    // entry's own value then stays.
    for (const Json& record : JsonValues{fights, metrics, entry}) {
        const Json* participant = record.find("participantId");
        if (!participant) continue;
        if (const auto id = positive(lenient_i64(*participant))) analysed.set("participantId", *id);
        break;
    }
    // Written even when the fights are unavailable, so that the reason in the breakdown reaches
    // the reader.
    analysed.set("combatTimelineAvailable", fights["available"].as_bool() == true);
    analysed.set("combatTimelineSource", source);
    analysed.set("combatBreakdown", fights);
    return analysed;
}

bool has_current_timeline_analysis(const Json& entry) {
    const Json& analysis = analysis_of(entry);
    return analysis["available"].as_bool() == true && version_of(analysis) == analysis_version;
}

// Zero and false do count as meaningful, which is why the backfill needs is_zero as well.
bool has_meaningful_value(const Json& value) {
    const auto text = value.as_text();
    return text ? !trim(*text).empty() : !value.is_null();
}

}
