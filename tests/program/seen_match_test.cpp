/*
 * Runs the whole program against a scripted match and a scripted sidecar, and checks what the
 * coach tells when he combines the two. Each test hands the sidecar a frame, starts the program
 * with reminder settings made for it, and listens on the socket for the outcome. The frame is set
 * before the start, so that the program never meets a sidecar with nothing to show. Match data
 * comes from a story that is asked for by game time, and small functions bend it to the case.
 */
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "services/recording/documents/compact_sample.hpp"
#include "support/drawn_text/drawn_text.hpp"
#include "support/net/socket_listener.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/sidecar/scripted_sidecar.hpp"
#include "support/stored_reminders.hpp"

// What the coach tells of a match that he sees.
namespace tarnivel::test {
namespace {

struct SeenMatch : CoachedMatch {
    // The fields of the condition are laid over defaults that mean the player's own place and "at
    // least". The result replaces the whole list of conditions in the stored rule, so that no
    // other condition can hold the reminder back.
    static Json rule_on(const char* condition) {
        Json waited_for = changed(parsed(R"({"team": "my", "position": "self", "compare": "gte"})"), condition);
        return reminder_settings(changed_at(stored_rule(), "/conditions", Json::array({std::move(waited_for)})));
    }
    // Whether one is told in the next seconds, by the sidecar's clock
    static bool hears_notice_within(SocketListener& listener, Duration time) {
        // The end is compared with the observation times that the sidecar's health messages carry,
        // not with the time at which they are read. On a slow machine the wait therefore lasts
        // until the sidecar has really looked that long, and false means more than that nothing
        // came in time.
        const std::uint64_t end_ms = system_clock().unix_ms_u64() + static_cast<std::uint64_t>(time / 1ms);
        for (;;) {
            const Json message = listener.next();
            const Json &type = message["type"], &data = message["data"];
            if (type.as_text() == "LIVE_GUIDANCE_UPDATE" && data["coachNoticeDecision"].is_object()) return true;
            // A message without a time counts as 0 and can't end the wait.
            if (type.as_text() == "OSTREL_HEALTH" && data["observedAtMs"].as_u64().value_or(0) >= end_ms) return false;
        }
    }

    // Of the champions that the last sample of the match's recording shows on the map
    std::string recorded_champions() const {
        std::string champions;
        std::error_code none;
        // With the error code, a folder that doesn't exist yet gives an empty range instead of an
        // exception.
        for (const auto& recording : fs::directory_iterator(profile.data_folder() / "data/raw", none)) {
            std::istringstream lines(read_file(recording.path() / "live_client_samples.jsonl").value_or(""));
            for (std::string line; std::getline(lines, line);) {
                const auto stored = parse_json(line);
                // A row that can't be parsed or decoded counts as an empty sample.
                const Json sample = stored ? recording::decode_stored_sample_row(*stored).value_or(Json()) : Json();
                // Cleared for each row, so that only the icons of the last one remain.
                champions.clear();
                for (const Json& icon : sample["visualEvidence"]["minimap_positions"].items())
                    champions += fmt::format("{} ", text_of(icon["champion"]));
            }
        }
        return champions;
    }

