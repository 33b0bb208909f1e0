/*
 * Puts a finished match into the JSON that a running one would give, as seen from one player's
 * seat. Four views come out of it: the live game data, the client's session, the minimap icons and
 * the teammates' frames. Each is built anew from the seat's OfficialMatch and the second asked
 * for, save the client's, which takes no time and so is the same all match long. Views asked for
 * with the same time therefore agree on who is dead, where he stands and what he carries. The
 * helpers above them shape one player, his items, spells, stats and abilities.
 */
#include "support/played_match/told_match.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/combat_values.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/lane_projection.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::test {

namespace {

// A champion id without a key becomes Ahri, so names, stats and icons still have one champion to
// agree on.
std::string_view key_of(const OfficialPlayer& player) { return champion_key_by_id(player.champion).value_or("Ahri"); }
// The tag stands here once more than in the riotIdTagLine fields below; change them together, or
// the full id and its parts no longer match.
std::string riot_id(const OfficialPlayer& player) { return player.name + "#EUW"; }

const Json& known_item(std::int64_t id) {
    // Read at the first call and kept until the program ends, so the references handed out stay
    // good.
    static const Json source = read_json(source_folder() / "resources" / "sources" / "items.json").value();
    // The items are keyed by their id as text. Callers take 0 for a price or stat that does not
    // read as a number.
    return source["items"][std::to_string(id)];
}

// Slots follow the item ids, since the map is sorted by them, and not the order of buying. With
// one 1001, three 2003 and one 3340 the boots get slot 0, the potions slot 1 with a count of 3,
// and the trinket slot 6.
Json items_of(const OfficialMatch::Standing& standing, std::string_view locale) {
    constexpr std::int64_t trinkets[] = {3340, 3363, 3364};
    // The trinket has a fixed slot and leaves the running number alone, so the items after it go
    // on without a gap.
    constexpr int trinket_slot = 6;
    Json items = Json::array();
    int slot = 0;
    for (const auto& [id, count] : standing.items) {
        const bool is_trinket = std::ranges::find(trinkets, id) != std::end(trinkets);
        constexpr std::int64_t consumables[] = {2003, 2031, 2055, 2138, 2139, 2140};
        const bool is_consumable = std::ranges::find(consumables, id) != std::end(consumables);
        // Consumables stack in one entry that carries their count; of anything else each piece
        // gets its own entry and slot. Two of 1036 make two entries with a count of 1.
        for (int n = 0; n < (is_consumable ? 1 : count); ++n)
            items.push(Json::object(
                {{"canUse", is_trinket || is_consumable},
                 {"consumable", is_consumable},
                 {"count", is_consumable ? count : 1},
                 {"displayName", coach::item_display_name(static_cast<std::uint64_t>(id), locale == "en-US")
                                     .value_or(std::to_string(id))},
                 {"itemID", id},
                 {"price", known_item(id)["gold"]["base"].as_i64().value_or(0)},  // the game tells the last step's
                 {"rawDescription", fmt::format("GeneratedTip_Item_{}_Description", id)},
                 {"rawDisplayName", fmt::format("Item_{}_Name", id)},
                 {"slot", is_trinket ? trinket_slot : slot++}}));
    }
    return items;
}

Json spell_named(std::int64_t id) {
    constexpr std::pair<std::int64_t, std::string_view> spells[] = {
        {1, "SummonerBoost"},    {3, "SummonerExhaust"},  {4, "SummonerFlash"},     {6, "SummonerHaste"},
        {7, "SummonerHeal"},     {11, "SummonerSmite"},   {12, "SummonerTeleport"}, {14, "SummonerDot"},
        {21, "SummonerBarrier"}, {32, "SummonerSnowball"}};
    const auto* found = std::ranges::find(spells, id, &std::pair<std::int64_t, std::string_view>::first);
    // An id that is not in the table is told as Flash, so both spells always have a name.
    const std::string_view name = found == std::end(spells) ? "SummonerFlash" : found->second;
    // Cuts off the eight letters of "Summoner", so "SummonerDot" is shown as "Dot". Names added to
    // the table must begin with that word too.
    return Json::object({{"displayName", name.substr(8)},
                         {"rawDescription", fmt::format("GeneratedTip_SummonerSpell_{}_Description", name)},
                         {"rawDisplayName", fmt::format("GeneratedTip_SummonerSpell_{}_DisplayName", name)}});
}

// Whether he is dead follows from the respawn timer, so the two can't disagree. Creeps are rounded
// down to full tens: 87 are told as 80. The position stays empty where the mode has no roles.
Json player_told(const Seat& seat, const OfficialPlayer& player, double time) {
    const OfficialMatch::Standing standing = seat.match.standing_of(player.id, time);
    const double respawns_in = seat.match.respawns_in(player.id, time);
    const std::string_view key = key_of(player);
    return Json::object(
        {{"championName", champion_localized_name(player.champion, seat.locale).value_or(key)},
         {"isBot", false},
         {"isDead", respawns_in > 0},
         {"items", items_of(standing, seat.locale)},
         {"level", standing.level},
         {"position", player.position},
         {"rawChampionName", fmt::format("game_character_displayname_{}", key)},
         {"respawnTimer", respawns_in},
         {"riotId", riot_id(player)},
         {"riotIdGameName", player.name},
         {"riotIdTagLine", "EUW"},
         {"scores", Json::object({{"assists", standing.assists},
                                  {"creepScore", 10 * static_cast<int>(standing.creeps / 10)},  // as the game tells it
                                  {"deaths", standing.deaths},
                                  {"kills", standing.kills},
                                  {"wardScore", standing.wards}})},
         {"skinID", 0},
         {"summonerName", riot_id(player)},
         {"summonerSpells", Json::object({{"summonerSpellOne", spell_named(player.spells[0])},
                                          {"summonerSpellTwo", spell_named(player.spells[1])}})},
         {"team", player.team}});
}

// What his items give him of a stat
double worn(const OfficialMatch::Standing& standing, const char* stat) {
    // A piece carried twice counts twice, and an item without this stat adds 0, so the sum is 0
    // for a player with no items.
    double sum = 0;
    for (const auto& [id, count] : standing.items) sum += known_item(id)["stats"][stat].as_f64().value_or(0) * count;
    return sum;
}

Json own_stats(const Seat& seat, const OfficialPlayer& player, double time, const OfficialMatch::Standing& standing) {
    // The champions are looked up in lower case here, while the other uses of the key keep its
    // capitals.
    const Json& values = combat_values()["champions"][ascii_lower(key_of(player))];
    // Growth is not even over the levels: level 1 has no steps and gives the bare base, level 2
    // adds 0.72 of one growth, level 6 adds 5 * 0.79 = 3.95, and level 18 adds 17 * 1.0, all
    // seventeen in full.
    const auto at_level = [&](const char* base, const char* growth) {
        const double steps = static_cast<double>(standing.level - 1);
        return values[base].as_f64().value_or(0) +
               values[growth].as_f64().value_or(0) * steps * (0.7025 + 0.0175 * steps);
    };
    const auto wears = [&](const char* stat) { return worn(standing, stat); };
    // Health takes in what the items give, mana is that of the level alone. Both stay unrounded
    // here, as current health is a part of the exact value.
    const double health = at_level("hp", "hpperlevel") + wears("hp"), mana = at_level("mana", "manaGrowth");
    // Growth of mana decides and not its base, so a champion whose mana stays the same at all
    // levels is told as having none.
    const bool has_mana = values["manaGrowth"].as_f64().value_or(0) > 0;  // others have energy, or nothing
    // Percent penetration is told as the part of the resistance that is left: 30 percent from
    // items becomes 0.7, and 1 means none. Critical chance goes from percent to a part of one, 25
    // to 0.25. Current and full health are each rounded down from the same exact health, so a
    // player with all of it left shows two equal numbers.
    return Json::object({{"abilityHaste", wears("abilityHaste")},
                         {"abilityPower", wears("ap")},
                         {"armor", at_level("armor", "armorperlevel") + wears("armor")},
                         {"armorPenetrationFlat", 0.0},
                         {"armorPenetrationPercent", 1 - wears("armorPenPercent") / 100},
                         {"attackDamage", at_level("attackdamage", "attackdamageperlevel") + wears("ad")},
                         {"attackRange", values["attackRange"].as_f64().value_or(550)},
                         {"attackSpeed", values["attackSpeed"].as_f64().value_or(0.65)},
                         {"bonusArmorPenetrationPercent", 1.0},
                         {"bonusMagicPenetrationPercent", 1.0},
                         {"critChance", wears("critChancePercent") / 100},
                         {"currentHealth", std::floor(health * seat.match.health_of(player.id, time))},
                         {"magicPenetrationFlat", wears("magicPen")},
                         {"magicPenetrationPercent", 1 - wears("magicPenPercent") / 100},
                         {"magicResist", at_level("spellblock", "spellblockperlevel") + wears("magicResist")},
                         {"maxHealth", std::floor(health)},
                         {"moveSpeed", 385.0},
                         {"physicalLethality", wears("lethality")},
                         {"resourceMax", mana},
                         {"resourceType", has_mana ? "MANA" : "NONE"},
                         {"resourceValue", mana * 0.7}});
}

Json own_abilities(const OfficialPlayer& player, const OfficialMatch::Standing& standing) {
    constexpr const char* slots[] = {"Q", "W", "E", "R"};
    // The passive has no level, so it is set apart from the four that are learned.
    Json abilities = Json::object(
        {{"Passive", Json::object({{"displayName", "Passive"}, {"id", fmt::format("{}Passive", key_of(player))}})}});
    // The order of the slots is that of the levels in Standing::abilities, Q first and R last;
    // both must keep four entries in this order.
    for (std::size_t i = 0; i < std::size(slots); ++i)
        abilities.set(slots[i], Json::object({{"abilityLevel", standing.abilities[i]},
                                              {"displayName", slots[i]},
                                              {"id", fmt::format("{}{}", key_of(player), slots[i])}}));
    return abilities;
}

}

