/*
 * Lays the gathered tracks of all players out as one row per second, with a cell for each ally and
 * each enemy. An ally's cell is the surest place around that second within one unbroken stretch of
 * life, or a point between two places if the way can be walked. An enemy's cell is simply the last
 * place he was seen at, with its age. Both searches need the anchors in order of time, and the
 * cells of allies need ordered life events too.
 */
#include "commands/postgame/records/position_candidates.hpp"
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include "commands/postgame/records/position_tracks.hpp"

namespace tarnivel::commands {

namespace {

using Source = PositionAnchor::Source;
constexpr std::int64_t step_ms = 1000;

// Confidence and source are told only for places read from a video.
Json cell_of(const PositionAnchor& anchor) {
    Json cell = Json::object({{"x", anchor.x}, {"y", anchor.y}});
    if (anchor.source == Source::video_minimap) {
        cell.set("confidence", anchor.confidence);
        cell.set("source", "postgame_video_minimap");
    }
    return cell;
}

// What somebody did without a break around one moment: a place from before a death says nothing about afterwards.
class UnbrokenTime {
public:
    UnbrokenTime(const PositionTrack& track, std::int64_t now) : now_(now) {
        // An event at this very moment already begins the stretch, as the search looks for the
        // first one strictly later.
        const auto next = std::ranges::upper_bound(track.life_events, now, {}, &LifeEvent::time_ms);
        if (next != track.life_events.begin()) from_ = std::prev(next)->time_ms;
        if (next == track.life_events.end()) return;
        until_ = next->time_ms;
        ends_in_death_ = next->is_death;  // of several events at once, deaths come last
    }

    // Where he died belongs to the life before.
    bool has(const PositionAnchor& anchor) const {
        // With a recall at 50,000 and a death at 80,000, the moment 60,000 may use places from
        // 50,000 up to 79,999, and the place of death at 80,000. A death before this moment is
        // refused even where it begins the stretch.
        const std::int64_t time = anchor.time_ms;
        if (anchor.source != Source::death) return time >= from_ && time < until_;
        return time >= now_ && (time < until_ || (time == until_ && ends_in_death_));
    }

private:
    const std::int64_t now_;
    std::int64_t from_ = std::numeric_limits<std::int64_t>::min(), until_ = std::numeric_limits<std::int64_t>::max();
    bool ends_in_death_ = false;
};

// The places around one moment, of which the surest counts
class AllyMoment {
public:
    // Keeps pointers to the anchors it takes, so the track must outlive it.
    explicit AllyMoment(std::int64_t now) : now_(now) {}

    // In the order of time
    void take(const PositionAnchor& anchor) {
        const std::int64_t apart = std::abs(anchor.time_ms - now_);
        const bool is_official = anchor.source == Source::timeline_frame || anchor.source == Source::death;
        if (is_official && apart <= 1000) keep_nearer(exact_, anchor);
        if (anchor.source == Source::live_minimap && apart <= 2000) keep_nearer(live_, anchor);
        if (anchor.source == Source::video_minimap) {
            // A place from a video must not be later than the moment, unlike the other sources. It
            // is also no end for a way between two places, hence the early return.
            if (apart <= 1000 && anchor.time_ms <= now_) keep_nearer(video_, anchor);
            return;
        }
        // Overwritten each time, so the last place before the moment stays, while after_ keeps the
        // first one behind it. That works only if anchors come in order of time. A death may end a
        // way but not begin one.
        if (anchor.time_ms < now_ && anchor.source != Source::death) before_ = &anchor;
        if (anchor.time_ms > now_ && !after_) after_ = &anchor;
    }

    Json cell() const {
        if (exact_) return observed(*exact_, "exact");
        if (const PositionAnchor* seen = live_ ? live_ : video_) return observed(*seen, "seen");
        return before_ && after_ && can_walk() ? between() : Json::object({{"grade", "unknown"}});
    }

private:
    void keep_nearer(const PositionAnchor*& best, const PositionAnchor& anchor) const {
        // Strictly nearer, so of two places equally far away the earlier one stays.
        if (!best || std::abs(anchor.time_ms - now_) < std::abs(best->time_ms - now_)) best = &anchor;
    }

    static Json observed(const PositionAnchor& anchor, std::string_view grade) {
        Json cell = cell_of(anchor);
        cell.set("grade", grade);
        cell.set("observation_ms", anchor.time_ms);
        return cell;
    }

