/*
 * Keeps a running record of a match's chances and turns bursts of events into one line of text.
 * Each call of match_value_display_payload reads the events up to now, gathers the new ones into a
 * window, stores the sample in the history, and closes the window once its deadline has passed.
 * Closing compares the sample before the first event with one soon after the deadline, and leaves
 * a summary in the state if the chances moved enough. All memory is in MatchValueDisplayState, so
 * the calls for a match must follow its game time; a step back starts afresh.
 */
#include <algorithm>
#include <cmath>
#include "base/core/hashing.hpp"
#include "base/core/numbers.hpp"
#include "coach/facts/match_state_value.hpp"

// What has changed the chances: events that came together are summed up in one line, once the chances have followed.
namespace tarnivel::coach {

namespace {

constexpr double kept_for = 300;                       // seconds of samples
constexpr double quiet_ends = 8, longest_window = 40;  // seconds

using Kind = MatchValueEvent::Kind;

std::string_view label_of(const LiveEvent& event) {
    switch (event.kind) {
        case LiveEvent::Kind::dragon_killed:
            return !event.is_elder ? "" : *event.is_elder ? "远古龙" : "小龙";
        case LiveEvent::Kind::baron_killed:
            return "大龙";
        case LiveEvent::Kind::herald_killed:
            return "先锋";
        case LiveEvent::Kind::grub_killed:
            return "巢虫";
        case LiveEvent::Kind::turret_killed:
            return "塔";
        case LiveEvent::Kind::inhibitor_killed:
            return "水晶";
        default:
            return "";
    }
}

// Fills in what the event means for the player's side. An entry that can't be judged, such as a
// kill whose killer isn't known, stays Kind::other: it still opens or stretches a window but adds
// no words. A structure is judged by its owner alone, so it counts without a known killer.
void judge(const LiveMatch& match, const LiveEvent& event, MatchValueEvent& entry) {
    const LivePlayer *killer = match.at(event.killer), *victim = match.at(event.victim);
    if (event.kind == LiveEvent::Kind::champion_kill) {
        if (!killer || !victim || killer->team == victim->team) return;
        entry.kind = Kind::kill;
        entry.against_us = match.is_enemy(*killer);
    } else if (event.owner != Team::unknown) {
        entry.kind = Kind::structure;
        entry.against_us = event.owner == match.own_team;
        entry.label = label_of(event);
    } else if (const std::string_view label = label_of(event);
               is_great_monster(event.kind) && !label.empty() && killer) {
        entry.kind = Kind::objective;
        entry.against_us = match.is_enemy(*killer);
        entry.label = label;
    }
}

// The key has to be the same at each look, or an old event would count as news again. Without an
// id the record's text is hashed, so two records with equal text count as one event.
std::string key_of(const LiveEvent& event) {
    return event.id ? fmt::format("id:{}", *event.id)
                    : fmt::format("event:{:016x}", siphash_1_3(event.record->to_text()));
}

std::vector<MatchValueEvent> read_events(const LiveMatch& match, double now) {
    std::vector<MatchValueEvent> events;
    if (match.own_team == Team::unknown) return events;
    for (const LiveEvent& event : match.events) {
        // An event later than now is left out without being marked as seen, so it is taken in once
        // the game time reaches it.
        if (event.time > now || (label_of(event).empty() && event.kind != LiveEvent::Kind::champion_kill)) continue;
        events.push_back({.key = key_of(event), .time = event.time});
        judge(match, event, events.back());
    }
    return events;
}

// The newest sample strictly before that time. It may be an unusable one; then sum_up stays silent
// instead of reaching back to older chances.
std::optional<MatchValueSample> sample_before(const MatchValueDisplayState& state, double time) {
    const auto found = std::ranges::find_if(state.history.rbegin(), state.history.rend(),
                                            [&](const MatchValueSample& sample) { return sample.game_time < time; });
    return found == state.history.rend() ? std::nullopt : std::optional(*found);
}

// A window ends 8 seconds after its latest event, but at most 40 after its first. Events at 100
// and 105 give 113; with a chain from 100 to 136 it is 140, not 144.
double deadline(const MatchValueWindow& window) {
    return std::min(window.last_time + quiet_ends, window.events.front().time + longest_window);
}

std::string objectives_taken(std::span<const MatchValueEvent> events) {
    std::vector<std::string> phrases;
    for (const MatchValueEvent& event : events) {
        if (event.kind != Kind::objective) continue;
        std::string phrase = fmt::format("{}{}", event.against_us ? "对面拿下" : "拿下", event.label);
        // Equal phrases are kept once, so three grubs for one side read like one.
        if (std::ranges::find(phrases, phrase) == phrases.end()) phrases.push_back(std::move(phrase));
    }
    return fmt::format("{}", fmt::join(phrases, "、"));
}

std::string structures_fallen(std::span<const MatchValueEvent> events) {
    std::vector<std::string> phrases;
    for (const std::string_view label : {"塔", "水晶"})
        for (const bool ours : {false, true})
            if (const auto count = std::ranges::count_if(events, [&](const MatchValueEvent& event) {
                    // The loops put turrets before inhibitors, and for each the enemy's losses
                    // before our own. Two enemy turrets become "推掉 2 座塔"; a count of zero adds no
                    // phrase.
                    return event.kind == Kind::structure && event.label == label && event.against_us == ours;
                }))
                phrases.push_back(fmt::format("{} {} 座{}", ours ? "丢了" : "推掉", count, label));
    return fmt::format("{}", fmt::join(phrases, "、"));
}

std::string players_killed(std::span<const MatchValueEvent> events) {
    const auto count = [&](bool of_us) {
        return std::ranges::count_if(events, [&](const MatchValueEvent& event) {
            return event.kind == Kind::kill && event.against_us == of_us;
        });
    };
    const auto kills = count(false), losses = count(true);
    if (kills && losses) return fmt::format("换掉 {} 个，倒了 {} 个", kills, losses);
    if (kills) return fmt::format("拿下 {} 个人头", kills);
    return losses ? fmt::format("倒了 {} 个", losses) : "";
}

// Only chances that were looked at soon after the last event say what the events did.
std::optional<MatchValueSummary> sum_up(const MatchValueWindow& window, const std::optional<MatchValueSample>& after) {
    constexpr double latest_look = 10, worth_telling = 3, rounding = 1e-9;
    const double end = deadline(window);
    // For a single event at 100 the end is 108, so only a sample from 108 to 118 will do. A later
    // one could carry the effect of something else.
    if (!after || after->game_time < end || after->game_time > end + latest_look) return {};
    if (!window.before || !window.before->usable || !after->usable) return {};
    const double change = (after->p - window.before->p) * 100;
    // The small allowance keeps a change of 3 points from failing when the floating-point product
    // lands just below 3.
    if (std::abs(change) + rounding < worth_telling) return {};

    std::vector<std::string> parts = {objectives_taken(window.events), structures_fallen(window.events),
                                      players_killed(window.events)};
    // Empty phrases would leave stray commas in the line. If none is left, the window held only
    // events that couldn't be judged.
    std::erase(parts, "");
    if (parts.empty()) return {};
    const auto delta = static_cast<std::int32_t>(rounded_i64(change));
    return MatchValueSummary{.text = fmt::format("{}　局势 {:+}", fmt::join(parts, "，"), delta),
                             .game_time = end,
                             .before_p = window.before->p,
                             .after_p = after->p,
                             .delta = delta};
}

// A window must be open. It is removed even when no summary comes of it, and in that case an
// earlier summary stays as it was.
void close_window(MatchValueDisplayState& state, const std::optional<MatchValueSample>& after) {
    const MatchValueWindow window = *std::exchange(state.window, std::nullopt);
    if (auto summary = sum_up(window, after)) state.summary = std::move(summary);
}

// The sample before this event serves twice: as the outcome of the window it closes and as the
// start of the one it opens. If one call brings events at 100 and 115 and there is a sample of
// 110, that sample ends the first window. An event exactly 8 seconds after the last still joins;
// one exactly 40 after the first doesn't.
void take_event(MatchValueDisplayState& state, MatchValueEvent event) {
    const double time = event.time;
    const auto before = sample_before(state, time);
    if (state.window &&
        (time > state.window->last_time + quiet_ends || time >= state.window->events.front().time + longest_window))
        close_window(state, before);
    if (!state.window) state.window = MatchValueWindow{.before = before};
    // An event listed late mustn't move the end of the window back.
    state.window->last_time = std::max(state.window->last_time, time);
    state.window->events.push_back(std::move(event));
}

}

Json match_value_summary_json(const MatchValueSummary& summary) {
    return Json::object({{"gameTime", summary.game_time},
                         {"text", summary.text},
                         {"delta", summary.delta},
                         {"beforeP", summary.before_p},
                         {"afterP", summary.after_p}});
}

void match_value_display_payload(MatchValueDisplayState& state, const LiveMatch& match, const Json& sample,
                                 std::uint64_t now_ms) {
    constexpr double summary_holds = 19;
    const auto now = match.game_time;
    // Without a game time, or when it has gone back, nothing remembered applies any longer,
    // including the seen keys and what was shown.
    if (!now || (!state.history.empty() && state.history.back().game_time > *now)) state = {};
    if (!now) return;

    const auto p = sample["p"].as_f64();
    const bool usable = sample["usable"].as_bool() == true && p && *p >= 0 && *p <= 1;
    // The key is inserted before the flag is asked, so the first look marks the events as seen
    // without reporting them.
    for (MatchValueEvent& event : read_events(match, *now))
        if (state.seen.insert(event.key).second && state.knows_earlier_events) take_event(state, std::move(event));
    state.knows_earlier_events = true;

    // The sample just added is never older than the limit, so the loop below stops before the
    // history is empty.
    state.history.push_back({usable, usable ? *p : 0, *now, now_ms});
    while (state.history.front().game_time < *now - kept_for) state.history.pop_front();
    if (state.window && *now >= deadline(*state.window)) close_window(state, state.history.back());
    // The summary's time is its window's end, so it lasts 19 seconds from there. An unusable
    // sample drops it at once.
    if (state.summary && (!usable || *now > state.summary->game_time + summary_holds)) state.summary.reset();
}

}
