/*
 * Follows a minimap picture from the request for it to the package that reads it back.
 * MinimapWatch sees the sidecar's frames and decides when to ask, read_minimap_document compares
 * the answer with the request, and CaptureRecorder stores the PNG beside a capture that must
 * already exist. The tests share one source, one request and a fixed start_ms, so limits show as
 * offsets from it.
 */
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "made_png.hpp"
#include "services/telemetry/calibration/capture_recorder.hpp"
#include "services/telemetry/calibration/minimap_watch.hpp"
#include "services/telemetry/package/minimap_snapshots.hpp"
#include "support/net/match_story.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::telemetry {
namespace {

constexpr std::uint64_t start_ms = 1'750'000'000'000;
const SidecarSource source{"sidecar-1", 3};
const AwaitedPicture awaited{"7001", source, "self_position_unresolved", start_ms};

// Sum, size and content come from the same bytes and the three times follow each other by 10 ms,
// so a test can change a single member and know what caused the refusal.
Json sidecar_document(std::uint64_t captured_ms, const std::string& png = test::MadePng().text()) {
    return Json::object({{"schemaVersion", "hp_minimap_snapshot_v1"},
                         {"contextId", "hp-match-7001"},
                         {"gameId", "7001"},
                         {"sourceInstanceId", source.instance_id},
                         {"sourceGeneration", source.generation},
                         {"observationSeq", 12},
                         {"sourceFrameId", 34},
                         {"captureStartedAtMs", captured_ms},
                         {"capturedAtMs", captured_ms + 10},
                         {"sourcePublishedAtMs", captured_ms + 20},
                         {"width", 200},
                         {"height", 200},
                         {"mediaType", "image/png"},
                         {"contentBase64", to_base64(png)},
                         {"sha256", sha256_hex(png)},
                         {"sizeBytes", png.size()}});
}

TEST(MinimapDocument, IsTakenOnlyWhenAllOfItIsRight) {
    const Json good = sidecar_document(start_ms + 1000);
    // Age counts from captureStartedAtMs: 6000 - 1000 = 5000 ms is still accepted, while the case
    // that starts at 999 is 5001 ms old and isn't.
    const std::uint64_t now_ms = start_ms + 6000;
    const auto read = read_minimap_document(good, awaited, now_ms);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->png, test::MadePng().text());
    EXPECT_EQ(read->metadata.size(), 15u);
    EXPECT_EQ(read->metadata["acceptedAtUnixMs"], Json(now_ms));
    EXPECT_EQ(read->metadata["reason"], Json("self_position_unresolved"));

    // Base64 of a PNG begins with "i", so putting "A" there keeps the length but changes the
    // bytes, and the sum no longer fits.
    const std::string content(*good["contentBase64"].as_text());
    struct Case {
        const char* name;
        const char* member;
        Json value;
    };
    const Case cases[] = {
        {"one member more", "/more", 1},
        {"one less", "/observationSeq", {}},
        {"of another match", "/gameId", "7002"},
        {"of another sidecar", "/sourceInstanceId", "sidecar-2"},
        {"of another run", "/sourceGeneration", 4},
        {"no context", "/contextId", ""},
        {"too old by a millisecond", "/captureStartedAtMs", start_ms + 999},
        {"published before it was taken", "/sourcePublishedAtMs", start_ms + 1009},
        {"from the future", "/sourcePublishedAtMs", now_ms + 1},
        {"a number that no page could hold", "/sourceFrameId", 1ull << 53},
        {"cut short", "/contentBase64", content.substr(1)},
        {"other bytes", "/contentBase64", "A" + content.substr(1)},
        {"its sum in capitals", "/sha256", ascii_upper(*good["sha256"].as_text())},
        {"another size", "/width", 201},
        {"no picture", "/sizeBytes", 0},
    };
    for (const Case& c : cases)
        EXPECT_FALSE(read_minimap_document(changed_at(good, c.member, c.value), awaited, now_ms)) << c.name;
}

CalibrationSession session_of(std::string game_id) {
    return {.player = {"tarnivel:lena", "t"},
            .consent = "yes",
            .place = {"/", "tarnivel:lena", std::move(game_id)},
            .began_ms = start_ms};
}

