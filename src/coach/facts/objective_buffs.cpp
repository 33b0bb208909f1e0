#include "coach/facts/objective_buffs.hpp"
#include <algorithm>
#include <cmath>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_names.hpp"

namespace tarnivel::coach {

namespace {

constexpr double baron_lasts = 180, elder_lasts = 150;
constexpr int soul_dragons = 4;  // dragons; the next one is an elder

bool is_kill(std::string_view event) {
    return event == "BaronKill" || event == "DragonKill" || event == "ChampionKill";
}

std::optional<double> event_time(const Json& event) {
    const auto time = event["EventTime"].as_f64();
    return time && *time >= 0 ? time : std::nullopt;
}

std::optional<std::size_t> resolve_player_by_name(std::span<const Json> players, const Json& name) {
    const Json* player = find_player_by_name(trim(text_of(name)), players);
    return player ? std::optional(static_cast<std::size_t>(player - players.data())) : std::nullopt;
}

class KillReplay {
public:
    KillReplay(std::span<const Json> players, std::string_view own_team) : players_(players), own_team_(own_team) {}

    void add(const Json& event) {
        const double time = *event_time(event);
        const std::string_view name = text_of(event["EventName"]);
        if (!seen_.insert(identity(event)).second) return;
        const auto killer = resolve_player_by_name(players_, event["KillerName"]);
        if (killer) state_.participation[*killer].push_back(time);
        for (const Json& assister : event["Assisters"].items())
            if (const auto index = resolve_player_by_name(players_, assister))
                state_.participation[*index].push_back(time);
        if (name == "ChampionKill")
            note_death(event, time);
        else
            credit(event, time, killer);
    }

    OfficialBuffState take() { return std::move(state_); }

private:
    static std::string identity(const Json& event) {
        return event["EventID"].is_integer()
                   ? fmt::format("{} {}", event["EventName"].to_text(), event["EventID"].to_text())
                   : event.to_text();
    }

    void note_death(const Json& event, double time) {
        if (const auto victim = resolve_player_by_name(players_, event["VictimName"]))
            state_.deaths[*victim].push_back(time);
        else
            state_.unresolved_deaths.push_back(time);
    }

    bool is_elder(const Json& event) const {
        if (text_of(event["EventName"]) != "DragonKill") return false;
        const Json& type = event["DragonType"];
        return type.is_null() ? std::max(state_.allies.dragons, state_.enemies.dragons) >= soul_dragons
                              : ascii_equal(text_of(type), "elder");
    }

    void credit(const Json& event, double time, std::optional<std::size_t> killer) {
        const std::string_view name = text_of(event["EventName"]);
        const std::string_view team = killer ? text_of(players_[*killer]["team"]) : std::string_view();
        const bool elder = is_elder(event), is_plain_dragon = name == "DragonKill" && !elder;
        if (!is_side(team)) {
            state_.reasons.push_back(fmt::format("official_buff_killer:{}:{}", name, time));
            state_.dragons_complete &= !is_plain_dragon;
            return;
        }
        OfficialBuffState::OfSide& side = team == own_team_ ? state_.allies : state_.enemies;
        if (is_plain_dragon)
            ++side.dragons;
        else
            side.buffs.push_back({elder ? "elder" : "baron", time, time + (elder ? elder_lasts : baron_lasts)});
    }

