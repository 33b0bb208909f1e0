/*
 * Tells who was alive at a given time of a match by joining recorded frames with the deaths of the
 * official timeline. The constructor reads the snapshots into a table by frame and participant
 * number; later questions are answered from that table. For a moment, the last frame before it is
 * used if it is recent enough, and the timeline stands in for players on whom the frame can't be
 * relied. The match and the roster are held by reference, so both must outlive the object and the
 * frames must stay where they are.
 */
#include "coach/reminder_review/recorded_lives.hpp"
#include <algorithm>

namespace tarnivel::coach {

namespace {

// No word on death gives unknown, not alive. A countdown of zero or less is dropped, which leaves
// a dead player without a known return.
RecordedLife life_of(const LivePlayer& player) {
    if (!player.dead) return {};
    if (!*player.dead) return {.state = LifeState::alive};
    return {LifeState::dead, player.respawns_in > 0.0 ? player.respawns_in : std::nullopt};
}

}

struct RecordedLives::Known {
    LifeState state = LifeState::unknown;
    Json evidence;
};

RecordedLives::RecordedLives(const ReviewedMatch& match, const OfficialRoster& roster)
    : match_(match), roster_(roster), lives_(match.frames.size()) {
    const Json* read = nullptr;
    for (std::size_t i = 0; i < lives_.size(); ++i) {
        const Json& told = match.frames[i].snapshot;
        // Compares addresses, not contents. `read` starts as null, so the first frame is always
        // read and i - 1 is never taken at 0.
        if (std::exchange(read, &told) == &told) {  // frames of the minimap share it with the sample before
            lives_[i] = lives_[i - 1];
            continue;
        }
        const LiveMatch seen = read_live_match(told);
        for (const OfficialPlayer& player : roster) {
            // A player who is missing from the frame, or goes by another name there, stays
            // unknown.
            const LivePlayer* recorded = seen.player(team_named(player.team), player.champion);
            if (recorded && !player.name.empty() && recorded_name(*recorded) == player.name)
                lives_[i][player.id - 1] = life_of(*recorded);
        }
    }
}

const RecordedLife& RecordedLives::in(const ReviewFrame& frame, const OfficialPlayer& player) const {
    // The row is found by the frame's address, so `frame` must be an element of this match's own
    // list, never a copy.
    return lives_[static_cast<std::size_t>(&frame - match_.frames.data())][player.id - 1];
}

bool RecordedLives::tell_of_all() const {
    return std::ranges::any_of(lives_, [](const auto& players) {
        return std::ranges::none_of(players, [](const RecordedLife& life) { return life.state == LifeState::unknown; });
    });
}

// What the last frame before the moment says, unless something has happened since
std::optional<RecordedLives::Known> RecordedLives::recorded_at(const ReviewFrame& frame, const OfficialPlayer& player,
                                                               double game_time, const TimelineLife& timeline) const {
    const RecordedLife& recorded = in(frame, player);
    // Looks for a time after the frame and up to the moment, both taken from the same player's
    // deaths. What happened at the frame's own time is left to the frame.
    const auto has_since = [&](auto time_of) {
        return std::ranges::any_of(timeline.deaths(), [&](const TimelineDeath& death) {
            const std::optional<double> time = time_of(death);
            return death.participant == player.id && time && *time > frame.game_time && *time <= game_time;
        });
    };
    // A death since the frame makes its word outdated, countdown included.
    if (recorded.state == LifeState::unknown || has_since([](const auto& death) { return std::optional(death.time); }))
        return {};

    const bool is_of_moment = game_time == frame.game_time;
    const auto known = [&](LifeState then, const char* source) {
        return Known{then, Json::object({{"source", is_of_moment ? "official_recording" : source},
                                         {"sampleGameTime", frame.game_time}})};
    };
    if (recorded.respawns_in) {
        // With a frame at 600 and 2 seconds left, the player is dead at 601 and alive from 602 on.
        const bool is_back = frame.game_time + *recorded.respawns_in <= game_time;
        return known(is_back ? LifeState::alive : LifeState::dead, "official_countdown");
    }
    // Dead without a countdown holds only until the timeline has a respawn; after that the frame
    // can't tell.
    if (recorded.state == LifeState::dead && has_since([](const auto& death) { return death.respawn; })) return {};
    return known(recorded.state, "recent_official_observation");
}

Json RecordedLives::counts_at(std::string_view own_team, double game_time, const TimelineLife& timeline) const {
    constexpr double holds = 3;
    // Needs frames sorted by game time. This finds the first one later than the moment, so the one
    // before it is the last at or before it. With frames at 10 and 13, the moment 12.9 uses the
    // first, while 16.5 is 3.5 seconds past the second and uses none.
    const auto after = std::ranges::upper_bound(match_.frames, game_time, {}, &ReviewFrame::game_time);
    const ReviewFrame* frame = after == match_.frames.begin() ? nullptr : &*std::prev(after);
    if (frame && game_time - frame->game_time > holds) frame = nullptr;

    int allies = 0, enemies = 0;
    bool is_known = true;
    Json players = Json::array();
    for (const OfficialPlayer& player : roster_) {
        auto known = frame ? recorded_at(*frame, player, game_time, timeline) : std::nullopt;
        if (!known)
            known = Known{timeline.state_of(player.id, game_time), Json::object({{"source", "calibrated_formula"}})};
        const LifeState state = known->state;
        if (state == LifeState::alive) ++(player.team == own_team ? allies : enemies);
        is_known &= state != LifeState::unknown;
        players.push(Json::object({{"participantId", player.id},
                                   {"isDead", state == LifeState::unknown ? Json() : Json(state == LifeState::dead)},
                                   {"evidence", std::move(known->evidence)}}));
    }
    // A single unknown player turns both counts and the advantage into null, since a partial count
    // would look like a real one. The list of players still tells what is known of each.
    const auto count = [&](int number) { return is_known ? Json(number) : Json(); };
    return Json::object({{"gameTime", game_time},
                         {"alliedAlive", count(allies)},
                         {"enemyAlive", count(enemies)},
                         {"advantage", count(allies - enemies)},
                         {"players", std::move(players)}});
}

}