// The own champion on the minimap, as the sidecar tells it
Json seen(const char* changes = "{}") {
    // KaiSa and kai'sa have to match in spite of case and apostrophe. An x of 14820 still passes,
    // 14820.5 doesn't.
    return changed(parsed(R"({"sourceInstanceId": "sidecar-1", "sourceGeneration": 3,
        "matchContext": {"selfChampionKey": "KaiSa"},
        "minimap_champions": [{"champion": "kai'sa", "game_coord": {"x": 14820, "y": 0, "xy_valid": true}},
                              {"champion": "ahri", "game_coord": {"x": 700, "y": 700}}]})"),
                   changes);
}

TEST(MinimapWatch, KnowsWhereThePlayerIsOnlyWhenOneEntryIsSure) {
    EXPECT_TRUE(knows_own_position(seen()));
    const Json place = seen()["minimap_champions"][0];
    struct Case {
        const char* name;
        const char* pointer;
        Json value;
    };
    // An empty minimap_positions list outweighs the good entry in minimap_champions: the older
    // list isn't used in its place.
    const Case cases[] = {
        {"beyond the map", "/minimap_champions/0/game_coord/x", 14820.5},
        {"no place", "/minimap_champions/0/game_coord/x", "7"},
        {"refused by the sidecar", "/minimap_champions/0/game_coord/xy_valid", false},
        {"two of them", "/minimap_champions/1", place},
        {"may be somebody else", "/minimap_champions/0/identityAmbiguous", true},
        {"nobody", "/matchContext/selfChampionKey", ""},
        {"newer positions without him", "/minimap_positions", Json::array()},
    };
    for (const Case& c : cases) EXPECT_FALSE(knows_own_position(changed_at(seen(), c.pointer, c.value))) << c.name;
}

