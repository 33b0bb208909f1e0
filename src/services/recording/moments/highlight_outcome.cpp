/*
 * Works out from the official record of a match whether a reminder was followed by the fight that
 * it warned of, and ranks the candidates by it. The participants are checked first, as later steps
 * look up teams by id without checking again. Then the player's kills, deaths and assists after
 * the reminder are collected in order of time; the first must fit the warning, and the fight is
 * followed from there. Candidates without an outcome are dropped before the ranking, which relies
 * on there being one.
 */
#include "services/recording/moments/highlight_outcome.hpp"
#include <algorithm>
#include <array>
#include <tuple>
#include "base/core/json_fields.hpp"
#include "base/game/map_geometry.hpp"
#include "services/recording/moments/highlight_kind.hpp"
#include "services/recording/moments/live_evidence.hpp"
#include "services/recording/replay/official_truth.hpp"

namespace tarnivel::recording {

namespace {

// The wait bounds every kill that is looked at, counted from the reminder; the pause is the time
// between one kill and the next. The limits below hold for the first kill alone, so a lane fight
// that begins at 25 seconds may still go on until 36.
constexpr std::uint64_t longest_wait_ms = 36'000, longest_pause_ms = 9'000;
constexpr std::uint64_t earliest_kill_ms = 1'500, latest_lane_kill_ms = 25'000, latest_roam_kill_ms = 12'000;
constexpr double farthest_kill = 3'000;
constexpr std::size_t most_players = 10, team_size = 5;

class Teams {
public:
    // Nothing unless these are ten players in two teams of five.
    static std::optional<Teams> read(const Json& participants) {
        Teams teams;
        for (const Json& player : participants.items()) {
            const auto id = participant_id_in_range(player["participantId"]);
            const auto team = player["teamId"].as_u64();
            // A team of 0 means that the id wasn't seen yet, so an id that comes twice is refused
            // here.
            if (!id || teams.of(*id) != 0 || (team != 100 && team != 200)) return {};
            teams.teams_[*id] = *team;
        }
        // With ten different ids and each team either 100 or 200, five in team 100 leave five for
        // the other.
        if (participants.items().size() != most_players || std::ranges::count(teams.teams_, 100) != team_size)
            return {};
        return teams;
    }
    std::uint64_t of(std::uint64_t id) const { return teams_[id]; }

private:
    std::array<std::uint64_t, most_players + 1> teams_{};
};

struct KillEvent {
    std::uint64_t time_ms = 0;
    std::uint64_t killer = 0, victim = 0;
    // Points into the official record, which must outlive the kill.
    const Json* assistants = nullptr;
    MapPoint place{};

