#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "base/game/ganks/match_gank_profile.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/match_context.hpp"
#include "commands/postgame/payload/key_events.hpp"
#include "commands/postgame/payload/postgame_payload.hpp"
#include "commands/postgame/scenes/scene_manifest.hpp"
#include "support/played_match/made_up_match.hpp"

// What is told after a match agrees with its official timeline.
namespace tarnivel::commands {
namespace {

Json payload_for(const test::MadeUpMatch& match, std::string_view puuid) {
    return postgame_payload({.game_id = match.detail["gameId"].as_i64().value(),
                             .detail = match.detail,
                             .timeline = match.timeline,
                             .detail_source = "sgp",
                             .timeline_source = "sgp"},
                            build_match_context_from_detail(match.detail, puuid, "sgp"), {})
        .value();
}

Json scenes_of(const test::MadeUpMatch& match, const Json& payload) {
    const auto players = payload["core"]["match"]["roster"]["players"].items();
    const Json::Items roster(players.begin(), players.end());
    const Json::Items events = key_timeline_events(match.timeline, MatchRoster(roster));
    return build_scene_manifest({.game_id = match.detail["gameId"].as_i64().value(),
                                 .payload = payload,
                                 .recording = {},
                                 .clips = {},
                                 .events = events})["scenes"];
}

std::vector<std::string> times_of(const Json& scenes, std::initializer_list<std::string_view> tags) {
    std::vector<std::string> times;
    for (const Json& scene : scenes.items())
        if (one_of(scene["tag_code"], tags)) times.push_back(format_game_clock(scene["game_time"].as_f64().value()));
    return times;
}

std::string roles_of(const Json& payload) {
    std::string roles;
    for (const Json& player : payload["core"]["match"]["roster"]["players"].items())
        roles += fmt::format("{} {}, ", text_of(player["slot"]), text_of(player["role"]));
    return roles;
}

TEST(ToldMatch, HasItsFightsAndObjectivesWhoeverReadsIt) {
    struct Case {
        const char* match;
        std::vector<std::string> fights, dragons, others, buildings;
    };
    const Case cases[] = {
        {"comeback",
         {"06:41", "21:56", "27:52", "30:36"},
         {"05:52", "11:24", "17:12", "22:24", "27:46"},
         {"08:31", "15:54", "22:58", "29:44"},
         {"12:55", "13:42", "17:44", "19:18", "20:58", "23:58", "24:16", "25:06", "28:59", "29:09", "31:02", "31:09"}},
        {"thrown",
         {"20:41", "24:02", "31:03"},
         {"06:20", "11:33", "16:51", "22:08", "27:31"},
         {"08:24", "15:22", "21:25", "27:58"},
         {"09:50", "13:50", "15:58", "18:35", "19:46", "22:50", "23:21", "25:12", "26:40", "29:07", "29:16", "29:24",
          "31:40", "31:48"}}};
    for (const Case& c : cases) {
        const test::MadeUpMatch match = test::made_up_match(c.match);
        for (const Json& identity : match.detail["participantIdentities"].items()) {
            if (identity["participantId"].as_i64().value() % 3 != 1) continue;  // two of each team are enough
            SCOPED_TRACE(fmt::format("{}, player {}", c.match, identity["participantId"].to_text()));
            const Json payload = payload_for(match, text_of(identity["player"]["puuid"])),
                       scenes = scenes_of(match, payload);
            EXPECT_EQ(roles_of(payload),
                      "A1 TOP, A2 JUNGLE, A3 MID, A4 ADC, A5 SUPPORT, "
                      "E1 TOP, E2 JUNGLE, E3 MID, E4 ADC, E5 SUPPORT, ");
            EXPECT_EQ(times_of(scenes, {"teamfight"}), c.fights);
            EXPECT_EQ(times_of(scenes, {"dragon"}), c.dragons);
            EXPECT_EQ(times_of(scenes, {"objective", "herald", "baron"}), c.others);
            EXPECT_EQ(times_of(scenes, {"structure"}), c.buildings);
        }
    }
}

// Who was killed in a lane by the enemy jungler, or with his help, in the first fourteen minutes: the blue team first
TEST(ToldMatch, HasItsGanks) {
    const std::pair<const char*, std::vector<std::string>> cases[] = {
        {"comeback", {"TOP top 2", "TOP top 1", "MIDDLE mid 1", "BOTTOM bot 1", "UTILITY bot 1"}},
        {"thrown", {"TOP top 1", "MIDDLE mid 1", "TOP top 1", "MIDDLE mid 1", "BOTTOM bot 1", "UTILITY bot 1"}}};
    for (const auto& [name, ganks] : cases) {
        const test::MadeUpMatch match = test::made_up_match(name);
        const Json profile = build_match_gank_profile(match.detail, match.timeline).value();
        std::vector<std::string> caught;
        for (const Json& row : profile["participantRows"].items())
            for (const auto& [lane, deaths] : row["gankedDeathsByLane"].members())
                if (deaths.as_i64().value_or(0) > 0)
                    caught.push_back(fmt::format("{} {} {}", text_of(row["position"]), lane, deaths.to_text()));
        EXPECT_EQ(caught, ganks) << name;
    }
}

}
}
