/*
 * Builds the telemetry package of a finished match and checks what goes in, what is taken out and
 * which recordings are refused. BundleTest records a small match into a temporary folder; build()
 * collects the recorded files from there and turns them into a zip in memory, which the other
 * helpers open and read. Tests steer build() through the members match, channel, max_bytes,
 * allowed and snapshots, which must be set before the call. OptionalFilesTest sends rows of an
 * optional file down the same path and looks at which of them come out, and in what form.
 */
#include "services/telemetry/package/bundle.hpp"
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "base/core/zip.hpp"
#include "made_png.hpp"
#include "services/recording/replay/recorded_rows.hpp"
#include "support/recording/finished_match.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::telemetry {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
namespace files = recording::session_files;

struct BundleTest : testing::Test {
    // Three samples and one decision are what the counts in the tests refer to. The decision's
    // text mentions a player by name on purpose, so that there is something to replace.
    BundleTest() {
        for (const double time : {60.0, 64.0, 68.0}) match.add_sample(time);
        match.add_decision(parsed(R"({"eventId": "e-1", "text": "Kaiwan is low", "mode": "go"})"));
        match.write();
    }

    // The match is written again because tests change it after the constructor has written it;
    // otherwise the old manifest would be collected. may_go_on says yes as many times as allowed
    // tells and no from then on. That number isn't put back between builds, so a test that depends
    // on it sets it before each one.
    Result<std::string> build(OptionalSections sections = {}) {
        match.write();
        const auto recorded =
            recording::collect_recorded_game_sources(match.folder(), "riot:me", "tarnivel:lena", 0).value();
        return build_game_telemetry_bundle({.recorded = recorded,
                                            .channel = channel,
                                            .max_compressed_bytes = max_bytes,
                                            .sections = sections,
                                            .snapshots = snapshots,
                                            .may_go_on = [this] { return allowed-- > 0; }});
    }
    // An empty text means that the package was built, so tests can compare success and failure in
    // the same way.
    std::string failure(OptionalSections sections = {}) {
        const auto built = build(sections);
        return built ? "" : built.error().text();
    }
    static std::vector<std::string> names(const ZipReader& package) {
        std::vector<std::string> found;
        for (const ZipEntry& entry : package.entries()) found.push_back(entry.name);
        return found;
    }
    static std::string content(const ZipReader& package, std::string_view name) {
        return package.read(name, 100 << 20).value();
    }
    // Builds a new package at each call, so it shows changes made to the match since the last one.
    // It needs a build that succeeds; for refusals there is failure().
    Json manifest() { return parsed(content(ZipReader::from_memory(build().value()).value(), "manifest.json")); }

    // Has to stand before match, whose initializer uses the path: members are made in the order in
    // which they are declared.
    const test::TemporaryFolder folder;
    test::FinishedMatch match{folder.path(), 7001, {"riot:me", "tarnivel:lena"}, 1'000'000};
    std::string_view channel = "beta";
    std::uint64_t max_bytes = 8 << 20;
    int allowed = 1000;
    std::vector<MinimapSnapshot> snapshots;
};

