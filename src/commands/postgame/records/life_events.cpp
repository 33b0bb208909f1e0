/*
 * Works out when each of the ten players was dead, and lists official deaths and teleports beside
 * it. Life samples and match samples both become observations: masks of who was seen dead or alive
 * at a time. A history compares each observation with the one before it to get spans and
 * transitions. Life samples must be read first, because match samples count just where the life
 * samples of their segment don't reach. The official events come from the timeline alone and
 * aren't merged with the rest.
 */
#include "commands/postgame/records/life_events.hpp"
#include <algorithm>
#include <array>
#include <map>
#include <set>
#include <tuple>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/participant_match.hpp"
#include "base/game/player_champion.hpp"
#include "commands/postgame/records/rift_sample.hpp"

namespace tarnivel::commands {

namespace {

using recording::LifeMasks;
using Participant = std::uint8_t;
constexpr Participant last_participant = 10;

std::optional<Participant> participant_id(const Json& value) {
    const auto id = value.as_u64();
    return id && *id >= 1 && *id <= last_participant ? std::optional(static_cast<Participant>(*id)) : std::nullopt;
}

// The ten players, by what a recording knows of them
class Participants {
public:
    // All or nothing: a side of the wrong size or one entry that `add` refuses makes the whole
    // result empty, and postgame_life_events then returns null.
    static std::optional<Participants> read(const Json& teams) {
        Participants found;
        for (const char* side : {"ally", "enemy"}) {
            if (teams[side].size() != team_size || !teams[side].is_array()) return {};
            for (const Json& entry : teams[side].items())
                if (!found.add(entry)) return {};
        }
        return found;
    }

    const recording::ChampionTable& champions() const { return champions_; }

    // None when name and champion speak of two, or of nobody
    std::optional<Participant> of(const Json& player) {
        const std::string_view side = text_of(player["team"]), name = champion_name_of_player(player);
        if (!is_side(side)) return {};
        // A match has thousands of samples of the same ten.
        std::string key = fmt::format("{}\n{}", side, name);
        // The names belong to the key as well, so an answer found under one set of names isn't
        // reused for another.
        for (const char* part : {"puuid", "riotId", "summonerName", "riotIdGameName", "gameName"})
            key.append("\n").append(text_of(player[part]));
        // An empty answer is kept too, so a player who can't be placed is searched for just once
        // per key.
        const auto [known, is_new] = known_.try_emplace(std::move(key));
        if (is_new) known->second = find(player, side == "ORDER" ? 100 : 200, ascii_lower(name));
        return known->second;
    }

private:
    bool add(const Json& entry) {
        const auto id = participant_id(entry["participantId"]);
        const auto team = entry["teamId"].as_u64();
        const bool is_new = id && std::ranges::none_of(entries_, [&](const Json& other) {
                                return participant_id(other["participantId"]) == id;
                            });
        if (!is_new || (team != 100u && team != 200u)) return false;
        entries_.push_back(entry);
        const std::string champion = ascii_lower(text_of(entry["championKey"]));
        // An entry without a champion is accepted but can't be found by champion. The same
        // champion twice in one team fails the read, as the number would be ambiguous; once in
        // each team is fine, because the team is part of the key.
        return champion.empty() || champions_.try_emplace({champion, static_cast<std::uint16_t>(*team)}, *id).second;
    }

    // Looks the player up by champion and by name. If no name matches, the champion decides alone.
    // If the name leads to 3 and the champion to 7, or the named entry is in the other team,
    // nobody is returned.
    std::optional<Participant> find(const Json& player, std::uint16_t team, std::string champion) const {
        const auto played = champions_.find({std::move(champion), team});
        const auto by_champion = played == champions_.end() ? std::nullopt : std::optional(played->second);
        const auto place = match_participant(entries_, player);
        if (!place) return by_champion;
        const Json& entry = entries_[*place];
        const auto by_name = participant_id(entry["participantId"]);
        if (entry["teamId"].as_u64() != team || (by_champion && by_champion != by_name)) return {};
        return by_name;
    }

