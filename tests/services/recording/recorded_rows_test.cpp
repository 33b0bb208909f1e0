/*
 * Checks how stored telemetry rows are read back in their compact form. One sample with many kinds
 * of block is stored by the recording code, read again straight from its line, and compared with
 * literal results. A slower way, which decodes the whole row before compacting it, serves as the
 * measure for thousands of randomly changed lines, broken ones included. The last test goes
 * through a file and tells by the samples it gets whether they came from memory or from the disk.
 */
#include "services/recording/replay/recorded_rows.hpp"
#include <gmock/gmock.h>
#include <random>
#include "base/core/atomic_file.hpp"
#include "services/recording/documents/compact_sample.hpp"
#include "support/disturbed.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::recording {
namespace {

// With a block of each kind that has rules of its own
Json whole_sample() {
    return parsed(R"({"schemaVersion":"tarnivel_live_client_sample_v1","gameId":7001,"sampleIndex":3,"gameTime":123.0,
        "eventId":"e","replayContext":{"settings":{"a":[1,2]}},"capabilities":{"ostrelCaptureTargetReady":false},
        "ostrel":{"captureTargetReady":true},
        "allGameData":{"activePlayer":{"riotId":"Me#EUW","fullRunes":{"a":1},"championStats":{"armor":30.5,"tenacity":1}},
            "allPlayers":[{"championName":"Ahri","team":"ORDER","runes":{"id":1},"items":[{"itemID":1001,"price":300}],
                "summonerSpells":{"one":{"displayName":"Flash","rawDescription":"x"}}}],
            "events":{"Events":[{"EventID":0,"EventName":"GameStart","EventTime":0.02,"x":1}]}},
        "visualEvidence":{"sourceFrameId":"12","frames":["x"],"minimap":{"a":1},
            "minimapPositionReceipt":{"schemaVersion":"other","box":[1,2,3,4]},
            "minimap_positions":[{"champion":"Ahri","positionRecovery":"window_box","confidenceKind":"window_track",
                "detectionConfidence":0.5,"estimated":true,"pixels":[1]},
                {"champion":"Lux","positionRecovery":"window_box","confidenceKind":"track_continuity","estimated":1}]},
        "runtimeAuthority":{"authorityFrameId":"f","status":{"selected":{"tone":"go","evidence":{
            "roleDecision":{"action":"x"},"topDecision":{"limitingCause":"y","z":1}}}},"statusBubble":{"other":1}},
        "runtimeEvidence":{"runtimeAuthority":{"authorityFrameId":"g"},"other":1},"debug":{"huge":[1,2,3]}})");
}

// What read_sample_line has to give, the long way
std::optional<Json> read_whole(const std::string& line) {
    // A line that isn't JSON hands its failure on as the sample, so both kinds of failure end in
    // an empty result.
    const auto stored = parse_json(line);
    const auto sample = stored ? decode_stored_sample_row(*stored) : stored;
    if (!sample) return {};
    Json compact = build_telemetry_sample(*sample);
    if (!compact.is_object()) return compact;
    for (const char* key : {"replayContext", "replayContextRef"}) compact.erase(key);
    // Copied from the whole sample after compacting, so the expectation holds these fields
    // whatever build_telemetry_sample does with them.
    for (const char* key : {"game_id", "game_time_ms", "recordingSessionId", "eventId"})
        if (const Json* value = sample->find(key)) compact.set(key, *value);
    return compact;
}

// With true the sample would be compacted before it is stored, and the reader would have less left
// to drop.
std::string stored_line(const Json& sample) { return store_recording_sample(sample, false).value().to_text(); }

TEST(RecordedRows, AStoredSampleIsReadInItsCompactForm) {
    const Json sample = read_sample_line(stored_line(whole_sample())).value();
    EXPECT_EQ(sample["allGameData"]["allPlayers"], parsed(R"([{"championName":"Ahri","team":"ORDER",
        "items":[{"itemID":1001}],"summonerSpells":{"one":{"displayName":"Flash"}}}])"));
    // Ahri's window_track entry keeps its fields, with the 0.5 turned into null, while Lux's
    // track_continuity entry is left with the champion alone. The receipt goes, and the minimap
    // stays as an empty object.
    EXPECT_EQ(sample["visualEvidence"], parsed(R"({"sourceFrameId":"12","minimap":{},"minimap_positions":[
        {"champion":"Ahri","positionRecovery":"window_box","confidenceKind":"window_track","detectionConfidence":null,
         "estimated":true},{"champion":"Lux"}]})"));
    // Some members appear as null though the input has none of that name: candidateAction where it
    // held action, and evidence in the bubble.
    EXPECT_EQ(sample["runtimeAuthority"],
              parsed(R"({"authorityFrameId":"f","status":{"selected":{"tone":"go","evidence":{
        "roleDecision":{"candidateAction":null},"topDecision":{"limitingCause":"y"}}}},"statusBubble":{"evidence":null}})"));
    EXPECT_EQ(sample["eventId"], "e");
    for (const char* dropped : {"replayContext", "ostrel", "debug"}) EXPECT_FALSE(sample.contains(dropped)) << dropped;
}

