/*
 * Gathers where each of the ten players was, from the official timeline, the live minimap and
 * minimaps read from videos, and when the allies were dead. The match and its players are read
 * first, since everything else looks up teams and champions. Deaths and respawns come next,
 * because the steps that add places leave out those of the dead. Whatever is doubtful is dropped
 * rather than guessed. At the end each track is sorted by time, as those who search it expect.
 */
#include "commands/postgame/records/position_tracks.hpp"
#include <algorithm>
#include <cmath>
#include <map>
#include <string>
#include <unordered_map>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"

namespace tarnivel::commands {

namespace {

using Source = PositionAnchor::Source;

// Compared exactly: two readings of one moment that differ at all contradict each other.
struct Place {
    double x = 0, y = 0;
    bool operator==(const Place&) const = default;
};

// Both ends of the range belong to the map. One bad coordinate discards the place.
std::optional<Place> map_place(const Json& value) {
    constexpr double map_end = 14820;
    const auto x = value["x"].as_f64(), y = value["y"].as_f64();
    const auto is_on_map = [](double at) { return at >= 0 && at <= map_end; };
    return x && y && is_on_map(*x) && is_on_map(*y) ? std::optional(Place{*x, *y}) : std::nullopt;
}

// Without a number, below 0.3 or above 1 there is no value, and the callers then drop the point.
std::optional<double> sure_enough(const Json& confidence) {
    const auto value = confidence.as_f64();
    return value && *value >= 0.3 && *value <= 1 ? value : std::nullopt;
}

// Empty for what is no champion's key
std::string champion_key(const Json& value) {
    // Case and outer blanks do not matter: " Ahri " becomes "ahri". A blank or dot inside, as in
    // "Dr. Mundo", makes the key empty.
    constexpr std::size_t longest = 80;
    const std::string key = ascii_lower(trim(text_of(value)));
    const bool is_plain = std::ranges::all_of(
        key, [](char c) { return (c >= 'a' && c <= 'z') || is_ascii_digit(static_cast<unsigned char>(c)); });
    return is_plain && key.size() <= longest ? key : std::string();
}

// A missing flag, or one that is no boolean, counts as not set.
bool is_set(const Json& flag) { return flag.as_bool() == true; }

class TrackGatherer {
public:
    TrackGatherer(const Json& coach_timeline, const Json& observations)
        : timeline_(coach_timeline), observations_(observations) {}

    // Hands its tracks out by moving them, so a gatherer can run once.
    std::optional<PositionTracks> run(std::int64_t game_id) {
        if (!read_match(game_id)) return {};
        find_samples();
        // Must precede the three steps below, which ask is_dead_at.
        read_life_events();
        add_timeline_frames();
        add_live_minimap();
        add_video_minimap();
        for (PositionTrack& track : tracks_.players) {
            // Of one moment, what was seen live comes last, so that it counts for enemies.
            std::ranges::stable_sort(track.anchors, {}, [&](const PositionAnchor& anchor) {
                // False sorts before true, so only an enemy's live sighting moves behind others of
                // the same time. Allies keep the order in which the sources were added.
                return std::pair(anchor.time_ms, !track.is_ally && anchor.source == Source::live_minimap);
            });
            std::ranges::sort(track.life_events);
        }
        return std::move(tracks_);
    }

private:
    // Points into the observations, which must stay alive while the gatherer runs.
    struct Sample {
        std::int64_t time_ms = 0;
        const Json* record = nullptr;
    };
    struct Candidate {
        std::int64_t participant = 0;
        Place at;
    };
    // A death without a usable place still ends a life; it merely adds no anchor.
    struct Death {
        std::int64_t time_ms = 0;
        std::optional<Place> at;
    };