Json told_by_game(const Seat& seat, double time) {
    // Seats count from 1, as the players do; a number outside the match throws here, before
    // anything is built.
    const OfficialPlayer& self = seat.match.player(seat.player);
    // Taken once for the active player's gold, level, stats and abilities. His entry among all
    // players is worked out again from the same second, so the two show the same level.
    const OfficialMatch::Standing standing = seat.match.standing_of(self.id, time);
    Json players = Json::array();
    // All players are told in full, enemies out of sight too; what can be seen matters for the
    // minimap alone.
    for (const OfficialPlayer& player : seat.match.players()) players.push(player_told(seat, player, time));
    return Json::object({{"activePlayer", Json::object({{"abilities", own_abilities(self, standing)},
                                                        {"championStats", own_stats(seat, self, time, standing)},
                                                        {"currentGold", standing.gold},
                                                        {"level", standing.level},
                                                        {"riotId", riot_id(self)},
                                                        {"riotIdGameName", self.name},
                                                        {"riotIdTagLine", "EUW"},
                                                        {"summonerName", riot_id(self)},
                                                        {"teamRelativeColors", true}})},
                         {"allPlayers", std::move(players)},
                         {"events", Json::object({{"Events", seat.match.events_until(time)}})},
                         {"gameData", Json::object({{"gameMode", seat.match.mode().name},
                                                    {"gameTime", time},
                                                    {"mapName", fmt::format("Map{}", seat.match.mode().map)},
                                                    {"mapNumber", seat.match.mode().map},
                                                    {"mapTerrain", seat.match.terrain_at(time)}})}});
}

