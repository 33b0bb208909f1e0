/*
 * Builds a made-up JSON report of a ten-player game and returns it as text. One seeded generator
 * supplies the varying numbers, and whole() draws from it in a fixed order: the players, then the
 * active player, then the events. Every draw moves the generator on, so adding, removing or
 * reordering one changes the values that follow, and with them the input of the benchmarks that
 * use this text. The tables at the top hold fixed names, but their lengths decide how many draws
 * are made.
 */
#include "game_snapshot.hpp"
#include <array>
#include <random>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel {

namespace {

// The position in this table is also the player's number: it gives the summoner name and, below 5,
// the team ORDER. An eleventh entry would join CHAOS, while events() would still draw its names
// from the first ten.
constexpr std::array champions{"Ahri", "Lee Sin",  "Jinx", "Thresh", "Garen",
                               "Ashe", "Malphite", "Vi",   "Lux",    "Nautilus"};
constexpr std::array items{"Doran's Ring", "Sorcerer's Shoes",     "Health Potion", "Control Ward",
                           "Stealth Ward", "Needlessly Large Rod", "Void Staff"};
// player() takes entries 0 and 1 by position, so at least two must stay.
constexpr std::array runes{"Electrocute", "Cheap Shot", "Eyeball Collection", "Ultimate Hunter"};
constexpr std::array stats{"abilityHaste",
                           "abilityPower",
                           "armor",
                           "armorPenetrationFlat",
                           "armorPenetrationPercent",
                           "attackDamage",
                           "attackRange",
                           "attackSpeed",
                           "bonusArmorPenetrationPercent",
                           "critChance",
                           "critDamage",
                           "currentHealth",
                           "healShieldPower",
                           "healthRegenRate",
                           "lifeSteal",
                           "magicLethality",
                           "magicPenetrationFlat",
                           "magicResist",
                           "maxHealth",
                           "moveSpeed",
                           "physicalLethality",
                           "resourceMax",
                           "resourceRegenRate",
                           "resourceValue",
                           "tenacity"};

class Snapshot {
public:
    Json whole() {
        // Built ahead of the object below, so the players take the first draws. Braced lists are
        // evaluated from left to right, which fixes the order of the remaining draws too.
        Json players = Json::array();
        for (std::size_t i = 0; i < champions.size(); ++i) players.push(player(i));
        return Json::object({{"activePlayer", active_player()},
                             {"allPlayers", std::move(players)},
                             {"events", Json::object({{"Events", events()}})},
                             {"gameData", Json::object({{"gameMode", "CLASSIC"},
                                                        {"gameTime", 2417.3862304687500},
                                                        {"mapName", "Map11"},
                                                        {"mapNumber", 11},
                                                        {"mapTerrain", "Default"}})}});
    }

private:
    // Takes a remainder because the standard distributions may give other results with another
    // standard library, while mt19937 yields the same sequence everywhere. The result runs from 0
    // to below - 1, and below must be positive, since 0 would divide by zero.
    int number(int below) { return static_cast<int>(random_() % static_cast<unsigned>(below)); }
    // The game computes in single precision, so its numbers have long tails.
    double measure(int below) { return static_cast<float>(number(below * 1000)) / 1000.0F; }
    // The Chinese characters take three bytes each in UTF-8, so the text isn't plain ASCII. Number
    // 0 is both the active player and the first of allPlayers.
    std::string name(std::size_t player) { return "召唤师 " + std::to_string(player) + "#CN1"; }

    // The id is drawn again at each call, from 8000 to 8499, so the same rune can appear with
    // different ids.
    Json rune(const char* rune) {
        return Json::object({{"displayName", rune},
                             {"id", 8000 + number(500)},
                             {"rawDescription", "perk_tooltip_" + std::string(rune)},
                             {"rawDisplayName", "perk_displayname_" + std::string(rune)}});
    }

    Json active_player() {
        Json numbers = Json::object();
        // For example, a draw of 1234567 out of 3,000,000 becomes 1234.567 as a float, and
        // widening it to double brings out the further digits.
        for (const char* stat : stats) numbers.set(stat, measure(3000));
        Json chosen = Json::array();
        for (const char* each : runes) chosen.push(rune(each));
        return Json::object({{"championStats", std::move(numbers)},
                             {"currentGold", measure(4000)},
                             {"fullRunes", Json::object({{"generalRunes", std::move(chosen)}})},
                             {"level", 18},
                             {"summonerName", name(0)}});
    }

    Json player(std::size_t index) {
        Json bag = Json::array();
        // Slots 0, 3 and 6 can be used, and slot 2, the Health Potion, is the consumable one.
        // Prices are multiples of 50 from 0 to 3450.
        for (std::size_t slot = 0; slot < items.size(); ++slot)
            bag.push(Json::object({{"canUse", slot % 3 == 0},
                                   {"consumable", slot == 2},
                                   {"count", 1 + number(2)},
                                   {"displayName", items[slot]},
                                   {"itemID", 1000 + number(6000)},
                                   {"price", 50 * number(70)},
                                   {"rawDescription", "GeneratedTip_Item_" + std::to_string(slot) + "_Description"},
                                   {"rawDisplayName", "Item_" + std::to_string(slot) + "_Name"},
                                   {"slot", slot}}));
        return Json::object(
            {{"championName", champions[index]},
             {"isBot", false},
             {"isDead", number(4) == 0},
             {"items", std::move(bag)},
             {"level", 10 + number(9)},
             {"position", "MIDDLE"},
             {"rawChampionName", "game_character_displayname_" + std::string(champions[index])},
             {"respawnTimer", measure(60)},
             {"runes", Json::object({{"keystone", rune(runes[0])}, {"primaryRuneTree", rune(runes[1])}})},
             {"scores", Json::object({{"assists", number(20)},
                                      {"creepScore", number(300)},
                                      {"deaths", number(12)},
                                      {"kills", number(15)},
                                      {"wardScore", measure(80)}})},
             {"summonerName", name(index)},
             {"team", index < 5 ? "ORDER" : "CHAOS"}});
    }

    Json events() {
        Json events = Json::array();
        double time = 0;
        for (int id = 0; id < 400; ++id) {
            Json helpers = Json::array();
            // The count, 0 to 3, is drawn once when the loop starts. Each name is a draw of its
            // own, so one may come twice.
            for (int helper = number(4); helper > 0; --helper) helpers.push(name(static_cast<std::size_t>(number(10))));
            // Ids 0, 3, 6 and so on are turrets, the others kills. The time is a running sum of
            // steps below 6 seconds, so it never goes back, though two events may share it.
            events.push(Json::object({{"Assisters", std::move(helpers)},
                                      {"EventID", id},
                                      {"EventName", id % 3 ? "ChampionKill" : "TurretKilled"},
                                      {"EventTime", time += measure(6)},
                                      {"KillerName", name(static_cast<std::size_t>(number(10)))},
                                      {"VictimName", name(static_cast<std::size_t>(number(10)))}}));
        }
        return events;
    }

    std::mt19937 random_{11};
};

}

// A new Snapshot starts the generator from its seed again. A shared one would go on where the last
// call stopped and give another text.
std::string game_snapshot() { return Snapshot().whole().to_text(); }

}
