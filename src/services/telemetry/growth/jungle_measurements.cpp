/*
 * Turns a match's events, frames and live samples into figures for the jungler's early path and
 * ganks, the support's wards and the player's risky deaths. The three entry points keep no state
 * and write only to the Measurements they are given, so none depends on another's result.
 * measure_jungler compares with the opponent and may be called only where there is one, as
 * measure_lane does. Where the data is too thin, an item is left out or marked missing, so that it
 * isn't taken for a zero.
 */
#include <algorithm>
#include "base/game/laning.hpp"
#include "base/game/match_fields.hpp"
#include "services/telemetry/growth/measuring.hpp"

// The jungler's ways, what is done for the view of the map, and where the player dies
namespace tarnivel::telemetry {

namespace {

using enum MatchRole;

bool is_in_lane(const MatchEvent& event) {
    const auto point = event.place();
    return point && classify_map_lane(*point);
}

// Averages six comparisons, of minions, level and gold at 4 and at 10 minutes, each between -1 and
// 1. With 30 minions against 20, one of them gives 10 / 50 = 0.2. The opponent is dereferenced
// without a test, so the caller has to make sure of him.
void measure_route(const MatchFacts& match, Measurements& out) {
    constexpr std::size_t all = 6;
    double sum = 0;
    std::size_t known = 0;
    const auto compare = [&](std::optional<std::int64_t> own, std::optional<std::int64_t> other) {
        // Two zeros would divide by zero. Such a pair, like an absent or negative number, isn't
        // counted in known, and then the whole route is left out below.
        if (!own || !other || *own < 0 || *other < 0 || *own + *other == 0) return;
        sum += static_cast<double>(*own - *other) / static_cast<double>(*own + *other);
        ++known;
    };
    for (const std::int64_t at_ms : {240'000, 600'000}) {
        const Json& frame = match.frame_at(at_ms);
        const Json &own = participant_frame(frame, match.own_id), &other = participant_frame(frame, *match.opponent);
        compare(minions_in(frame, match.own_id), minions_in(frame, *match.opponent));
        for (const char* key : {"level", "totalGold"}) compare(json_integer(own[key]), json_integer(other[key]));
    }
    if (known == all) out.add("jungle_route", sum / all, all);
}

// The sum of the coordinates tells how far a point lies on the way from team 100's base to team
// 200's. The strip from 13040 to 16600 belongs to neither half: (9000, 9000) with 18000 is enemy
// ground for team 100, (7000, 7500) with 14500 for nobody.
bool is_enemy_jungle(const MatchFacts& match, const MatchEvent& kill, MapPoint point) {
    const double sum = point.x + point.y;
    const bool is_their_half = match.own_team == 100 ? sum > 16'600 : match.own_team == 200 && sum < 13'040;
    return is_their_half && kill.area() == "jungle";
}

void measure_ganks(const MatchFacts& match, Measurements& out) {
    constexpr std::int64_t early_ms = 180'000, counter_until_ms = 600'000;
    int ganks = 0, counter_ganks = 0, balance = 0;
    std::size_t invade_kills = 0;
    for (const MatchEvent& kill : match.kills) {
        const auto point = kill.place();
        if (!point || kill.at_ms > laning_ends_ms) continue;
        const auto victim = json_integer(kill.told["victimId"]);
        const bool took_part = match.took_part(kill), died = victim == match.own_id;
        if (took_part && classify_map_lane(*point)) {
            // The opponent's death in a lane is a counter gank from minute 3 to 10, and outside of
            // that it counts as nothing, not as a gank either. A death whose victim isn't known
            // falls to the ganks.
            if (victim && victim == match.opponent)
                counter_ganks += kill.at_ms >= early_ms && kill.at_ms <= counter_until_ms;
            else
                ++ganks;
        }
        if (kill.at_ms >= early_ms && (took_part || died) && is_enemy_jungle(match, kill, *point)) {
            ++invade_kills;
            balance += died ? -1 : 1;
        }
    }
    // A match that ended earlier gives no figure, because a low count would then only show that it
    // was short.
    if (match.duration_ms >= laning_ends_ms) out.add("gank_rate", ganks);
    if (match.duration_ms >= counter_until_ms) out.add("countergank", counter_ganks);
    out.add("invade", balance, invade_kills);
}

bool is_dragon(Objective objective) { return objective == Objective::dragon || objective == Objective::elder; }

// What the own team took on the other side of the map meanwhile
bool is_answered(const MatchFacts& match, const MatchEvent& loss, std::int64_t within_ms) {
    // The answer has to be on the far side: for a dragon a tower on the top lane or a monster that
    // isn't a dragon, for another monster a tower on the bottom lane or a dragon.
    const bool was_dragon = is_dragon(loss.objective());
    const std::string_view lane = was_dragon ? "TOP_LANE" : "BOT_LANE";
    return std::ranges::any_of(match.events, [&](const MatchEvent& event) {
        if (event.at_ms <= loss.at_ms || event.at_ms > loss.at_ms + within_ms ||
            match.killing_team(event) != match.own_team)
            return false;
        if (event.is("BUILDING_KILL"))
            return event.told["buildingType"] == "TOWER_BUILDING" && event.told["laneType"] == lane;
        // The value none has to be ruled out by itself, since is_dragon() is false for it and it
        // would pass as an answer to a dragon.
        return event.is("ELITE_MONSTER_KILL") && event.objective() != Objective::none &&
               is_dragon(event.objective()) != was_dragon;
    });
}

void measure_exchanges(const MatchFacts& match, Measurements& out) {
    constexpr std::int64_t within_ms = 90'000;
    int answered = 0;
    std::size_t losses = 0;
    for (const MatchEvent& event : match.events) {
        // A loss in the last 90 seconds is passed over, because the team had no full time to
        // answer it.
        if (!event.is("ELITE_MONSTER_KILL") || event.objective() == Objective::none ||
            match.killing_team(event) != match.other_team || event.at_ms + within_ms > match.duration_ms)
            continue;
        ++losses;
        answered += is_answered(match, event, within_ms);
    }
    out.add("resource_trade", answered, losses);
}

}

void measure_jungler(const MatchFacts& match, Measurements& out) {
    measure_route(match, out);
    if (match.is_complete) measure_ganks(match, out);
}

void measure_wards(const MatchFacts& match, Measurements& out) {
    constexpr std::int64_t before_ms = 90'000;
    if (match.role != support) return;
    // Without these events a count of zero would say nothing about the player, so all four items
    // are marked missing.
    if (!match.is_complete || !match.has("WARD_PLACED") || !match.has("WARD_KILL")) {
        for (const char* item : {"ward_place", "ward_clear", "ward_control", "pre_ward"})
            out.missing(item, match.events.empty() ? NotMeasured::no_frame : NotMeasured::incomplete);
    } else {
        const auto spawns = match.objective_spawns();
        int placed = 0, cleared = 0, control = 0, prepared = 0;
        for (const MatchEvent& event : match.events) {
            const bool is_placed = event.is("WARD_PLACED") && json_integer(event.told["creatorId"]) == match.own_id;
            const bool is_cleared = event.is("WARD_KILL") && json_integer(event.told["killerId"]) == match.own_id;
            if (!is_placed && !is_cleared) continue;
            const bool is_in_time = std::ranges::any_of(
                spawns, [&](std::int64_t spawn) { return event.at_ms <= spawn && spawn <= event.at_ms + before_ms; });
            // Each ward goes to one count only, and being in time comes first: a control ward
            // placed 60 seconds before a spawn is prepared, not control.
            ++(is_in_time                                 ? prepared
               : is_cleared                               ? cleared
               : event.told["wardType"] == "CONTROL_WARD" ? control
                                                          : placed);
        }
        const auto a_minute = [&](int count) { return count * 60'000.0 / static_cast<double>(match.duration_ms); };
        out.add("ward_place", a_minute(placed));
        out.add("ward_clear", a_minute(cleared));
        out.add("ward_control", a_minute(control));
        if (!spawns.empty()) out.add("pre_ward", prepared / static_cast<double>(spawns.size()), spawns.size());
    }
    // Where the game itself told how much he did for the team's view
    constexpr std::int64_t first_ms = 60'000, last_ms = 10'000;
    const auto knows = [](const LiveSample& sample) { return sample.ward_score.has_value(); };
    // A record that began after the first minute, or stopped more than 10 seconds before the end,
    // would cover just a part of the match and gives no figure.
    const auto first = std::ranges::find_if(
        match.samples, [&](const LiveSample& sample) { return sample.at_ms <= first_ms && knows(sample); });
    const LiveSample* last = nullptr;
    for (const LiveSample& sample : match.samples)
        if (sample.at_ms + last_ms >= match.duration_ms && knows(sample)) last = &sample;
    if (first != match.samples.end() && last && *last->ward_score >= *first->ward_score)
        out.add("vision_alt", {.value = *last->ward_score - *first->ward_score, .source = Measurements::seen});
}

void measure_risks(const MatchFacts& match, Measurements& out) {
    constexpr std::int64_t before_ms = 60'000;
    if (!match.is_complete) return;
    const auto spawns = match.objective_spawns();
    const auto enemy_jungler = match.who.participant_with(match.other_team, jungle);
    int risky = 0;
    std::size_t deaths = 0;
    for (const MatchEvent& kill : match.kills) {
        if (json_integer(kill.told["victimId"]) != match.own_id) continue;
        ++deaths;
        const bool misses_objective = std::ranges::any_of(
            spawns, [&](std::int64_t spawn) { return kill.at_ms < spawn && spawn <= kill.at_ms + before_ms; });
        const bool was_ganked = kill.at_ms <= laning_ends_ms && enemy_jungler &&
                                kill.killers().contains(*enemy_jungler) && is_in_lane(kill);
        risky += misses_objective || was_ganked;
    }
    // A death counts once, also when both reasons hold. Without a death this is 0 out of 1, so
    // there is still something to divide by.
    out.add("risk_tags", risky, std::max<std::size_t>(deaths, 1));
    if (match.role == jungle) measure_exchanges(match, out);
}

}
