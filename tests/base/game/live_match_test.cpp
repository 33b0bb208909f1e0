/*
 * Checks how live_match reads the running game's JSON into a LiveMatch and how the lookups on it
 * then join the data: who the local player is, whom he meets in his lane, and which players the
 * names in events mean. The tests mostly start from one shared text, as it stands or parsed and
 * altered before it is read. Lookups of players give null where nobody fits or where several do,
 * and facts the game didn't tell stay empty instead of turning into false or zero.
 */
#include "support/live_match.hpp"
#include <gtest/gtest.h>

namespace tarnivel {
namespace {

using Kind = LiveEvent::Kind;

// The tests address players and events by their place here, so new ones belong at the end. Players
// 0 and 1 are the local one and his jungler on ORDER, 2 is the opponent on top, and 3 is an enemy
// with an empty position. Events name players without their tags, and the last event is repeated
// on purpose.
constexpr std::string_view answer = R"({
  "activePlayer": {
    "riotId": "小明#CN1", "riotIdGameName": "小明", "riotIdTagLine": "CN1", "summonerName": "小明#CN1", "level": 9,
    "currentGold": 812.5,
    "abilities": {"Q": {"abilityLevel": 5}, "W": {"abilityLevel": 1}, "E": {"abilityLevel": 2}, "R": {"abilityLevel": 1}},
    "championStats": {"currentHealth": 450.0, "maxHealth": 1500.0, "resourceType": "MANA", "resourceValue": 300.0,
                      "resourceMax": 600.0, "moveSpeed": 385.0, "attackRange": 175.0, "abilityHaste": 20.0},
    "fullRunes": {"keystone": {"id": 8010}, "generalRunes": [{"id": 8010}, {"id": 9111}], "statRunes": [{"id": 5008}]}},
  "allPlayers": [
    {"championName": "孙悟空", "rawChampionName": "game_character_displayname_MonkeyKing", "isBot": false, "isDead": false,
     "items": [{"itemID": 3047, "count": 1, "price": 1100, "consumable": false, "slot": 0},
               {"itemID": 2003, "count": 2, "price": 50, "consumable": true, "slot": 1}],
     "level": 9, "position": "TOP", "respawnTimer": 0.0,
     "riotId": "小明#CN1", "riotIdGameName": "小明", "riotIdTagLine": "CN1", "summonerName": "小明#CN1",
     "runes": {"keystone": {"id": 8010}, "primaryRuneTree": {"id": 8000}, "secondaryRuneTree": {"id": 8400}},
     "scores": {"assists": 3, "creepScore": 71, "deaths": 2, "kills": 1, "wardScore": 8.5},
     "summonerSpells": {
       "summonerSpellOne": {"displayName": "闪现", "rawDisplayName": "GeneratedTip_SummonerSpell_SummonerFlash_DisplayName"},
       "summonerSpellTwo": {"displayName": "传送", "rawDisplayName": "GeneratedTip_SummonerSpell_SummonerTeleport_DisplayName"}},
     "team": "ORDER"},
    {"championName": "盲僧", "rawChampionName": "game_character_displayname_LeeSin", "isDead": false, "items": [],
     "level": 8, "position": "JUNGLE", "respawnTimer": 0.0, "riotId": "Zed#EUW", "riotIdGameName": "Zed",
     "riotIdTagLine": "EUW", "summonerName": "Zed#EUW", "scores": {}, "team": "ORDER"},
    {"championName": "诺手", "rawChampionName": "game_character_displayname_Darius", "isDead": true, "items": [],
     "level": 10, "position": "TOP", "respawnTimer": 17.5, "riotId": "Rival#KR1", "riotIdGameName": "Rival",
     "riotIdTagLine": "KR1", "summonerName": "Rival#KR1", "scores": {}, "team": "CHAOS"},
    {"championName": "皎月女神", "rawChampionName": "game_character_displayname_Diana", "isDead": false, "items": [],
     "level": 8, "position": "", "respawnTimer": 0.0, "riotId": "Hunter#KR1", "riotIdGameName": "Hunter",
     "riotIdTagLine": "KR1", "summonerName": "Hunter#KR1", "scores": {},
     "summonerSpells": {
       "summonerSpellOne": {"displayName": "惩戒", "rawDisplayName": "GeneratedTip_SummonerSpell_S5_SummonerSmitePlayerGanker_DisplayName"},
       "summonerSpellTwo": {"displayName": "?", "rawDisplayName": "GeneratedTip_SummonerSpell_SummonerNew_DisplayName"}},
     "team": "CHAOS"}],
  "events": {"Events": [
    {"EventID": 0, "EventName": "GameStart", "EventTime": 0.03},
    {"EventID": 1, "EventName": "ChampionKill", "EventTime": 201.5, "KillerName": "小明", "VictimName": "Rival", "Assisters": ["Zed"]},
    {"EventID": 2, "EventName": "DragonKill", "EventTime": 330.0, "DragonType": "Fire", "KillerName": "Hunter", "Stolen": "False"},
    {"EventID": 3, "EventName": "TurretKilled", "EventTime": 601.0, "KillerName": "Minion_T100L2S12N0091", "TurretKilled": "Turret_TChaos_L2_P3_2254202041"},
    {"EventID": 3, "EventName": "TurretKilled", "EventTime": 601.0, "KillerName": "Minion_T100L2S12N0091", "TurretKilled": "Turret_TChaos_L2_P3_2254202041"}]},
  "gameData": {"gameMode": "CLASSIC", "gameTime": 700.25, "mapName": "Map11", "mapNumber": 11, "mapTerrain": "Default"}})";

