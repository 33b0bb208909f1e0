/*
 * Lets a player's gold grow to the price of the next item and checks when the build overlay
 * appears, what is said and that it goes away again. The scripted backend works out its plan from
 * the gold in each question, and the match takes that gold from a variable the test changes while
 * playing. The page's text and the window's visibility are checked apart, as the page can have its
 * text while the window is hidden.
 */
#include <gmock/gmock.h>
#include <atomic>
#include "base/core/json_fields.hpp"
#include "platform/system/windows.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/net/match_story.hpp"
#include "support/net/socket_listener.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"

namespace tarnivel::test {
namespace {

// The Black Cleaver costs 1300 more.
Json cleaver_next(const Json& asked) {
    // Exactly 1300 is enough; 1200, or a question without gold, leaves the plan waiting.
    const bool is_payable = asked["currentGold"].as_f64().value_or(0) >= 1300;
    Json plan = parsed(R"({"schemaVersion":"build_plan_v1","status":"ready","basis":"adaptive_plan",
        "target":{"itemId":3071,"name":"Black Cleaver","remainingCost":1300},"decision":{"recheckAfterSeconds":3}})");
    // The plan repeats these from the question, so it can be matched to the state of the game it
    // was made for.
    for (const char* name : {"requestRevision", "inventoryRevision", "lockRevision", "matchId", "role"})
        plan.set(name, asked[name]);
    // An unknown version is left out of the plan instead of being repeated.
    if (asked["gameVersion"].as_text() != "unknown") plan.set("gameVersion", asked["gameVersion"]);
    plan.set("championId", asked["player"]["championId"]);
    plan.set("purchasePlan", Json::object({{"schemaVersion", "build_purchase_plan_v1"},
                                           {"priceBasis", "catalog_standard"},
                                           {"advisoryOnly", true},
                                           {"shopVerified", false},
                                           {"targetItemId", 3071},
                                           {"targetCompleted", is_payable},
                                           {"status", is_payable ? "ready" : "waiting"}}));
    return plan;
}

bool shows_overlay(bool expected) {
    // Lists the windows anew until one with this exact title is visible, or none is, as expected.
    // For false, a window that does not exist counts as hidden. It passes the first time the state
    // is met and does not show that it lasts.
    return eventually([&] {
        return expected == std::ranges::any_of(list_windows().value(), [](const DesktopWindow& found) {
                   return found.title == "Tarnivel — overlay-build" && found.visible;
               });
    });
}

TEST_F(CoachedMatch, TellsWhenTheGoldReachesTheNextItem) {
    ScriptedBackend backend;
    backend.answer_with("POST /api/coach/build-plan", cleaver_next);
    StartedProgram program = start(parsed(R"({"clientLocale": "en-US", "buildOverlay": {"autoGold": true}})"));
    program.wait_for_main_window();
    setenv("DISPLAY", display.name().c_str(), 1);
    const ScriptedGameWindow window({0, 0, 1280, 720}, display.name());
    SocketListener listener;
    begin_match();
    // Atomic, so that the match can go on reading it while the test changes it.
    std::atomic<double> gold = 1200;
    // The function makes the match for each moment with the gold of that moment. Nobody owns an
    // item, so the full price is still to be paid.
    play_on(300, [&](double game_time) {
        Json match = story_at(game_time);
        match.member("activePlayer").set("currentGold", gold.load());
        match.member("gameData").set("gameVersion", "16.15.1");
        for (Json& player : match.member("allPlayers").items()) player.set("items", Json::array());
        return match;
    });
    ASSERT_TRUE(backend.wait_for("POST /api/coach/build-plan"));
    program.wait_until("overlay-build", "document.body.innerText.includes('100 gold to go')");
    // At 1200 the page already tells of the 100 missing, but the window must not come up for that.
    EXPECT_TRUE(shows_overlay(false));

    // Reaches the price exactly, the smallest amount that makes the plan ready.
    gold = 1300;
    program.wait_until("overlay-build", "document.body.innerText.includes('Enough gold')");
    EXPECT_TRUE(shows_overlay(true));
    // Other guidance may be told in between, so the messages are passed over until one speaks of
    // the item.
    const Json card = listener.next("LIVE_GUIDANCE_UPDATE", [](const Json& told) {
        return text_of(told["speech"]["text"]).contains("Black Cleaver");
    });
    EXPECT_EQ(card["speech"]["text"], Json("Gold covers Black Cleaver. Consider it on your next shop."));
    // The overlay came by itself and has to go by itself, before the key is tried.
    EXPECT_TRUE(shows_overlay(false));
    // The key works as a switch: the first press brings the overlay back, the second takes it
    // away.
    for (const bool pinned : {true, false}) {
        display.press_key('p');
        display.release_key('p');
        EXPECT_TRUE(shows_overlay(pinned));
    }
}

}
}
