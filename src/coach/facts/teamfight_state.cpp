#include "coach/facts/teamfight_state.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/patch_version.hpp"
#include "base/game/player_lookup.hpp"

namespace tarnivel::coach {

namespace {

constexpr double longest_step = 3;  // seconds between two snapshots that belong together
constexpr std::uint64_t longest_step_ms = 3000;

struct BuffKind {
    std::string_view objective;  // empty for every other event
    double lasts = 0;
};
BuffKind buff_of(const Json& event) {
    const std::string_view name = text_of(event["EventName"]);
    if (name == "BaronKill") return {"baron", 180};
    auto is_elder = [&](const char* field) { return ascii_equal(trim(text_of(event[field])), "elder"); };
    if (name == "DragonKill" && (is_elder("DragonType") || is_elder("Type"))) return {"elder", 150};
    return {};
}

struct TimedEvent {
    double time;
    const Json* event;
};
std::vector<TimedEvent> events_until(const Json& snapshot, double game_time) {
    std::vector<TimedEvent> events;
    for (const Json& event : snapshot_events(snapshot))
        if (const auto time = event["EventTime"].as_f64(); time >= 0.0 && time <= game_time)
            events.push_back({*time, &event});
    std::ranges::stable_sort(events, {}, &TimedEvent::time);
    return events;
}

// Earlier deaths have taken away what they could.
double deaths_matter_since(const TeamfightFactsState& state) {
    double since = state.last_game_time.value_or(0);
    for (const auto& [_, buff] : state.objective_buffs)
        if (std::ranges::any_of(buff.holders, [](const auto& holder) { return holder.second == "held"; }))
            since = std::min(since, buff.event_time);
    return since;
}

// One snapshot after another
class RosterStep {
public:
    RosterStep(const TeamfightFactsState& state, const Json& snapshot, double game_time, std::uint64_t now_ms)
        : before_(state.roster),
          now_(snapshot_all_players(snapshot)),
          last_time_(state.last_game_time),
          time_(game_time),
          events_(events_until(snapshot, game_time)) {
        is_continuous_ = state.events_seen && snapshot["events"]["Events"].is_array() && last_time_ &&
                         time_ - *last_time_ <= longest_step &&
                         ms_since(state.updated_at_ms, now_ms) <= longest_step_ms && before_.is_complete_roster() &&
                         now_.is_complete_roster() && now_.has_all_of(before_);
        const double since = deaths_matter_since(state);
        for (const auto& [time, event] : events_)
            if (time >= since && text_of((*event)["EventName"]) == "ChampionKill")
                if (const Json* victim = now_.find_unique_player(text_of((*event)["VictimName"])))
                    deaths_.push_back({time, victim});
    }

    bool is_continuous() const { return is_continuous_; }
    const MatchRoster& roster() const { return now_; }

    void update_buffs(TeamfightFactsState& state) const {
        if (!is_continuous_)
            for (auto& [_, buff] : state.objective_buffs)
                for (auto& [key, status] : buff.holders) status = "unknown";
        for (const TimedEvent& event : events_) take(state, event);
        for (auto& [taken, buff] : state.objective_buffs) note_losses(buff, taken.second);
    }

private:
    struct Death {
        double time;
        const Json* victim;
    };

    void take(TeamfightFactsState& state, const TimedEvent& taken) const {
        const auto& [at, event] = taken;
        const BuffKind kind = buff_of(*event);
        if (kind.objective.empty()) return;
        const Json* killer = now_.find_unique_player(text_of((*event)["KillerName"]));
        const std::string_view team = killer ? text_of((*killer)["team"]) : "";
        if (!is_side(team)) return;
        const std::pair key{kind.objective, team == "ORDER" ? std::string_view("ORDER") : "CHAOS"};
        const auto known = state.objective_buffs.find(key);
        if (known != state.objective_buffs.end() && known->second.event_time >= at) return;

        ObjectiveBuffEntry buff{.event_time = at, .expires_at = at + kind.lasts};
        for (const MatchRoster::Player& player : now_.players())
            if (player.key && player.team() == team) buff.holders.emplace(*player.key, status_at_take(player, at));
        state.objective_buffs.insert_or_assign(key, std::move(buff));
    }

