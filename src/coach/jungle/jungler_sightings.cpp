/*
 * Turns a loosely shaped report of the enemy jungler into a numbered sighting record, and works
 * out how many creeps he gained between neighbouring sightings. A report goes through
 * record_enemy_jungle_sighting: side, place, time and creep score are read from it, a key made of
 * them is compared with the last one, and a new sighting goes to the end of the state's list. The
 * scoreboard's numbers, read by jungler_progress, fill in what the report leaves out. Lists,
 * counters and the last key live in the caller's state and carry over from one call to the next.
 */
#include "coach/jungle/jungler_sightings.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_spellings.hpp"
#include "base/core/numbers.hpp"
#include "coach/jungle/jungler_reports.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t kept = 8;

// The order of the keys decides, not that of the record: a value that doesn't read as a number is
// passed over for the next key.
std::optional<std::int64_t> first_rounded(const Json& record, Keys keys) {
    for (std::string_view key : keys)
        if (const auto number = record[key].as_f64()) return rounded_i64(*number);
    return {};
}

// The count at the end goes before the one at the start, so a report with csAtStart 40 and csAtEnd
// 48 gives 48. Nested objects are asked only when the report has no count of its own.
std::optional<std::int64_t> evidence_creep_score(const Json& report) {
    auto creeps = first_rounded(report, {"csAtEnd", "cs_at_end", "csAtStart", "cs_at_start", "creepScore",
                                         "creep_score", "cs", "jungleCs", "jungle_cs"});
    // Once a count is found the pointer stays null, so the remaining keys can't overwrite it.
    for (const char* key : {"raw", "position", "lastSeen", "last_seen", "knownPosition", "known_position"})
        if (const Json* inside = creeps ? nullptr : report.find(key)) creeps = evidence_creep_score(*inside);
    return creeps;
}

// When he was seen, and what tells this report from the next
struct SeenAt {
    double game_time = 0;
    std::string key;
    bool is_own = false;  // the report itself says when
};

SeenAt seen_at(const Json& report, const JunglerTrackingMoment& moment) {
    constexpr double longest_match = 7200;
    // Half-second steps keep tiny differences in time from looking like news: 600.1 and 600.2 both
    // become 600, while 600.3 becomes 600.5.
    const auto by_half_seconds = [](double time) { return Json(std::round(time * 2) / 2).to_text(); };
    for (const char* key : {"gameTime", "game_time", "seenGameTime", "seen_game_time", "lastSeenGameTime",
                            "last_seen_game_time", "time", "seconds"})
        if (const auto time = report[key].as_f64(); time && *time >= 0 && *time <= longest_match)
            return {*time, by_half_seconds(*time), true};

    double ago = 0;
    for (const char* key : {"secondsAgo", "seconds_ago", "ageSec", "age_sec", "ageSeconds", "age_seconds"})
        if (const auto seconds = report[key].as_f64(); seconds && *seconds >= 0) {
            ago = *seconds;
            break;
        }
    // The report is kept for a while, and it is as old as that.
    const double held = moment.live_context["cacheAgeMs"].as_f64().value_or(0) / 1000;
    // At 610 seconds, with an age of 8 seconds and a cache age of 2500 ms, he was seen at 599.5.
    // The floor of zero matters when the ages add up to more than the match has lasted.
    const double time = std::max(moment.game_time - ago - held, 0.0);
    const Json& received = moment.live_context["updatedAtUnixMs"];
    // The time worked out above can shift from tick to tick, so the mark of receipt, where there
    // is one, takes its place in the key.
    return {time, received.is_null() ? by_half_seconds(time) : "received " + received.to_text(), received.is_null()};
}

// An unknown number becomes empty text, so that the key tells it from a zero.
std::string number_text(std::optional<std::int64_t> number) { return number ? std::to_string(*number) : ""; }

