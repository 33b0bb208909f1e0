/*
 * Checks how an observation of the minimap becomes a frame of champion positions for the match
 * being watched. The fixture holds an observation and a match context that fit each other, and
 * most checks change one value and look at a short text of the outcome. A frame can be refused
 * outright, or kept without positions if just its map is doubtful. It can also carry settled
 * positions, which belong to earlier frames. The last test sends frames through a running sidecar
 * to the recording.
 */
#include "services/sidecar/minimap_track.hpp"
#include <gmock/gmock.h>
#include "services/sidecar/frame_ingest.hpp"
#include "services/sidecar/running_sidecar.hpp"

namespace tarnivel::sidecar {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Scope = MinimapTrackFrame::Scope;

constexpr std::uint64_t now_ms = 1'000'000;

// An icon where it counts
Json icon(std::string_view champion, int x = 1000) {
    return Json::object({{"champion", champion},
                         {"confidence", 0.9},
                         {"matchContextId", "c"},
                         {"game_coord", Json::object({{"x", x}, {"y", 2000}, {"xy_valid", true}})}});
}
// An icon that also says how its place was found. By default estimated is null, which suits a
// place that was really seen.
Json settled(std::string_view recovery, std::string_view kind, Json estimated = {}) {
    Json entry = icon("Ahri");
    entry.set("positionRecovery", recovery);
    entry.set("confidenceKind", kind);
    entry.set("estimated", std::move(estimated));
    return entry;
}
// Belongs to frame 7, one before the observation's frame 8, hence a lag of 1 and a time 250 ms
// earlier.
Json settlement(Json position = settled("window_box", "window_track")) {
    return Json::object({{"schemaVersion", "minimap_settled_positions_v1"},
                         {"sourceFrameId", 7},
                         {"capturedAtMs", now_ms - 250},
                         {"lagFrames", 1},
                         {"positions", Json::array({std::move(position)})}});
}

struct MinimapTrack : testing::Test {
    // Lux is in the match but has no icon, so she appears in an outcome only when a test blocks
    // her or puts her on the panel.
    MinimapTrack() { observation.set("minimap_champions", Json::array({icon("Ahri"), icon("Zed", 14820)})); }

    std::optional<MinimapTrackFrame> frame() const { return minimap_track_frame(observation, match(), panel); }
    WatchedMatch match() const { return {context, 7001, now_ms}; }
    // What becomes of the frame with another value there: "2:Ahri Zed -Lux", with its scope, places and who is blocked
    std::string with(std::string_view pointer, Json value) const {
        return outcome(minimap_track_frame(changed_at(observation, pointer, std::move(value)), match(), panel));
    }
    // Changes the match context instead and leaves the observation as it is.
    std::string in_context(std::string_view pointer, Json value) const {
        const Json other = changed_at(context, pointer, std::move(value));
        return outcome(minimap_track_frame(observation, {other, 7001, now_ms}, panel));
    }
    // "none" is a refused frame, while "0:" is a frame that places nobody. The digit is the value
    // of the Scope enumerator, so changing their order would change the texts the tests expect.
    static std::string outcome(const std::optional<MinimapTrackFrame>& frame) {
        if (!frame) return "none";
        std::string text = std::to_string(static_cast<int>(frame->scope)) + ":";
        for (const auto& position : frame->positions) text += position.champion + " ";
        for (const auto& champion : frame->blocked) text += "-" + champion + " ";
        return text;
    }
    // Spoils one value of a good settlement and counts the settlements that are left: 1 if it was
    // kept, 0 if it was dropped.
    std::size_t settled_with(std::string_view pointer, Json value) const {
        Json changed = observation;
        changed.set("minimap_positions_settled", Json::array({changed_at(settlement(), pointer, std::move(value))}));
        return minimap_track_frame(changed, match(), panel)->settled.size();
    }

    // Read at 999,500, half a second before now_ms. This gap enters into the game time of the
    // frame.
    Json context = parsed(R"({"active": true, "gameId": "7001", "contextId": "c", "observedAtMs": 999500,
        "gameTime": 300.25, "champions": [{"championKey": "Ahri", "team": "ally"}, {"championKey": "Lux", "team": "ally"},
        {"championKey": "Zed", "team": "enemy"}]})");
    Json observation = parsed(R"({"capturedAtMs": 1000000, "sourceInstanceId": "s", "sourceGeneration": 1,
        "observationSeq": 5, "frame_id": 8, "degraded": false,
        "matchContext": {"status": "active", "gameId": "7001", "contextId": "c"},
        "minimap": {"enabled": true, "error": null, "box": [0, 780, 300, 1080]}})");
    Json panel;
};