    bool is_assisted_by(std::uint64_t id) const {
        return std::ranges::any_of(assistants->items(), [&](const Json& one) { return one.as_u64() == id; });
    }
    bool involves(std::uint64_t id) const { return killer == id || victim == id || is_assisted_by(id); }
    bool is_between(const Teams& teams) const {
        // The victim must be of the other team, and whoever assisted of the killer's own.
        return teams.of(killer) != teams.of(victim) && std::ranges::all_of(assistants->items(), [&](const Json& one) {
                   const auto id = participant_id_in_range(one);
                   return id && teams.of(*id) == teams.of(killer);
               });
    }
};

std::optional<KillEvent> parse_kill_event(const Json& record) {
    const auto time = record["timestamp"].as_u64();
    const auto killer = participant_id_in_range(record["killerId"]),
               victim = participant_id_in_range(record["victimId"]);
    const auto x = record["x"].as_f64(), y = record["y"].as_f64();
    const Json& assistants = record["assistingParticipantIds"];
    if (!time || !killer || !victim || killer == victim || !assistants.is_array() || !x || !y) return {};
    const KillEvent kill{*time, *killer, *victim, &assistants, {*x, *y}};
    // Nobody may assist in his own kill or death. Otherwise the player could count in two parts at
    // once.
    if (kill.is_assisted_by(*killer) || kill.is_assisted_by(*victim)) return {};
    return kill;
}

// What a reminder warned of
struct ClipTarget {
    std::string_view role;  // of the enemy whom it was about
    std::optional<std::string> lane;
};
std::optional<ClipTarget> read_target(const std::optional<std::string>& warned_of) {
    if (!warned_of) return {};
    if (is_lane_highlight(*warned_of)) return ClipTarget{"JUNGLE", *warned_of};
    // The role is a view into the candidate's own text, so the target mustn't outlive the
    // candidate.
    if (is_roam_highlight(*warned_of)) return ClipTarget{*warned_of, {}};
    return {};
}

// The one enemy in that role
std::optional<std::uint64_t> followed_enemy(const Json& participants, const Teams& teams, std::uint64_t player,
                                            std::string_view role) {
    std::optional<std::uint64_t> found;
    for (const Json& each : participants.items()) {
        // Can be read without a check because Teams::read has refused the list if any id was out
        // of range.
        const std::uint64_t id = *participant_id_in_range(each["participantId"]);
        if (teams.of(id) == teams.of(player) || each["teamPosition"].as_text() != role) continue;
        // Two enemies in the same role leave it open who was meant, so there is none.
        if (found) return {};
        found = id;
    }
    return found;
}

// The player's own kills, deaths and assists soon after the reminder, in their order
std::vector<KillEvent> kills_after(const Json& official, const Teams& teams, std::uint64_t player, std::uint64_t at) {
    std::vector<KillEvent> kills;
    for (const Json& record : official["kills"].items()) {
        const auto kill = parse_kill_event(record);
        // The kill must come after the reminder before the difference is taken, as these unsigned
        // numbers would wrap around. One at the very moment of the reminder doesn't count.
        if (kill && kill->time_ms > at && kill->time_ms - at <= longest_wait_ms && kill->involves(player) &&
            kill->is_between(teams))
            kills.push_back(*kill);
    }
    // The first kill and the pauses between kills both rely on this order. Kills of the same time
    // stay as the record has them.
    std::ranges::stable_sort(kills, {}, &KillEvent::time_ms);
    return kills;
}

bool begins_the_fight(const KillEvent& kill, const ClipTarget& warned_of, std::uint64_t enemy, std::uint64_t at) {
    const std::uint64_t after = kill.time_ms - at, latest = warned_of.lane ? latest_lane_kill_ms : latest_roam_kill_ms;
    // For a reminder at 600,000 ms, a lane kill counts from 601,500 to 625,000 and a roaming one
    // until 612,000. The enemy warned of must have a part in it, as killer, victim or assistant.
    // Only a lane warning asks where it happened.
    return after >= earliest_kill_ms && after <= latest && kill.involves(enemy) &&
           (!warned_of.lane || classify_map_lane(kill.place) == *warned_of.lane);
}

// Goes on from kill to kill as long as they are near each other, and until the player dies.
HighlightOutcome outcome_of_fight(const std::vector<KillEvent>& kills, std::uint64_t player, std::uint64_t at) {
    // The kills mustn't be empty; compute_highlight_outcome makes sure of it.
    HighlightOutcome outcome{.first_ms = kills.front().time_ms - at};
    const KillEvent* before = &kills.front();
    for (const KillEvent& kill : kills) {
        // Measured from the kill before, not from the first, so a fight may last longer or wander
        // farther than one limit. Kills near each other at 5, 12, 20 and 30 seconds give three:
        // the last pause is 10 seconds, and last_ms stays at 20,000.
        if (kill.time_ms - before->time_ms > longest_pause_ms || distance(kill.place, before->place) > farthest_kill)
            break;
        before = &kill;
        outcome.last_ms = kill.time_ms - at;
        outcome.died = kill.victim == player;
        if (outcome.died) break;
        // kills_after keeps only kills that involve the player. Here he isn't the victim, so if he
        // isn't the killer, he assisted.
        ++(kill.killer == player ? outcome.kills : outcome.assists);
    }
    return outcome;
}

auto highlight_order(const MomentCandidate& candidate, const LiveMoments& moments) {
    const HighlightOutcome& outcome = *candidate.outcome;
    const int score = outcome.kills + outcome.assists + (outcome.died ? 1 : 0);
    // Sorted upwards, so the score is negated to bring the highest first. Two kills, an assist and
    // a death make 4 and go before three kills without a death. Equal scores are settled by the
    // lower evidence code, then by the sooner first kill, the earlier reminder and the key.
    return std::tuple(-score, live_evidence_code(moments, candidate.key), outcome.first_ms, candidate.at,
                      candidate.key);
}

}

std::optional<HighlightOutcome> compute_highlight_outcome(const Json& official, const MomentCandidate& candidate) {
    const auto warned_of = read_target(candidate.clip_target);
    const auto player = participant_id_in_range(official["focusParticipantId"]);
    const auto teams = Teams::read(official["participants"]);
    if (!warned_of || !player || !teams) return {};
    const auto enemy = followed_enemy(official["participants"], *teams, *player, warned_of->role);
    const auto kills = kills_after(official, *teams, *player, candidate.at);
    // Only the first kill is tested. If it doesn't fit the warning, a later one that would can't
    // save the candidate.
    if (!enemy || kills.empty() || !begins_the_fight(kills.front(), *warned_of, *enemy, candidate.at)) return {};
    HighlightOutcome outcome = outcome_of_fight(kills, *player, candidate.at);
    outcome.lane = warned_of->lane;
    return outcome;
}

void rank_highlight_candidates(std::vector<MomentCandidate>& candidates, const Json& official,
                               const LiveMoments& moments) {
    for (MomentCandidate& candidate : candidates) candidate.outcome = compute_highlight_outcome(official, candidate);
    // Must come before the sorting, because highlight_order reads the outcome without asking
    // whether there is one.
    std::erase_if(candidates, [](const MomentCandidate& candidate) { return !candidate.outcome; });
    std::ranges::stable_sort(candidates, {},
                             [&](const MomentCandidate& candidate) { return highlight_order(candidate, moments); });
}

}