void add_transition(EnemyJungleTrackingState& state, const JunglerSighting& from, const JunglerSighting& to) {
    constexpr std::int64_t most_gain = 96, creeps_in_camp = 4;
    if (!from.creep_score || !to.creep_score) return;
    const std::int64_t gain = *to.creep_score - *from.creep_score;
    // A falling count or a leap of more than 96 leaves no transition, but the caller still keeps
    // the sighting.
    if (gain < 0 || gain > most_gain) return;
    // A gain of 10 gives an estimate of 2 camps and a remainder of 2, and any remainder marks the
    // count as possibly mixed with lane creeps.
    Json record = in_both_spellings({{"fromWindowId", from.record["id"]},
                                     {"toWindowId", to.record["id"]},
                                     {"fromTime", from.record["endTime"]},
                                     {"toTime", to.record["startTime"]},
                                     {"fromZoneSide", from.side},
                                     {"toZoneSide", to.side},
                                     {"fromCsAtDisappear", *from.creep_score},
                                     {"toCsAtAppearance", *to.creep_score},
                                     {"csDeltaFromDisappear", gain},
                                     {"estimatedCampDelta", gain / creeps_in_camp},
                                     {"csRemainder", gain % creeps_in_camp},
                                     {"laneCsContaminationRisk", gain % creeps_in_camp != 0},
                                     {"sameSpeedPrinciple", true},
                                     {"claimPolicy",
                                      "CS delta measures resource gain amount; non-multiple-of-4 can "
                                      "include lane minions or non-camp CS."}});
    // The counter goes on when old entries are dropped, so ids don't repeat within one state.
    record.set("id", fmt::format("enemy_jungle_transition_{}", ++state.transition_count));
    state.transitions.push_back(std::move(record));
    keep_newest(state.transitions, kept);
}

}

JunglerProgress jungler_progress(const Json& player) {
    return {first_rounded(player, {"creepScore", "creep_score", "cs"}),
            first_rounded(player, {"level", "championLevel", "champion_level"})};
}

void record_enemy_jungle_sighting(EnemyJungleTrackingState& state, const Json& report,
                                  const JunglerTrackingMoment& moment, const JunglerProgress& progress) {
    const Json told = affirmed(report);
    const std::string_view side = jungle_side_of_value(told), anchor = camp_anchor_hint(told, side);
    // Numbers are taken from the whole report, while side and place come only from what it
    // affirms.
    const JunglerProgress own{evidence_creep_score(report), jungler_progress(report).level};
    // Creep score and level are filled in separately, so a report may give the one and the
    // scoreboard the other.
    const JunglerProgress known{own.creep_score ? own.creep_score : progress.creep_score,
                                own.level ? own.level : progress.level};
    // A creep score alone is enough for a record, with the side "unknown", because it can still
    // begin or end a transition. A level alone isn't.
    if (side.empty() && anchor.empty() && !known.creep_score) return;

    // What he gains while a report is held doesn't make it another one.
    const SeenAt seen = seen_at(report, moment);
    const JunglerProgress& telling = seen.is_own ? known : own;
    const std::string_view zone = side.empty() ? "unknown" : side;
    std::string key = fmt::format("{}:{}:{}:{}:{}", zone, seen.key, number_text(telling.creep_score),
                                  number_text(telling.level), anchor);
    // Only the last key is compared, so a report counts again once a different one has come
    // between.
    if (key == state.last_sighting_key) return;
    state.last_sighting_key = std::move(key);

    const double time = to_tenths(seen.game_time);
    Json record = in_both_spellings({{"source", "runtime_evidence_cache"},
                                     {"recordedAt", to_tenths(moment.game_time)},
                                     {"startTime", time},
                                     {"endTime", time},
                                     {"zoneSide", zone},
                                     {"anchorHint", anchor},
                                     {"csAtStart", known.creep_score},
                                     {"csAtEnd", known.creep_score},
                                     {"level", known.level},
                                     {"claimPolicy", "known_sighting_or_runtime_map_signal_only"},
                                     {"raw", report}});
    record.set("id", fmt::format("enemy_jungle_sighting_{}", ++state.sighting_count));
    // The sighting keeps a view of the side and not a copy, so the side must point to constant
    // text and not into the report.
    JunglerSighting sighting{std::move(record), zone, time, known.creep_score};
    // This has to come before the new sighting is appended, while the last entry is still the
    // previous one.
    if (!state.sightings.empty()) add_transition(state, state.sightings.back(), sighting);
    state.sightings.push_back(std::move(sighting));
    keep_newest(state.sightings, kept);
}

}