    // Only who was alive got it. Whoever died or came back just then may have missed it.
    std::string_view status_at_take(const MatchRoster::Player& player, double at) const {
        const bool is_recent = is_continuous_ && at > *last_time_ && time_ - at <= longest_step;
        const Json* earlier = before_.by_key(*player.key);
        if (!is_recent || !earlier) return "unknown";
        const bool is_dead = (*player.record)["isDead"].as_bool() == true;
        const auto was_dead = (*earlier)["isDead"].as_bool();
        const bool died_before = std::ranges::any_of(deaths_, [&](const Death& death) {
            return death.victim == player.record && death.time > *last_time_ && death.time <= at;
        });
        if (died_before || was_dead == true) return is_dead ? "not_granted" : "unknown";
        return was_dead ? "held" : "unknown";
    }

    void note_losses(ObjectiveBuffEntry& buff, std::string_view team) const {
        for (const MatchRoster::Player& player : now_.players()) {
            if (!player.key || player.team() != team) continue;
            const auto is_dead = (*player.record)["isDead"].as_bool();
            if (!is_dead) {
                buff.holders[*player.key] = "unknown";
                continue;
            }
            const auto holder = buff.holders.find(*player.key);
            if (holder != buff.holders.end() && holder->second == "held" &&
                (*is_dead || has_died(player, buff.event_time)))
                holder->second = "lost_on_death";
        }
    }

    bool has_died(const MatchRoster::Player& player, double since) const {
        const Json* earlier = before_.by_key(*player.key);
        const auto count = (*player.record)["scores"]["deaths"].as_u64();
        const auto count_before = earlier ? (*earlier)["scores"]["deaths"].as_u64() : std::nullopt;
        return (count && count_before && *count > *count_before) ||
               std::ranges::any_of(
                   deaths_, [&](const Death& death) { return death.victim == player.record && death.time >= since; });
    }

    MatchRoster before_, now_;
    std::optional<double> last_time_;
    double time_;
    std::vector<TimedEvent> events_;  // in order
    std::vector<Death> deaths_;
    bool is_continuous_ = false;
};

}

void build_teamfight_roster(TeamfightFactsState& state, std::string_view game_id, const Json& snapshot,
                            const Json& client_context, const Json& game_version, std::uint64_t now_ms) {
    const auto time = snapshot_game_time(snapshot);
    if (game_id.empty() || !time || !std::isfinite(*time) || *time < 0) {
        state = {};
        return;
    }
    if (state.game_id != game_id || state.last_game_time > *time) state = {.game_id = std::string(game_id)};
    if (state.last_game_time == *time) return;

    const RosterStep step(state, snapshot, *time, now_ms);
    update_inventory_changes(state.inventory_changes, step.roster(), *time, step.is_continuous());
    step.update_buffs(state);

    const Json& player = active_player_json(snapshot);
    const std::string_view team = text_of(player["team"]);
    state.player_key = teamfight_player_key(player);
    state.focus_team = is_side(team) ? team : "";
    state.active_player = snapshot["activePlayer"];
    state.game_data = snapshot["gameData"];
    state.lanes = Json::object();
    for (const char* lanes : {"myLaneAssignments", "enemyLaneAssignments", "laneCorrections"})
        state.lanes.set(lanes, client_context[lanes]);
    state.game_version = game_version;
    state.game_patch = game_patch_version(snapshot, state.game_version);
    state.events_seen = snapshot["events"]["Events"].is_array();
    state.last_game_time = time;
    state.updated_at_ms = now_ms;
    const auto players = snapshot_all_players(snapshot);
    state.roster.assign(players.begin(), players.end());
}

}