TEST(RecordedRows, WhateverALineHoldsBothWaysOfReadingAgree) {
    const std::string plain = whole_sample().to_text(), stored = stored_line(whole_sample());
    // The fixed seed gives the same lines on each run, so a failing one can be had again.
    std::minstd_rand chance(3);
    int read = 0;
    for (int i = 0; i < 10'000; ++i) {
        std::string line;
        // Even rounds change up to three things in the sample and keep the line well formed; odd
        // rounds put one character into a finished line, which may break the JSON or the packed
        // payload.
        if (i % 2 == 0) {
            Json sample = whole_sample();
            for (auto changes = chance() % 4; changes > 0; --changes) disturb(sample, chance);
            const auto encoded = encode_recording_sample(sample, "recording-gzip-v1");
            // About one row in four stays plain, as does a sample that can't be encoded, for
            // instance because a change gave it a reserved field.
            line = encoded && chance() % 4 ? encoded->to_text() : sample.to_text();
        } else {
            line = chance() % 2 ? plain : stored;
            line[chance() % line.size()] = static_cast<char>(chance() % 128);
        }
        const auto fast = read_sample_line(line);
        // Where one way refuses a line the other has to refuse it too; the texts of their errors
        // aren't compared.
        ASSERT_EQ(fast ? std::optional(*fast) : std::nullopt, read_whole(line)) << line;
        read += fast.has_value();
    }
    // Two readers that refuse everything would agree as well, so more than half of the lines must
    // be readable.
    EXPECT_GT(read, 5000);
}

TEST(RecordedRows, ReviewsOfRemindersReadTheGameAndTheRole) {
    const Json stored = store_recording_sample(parsed(R"({"gameId":7,"allGameData":{"a":1},"lanePressure":{},
        "questRuntimeState":{"role":"MID","state":"x"},"runtimeEvidence":{"questRuntimeState":{"role":"TOP","x":1}}})"),
                                               false)
                            .value();
    EXPECT_EQ(decode_sample_for_review(stored).value(), parsed(R"({"gameId":7,"allGameData":{"a":1},
        "questRuntimeState":{"role":"MID"},"runtimeEvidence":{"questRuntimeState":{"role":"TOP"}}})"));
    // A row without packed telemetry comes back as it is, unknown fields included.
    EXPECT_EQ(decode_sample_for_review(parsed(R"({"x":1})")).value(), parsed(R"({"x":1})"));
}

TEST(RecordedRows, TheLastSamplesOfAFileAreKeptUntilItChanges) {
    const test::TemporaryFolder folder;
    const std::filesystem::path file = folder.path() / "live_client_samples.jsonl";
    std::string content;
    // After samples 3, 13, 23 and 33 come a broken line and an empty one, which must neither end
    // the reading nor count.
    for (int i = 0; i < 40; ++i)
        content += stored_line(Json::object({{"sampleIndex", i}})) + (i % 10 == 3 ? "\nbroken\n\n" : "\n");
    replace_file(file, content).value();
    const auto indexes = [&](std::size_t limit) {
        std::vector<std::int64_t> found;
        for (const Json& sample : read_recorded_samples(file, limit, RecordContent::compact_sample))
            found.push_back(sample["sampleIndex"].as_i64().value());
        return found;
    };
    EXPECT_EQ(indexes(0).size(), 0u);
    EXPECT_THAT(indexes(3), testing::ElementsAre(37, 38, 39));
    EXPECT_EQ(indexes(5000).size(), 40u);
    EXPECT_THAT(indexes(2), testing::ElementsAre(38, 39)) << "from memory";
    replace_file(file, content + stored_line(Json::object({{"sampleIndex", 40}}))).value();
    EXPECT_EQ(indexes(5000).size(), 41u) << "its last line has no end";
    EXPECT_THAT(indexes(2), testing::ElementsAre(39, 40));

    // A file that looks the same tells whether it was read again.
    const auto written = std::filesystem::last_write_time(file);
    content.clear();
    // The new samples are numbered 50 and 51 in turn, and the last one, at i = 40, is 50 again.
    // The size and the time are then made equal to the old file's, so that neither gives the
    // change away.
    for (int i = 0; i < 41; ++i) content += stored_line(Json::object({{"sampleIndex", 50 + i % 2}})) + "\n";
    content.resize(std::filesystem::file_size(file), '\n');
    replace_file(file, content).value();
    std::filesystem::last_write_time(file, written);
    // Samples asked for within the last hour are kept, so the answer is still the old 40; without
    // an age all are dropped and the file is read anew.
    forget_read_samples(1h);
    EXPECT_THAT(indexes(1), testing::ElementsAre(40)) << "just asked for";
    forget_read_samples();
    EXPECT_THAT(indexes(1), testing::ElementsAre(50));
}

}
}
