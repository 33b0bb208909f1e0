/*
 * Looks for moments when the player's team lost several champions in the enemy's base while
 * enemies were respawning. build_official_evidence checks the records step by step and stops with
 * a reason at the first that doesn't hold. OfficialAnalysis then gathers the kills, picks the own
 * team's deaths in that base and tries each one, in time order, as the start of an occurrence. The
 * timeline supplies kills and the end of the match, while the recorded samples and the timeline's
 * lives together tell who was alive. Rejected starts stay among the candidates with their reason.
 */
#include "coach/reminder_review/official_evidence.hpp"
#include <algorithm>
#include <cmath>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/reminder_review/earlier_matches.hpp"
#include "coach/reminder_review/recorded_lives.hpp"
#include "coach/reminders/conditions/buildings.hpp"

namespace tarnivel::coach {

namespace {

// All in seconds of game time. For a death at 1500 the window is 1500 to 1520, respawns count from
// 1485 to 1505, numbers are compared from 1490 on, and an own victory up to 1550 rules it out.
constexpr int between_occurrences = 60, respawn_before = 15, respawn_after = 5, advantage_before = 10,
              window_length = 20, victory_after = 30;

bool is_of_match(const Json& document, std::string_view game_id) {
    const Json* id = document.find("gameId");
    // A document that names no match is accepted; one that does may give the id as a number or as
    // text.
    if (!id) return true;
    const auto number = id->as_u64();
    return (number ? std::to_string(*number) : std::string(text_of(*id))) == game_id;
}

struct Kill {
    double time = 0;
    // Points into the roster and is never null in the kills that read_kills() keeps, which json()
    // relies on.
    const OfficialPlayer* victim = nullptr;
    std::uint64_t killer = 0;  // 0: nobody
    std::vector<std::uint64_t> assistants;
    // Empty when the event has no usable position; such a kill counts as a loss, but not as one in
    // the base.
    std::optional<MapPoint> at;

    Json json() const {
        return Json::object({{"gameTime", time},
                             {"victimId", victim->id},
                             {"victimChampion", victim->champion},
                             {"victimName", victim->name},
                             {"victimTeam", victim->team},
                             {"killerId", killer},
                             {"assistingParticipantIds", Json(assistants)},
                             {"position", at ? Json::object({{"x", at->x}, {"y", at->y}}) : Json()}});
    }
};

struct Span {
    double from, to;
    // Both ends belong to the span, so a death at 1520 is still within 1500 to 1520.
    bool contains(double time) const { return time >= from && time <= to; }
};

class OfficialAnalysis {
public:
    // The roster must contain a player marked is_self, since the search result is dereferenced at
    // once. Roster, timeline and the other arguments are kept by reference or pointer and must
    // outlive the analysis.
    OfficialAnalysis(const ReviewedMatch& match, const OfficialRoster& roster, const RecordedLives& recorded,
                     const TimelineLife& life, const Json& timeline)
        : match_(match),
          roster_(roster),
          recorded_(recorded),
          life_(life),
          self_(*std::ranges::find(roster, true, &OfficialPlayer::is_self)),
          enemy_team_(self_.team == "ORDER" ? "CHAOS" : "ORDER"),
          events_(timeline_events_by_time(timeline)) {
        // Has to be finished before deaths_ is filled: growing or sorting kills_ afterwards would
        // leave those pointers on the wrong kills.
        read_kills();
        for (const Kill& kill : kills_)
            if (kill.victim->team == self_.team && is_in_enemy_base(kill)) deaths_.push_back(&kill);
    }

    void add_to(Json& evidence) {
        Json deaths = Json::array(), candidates = Json::array(), occurrences = Json::array();
        for (const Kill* death : deaths_) {
            deaths.push(death->json());
            Json found = candidate(*death);
            // A death without a second victim is listed among the deaths only, not among the
            // candidates.
            if (found.is_null()) continue;
            if (text_of(std::as_const(found)["reason"]) == "accepted") {
                // Only accepted starts move this mark, so a rejected one doesn't hold back those
                // after it.
                last_accepted_ = death->time;
                occurrences.push(found);
            }
            candidates.push(std::move(found));
        }
        evidence.set("officialHighgroundDeaths", std::move(deaths));
        evidence.set("candidates", std::move(candidates));
        evidence.set("occurrences", std::move(occurrences));
    }

private:
    const OfficialPlayer* player(const Json& id) const {
        const auto found = std::ranges::find(roster_, id.as_u64().value_or(0), &OfficialPlayer::id);
        return found == roster_.end() ? nullptr : &*found;
    }
    bool is_in_enemy_base(const Kill& kill) const { return kill.at && in_team_base_area(enemy_team_, *kill.at); }