TEST_F(MinimapTrack, ShowsWhereEverybodyIs) {
    const auto seen = frame();
    ASSERT_TRUE(seen);
    EXPECT_EQ(outcome(seen), "1:Ahri Zed ");
    EXPECT_EQ(seen->positions[1].x, 14820);
    // 300.25 s are 300,250 ms, and 1,000,000 - 999,500 = 500 ms have passed since, which makes
    // 300,750.
    EXPECT_EQ(seen->game_time_ms, 300'750u) << "as the game's clock has gone on since the match was read";
    EXPECT_EQ(seen->bounds, (MinimapBox{0, 780, 300, 1080}));
    EXPECT_FALSE(seen->source_frame_id) << "nothing was settled";
}

TEST_F(MinimapTrack, OnlyAFreshFrameOfThisMatchCounts) {
    const std::string good = outcome(frame());
    // Each of these values refuses the whole frame. A picture may be 1500 ms old but not 1501, and
    // it may not be from the future at all. The source needs a name, which 129 characters make too
    // long, and its numbers must be there and not be negative.
    const std::pair<std::string_view, Json> refused[] = {{"/capturedAtMs", now_ms - 1501},
                                                         {"/capturedAtMs", now_ms + 1},
                                                         {"/matchContext/gameId", "7002"},
                                                         {"/matchContext/contextId", "d"},
                                                         {"/matchContext/status", "unavailable"},
                                                         {"/captureIsReplay", true},
                                                         {"/sourceMode", "replay"},
                                                         {"/sourceInstanceId", ""},
                                                         {"/sourceGeneration", -1},
                                                         {"/observationSeq", Json()},
                                                         {"/sourceInstanceId", std::string(129, 'a')}};
    for (const auto& [pointer, value] : refused) EXPECT_EQ(with(pointer, value), "none") << pointer << value.to_text();
    EXPECT_EQ(with("/capturedAtMs", now_ms - 1500), good);
    EXPECT_EQ(in_context("/active", false), "none");
    // The id has to be text. The number 7001 doesn't match, although its digits are the same.
    EXPECT_EQ(in_context("/gameId", 7001), "none");
    // The context may be older than the picture may be, but 3001 ms are too much for it.
    EXPECT_EQ(in_context("/observedAtMs", now_ms - 3001), "none");
    EXPECT_EQ(in_context("/gameTime", 86'400.0), "none") << "with the half second since";
    EXPECT_EQ(in_context("/champions", Json()), "none");
    EXPECT_FALSE(minimap_track_frame(observation, {context, 0, now_ms}, panel));
}

TEST_F(MinimapTrack, PlacesNobodyWithoutAMapThatCanBeTrusted) {
    // A doubtful map costs the positions and not the frame, so the outcome is "0:" and not "none".
    // The box must be square, have four numbers and measure at least 80 a side: 79 fails and 80
    // passes. The flags have to be given outright: a null for enabled or degraded isn't taken as a
    // good sign.
    const std::pair<std::string_view, Json> doubtful[] = {{"/minimap/box", parsed("[0, 0, 79, 79]")},
                                                          {"/minimap/box", parsed("[0, 0, 100, 101]")},
                                                          {"/minimap/box", parsed("[0, 0, 100]")},
                                                          {"/minimap/enabled", Json()},
                                                          {"/minimap/error", "blurred"},
                                                          {"/degraded", Json()}};
    for (const auto& [pointer, value] : doubtful) EXPECT_EQ(with(pointer, value), "0:") << pointer << value.to_text();
    EXPECT_EQ(with("/minimap/box", parsed("[0, 0, 80, 80]")), "1:Ahri Zed ");
    // The panel steps in when the picture is degraded. Its icon of Zed is dropped because he is an
    // enemy.
    panel = Json::array({icon("Lux"), icon("Zed")});
    EXPECT_EQ(with("/degraded", true), "2:Lux ") << "a panel's map shows the allies";
}

TEST_F(MinimapTrack, WhoCannotBePlacedIsBlocked) {
    // Replaces the whole list of icons, so Zed is missing from the outcomes where a test doesn't
    // name him.
    const auto with_icons = [&](Json::Items icons) { return with("/minimap_champions", std::move(icons)); };
    // Two icons of Ahri leave it open which is the right one, so neither is used and Ahri is
    // blocked. Zed isn't affected.
    EXPECT_EQ(with_icons({icon("Ahri"), icon("Ahri"), icon("Zed")}), "1:Zed -Ahri ");
    EXPECT_EQ(with_icons({changed_at(icon("Ahri"), "/estimated", true)}), "1:-Ahri ");
    EXPECT_EQ(with_icons({changed_at(icon("Ahri"), "/matchContextId", "d")}), "1:-Ahri ");
    EXPECT_EQ(with_icons({changed_at(icon("Ahri"), "/game_coord/xy_valid", Json())}), "1:") << "and yet not blocked";
    // Zed is on the list of dead allies but is an enemy in the match, so he keeps his place. Lux
    // is an ally and is blocked.
    context.set("deadAllyChampionKeys", parsed(R"(["Lux", "Zed"])"));
    EXPECT_EQ(outcome(frame()), "1:Ahri Zed -Lux ");
    // At 1501 ms the context is still good enough for the frame, but its list of the dead is no
    // longer used.
    EXPECT_EQ(in_context("/observedAtMs", now_ms - 1501), "1:Ahri Zed ") << "who was dead then may live";
}

TEST_F(MinimapTrack, TellsWhatHasTurnedOutSince) {
    observation.set("minimap_positions_settled", Json::array({settlement()}));
    const auto seen = frame();
    ASSERT_EQ(seen->settled.size(), 1u);
    // The frame's own number, 8, and not the 7 of the settlement. It is given because something
    // was settled.
    EXPECT_EQ(seen->source_frame_id, 8u);
    EXPECT_EQ(seen->settled[0].positions[0].champion, "Ahri");

    // Whether the settlement itself is at fault or its one position, nothing of it is left. The
    // lag can't be 0 or 17, and the time has to lie before that of the frame. 33 positions are too
    // many, and one champion may not be listed twice. A place seen in the window must not be
    // called an estimate, whereas one inferred at the fountain must be, as the check after the
    // loop shows.
    const std::pair<std::string_view, Json> dropped[] = {
        {"/lagFrames", 0},
        {"/lagFrames", 17},
        {"/capturedAtMs", now_ms},
        {"/schemaVersion", "v2"},
        {"/positions", Json::Items(33, settled("window_box", "window_track"))},
        {"/positions", Json::Items(2, settled("window_box", "window_track"))},
        {"/positions/0", settled("window_box", "window_track", true)},
        {"/positions/0", settled("track_continued", "track_continuity")},
        {"/positions/0", settled("fountain_inferred", "fountain_inference")},
        {"/positions/0/champion", "Zed"},
        {"/positions/0/confidence", 0}};
    for (const auto& [pointer, value] : dropped) EXPECT_EQ(settled_with(pointer, value), 0u) << pointer;
    EXPECT_EQ(settled_with("/positions/0", settled("fountain_inferred", "fountain_inference", true)), 1u);

    // The sixteen nulls are useless but use up the limit all the same, since entries are counted
    // before they are judged.
    Json::Items many(16, Json());
    many.push_back(settlement());
    observation.set("minimap_positions_settled", std::move(many));
    EXPECT_THAT(frame()->settled, IsEmpty()) << "the seventeenth isn't looked at";
}

// The whole way of a frame: it comes from the sidecar and goes to the recording, if there is one.
TEST_F(MinimapTrack, GoesToTheRecordingOfThisGame) {
    RunningSidecar sidecar;
    {
        const auto state = sidecar.core.state.lock();
        state->status = "running";
        state->wanted = state->external = true;
        state->capture_target_key = "1";
        state->capture_target_status = "ready";
        // Makes sure that the values above do add up to a ready capture target. Otherwise the
        // "none" outcomes below could come from the set-up.
        ASSERT_TRUE(capture_target_readiness(*state).ready);
    }
    // The sidecar runs on a clock of its own, so the context gets a time from that clock. It isn't
    // renewed later: four frames of 250 ms make it 1000 ms old, still under the limit.
    context.set("observedAtMs", sidecar.clock.unix_ms_u64());
    // Each frame gets a later time and a higher number than the one before, then goes in like one
    // from the sidecar. What comes back is whatever is waiting for the recording.
    const auto take_in = [&](std::uint64_t number, bool on_rift) {
        sidecar.clock.advance(250ms);
        for (std::string_view key : {"capturedAtMs", "captureStartedAtMs"})
            observation.set(key, sidecar.clock.unix_ms_u64());
        observation.set("frame_id", number);
        observation.set("observationSeq", number);
        ingest_bound_frame(sidecar.core, observation, {.context = context, .summoners_rift = on_rift}, sidecar.run());
        return outcome(sidecar.core.minimap_track.take());
    };
    EXPECT_EQ(take_in(1, true), "none") << "nothing is recorded";
    sidecar.core.recorded_game = 7001;
    EXPECT_EQ(take_in(2, true), "1:Ahri Zed ");
    // The recorded game is still the right one here, so it is the map alone that keeps the frame
    // out. In the last case it is the other way round.
    EXPECT_EQ(take_in(3, false), "none");
    sidecar.core.recorded_game = 7002;
    EXPECT_EQ(take_in(4, true), "none");
}

}
}
