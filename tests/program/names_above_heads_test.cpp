/*
 * Plays a match in which two enemies have the same level, so that only the drawn names tell which
 * seen hero is which player. The fixture gives both players their names in the match story and
 * puts heroes and pictures of nameplates into one frame for the sidecar. The test then starts the
 * program with reminders that quote the health of top and jungle, and waits for the first one that
 * could be filled.
 */
#include <gmock/gmock.h>
#include "base/core/codecs.hpp"
#include "support/drawn_text/drawn_text.hpp"
#include "support/net/match_story.hpp"
#include "support/net/socket_listener.hpp"
#include "support/program/coached_match.hpp"
#include "support/sidecar/scripted_sidecar.hpp"
#include "support/stored_reminders.hpp"

// Enemies of one level are told apart by the names that the game draws above them.
namespace tarnivel::test {
namespace {

constexpr int level = 9;

struct NamesAboveHeads : CoachedMatch {
    static Json match_at(double game_time) {
        Json match = story_at(game_time);
        // Everyone gets the same level and is alive, so neither sets one enemy apart from the
        // other.
        for (Json& player : match.member("allPlayers").items()) {
            player.set("level", level);
            player.set("isDead", false);
            const std::string_view champion = std::as_const(player)["championName"].as_text().value();
            // These names must equal the texts that the test has drawn on the plates, or no plate
            // would lead to a player.
            if (champion == "Darius") player.set("riotIdGameName", "Hide on bush");
            if (champion == "LeeSin") player.set("riotIdGameName", "Ruler King");
        }
        return match;
    }

    void see_enemy(std::string_view id, double health, const std::string& name) {
        frame.member("heroes").push(Json::object(
            {{"id", id},
             {"team", "enemy"},
             {"hp_ratio", health},
             {"confidence", 0.9},
             {"level_reading", changed(parsed(R"({"schemaVersion": "hero_level_reading_v1", "status": "read",
                                                  "method": "badge_digit_templates_v1", "score": 0.9, "margin": 0.2})"),
                                       fmt::format(R"({{"level": {}}})", level))}}));
        const BgrFrame plate = draw_text({.text = name, .width = 120, .height = 20, .x = 3, .y = 0});
        // The plate carries the same id as the hero above, which ties a name to a health. Width
        // and height go along because the pixels are sent as bare bytes.
        frame.member("enemyNameplates")
            .push(Json::object({{"id", id},
                                {"width", plate.width},
                                {"height", plate.height},
                                {"bgr", to_base64(std::string(plate.pixels.begin(), plate.pixels.end()))}}));
    }

    Json frame = Json::object({{"heroes", Json::array()}, {"enemyNameplates", Json::array()}});
    ScriptedSidecar sidecar;
    // Needs the sidecar's path, so the sidecar has to be declared before it.
    Variable executable{"TARNIVEL_OSTREL_EXE", sidecar.program().string()};
    Variable frames_a_second{"TARNIVEL_OSTREL_FPS", "1"};  // a busy machine reads them in time, too
};

TEST_F(NamesAboveHeads, SayWhoIsLow) {
    see_enemy("h1", 0.2, "Hide on bush");
    see_enemy("h2", 0.8, "Ruler King");
    sidecar.show(frame);
    // A reminder whose text can't be filled at its moment isn't told.
    Json settings = reminder_settings(stored_rule("r0", R"({"enabled": false})"),
                                      R"({"activeVisualConfig": {"coachVoiceEnabled": true}})");
    Json& rules = settings.member("coachReminderLibraryV4").member("decks").item(0).member("rules");
    for (int i = 1; i <= 20; ++i) {
        Json rule = stored_rule(fmt::format("r{}", i), R"({"text": "Top {enemy_top_hp}, jungle {enemy_jungle_hp}"})");
        // The values run from 310 for r1 to 500 for r20, all beyond the 300 at which play starts,
        // so later reminders get their turn if the plates are read late.
        rule.member("conditions").item(0).set("value", 300 + 10 * i);
        rules.push(std::move(rule));
    }
    StartedProgram program = start(settings);
    program.wait_for("main_ready");
    SocketListener listener;
    play_on(300, match_at);
    begin_match();
    Json card;
    while (!card["coachNoticeDecision"].is_object()) card = listener.next("LIVE_GUIDANCE_UPDATE");
    // 0.2 belongs to the top player and 0.8 to the jungler; mixed up, the text would read 80 and
    // 20.
    EXPECT_EQ(card["primaryTip"], Json("Top 20, jungle 80"));
}

}
}