    static std::optional<MapPoint> place_of(const Json& position) {
        constexpr double extent = 16'000;
        const auto x = position["x"].as_f64(), y = position["y"].as_f64();
        const auto is_valid = [](double value) { return value >= 0 && value <= extent; };
        // Exactly (0, 0) counts as no position, while (0, 500) is a valid one.
        if (!x || !y || !is_valid(*x) || !is_valid(*y) || (*x == 0 && *y == 0)) return {};
        return MapPoint{*x, *y};
    }

    void read_kills() {
        std::set<std::tuple<std::string, std::uint64_t, std::uint64_t>> known;
        for (const Json* event : events_) {
            const auto time = timeline_event_time(*event);
            const OfficialPlayer* victim = player((*event)["victimId"]);
            if (text_of((*event)["type"]) != "CHAMPION_KILL" || !time || !victim) continue;
            Kill kill{*time, victim, (*event)["killerId"].as_u64().value_or(0), {}, place_of((*event)["position"])};
            // The same kill may be listed twice; the same timestamp, victim and killer make it
            // one, so it isn't counted double in the trades.
            if (!known.emplace((*event)["timestamp"].to_text(), victim->id, kill.killer).second) continue;
            for (const Json& id : (*event)["assistingParticipantIds"].items())
                if (const OfficialPlayer* assistant = player(id)) kill.assistants.push_back(assistant->id);
            kills_.push_back(std::move(kill));
        }
        // Kills at the same time are ordered by victim, so the result doesn't depend on their
        // order in the timeline.
        std::ranges::stable_sort(kills_, {}, [](const Kill& kill) { return std::pair(kill.time, kill.victim->id); });
    }

    // What began with this death. Null when nobody else of the team died there.
    Json candidate(const Kill& first) const {
        const double began = first.time;
        const Span window{began, began + window_length};
        Json deaths = Json::array(), trades = Json::array();
        // Sets of player ids: whoever dies twice within the window counts once.
        std::set<std::uint64_t> in_base, allies, enemies;
        for (const Kill* death : deaths_)
            if (window.contains(death->time)) {
                in_base.insert(death->victim->id);
                deaths.push(death->json());
            }
        // The first death is in the set itself, so this asks for one other player of the team.
        if (in_base.size() < 2) return {};
        // Here deaths anywhere on the map count, for both teams, not just those in the base.
        for (const Kill& kill : kills_)
            if (window.contains(kill.time)) {
                (kill.victim->team == self_.team ? allies : enemies).insert(kill.victim->id);
                trades.push(kill.json());
            }
        // The sizes are unsigned, so they are converted first; otherwise one ally against three
        // enemies would wrap around instead of giving -2.
        const std::int64_t net = std::int64_t(allies.size()) - std::int64_t(enemies.size());
        Json respawns = enemy_respawns({began - respawn_before, began + respawn_after});
        Json counts = counts_before(began), part = own_part(window);
        const auto victory = own_victory(began);
        // The first test that fails names the reason, so their order matters. This must also run
        // before the return below moves respawns, counts and part away.
        const std::string_view reason = [&] {
            // One moment with at least one more player alive is enough; a count without an
            // advantage is taken as 0.
            const bool had_advantage = std::ranges::any_of(std::as_const(counts).items(), [](const Json& count) {
                return count["advantage"].as_i64().value_or(0) >= 1;
            });
            if (respawns.empty()) return "no_enemy_respawn";
            if (!had_advantage) return "no_alive_advantage";
            if (part.empty()) return "self_not_involved";
            if (net < 2) return "net_team_losses_below_two";
            // An end that isn't sure rejects the start too, rather than passing for a match that
            // wasn't won.
            if (!victory) return "victory_tail_unknown";
            if (*victory) return "own_victory_within_window";
            // After an accepted start at 1500, one at 1559 is a duplicate and one at 1560 is
            // accepted.
            return last_accepted_ && began - *last_accepted_ < between_occurrences ? "deduplicated_60s" : "accepted";
        }();
        return Json::object({{"gameTime", began},
                             {"windowEnd", window.to},
                             {"winExclusionEnd", window.to + victory_after},
                             {"deaths", std::move(deaths)},
                             {"distinctAlliedDeaths", in_base.size()},
                             {"windowAlliedDeaths", allies.size()},
                             {"windowEnemyDeaths", enemies.size()},
                             {"netAlliedDeaths", net},
                             {"teamTradeDeaths", std::move(trades)},
                             {"enemyRespawns", std::move(respawns)},
                             {"aliveCountsBefore", std::move(counts)},
                             {"selfParticipation", std::move(part)},
                             {"ownVictory", victory},
                             {"reason", reason}});
    }

