/*
 * Tells one fixed match in the documents of the League client and of the running game. Everything
 * comes from a few constant tables: the roles give players and champions, the bans and pick turns
 * give the draft, and the events give kills, deaths and timers. The draft is cut off after a
 * number of steps and the live game at a time, so the same argument gives the same document and a
 * later one carries on from an earlier one.
 */
#include "support/net/match_story.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "support/net/scripted_game.hpp"
#include "support/parsed.hpp"

namespace tarnivel::test {

namespace {

// One lane with the champions of both teams: names for the game's own documents, numbers for the
// client's.
struct Role {
    const char *position, *ally, *enemy;
    int ally_id, enemy_id;
};
// The order matters: a place modulo 5 picks the lane, and own_place and story_at() count on the
// middle being third.
constexpr Role roles[] = {{"TOP", "Garen", "Darius", 86, 122},
                          {"JUNGLE", "Vi", "LeeSin", 254, 64},
                          {"MIDDLE", "Ahri", "Syndra", 103, 134},
                          {"BOTTOM", "Jinx", "Caitlyn", 222, 51},
                          {"UTILITY", "Thresh", "Nautilus", 412, 111}};
constexpr std::string_view me = "Tester";  // the League client's player, in the middle
constexpr int own_place = 2, players_in_match = 10;

// Places 0 to 4 are the own team and 5 to 9 the other. Place 7 gives 7 % 5 = 2, the middle, and
// there champion 134.
const Role& role_of(int place) { return roles[place % 5]; }
int champion_id_of(int place) { return place < 5 ? role_of(place).ally_id : role_of(place).enemy_id; }

// Ten bans at once, of which two players let theirs pass, then the picks in turns. Actions are numbered as they come.
constexpr int bans[] = {238, 157, 0, -1, 555, 121, 53, 141, 350, 517};
// First and last cell of each turn, both included. The six turns cover all ten cells and, with the
// bans and the reveal, make up the eight steps of draft_length.
constexpr int pick_turns[][2] = {{0, 0}, {5, 6}, {1, 2}, {7, 8}, {3, 4}, {9, 9}};

// Steps below the given number are done, the one equal to it is in progress, and later ones are
// still open. With 3, the bans, the reveal and the pick of cell 0 are done while cells 5 and 6 are
// choosing. With 8 nothing is in progress any more.
Json draft_steps(int steps) {
    Json turns = Json::array();
    int id = 0, step = 0;
    // Reads step and turns as they stand at the call, so a turn must be pushed and step raised
    // only after its actions are added. That way pickTurn is the turn's own index: 0 for the bans,
    // 1 for the reveal, 2 for the first pick.
    const auto add = [&](Json& turn, int cell, std::string_view type, int champion) {
        const bool is_done = step < steps;
        turn.push(Json::object({{"id", ++id},
                                {"actorCellId", cell},
                                {"type", type},
                                {"championId", is_done ? champion : 0},
                                {"completed", is_done},
                                {"isInProgress", step == steps},
                                {"isAllyAction", cell >= 0 && cell < players_in_match / 2},
                                {"pickTurn", static_cast<int>(turns.size())}}));
    };
    Json first = Json::array();
    for (int cell = 0; cell < players_in_match; ++cell) add(first, cell, "ban", bans[cell]);
    turns.push(std::move(first));
    ++step;
    Json reveal = Json::array();
    // The reveal belongs to no cell, hence -1, which also keeps it from counting as an ally's
    // action.
    add(reveal, -1, "ten_bans_reveal", 0);
    turns.push(std::move(reveal));
    ++step;
    for (const auto& [from, to] : pick_turns) {
        Json turn = Json::array();
        for (int cell = from; cell <= to; ++cell) add(turn, cell, "pick", champion_id_of(cell));
        turns.push(std::move(turn));
        ++step;
    }
    return turns;
}

// An empty killer or victim means there is none. Neither may be null, as the first character is
// read unchecked.
struct Event {
    double time;
    const char *name, *killer, *victim;
};
// Must stay sorted by time, because both loops over it stop at the first event that is too late.
// Players go by their champion's name here, except the client's own player, who is "Tester".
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

// An event at exactly the given time is included. Numbers follow the table, so an event keeps its
// EventID however far the game has got: at 600 seconds there are eight, 0 to 7.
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

// Scores and the death timer are counted from the events up to this time. The name must be spelled
// as in the table, or the player has no kills and no deaths.
Json player_at(double time, std::string_view name, const char* champion, const char* team, const char* position) {
    Json player = scripted_player(name, champion, team, position);
    int kills = 0, deaths = 0;
    double dead_for = 0;
    for (const Event& event : story) {
        if (event.time > time) break;
        // Only a kill with a victim counts, so a dragon doesn't raise LeeSin's kills.
        kills += name == event.killer && *event.victim;
        if (name != event.victim) continue;
        ++deaths;
        // What is left of the latest death. Tester dies at 545: at 555 that leaves 545 + 20 - 555
        // = 10 seconds, and at 600 it is -35, which means alive with a timer of 0.
        dead_for = event.time + death_lasts - time;
    }
    // A level every 75 seconds, up to 18: at 600 seconds 1 + 8 = 9.
    player.set("level", std::min(18, 1 + static_cast<int>(time / 75)));
    player.set("isDead", dead_for > 0);
    player.set("respawnTimer", std::max(dead_for, 0.0));
    Json& scores = player.member("scores");
    scores.set("kills", kills);
    scores.set("deaths", deaths);
    // Counts from the minions' spawn at 65 seconds, one every 9 seconds: (600 - 65) / 9 gives 59
    // at 600, and 0 before the spawn.
    scores.set("creepScore", static_cast<int>(std::max(0.0, time - 65) / 9));
    return player;
}

}

// The number is the place counted from 1, so place 0 is "friend-1".
std::string story_puuid(int place) { return place == own_place ? "p-1" : fmt::format("friend-{}", place + 1); }

// Everybody starts without a champion, and the finished picks are then carried over from the
// actions, so the teams and the actions can't contradict each other. The other team's puuids,
// positions and spells are left empty, as its players are hidden.
Json story_draft(int steps) {
    Json own = Json::array(), other = Json::array();
    for (int place = 0; place < players_in_match; ++place) {
        const bool is_ally = place < players_in_match / 2;
        Json member = Json::object({{"cellId", place},
                                    {"championId", 0},
                                    {"championPickIntent", 0},
                                    {"assignedPosition", is_ally ? to_lower(role_of(place).position) : ""},
                                    {"team", is_ally ? 1 : 2},
                                    {"puuid", is_ally ? story_puuid(place) : ""},
                                    {"nameVisibilityType", is_ally ? "VISIBLE" : "HIDDEN"},
                                    {"selectedSkinId", 0},
                                    {"spell1Id", is_ally ? 4 : 0},
                                    {"spell2Id", is_ally ? 7 : 0}});
        (is_ally ? own : other).push(std::move(member));
    }
    Json actions = draft_steps(steps);
    for (const Json& turn : std::as_const(actions).items())
        for (const Json& action : turn.items()) {
            // This must come before the cast below: the reveal's cell is -1 and would turn into a
            // huge index.
            if (action["type"] != "pick" || action["completed"] != true) continue;
            // Cells run on through both teams: 7 is past the five of the own team and so means
            // index 2 of the other.
            const auto cell = static_cast<std::size_t>(*action["actorCellId"].as_i64());
            (cell < own.size() ? own.items()[cell] : other.items()[cell - own.size()])
                .set("championId", action["championId"]);
        }
    const bool is_over = steps >= draft_length;
    return Json::object({{"gameId", 7001},
                         {"queueId", 420},
                         {"localPlayerCellId", own_place},
                         {"myTeam", std::move(own)},
                         {"theirTeam", std::move(other)},
                         {"actions", std::move(actions)},
                         {"bans", parsed(R"({"myTeamBans":[],"numBans":10,"theirTeamBans":[]})")},
                         {"timer", Json::object({{"phase", is_over ? "FINALIZATION" : "BAN_PICK"},
                                                 {"adjustedTimeLeftInPhase", 27000},
                                                 {"totalTimeInPhase", 30000},
                                                 {"isInfinite", false}})},
                         {"hasSimultaneousBans", true},
                         {"hasSimultaneousPicks", false},
                         {"isCustomGame", false},
                         {"isSpectating", false}});
}

// Unlike the draft, this names all ten players by puuid. The same puuid ties an entry of a team to
// its champion selection.
Json story_session() {
    Json game = Json::object(
        {{"gameId", 7001}, {"queue", Json::object({{"id", 420}, {"mapId", 11}, {"gameMode", "CLASSIC"}})}});
    for (int place = 0; place < players_in_match; ++place) {
        const std::string_view position = role_of(place).position;
        const int champion = champion_id_of(place);
        game.member(place < players_in_match / 2 ? "teamOne" : "teamTwo")
            .push(Json::object({{"championId", champion},
                                {"puuid", story_puuid(place)},
                                {"selectedPosition", position},
                                {"selectedRole", fmt::format("{}.PRIMARY.UNSELECTED", position)},
                                {"summonerName", ""},
                                {"summonerInternalName", ""},
                                {"summonerId", 31 + place},
                                {"teamParticipantId", place + 1}}));
        game.member("playerChampionSelections")
            .push(Json::object({{"championId", champion},
                                {"puuid", story_puuid(place)},
                                {"selectedSkinIndex", 0},
                                {"spell1Id", 4},
                                {"spell2Id", 7}}));
    }
    return Json::object({{"phase", "InProgress"},
                         {"map", Json::object({{"id", 11}, {"gameMode", "CLASSIC"}})},
                         {"gameData", std::move(game)}});
}

// Swaps two lanes in the document's text by way of a placeholder, since replacing directly would
// merge them. For "JUNGLE", MIDDLE becomes ?, JUNGLE becomes MIDDLE and ? becomes JUNGLE. The
// patterns have an opening quote but no closing one, so "MIDDLE.PRIMARY.UNSELECTED" is changed
// too. No text in the document may begin with a question mark. "MIDDLE" itself leaves everything
// as it was.
Json with_player_in(std::string_view position, const Json& document) {
    const std::string lane = fmt::format("\"{}", position), middle = "\"MIDDLE", neither = "\"?";
    const std::string emptied = replace_all(document.to_text(), middle, neither);
    return parsed(replace_all(replace_all(emptied, lane, middle), neither, lane));
}

Json story_at(double game_time) {
    Json players = Json::array();
    for (const Role& role : roles) {
        const bool is_me = role.position == std::string_view("MIDDLE");
        players.push(player_at(game_time, is_me ? me : role.ally, role.ally, "ORDER", role.position));
    }
    for (const Role& role : roles) players.push(player_at(game_time, role.enemy, role.enemy, "CHAOS", role.position));
    // At 600 seconds health is 900 and the pool 600, of which 80 and 60 percent are left.
    const double health = 600 + game_time / 2, pool = 400 + game_time / 3;
    // The level is read from players before allPlayers moves them away; a braced list is evaluated
    // from left to right, so activePlayer has to stay ahead of it. Index 2 is the player in the
    // middle.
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