    std::vector<Json> entries_;
    recording::ChampionTable champions_;
    std::map<std::string, std::optional<Participant>> known_;
};

// The texts are borrowed, not copied: whatever holds them must outlive the observations.
struct Observation {
    std::string_view recording, segment;
    std::string_view sample;  // empty where it has no name
    std::uint64_t time_ms = 0, uncertainty_ms = 0;
    LifeMasks seen;
};

// Samples that give no masks are left out. The sample name stays empty, so `follows` doesn't
// compare these by name.
std::vector<Observation> observations_of(std::span<const recording::LifeSample> lives, std::int64_t game_id,
                                         const Participants& participants) {
    std::vector<Observation> found;
    for (const recording::LifeSample& sample : lives)
        if (const auto seen = life_masks(sample, static_cast<std::uint64_t>(game_id), participants.champions()))
            found.push_back(
                {sample.session_id, sample.segment_id, {}, sample.life.time_ms, sample.life.uncertainty_ms, *seen});
    return found;
}

// From when to when each part of the recordings has observations
class Coverage {
public:
    // Keeps just the first and last time of a segment. Observations at 10000 and 50000 therefore
    // cover 30000 too, even with nothing in between.
    explicit Coverage(std::span<const Observation> observations) {
        for (const Observation& each : observations) {
            const auto [range, is_new] = ranges_.try_emplace(each.segment, each.time_ms, each.time_ms);
            range->second.first = std::min(range->second.first, each.time_ms);
            range->second.second = std::max(range->second.second, each.time_ms);
        }
    }
    bool reaches(const RiftSample& sample) const {
        const auto range = ranges_.find(sample.segment);
        return range != ranges_.end() && sample.time_ms >= range->second.first &&
               sample.time_ms <= range->second.second;
    }

private:
    std::map<std::string_view, std::pair<std::uint64_t, std::uint64_t>> ranges_;
};

std::optional<Observation> observation_of(const Json& sample, std::int64_t game_id, const Coverage& covered,
                                          Participants& participants) {
    constexpr std::uint64_t largest_uncertainty_ms = 1500;
    const auto at = rift_sample(game_id, sample);
    if (!at || covered.reaches(*at)) return {};
    const std::uint64_t uncertainty = sample["timeV2"]["uncertaintyMs"].as_u64().value_or(0);
    // A missing uncertainty counts as 0 and a large one is cut: 4000 becomes 1500.
    Observation found{
        at->recording, at->segment, at->id, at->time_ms, std::min(uncertainty, largest_uncertainty_ms), {}};
    recording::LifeMasksBuilder seen;
    // A player who can't be placed is passed over; the others in the sample still count.
    for (const Json& player : at->players)
        if (const auto id = participants.of(player)) seen.add(*id, seen_dead(player));
    found.seen = seen.masks();
    return found;
}

// Follows everybody from one observation to the next.
class LifeHistory {
public:
    // How far apart two observations of the same death may be
    void begin(std::uint64_t longest_dead_step_ms) {
        // Spans and transitions found so far are kept. What is forgotten is the last observation
        // and the open spans, so that nothing is compared across two sources.
        longest_dead_step_ms_ = longest_dead_step_ms;
        before_.reset();
        open_.fill({});
    }
    // Open spans needn't be closed here: without an earlier observation `was_dead` is false, and
    // the next sighting of a dead player starts a new span.
    void skip() { before_.reset(); }

    void take(const Observation& now) {
        // Null when the two don't follow each other; then nobody counts as dead or alive before,
        // and no transition can arise.
        const Observation* before = before_ && follows(*before_, now) ? &*before_ : nullptr;
        for (Participant id = 1; id <= last_participant; ++id) {
            // The bit number is the participant number: a mask of 8 means participant 3. With
            // neither bit set the state is unknown, which ends an open span but gives no
            // transition.
            const bool is_dead = now.seen.dead >> id & 1, is_alive = now.seen.alive >> id & 1;
            const bool was_dead = before && (before->seen.dead >> id & 1);
            const bool was_alive = before && (before->seen.alive >> id & 1);
            if ((was_alive && is_dead) || (was_dead && is_alive)) add_transition(id, *before, now, is_dead);
            if (!is_dead)
                open_[id].reset();
            else if (open_[id] && was_dead && now.time_ms - before->time_ms <= longest_dead_step_ms_)
                spans_[*open_[id]].end_ms = now.time_ms;
            else {
                // Keeps an index, not a pointer, because the vector may move its elements as it
                // grows.
                open_[id] = spans_.size();
                spans_.push_back({id, now.segment, now.time_ms, now.time_ms});
            }
        }
        // Happens even if `now` didn't follow, so the comparison starts afresh from here.
        before_ = now;
    }