TEST(LiveMatch, SaysWhoIsWho) {
    const LiveMatch match = live_match(answer);
    // The pointers are dereferenced below, so the test has to stop here if either is null.
    ASSERT_TRUE(match.me() && match.lane_opponent());
    const LivePlayer& me = *match.me();
    // The key comes from the end of rawChampionName in lower case, not from the translated
    // championName. The number 62 stands nowhere in the answer, so it has to be derived from the
    // champion.
    EXPECT_EQ(me.champion, "monkeyking");
    EXPECT_EQ(me.champion_id, 62);
    EXPECT_EQ(me.id, "小明#CN1");
    EXPECT_EQ(me.role, MatchRole::top);
    EXPECT_EQ(match.lane_opponent()->champion, "darius");
    // This enemy's position is empty, so being found as the jungler depends on the spell. Its raw
    // name is a variant, S5_SummonerSmitePlayerGanker, which still has to be recognised.
    EXPECT_EQ(match.player("diana"), match.jungler(Team::chaos));
    EXPECT_EQ(match.jungler(Team::chaos)->role, MatchRole::jungle) << "by his Smite";
    EXPECT_EQ(match.jungler(Team::order)->champion, "leesin");
    // A name may carry its tag, and its case doesn't matter.
    EXPECT_EQ(match.named("hunter#kr1"), match.jungler(Team::chaos));
    // Enemies are counted from the local player's side: he is on ORDER, so the two on CHAOS
    // remain.
    EXPECT_EQ(std::ranges::distance(match.enemies()), 2);
    EXPECT_EQ(match.enemy_in(MatchRole::top), match.lane_opponent());
    EXPECT_EQ(match.ally_in(MatchRole::jungle), match.jungler(Team::order));
    // Nobody in the answer plays support, which gives null and not some other ally.
    EXPECT_EQ(match.ally_in(MatchRole::support), nullptr);
    EXPECT_EQ(match.own_dead(), false);
    EXPECT_TRUE(match.is_classic() && match.is_practice_like());
}

