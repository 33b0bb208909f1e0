/*
 * Feeds randomly changed evidence to the status judgement. A well-formed frame and report are
 * built, one value somewhere in each is replaced, and the result goes through judge_status
 * together with a running match. The live state is kept over the 400 steps of a role, so what an
 * odd frame leaves behind meets the next ones. There is no expectation per step: a throw or a
 * crash fails the test, and a count at the end shows that statuses were still found.
 */
#include <gtest/gtest.h>
#include <random>
#include "coach/context/lcu_cycle.hpp"
#include "coach/facts/live_champion_state.hpp"
#include "coach/lanes/laning_match.hpp"
#include "coach/runtime/status/status_runtime.hpp"

// Frames of the screen and reports come from other programs. Whatever is in them, the judgement goes on.
namespace tarnivel::coach {
namespace {

Json frame_of(std::string_view id, std::uint64_t now_ms) {
    Json frame = parsed(R"({"availability": {"usable": true}, "freshForMs": 3000,
        "cameraView": {"currentLane": "top"}, "lane_minion_counts": {"top": {"ally": 5, "enemy": 2, "confidence": 0.9}},
        "hero_health_estimates": [{"team": "ally", "hp_ratio": 0.5}, {"team": "enemy", "hp_ratio": 0.4}],
        "champion_state": {"ally": {"TOP": {"healthPct": 0.3, "ultimateReady": true}}}, "minimap_positions": []})");
    // The caller gives a new id and the match's current time at each step, so this is a new frame
    // and not a repeat of the last.
    frame.set("sourceFrameId", id);
    frame.set("observedAtMs", now_ms);
    constexpr std::pair<const char*, const char*> champions[] = {
        {"ally", "ORDERTOP"},      {"ally", "ORDERJUNGLE"},  {"ally", "ORDERMID"},  {"ally", "ORDERADC"},
        {"enemy", "CHAOSTOP"},     {"enemy", "CHAOSJUNGLE"}, {"enemy", "CHAOSMID"}, {"enemy", "CHAOSADC"},
        {"enemy", "CHAOSSUPPORT"}, {"ally", "ORDERSUPPORT"}};
    // The icons lie in a row 150 units apart, from x 4000 for the first to 5350 for the tenth,
    // with y 4000 higher than x.
    double at = 4000;
    for (const auto& [team, champion] : champions) {
        Json icon = parsed(R"({"confidence": 0.9, "lane_region": "top", "progress": 0.45,
                               "bindingAuthority": "official_roster_unique_token"})");
        icon.set("team", team);
        icon.set("champion", champion);
        icon.set("game_coord", Json::object({{"x", at}, {"y", at + 4000}}));
        frame.member("minimap_positions").push(std::move(icon));
        at += 150;
    }
    return frame;
}

constexpr const char* report = R"({"updatedAtUnixMs": 999000, "cacheAgeMs": 1000,
    "jungleRuntimeEvidence": {"enemyJunglerLastSeen": {"side": "bot", "position": {"x": 9000, "y": 3000}, "cs": 40},
                              "campRespawnState": {"red_buff": "stolen"}, "selfPosition": {"region": "river"},
                              "minimapHeroPositionState": {"top": {"enemyDepth": "past_river"}}},
    "runtimeEvidence": {"openingSide": "top", "targetLane": "top"}, "mapSignal": {"lane": "mid"}})";

// Changes one value somewhere in the document.
class Mutation {
public:
    Json of(Json document) {
        change(document);
        return document;
    }

private:
    // limit must be at least 1, since limit - 1 would wrap around at zero.
    std::size_t below(std::size_t limit) { return std::uniform_int_distribution<std::size_t>(0, limit - 1)(random_); }

    // Goes down one random branch and replaces the value where it stops. At each level the chance
    // of stopping is at least one in six, so about a sixth of the calls exchange the whole
    // document. The test for an empty value comes first and keeps below() from being called with
    // zero.
    void change(Json& value) {
        if (value.empty() || below(6) == 0) {
            value = anything();
        } else if (value.is_array()) {
            change(value.item(below(value.size())));
        } else {
            auto chosen = std::as_const(value).members().begin();
            for (std::size_t i = below(value.size()); i > 0; --i) ++chosen;
            change(value.member(std::string(chosen->key)));
        }
    }

    // Mixes null, huge and negative numbers, multi-byte and very long text, and containers with
    // odd content, so a replacement often has the wrong type or range for its place.
    Json anything() {
        const Json values[] = {{},
                               -1,
                               0,
                               1e300,
                               -1e300,
                               0.5,
                               std::numeric_limits<std::uint64_t>::max(),
                               "",
                               "top",
                               "上路",
                               "\xF0\x9F\x90\x89",
                               std::string(10'000, 'x'),
                               true,
                               false,
                               Json::array({1, "a", {}}),
                               Json::object({{"x", 1e300}, {"y", -5}, {"side", 3}}),
                               Json::object()};
        return values[below(std::size(values))];
    }

    // The fixed seed makes a run repeat itself. That holds for one standard library:
    // uniform_int_distribution may draw other numbers from the same generator in another.
    std::mt19937 random_{7};
};

TEST(StatusRuntime, WhateverIsSeenOrToldTheJudgementGoesOn) {
    // One generator serves the five roles, so its sequence goes on from role to role instead of
    // starting over.
    Mutation mutation;
    int judged = 0;
    for (const char* role : {"JUNGLE", "TOP", "MID", "ADC", "SUPPORT"}) {
        LaningMatch match(role);
        const Json lanes = build_live_champion_state(match.tick().match);
        ASSERT_TRUE(lanes["enemy"]["TOP"].is_object());
        CoachLiveState state;
        for (int i = 0; i < 400; ++i) {
            match.go_on();
            StatusConditions conditions{
                .in_game = true, .status_lights = true, .live_bubbles = true, .requests_are_ready = true, .map_id = 11};
            conditions.bridge_context = mutation.of(parsed(report));
            // The lanes are changed in every third step, when i % 3 is 0, and left whole in the
            // other two. The frame and the report are changed each time.
            StatusInputs inputs{.lane_assignments = i % 3 ? lanes : mutation.of(lanes),
                                .visual_evidence = mutation.of(frame_of(std::to_string(i), match.now))};
            judged += !judge_status(state, match.tick(), conditions, std::move(inputs)).events.empty();
        }
    }
    // 2000 judgements are made, 400 for each role. Without this check the test would also pass if
    // odd evidence silenced the judgement altogether.
    EXPECT_GT(judged, 200) << "statuses are found in spite of it";
}

}
}
