/*
 * Works out who still carries a baron or elder buff by replaying a match's kills up to a game
 * time. KillReplay sorts them into buffs and dragons by side, and into deaths and signs of
 * activity by player; side_holds_active_buff then checks living players against these. The outcome
 * is a holder, no holder, or reasons why it stays open, and the counting functions turn open cases
 * into empty values. The events must be in order of time, since whether a dragon was an elder can
 * depend on those counted before it.
 */
#include "coach/facts/objective_buffs.hpp"
#include <algorithm>
#include <cmath>
#include "base/game/great_monsters.hpp"
#include "base/game/live_snapshot.hpp"

namespace tarnivel::coach {

namespace {

using Kind = LiveEvent::Kind;

constexpr double baron_lasts = 180, elder_lasts = 150;
using great_monsters::dragons_for_soul;

class KillReplay {
public:
    KillReplay(const LiveMatch& match, Team own_team) : match_(match), own_team_(own_team) {}

    // Everyone with a part in the kill is noted at its time, which refusal later takes as proof
    // that he was alive again after a death.
    void add(const LiveEvent& event) {
        for (const LivePlayer& player : match_.players)
            if (event.has_part(player.place)) state_.participation[player.place].push_back(event.time);
        if (event.kind == Kind::champion_kill)
            note_death(event);
        else
            credit(event);
    }

    OfficialBuffState take() { return std::move(state_); }

private:
    // A death without a known victim could be anyone's, so it later casts doubt on each player who
    // might carry a buff.
    void note_death(const LiveEvent& event) {
        (event.victim ? state_.deaths[*event.victim] : state_.unresolved_deaths).push_back(event.time);
    }

    // Where the event doesn't tell, it is an elder if either side already had enough dragons for
    // the soul. It has to be asked before this dragon is counted.
    bool is_elder(const LiveEvent& event) const {
        return event.kind == Kind::dragon_killed &&
               event.is_elder.value_or(std::max(state_.allies.dragons, state_.enemies.dragons) >= dragons_for_soul);
    }

    void credit(const LiveEvent& event) {
        const LivePlayer* killer = match_.at(event.killer);
        const bool elder = is_elder(event), is_plain_dragon = event.kind == Kind::dragon_killed && !elder;
        if (!killer || killer->team == Team::unknown) {
            state_.reasons.push_back(fmt::format("official_buff_killer:{}:{}",
                                                 event.kind == Kind::baron_killed ? "BaronKill" : "DragonKill",
                                                 event.time));
            // Only a plain dragon leaves the counts incomplete, as barons and elders don't enter
            // them.
            state_.dragons_complete &= !is_plain_dragon;
            return;
        }
        OfficialBuffState::OfSide& side = killer->team == own_team_ ? state_.allies : state_.enemies;
        // A baron taken at 1500 gives a buff until 1680, an elder dragon at 1500 one until 1650. A
        // plain dragon only raises the count.
        if (is_plain_dragon)
            ++side.dragons;
        else
            side.buffs.push_back(
                {elder ? "elder" : "baron", event.time, event.time + (elder ? elder_lasts : baron_lasts)});
    }

