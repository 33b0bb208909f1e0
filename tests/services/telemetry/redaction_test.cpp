/*
 * Checks that names, tags, ids, secrets and paths are taken out of telemetry before it is sent.
 * IdentityMap is built from the ten players of a match and turns each into a pseudonym by place;
 * Redaction uses it to walk through a whole JSON record. What can't be replaced with certainty is
 * dropped, written as UnknownParticipant or refused with an error. The tests therefore look at
 * has_losses as well as at the result, which tells whether something of value was lost on the way.
 */
#include "services/telemetry/redaction/redaction.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel::telemetry {
namespace {

// The order matters: the player at index n becomes Player n + 1 with the tag T000 and that number,
// up to T0010. Alpha at index 1 is thus Player2#T0002.
constexpr const char* names[] = {"Mira", "Alpha", "Gray Fox", "Oda", "Sven", "Pia", "Ludo", "Noor", "Ines", "Kai"};

// As the game tells them
Json player(std::string_view name, std::string_view tag = "EU1") {
    const std::string whole = fmt::format("{}#{}", name, tag);
    return Json::object({{"riotId", whole}, {"summonerName", whole}, {"riotIdGameName", name}, {"riotIdTagLine", tag}});
}
Json roster() {
    Json players = Json::array();
    for (const char* name : names) players.push(player(name));
    return players;
}
// The place counts from 0, so 4 puts the new player where Player5 is expected.
Json roster_with(std::size_t place, Json player) {
    Json players = roster();
    players.item(place) = std::move(player);
    return players;
}

TEST(IdentityMap, KnowsTenPlayersOrNobody) {
    struct Case {
        const char* name;
        Json roster;
        const char* result;
    };
    Json nine = Json::array();
    for (const char* name : {"a", "b", "c", "d", "e", "f", "g", "h", "i"}) nine.push(player(name));
    // An incomplete roster gives no map at all. If one name is unclear, there is a map, but it
    // names nobody: even Alpha, whose own name is clear, becomes UnknownParticipant.
    const Case cases[] = {
        {"ten", roster(), "Player2#T0002"},
        {"nine", nine, "identity_roster_invalid"},
        {"somebody without a name", roster_with(4, parsed(R"({"team": "ORDER"})")), "identity_roster_invalid"},
        {"a word of the records", roster_with(4, player("Team")), "UnknownParticipant"},
        {"two of one name", roster_with(4, parsed(R"({"summonerName": "Mira"})")), "UnknownParticipant"},
        {"another one's pseudonym", roster_with(4, player("Player3")), "UnknownParticipant"},
    };
    for (const Case& c : cases) {
        const auto map = IdentityMap::build(c.roster);
        // An error from build() is passed on, so that one column of the table holds either kind of
        // result.
        const auto told = map ? map->redact("Alpha#EU1", IdentityMap::Text::of_players) : std::unexpected(map.error());
        EXPECT_EQ(told ? *told : told.error().text(), c.result) << c.name;
        EXPECT_EQ(map && map->index_for_name("Alpha"), c.name == std::string_view("ten")) << c.name;
    }
}

TEST(IdentityMap, WritesTextsWithoutNames) {
    // This name is also how each pseudonym begins. In "Player, then Alpha" the Player2 that is
    // written for Alpha must not be taken for this player.
    Json players = roster_with(4, player("Player", "EU2"));
    players.item(2).set("puuid", std::string(78, 'x'));
    const IdentityMap map = IdentityMap::build(players).value();
    const std::string token(78, 'a'), unredacted = "identity_unredacted";
    struct Case {
        std::string text, of_players, other;
    };
    // A name with a foreign tag is still replaced whole. In other texts a sentence with a name is
    // refused, and a text that is nothing but a name is ambiguous. An unbroken run of 78
    // characters counts as an id and 77 don't, yet the long word with underscores passes with its
    // 88.
    const Case cases[] = {
        {"Alpha#EU1", "Player2#T0002", "identity_ambiguous"},
        {"gg Alpha#EU1", "gg Player2#T0002", unredacted},
        {"Alpha#NA9 and Gray Fox#EU1", "Player2#T0002 and Player3#T0003", unredacted},
        {"Player, then Alpha", "Player5, then Player2", unredacted},
        {"riot:" + std::string(78, 'x'), "Player3", "Player3"},
        {"riot:nobody", unredacted, unredacted},
        {"gg Stranger#EU1", unredacted, unredacted},
        {"ready for dragon", "ready for dragon", "ready for dragon"},
        {R"(D:\games\lol)", unredacted, unredacted},
        {"/media/lena/videos", unredacted, unredacted},
        {"in /mnt/videos", unredacted, unredacted},
        {"Bearer x1", unredacted, unredacted},
        {"id " + token, unredacted, unredacted},
        {token.substr(1), token.substr(1), token.substr(1)},
        {"ally_low_hp_or_recent_health_drop_plus_enemy_over_river_plus_strong_nearby_can_direct_go",
         "ally_low_hp_or_recent_health_drop_plus_enemy_over_river_plus_strong_nearby_can_direct_go",
         "ally_low_hp_or_recent_health_drop_plus_enemy_over_river_plus_strong_nearby_can_direct_go"},
    };
    const auto result = [&](const Case& c, IdentityMap::Text kind) {
        const auto redacted = map.redact(c.text, kind);
        return redacted ? *redacted : redacted.error().text();
    };
    for (const Case& c : cases) {
        EXPECT_EQ(result(c, IdentityMap::Text::of_players), c.of_players) << c.text;
        EXPECT_EQ(result(c, IdentityMap::Text::other), c.other) << c.text;
    }
}

// The redaction is built from the map, so the map has to be declared first.
struct RedactionTest : testing::Test {
    const IdentityMap map = IdentityMap::build(roster()).value();
    Redaction redaction{map};
};

TEST_F(RedactionTest, KeepsWhatHappenedAndNobodysName) {
    struct Case {
        const char* name;
        const char* record;
        const char* kept;
        bool has_losses = false;
    };
    // Dropping secrets, machine paths and key settings is intended and isn't a loss. hotkeyMap
    // goes only below settings, at whatever depth it is found there. A tag is replaced by means of
    // the name beside it, so alone it is lost. In a list an unclear entry becomes
    // UnknownParticipant instead of vanishing, which keeps the others in their places.
    const Case cases[] = {
        {"secrets and machines", R"({"Access-Token": 1, "user_access_token": 1, "myPuuidList": [], "tokenCount": 3,
            "logPath": "C:\\logs", "skillPath": "q then w"})",
         R"({"tokenCount": 3, "skillPath": "q then w"})"},
        {"settings", R"({"hotkeyMap": 1, "settings": {"hotkeyMap": 1, "a": {"overlayPath": "x", "volume": 2},
            "managedDirectories": ["/srv/lena"]}})",
         R"({"hotkeyMap": 1, "settings": {"a": {"volume": 2}}})"},
        {"a player", R"({"riotId": "Alpha#EU1", "tagLine": "EU1", "summonerName": "", "championName": "Ahri"})",
         R"({"riotId": "Player2#T0002", "tagLine": "T0002", "summonerName": "", "championName": "Ahri"})"},
        {"nobody's tag", R"({"tagLine": "EU1"})", "{}", true},
        {"not a name", R"({"gameName": 5})", "{}", true},
        {"a stranger", R"({"gameName": "Stranger"})", "{}", true},
        {"killers", R"({"KillerName": "Kai", "killer": "SRU_Baron", "Assisters": ["Oda", "Ines"]})",
         R"({"KillerName": "Player10", "killer": "SRU_Baron", "Assisters": ["Player4", "Player9"]})"},
        {"unknown killers", R"({"KillerName": "Baron", "Assisters": ["Oda", 7]})",
         R"({"KillerName": "UnknownParticipant", "Assisters": ["Player4", "UnknownParticipant"]})", true},
        {"by name", R"({"Alpha": 1, "Alpha#EU1": 2, "gameId": 3})",
         R"({"Player2": 1, "Player2#T0002": 2, "gameId": 3})"},
        {"texts", R"({"answer": "Alpha is low", "note": "Alpha is low", "list": ["Alpha is low", 1]})",
         R"({"answer": "Player2 is low", "list": ["UnknownParticipant", 1]})", true},
        {"a victim's champion", R"({"targetChampion": "Oda", "victimName": "Oda"})",
         R"({"targetChampion": "Player4", "victimName": "Player4"})"},
    };
    for (const Case& c : cases) {
        const auto redacted = redaction.redact(parsed(c.record)).value();
        EXPECT_EQ(redacted.value, parsed(c.kept)) << c.name;
        EXPECT_EQ(redacted.has_losses, c.has_losses) << c.name;
    }
}