TEST_F(BundleTest, TellsWhatHappenedButNotToWhom) {
    const ZipReader package = ZipReader::from_memory(build({.official_truth = true}).value()).value();
    EXPECT_THAT(names(package), ElementsAre("manifest.json", "match_summary.json", files::samples,
                                            files::decision_events, "official_truth_v1.json"));
    for (const std::string& entry : names(package)) {
        // Both sides are put into small letters, so a name that had merely changed its case would
        // still be found. The fixed texts further down must be written in small letters for the
        // same reason.
        const std::string text = to_lower(content(package, entry));
        for (const test::NamedPlayer& player : test::named_players())
            for (const std::string& secret : {player.name, player.tag, player.puuid})
                EXPECT_FALSE(text.contains(to_lower(secret))) << entry << " tells " << secret;
        for (const char* secret : {"riot:", "tarnivel:lena", "/media", "alt+1"})
            EXPECT_FALSE(text.contains(secret)) << entry << " tells " << secret;
    }

    const Json told = parsed(content(package, "manifest.json"));
    EXPECT_EQ(told["role"], "MID");
    EXPECT_EQ(told["consentVersion"], "game_telemetry_beta_default_v3");
    EXPECT_EQ(told["sampleCount"], 3);
    EXPECT_EQ(parsed(content(package, "match_summary.json"))["players"].size(), 10);

    // The samples can still be put together, each with all that the coach knew.
    const fs::path unpacked = folder.write("samples", content(package, files::samples));
    const auto samples = recording::read_recorded_samples(unpacked, 10, recording::RecordContent::whole);
    // Must stop the test here if it fails, since back() on an empty list is undefined.
    ASSERT_EQ(samples.size(), 3);
    const Json& last = samples.back();
    // Players are numbered by their place in the list, so index 1 becomes Player2. The active
    // player is renamed in the same style, which keeps the people in a sample distinguishable
    // without naming them.
    EXPECT_EQ(last["allGameData"]["allPlayers"][1]["riotId"], "Player2#T0002");
    EXPECT_EQ(last["allGameData"]["activePlayer"]["summonerName"], "Player3#T0003");
    EXPECT_EQ(last["replayContext"]["coachPlan"]["opening"], "Farm to six");
    EXPECT_EQ(last["gameId"], 7001);
    EXPECT_EQ(last["privacyFieldsRedacted"], true);
    // In the file the context is stored by reference, though the reader above gave it back in full
    // with each sample. This makes sure that the reference survives the removal of names.
    EXPECT_TRUE(content(package, files::samples).contains("replayContextRef"));
    EXPECT_EQ(parsed(content(package, files::decision_events)),
              parsed(R"({"eventId": "e-1", "gameId": 7001, "mode": "go", "text": "Player10 is low"})"));
}

TEST_F(BundleTest, SaysWhenSomethingIsMissing) {
    EXPECT_EQ(manifest()["truncated"], false);
    // Each change alone makes the recording incomplete or doubtful: 4 samples are claimed where 3
    // were written, no decisions where there is one, and a stop reason is too long, looks like a
    // path or is absent. None of them prevents the package; they just mark it as truncated.
    const std::pair<const char*, Json> changes[] = {{"truncated", true},
                                                    {"sampleCount", 4},
                                                    {"runtimeDecisionEventCount", 0},
                                                    {"stopReason", std::string(81, 'x')},
                                                    {"stopReason", "/home/lenka"},
                                                    {"stopReason", Json()},
                                                    {"sessionMode", "other"}};
    for (const auto& [key, value] : changes) {
        // The manifest is put back after each turn. Otherwise the first change would keep the
        // package truncated and the later ones would prove nothing.
        const Json before = match.manifest;
        match.manifest.set(key, value);
        EXPECT_EQ(manifest()["truncated"], true) << key;
        match.manifest = before;
    }
    match.add_sample(50);
    EXPECT_EQ(manifest()["truncated"], true) << "the time ran backwards";
}

TEST_F(BundleTest, LeavesDamagedPicturesOutInTheBeta) {
    // Neither the picture's data nor the path it names, which leads out of the package, may get
    // in.
    snapshots.push_back({test::MadePng().text(), Json::object({{"entry", "../outside"}})});
    const Json told = manifest();
    EXPECT_EQ(told["truncated"], true);
    EXPECT_THAT(told["minimapSnapshots"], IsEmpty());
    // The same picture that the beta leaves out, marking the package as truncated, makes the whole
    // build fail in the stable channel.
    channel = "stable";
    EXPECT_EQ(failure(), "minimap_invalid");
}

TEST_F(BundleTest, DoesNotGuessTheRole) {
    // The samples recorded so far say MID, as the first test shows, and this further one says TOP.
    // With two answers the manifest names neither.
    match.context.member("lcu").member("matchContext").member("focus").set("role", "TOP");
    match.add_sample(72);
    EXPECT_EQ(manifest()["role"], "UNKNOWN");
}

TEST_F(BundleTest, EndsAsSoonAsItMay) {
    // The lines are the three samples and the decision, so there are 2 * 4 + 2 = 10 questions.
    // Nine answers are still too few: even a no to the very last question cancels the build.
    constexpr int lines = 4, questions = 2 * lines + 2;  // each line twice, before the first and after the last
    for (const int answers : {0, 1, 3, 5, questions - 1}) {
        allowed = answers;
        EXPECT_EQ(failure(), "game_telemetry_cancelled") << answers;
    }
    allowed = questions;
    EXPECT_EQ(failure(), "");
}