    const LiveMatch& match_;
    Team own_team_;
    OfficialBuffState state_;
};

// Why it can't be said that a living player has carried the buff all along; empty when he has, "lost" when he hasn't.
std::string refusal(const OfficialBuffState& state, const OfficialBuffState::TimedBuff& buff, std::size_t player) {
    auto times = [&](const auto& by_player) {
        const auto found = by_player.find(player);
        return found == by_player.end() ? std::vector<double>() : found->second;
    };
    const std::vector<double> deaths = times(state.deaths);
    auto since_start = [&](double time) { return time >= buff.start; };
    // His own known deaths come first: they settle the matter, while a death of nobody known only
    // leaves it open. Dying at the very moment the buff starts counts as losing it.
    if (std::ranges::any_of(deaths, since_start)) return "lost";
    if (std::ranges::any_of(state.unresolved_deaths, since_start))
        return fmt::format("buff_death_identity:{}:{}", player, buff.name);
    if (deaths.empty()) return {};
    // Who had died before may still have been dead then, unless he has done something since.
    const double last_death = std::ranges::max(deaths);
    // With the buff taken at 1500 and a death at 1480, a part in a kill at 1490 shows that he was
    // back. Taking part in the buff's own kill counts as well.
    const bool was_back = std::ranges::any_of(times(state.participation),
                                              [&](double time) { return time > last_death && time <= buff.start; });
    return was_back ? "" : fmt::format("buff_life_at_acquisition:{}:{}", player, buff.name);
}

}

std::string_view side_word(FightSide side) { return side == FightSide::ally ? "ally" : "enemy"; }

Result<OfficialBuffState> collect_official_buff_state(const LiveMatch& match, Team own_team, double game_time) {
    if (!match.tells_events) return fail("official_buff_events");
    if (!std::isfinite(game_time) || game_time < 0) return fail("buff_game_time");
    KillReplay replay(match, own_team);
    for (const LiveEvent& event : match.events) {
        const bool is_kill =
            event.kind == Kind::baron_killed || event.kind == Kind::dragon_killed || event.kind == Kind::champion_kill;
        // Later events are left out, so a past moment can be asked about, too.
        if (is_kill && event.time <= game_time) replay.add(event);
    }
    return replay.take();
}

BuffHolder side_holds_active_buff(const OfficialBuffState& state, FightSide side, Attendees attendees, double game_time,
                                  std::string_view only) {
    BuffHolder holder;
    for (const OfficialBuffState::TimedBuff& buff : state.of(side).buffs) {
        // A buff is over at its end time exactly. An empty name lets both kinds through.
        if (buff.end <= game_time || (!only.empty() && buff.name != only)) continue;
        for (const LivePlayer* attendee : attendees) {
            // Whether someone is dead may be unknown. That leaves a reason behind, while a known
            // death is passed over without one.
            if (!attendee->dead) holder.reasons.push_back(fmt::format("buff_current_life:{}", attendee->place));
            if (attendee->dead != false) continue;
            std::string reason = refusal(state, buff, attendee->place);
            // Reasons from players looked at earlier stay in the result even when a holder is
            // found, so callers must ask for the index first.
            if (reason.empty()) {
                holder.index = attendee->place;
                holder.buff = buff.name;
                return holder;
            }
            if (reason != "lost") holder.reasons.push_back(std::move(reason));
        }
    }
    return holder;
}

std::optional<int> BuffCounts::soul() const {
    return dragons ? std::optional(*dragons >= dragons_for_soul ? 1 : 0) : std::nullopt;
}

BuffCounts count_buff_holders(const OfficialBuffState& state, FightSide side, Attendees players, double game_time) {
    const auto count = [&](std::string_view buff) -> std::optional<int> {
        int holders = 0;
        for (const LivePlayer* player : players) {
            const BuffHolder holder = side_holds_active_buff(state, side, {&player, 1}, game_time, buff);
            // One player who can't be judged makes the whole number unknown, as a count without
            // him could be too low.
            if (!holder.index && !holder.reasons.empty()) return {};
            holders += holder.index.has_value();
        }
        return holders;
    };
    return {count("baron"), count("elder"),
            state.dragons_complete ? std::optional(state.of(side).dragons) : std::nullopt};
}

// ORDER is passed as the own team, so "ally" stands for ORDER and "enemy" for CHAOS. Nothing is
// returned unless both teams have their full number of players.
std::optional<TeamBuffs> team_buffs_at(const LiveMatch& match, double game_time) {
    const auto state = collect_official_buff_state(match, Team::order, game_time);
    std::array<std::vector<const LivePlayer*>, 2> teams;
    for (const Team team : {Team::order, Team::chaos})
        for (const LivePlayer& player : match.of(team)) teams[team == Team::chaos].push_back(&player);
    if (!state || teams[0].size() != team_size || teams[1].size() != team_size) return {};

    TeamBuffs buffs;
    for (const std::size_t team : {0, 1}) {
        const auto holds = [&](std::string_view buff) -> std::optional<bool> {
            const BuffHolder holder = side_holds_active_buff(*state, team == 0 ? FightSide::ally : FightSide::enemy,
                                                             teams[team], game_time, buff);
            if (holder.index) return true;
            return holder.reasons.empty() ? std::optional(false) : std::nullopt;
        };
        buffs.baron[team] = holds("baron");
        buffs.elder[team] = holds("elder");
    }
    // Somebody took one of these, and nobody knows who.
    for (const LiveEvent& event : match.events) {
        // The replay notes such kills only in its own reasons, which side_holds_active_buff
        // doesn't read, so the answer could otherwise be a plain no. Both teams are cleared, for a
        // baron at 1500 until just before 1680.
        if (event.time > game_time || event.killer) continue;
        if (event.kind == Kind::baron_killed && game_time - event.time < baron_lasts) buffs.baron = {};
        if (event.is_elder == true && game_time - event.time < elder_lasts) buffs.elder = {};
    }
    return buffs;
}

}
