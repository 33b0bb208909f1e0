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

std::string roles_of(const Json& payload) {
    std::string roles;
    for (const Json& player : payload["core"]["match"]["roster"]["players"].items())
        roles += fmt::format("{} {}, ", text_of(player["slot"]), text_of(player["role"]));
    return roles;
}

// What fell, and each kill and death of the player's own
std::vector<double> moments_worth_seeing(const test::MadeUpMatch& match, const Json& payload) {
    const Json& told = payload["core"]["match"];
    const auto players = told["roster"]["players"].items();
    const Json::Items roster(players.begin(), players.end());
    std::vector<double> times;
    for (const Json& event : key_timeline_events(match.timeline, MatchRoster(roster))) {
        const Json& own = told["focus_player_slot"];
        if (one_of(event["type"], {"ELITE_MONSTER_KILL", "BUILDING_KILL"}) || event["actor_slot"] == own ||
            event["victim_slot"] == own)
            if (!one_of(event["type"], {"TURRET_PLATE_DESTROYED"})) times.push_back(event["t"].as_f64().value());
    }
    return times;
}

TEST(ToldMatch, HasAllScenesWhoeverReadsIt) {
    constexpr double same_moment = 2;
    for (const char* name : {"comeback", "thrown"}) {
        const test::MadeUpMatch match = test::made_up_match(name);
        for (const Json& identity : match.detail["participantIdentities"].items()) {
            if (identity["participantId"].as_i64().value() % 3 != 1) continue;  // two of each team are enough
            SCOPED_TRACE(fmt::format("{}, player {}", name, identity["participantId"].to_text()));
            const Json payload = payload_for(match, text_of(identity["player"]["puuid"]));
            EXPECT_EQ(roles_of(payload),
                      "A1 TOP, A2 JUNGLE, A3 MID, A4 ADC, A5 SUPPORT, "
                      "E1 TOP, E2 JUNGLE, E3 MID, E4 ADC, E5 SUPPORT, ");
            const Json manifest =
                build_scene_manifest({.game_id = 7, .payload = payload, .recording = {}, .clips = {}});
            for (const double time : moments_worth_seeing(match, payload))
                EXPECT_TRUE(std::ranges::any_of(manifest["scenes"].items(), [&](const Json& scene) {
                    return std::abs(scene["game_time"].as_f64().value() - time) < same_moment;
                })) << format_game_clock(time);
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