    // The players' ids run from 1 to 10 and their places from 0 to 9. Nothing is checked here, so
    // callers must have done it.
    PositionTrack& track(std::int64_t id) { return tracks_.players[static_cast<std::size_t>(id - 1)]; }
    // Null for an enemy as well as for an unusable id. As life events are read through this,
    // enemies get no deaths, and is_dead_at is false for them.
    PositionTrack* ally(const Json& id) {
        const auto number = json_whole(id);
        return number && *number >= 1 && *number <= 10 && track(*number).is_ally ? &track(*number) : nullptr;
    }
    // The start and the very end of the match are both inside.
    std::optional<std::int64_t> time_in_match(const Json& value) const {
        const auto time = json_whole(value);
        return time && *time >= 0 && *time <= tracks_.duration_ms ? time : std::nullopt;
    }
    static void add(PositionTrack& track, Source source, std::int64_t time_ms, Place at, double confidence = 0) {
        track.anchors.push_back({at.x, at.y, time_ms, source, confidence});
    }

    // --- The match ---

    bool read_match(std::int64_t game_id) {
        constexpr std::int64_t longest_ms = 7'200'000;
        const Json& match = timeline_["match"];
        const auto focus = json_whole(timeline_["focus_participant_id"]);
        const auto duration = match["gameDuration"].as_f64();
        // Timeline and observations must speak of the same game and the same reviewed player, or
        // places of two matches would be mixed.
        if (!is_set(timeline_["available"]) || !timeline_["timeline"]["frames"].is_array() || !focus || !duration ||
            json_whole(match["gameId"]) != game_id || json_whole(observations_["game_id"]) != game_id ||
            json_whole(observations_["focus_participant_id"]) != focus)
            return false;
        tracks_.focus = *focus;
        // A duration of 1830 becomes 1,830,000 ms. It has to be set before time_in_match is first
        // used.
        tracks_.duration_ms = rounded_i64(*duration * 1000);
        return tracks_.duration_ms >= 1 && tracks_.duration_ms <= longest_ms && read_players(match["participants"]);
    }

    bool read_players(const Json& participants) {
        constexpr std::ptrdiff_t team_size = 5;
        std::array<std::int64_t, 10> teams{};
        // Ten entries with ids from 1 to 10 and no id twice fill every place, so the lookup by
        // participant further down stays in range.
        if (participants.size() != teams.size() || !participants.is_array()) return false;
        for (const Json& participant : participants.items()) {
            const auto id = json_whole(participant["participantId"]), team = json_whole(participant["teamId"]);
            std::string champion = champion_key(participant["championName"]);
            // A participant number that is already set reveals a repeated id. A missing team
            // differs from both 100 and 200 and is refused as well.
            if (!id || *id < 1 || *id > 10 || (team != 100 && team != 200) || track(*id).participant ||
                champion.empty())
                return false;
            track(*id).participant = *id;
            teams[static_cast<std::size_t>(*id - 1)] = *team;
            // A list, since a champion can be played on both sides.
            players_of_[std::move(champion)].push_back(*id);
        }
        // Checked before the id serves as an index on the next line.
        if (tracks_.focus < 1 || tracks_.focus > 10) return false;
        const std::int64_t own_team = teams[static_cast<std::size_t>(tracks_.focus - 1)];
        for (PositionTrack& each : tracks_.players)
            each.is_ally = teams[static_cast<std::size_t>(each.participant - 1)] == own_team;
        // As all ten have one of two teams, five on the own side mean five on the other.
        return std::ranges::count(teams, own_team) == team_size;
    }

    // Those in which the reviewed player was recognised
    void find_samples() {
        for (const Json& sample : observations_["samples"].items())
            if (const auto time = time_in_match(sample["time_ms"]);
                time && json_whole(sample["self_state"]["participant_id"]) == tracks_.focus)
                samples_.push_back({*time, &sample});
        // respawn_between searches these by halves and compares neighbours, so they need the order
        // of time.
        std::ranges::stable_sort(samples_, {}, &Sample::time_ms);
    }

    // --- Lives ---