TEST_F(BundleTest, RefusesWhatIsNoWholeRecording) {
    struct Case {
        const char* name;
        std::function<void()> damage;
        const char* failure;
    };
    const fs::path samples = match.folder() / files::samples, decisions = match.folder() / files::decision_events;
    const Json manifest = match.manifest;
    // Kept so that the file can be put back after each case, since the damage is appended to it.
    const std::string whole = read_file(samples).value();
    // The inner function runs much later, when the texts passed in are gone. It must therefore
    // hold copies and not references.
    const auto add = [](const fs::path& file, const std::string& text) {
        return [=] { replace_file(file, read_file(file).value() + text).value(); };
    };
    // The key and the value are copied, but the match is reached through this, so that the change
    // lands in the manifest that build() writes.
    const auto change = [&](const char* key, Json value) { return [=, this] { match.manifest.set(key, value); }; };
    // The first row would be a sound one of this match if its line were ended. Eleven players are
    // one more than a match has, even if nothing is known of them, and a count given as text is
    // refused although the number is right.
    const Case cases[] = {
        {"a line without its end", add(samples, R"({"gameId": 7001})"), "recording_row_invalid"},
        {"a line that is no object", add(samples, "7\n"), "recording_row_invalid"},
        {"a long line", add(samples, std::string(8 << 20, ' ') + "\n"), "recording_row_invalid"},
        {"another match's sample", add(samples, "{\"gameId\": 7002}\n"), "recording_identity_invalid"},
        {"eleven players",
         add(samples, "{\"gameId\": 7001, \"allGameData\": {\"allPlayers\": [{},{},{},{},{},{},{},{},{},{},{}]}}\n"),
         "roster_invalid"},
        {"another match's decision", add(decisions, "{\"gameId\": 7002}\n"), "recording_identity_invalid"},
        {"no times", change("updatedAtUnixMs", 5), "manifest_invalid"},
        {"no count", change("sampleCount", "3"), "manifest_invalid"},
    };
    for (const Case& c : cases) {
        c.damage();
        EXPECT_EQ(failure(), c.failure) << c.name;
        // Each case has to be judged alone, so manifest and samples are restored. The decisions
        // are merely emptied: a number that doesn't agree with the manifest marks a package as
        // truncated but is no reason to refuse it.
        match.manifest = manifest;
        replace_file(samples, whole).value();
        replace_file(decisions, "").value();
    }
    // All the damage is undone by now, so the size is the one thing left to object to.
    max_bytes = 2000;
    EXPECT_EQ(failure(), "too_large");
}

// Runs rows of one optional file through a whole build and returns those that were kept. An empty
// result can mean that the file is missing from the package or that it holds no rows; the tests
// treat both alike.
struct OptionalFilesTest : BundleTest {
    // The rows that the package holds of a file with these
    std::vector<Json> kept(std::string_view file, const std::vector<Json>& rows) {
        // Rows are appended, so those of an earlier call have to go first.
        fs::remove(match.folder() / file);
        for (const Json& row : rows) match.add_line(file, row);
        const ZipReader package =
            ZipReader::from_memory(
                build({.minimap_candidates = true, .minimap_track = true, .review_starts = true}).value())
                .value();
        std::vector<Json> found;
        if (std::ranges::find(package.entries(), file, &ZipEntry::name) == package.entries().end()) return found;
        const std::string text = content(package, file);
        for (const std::string_view line : split(text, '\n'))
            if (!line.empty()) found.push_back(parsed(line));
        return found;
    }
};