Json told_by_client(const Seat& seat) {
    const Json& id = seat.match.detail()["gameId"];
    Json game = Json::object({{"gameId", id},
                              {"queue", Json::object({{"id", seat.match.mode().queue},
                                                      {"mapId", seat.match.mode().map},
                                                      {"gameMode", seat.match.mode().name}})}});
    // Each player goes into two lists: his team's, and the selections, which hold the spells. The
    // puuid is in both and ties them together.
    for (const OfficialPlayer& player : seat.match.players()) {
        // Whatever is not "ORDER" counts as the second team.
        game.member(player.team == "ORDER" ? "teamOne" : "teamTwo")
            .push(Json::object({{"championId", player.champion},
                                {"puuid", player.puuid},
                                {"selectedPosition", player.position},
                                {"selectedRole", fmt::format("{}.PRIMARY.UNSELECTED", player.position)},
                                {"summonerName", ""},
                                {"summonerInternalName", ""},
                                {"summonerId", 30 + player.id},
                                {"teamParticipantId", player.id}}));
        game.member("playerChampionSelections")
            .push(Json::object({{"championId", player.champion},
                                {"puuid", player.puuid},
                                {"selectedSkinIndex", 0},
                                {"spell1Id", player.spells[0]},
                                {"spell2Id", player.spells[1]}}));
    }
    // Map and mode stand here and again in the queue above, both from the same PlayedMode, so they
    // can't differ.
    return Json::object({{"phase", "InProgress"},
                         {"map", Json::object({{"id", seat.match.mode().map}, {"gameMode", seat.match.mode().name}})},
                         {"gameData", std::move(game)}});
}