    std::span<const Json> players_;
    std::string_view own_team_;
    std::set<std::string> seen_;
    OfficialBuffState state_;
};

// Why it can't be said that a living player has carried the buff all along; empty when he has, "lost" when he hasn't.
std::string refusal(const OfficialBuffState& state, const OfficialBuffState::TimedBuff& buff,
                    const Attendee& attendee) {
    auto times = [&](const auto& by_player) {
        const auto found = by_player.find(attendee.index);
        return found == by_player.end() ? std::vector<double>() : found->second;
    };
    const std::vector<double> deaths = times(state.deaths);
    auto since_start = [&](double time) { return time >= buff.start; };
    if (std::ranges::any_of(deaths, since_start)) return "lost";
    if (std::ranges::any_of(state.unresolved_deaths, since_start))
        return fmt::format("buff_death_identity:{}:{}", attendee.index, buff.name);
    if (deaths.empty()) return {};
    // Who had died before may still have been dead then, unless he has done something since.
    const double last_death = std::ranges::max(deaths);
    const bool was_back = std::ranges::any_of(times(state.participation),
                                              [&](double time) { return time > last_death && time <= buff.start; });
    return was_back ? "" : fmt::format("buff_life_at_acquisition:{}:{}", attendee.index, buff.name);
}

}

std::string_view side_word(FightSide side) { return side == FightSide::ally ? "ally" : "enemy"; }

Result<OfficialBuffState> collect_official_buff_state(const Json& snapshot, std::string_view own_team,
                                                      double game_time) {
    if (!snapshot["events"]["Events"].is_array()) return fail("official_buff_events");
    if (!std::isfinite(game_time) || game_time < 0) return fail("buff_game_time");
    std::vector<const Json*> kills;
    for (const Json& event : snapshot_events(snapshot)) {
        if (!is_kill(text_of(event["EventName"]))) continue;
        const auto time = event_time(event);
        if (!time) return fail(fmt::format("official_buff_event_time:{}", event["EventID"].to_text()));
        if (*time <= game_time) kills.push_back(&event);
    }
    std::ranges::stable_sort(kills, {}, [](const Json* event) { return *event_time(*event); });
    KillReplay replay(snapshot_all_players(snapshot), own_team);
    for (const Json* kill : kills) replay.add(*kill);
    return replay.take();
}

BuffHolder side_holds_active_buff(const OfficialBuffState& state, FightSide side, std::span<const Attendee> attendees,
                                  double game_time, std::string_view only) {
    BuffHolder holder;
    for (const OfficialBuffState::TimedBuff& buff : state.of(side).buffs) {
        if (buff.end <= game_time || (!only.empty() && buff.name != only)) continue;
        for (const Attendee& attendee : attendees) {
            const auto dead = (*attendee.player)["isDead"].as_bool();
            if (!dead) holder.reasons.push_back(fmt::format("buff_current_life:{}", attendee.index));
            if (dead != false) continue;
            std::string reason = refusal(state, buff, attendee);
            if (reason.empty()) {
                holder.index = attendee.index;
                holder.buff = buff.name;
                return holder;
            }
            if (reason != "lost") holder.reasons.push_back(std::move(reason));
        }
    }
    return holder;
}

std::optional<int> BuffCounts::soul() const {
    return dragons ? std::optional(*dragons >= soul_dragons ? 1 : 0) : std::nullopt;
}

BuffCounts count_buff_holders(const OfficialBuffState& state, FightSide side, std::span<const Attendee> players,
                              double game_time) {
    const auto count = [&](std::string_view buff) -> std::optional<int> {
        int holders = 0;
        for (const Attendee& player : players) {
            const BuffHolder holder = side_holds_active_buff(state, side, {&player, 1}, game_time, buff);
            if (!holder.index && !holder.reasons.empty()) return {};
            holders += holder.index.has_value();
        }
        return holders;
    };
    return {count("baron"), count("elder"),
            state.dragons_complete ? std::optional(state.of(side).dragons) : std::nullopt};
}

std::optional<TeamBuffs> team_buffs_at(const Json& snapshot, double game_time) {
    const auto state = collect_official_buff_state(snapshot, "ORDER", game_time);
    const auto players = snapshot_all_players(snapshot);
    std::array<std::vector<Attendee>, 2> teams;
    for (std::size_t i = 0; i < players.size(); ++i)
        if (const std::string_view team = text_of(players[i]["team"]); is_side(team))
            teams[team == "CHAOS"].push_back({i, &players[i]});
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
    for (const Json& event : snapshot_events(snapshot)) {
        const auto time = event_time(event);
        if (!time || *time > game_time || resolve_player_by_name(players, event["KillerName"])) continue;
        if (text_of(event["EventName"]) == "BaronKill" && game_time - *time < baron_lasts) buffs.baron = {};
        if (text_of(event["EventName"]) == "DragonKill" && ascii_equal(text_of(event["DragonType"]), "elder") &&
            game_time - *time < elder_lasts)
            buffs.elder = {};
    }
    return buffs;
}

}