TEST(MinimapWatch, AsksForFewPictures) {
    MinimapWatch watch;
    const CalibrationSession session = session_of("7001");
    const Json lost = seen(R"({"minimap_champions": []})");
    const auto asked = [&](const Json& frame, std::uint64_t after_ms) -> std::string_view {
        const auto picture = watch.observe(session, frame, start_ms + after_ms);
        return picture ? picture->reason : "";
    };
    EXPECT_EQ(asked({}, 0), "");
    EXPECT_EQ(asked(seen(R"({"sourceGeneration": "3"})"), 0), "");
    // The first usable frame asks for a picture although the position is known. Until finish()
    // this request stays open, and not even 46 s later is a second one made.
    EXPECT_EQ(asked(seen(), 0), "baseline");
    EXPECT_EQ(asked(lost, 46'000), "") << "the first isn't there yet";
    watch.finish();
    // Storing is counted without a time, so the 45 s run from the request at 0: 44'999 is too
    // soon, 45'000 is enough.
    watch.count_stored(session);
    EXPECT_EQ(asked(lost, 44'999), "");
    EXPECT_EQ(asked(seen(), 45'000), "") << "it knows where he is";
    EXPECT_EQ(asked(lost, 45'000), "self_position_unresolved");
    watch.finish();
    // Seven and the one from before make eight. The last request is closed and 155 s old at
    // 200'000, so the number alone stops the next.
    for (int i = 0; i < 7; ++i) watch.count_stored(session);
    EXPECT_EQ(asked(lost, 200'000), "") << "eight are enough";

    // The frame at 200'000 led to no request but still counts as a sign of life, for 3000 ms.
    EXPECT_TRUE(watch.still_sees(session, source, start_ms + 203'000));
    EXPECT_FALSE(watch.still_sees(session, source, start_ms + 203'001)) << "no frame for more than 3 s";
    EXPECT_FALSE(watch.still_sees(session, {"sidecar-1", 4}, start_ms + 200'000)) << "the sidecar was started anew";
    EXPECT_FALSE(watch.still_sees(session_of("7002"), source, start_ms + 200'000));
    // The eight belong to 7001; another match starts with a count of its own.
    EXPECT_TRUE(watch.observe(session_of("7002"), seen(), start_ms + 201'000)) << "another match";
    watch.pause(session_of("7002"));
    EXPECT_FALSE(watch.live_session(start_ms + 201'000));
}

// Begins with a recorded frame of match 7001, because a picture without a capture is refused.
struct StoredPictures : testing::Test {
    StoredPictures() { begin("7001"); }

    void begin(const std::string& game_id) {
        const CalibrationFrame frame{std::make_shared<const Json>(test::story_at(100)), {}, "MID", start_ms};
        recorder.record_frame(place(game_id), frame, 0).value();
    }
    CapturePlace place(std::string game_id = "7001") const { return {root, "tarnivel:lena", std::move(game_id)}; }
    // True is stored, false is refused by a rule, and an error gives its cause. The document is
    // accepted at now_ms, 1000 ms after its capture began; delay_ms moves only the time of
    // storing.
    std::string store(
        std::uint64_t after_ms, std::string_view reason = "self_position_unresolved",
        const std::string& game_id = "7001", const std::function<bool()>& is_current = [] { return true; }) {
        const std::uint64_t now_ms = start_ms + after_ms;
        AwaitedPicture picture = awaited;
        picture.reason = reason;
        const auto stored = recorder.store_picture(
            place(game_id), read_minimap_document(sidecar_document(now_ms - 1000), picture, now_ms).value(),
            now_ms + delay_ms, is_current);
        return stored ? (*stored ? "stored" : "refused") : stored.error().cause();
    }

    test::TemporaryFolder folder;
    // Made from folder, which therefore has to stay declared first.
    const fs::path root = folder.path() / "status-calibration" / "lena";
    CaptureRecorder recorder;
    std::uint64_t delay_ms = 0;
};

TEST_F(StoredPictures, AreWhatAPackageTakes) {
    EXPECT_EQ(store(10'000), "stored");
    // Spacing counts from the last stored picture, at 10'000. At 55'000 the time is right, so the
    // baseline is refused for its reason: there is already a first picture.
    EXPECT_EQ(store(10'000 + 44'999), "refused");
    EXPECT_EQ(store(10'000 + 45'000, "baseline"), "refused");
    EXPECT_EQ(store(10'000 + 45'000), "stored");

    const auto pictures = read_minimap_pictures(place()).value();
    ASSERT_EQ(pictures.size(), 2u);
    // It was asked for as self_position_unresolved; being the first in the capture makes it the
    // baseline.
    EXPECT_EQ(pictures[0].metadata["reason"], Json("baseline"));
    EXPECT_EQ(pictures[1].metadata["entry"], Json("minimap_02.png"));
    EXPECT_FALSE(pictures[1].metadata.to_text().contains(source.instance_id));
    EXPECT_TRUE(check_minimap_snapshots(pictures, start_ms, start_ms + 100'000));
    EXPECT_TRUE(read_minimap_pictures(place("7009")).value().empty());

    // One byte more than 256 KiB, written past the recorder, so reading has to check the size
    // itself.
    replace_file(root / "7001" / "minimap_02.png", std::string(262'145, 'x')).value();
    EXPECT_EQ(read_minimap_pictures(place()).error().cause(), "oversized screenshot");
}

TEST_F(StoredPictures, LeaveNothingBehindWhenRefused) {
    // Yes at the first look, no at later ones: a recorder that asked just once would keep the
    // picture.
    int looks = 0;
    EXPECT_EQ(store(10'000, "baseline", "7001", [&] { return looks++ == 0; }), "refused") << "he has said no meanwhile";
    delay_ms = 5001;
    EXPECT_EQ(store(10'000), "refused") << "too late";
    delay_ms = 0;
    EXPECT_EQ(store(10'000, "baseline", "7002"), "refused") << "no capture";
    EXPECT_FALSE(fs::exists(root / "7001" / "minimap_01.png"));
    EXPECT_TRUE(load_capture(place())->minimap_snapshots.empty());

    // The capture lists no picture, so the next takes number 1 and meets the stray file, which is
    // reported and not overwritten.
    folder.write(root / "7001" / "minimap_01.png", "left by a crash");
    EXPECT_EQ(store(10'000), "already_exists");
    EXPECT_EQ(read_file(root / "7001" / "minimap_01.png").value(), "left by a crash");
}

TEST_F(StoredPictures, StayWithinTheRoomForThem) {
    for (const char* game : {"7002", "7003"}) begin(game);
    // Eight of these make 2'097'152 bytes, exactly 2 MiB.
    const std::string large(262'144, 'x');
    for (int number = 1; number <= 8; ++number)
        folder.write(root / "7002" / fmt::format("minimap_{:02}.png", number), large);
    EXPECT_EQ(store(10'000, "baseline", "7003"), "stored");
    EXPECT_EQ(store(10'000), "stored") << "the third capture with pictures";
    // A single byte more in 7002 now refuses a picture for 7001. It comes 50 s after the last one,
    // so the spacing isn't the cause.
    folder.write(root / "7002" / "minimap_01.png", large + "x");
    EXPECT_EQ(store(60'000), "refused");
}

}
}
