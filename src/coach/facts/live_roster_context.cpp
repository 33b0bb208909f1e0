#include "coach/facts/live_roster_context.hpp"
#include <algorithm>
#include <map>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_lookup.hpp"

namespace tarnivel::coach {

namespace {

using TeamsByName = std::map<std::string, std::string_view>;

// Events name players in one way or another; the first player with a name has it.
TeamsByName teams_by_name(const Json& snapshot) {
    TeamsByName teams;
    for (const Json& player : snapshot_all_players(snapshot)) {
        const std::string_view team = player["team"].as_text().value_or("");
        if (team.empty()) continue;
        for (const char* key : {"summonerName", "riotId", "riotIdGameName", "championName", "rawChampionName"})
            if (std::string name = riot_id_game_name(player[key].as_text().value_or("")); !name.empty())
                teams.try_emplace(std::move(name), team);
    }
    return teams;
}

LiveRosterContext::Kills* kills_of(LiveRosterContext& context, std::string_view event) {
    if (event == "DragonKill") return &context.dragons;
    if (event == "BaronKill") return &context.barons;
    if (event == "HeraldKill" || event == "RiftHeraldKill") return &context.heralds;
    if (event == "HordeKill" || event == "VoidgrubKill" || event == "VoidMonsterKill") return &context.grubs;
    return nullptr;
}

}

double LiveRosterContext::next_dragon_sec() const {
    constexpr std::uint64_t soul = 4;
    constexpr double first = 300, usual = 300, elder = 360;
    if (!dragons.last) return first;
    return *dragons.last + (std::max(own_dragons, other_dragons) >= soul ? elder : usual);
}

ObjectiveCounters LiveRosterContext::counters() const {
    auto number = [](std::uint64_t count) { return static_cast<std::int64_t>(count); };
    return {.dragon_kills = number(dragons.count),
            .ally_dragon_kills = number(own_dragons),
            .enemy_dragon_kills = number(other_dragons),
            .baron_kills = number(barons.count),
            .herald_kills = number(heralds.count),
            .void_monster_kills = number(grubs.count)};
}

LiveRosterContext build_live_roster_context(const Json& snapshot, const Json& player) {
    LiveRosterContext context;
    const std::string_view own_team = player["team"].as_text().value_or("");
    const TeamsByName teams = teams_by_name(snapshot);
    for (const Json& event : snapshot_events(snapshot)) {
        LiveRosterContext::Kills* kills = kills_of(context, json_first_string(event, {"EventName", "eventName"}));
        if (!kills) continue;
        ++kills->count;
        if (auto time = json_first_number({event["EventTime"], event["eventTime"]}))
            kills->last = std::max(kills->last.value_or(*time), *time);

        if (kills != &context.dragons || own_team.empty()) continue;
        const auto killer =
            teams.find(riot_id_game_name(json_first_string(event, {"KillerName", "killerName", "Killer", "killer"})));
        if (killer != teams.end()) ++(killer->second == own_team ? context.own_dragons : context.other_dragons);
    }
    return context;
}

}
