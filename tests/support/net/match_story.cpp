#include "support/net/match_story.hpp"
#include <algorithm>
#include "support/net/scripted_game.hpp"

namespace tarnivel::test {

namespace {

struct Role {
    const char *position, *ally, *enemy;
    int ally_id, enemy_id;
};
constexpr Role roles[] = {{"TOP", "Garen", "Darius", 86, 122},
                          {"JUNGLE", "Vi", "LeeSin", 254, 64},
                          {"MIDDLE", "Ahri", "Syndra", 103, 134},
                          {"BOTTOM", "Jinx", "Caitlyn", 222, 51},
                          {"UTILITY", "Thresh", "Nautilus", 412, 111}};
constexpr std::string_view me = "Tester";  // the League client's player, in the middle

struct Event {
    double time;
    const char *name, *killer, *victim;
};
constexpr Event story[] = {{0, "GameStart", "", ""},
                           {65, "MinionsSpawning", "", ""},
                           {185, "ChampionKill", "LeeSin", "Garen"},
                           {250, "ChampionKill", "Tester", "Syndra"},
                           {325, "DragonKill", "LeeSin", ""},
                           {410, "ChampionKill", "Caitlyn", "Thresh"},
                           {480, "ChampionKill", "Vi", "Darius"},
                           {545, "ChampionKill", "Syndra", "Tester"},
                           {630, "DragonKill", "Vi", ""},
                           {700, "TurretKilled", "Jinx", ""},
                           {780, "ChampionKill", "Tester", "LeeSin"},
                           {850, "HeraldKill", "Vi", ""}};
constexpr double death_lasts = 20;

Json events_until(double game_time) {
    Json events = Json::array();
    int id = 0;
    for (const Event& event : story) {
        if (event.time > game_time) break;
        Json told = Json::object({{"EventID", id++}, {"EventName", event.name}, {"EventTime", event.time}});
        if (*event.killer) told.set("KillerName", event.killer);
        if (*event.victim) told.set("VictimName", event.victim);
        if (event.name == std::string_view("DragonKill")) told.set("DragonType", "Fire");
        events.push(std::move(told));
    }
    return events;
}

Json player_at(double time, std::string_view name, const char* champion, const char* team, const char* position) {
    Json player = scripted_player(name, champion, team, position);
    int kills = 0, deaths = 0;
    double dead_for = 0;
    for (const Event& event : story) {
        if (event.time > time) break;
        kills += name == event.killer && *event.victim;
        if (name != event.victim) continue;
        ++deaths;
        dead_for = event.time + death_lasts - time;
    }
    player.set("level", std::min(18, 1 + static_cast<int>(time / 75)));
    player.set("isDead", dead_for > 0);
    player.set("respawnTimer", std::max(dead_for, 0.0));
    Json& scores = player.member("scores");
    scores.set("kills", kills);
    scores.set("deaths", deaths);
    scores.set("creepScore", static_cast<int>(std::max(0.0, time - 65) / 9));
    return player;
}

}

Json story_draft() {
    Json own = Json::array(), other = Json::array();
    int cell = 0;
    for (const Role& role : roles) {
        own.push(Json::object({{"cellId", cell}, {"championId", role.ally_id}, {"assignedPosition", role.position}}));
        other.push(Json::object({{"cellId", cell + 5}, {"championId", role.enemy_id}}));
        ++cell;
    }
    return Json::object({{"gameId", 7001},
                         {"queueId", 420},
                         {"localPlayerCellId", 2},
                         {"myTeam", std::move(own)},
                         {"theirTeam", std::move(other)},
                         {"actions", Json::array()}});
}

Json story_session() {
    return Json::object(
        {{"phase", "InProgress"},
         {"map", Json::object({{"id", 11}})},
         {"gameData", Json::object({{"gameId", 7001},
                                    {"queue", Json::object({{"id", 420}, {"mapId", 11}, {"gameMode", "CLASSIC"}})}})}});
}

Json story_at(double game_time) {
    Json players = Json::array();
    for (const Role& role : roles) {
        const bool is_me = role.position == std::string_view("MIDDLE");
        players.push(player_at(game_time, is_me ? me : role.ally, role.ally, "ORDER", role.position));
    }
    for (const Role& role : roles) players.push(player_at(game_time, role.enemy, role.enemy, "CHAOS", role.position));
    const double health = 600 + game_time / 2, pool = 400 + game_time / 3;
    return Json::object({{"activePlayer", Json::object({{"riotId", "Tester#EUW"},
                                                        {"summonerName", "Tester#EUW"},
                                                        {"level", std::as_const(players).items()[2]["level"]},
                                                        {"currentGold", 500 + game_time * 1.5 -
                                                                            1300 * static_cast<int>(game_time / 400)},
                                                        {"championStats", Json::object({{"currentHealth", health * 0.8},
                                                                                        {"maxHealth", health},
                                                                                        {"resourceType", "MANA"},
                                                                                        {"resourceValue", pool * 0.6},
                                                                                        {"resourceMax", pool}})}})},
                         {"allPlayers", std::move(players)},
                         {"events", Json::object({{"Events", events_until(game_time)}})},
                         {"gameData", Json::object({{"gameMode", "CLASSIC"},
                                                    {"gameTime", game_time},
                                                    {"mapName", "Map11"},
                                                    {"mapNumber", 11},
                                                    {"mapTerrain", "Default"}})}});
}

}
