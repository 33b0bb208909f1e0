/*
 * Plays a match to the program state by state and listens on the socket for the notices that it
 * sends unasked. The fixture holds the items of all ten players and the events so far; has and
 * happens change them, and play puts them into the story and sends it. A notice comes from what
 * differs between two states, so whatever is to count as known has to be in the first one.
 */
#include <gmock/gmock.h>
#include "support/game_window/scripted_game_window.hpp"
#include "support/net/match_story.hpp"
#include "support/net/socket_listener.hpp"
#include "support/parsed.hpp"
#include "support/program/coached_match.hpp"

// What the player is told in a match without having asked for it.
namespace tarnivel::test {
namespace {

constexpr int me = 2, darius = 5, syndra = 7;  // places in the story's list of players

struct ToldInAMatch : CoachedMatch {
    // One empty list for each player, since has and play reach into items by index.
    ToldInAMatch() {
        for (int i = 0; i < 10; ++i) items.push(Json::array());
    }

    StartedProgram start() {
        return CoachedMatch::start(parsed(R"({"clientLocale": "en-US",
            "activeVisualConfig": {"coachVoiceEnabled": true, "riftCompanionVoiceEnabled": true}})"));
    }
    // Replaces the story's own items and events and keeps the player alive, so that the notices
    // come from what the test has set.
    void play(double game_time) {
        Json match = story_at(game_time);
        for (int i = 0; i < 10; ++i) match.member("allPlayers").item(i).set("items", std::as_const(items)[i]);
        match.member("allPlayers").item(me).set("isDead", false);
        match.member("events").set("Events", events);
        CoachedMatch::play(std::move(match));
    }
    // Replaces everything the player holds. Giving the same item with a smaller count is how a
    // test uses one up.
    void has(int player, int item, int count = 1) {
        items.item(player) = Json::array({Json::object({{"itemID", item}, {"count", count}})});
    }
    void happens(std::string_view event) { events.push(parsed(event)); }

    // The first text that tells of a decision of this kind
    static Json next(SocketListener& listener, const char* decision) {
        return listener.next("LIVE_GUIDANCE_UPDATE", [&](const Json& card) { return card[decision].is_object(); });
    }

    Json items = Json::array(), events = Json::array();
};

TEST_F(ToldInAMatch, OfItemsWardsAndFeats) {
    StartedProgram program = start();
    program.wait_for_main_window();
    const ScriptedGameWindow window({100, 50, 1280, 720}, display.name());
    SocketListener listener;
    // Belongs to the first state, at 600 seconds: two wards, of which one will be missing later,
    // and a kill and a dragon that are long past.
    has(syndra, 2055, 2);
    happens(
        R"({"EventID": 1, "EventName": "ChampionKill", "EventTime": 300, "KillerName": "Tester", "VictimName": "Syndra"})");
    happens(
        R"({"EventID": 2, "EventName": "DragonKill", "EventTime": 330, "KillerName": "Tester", "DragonType": "Fire", "Stolen": "False", "Assisters": []})");
    begin_match();
    play(600);

    has(darius, 3190);  // which no reminder tells
    play(601);
    const Json purchase = next(listener, "equipmentNoticeDecision");
    EXPECT_EQ(purchase["displayMode"], Json("equipment_notice"));
    EXPECT_EQ(purchase["primaryTip"], Json("The enemy top laner just bought a key item."));
    EXPECT_EQ(purchase["equipmentNoticeDecision"]["eventKey"], Json("item-purchase:darius:3190"));

    // One ward instead of two. That it is gone doesn't prove where it went, hence the careful
    // wording of the tip.
    has(syndra, 2055);
    play(602);
    const Json ward = next(listener, "wardNoticeDecision");
    EXPECT_EQ(ward["primaryTip"], Json("The enemy mid laner may have placed a Control Ward."));
    EXPECT_EQ(ward["wardNoticeDecision"]["eventKey"], Json("ward-use:syndra:1"));

    // Kill and double kill arrive in the same state, and the companion has to speak of the double
    // one.
    happens(
        R"({"EventID": 3, "EventName": "ChampionKill", "EventTime": 603, "KillerName": "Tester", "VictimName": "Syndra"})");
    happens(R"({"EventID": 4, "EventName": "Multikill", "EventTime": 603, "KillerName": "Tester", "KillStreak": 2})");
    play(603);
    EXPECT_EQ(next(listener, "companionVoiceDecision")["companionVoiceDecision"]["kind"], Json("double"))
        << "the first thing that the companion says: it was silent about the kill from before";
    // A dragon returns five minutes after its death. This one died at 330 seconds and is due at
    // 630, so its timer still runs at 603.
    program.wait_until("overlay-main",
                       "document.querySelector('[data-surface=objective-timers]')?.innerText.includes('Dragon')");
}

}
}