    void read_life_events() {
        // Collected over the whole timeline first, because how long a death can last depends on
        // the next one of the same player.
        std::map<PositionTrack*, std::vector<Death>> deaths;
        for (const Json& frame : timeline_["timeline"]["frames"].items())
            for (const Json& event : frame["events"].items()) {
                const auto time = time_in_match(event["timestamp"]);
                if (!time) continue;
                if (event["type"].as_text() == "CHAMPION_KILL") {
                    if (PositionTrack* victim = ally(event["victimId"]))
                        deaths[victim].push_back({*time, map_place(event["position"])});
                } else if (one_of(event["type"], {"RECALL", "TELEPORT", "ITEM_PURCHASED"})) {
                    // These break a stretch of life without a death: somebody who recalled,
                    // teleported or bought something may be far from where he was seen before.
                    if (PositionTrack* player = ally(event["participantId"]))
                        player->life_events.push_back({*time, false});
                }
            }
        for (auto& [victim, times] : deaths) add_deaths(*victim, times);
    }

    void add_deaths(PositionTrack& victim, std::vector<Death>& deaths) const {
        std::ranges::stable_sort(deaths, {}, &Death::time_ms);
        // One past the end, because the spans leave their end out and the last moment of the match
        // shall still be covered.
        const std::int64_t after_match = tracks_.duration_ms + 1;
        for (std::size_t i = 0; i < deaths.size(); ++i) {
            const auto& [time, at] = deaths[i];
            const std::int64_t next = i + 1 < deaths.size() ? deaths[i + 1].time_ms : after_match;
            // If no return was seen, he counts as dead until the match is over, even when another
            // death follows. In a match of 1,800,000 ms a death at 600,000 then spans up to
            // 1,800,001, and his later places are left out rather than risked.
            const std::int64_t back = respawn_between(victim.participant, time, next).value_or(after_match);
            victim.dead.emplace_back(time, back);
            victim.life_events.push_back({time, true});
            // Only a return that was seen begins a new life; the end of the match is none.
            if (back < after_match) victim.life_events.push_back({back, false});
            if (at) add(victim, Source::death, time, *at);
        }
    }

    // Two samples in a row must show him alive: right after a death the game may still tell the old state.
    std::optional<std::int64_t> respawn_between(std::int64_t id, std::int64_t death, std::int64_t next_death) const {
        // After a death at 600,000, a sample at 604,000 is not looked at. Alive at 620,000 and
        // again at 622,000 gives 622,000, the later of the two.
        constexpr std::int64_t shortest_death_ms = 5000, longest_step_ms = 6000;
        std::optional<std::int64_t> alive_before;
        for (auto sample = std::ranges::lower_bound(samples_, death + shortest_death_ms, {}, &Sample::time_ms);
             sample != samples_.end() && sample->time_ms < next_death; ++sample) {
            const std::int64_t now = sample->time_ms;
            const bool is_alive = shows_alive(*sample->record, id);
            // Two samples more than 6 seconds apart do not confirm each other, but the later one
            // may be confirmed by the next.
            if (is_alive && alive_before && now > *alive_before && now - *alive_before <= longest_step_ms) return now;
            // A sample that does not show him alive makes the search begin anew.
            alive_before = is_alive ? std::optional(now) : std::nullopt;
        }
        return {};
    }

    // True only if he is listed exactly once and is plainly told not to be dead. The exchange
    // returns the entry found before, so a second one ends the search with false.
    static bool shows_alive(const Json& sample, std::int64_t id) {
        const Json* found = nullptr;
        for (const Json& player : sample["players"].items())
            if (json_whole(player["participant_id"]) == id && std::exchange(found, &player)) return false;
        return found && (*found)["is_dead"].as_bool() == false;
    }

    // --- Places ---

    void add_timeline_frames() {
        for (const Json& frame : timeline_["timeline"]["frames"].items()) {
            const auto time = time_in_match(frame["timestamp"]);
            if (!time) continue;
            for (PositionTrack& each : tracks_.players) {
                // Enemies get no place from the official timeline, as it tells more than the
                // reviewed team could see. For a dead ally the frame's place is ignored.
                if (!each.is_ally || each.is_dead_at(*time)) continue;
                // The frames are keyed by the id as text, such as "3".
                const Json& player = frame["participantFrames"][std::to_string(each.participant)];
                if (const auto at = map_place(player["position"])) add(each, Source::timeline_frame, *time, *at);
            }
        }
    }