    bool can_walk() const {
        constexpr std::int64_t longest_ms = 20'000;
        constexpr double units_a_second = 600;
        // Above zero, because one place lies before the moment and the other after it; between()
        // can divide by the same difference.
        const std::int64_t passed = after_->time_ms - before_->time_ms;
        // In 10 seconds up to 6000 units are believed. Anything further or longer apart becomes
        // "unknown".
        return passed <= longest_ms && std::hypot(after_->x - before_->x, after_->y - before_->y) <=
                                           static_cast<double>(passed) * units_a_second / 1000;
    }

    Json between() const {
        // From x 1000 at 10,000 to x 3000 at 14,000, the moment 11,000 has a part of 0.25 and gets
        // x 1500.
        const double part =
            static_cast<double>(now_ - before_->time_ms) / static_cast<double>(after_->time_ms - before_->time_ms);
        return Json::object({{"grade", "between"},
                             {"x", std::round(before_->x + (after_->x - before_->x) * part)},
                             {"y", std::round(before_->y + (after_->y - before_->y) * part)},
                             {"observation_ms", Json::array({before_->time_ms, after_->time_ms})}});
    }

    const std::int64_t now_;
    const PositionAnchor *exact_ = nullptr, *live_ = nullptr, *video_ = nullptr;
    const PositionAnchor *before_ = nullptr, *after_ = nullptr;
};

Json ally_cell(const PositionTrack& track, std::int64_t now) {
    // No shorter than the longest way can_walk allows, and wider than the other windows, so no
    // usable anchor is cut off.
    constexpr std::int64_t reach_ms = 20'000;
    const auto first = std::ranges::lower_bound(track.anchors, now - reach_ms, {}, &PositionAnchor::time_ms);
    const auto last =
        std::ranges::upper_bound(first, track.anchors.end(), now + reach_ms, {}, &PositionAnchor::time_ms);
    // At the moment of death he already counts as dead, yet the place where he died is known and
    // shall be shown.
    const bool died_now = std::any_of(first, last, [&](const PositionAnchor& anchor) {
        return anchor.source == Source::death && anchor.time_ms == now;
    });
    AllyMoment moment(now);
    if (died_now || !track.is_dead_at(now)) {
        const UnbrokenTime life(track, now);
        for (auto anchor = first; anchor != last; ++anchor)
            if (life.has(*anchor)) moment.take(*anchor);
    }
    // For somebody dead nothing was taken, which gives the grade "unknown".
    return moment.cell();
}

// Where he was seen last, however long ago
Json enemy_cell(const PositionTrack& track, std::int64_t now) {
    // Of several anchors at one time the last in the track counts. Before the first sighting the
    // cell is null.
    const auto next = std::ranges::upper_bound(track.anchors, now, {}, &PositionAnchor::time_ms);
    if (next == track.anchors.begin()) return {};
    const PositionAnchor& seen = *std::prev(next);
    Json cell = cell_of(seen);
    cell.set("last_seen_ms", seen.time_ms);
    cell.set("age_ms", now - seen.time_ms);
    return cell;
}

}

Json build_position_candidates(const Json& coach_timeline, const Json& observations, std::int64_t game_id) {
    const auto tracks = gather_position_tracks(coach_timeline, observations, game_id);
    if (!tracks || tracks->are_empty()) return {};
    Json::Items rows;
    rows.reserve(static_cast<std::size_t>(tracks->duration_ms / step_ms) + 1);
    // Both ends are included: a match of 1,500,500 ms has the rows 0 to 1500.
    for (std::int64_t now = 0; now <= tracks->duration_ms; now += step_ms) {
        Json::Items allies, enemies;
        for (const PositionTrack& track : tracks->players)
            (track.is_ally ? allies : enemies)
                .push_back(
                    Json::array({track.participant, track.is_ally ? ally_cell(track, now) : enemy_cell(track, now)}));
        rows.push_back(Json::array({now / step_ms, std::move(allies), std::move(enemies)}));
    }
    return Json::object({{"schema_version", "review_position_candidates_v1"},
                         {"game_id", game_id},
                         {"focus_participant_id", tracks->focus},
                         {"step_ms", step_ms},
                         {"authorized_grades", Json::array({"exact", "seen", "between"})},
                         {"rows", std::move(rows)}});
}

}
