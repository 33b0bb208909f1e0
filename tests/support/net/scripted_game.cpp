/*
 * Serves the game's live match documents over HTTPS from a ScriptedServer. The constructor starts
 * the server, then scripts the abilities and a small match. Each show() replaces the match as a
 * whole, both the copy that match() gives out and the text that is sent.
 */
#include "support/net/scripted_game.hpp"

namespace tarnivel::test {

// Champion "Ahri" gives the raw name "game_character_displayname_Ahri", and player "Rival" the id
// "Rival#EUW". The tag line is fixed, so players of one match need different names.
Json scripted_player(std::string_view name, std::string_view champion, std::string_view team,
                     std::string_view position) {
    return Json::object(
        {{"championName", champion},
         {"isBot", false},
         {"isDead", false},
         {"items", Json::array()},
         {"level", 1},
         {"position", position},
         {"rawChampionName", fmt::format("game_character_displayname_{}", champion)},
         {"respawnTimer", 0.0},
         {"riotId", fmt::format("{}#EUW", name)},
         {"riotIdGameName", name},
         {"riotIdTagLine", "EUW"},
         {"scores", Json::object({{"assists", 0}, {"creepScore", 0}, {"deaths", 0}, {"kills", 0}, {"wardScore", 0.0}})},
         {"summonerName", fmt::format("{}#EUW", name)},
         {"team", team}});
}

// The active player's riotId has to equal that of one entry in `allPlayers`, here "Tester#EUW", or
// nobody could tell which of them is the active one.
static Json small_match() {
    const Json start = Json::object({{"EventID", 0}, {"EventName", "GameStart"}, {"EventTime", 0.05}});
    return Json::object(
        {{"activePlayer",
          Json::object(
              {{"currentGold", 500.0}, {"level", 1}, {"riotId", "Tester#EUW"}, {"summonerName", "Tester#EUW"}})},
         {"allPlayers", Json::array({scripted_player("Tester", "Aatrox", "ORDER", "TOP"),
                                     scripted_player("Rival", "Ahri", "CHAOS", "TOP")})},
         {"events", Json::object({{"Events", Json::array({start})}})},
         {"gameData", Json::object({{"gameMode", "CLASSIC"},
                                    {"gameTime", 60.0},
                                    {"mapName", "Map11"},
                                    {"mapNumber", 11},
                                    {"mapTerrain", "Default"}})}});
}

ScriptedGame::ScriptedGame(std::uint16_t port) : ScriptedServer({.port = port, .encrypted = true}) {
    answer("GET /liveclientdata/activeplayerabilities", Json::object());
    show(small_match());
}

// answer() turns the match into text right away. Changes to a copy of match() reach clients only
// when that copy is shown again.
void ScriptedGame::show(Json match) {
    match_ = std::move(match);
    answer("GET /liveclientdata/allgamedata", match_);
}

}