// An enemy is seen by who lives near him, by wards and by turrets; in the jungle, where walls are, only from close by.
static bool is_seen(const Seat& seat, MapPoint at, std::string_view team, double time) {
    // Distances in map units. Wards and turrets see equally far everywhere; just the sight of
    // players depends on the ground.
    constexpr double in_the_open = 1350, in_the_jungle = 800, by_ward = 900, by_turret = 1150;
    // What counts is where the enemy stands, not who looks at him. At 1000 units from an ally he
    // is seen in a lane, as 1000 < 1350, but not beside the lanes, where 800 is the limit.
    const double sight = classify_lane_with_river(at) ? in_the_open : in_the_jungle;
    return std::ranges::any_of(seat.match.players(),
                               [&](const OfficialPlayer& ally) {
                                   // The dead give no sight. The player of the seat is among these
                                   // allies, so he sees for himself as well.
                                   return ally.team == team && !seat.match.is_dead(ally.id, time) &&
                                          distance(seat.match.place_of(ally.id, time), at) < sight;
                               }) ||
           std::ranges::any_of(seat.match.wards(),
                               [&](const OfficialMatch::Ward& ward) {
                                   // A ward sees from the moment it is placed and no longer at the
                                   // moment it ends: one from 60 to 150 counts at 60 but not at
                                   // 150.
                                   return ward.team == team && ward.from <= time && time < ward.until &&
                                          distance(ward.at, at) < by_ward;
                               }) ||
           std::ranges::any_of(team_lane_structure_points(), [&](const StructurePoint& turret) {
               return turret.team == team && distance(turret.at, at) < by_turret;
           });
}

// As the sidecar places an icon: on its way along the lane, from 0 to 1, or beside the lanes
static Json semantic_place(std::optional<std::string_view> lane, MapPoint at) {
    // Beside the lanes there is no way to measure along, so progress is left out instead of being
    // set to 0.
    if (!lane) return Json::object({{"zone_role", "jungle"}});
    // The end of the path is projected in the same way as the place itself, so both are in one
    // measure: 3000 along a lane of 12000 gives 0.25. The clamp keeps the result between 0 and 1.
    const double along = project_onto_lane_path(*lane, at).value().along,
                 length = project_onto_lane_path(*lane, lane_path(*lane).back()).value().along;
    return Json::object({{"zone_role", "lane"}, {"progress", std::clamp(along / length, 0.0, 1.0)}});
}

Json seen_on_minimap(const Seat& seat, double time) {
    const std::string_view team = seat.match.player(seat.player).team;
    Json icons = Json::array();
    for (const OfficialPlayer& player : seat.match.players()) {
        const MapPoint at = seat.match.place_of(player.id, time);
        // Allies, the player himself among them, are shown as long as they live; an enemy must be
        // seen as well. The dead have no icon on either side.
        if (seat.match.is_dead(player.id, time) || (player.team != team && !is_seen(seat, at, team, time))) continue;
        // One lane serves both the region and the semantic place, so an icon of "unknown" region
        // is one with the jungle role.
        const auto lane = classify_lane_with_river(at);
        // The coordinates are rounded just for the telling; the lane and the check for the map use
        // the exact place.
        icons.push(Json::object(
            {{"champion", key_of(player)},
             {"confidence", 0.9},
             {"detectionConfidence", 0.9},
             {"lane_region", lane.value_or("unknown")},
             {"semantic", semantic_place(lane, at)},
             {"game_coord",
              Json::object({{"x", std::round(at.x)}, {"y", std::round(at.y)}, {"xy_valid", is_on_map(at)}})}}));
    }
    return icons;
}

Json seen_of_teammates(const Seat& seat, double time) {
    Json slots = Json::array();
    for (const OfficialPlayer& player : seat.match.players()) {
        // The player himself has no frame among his teammates, and enemies have none at all.
        if (player.id == seat.player || player.team != seat.match.player(seat.player).team) continue;
        // The index is the number of frames before this one: for player 3, teammates 1, 2, 4 and 5
        // get 0 to 3. A dead teammate keeps his frame, unlike his icon, so the indices stay the
        // same all match.
        slots.push(Json::object({{"slot_index", slots.size()},
                                 {"confidence", 0.9},
                                 {"hp_ratio", seat.match.health_of(player.id, time)},
                                 {"resource_ratio", 0.7},
                                 {"dead", seat.match.is_dead(player.id, time)}}));
    }
    return Json::object({{"slots", std::move(slots)}});
}

}
