/*
 * Checks two decisions about a frame from the sidecar: whether it belongs to the match being
 * played, and which hero in it is the player. The first group builds a match context in the state,
 * then binds frames that differ from it in one respect. The second starts from a frame whose parts
 * agree and changes one place at a time. Times are fixed numbers around now_ms, so the limits can
 * be tested to the millisecond.
 */
#include "services/sidecar/frame_binding.hpp"
#include <gtest/gtest.h>
#include "support/net/match_story.hpp"
#include "support/parsed.hpp"

namespace tarnivel::sidecar {
namespace {

constexpr std::uint64_t now_ms = 1'000'000;

struct FrameBinding : testing::Test {
    FrameBinding() {
        should_refresh_sidecar_protocol(state, 1, now_ms);
        can(R"({"matchContextVersion": 1})");
        const Json snapshot = test::story_at(300);
        // The context made here is the first of a state built with 55, which gives the id
        // hp-match-55-1 that the frame below names.
        update_sidecar_match_context(state, build_match_context_candidate({snapshot, now_ms, 7001}), now_ms);
    }
    void can(const char* protocol) { record_sidecar_capabilities(state, 1, parsed(protocol)); }

    // Puts the outcome into one word: the cause of a refusal, or which kind of binding succeeded.
    // A binding may succeed without a match, and its context is then null.
    std::string bind(const Json& seen, std::int64_t game_id = 7001, std::uint64_t now = now_ms) const {
        const auto bound = bind_frame_match_context(state, seen, now, game_id);
        if (!bound) return bound.error().cause();
        return bound->practice ? "practice" : bound->context.is_null() ? "no match" : "bound";
    }

