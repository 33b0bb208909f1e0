/*
 * Tests Settings, the document of settings held in memory, against the JSON file it is written to.
 * The fixture starts from two stored values, and the tests change them, then compare what is in
 * memory with what is on disk. Failed writes are provoked by a directory put where the file
 * belongs. The last test forks a writer and kills it at different moments, to see that the file
 * can still be read whole.
 */
#include "services/settings/settings.hpp"
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>
#include <csignal>
#include <thread>
#include "services/settings/settings_file.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::settings {
namespace {

class SettingsStore : public testing::Test {
protected:
    test::TemporaryFolder folder;
    // The fixture doesn't create the data folder, so the first successful write relies on Settings
    // to make it.
    const fs::path path = folder.path() / "data" / "settings.json";
    Settings settings{path, SettingsDocument(parsed(R"({"volume": 50, "none": null})"))};

    std::string file() const { return read_file(path).value_or("no file"); }
    // The file can't be replaced any more.
    void block_writing() const { fs::create_directories(path / "in the way"); }
};

TEST_F(SettingsStore, WritesTheWholeDocumentSortedAndForItsOwnerAlone) {
    // The keys go in as z, a and come out as a, z. 1.0 has to stay 1.0 in the file and not turn
    // into 1.
    ASSERT_TRUE(settings.commit_setting_value("b", Json::object({{"z", 1}, {"a", 1.0}})));
    ASSERT_TRUE(settings.store_setting_value("a", Json::array()));
    EXPECT_EQ(file(), R"({
  "a": [],
  "b": {
    "a": 1.0,
    "z": 1
  },
  "none": null,
  "volume": 50
})");
    // The mask 0777 cuts off the bits for the file type. 0600 lets the owner read and write and
    // gives group and others nothing.
    struct stat found {};
    ASSERT_EQ(::stat(path.c_str(), &found), 0);
    EXPECT_EQ(found.st_mode & 0777, 0600u);
}

TEST(SettingsWithoutAPath, LeaveNoFileAnywhere) {
    const test::TemporaryFolder folder;
    const fs::path before = fs::current_path();
    // A stray file with a relative name would land in the working directory, so the test moves
    // into an empty folder. That directory belongs to the whole process, so it is set back before
    // anything is expected.
    fs::current_path(folder.path());
    Settings settings("", SettingsDocument());
    const auto stored = settings.commit_setting_value("authSession", Json::object({{"token", "secret"}}));
    const bool is_empty = fs::is_empty(folder.path());
    fs::current_path(before);
    EXPECT_TRUE(stored);
    EXPECT_TRUE(is_empty);
    EXPECT_EQ((*settings.read_setting_value("authSession"))["token"], "secret");
}

TEST_F(SettingsStore, ReadingTellsAnAbsentKeyFromNullAndKeepsWhatItRead) {
    EXPECT_TRUE(settings.read_setting_value("none"));
    EXPECT_FALSE(settings.read_setting_value("absent"));
    // The result can be dereferenced even when it is false and then gives null. Only the check of
    // the result itself tells an absent key from a stored null.
    EXPECT_TRUE((*settings.read_setting_value("absent")).is_null());

    // This is read before the commit and must still say 50 after it, so later changes don't reach
    // into a value already handed out.
    const auto volume = settings.read_setting_value("volume");
    ASSERT_TRUE(settings.commit_setting_value("volume", 70));
    EXPECT_EQ(volume->as_i64(), 50);
    EXPECT_EQ((*settings.read_setting_value("volume")).as_i64(), 70);
}

TEST_F(SettingsStore, AFailedWriteLeavesTheOldValueAfterACommitAndTheNewOneAfterAStore) {
    block_writing();
    const auto committed = settings.commit_setting_value("volume", 1);
    ASSERT_FALSE(committed);
    EXPECT_THAT(committed.error().text(), testing::StartsWith("write " + path.string() + ": "));
    EXPECT_EQ((*settings.read_setting_value("volume")).as_i64(), 50);

    EXPECT_FALSE(settings.store_setting_value("volume", 2));
    EXPECT_EQ((*settings.read_setting_value("volume")).as_i64(), 2);
}

