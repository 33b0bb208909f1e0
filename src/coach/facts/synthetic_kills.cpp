#include "coach/facts/synthetic_kills.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/facts/participant_index.hpp"

namespace tarnivel::coach {

namespace {

using Player = Scoreboard::value_type;

std::optional<double> live_game_time(const Json& snapshot) {
    const Json& game = snapshot["gameData"];
    return json_first_number({game["gameTime"], game["game_time"], snapshot["gameTime"], snapshot["game_time"]});
}

// The kills between two scoreboards. Who killed whom isn't told: the player comes first, then whoever has a kill more.
class ScoreboardChange {
public:
    ScoreboardChange(const Scoreboard& before, const Scoreboard& now, const Player& me, std::string_view own_team)
        : before_(before), now_(now), me_(me), own_team_(own_team) {
        for (const Player& player : now)
            if (const std::int64_t rise = rise_of(player, &ScoreboardStats::kills); rise > 0)
                (is_ally(player) ? allies_ : enemies_).push_back({&player, rise});
    }

    std::vector<Json> kills(double time) {
        std::int64_t assists = rise_of(me_, &ScoreboardStats::assists);
        const bool has_killed = rise_of(me_, &ScoreboardStats::kills) > 0;
        std::vector<Json> events;
        for (const Player& victim : now_) {
            if (is_ally(victim)) continue;
            for (std::int64_t deaths = rise_of(victim, &ScoreboardStats::deaths); deaths > 0; --deaths) {
                const Player* killer = pick_killer(allies_, has_killed);
                if (!killer) return {};
                const bool has_assisted = killer != &me_ && assists > 0;
                if (has_assisted) --assists;
                events.push_back(event(events.size() + 1, time, *killer, victim, has_assisted));
            }
        }
        for (std::int64_t deaths = rise_of(me_, &ScoreboardStats::deaths); deaths > 0; --deaths) {
            const Player* killer = pick_killer(enemies_, false);
            if (!killer) return {};
            events.push_back(event(events.size() + 1, time, *killer, me_, false));
        }
        return events;
    }

private:
    struct KillGainer {
        const Player* player;
        std::int64_t remaining;  // of the kills that he has more
    };

    bool is_ally(const Player& player) const { return player.second.team == own_team_; }

    std::int64_t rise_of(const Player& player, std::int64_t ScoreboardStats::*count) const {
        const auto earlier = before_.find(player.first);
        return earlier == before_.end() ? 0 : player.second.*count - earlier->second.*count;
    }

    const Player* pick_killer(std::vector<KillGainer>& gainers, bool else_an_ally) {
        auto has_kills = [](const KillGainer& each) { return each.remaining > 0; };
        auto found = std::ranges::find_if(
            gainers, [&](const KillGainer& each) { return has_kills(each) && each.player == &me_; });
        if (found == gainers.end()) found = std::ranges::find_if(gainers, has_kills);
        if (found != gainers.end()) {
            --found->remaining;
            return found->player;
        }
        const auto anyone =
            std::ranges::find_if(now_, [&](const Player& each) { return is_ally(each) == else_an_ally; });
        return anyone == now_.end() ? nullptr : &*anyone;
    }

    Json event(std::size_t number, double time, const Player& killer, const Player& victim, bool assisted) const {
        const std::int64_t moment = rounded_i64(std::round(time * 1000) * 100);
        return Json::object({{"EventID", -saturating_add(moment, static_cast<std::int64_t>(number))},
                             {"EventName", "QuestSyntheticChampionKill"},
                             {"EventTime", time},
                             {"KillerName", killer.second.display_name},
                             {"VictimName", victim.second.display_name},
                             {"Assisters", assisted ? Json::array({me_.second.display_name}) : Json::array()},
                             {"SyntheticSource", "score_diff_fallback"},
                             {"SyntheticReason", "missing_live_client_champion_kill_event"}});
    }

    const Scoreboard& before_;
    const Scoreboard& now_;
    const Player& me_;
    std::string_view own_team_;
    std::vector<KillGainer> allies_, enemies_;
};

std::vector<Json> kills_between(const Scoreboard& before, const Scoreboard& now, const ParticipantIndex& index,
                                double time) {
    const auto me = std::ranges::find_if(
        now, [&](const Player& player) { return index.self_participant_ids.contains(player.first); });
    if (me == now.end()) return {};
    const auto earlier = before.find(me->first);
    const std::string_view team = index.focus_team.empty() ? me->second.team : index.focus_team;
    if (earlier == before.end() || team.empty() || me->second.kills < earlier->second.kills ||
        me->second.assists < earlier->second.assists || me->second.deaths < earlier->second.deaths)
        return {};
    return ScoreboardChange(before, now, *me, team).kills(time);
}

}

Scoreboard scoreboard_stats(const Json& snapshot) {
    Scoreboard found;
    for (const Json& player : snapshot_all_players(snapshot)) {
        std::string id = participant_id(player);
        if (id == unknown_participant) continue;
        const std::string_view name = first_nonempty_text(
            player,
            {"summonerName", "riotId", "riotIdGameName", "localizedChampionName", "championName", "championKey"});
        const Json& scores = player["scores"];
        found[std::move(id)] = {.display_name = std::string(name.empty() ? "Unknown" : name),
                                .team = std::string(text_of(player["team"])),
                                .kills = scores["kills"].as_i64().value_or(0),
                                .assists = scores["assists"].as_i64().value_or(0),
                                .deaths = scores["deaths"].as_i64().value_or(0)};
    }
    return found;
}

std::optional<Json> add_synthetic_champion_kills(const Json& snapshot, const Json& focus_player,
                                                 SyntheticKills& memory) {
    constexpr double most_back = 5;  // that the clock of one match goes
    const auto time = live_game_time(snapshot);
    if (!time) return {};
    if (memory.game_time && *memory.game_time > *time + most_back) memory = {};
    memory.game_time = time;
    const bool game_tells_kills = std::ranges::any_of(snapshot_events(snapshot), [](const Json& event) {
        return json_first_string(event, {"EventName", "eventName"}) == "ChampionKill";
    });
    if (game_tells_kills) {
        memory = {.game_time = time};
        return {};
    }

    const Scoreboard before = std::exchange(memory.scoreboard, scoreboard_stats(snapshot));
    if (!before.empty() && before != memory.scoreboard)
        std::ranges::move(
            kills_between(before, memory.scoreboard, build_participant_index(snapshot, focus_player), *time),
            std::back_inserter(memory.events));
    if (memory.events.empty() || !snapshot["events"]["Events"].is_array()) return {};
    Json completed = snapshot;
    Json& events = completed.member("events").member("Events");
    for (const Json& event : memory.events) events.push(event);
    return completed;
}

}