    // Moves the list out, so it can be fetched just once.
    Json transitions() { return std::move(transitions_); }
    Json dead_spans() const {
        Json spans = Json::array();
        for (const Span& span : spans_)
            spans.push(Json::object({{"participantId", span.participant},
                                     {"segmentId", span.segment},
                                     {"startMs", span.start_ms},
                                     {"endMs", span.end_ms}}));
        return spans;
    }

private:
    struct Span {
        Participant participant = 0;
        std::string_view segment;
        std::uint64_t start_ms = 0, end_ms = 0;
    };

    static bool follows(const Observation& before, const Observation& now) {
        constexpr std::uint64_t longest_step_ms = 6000;
        const bool is_same_sample = !now.sample.empty() && before.sample == now.sample;
        // The test for a later time stands before the subtraction, which is unsigned and would
        // wrap around for an earlier one.
        return before.recording == now.recording && before.segment == now.segment && !is_same_sample &&
               now.time_ms > before.time_ms && now.time_ms - before.time_ms <= longest_step_ms;
    }

    // The change lies somewhere between two sightings, so both times are given: alive at 20000 and
    // dead at 22000 makes a death with `previousMs` 20000 and `timeMs` 22000.
    void add_transition(Participant id, const Observation& before, const Observation& now, bool is_dead) {
        transitions_.push(Json::object({{"participantId", id},
                                        {"segmentId", now.segment},
                                        {"timeMs", now.time_ms},
                                        {"previousMs", before.time_ms},
                                        {"previousUncertaintyMs", before.uncertainty_ms},
                                        {"uncertaintyMs", now.uncertainty_ms},
                                        {"kind", is_dead ? "death" : "respawn"}}));
    }

    std::uint64_t longest_dead_step_ms_ = 0;
    std::optional<Observation> before_;
    std::array<std::optional<std::size_t>, last_participant + 1> open_;  // the span in which each is dead now
    std::vector<Span> spans_;
    Json transitions_ = Json::array();
};

Json official_events(const Json& timeline) {
    constexpr double last_ms = 86'400'000;
    // The set sorts by time, then participant, then kind, and merges events that agree in all
    // three. The kinds are literals, so the views stay valid.
    std::set<std::tuple<std::int64_t, Participant, std::string_view>> found;
    for (const Json& frame : timeline["frames"].items())
        for (const Json& event : frame["events"].items()) {
            const std::string_view type = text_of(event["type"]);
            const bool is_death = type == "CHAMPION_KILL";
            if (!is_death && type != "TELEPORT") continue;
            // For a kill it is the victim who counts, not the killer.
            const auto id = participant_id(event[is_death ? "victimId" : "participantId"]);
            const auto time = event["timestamp"].as_f64();
            if (id && time && *time >= 0 && *time <= last_ms)
                found.emplace(rounded_i64(*time), *id, is_death ? "death" : "teleport");
        }
    Json events = Json::array();
    for (const auto& [time, id, kind] : found)
        events.push(Json::object({{"participantId", id}, {"timeMs", time}, {"kind", kind}}));
    return events;
}

}

Json postgame_life_events(const LifeSources& sources) {
    constexpr std::uint64_t longest_sample_step_ms = 6000, longest_life_step_ms = 2500;
    auto participants = Participants::read(sources.teams);
    if (!participants) return {};
    const std::vector<Observation> lives = observations_of(sources.lives, sources.game_id, *participants);
    const Coverage covered(lives);

    LifeHistory history;
    history.begin(longest_sample_step_ms);
    for (const Json& sample : sources.samples) {
        const auto seen = observation_of(sample, sources.game_id, covered, *participants);
        // An unusable or already covered sample breaks the chain, so samples on either side of it
        // aren't compared with each other.
        seen ? history.take(*seen) : history.skip();
    }
    // The second run appends to the same lists, so these hold the results from match samples first
    // and aren't sorted by time as a whole.
    history.begin(longest_life_step_ms);
    for (const Observation& seen : lives) history.take(seen);

    Json spans = history.dead_spans(), transitions = history.transitions(),
         official = official_events(sources.timeline);
    // Null instead of an object with three empty lists.
    if (spans.empty() && transitions.empty() && official.empty()) return {};
    return Json::object({{"schemaVersion", "review_minimap_events_v1"},
                         {"gameId", sources.game_id},
                         {"deadSpans", std::move(spans)},
                         {"transitions", std::move(transitions)},
                         {"officialEvents", std::move(official)}});
}

}