TEST_F(SettingsStore, WhatWasKeptWithoutBeingWrittenIsWrittenLater) {
    const auto change = [](SettingsDocument& document) -> Result<> {
        document.set("volume", 1);
        return {};
    };
    block_writing();
    // With Unwritten::kept a failed write leaves the change in memory, 1 instead of 50, and still
    // to be written. The write_late that fails below must not forget it, since the one after the
    // directory is gone has to write it.
    EXPECT_FALSE(settings.change_settings(change, Settings::Unwritten::kept));
    EXPECT_EQ(settings.document()["volume"].as_i64(), 1);
    EXPECT_FALSE(settings.write_late());
    fs::remove_all(path);
    ASSERT_TRUE(settings.write_late());
    EXPECT_EQ(parsed(file()), settings.document().to_json());
    // Without the file it shows whether write_late writes again: with nothing left to write it
    // reports success and the path stays empty.
    fs::remove(path);
    ASSERT_TRUE(settings.write_late());
    EXPECT_FALSE(fs::exists(path)) << "once is enough";
}

TEST_F(SettingsStore, AChangeOfSeveralValuesIsAllOrNothing) {
    // The document is already edited when this fails, so the edits must not have been made on the
    // settings themselves: volume is still 50 afterwards.
    const auto change = [](SettingsDocument& document) -> Result<> {
        document.set("volume", 1);
        document.erase("none");
        return fail("no");
    };
    EXPECT_EQ(settings.change_settings(change).error().text(), "no");
    EXPECT_EQ(settings.document()["volume"].as_i64(), 50);
    ASSERT_TRUE(settings.change_settings([](SettingsDocument&) -> Result<> { return {}; }));
    EXPECT_FALSE(fs::exists(path)) << "nothing was set";
}

TEST_F(SettingsStore, ConcurrentWritersLoseNothing) {
    constexpr int writers = 4, rounds = 10;
    // The count is read and raised within one change, so no other thread can get in between. Four
    // writers of ten rounds must end at exactly 40.
    const auto count_up = [](SettingsDocument& document) -> Result<> {
        document.set("count", document["count"].as_i64().value_or(0) + 1);
        return {};
    };
    {
        // A jthread joins when it is destroyed, so the block around this vector ends only when the
        // writers are done, and the checks after it see the final state.
        std::vector<std::jthread> threads;
        for (int writer = 0; writer < writers; ++writer)
            threads.emplace_back([&, key = "writer " + std::to_string(writer)] {
                for (int round = 1; round <= rounds; ++round) {
                    EXPECT_TRUE(settings.change_settings(count_up));
                    // Odd rounds commit and even ones store, so both ways of writing run against
                    // each other. A writer has a key of its own and must read back its own round
                    // at once.
                    EXPECT_TRUE(round % 2 ? settings.commit_setting_value(key, round)
                                          : settings.store_setting_value(key, round));
                    EXPECT_EQ((*settings.read_setting_value(key)).as_i64(), round);
                }
            });
    }
    EXPECT_EQ(settings.document()["count"].as_i64(), writers * rounds);
    EXPECT_EQ(parsed(file()), settings.document().to_json());
}

// Commits until it is killed and reports each finished commit.
[[noreturn]] void commit_for_ever(const fs::path& path, int report) {
    Settings settings(path, {});
    for (int round = 1;; ++round) {
        // The same number 5000 times makes the write long, and a file mixed from two rounds would
        // show in a first and last number that differ.
        const std::vector<int> large(5000, round);
        // The round is reported only after its commit has returned, so a number in the pipe proves
        // a finished commit.
        if (!settings.commit_setting_value("round", Json(large)) || ::write(report, &round, sizeof round) < 0)
            ::_exit(1);
    }
}

TEST(SettingsCrash, AKilledWriterLeavesTheSettingsOfBeforeOrAfterTheWrite) {
    test::TemporaryFolder folder;
    const fs::path path = folder.path() / "settings.json";
    for (int commits = 1; commits <= 20; ++commits) {
        int report[2];
        ASSERT_EQ(::pipe(report), 0);
        const pid_t writer = ::fork();
        // The child never returns from this call, so it can't run on into the rest of the test.
        if (writer == 0) commit_for_ever(path, report[1]);
        ::close(report[1]);
        // The parent has closed its own writing end, so if the child dies early the read gives 0
        // bytes and the assertion fails instead of waiting for ever.
        int finished = 0;
        while (finished < commits) ASSERT_EQ(::read(report[0], &finished, sizeof finished), ssize_t(sizeof finished));
        ::kill(writer, SIGKILL);
        ::waitpid(writer, nullptr, 0);
        ::close(report[0]);

        const auto found = read_settings_file(path);
        ASSERT_TRUE(found) << found.error().text();
        const auto values = found->document["round"].items();
        ASSERT_EQ(values.size(), 5000u);
        // The writer may have finished more commits between the last report read and the kill, so
        // the file may be ahead of the report but not behind it.
        EXPECT_GE(values[0].as_i64(), finished) << "a finished commit was lost";
        EXPECT_EQ(values[0], values[4999]);
    }
}

}
}
