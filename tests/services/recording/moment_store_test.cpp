/*
 * Checks how moments are kept on disk as one JSON record each, next to an optional tracks pack and
 * clip. Records are saved as they are given and judged only when they are listed, so the tests
 * save unsound ones without an error and then look at what the list shows. A moment gets a
 * playable address from its clip or, failing that, from the match video, which must be finished
 * and belong to the same owner.
 */
#include "services/recording/moments/moment_store.hpp"
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/moments/moments_owner.hpp"
#include "services/recording/session/recording_session.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::recording {
namespace {

// An id has exactly 32 hexadecimal digits; anything else is left out of the list.
const std::string id_a(32, 'a');

Moment moment_of(std::string id, std::uint64_t date = 1000, std::uint64_t at = 65'432) {
    return {.id = std::move(id),
            .session = "game_7001_razu_razerudu",
            .game = 7001,
            .date = date,
            .at = at,
            .start = 120,
            .end = 140,
            .kind = "cover"};
}

struct MomentStore : testing::Test {
    std::vector<std::string> ids() const {
        std::vector<std::string> found;
        for (const StoredMoment& stored : list_stored_moments(std::array{root}, owner))
            found.push_back(stored.moment.id);
        return found;
    }
    // The two keys are the ones `owner` is made from, so the video belongs to the player whose
    // moments are listed. The status is open to choice because an unfinished recording must not be
    // shown.
    void write_video(std::string_view status = "finished") const {
        const fs::path session = root / "game_7001_razu_razerudu";
        const Json manifest = Json::object({{"lifecycleStatus", status},
                                            {"gameId", 7001},
                                            {"sessionId", "game_7001_razu_razerudu"},
                                            {"startedAtUnixMs", 1000},
                                            {"accountKey", "riot:me"},
                                            {"userScopeKey", "tarnivel:lena"}});
        ASSERT_TRUE(replace_json(session / session_files::manifest, manifest));
        ASSERT_TRUE(replace_file(session / "scenes" / playback_file_name, "video"));
    }

