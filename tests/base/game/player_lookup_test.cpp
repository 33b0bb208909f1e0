/*
 * Checks how a player's record is matched with an entry of a list, and how the active player is
 * found in the game's data. Names, team, champion, abilities, level and runes speak for or against
 * an entry, and a context can supply side or champion. The lookup prefers no answer to a doubtful
 * one. Results point into the document that was searched, so the tests compare addresses.
 */
#include "base/game/player_lookup.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

TEST(PlayerLookup, FindsTheOneEntryThatBelongsToAPlayer) {
    struct Case {
        const char *name, *player, *entries, *context;
        int expected;  // -1: none
    };
    // Evidence has ranks. A full name with its tag decides first, and a different tag rules an
    // entry out even if the short names agree. The same field in both records beats the same text
    // in another: Foo as summonerName and riotIdGameName prefers the second entry, which shares
    // summonerName. Equally good entries give none. Blue and ORDER are one side, red and CHAOS the
    // other. A contradicting level, keystone or side excludes an entry that would fit otherwise.
    const Case cases[] = {
        {"by the full name in any case", R"({"riotId": "Foo#EUW"})",
         R"([{"riotIdGameName": "bar", "riotIdTagLine": "euw"}, {"riotIdGameName": "foo", "riotIdTagLine": "euw"}])",
         "{}", 1},
        {"different full names never match", R"({"riotId": "Foo#EUW", "summonerName": "Foo"})",
         R"([{"riotId": "Foo#NA1", "summonerName": "Foo"}])", "{}", -1},
        {"two of the same name are none", R"({"summonerName": "Foo"})",
         R"([{"summonerName": "Foo"}, {"summonerName": "foo"}])", "{}", -1},
        {"the better match counts", R"({"summonerName": "Foo", "riotIdGameName": "Foo"})",
         R"([{"riotIdGameName": "Foo"}, {"summonerName": "Foo"}])", "{}", 1},
        {"by team and champion", R"({"team": "blue", "championName": "Ahri"})",
         R"([{"team": "CHAOS", "championName": "Ahri"}, {"team": "ORDER", "championName": "阿狸"}])", "{}", 1},
        {"one champion in both teams", R"({"championName": "Ahri"})",
         R"([{"team": "CHAOS", "championName": "Ahri"}, {"team": "ORDER", "championName": "Ahri"}])", "{}", -1},
        {"the context knows the side", R"({"championName": "Ahri"})",
         R"([{"team": "CHAOS", "championName": "Ahri"}, {"team": "ORDER", "championName": "Ahri"}])",
         R"({"mapSide": "red"})", 0},
        {"the context speaks against the team", R"({"team": "red", "championName": "Ahri"})",
         R"([{"team": "CHAOS", "championName": "Ahri"}])", R"({"mapSide": "blue"})", -1},
        {"the context knows the champion", R"({"team": "ORDER"})",
         R"([{"team": "ORDER", "championName": "Jinx"}, {"team": "ORDER", "championName": "Ahri"}])",
         R"({"myHero": "阿狸"})", 1},
        {"by an ability", R"({"team": "ORDER", "abilities": {"Q": {"id": "AhriQ"}}})",
         R"([{"team": "ORDER", "championName": "Ahri"}])", "{}", 0},
        {"abilities of two champions",
         R"({"team": "ORDER", "abilities": {"Q": {"id": "AhriQ"}, "W": {"id": "AnnieW"}}})",
         R"([{"team": "ORDER", "championName": "Ahri"}])", "{}", -1},
        {"another level", R"({"championName": "Ahri", "level": 3})", R"([{"championName": "Ahri", "level": 4}])", "{}",
         -1},
        {"other runes", R"({"championName": "Ahri", "fullRunes": {"keystone": {"id": 8112}}})",
         R"([{"championName": "Ahri", "runes": {"keystone": 8005}}])", "{}", -1},
        {"nothing to go by", "{}", R"([{}, {"championName": "Ahri"}])", "{}", -1},
    };
    for (const Case& c : cases) {
        // Needs a name of its own, because the pointer found below leads into it.
        const Json entries = parsed(c.entries);
        const Json* found = find_player_entry(parsed(c.player), entries.items(), parsed(c.context));
        // Subtracting the start of the list turns the pointer into an index. This works only while
        // the function returns an element of this very list and not a copy.
        EXPECT_EQ(found ? found - entries.items().data() : -1, c.expected) << c.name;
    }
}

TEST(PlayerLookup, TheActivePlayerIsTheEntryElseWhatTheGameSays) {
    const Json known = parsed(R"({"activePlayer": {"summonerName": "Foo"},
                                  "allPlayers": [{"summonerName": "Foo", "team": "ORDER"}]})");
    // The roster entry is preferred because it knows more, here the team. Comparing addresses
    // tells it from activePlayer, which has the same name.
    EXPECT_EQ(&active_player_json(known), &known["allPlayers"][0]);
    EXPECT_EQ(active_player_roster_entry_by(known, {}), &known["allPlayers"][0]);

    const Json unknown = parsed(R"({"activePlayer": {"summonerName": "Foo"}, "allPlayers": []})");
    // With no entry in the roster the two functions differ: this one falls back to activePlayer,
    // the next has nothing to return.
    EXPECT_EQ(&active_player_json(unknown), &unknown["activePlayer"]);
    EXPECT_EQ(active_player_roster_entry_by(unknown, {}), nullptr);

    // Without activePlayer nobody is assumed to be the active one, even if the roster has a single
    // player.
    EXPECT_TRUE(active_player_json(parsed(R"({"allPlayers": [{"summonerName": "Foo"}]})")).is_null());
}

}
}