    // Seen to be back, about to be by the game's own count, or by how long such deaths last
    Json enemy_respawns(const Span& span) const {
        Json all = Json::array();
        for (const OfficialPlayer& enemy : roster_) {
            if (enemy.team == self_.team) continue;
            Json seen = Json::array(), counted = Json::array(), estimated = Json::array();
            read_respawns(enemy, span, seen, counted);
            for (const TimelineDeath& death : life_.deaths())
                if (death.participant == enemy.id && death.respawn && !death.may_revive_early &&
                    span.contains(*death.respawn) && !is_recorded_near(enemy, *death.respawn))
                    estimated.push(Json::object({{"gameTime", *death.respawn},
                                                 {"deathGameTime", death.time},
                                                 {"level", death.level},
                                                 {"source", "calibrated_formula"},
                                                 {"formulaId", respawn_formula_id}}));
            if (seen.empty() && counted.empty() && estimated.empty()) continue;
            all.push(Json::object({{"participantId", enemy.id},
                                   {"champion", enemy.champion},
                                   {"name", enemy.name},
                                   {"observedTransitions", std::move(seen)},
                                   {"timerEstimates", std::move(counted)},
                                   {"formulaEstimates", std::move(estimated)}}));
        }
        return all;
    }

    void read_respawns(const OfficialPlayer& enemy, const Span& span, Json& seen, Json& counted) const {
        constexpr double longest_gap = 6;
        std::optional<double> dead_at;  // in the frame before
        for (const ReviewFrame& frame : match_.frames) {
            const double time = frame.game_time;
            // Relies on the frames being in time order. Those before the span are read as well,
            // since a death or a timer in them may reach into it.
            if (time > span.to) break;
            const auto& [state, respawns_in] = recorded_.in(frame, enemy);
            // Dead at 1490 and alive at 1494 is a respawn seen with an interval of 4 seconds;
            // alive only at 1497 is too far apart.
            if (state == LifeState::alive && dead_at && span.contains(time) && time > *dead_at &&
                time - *dead_at <= longest_gap)
                seen.push(Json::object(
                    {{"gameTime", time}, {"previousDeadFrame", *dead_at}, {"samplingIntervalSec", time - *dead_at}}));
            // A frame with an unknown state clears this, so dead, unknown, alive isn't taken for a
            // respawn.
            dead_at = state == LifeState::dead ? std::optional(time) : std::nullopt;
            // A sample at 1480 with 12 seconds left points to 1492. Each sample with such a timer
            // adds its own entry, so one respawn can appear several times.
            if (respawns_in && span.contains(time + *respawns_in))
                counted.push(Json::object(
                    {{"gameTime", time + *respawns_in}, {"sampleGameTime", time}, {"respawnTimer", *respawns_in}}));
        }
    }

    bool is_recorded_near(const OfficialPlayer& player, double time) const {
        constexpr double near = 3;
        return std::ranges::any_of(match_.frames, [&](const ReviewFrame& frame) {
            return std::abs(frame.game_time - time) <= near && recorded_.in(frame, player).state != LifeState::unknown;
        });
    }

    Json counts_before(double began) const {
        constexpr double just_before = 0.001;
        // For a start at 1500 these are 1490 and 1499.999, the latter so close that the death
        // itself hasn't happened yet. Frames, deaths and respawns in between are added, as the
        // numbers can change there; the set sorts them and drops equal ones.
        std::set<double> moments{began - advantage_before, began - just_before};
        const auto add = [&](double time) {
            if (time >= began - advantage_before && time < began) moments.insert(time);
        };
        for (const ReviewFrame& frame : match_.frames) add(frame.game_time);
        for (const TimelineDeath& death : life_.deaths()) {
            add(death.time);
            if (death.respawn) add(*death.respawn);
        }
        Json counts = Json::array();
        for (const double moment : moments) counts.push(recorded_.counts_at(self_.team, moment, life_));
        return counts;
    }

    Json own_part(const Span& window) const {
        Json part = Json::array();
        for (const Kill& kill : kills_) {
            if (!window.contains(kill.time) || !is_in_enemy_base(kill)) continue;
            const bool helped = std::ranges::find(kill.assistants, self_.id) != kill.assistants.end();
            // Comparing addresses works because victim and self_ both point into the same roster.
            // The place is that of the kill, so killing a defender in his base counts as taking
            // part.
            const char* kind = kill.victim == &self_     ? "victim"
                               : kill.killer == self_.id ? "killer"
                               : helped                  ? "assistant"
                                                         : nullptr;
            if (kind) part.push(Json::object({{"kind", kind}, {"event", kill.json()}}));
        }
        return part;
    }

