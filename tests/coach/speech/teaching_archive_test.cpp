/*
 * Writes what is taught in a match to one JSON file per match and reads it back. Each call names a
 * TaughtMatch, a game and the account it belongs to, and is refused unless that account is the
 * current one. Queue, supplement, quest phases and events are parts of the same file, so each
 * change writes it anew, within a limit of 4'000'000 bytes. A file that can't be used is set aside
 * before a new one begins. The last test turns an archive into a timeline for people.
 */
#include "coach/speech/teaching_archive.hpp"
#include <gmock/gmock.h>
#include <map>
#include "base/core/atomic_file.hpp"
#include "services/settings/account_identity.hpp"
#include "support/flush_watch.hpp"
#include "support/match_data.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

struct TeachingArchive : testing::Test {
    TeachingArchive() {
        settings::set_current_account_puuid("p-1");
        settings::set_current_user_scope("player@example.com");
        // The key is made from the two settings above, so they must be set first, and the path in
        // turn needs the match.
        match = {7001, settings::current_scope_account_key()};
        path = teaching_archive_path(match).value();
    }
    // The settings outlive the fixture. Without this the next test would start with this player
    // signed in.
    ~TeachingArchive() override {
        settings::set_current_account_puuid("");
        settings::set_current_user_scope("");
    }

    static std::string outcome(const Result<>& result) { return result ? "ok" : result.error().cause(); }
    std::string record(std::string_view report) { return outcome(record_teaching_event(match, parsed(report))); }
    Json stored() const { return read_teaching_archive(match); }
    // Names are cut to 17 characters, the length of "7001.json.damaged", so that whatever follows
    // in the name of a file set aside doesn't matter. What can't be read appears as empty text.
    std::map<std::string, std::string> files() const {
        std::map<std::string, std::string> found;
        for (const auto& file : fs::directory_iterator(path.parent_path()))
            found[file.path().filename().string().substr(0, 17)] = read_file(file.path()).value_or("");
        return found;
    }

    test::MatchDataFolder data;
    TaughtMatch match;
    fs::path path;
    // This event is refused, but only after the archive was opened. So it shows how a file is
    // begun or set aside without adding an entry.
    static constexpr const char* unknown = R"({"event": "yawned"})";
};

TEST_F(TeachingArchive, GrowsWithWhatIsTaughtAndReported) {
    EXPECT_EQ(record(unknown), "teaching_event_invalid");
    Json expected = parsed(R"({"schemaVersion": "mainline_teaching_archive_v1", "gameId": 7001, "events": [],
                               "accountKey": "riot:p-1"})");
    expected.set("userScopeKey", settings::current_user_scope_key());
    EXPECT_EQ(stored(), expected) << "a refused report begins the record, too";
    EXPECT_EQ(read_file(path).value(), expected.to_pretty_text());

    ASSERT_TRUE(
        archive_teaching_queue(match, parsed(R"({"cardId": "c1", "paragraphs": [{"id": "p1", "text": "Farm."}]})")));
    // Supplements are merged member by member: the second replaces the status and leaves "a"
    // alone. The third is no object, so it is accepted and changes nothing.
    ASSERT_TRUE(archive_teaching_supplement(match, parsed(R"({"status": "asked", "a": 1})")));
    ASSERT_TRUE(archive_teaching_supplement(match, parsed(R"({"status": "there"})")));
    ASSERT_TRUE(archive_teaching_supplement(match, parsed("[1]")));
    ASSERT_TRUE(archive_teaching_quest_phases(match, "early", 1));
    ASSERT_TRUE(archive_teaching_quest_phases(match, "late", 2));
    // The report has only the id of the paragraph. Its text is looked up in the queue stored
    // above, which must therefore come first.
    EXPECT_EQ(record(R"({"event": "start", "eventId": "e1", "gameTime": 65.5, "paragraphId": "p1"})"), "ok");
    const Json archive = stored();
    EXPECT_EQ(archive["supplement"], parsed(R"({"status": "there", "a": 1})"));
    EXPECT_EQ(archive["questPhases"], parsed(R"({"early": 1, "late": 2})"));
    EXPECT_EQ(archive["events"][0]["text"], "Farm.");
}

TEST_F(TeachingArchive, OnlyAMissingFileBeginsAnew) {
    fs::create_directories(path.parent_path());
    // The three are broken JSON, JSON that is no object, and a file one byte over the limit.
    for (const std::string& damaged : {std::string("{"), std::string("[1]"), std::string(4'000'001, ' ')}) {
        replace_file(path, damaged).value();
        EXPECT_EQ(record(unknown), "teaching_event_invalid");
        EXPECT_TRUE(stored().is_object());
        EXPECT_EQ(files()["7001.json.damaged"], damaged) << "it may still be saved by hand";
        // The next round needs an empty folder, or it would find the damaged file of this one.
        for (const auto& file : fs::directory_iterator(path.parent_path())) fs::remove(file);
    }
    // What can't be read for a moment stays as it is.
    fs::create_directory(path);
    // A folder stands where the file should be, so reading fails without the content being
    // damaged. The error must be another one than for the event, and nothing may be moved or
    // created.
    EXPECT_NE(record(unknown), "teaching_event_invalid");
    EXPECT_TRUE(fs::is_directory(path));
    EXPECT_THAT(files(), testing::SizeIs(1));
}