    SidecarMatchContextState state{55};
    const Json frame = parsed(R"({"matchContext": {"status": "active", "contextId": "hp-match-55-1", "gameId": "7001"},
                                  "captureStartedAtMs": 999900})");
};

TEST_F(FrameBinding, OnlyTheMatchBeingPlayedCounts) {
    EXPECT_EQ(bind(frame), "bound");
    EXPECT_EQ(bind(frame, 0), "match_context_changed") << "no longer in the game";
    // The match data may be at most so old: 5001 ms after they were taken they no longer count,
    // although the frame itself still fits.
    EXPECT_EQ(bind(frame, 7001, now_ms + 5001), "match_context_official_unavailable");
    EXPECT_EQ(bind(changed_at(frame, "/matchContext/contextId", "hp-match-55-0")), "match_context_changed");
    // The game's id has to be text in the frame. The number 7001 is refused although it is the
    // same game.
    EXPECT_EQ(bind(changed_at(frame, "/matchContext/gameId", 7001)), "match_context_changed");
    EXPECT_EQ(bind(changed_at(frame, "/matchContext/status", "pending")), "match_context_sidecar_unbound");
    // One champion without a key makes the roster partial. The same frame is refused until the
    // sidecar reports partialMatchRosterVersion, and then it is bound again.
    state.current.member("champions").item(0).set("championKey", {});
    EXPECT_EQ(bind(frame), "match_context_partial_roster_unsupported");
    can(R"({"matchContextVersion": 1, "partialMatchRosterVersion": 1})");
    EXPECT_EQ(bind(frame), "bound");
}

TEST_F(FrameBinding, AnOldSidecarKnowsNoMatches) {
    // Without matchContextVersion a frame can't be asked for its match, so an empty one is bound
    // to the current match. When the match data are too old the frame is still accepted, only
    // without a match.
    can("{}");
    EXPECT_EQ(bind(parsed("{}")), "bound");
    EXPECT_EQ(bind(parsed("{}"), 7001, now_ms + 5001), "no match");
}

TEST_F(FrameBinding, ThePracticeToolHasAFrameOfItsOwn) {
    // The practice game starts at 999900, the very moment at which the frames were captured. A
    // frame from that millisecond counts, and one from 999899 is refused. Progress may be up to
    // 5000 ms old.
    state.match.practice = {
        .active = true, .last_progress_ms = now_ms, .started_ms = 999'900, .game_id = 7001, .game_time = 5};
    const std::string refused = "match_context_practice_frame_unavailable";
    EXPECT_EQ(bind(frame), refused) << "of a match";
    // In practice the frame has to say that it knows no match. One that names a match is refused,
    // even with the right ids.
    const Json alone = parsed(R"({"matchContext": {"status": "unavailable"}, "captureStartedAtMs": 999900})");
    EXPECT_EQ(bind(alone), "practice");
    EXPECT_EQ(bind(alone, 7001, now_ms + 5000), "practice");
    EXPECT_EQ(bind(alone, 7001, now_ms + 5001), refused);
    EXPECT_EQ(bind(changed_at(alone, "/captureStartedAtMs", 999'899)), refused);
}

// The parts repeat each other on purpose: context, game, champion and capture time appear in the
// frame and again in the binding, and self_hero has the id, team and hp_ratio of the first hero.
// Only then can a change in one place contradict another.
const Json identified = parsed(R"({
    "frame_id": 41, "capturedAtMs": 999900, "captureStartedAtMs": 999890, "matchContextId": "hp-match-55-1",
    "matchContext": {"schemaVersion": "hp_match_context_v1", "status": "active", "contextId": "hp-match-55-1",
                     "gameId": "7001", "selfChampionKey": "ahri"},
    "self_identity_binding": {"schemaVersion": "self_identity_binding_v1", "status": "bound",
                              "method": "distinct_green_self_plate_v1", "contextId": "hp-match-55-1",
                              "gameId": "7001", "selfChampionKey": "ahri", "heroId": "h1", "capturedAtMs": 999900,
                              "observedAtMs": 999950, "sourceFrameId": "41"},
    "self_hero": {"id": "h1", "team": "ally", "hp_ratio": 0.5},
    "heroes": [{"id": "h1", "team": "ally", "hp_ratio": 0.5, "level_identity": {"status": "unknown"}},
               {"id": "h2", "team": "enemy"}]})");

TEST(SelfIdentity, IsTakenFromAFrameWithoutContradictions) {
    // The frame says ahri and the caller Ahri, so the case of the name makes no difference.
    EXPECT_EQ(check_self_identity_binding(identified, "Ahri", now_ms), "h1");
    EXPECT_EQ(check_self_identity_binding(identified, "Syndra", now_ms), std::nullopt);
    EXPECT_EQ(check_self_identity_binding(identified, "", now_ms), std::nullopt);
    // Age is counted from the capture at 999900, and 3001 ms is too much.
    EXPECT_EQ(check_self_identity_binding(identified, "Ahri", 999'900 + 3001), std::nullopt);
    // sourceFrameId may be a number as well as text, unlike the game's id above.
    EXPECT_EQ(
        check_self_identity_binding(changed_at(identified, "/self_identity_binding/sourceFrameId", 41), "Ahri", now_ms),
        "h1");
}

TEST(SelfIdentity, OneContradictionIsEnough) {
    struct Case {
        const char* place;
        Json value;
    };
    // Each row spoils one place. An observation is refused from 1 ms after now_ms, and also when
    // it lies before the capture, as 994999 does. The yellow method and the yellow plate style are
    // each refused on their own. A second hero with the id h1 makes it unclear which one is meant.
    const Case cases[] = {
        {"/capturedAtMs", 999'901},
        {"/frame_id", 42},
        {"/matchContextId", "hp-match-55-2"},
        {"/matchContext/schemaVersion", "hp_match_context_v2"},
        {"/matchContext/status", "pending"},
        {"/matchContext/contextId", "hp-match-55-2"},
        {"/matchContext/gameId", "7002"},
        {"/matchContext/selfChampionKey", "vi"},
        {"/self_identity_binding/schemaVersion", "v2"},
        {"/self_identity_binding/status", "lost"},
        {"/self_identity_binding/method", "guess"},
        {"/self_identity_binding/method", "distinct_yellow_self_plate_v1"},
        {"/self_identity_binding/selfPlateStyle", "colorblind_yellow_self"},
        {"/self_identity_binding/heroId", "h2"},
        {"/self_identity_binding/capturedAtMs", 999'899},
        {"/self_identity_binding/observedAtMs", 1'000'001},
        {"/self_identity_binding/observedAtMs", 994'999},
        {"/self_identity_binding/sourceFrameId", {}},
        {"/self_hero/team", "enemy"},
        {"/self_hero/hp_ratio", 0.6},
        {"/heroes/0/team", "enemy"},
        {"/heroes/1/id", "h1"},
        {"/heroes", {}},
    };
    // The good frame is constant, so a row changes a copy and no change carries over to the next
    // row.
    for (const Case& c : cases)
        EXPECT_EQ(check_self_identity_binding(changed_at(identified, c.place, c.value), "Ahri", now_ms), std::nullopt)
            << c.place << c.value.to_text();
}

}
}