    void add_live_minimap() {
        const Json* last_frame = nullptr;  // whose picture was looked at last
        for (const Sample& sample : samples_) {
            const Json& seen = (*sample.record)["visual_observation"];
            if (!seen["source_frame_id"].is_text()) continue;
            std::optional<std::int64_t> time = sample.time_ms;
            // A record with this field tells the time of its picture, which then counts instead of
            // the sample's. Without the field, "usable" decides and the sample's own time is
            // taken.
            if (seen.contains("frame_usable")) {
                time = time_in_match(seen["frame_time_ms"]);
                // Several samples in a row can carry the same picture. It counts once, or an old
                // place would seem to be seen again.
                if (!time || !is_set(seen["frame_usable"]) || (last_frame && is_same_frame(*last_frame, seen)))
                    continue;
                last_frame = &seen;
            } else if (!is_set(seen["usable"])) {
                continue;
            }
            accept(candidates_of((*sample.record)["minimap_points"], seen["source_frame_id"]), *time);
        }
    }

    static bool is_same_frame(const Json& a, const Json& b) {
        // A frame's id alone is not enough; the source and its generation must agree too.
        return std::ranges::all_of(Keys{"source_instance_id", "source_generation", "source_frame_id"},
                                   [&](std::string_view key) { return a[key] == b[key]; });
    }

    std::vector<Candidate> candidates_of(const Json& points, const Json& frame) {
        std::vector<Candidate> found;
        for (const Json& point : points.items()) {
            // The first three flags speak against a point only when set, whereas valid coordinates
            // must be stated. A point from another frame would get the wrong time.
            if (is_set(point["identity_ambiguous"]) || is_set(point["appearance_only"]) ||
                is_set(point["participant_id_invalid"]) || !is_set(point["xy_valid"]) ||
                point["source_frame_id"] != frame || !sure_enough(point["confidence"]))
                continue;
            const auto at = map_place(point);
            const auto id = at ? player_of(point) : std::nullopt;
            if (id) found.push_back({*id, *at});
        }
        return found;
    }

    // Who alone plays this champion, if nothing else that was recognised speaks against him
    std::optional<std::int64_t> player_of(const Json& point) {
        const auto players = players_of_.find(champion_key(point["champion"]));
        // If both teams have the champion, the point is given to nobody.
        if (players == players_of_.end() || players->second.size() != 1) return {};
        const std::int64_t id = players->second.front();
        const Json &named = point["participant_id"], &team = point["team"];
        // An id that is missing or no number does not contradict; a number must be exactly this
        // player's.
        const bool is_another = named.is_number() && json_whole(named) != id;
        return is_another || (team.is_text() && team.as_text() != relation_of(id)) ? std::nullopt : std::optional(id);
    }
    std::string_view relation_of(std::int64_t id) { return track(id).is_ally ? "ally" : "enemy"; }

    void accept(const std::vector<Candidate>& candidates, std::int64_t time) {
        constexpr double too_close = 60;
        for (const Candidate& candidate : candidates) {
            // Both sides of a doubt are dropped, since each is compared with the whole list.
            // Points at (1000, 1000) and (1030, 1040) are 50 units apart, so neither is taken.
            const auto is_in_doubt = [&](const Candidate& other) {
                return &other != &candidate &&
                       (other.participant == candidate.participant || distance(other.at, candidate.at) <= too_close);
            };
            PositionTrack& player = track(candidate.participant);
            if (std::ranges::any_of(candidates, is_in_doubt) || player.is_dead_at(time) ||
                is_too_far(candidate.participant, candidate.at, time))
                continue;
            add(player, Source::live_minimap, time, candidate.at);
            // Only accepted places are remembered, so a rejected one cannot make the next right
            // one look too far away.
            last_seen_.insert_or_assign(candidate.participant, player.anchors.back());
        }
    }

    static double distance(Place a, Place b) { return std::hypot(a.x - b.x, a.y - b.y); }