TEST(LiveMatch, ReadsPlayersAndWhatIsTheLocalOnesAlone) {
    const LiveMatch match = live_match(answer);
    const LivePlayer &me = *match.me(), &opponent = *match.lane_opponent();
    // Items are optional, as a player whose items are unknown differs from one who has none; they
    // must be there before they are looked into.
    ASSERT_TRUE(me.items);
    EXPECT_EQ(me.items->size(), 2u);
    EXPECT_EQ(me.items->back().count, 2u);
    EXPECT_EQ(me.items->back().is_consumable, true);
    EXPECT_EQ(me.runes.keystone, 8010u);
    EXPECT_EQ(me.has_spell(SummonerSpell::teleport), true);
    EXPECT_EQ(me.has_spell(SummonerSpell::ignite), false);
    // Both spells were told, so the answer is a definite false even though the name of one isn't
    // known.
    EXPECT_EQ(match.player("diana")->has_spell(SummonerSpell::flash), false) << "a new spell is another one";
    EXPECT_EQ(me.scores.creeps, 71u);
    EXPECT_EQ(opponent.dead, true);
    EXPECT_EQ(opponent.respawns_in, 17.5);
    // 450 of 1500 health gives 0.3, and 300 of 600 mana below gives 0.5.
    EXPECT_EQ(match.own.health_share(), 0.3);
    EXPECT_EQ(match.own.resource_share(), 0.5);
    EXPECT_EQ(match.own.gold, 812.5);
    // Ranks lie in the order Q, W, E, R, so place 2 is E with its level of 2.
    EXPECT_EQ(match.own.ranks[2], 2u);
    EXPECT_EQ(match.own.steady_speed(), 385);
    // The distinct ids are 8010, 9111 and 5008, from the keystone, the general and the stat runes
    // together.
    EXPECT_EQ(match.own.rune_ids->size(), 3u) << "the keystone is told twice";
    EXPECT_TRUE(match.own.has_rune(8010) && !match.own.has_rune(8112));
}

TEST(LiveMatch, ResolvesTheNamesInEvents) {
    const LiveMatch match = live_match(answer);
    // Five entries were sent, two of them with the EventID 3. The count is asserted because places
    // 1 to 3 are read next.
    ASSERT_EQ(match.events.size(), 4u) << "one came twice";
    EXPECT_TRUE(match.tells_events);
    const LiveEvent &kill = match.events[1], &dragon = match.events[2], &turret = match.events[3];
    // An event holds a reference to a player, which at() turns into the player himself, so
    // pointers can be compared.
    EXPECT_EQ(match.at(kill.killer), match.me());
    EXPECT_EQ(match.at(kill.victim), match.lane_opponent());
    // Parts are asked by the player's place: Zed at 1 assisted, while Rival at 2 was the victim,
    // which doesn't count as a part.
    EXPECT_TRUE(kill.has_part(1) && !kill.has_part(2));
    // The dragon's type was told as Fire, so this is a definite no and not an empty answer.
    EXPECT_EQ(dragon.is_elder, false);
    EXPECT_TRUE(is_great_monster(dragon.kind) && !is_great_monster(turret.kind));
    // A minion destroyed it. An empty reference alone would not say so, since a name that two
    // players share leaves one empty as well.
    EXPECT_TRUE(!turret.killer && turret.is_by_nobody());
    EXPECT_EQ(turret.owner, Team::chaos);
    // Side, lane and tier are all read from the turret's own name: TChaos, L2 and P3 give CHAOS,
    // TOP and outer.
    EXPECT_EQ(turret.building, (Structure{"CHAOS", "TOP", "outer"}));
}

// Events may name them by their champion, and with another word for what they are.
TEST(LiveMatch, KnowsBotsByTheirChampions) {
    const LiveMatch match = live_match(R"({"allPlayers": [
        {"riotIdGameName": "安妮（电脑）", "summonerName": "安妮（电脑）", "championName": "安妮", "isBot": true, "team": "CHAOS"},
        {"riotIdGameName": "Ryze Bot", "summonerName": "Ryze Bot", "championName": "Ryze", "isBot": true, "team": "CHAOS"},
        {"riotId": "Ashe Fan#EUW", "riotIdGameName": "Ashe Fan", "championName": "Ashe", "isBot": false, "team": "ORDER"}]})");
    // The words that mark a bot are interchangeable: the game calls this one 安妮（电脑）, yet "安妮 Bot"
    // finds it. Below, the marker may be missing or be （人机）, and the case may differ.
    EXPECT_EQ(match.named("安妮 Bot"), &match.players[0]);
    EXPECT_EQ(match.named("ryze"), &match.players[1]);
    EXPECT_EQ(match.named("Ryze（人机）"), &match.players[1]);
    EXPECT_EQ(match.named("Ashe"), nullptr) << "a player, who has a name";
}