    // Must stand before the variable, whose initial value asks it for its program. The variable in
    // turn is set before a test's body starts the program.
    ScriptedSidecar sidecar;
    Variable executable{"TARNIVEL_OSTREL_EXE", sidecar.program().string()};
};

struct Seen {
    const char* champion;
    int x, y;
};
Json minimap_with(std::initializer_list<Seen> champions) {
    Json icons = Json::array();
    for (const auto& [champion, x, y] : champions)
        icons.push(Json::object({{"champion", champion},
                                 {"confidence", 0.9},
                                 {"game_coord", Json::object({{"x", x}, {"y", y}, {"xy_valid", true}})}}));
    return Json::object({{"heroes", Json::array()}, {"minimap_champions", std::move(icons)}});
}

// Four champions stay where they are in both frames. Only Jinx moves, from (13000, 1500) to
// (10000, 4000), next to Vi and Thresh, and so makes two into the three that the rule counts.
TEST_F(SeenMatch, ThreeAtTheDragonAreCounted) {
    const Seen vi{"Vi", 9000, 5000}, thresh{"Thresh", 9500, 4600}, ahri{"Ahri", 7400, 7400},
        garen{"Garen", 2000, 12000};
    sidecar.show(minimap_with({vi, thresh, ahri, garen, {"Jinx", 13000, 1500}}));
    StartedProgram program =
        start(rule_on(R"({"kind": "objective_reach", "objective": "dragon", "seconds": 10, "count": 3})"));
    program.wait_for("main_ready");
    SocketListener listener;
    play_on(300);
    begin_match();
    // Before the sidecar's picture is ready, silence would prove nothing about the count.
    while (listener.next("OSTREL_HEALTH")["visual_ready"].as_bool() != true) {
    }
    EXPECT_FALSE(hears_notice_within(listener, 4s)) << "two are there";
    sidecar.show(minimap_with({vi, thresh, ahri, garen, {"Jinx", 10000, 4000}}));
    EXPECT_TRUE(hears_notice_within(listener, 3s));
    // The running program writes the recording, so it is read again until the row is there. Names
    // are in lower case in it, and the space keeps "viktor " from passing for "vi ".
    EXPECT_TRUE(eventually([&] { return recorded_champions().contains("vi "); })) << recorded_champions();
}

// The story's player in the jungle. From 4:50 on, his team lacks its top laner and its support.
Json jungle_at(double game_time) {
    Json match = with_player_in("JUNGLE", story_at(game_time));
    for (Json& player : match.member("allPlayers").items()) {
        const std::string champion(text_of(player["championName"]));
        const bool is_down = game_time >= 290 && (champion == "Garen" || champion == "Thresh");
        player.set("isDead", is_down);
        // Counts down to 5:50: at 300 there are 50 seconds left.
        player.set("respawnTimer", is_down ? 350 - game_time : 0.0);
    }
    return match;
}

TEST_F(SeenMatch, AJunglerIsToldToKeepAwayFromTheDragon) {
    // Without any heroes in the frame, the call has to come from the match's data.
    sidecar.show(parsed(R"({"heroes": []})"));
    StartedProgram program =
        start(rule_on(R"({"kind": "jungle_call", "call": "objective_risk", "lane": "any", "objective": "any"})"));
    program.wait_for("main_ready");
    SocketListener listener;
    begin_match(7001, "JUNGLE");
    play(jungle_at(285));  // what the coach finds when it judges for the first time is no news
    play_on(285, jungle_at);

    const Json notice = next_reminder(listener)["coachNoticeDecision"];
    // The allies are down from 290 on, but the call needs an objective as well, and must not come
    // in the ten seconds before 300.
    EXPECT_GE(notice["observedAtGameTime"].as_f64(), 300) << "there was no dragon yet";
    const Json& call = notice["jungleCall"];
    EXPECT_EQ(call["objective"], Json("dragon"));
    EXPECT_EQ(call["instance"], Json("dragon:300"));
    EXPECT_EQ(call["reason"], Json("lane_ally_down:bot"));
}

// Everybody has the same level, so that only the names above their heads tell the enemies apart.
constexpr int level_of_all = 9;
// Darius and Lee Sin get the names that the nameplates in the frame will show. Everybody is alive,
// whatever the story says of this time.
Json named_at(double game_time) {
    Json match = story_at(game_time);
    for (Json& player : match.member("allPlayers").items()) {
        const std::string champion(text_of(player["championName"]));
        player.set("level", level_of_all);
        player.set("isDead", false);
        if (champion == "Darius") player.set("riotIdGameName", "Hide on bush");
        if (champion == "LeeSin") player.set("riotIdGameName", "Ruler King");
    }
    return match;
}

// Adds one enemy in two places that share an id: the hero with health and level, and the nameplate
// with the drawn name. Health reaches a player only over this id and the name. The frame must
// already have both arrays.
void add_enemy(Json& frame, std::string_view id, double health, const std::string& name) {
    Json level = parsed(R"({"schemaVersion": "hero_level_reading_v1", "method": "badge_digit_templates_v1",
                            "status": "read", "score": 0.9, "margin": 0.2})");
    level.set("level", level_of_all);
    frame.member("heroes").push(Json::object({{"id", id},
                                              {"team", "enemy"},
                                              {"hp_ratio", health},
                                              {"confidence", 0.9},
                                              {"level_reading", std::move(level)}}));
    frame.member("enemyNameplates").push(drawn_nameplate(id, name));
}

TEST_F(SeenMatch, NamesAboveHeadsSayWhoIsLow) {
    const Variable frames_a_second("TARNIVEL_OSTREL_FPS", "1");  // a busy machine reads them in time, too
    Json frame = Json::object({{"heroes", Json::array()}, {"enemyNameplates", Json::array()}});
    add_enemy(frame, "h1", 0.2, "Hide on bush");
    add_enemy(frame, "h2", 0.8, "Ruler King");
    sidecar.show(frame);
    // A reminder whose text can't be filled at its moment isn't told.
    Json rules = Json::array();
    // The thresholds are 303, 306 and so on up to 360. If the names haven't been read when one of
    // them passes, the next gives another chance three seconds later.
    for (int i = 1; i <= 20; ++i) {
        rules.push(stored_rule(fmt::format("r{}", i), R"({"text": "Top {enemy_top_hp}, jungle {enemy_jungle_hp}"})"));
        rules.item(rules.size() - 1).member("conditions").item(0).set("value", 300 + 3 * i);
    }
    const Json settings = changed_at(reminder_settings({}), "/coachReminderLibraryV4/decks/0/rules", std::move(rules));
    StartedProgram program = start(settings);
    program.wait_for("main_ready");
    SocketListener listener;
    play_on(300, named_at);
    begin_match();
    // 0.2 belongs to "Hide on bush", who is Darius at the top, and 0.8 to "Ruler King", the
    // jungler. Swapped names would swap the numbers.
    EXPECT_EQ(next_reminder(listener)["primaryTip"], Json("Top 20, jungle 80"));
}

}
}