TEST_F(OptionalFilesTest, HoldNoRecordingsName) {
    const Json row = parsed(R"({"segmentId": "game_7001_lenka:segment:007", "gameId": 7001, "capturedAtMs": 5,
        "gameTimeMs": 60000, "source": "hp", "generation": 1, "sequence": 2, "scope": 1, "bounds": [10, 10, 90, 90],
        "positions": [["ahri", 14820, 0, 1]], "blocked": [], "settled": {"positions": []}, "sourceFrameId": 9})");
    // The name of the recording in front of the segment gives way to a fixed word, and 007 is
    // written as the plain number 7. The fields blocked and settled don't get through even when
    // they are empty.
    Json expected = row;
    expected.set("segmentId", "telemetry:segment:7");
    for (const char* key : {"blocked", "settled"}) expected.erase(key);
    EXPECT_THAT(kept(files::minimap_track, {row}), ElementsAre(expected));

    // Most values lie just beyond a limit: 4294967296 is 2 to the power of 32, 86400001 is a
    // millisecond more than a day, and bounds from 10 to 89 are 79 wide where 80 is accepted. A
    // coordinate of 14820 passes and 14821 doesn't. Words that aren't plain names are refused too,
    // and so is a row with something in blocked, instead of merely losing that field.
    for (const char* changes : {R"({"segmentId": "x:segment:-1"})", R"({"segmentId": "x:segment:4294967296"})",
                                R"({"segmentId": "x:segment:0"})", R"({"gameId": 7002})", R"({"capturedAtMs": 0})",
                                R"({"gameTimeMs": 86400001})", R"({"source": "/home"})", R"({"scope": 3})",
                                R"({"scope": 0})", R"({"bounds": null})", R"({"bounds": [10, 10, 89, 89]})",
                                R"({"positions": [["Lee Sin", 1, 1, 1]]})", R"({"positions": [["ahri", 14821, 0, 1]]})",
                                R"({"positions": [["ahri", 1, 1, 0]]})", R"({"blocked": ["Lenka#1"]})"})
        EXPECT_THAT(kept(files::minimap_track, {changed(row, changes)}), IsEmpty()) << changes;
    // Scope 0 was refused above together with bounds and positions; without them it is a valid
    // row.
    EXPECT_THAT(kept(files::minimap_track, {changed(row, R"({"scope": 0, "bounds": null, "positions": []})")}),
                testing::SizeIs(1));
}

TEST_F(OptionalFilesTest, TellWhichReminderBeganButNotMore) {
    const Json row = parsed(R"({"schemaVersion": "review_reminder_started_v1", "gameId": 7001, "sourceGameId": "6999",
        "ruleId": "r", "fireId": "f", "startId": "s", "outputMode": "audio", "gameTime": 60.5, "text": "Kaiwan"})");
    // The text is not passed on. Two fields are added in return, which say that nobody has
    // verified the hearing and that the time is an extrapolation.
    EXPECT_THAT(kept(files::reminder_starts, {row}),
                ElementsAre(changed(row, R"({"text": null, "hearingVerified": false,
                                             "clockBasis": "sample_extrapolation_unverified"})")));
    // The reminder has to come from another match, so 7001, the row's own, is refused, and a
    // leading zero isn't accepted in a number. 86400.5 is half a second more than a day.
    for (const char* changes : {R"({"sourceGameId": "7001"})", R"({"sourceGameId": "06999"})", R"({"ruleId": "a/b"})",
                                R"({"gameTime": 86400.5})", R"({"outputMode": "loud"})", R"({"schemaVersion": "v2"})"})
        EXPECT_THAT(kept(files::reminder_starts, {changed(row, changes)}), IsEmpty()) << changes;
}

TEST_F(OptionalFilesTest, TakeFramesOnlyWhenAllAreSound) {
    const Json row =
        parsed(R"({"schemaVersion": "minimap_candidate_frame_v1", "sourceFrameId": 1, "capturedAtMs": 1500000,
        "minimapBox": [0, 0, 200, 200], "cameraBox": null, "selfHealthBox": null, "candidates": [], "extractMs": 1.5,
        "contextGameTime": 60.5, "contextObservedAtMs": 1500000, "sourceGeneration": 1, "observationSeq": 1,
        "sequence": 1, "recordingIndex": 1, "sourceEpoch": 1, "sourceDropped": 0})");
    // A gap in the index, here from 1 to 3, is allowed.
    EXPECT_THAT(kept(files::minimap_candidates, {row, changed(row, R"({"recordingIndex": 3})")}), testing::SizeIs(2));
    // This repeats the first row after index 3. Unlike the other optional files, where a bad row
    // merely drops out, one unsound frame makes the whole build fail.
    match.add_line(files::minimap_candidates, row);
    EXPECT_EQ(failure({.minimap_candidates = true}), "candidate_invalid: invalid_frame");
    replace_file(match.folder() / files::minimap_candidates, "").value();
    EXPECT_EQ(failure({.minimap_candidates = true}), "candidate_invalid: no_rows");
    // The empty file is still there. It matters to those who ask for the section and to nobody
    // else.
    EXPECT_EQ(failure(), "");
}

}
}