TEST(LiveMatch, KnowsPlayersInEventsByTheirChampions) {
    // The references below point into this document, so the changes have to be made before it is
    // read into a match.
    Json told = parsed(answer);
    Json& kill = told.member("events").member("Events").item(1);
    // Both forms of a champion's name have to work: this is the translated one, while Darius below
    // appears only in the rawChampionName of a player shown as 诺手.
    kill.set("KillerName", "孙悟空");
    kill.set("VictimName", "Darius");
    // Zed is a champion too, but here it is the name of player 1, who plays another one.
    kill.set("Assisters", Json::array({"Zed"}));
    const LiveMatch match = live_match(told);
    EXPECT_EQ(match.at(match.events[1].killer), match.me());
    EXPECT_EQ(match.at(match.events[1].victim), match.lane_opponent());
    EXPECT_TRUE(match.events[1].has_part(1)) << "a name comes first, whatever he plays";

    // The last player now has the same champion as player 2. The event still says Darius, which
    // fits both, so the victim must stay empty rather than be the first match.
    Json& other = told.member("allPlayers").item(3);
    other.set("championName", "诺手");
    other.set("rawChampionName", "game_character_displayname_Darius");
    EXPECT_FALSE(live_match(told).events[1].victim) << "two play him";
}

// Nothing of what is missing may read as a no.
TEST(LiveMatch, LeavesOutWhatTheGameDidntTell) {
    // An empty object is still a valid answer and gives a match without players. That tells_events
    // is false keeps its empty list from meaning that nothing has happened yet.
    const LiveMatch nothing = live_match("{}");
    EXPECT_TRUE(nothing.players.empty() && !nothing.me() && !nothing.lane_opponent() && !nothing.game_time);
    EXPECT_FALSE(nothing.tells_events || nothing.is_classic());

    Json unseen = parsed(answer);
    // The values themselves stay in the record, dead for another 17.5 seconds at level 10. The
    // marks alone must make them unknown.
    unseen.member("allPlayers")
        .item(2)
        .set("observed", parsed(R"({"isDead": false, "respawnTimer": false, "level": false})"));
    // This replaces the whole record, leaving out the scores and spells. The single item has no
    // itemID, which makes the items unknown as a whole instead of an empty list.
    unseen.member("allPlayers").item(1) =
        parsed(R"({"championName": "盲僧", "team": "ORDER", "items": [{"slot": 0}]})");
    unseen.member("events").member("Events").item(2).erase("EventTime");
    const LiveMatch match = live_match(unseen);
    const LivePlayer &opponent = *match.lane_opponent(), &ally = match.players[1];
    // The negation asks whether an optional is empty, so one that holds false would fail here.
    EXPECT_TRUE(!opponent.dead && !opponent.respawns_in && !opponent.level) << "marked as not observed";
    EXPECT_TRUE(!ally.dead && !ally.items && !ally.scores.deaths && !ally.has_spell(SummonerSpell::flash));
    EXPECT_FALSE(match.tells_events) << "an event without its time";
    // Of five entries the one without a time and the repeated one fall away, which leaves three.
    // The rest can still be used, although the list no longer counts as complete.
    EXPECT_EQ(match.events.size(), 3u);
}

TEST(LiveMatch, TakesNobodyForAnother) {
    Json two_of_a_name = parsed(answer);
    // These are the places of the two enemies, who now share both a name and a position.
    for (const int place : {2, 3}) {
        Json& player = two_of_a_name.member("allPlayers").item(place);
        player.set("riotIdGameName", "Twin");
        player.set("position", "TOP");
    }
    two_of_a_name.member("events").member("Events").item(1).set("VictimName", "Twin");
    const LiveMatch match = live_match(two_of_a_name);
    // The shared name is ambiguous and gives nobody, while the killer in the same event is still
    // resolved.
    EXPECT_FALSE(match.events[1].victim);
    EXPECT_FALSE(match.events[1].killer == std::nullopt);
    // With two enemies on top there is no single opponent, so neither is chosen.
    EXPECT_EQ(match.lane_opponent(), nullptr);
}

// The texts lie in the document, which a copy shares.
TEST(LiveMatch, OutlivesWhereItWasReadFrom) {
    // The optional allows the original to be destroyed while its copy lives on. If the copy didn't
    // keep the document alive, the texts read below would point into freed memory.
    std::optional<LiveMatch> first = live_match(answer);
    const LiveMatch copy = *first;
    first.reset();
    EXPECT_EQ(copy.me()->champion_name, "孙悟空");
    EXPECT_EQ(copy.events[1].victim_name, "Rival");
}

}
}
