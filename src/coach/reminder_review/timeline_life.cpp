/*
 * Works out from an official timeline when players were alive or dead. Events are sorted and freed
 * of repeats, then levels are rebuilt for each participant, and each kill takes the victim's level
 * and a formula for the time of respawn. Where the levels, the formula or the end of the match are
 * missing, the answer is unknown rather than a guess. Deaths stay in order of time, which the
 * search for a player's latest death relies on.
 */
#include "coach/reminder_review/timeline_life.hpp"
#include <algorithm>
#include <limits>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/respawn.hpp"

namespace tarnivel::coach {

namespace {

// Participants are numbered from 1 to 10.
constexpr std::uint64_t players = 10, last_level = 20;

// Milliseconds become seconds, 90,500 to 90.5; a missing or negative time gives none.
std::optional<double> in_seconds(const Json& timestamp) {
    const auto ms = timestamp.as_f64();
    return ms && *ms >= 0 ? std::optional(*ms / 1000) : std::nullopt;
}

// Whose deaths may be undone by Akshan, by participant
std::set<std::uint64_t> with_early_revival(const Json& match_detail) {
    // First the teams that have the champion are found, then everyone on them, since the revival
    // concerns his allies as well.
    constexpr std::int64_t akshan = 166;
    std::set<std::uint64_t> teams, found;
    const auto participants = match_detail["participants"].items();
    for (const Json& each : participants)
        if (const auto team = each["teamId"].as_u64(); team && each["championId"].as_i64() == akshan)
            teams.insert(*team);
    for (const Json& each : participants)
        if (const auto id = each["participantId"].as_u64(); id && teams.contains(each["teamId"].as_u64().value_or(0)))
            found.insert(*id);
    return found;
}

// The last step that began at or before the time, or the end when there is none. With steps from
// 0, 90 and 200, a time of 150 gives the one from 90. The steps must be in order, and callers that
// read the result at once need a first step that begins early enough.
template <class Steps>
auto last_until(const Steps& steps, double time) {
    const auto after = std::ranges::find_if(steps, [&](const auto& step) { return step.from > time; });
    return after == steps.begin() ? steps.end() : std::prev(after);
}

}

std::optional<double> timeline_event_time(const Json& event) { return in_seconds(event["timestamp"]); }

// Gives none for a number other than 100 and 200.
std::optional<std::uint64_t> official_team_id(const Json& value) {
    const auto id = value.as_u64();
    return id == 100 || id == 200 ? id : std::nullopt;
}

// The pointers lead into the timeline, which must outlive them.
std::vector<const Json*> timeline_events_by_time(const Json& timeline) {
    std::vector<const Json*> events;
    for (const Json& frame : timeline["frames"].items())
        for (const Json& event : frame["events"].items()) events.push_back(&event);
    // Events without a time go last. Equal events have equal times, so sorting brings repeats
    // together for the step that removes them.
    std::ranges::stable_sort(events, {}, [](const Json* event) {
        return timeline_event_time(*event).value_or(std::numeric_limits<double>::infinity());
    });
    const auto repeated = std::ranges::unique(events, [](const Json* a, const Json* b) { return *a == *b; });
    events.erase(repeated.begin(), repeated.end());
    return events;
}

TimelineLife::TimelineLife(const Json& timeline, const Json& match_detail) {
    if (timeline.is_null() || match_detail.is_null()) return;
    const std::string_view version = text_of(match_detail["gameVersion"]);
    const std::uint64_t queue = match_detail["queueId"].as_u64().value_or(0);
    // Tried with level 1 at time 0, just to learn whether there is a formula for this version and
    // queue.
    has_formula_ = respawn_formula_seconds({1, 0}, version, queue).has_value();

    const auto events = timeline_events_by_time(timeline);
    // A participant whose levels can't be trusted gets no entry, and his state is then unknown.
    for (std::uint64_t id = 1; id <= players; ++id)
        if (auto levels = levels_of(timeline, events, id)) levels_.emplace(id, *std::move(levels));

    const auto revived = with_early_revival(match_detail);
    std::set<std::pair<std::string, std::uint64_t>> known;
    for (const Json* event : events) {
        const auto time = timeline_event_time(*event);
        const std::string_view type = text_of((*event)["type"]);
        // The earliest end with a valid winning team counts.
        if (time && type == "GAME_END" && official_team_id((*event)["winningTeam"]))
            end_ = std::min(end_.value_or(*time), *time);
        const auto victim = (*event)["victimId"].as_u64();
        // The pair of time and victim is noted last, after the other tests, so a refused event
        // can't hide a good one. It also catches two reports of one death that differ in other
        // fields.
        if (!time || type != "CHAMPION_KILL" || !victim || *victim < 1 || *victim > players ||
            !known.emplace((*event)["timestamp"].to_text(), *victim).second)
            continue;
        TimelineDeath death{.participant = *victim, .time = *time, .may_revive_early = revived.contains(*victim)};
        // Without known levels the death is still kept, with neither level nor respawn, so that it
        // makes the state unknown instead of being missed.
        if (const auto levels = levels_.find(*victim); levels != levels_.end()) {
            death.level = last_until(levels->second, *time)->level;
            // A death at 600 with 30 seconds by the formula gives a respawn at 630.
            if (const auto seconds = respawn_formula_seconds({*death.level, *time}, version, queue))
                death.respawn = *time + *seconds;
        }
        deaths_.push_back(death);
    }
}

// None when the timeline's events and its frames don't agree all the time.
std::optional<TimelineLife::Levels> TimelineLife::levels_of(const Json& timeline, std::span<const Json* const> events,
                                                            std::uint64_t participant) {
    // The timeline must show the participant at level 1 by this second, or the start of his levels
    // isn't known. A frame without a time is counted as later and so passed over.
    constexpr double first_frame_until = 1.5;
    const std::string key = std::to_string(participant);
    const auto frames = timeline["frames"].items();
    const auto first = std::ranges::find_if(frames, [](const Json& frame) {
        return timeline_event_time(frame).value_or(first_frame_until + 1) <= first_frame_until;
    });
    if (first == frames.end() || (*first)["participantFrames"][key]["level"].as_u64() != 1) return {};

    Levels levels(1);
    for (const Json* event : events) {
        if (text_of((*event)["type"]) != "LEVEL_UP" || (*event)["participantId"].as_u64() != participant) continue;
        const auto time = timeline_event_time(*event);
        const auto level = (*event)["level"].as_u64();
        // Levels must rise one by one: after 3 comes 4, and a 5 would mean that an event is
        // missing. One gap rejects the participant's levels altogether.
        if (!time || level != levels.back().level + 1 || *level > last_level) return {};
        levels.push_back({*time, *level});
    }
    // The frames check what the events gave: after a rise to 6 at 400 seconds, a frame at 420 must
    // say 6 too.
    for (const Json& frame : frames) {
        const auto time = timeline_event_time(frame);
        if (!time || frame["participantFrames"][key]["level"].as_u64() != last_until(levels, *time)->level) return {};
    }
    return levels;
}

LifeState TimelineLife::state_of(std::uint64_t participant, double game_time) const {
    // After the known end, or without one, nothing is claimed.
    if (!has_formula_ || !levels_.contains(participant) || !end_ || game_time > *end_) return LifeState::unknown;
    // Going backwards, the first death of the participant at or before the time decides. For a
    // death at 600 with a respawn at 630 he is dead at 610 and alive from 630 on.
    for (auto death = deaths_.rbegin(); death != deaths_.rend(); ++death) {
        if (death->participant != participant || death->time > game_time) continue;
        if (!death->respawn) return LifeState::unknown;
        if (*death->respawn <= game_time) return LifeState::alive;
        // An early revival can only shorten the wait, so the time before the respawn is uncertain
        // while the time after it is not.
        return death->may_revive_early ? LifeState::unknown : LifeState::dead;
    }
    return LifeState::alive;
}

// One death without a respawn time, or with a possible early revival, is enough to make this
// false.
bool TimelineLife::is_complete() const {
    return has_formula_ && end_ && levels_.size() == players &&
           std::ranges::all_of(deaths_, [](const auto& death) { return death.respawn && !death.may_revive_early; });
}

Json TimelineLife::json() const {
    Json known = Json::array(), deaths = Json::array();
    for (const auto& [id, levels] : levels_) known.push(id);
    for (const TimelineDeath& death : deaths_) {
        // The order counts: a possible early revival is named even when the formula gave a time,
        // and the level is looked at only when it gave none.
        const char* source = death.may_revive_early         ? "unsupported_akshan_early_revive"
                             : death.respawn                ? "calibrated_formula"
                             : death.level.value_or(0) > 18 ? "unsupported_level_above_18"
                                                            : "unknown";
        // With a possible early revival `respawnTime` is null, while the nominal time still shows
        // what the formula gave.
        deaths.push(Json::object({{"participantId", death.participant},
                                  {"deathTime", death.time},
                                  {"level", death.level},
                                  {"respawnTime", death.may_revive_early ? Json() : Json(death.respawn)},
                                  {"nominalFormulaRespawnTime", death.respawn},
                                  {"earlyReviveUnknown", death.may_revive_early},
                                  {"source", source}}));
    }
    return Json::object({{"formulaId", respawn_formula_id},
                         {"admissible", has_formula_},
                         {"source", "calibrated_formula_mechanism_extrapolation"},
                         {"observedCalibrationQueues", Json::array({3100, 3130})},
                         {"validLevelParticipantIds", std::move(known)},
                         {"knownEnd", end_},
                         {"completeFormulaLife", is_complete()},
                         {"deaths", std::move(deaths)}});
}

}