TEST_F(RedactionTest, LosesNoFrameToAPlayerWhoIsCalledLikeIt) {
    // The keys begin with the player's name but are longer words, so they must stay as they are.
    const IdentityMap game = IdentityMap::build(roster_with(4, player("game"))).value();
    const Json record = parsed(R"({"gameId": 1, "gameData": {"gameTime": 2.5}})");
    EXPECT_EQ(Redaction(game).redact(record).value().value, record);
}

TEST_F(RedactionTest, EndsInTheDeep) {
    Json deep = 1;
    // 65 arrays inside each other are more than is followed; null takes the place of what lies
    // deeper, and that counts as a loss.
    for (int i = 0; i < 65; ++i) deep = Json::array({std::move(deep)});
    const auto redacted = redaction.redact(deep).value();
    EXPECT_TRUE(redacted.has_losses);
    EXPECT_TRUE(redacted.value.to_text().contains("null"));

    const IdentityMap unclear = IdentityMap::build(roster_with(4, player("mid"))).value();
    // Even an empty record reports losses here, because "mid" makes the whole map unclear.
    EXPECT_TRUE(Redaction(unclear).redact(parsed("{}")).value().has_losses);
    // A bare text has no key that tells what it is, so the call fails instead of guessing.
    EXPECT_EQ(redaction.redact("Alpha").error().text(), "identity_ambiguous");
}

}
}
