/*
 * Measures how the player did in his lane, where possible against the one who holds the same role
 * on the other team, and what a mid or support joined elsewhere. measure_lane is the way in and
 * picks the measures by role. It tests for an opponent once, and the measures of trades,
 * experience and levels rely on that and dereference him unchecked. Results go to out, as figures
 * or as items marked missing with a reason.
 */
#include <algorithm>
#include "base/game/laning.hpp"
#include "base/game/match_fields.hpp"
#include "services/telemetry/growth/measuring.hpp"

// The player against who stood opposite him
namespace tarnivel::telemetry {

namespace {

using enum MatchRole;

void measure_farm(const MatchFacts& match, Measurements& out) {
    constexpr std::int64_t ten_ms = 600'000, most = 200, fewest = 20;
    if (!match.opponent) return out.missing("farm10", NotMeasured::nobody_opposite);
    const Json& frame = match.frame_at(ten_ms);
    const auto own = minions_in(frame, match.own_id), other = minions_in(frame, *match.opponent);
    // The frame is used only when both counts are at most 200 and together reach 20; otherwise the
    // live samples have to answer. With 80 against 70 the value is 80 and extra is 150, the sum of
    // both.
    if (own && other && *own <= most && *other <= most && *own + *other >= fewest)
        return out.add("farm10", {.value = *own, .extra = *own + *other, .at_ms = *json_integer(frame["timestamp"])});
    const auto own_seen = minions_seen_at_ten(match, match.own_id),
               other_seen = minions_seen_at_ten(match, *match.opponent);
    if (!own_seen || !other_seen || *own_seen + *other_seen < fewest)
        return out.missing("farm10", NotMeasured::no_frame);
    out.add("farm10", {.value = *own_seen,
                       .extra = *own_seen + *other_seen,
                       .at_ms = ten_ms,
                       .source = Measurements::reckoned_from_seen});
}

void measure_late_farm(const MatchFacts& match, Measurements& out) {
    constexpr std::int64_t from_ms = laning_ends_ms, shortest_ms = 900'000;
    if (match.duration_ms < shortest_ms) return;
    const auto lane = json_integer(match.stats["totalMinionsKilled"]),
               jungle = json_integer(match.stats["neutralMinionsKilled"]),
               before = minions_in(match.frame_at(from_ms), match.own_id);
    // The final counts come from the stats and the earlier one from a frame. When the total is
    // lower than what was already there, the two don't fit together and no figure is given.
    if (!lane || !jungle || !before || *lane + *jungle < *before) return;
    // With 180 in all, 100 of them before and 20 minutes left, this is 80 / 20 = 4 a minute.
    out.add("late_cs",
            static_cast<double>(*lane + *jungle - *before) * 60'000 / static_cast<double>(match.duration_ms - from_ms));
}

// Who had a part in a death, also without getting the kill: whoever did damage for or against the other team
std::set<std::int64_t> involved_in(const MatchEvent& kill, std::int64_t victim, const MatchBinding& who) {
    // Damage by the victim's own team is passed over below. An id that isn't in the roster has no
    // team, so it differs from the team of a known victim and is kept.
    std::set<std::int64_t> involved = kill.killers();
    for (const char* key : {"victimDamageReceived", "victimDamageBy"})
        for (const Json& damage : kill.told[key].items())
            if (const auto id = positive(json_integer(damage["participantId"]));
                id && who.team_of(*id) != who.team_of(victim))
                involved.insert(*id);
    return involved;
}

// Fights that only the lane's own players had
void measure_trades(const MatchFacts& match, Measurements& out) {
    // The bottom lane is played in pairs, so both partners belong to a side there, and without a
    // known partner on each side nothing can be measured. Its time also starts and ends earlier or
    // later than that of the single lanes.
    const bool is_duo = match.role == adc || match.role == support;
    const std::string_view lane = is_duo ? "bot" : match.role == top ? "top" : "mid";
    const std::int64_t from_ms = is_duo ? 150'000 : 180'000, until_ms = is_duo ? 600'000 : laning_ends_ms;
    std::set<std::int64_t> ours = {match.own_id}, theirs = {*match.opponent};
    if (is_duo) {
        const MatchRole partner = match.role == adc ? support : adc;
        const auto own = match.who.participant_with(match.own_team, partner),
                   other = match.who.participant_with(match.other_team, partner);
        if (!own || !other) return out.missing("trade", NotMeasured::nobody_opposite);
        ours.insert(*own);
        theirs.insert(*other);
    }
    std::size_t kills = 0;
    int balance = 0;
    for (const MatchEvent& kill : match.kills) {
        const auto victim = json_integer(kill.told["victimId"]), killer = json_integer(kill.told["killerId"]);
        if (kill.at_ms < from_ms || kill.at_ms > until_ms || kill.area() != lane || !victim || kill.killers().empty())
            continue;
        const auto involved = involved_in(kill, *victim, match.who);
        const auto team = killer ? match.who.team_of(*killer) : std::nullopt;
        // True when everybody involved stands on this side. A jungler who did damage makes it
        // false, and the kill counts for neither side. Both sets are sorted, which
        // std::ranges::includes needs.
        const auto only = [&](const std::set<std::int64_t>& side) { return std::ranges::includes(side, involved); };
        // The killer has to be a player of the winning side. A killer without a team in the roster
        // makes it neither won nor lost, even if the opponent did damage.
        const bool won = theirs.contains(*victim) && only(ours) && team == match.own_team;
        const bool lost = ours.contains(*victim) && only(theirs) && team == match.other_team;
        kills += won || lost;
        balance += int(won) - int(lost);
    }
    if (!kills) return out.missing("trade", NotMeasured::no_kill);
    out.add("trade", balance, kills);
}

void measure_experience(const MatchFacts& match, Measurements& out) {
    const Json& frame = match.frame_at(match.role == adc ? 480'000 : 600'000);
    const auto own = json_integer(participant_frame(frame, match.own_id)["xp"]),
               other = json_integer(participant_frame(frame, *match.opponent)["xp"]);
    if (own && other) out.add("xp10", static_cast<double>(*own - *other));
}

std::optional<std::int64_t> level_reached(const MatchFacts& match, std::int64_t participant, std::int64_t level) {
    for (const MatchEvent& event : match.events)
        if (event.is("LEVEL_UP") && json_integer(event.told["participantId"]) == participant &&
            json_integer(event.told["level"]) == level)
            return event.at_ms;
    return {};
}

// A support is measured by level 2 alone, in seconds of lead: reached at 90 s against 95 s gives
// 5. The others get their share of the races: levels 2 and 3 won and 6 at the same time give 2.5 /
// 3 = 0.83. A level that one of the two didn't reach is no race and doesn't lower the average.
void measure_levels(const MatchFacts& match, Measurements& out) {
    double score = 0;
    std::size_t levels = 0;
    for (const std::int64_t level : {2, 3, 6}) {
        if (match.role == support && level > 2) break;
        const auto own = level_reached(match, match.own_id, level),
                   other = level_reached(match, *match.opponent, level);
        if (!own || !other) continue;
        ++levels;
        if (match.role == support)
            score += static_cast<double>(*other - *own) / 1000;
        else
            score += *own < *other ? 1 : *own == *other ? 0.5 : 0;
    }
    if (levels) out.add("level_race", score / static_cast<double>(levels), levels);
}

void measure_roaming(const MatchFacts& match, Measurements& out) {
    constexpr std::int64_t from_ms = 180'000, until_ms = laning_ends_ms;
    const std::string_view own_lane = match.role == mid ? "mid" : "bot";
    int elsewhere = 0;
    for (const MatchEvent& event : match.events) {
        if (!one_of(event.told["type"], {"CHAMPION_KILL", "ELITE_MONSTER_KILL", "TURRET_PLATE_DESTROYED"}) ||
            event.at_ms < from_ms || event.at_ms > until_ms || !match.took_part(event))
            continue;
        const std::string_view area = event.area();
        // An event without a known area could have been in the own lane or elsewhere, so the whole
        // figure is given up rather than told too low.
        if (area.empty()) return;
        elsewhere += area != own_lane && one_of(area, {"top", "mid", "bot", "river"});
    }
    out.add("roam_gain", elsewhere);
}

}

// measure_farm marks its own item missing when there is no opponent, therefore it stands outside
// of the test below. Late farm and roaming look at the player alone and need none.
void measure_lane(const MatchFacts& match, Measurements& out) {
    if (one_of(match.role, {top, mid, adc})) {
        measure_farm(match, out);
        measure_late_farm(match, out);
    }
    if (match.opponent) {
        if (match.role != jungle) measure_trades(match, out);
        measure_experience(match, out);
        if (one_of(match.role, {top, mid, support})) measure_levels(match, out);
        if (match.role == jungle) measure_jungler(match, out);
    } else {
        for (const char* item : {"trade", "xp10", "level_race", "jungle_route"})
            out.missing(item, NotMeasured::nobody_opposite);
    }
    if (one_of(match.role, {mid, support}) && match.is_complete) measure_roaming(match, out);
}

}
