/*
 * Builds a complete match for tests and lets them change it step by step. The state is held twice:
 * document is the match as the game would tell it, and context is what the code under test is
 * given. at(), set(), dies() and happened() change the document and end in read(), which turns it
 * into the context's match. Role, sightings and waves live in context alone and outlast each
 * read().
 */
#pragma once
#include "coach/facts/coach_live_context.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {

// A match of ten players at 11:40, in which nothing has happened and nobody is seen on the map. The player is Ahri in
// the middle lane, the third of the first team.
struct QuestionMatch {
    QuestionMatch() {
        constexpr const char *champions[] = {"Garen",  "Vi",      "Ahri",   "Jinx",    "Thresh",
                                             "Darius", "Lee Sin", "Syndra", "Caitlyn", "Nautilus"},
                             *positions[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};
        Json players = Json::array();
        // Players 0 to 4 are the own team and 5 to 9 the enemies, with positions in the same
        // order, so player i faces i + 5: Ahri is 2 and Syndra is 7.
        for (std::size_t i = 0; i < 10; ++i)
            players.push(Json::object(
                {{"riotId", fmt::format("P{}#EUW", i)},
                 {"riotIdGameName", fmt::format("P{}", i)},
                 {"championName", champions[i]},
                 {"rawChampionName", fmt::format("game_character_displayname_{}", champions[i])},
                 {"position", positions[i % 5]},
                 {"team", i < 5 ? "ORDER" : "CHAOS"},
                 {"isDead", false},
                 {"respawnTimer", 0.0},
                 {"level", 9},
                 {"items", parsed(R"([{"itemID": 1056, "count": 1, "price": 400, "displayName": "Doran's Ring"}])")},
                 {"scores", parsed(R"({"kills": 1, "deaths": 1, "assists": 1, "creepScore": 80, "wardScore": 4.5})")},
                 {"summonerSpells", parsed(R"({"summonerSpellOne": {"displayName": "Flash"},
                                               "summonerSpellTwo": {"displayName": "Heal"}})")}}));
        // The riotId ties the active player to entry 2 of allPlayers. The literal has no gameTime;
        // at(700) below fills it in.
        document = parsed(R"({"activePlayer": {"riotId": "P2#EUW", "level": 9, "currentGold": 400.0,
                "abilities": {"Q": {"abilityLevel": 1}, "W": {"abilityLevel": 1}, "E": {"abilityLevel": 1},
                              "R": {"abilityLevel": 1}},
                "championStats": {"currentHealth": 800.0, "maxHealth": 1000.0, "moveSpeed": 345.0, "attackDamage": 70.0,
                                  "abilityPower": 100.0, "resourceType": "MANA", "resourceValue": 500.0,
                                  "resourceMax": 900.0, "magicPenetrationPercent": 1.0,
                                  "bonusMagicPenetrationPercent": 1.0, "magicPenetrationFlat": 0.0,
                                  "armorPenetrationPercent": 1.0, "bonusArmorPenetrationPercent": 1.0,
                                  "armorPenetrationFlat": 0.0}},
            "events": {"Events": []}, "gameData": {"gameMode": "CLASSIC", "mapNumber": 11, "gameVersion": "16.15.1"}})");
        document.set("allPlayers", std::move(players));
        context.lcu_cycle.role = MatchRole::mid;
        context.sightings.game_key = "7";
        at(700);
    }

    // The time stands in both context and document, and the two must change together. Respawn
    // timers and stored sightings don't move along: a dead player keeps the respawnTimer that
    // dies() gave.
    void at(double game_time) {
        context.game_time = game_time;
        document.member("gameData").set("gameTime", game_time);
        read();
    }
    // An entry stays changed until it is set again, so a player comes back to life through isDead
    // false, not by letting time pass.
    void set(std::size_t player, const char* changes) {
        Json& entry = document.member("allPlayers").item(player);
        entry = changed(entry, changes);
        read();
    }
    void dies(std::size_t player, double respawns_in = 20) {
        set(player, fmt::format(R"({{"isDead": true, "respawnTimer": {}}})", respawns_in).c_str());
    }
    void happened(const char* events) {
        // Replaces the whole list, so a second call drops the events of the first.
        document.set("events", Json::object({{"Events", parsed(events)}}));
        read();
    }
    void read() { context.lcu_cycle.match = live_match(document); }
    // Where the waves meet, from the own base (0) to the enemies' (1)
    void waves(double top, double mid, double bot) {
        const auto wave = [](double meet) { return Json::object({{"source", "dots"}, {"meet", meet}}); };
        // This goes straight into context, so no read() is needed.
        context.map_position_evidence = parsed(R"({"minimap_waves": {"available": true, "frame_age_ms": 100}})");
        context.map_position_evidence.member("minimap_waves")
            .set("by_side",
                 Json::object({{"blue", Json::object({{"top", wave(top)}, {"mid", wave(mid)}, {"bot", wave(bot)}})}}));
    }

    Json document;  // as the game tells the match; after changes it is read again
    CoachLiveContext context;
};

}