// Each line that is heard replaces the whole file.
TEST_F(TeachingArchive, SurvivesAPowerCutAfterEachLine) {
    ASSERT_TRUE(archive_teaching_queue(match, 1));
    // Counted after the first write, so that only the replacing of an existing file is measured.
    const std::size_t before = test::flushed_by_first_thread().size();
    record(R"({"event": "voice", "kind": "playing"})");
    EXPECT_EQ(test::flushed_by_first_thread().size(), before + 2) << "the file and its folder";
}

TEST_F(TeachingArchive, HasALimit) {
    const auto fill = [&](std::size_t size) { return outcome(archive_teaching_queue(match, std::string(size, 'x'))); };
    ASSERT_EQ(fill(1), "ok");
    // Each further x makes the file one byte longer. If it has 300 bytes with one x, 3'999'701 of
    // them fill it to exactly 4'000'000.
    const std::size_t room = 4'000'000 - fs::file_size(path) + 1;
    EXPECT_EQ(fill(room), "ok");
    EXPECT_EQ(fs::file_size(path), 4'000'000u);
    EXPECT_EQ(fill(room + 1), "teaching_archive_full");
    // The size is checked before the file is replaced, so the last good state stays.
    EXPECT_EQ(fs::file_size(path), 4'000'000u);
    EXPECT_TRUE(stored().is_object());
}

TEST_F(TeachingArchive, BelongsToOnePlayer) {
    ASSERT_TRUE(archive_teaching_queue(match, 1));
    // Refused means both: nothing is written, and reading gives null instead of the record of
    // somebody else.
    const auto refused = [&](const TaughtMatch& other) {
        EXPECT_EQ(outcome(archive_teaching_queue(other, 2)), "teaching_account_unavailable");
        EXPECT_TRUE(read_teaching_archive(other).is_null());
    };
    refused({0, match.account});
    refused({-1, match.account});
    settings::set_current_account_puuid("p-2");
    refused(match);
    settings::set_current_account_puuid("");
    // The key is made anew under the changed settings. So it isn't a mismatch that is refused
    // here, but a player who isn't fully known.
    refused({7001, settings::current_scope_account_key()});
    settings::set_current_account_puuid("p-1");
    settings::set_current_user_scope("");
    refused({7001, settings::current_scope_account_key()});
    settings::set_current_user_scope("player@example.com");
    // None of the refused writes, which all carried a 2, has reached the file.
    EXPECT_EQ(stored()["queue"], 1);
}

TEST_F(TeachingArchive, IsReadableAsText) {
    // Times are cut to whole seconds and minutes run past 59: 125.9 gives 02:05 and 3725 gives
    // 62:05. The playback of 9000 ms under review is left out of the sum, which stays at 1.250
    // seconds.
    const Json archive = parsed(R"({"gameId": 7001, "events": [
        {"event": "start", "gameTime": null, "moment": "loading", "paragraphId": "p0", "text": "A & <b>"},
        {"event": "delivered", "gameTime": 125.9, "paragraphId": "p1", "text": "B", "source": "admin_match_supplement"},
        {"event": "pause_start", "reason": "manual", "gameTime": 725.6, "pauseId": "p1", "atMs": 1700000000000},
        {"event": "other", "gameTime": 3725}],
        "voiceEvents": [{"atMs": 5, "source": "reminder", "kind": "ended", "reason": "ready", "playedMs": 1250.0},
                        {"source": "reminder", "kind": "ended", "playedMs": 9000, "review": true}]})");
    const std::string text = render_teaching_timeline(archive);
    for (const char* line :
         {"对局：7001\n", "- **加载中 开始 · 审核正文**（p0） A &amp; &lt;b&gt;\n",
          "- **02:05 已讲 · 本局补充**（p1） B\n", "- **12:05 暂停开始 · 手动暂停**（p1，atMs=1700000000000）\n",
          "- **62:05 记录 · 审核正文**（） \n", "自动主线播放 未知；提醒播放 1.250 秒；重复媒体 0.000 秒。",
          "- atMs=5 \"reminder\" / \"ended\"，\"ready\"，句=null，mediaMs=null，playedMs=1250.0\n"})
        EXPECT_THAT(text, testing::HasSubstr(line));
}

}
}