    // Whether the match was won soon after; nothing where its end isn't sure
    std::optional<bool> own_victory(double began) const {
        // Repeated events with the same time and winner become one. Two that differ leave the end
        // unsure, as does an end before the death.
        std::set<std::pair<double, std::uint64_t>> ends;
        for (const Json* event : events_) {
            const auto time = timeline_event_time(*event);
            const auto winner = official_team_id((*event)["winningTeam"]);
            if (text_of((*event)["type"]) == "GAME_END" && time && winner) ends.emplace(*time, *winner);
        }
        if (ends.size() != 1 || ends.begin()->first < began) return {};
        const auto [time, winner] = *ends.begin();
        // 100 is the id of ORDER and 200 that of CHAOS. False covers a defeat as well as a victory
        // that came later than 50 seconds after the death.
        return winner == (self_.team == "ORDER" ? 100u : 200u) && time <= began + window_length + victory_after;
    }

    const ReviewedMatch& match_;
    const OfficialRoster& roster_;
    const RecordedLives& recorded_;
    const TimelineLife& life_;
    // Members are initialised in the order they are declared, and enemy_team_ reads self_, so this
    // must stay before it.
    const OfficialPlayer& self_;
    const std::string_view enemy_team_;
    const std::vector<const Json*> events_;
    std::vector<Kill> kills_;
    std::vector<const Kill*> deaths_;  // of the own team, in the enemy's base
    std::optional<double> last_accepted_;
};

}

bool is_formal_match(const Json& detail) {
    const auto participants = detail["participants"].items();
    return detail["mapId"].as_i64() == summoners_rift && text_of(detail["gameMode"]) == "CLASSIC" &&
           text_of(detail["gameType"]) == "MATCHED_GAME" && is_formal_queue(detail["queueId"]) &&
           detail["gameDuration"].as_u64().value_or(0) > 0 && text_of(detail["endOfGameResult"]) == "GameComplete" &&
           participants.size() == 2 * team_size && std::ranges::all_of(participants, [](const Json& participant) {
               // The field has to be there and be false; a participant without it makes the match
               // not formal.
               return participant["stats"]["gameEndedInEarlySurrender"] == Json(false);
           });
}

Json build_official_evidence(const ReviewedMatch& match, std::string_view account, const OfficialRecord& record) {
    const auto& [timeline, detail, source] = record;
    Json evidence = Json::object(
        {{"ready", false}, {"timelineSource", source}, {"candidates", Json::array()}, {"occurrences", Json::array()}});
    // Moves the evidence out, so its result must be returned at once and evidence not used
    // afterwards.
    const auto not_ready = [&](const char* reason) {
        evidence.set("reason", reason);
        return std::move(evidence);
    };
    if (timeline["frames"].items().empty()) return not_ready("timeline_unavailable");
    if (!is_of_match(timeline, match.game_id)) return not_ready("timeline_game_mismatch");
    const bool is_classic = detail["mapId"].as_i64() == summoners_rift && text_of(detail["gameMode"]) == "CLASSIC";
    const auto roster =
        is_classic && is_of_match(detail, match.game_id) ? official_roster(match, account, detail) : std::nullopt;
    if (!roster) return not_ready("official_roster_unbound");
    // Without any samples the match detail alone has to prove what kind of match it was, so the
    // stricter test applies; with samples, map and mode are enough.
    if (match.frames.empty() && !is_formal_match(detail)) return not_ready("formal_history_evidence_unknown");
    if (!match.complete) return not_ready("recording_incomplete");

    const TimelineLife life(timeline, detail);
    const RecordedLives recorded(match, *roster);
    // Set before the check below, so that an answer that isn't ready shows the lives as well.
    evidence.set("timelineLife", life.json());
    // Either source is enough by itself: a complete timeline or samples that tell of all.
    if (!life.is_complete() && !recorded.tell_of_all()) return not_ready("timeline_life_unavailable");
    evidence.set("ready", true);
    for (const auto& [key, value] :
         std::initializer_list<std::pair<const char*, Json>>{{"positionSource", "official_CHAMPION_KILL"},
                                                             {"rosterSource", "same_account_official_match_detail"},
                                                             {"dedupeSeconds", between_occurrences},
                                                             {"respawnWindowBeforeSec", respawn_before},
                                                             {"respawnWindowAfterSec", respawn_after},
                                                             {"advantageLookbackSec", advantage_before},
                                                             {"windowSeconds", window_length},
                                                             {"victoryAfterWindowSec", victory_after}})
        evidence.set(key, value);
    OfficialAnalysis(match, *roster, recorded, life, timeline).add_to(evidence);
    return evidence;
}

}
