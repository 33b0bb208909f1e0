/*
 * Follows one piece of advice for a support player through its whole course. The backend says what
 * it is capable of and is asked to prepare, a map from the sidecar makes the program ask for a
 * tip, the overlay shows the tip, and events about it go back to the backend. The constructor
 * scripts the answers, and begin() starts the program and then the match. The map is left to the
 * test, because the time before it is seen is checked as well.
 */
#include <gmock/gmock.h>
#include "support/backend/scripted_backend.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/net/match_story.hpp"
#include "support/net/socket_listener.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/sidecar/scripted_sidecar.hpp"

namespace tarnivel::test {
namespace {

constexpr std::string_view tips = "POST /api/coach/strategic-tip", tip_events = "POST /api/coach/strategic-tip/events";

// The player is the team's support, who reaches the third level in the first minute that he is seen.
Json support_at(double game_time) { return with_player_in("UTILITY", story_at(game_time)); }

// What the backend proposes, for the moment that it was asked about
Json proposal(const Json& asked) {
    // The keys and the expiry are copied from the question, so the decision belongs to the very
    // moment that was asked about. Only the record's id and the text are fixed.
    const Json& moment = asked["supportDecisionPilot"];
    Json decision = Json::object({{"recordId", "r1"}, {"expiresAtGameTime", moment["expiresAtGameTime"]}});
    for (const char* key : {"accountKey", "gameId", "windowId", "dependencyFingerprint"})
        decision.set(key, moment[key]);
    return Json::object({{"text", "Ward the river, then come back"}, {"supportDecisionPilot", std::move(decision)}});
}

// The support and his carry beside a wave of so many
Json map_with_wave(int minions) {
    Json frame = parsed(R"({"heroes": [], "minimap_champions": [
        {"champion": "Ahri", "confidence": 0.95, "game_coord": {"x": 11000, "y": 2200}},
        {"champion": "Jinx", "confidence": 0.95, "game_coord": {"x": 11400, "y": 2300}}]})");
    // The sides take turns, beginning with an ally: seven minions are four allies and three
    // enemies, with progress from 0.50 to 0.56, and four are two of each.
    for (int n = 0; n < minions; ++n)
        frame.member("minions").push(Json::object({{"team", n % 2 ? "enemy" : "ally"},
                                                   {"lane_region", "bot"},
                                                   {"confidence", 0.9},
                                                   {"lane_meta", Json::object({{"progress", 0.5 + 0.01 * n}})}}));
    return frame;
}

struct SupportDecision : CoachedMatch {
    SupportDecision() {
        backend.answer(
            "GET /api/coach/strategic-tip/capabilities",
            parsed(R"({"supportDecisionPilot": {"enabled": true, "capability": "support_decision_pilot_v1"}})"));
        backend.answer("POST /api/coach/mainline", parsed(R"({"opening_brief": {"title": "Protect Jinx"},
                                                              "coachPlan": {"focus": "Protect Jinx"}})"));
        backend.answer_with(tips, [this](const Json& asked) {
            // It thinks for some ticks of the coach, and the wave moves on.
            constexpr std::string_view tick = "GET /liveclientdata/allgamedata";
            // This runs while the program's question is still open. The wave shrinks from seven to
            // four and four more ticks pass, so the answer refers to a map that has changed
            // meanwhile, and the test expects it to be shown all the same.
            sidecar.show(map_with_wave(4));
            EXPECT_TRUE(game.wait_for(tick, game.times_seen(tick) + 4));
            return proposal(asked);
        });
        backend.answer(tip_events, Json::object());
    }
    void begin() {
        program.reset(new StartedProgram(start(parsed(R"({"clientLocale": "en-US"})"))));
        program->wait_for_main_window();
        setenv("DISPLAY", display.name().c_str(), 1);
        window.emplace(Bounds{0, 0, 1280, 720}, display.name());
        // The flag is read for each moment that is played, so a test can let the player die in the
        // middle of the match.
        play_on(150, [this](double game_time) {
            Json match = support_at(game_time);
            if (is_dead) match.member("allPlayers").item(2).set("isDead", true);
            return match;
        });
        begin_match(7001, "UTILITY");
    }
    std::vector<Json> events(std::string_view member = "event") const {
        std::vector<Json> found;
        for (const ServerRequest& request : backend.seen())
            if (request.path().ends_with("/strategic-tip/events")) found.push_back(parsed(request.body)[member]);
        return found;
    }

    ScriptedBackend backend;
    ScriptedSidecar sidecar;
    Variable executable{"TARNIVEL_OSTREL_EXE", sidecar.program().string()};
    // It is declared after the backend and the sidecar, so it is destroyed before them and doesn't
    // lose them while it still runs.
    std::unique_ptr<StartedProgram> program;
    std::optional<ScriptedGameWindow> window;
    std::atomic<bool> is_dead = false;
};

TEST_F(SupportDecision, IsAdvisedOnceTheMapIsSeen) {
    begin();
    // The backend gets ready, but nobody knows yet whether an enemy is near.
    ASSERT_TRUE(backend.wait_for("POST /api/coach/strategic-tip/prepare"));
    EXPECT_EQ(backend.times_seen(tips), 0);

    sidecar.show(map_with_wave(7));
    ASSERT_TRUE(backend.wait_for(tips));
    program->wait_until("overlay-main", "document.body.innerText.includes('Ward the river, then come back')");
    ASSERT_TRUE(backend.wait_for(tip_events, 2));
    // The two events may arrive in either order, so only their presence is checked.
    EXPECT_THAT(events(), testing::UnorderedElementsAre(Json("delivered"), Json("viewed")));

    // He is asked whether it helped once a click costs him nothing.
    const char* button = R"((() => {
        const box = document.getElementById("opinion-outdated")?.getBoundingClientRect();
        return box && [box.left + box.width / 2, box.top + box.height / 2].map(Math.round);
    })())";
    EXPECT_TRUE(program->evaluate("overlay-main", button).is_null());
    is_dead = true;
    program->wait_until("overlay-main", button);
    // The place is measured anew before each click, since the button may move. That it has gone is
    // the sign that a click was taken.
    EXPECT_TRUE(eventually([&] {
        const Json place = program->evaluate("overlay-main", button);
        if (!place.is_array()) return true;
        display.click(static_cast<int>(*place[0].as_i64()), static_cast<int>(*place[1].as_i64()));
        return false;
    }));
    ASSERT_TRUE(backend.wait_for(tip_events, 3));
    EXPECT_THAT(events("reasonCode"), testing::Contains(Json("outdated")));
}

}
}