    // Nobody gets there since he was seen last, so one of the two was somebody else.
    bool is_too_far(std::int64_t id, Place at, std::int64_t time) const {
        // After 2 seconds up to 2500 units are believed. Once more than 6 seconds have passed any
        // place is accepted, so one wrong sighting cannot shut a player out for long.
        constexpr std::int64_t remembered_ms = 6000;
        constexpr double always_possible = 500, most_a_ms = 1;
        const auto last = last_seen_.find(id);
        if (last == last_seen_.end()) return false;
        const std::int64_t passed = time - last->second.time_ms;
        // A picture's time can lie at or before the last one, as samples are ordered by their own
        // time; the distance is then not judged.
        return passed >= 1 && passed <= remembered_ms &&
               distance({last->second.x, last->second.y}, at) >
                   always_possible + static_cast<double>(passed) * most_a_ms;
    }

    void add_video_minimap() {
        constexpr std::size_t most_points = 10;
        struct Seen {
            Place at;
            double confidence = 0;
            bool is_conflicting = false;
        };
        // Several observations may tell of the same player at the same moment. They are joined
        // before anything is added, so that a contradiction can discard them all.
        std::map<std::pair<std::int64_t, std::int64_t>, Seen> merged;  // by player and time
        for (const Json& observation : observations_["postgame_video_minimap"].items()) {
            const auto time = time_in_match(observation["time_ms"]);
            if (!time) continue;
            const auto points = observation["points"].items();
            // Of a longer list only the first ten points are read, one for each player of a match.
            for (const Json& point : points.first(std::min(points.size(), most_points))) {
                const auto confidence = sure_enough(point["confidence"]);
                const auto at = map_place(point);
                const auto id = confidence && at ? player_on_side(point) : std::nullopt;
                if (!id) continue;
                // The first place stays. A later one that differs marks the moment as conflicting;
                // an equal one can only raise the confidence, so 0.5 and 0.8 give 0.8.
                const auto [known, is_new] = merged.try_emplace({*id, *time}, Seen{*at, *confidence});
                known->second.is_conflicting |= known->second.at != *at;
                known->second.confidence = std::max(known->second.confidence, *confidence);
            }
        }
        for (const auto& [key, seen] : merged)
            if (const auto& [id, time] = key; !seen.is_conflicting && !track(id).is_dead_at(time))
                add(track(id), Source::video_minimap, time, seen.at, seen.confidence);
    }

    // Both teams may have the same champion; here it is known which of them is meant.
    std::optional<std::int64_t> player_on_side(const Json& point) {
        const auto players = players_of_.find(champion_key(point["champion"]));
        if (players == players_of_.end()) return {};
        std::optional<std::int64_t> found;
        // The point must name the side, "ally" or "enemy". A second player who fits makes the
        // result empty, because the exchange returns the one found before.
        for (const std::int64_t id : players->second)
            if (point["team"].as_text() == relation_of(id) && std::exchange(found, id)) return {};
        return found;
    }

    // References to the caller's values, which must outlive the gatherer.
    const Json &timeline_, &observations_;
    PositionTracks tracks_;
    std::unordered_map<std::string, std::vector<std::int64_t>> players_of_;  // by champion
    std::vector<Sample> samples_;
    // Fed by the live minimap alone; is_too_far compares with it.
    std::unordered_map<std::int64_t, PositionAnchor> last_seen_;
};

}

bool PositionTrack::is_dead_at(std::int64_t time_ms) const {
    // The moment of death is inside the span, the moment of return is not.
    return std::ranges::any_of(dead, [&](const auto& span) { return time_ms >= span.first && time_ms < span.second; });
}

bool PositionTracks::are_empty() const {
    // Deaths and returns without any place do not count as something known.
    return std::ranges::all_of(players, [](const PositionTrack& track) { return track.anchors.empty(); });
}

std::optional<PositionTracks> gather_position_tracks(const Json& coach_timeline, const Json& observations,
                                                     std::int64_t game_id) {
    return TrackGatherer(coach_timeline, observations).run(game_id);
}

}