    // The order of these members matters, as they are initialised from top to bottom. APPDATA has
    // to point into the temporary folder before `root` is worked out, and `folder` needs both
    // `root` and `owner`.
    test::TemporaryFolder data;
    test::Variable place{"APPDATA", data.path().string()};
    const fs::path root = [] {
        fs::path made = recording_raw_root().value();
        fs::create_directories(made);
        return made;
    }();
    const std::string owner = moments_owner_digest("riot:me", "tarnivel:lena");
    const fs::path folder = moments_directory(root, owner, MissingFolder::create).value();
};

TEST_F(MomentStore, StoredMomentsComeBackWholeTheNewestFirst) {
    Moment full = moment_of(id_a);
    full.share = parsed(R"({"rules": [{}]})");
    full.outcome =
        HighlightOutcome{.first_ms = 5000, .last_ms = 9000, .kills = 2, .died = true, .lane = "mid", .cue_sec = 8.5};
    full.tracks = 5;
    full.standalone = full.portable = full.played = full.review = true;
    // Saved in neither the expected order nor its reverse. Date 2000 comes first; the two of date
    // 1000 are then ordered by `at`, with 65'432 ahead of 50'000.
    for (const Moment& moment :
         {moment_of(std::string(32, 'b'), 1000, 50'000), full, moment_of(std::string(32, 'c'), 2000)})
        ASSERT_TRUE(save_moment({folder, moment}));
    EXPECT_EQ(ids(), (std::vector{std::string(32, 'c'), id_a, std::string(32, 'b')}));
    // Compares the record that has all its optional parts filled in, so a field that is lost in
    // writing or reading shows up here.
    EXPECT_EQ(list_stored_moments(std::array{root}, owner)[1].moment, full);
}

TEST_F(MomentStore, WhatIsNoSoundRecordIsLeftOut) {
    struct Case {
        const char* name;
        std::function<void(Moment&)> change;
        bool listed = false;
    };
    // From 1 to 50 seconds are allowed, both included. With a start of 120, ends of 121 and 170
    // are listed, while 120.5 and 170.5 are not.
    const Case cases[] = {
        {"one second", [](Moment& m) { m.end = m.start + 1; }, true},
        {"fifty seconds", [](Moment& m) { m.end = m.start + 50; }, true},
        {"half a second", [](Moment& m) { m.end = m.start + 0.5; }},
        {"fifty and a half", [](Moment& m) { m.end = m.start + 50.5; }},
        {"before the video", [](Moment& m) { m.start = -1; }},
        {"no match", [](Moment& m) { m.game = 0; }},
        {"a recording elsewhere", [](Moment& m) { m.session = "../game_razu_razerudu"; }},
        {"a short id", [](Moment& m) { m.id.pop_back(); }},
        {"no hexadecimal id", [](Moment& m) { m.id[0] = 'g'; }},
    };
    for (const Case& c : cases) {
        Moment moment = moment_of(id_a);
        c.change(moment);
        // Saving succeeds even for an unsound moment, since the check is made on reading.
        ASSERT_TRUE(save_moment({folder, moment}));
        EXPECT_EQ(ids().size(), c.listed ? 1u : 0u) << c.name;
        // Empties the folder again, otherwise the next count would include this case.
        ASSERT_TRUE(remove_moment({folder, moment}));
    }

    const std::string record = moment_of(id_a).document();
    // The record itself is sound, but its id doesn't match the file name, so it isn't listed. The
    // file stays there and must not count below either.
    ASSERT_TRUE(replace_file(folder / (std::string(32, 'b') + ".json"), record));  // under another's name
    EXPECT_TRUE(ids().empty());
    // Spaces after the JSON change only its size. A record of 32'767 bytes is read, and one of
    // 32'768 bytes is left out.
    ASSERT_TRUE(replace_file(folder / (id_a + ".json"), record + std::string(32'767 - record.size(), ' ')));
    EXPECT_EQ(ids().size(), 1u);
    ASSERT_TRUE(replace_file(folder / (id_a + ".json"), record + std::string(32'768 - record.size(), ' ')));
    EXPECT_TRUE(ids().empty());
}

TEST_F(MomentStore, AMomentIsShownFromItsClipElseFromItsOwnPlayersVideo) {
    StoredMoment stored{folder, moment_of(id_a)};
    EXPECT_TRUE(moment_item(stored, owner)["url"].is_null());
    write_video("recording");
    EXPECT_TRUE(moment_item(stored, owner)["url"].is_null());
    write_video();
    // The finished video is there now, but the digest is made from another account, so no address
    // is given.
    EXPECT_TRUE(moment_item(stored, moments_owner_digest("riot:other", "tarnivel:lena"))["url"].is_null());

    Json item = moment_item(stored, owner);
    EXPECT_TRUE(item["url"].as_text().value_or("").ends_with("/full_match_playback.mp4")) << item.to_text();
    EXPECT_EQ(item["saved"], Json(false));
    EXPECT_EQ(item["start"], Json(120.0));

    stored.moment.standalone = stored.moment.portable = true;
    stored.moment.tracks = 3;
    // 65'432 ms is 1 minute and 5 seconds; the remaining 432 ms are dropped, not rounded.
    EXPECT_EQ(moment_clip_path(folder, stored.moment).filename(), "Tarnivel-01m05s-" + id_a + ".mp4");
    ASSERT_TRUE(replace_file(moment_clip_path(folder, stored.moment), "clip"));
    item = moment_item(stored, owner);
    EXPECT_EQ(item["saved"], Json(true));
    // Times in a clip count from its own beginning, so the end is 140 - 120 = 20. Above, without a
    // clip, the start was 120 within the match video.
    EXPECT_EQ(item["end"], Json(20.0));
    EXPECT_EQ(item["tracks"], Json(3));
}

TEST_F(MomentStore, AMomentGoesWithAllItsFiles) {
    StoredMoment stored{folder, moment_of(id_a)};
    stored.moment.pending = true;
    // Being marked as pending isn't enough: without its tracks pack no clip can be made, so the
    // moment doesn't wait for one.
    EXPECT_FALSE(waits_for_clip(stored));
    ASSERT_TRUE(write_moment_tracks_pack(folder, stored.moment, Json::object()));
    // A pack must be an object. The refused array leaves the earlier pack in place, as the next
    // line shows.
    EXPECT_FALSE(write_moment_tracks_pack(folder, stored.moment, Json::array()));
    EXPECT_TRUE(waits_for_clip(stored));
    ASSERT_TRUE(save_moment(stored));
    ASSERT_TRUE(replace_file(moment_clip_path(folder, stored.moment), "clip"));
    ASSERT_TRUE(remove_moment(stored));
    // Record, pack and clip are all gone, so removing a moment must know each kind of file that
    // belongs to it.
    EXPECT_TRUE(fs::is_empty(folder));
}

}
}
