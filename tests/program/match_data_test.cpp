/*
 * Writes 300 matches in the old file format into a profile, lets the program take them over and
 * checks with SQL what has arrived in the database. The takeover is left alone, killed at random
 * moments or begun beside a damaged file; a last test works without the program, on a disk that is
 * full. The test process opens the database through match_store, which finds it by APPDATA, so
 * that variable has to be set before the first query. The migration journal tells when a takeover
 * is complete.
 */
#include <gtest/gtest.h>
#include <sys/mount.h>
#include <csignal>
#include <fstream>
#include <random>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/kept_file.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/match_store/canonical_matches.hpp"
#include "support/old_match_files.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/started_program.hpp"
#include "support/settled_clock.hpp"

// What a player who comes from an earlier release finds of his matches, whatever happens to the program or the disk.
namespace tarnivel::test {
namespace {

constexpr int match_count = 300;

struct MatchData : testing::Test {
    Profile profile;
    Display display;
    // Lets match_store in this process open the same database as the program. It is built from
    // profile and has to be declared after it.
    Variable appdata{"APPDATA", profile.data_folder().parent_path().string()};
    const fs::path file = profile.data_folder() / "match_data_hub_v1.sqlite3";

    void SetUp() override { write_old_match_files(profile.data_folder(), match_count); }

    // A database that can't be opened, a failed query and NULL all give a null Json. So this can
    // be polled while the program is still creating its tables.
    static Json value(const char* statement) {
        auto database = match_store::open_match_data_hub_read_only();
        const auto found = database ? database->value(statement) : Result<SqlValue>();
        if (!found) return {};
        if (const auto* text = std::get_if<std::string>(&*found)) return *text;
        if (const auto* number = std::get_if<std::int64_t>(&*found)) return *number;
        return {};
    }

    // Until everything has been taken over.
    static void wait_until_ready() {
        constexpr auto completed = "SELECT count(*) FROM migration_journal WHERE status = 'completed'";
        ASSERT_TRUE(eventually([] { return value(completed) == Json(2); })) << "the old files are not taken over";
    }

    // What the program says once it has looked after the database.
    void wait_until_looked_after() const {
        const fs::path log = profile.data_folder() / "logs/tarnivel.log";
        ASSERT_TRUE(eventually([&] { return read_file(log).value_or("").contains("match data hub initialized"); }))
            << "nobody looked after the database";
    }

    // All rows, as one text; without the columns that hold a time, if times don't matter.
    static std::string rows(bool with_times) {
        Database database = match_store::open_match_data_hub_read_only().value();
        // Becomes one long query with a SELECT for each column, joined by UNION ALL. A completed
        // journal entry gives, among others, the line "migration_journal.status 'completed'".
        // quote() turns NULL and blobs into text as well, so each value can be read as text.
        std::string statement;
        const auto add_column = [&](const SqlRow& row) {
            const std::string table = *row.text(0), column = *row.text(1);
            // The columns id and sources_json count as times here: a comparison without times
            // doesn't notice changes in them.
            const bool is_time = column.ends_with("_at") || column == "id" || column == "sources_json";
            if (with_times || !is_time)
                statement += fmt::format("{}SELECT '{}.{}', quote({}) AS value FROM {}",
                                         statement.empty() ? "" : " UNION ALL ", table, column, column, table);
            return true;
        };
        EXPECT_TRUE(
            database.each("SELECT m.name, c.name FROM sqlite_master m, pragma_table_info(m.name) c WHERE "
                          "m.type = 'table' AND m.name NOT LIKE 'sqlite%'",
                          {}, add_column));
        std::string all;
        // Sorted by column and value, so the order of insertion doesn't matter. The text tells
        // which values a column holds, not which of them share a row.
        EXPECT_TRUE(database.each(statement + " ORDER BY 1, 2", {}, [&](const SqlRow& row) {
            all += *row.text(0) + " " + *row.text(1) + "\n";
            return true;
        }));
        return all;
    }
};

TEST_F(MatchData, IsTakenOverFromAnEarlierRelease) {
    {
        StartedProgram program(profile, display);
        wait_until_ready();
    }
    // One error is expected, and it must not keep the takeover from being completed.
    EXPECT_EQ(
        value("SELECT error_count FROM migration_journal WHERE migration_id = 'legacy_json_to_match_data_hub_v1'"), 1);
    EXPECT_EQ(value("SELECT count(*) FROM match_index WHERE account_key = 'riot:p-1'"), match_count);
    EXPECT_EQ(value("SELECT account_key FROM artifact_refs"), "riot:p-2");

    // With times, so that a row written again with the same content shows up too.
    const std::string before = rows(true);
    // The log of the first start already holds the line that wait_until_looked_after looks for;
    // left in place, it would end the wait at once.
    fs::remove_all(profile.data_folder() / "logs");
    StartedProgram program(profile, display);
    wait_until_looked_after();
    EXPECT_TRUE(rows(true) == before) << "a second start has changed something";
}

TEST_F(MatchData, ForgetsWhatSourcesToldLongAgoButNoMatch) {
    using namespace match_store;
    ASSERT_TRUE(store_canonical_match("riot:p-1", 1, "lcu", parsed(R"({"a":1})")));
    // Storing the match has left a snapshot, which is now dated far into the past. The program has
    // to remove it by itself, while the match stays readable.
    ASSERT_TRUE(open_match_data_hub().value().run("UPDATE source_snapshots SET fetched_at = 1"));
    settle_clock_in(profile.data_folder());
    StartedProgram program(profile, display);
    EXPECT_TRUE(eventually([] { return value("SELECT count(*) FROM source_snapshots WHERE fetched_at = 1") == 0; }));
    EXPECT_TRUE(read_canonical_match("riot:p-1", 1).value());
}

TEST_F(MatchData, SurvivesThatTheProgramIsKilledAtAnyMoment) {
    const auto remove_database = [&] {
        // SQLite keeps recent changes in the -wal file and an index to it in -shm. They go
        // together with the database and its copy, so that the next start has only the old files
        // to work from.
        for (const char* side : {"", "-wal", "-shm"})
            for (const fs::path& each : {file, copy_of(file)}) fs::remove(each.string() + side);
    };
    // How long it takes, and what comes of it, when nobody disturbs.
    const auto begun = system_clock().now();
    {
        StartedProgram program(profile, display);
        wait_until_ready();
    }
    // Includes the start and the end of the program, so the moments below may also fall before or
    // after the takeover.
    const auto whole = std::chrono::duration_cast<std::chrono::milliseconds>(system_clock().now() - begun);
    const std::string undisturbed = rows(false);
    remove_database();

    std::mt19937 random(std::random_device{}());
    std::string moments;
    for (int kill = 0; kill < 10; ++kill) {
        // From 0 to one less than the measured time: with 4000 milliseconds, a kill comes after 0
        // to 3999.
        const std::chrono::milliseconds moment(random() % static_cast<unsigned>(whole.count()));
        moments += fmt::format(" {}", moment.count());
        StartedProgram program(profile, display);
        ASSERT_TRUE(Scope().sleep(moment));
        // SIGKILL can't be caught, so nothing is tidied up. The database isn't removed between
        // rounds either: each start goes on from what the last kill left.
        ASSERT_EQ(::kill(program.process().pid(), SIGKILL), 0);
        program.wait_for_end();
    }
    StartedProgram program(profile, display);
    wait_until_ready();
    EXPECT_TRUE(rows(false) == undisturbed) << "killed after these milliseconds:" << moments;
    EXPECT_EQ(value("PRAGMA integrity_check"), "ok") << moments;
}

TEST_F(MatchData, BeginsAgainBesideADamagedDatabase) {
    const std::string text(4096, 'x');
    ASSERT_TRUE(replace_file(file, text));
    StartedProgram program(profile, display);
    program.wait_for("main_ready");
    wait_until_ready();
    EXPECT_EQ(value("SELECT count(*) FROM match_index"), match_count);
    // The damaged file is looked for by its content, whatever its name is now. It has to be there
    // exactly once.
    int kept = 0;
    for (const auto& entry : fs::directory_iterator(profile.data_folder()))
        if (read_file(entry.path()).value_or("") == text) ++kept;
    EXPECT_EQ(kept, 1);
}

// A file system of its own, two megabytes large.
class SmallDisk {
public:
    explicit SmallDisk(const fs::path& folder) : folder_(folder) {
        fs::create_directories(folder);
        // Needs the right to mount. What the folder held before is hidden until the destructor
        // unmounts.
        EXPECT_EQ(::mount("none", folder.c_str(), "tmpfs", 0, "size=2m"), 0);
    }
    ~SmallDisk() { ::umount2(folder_.c_str(), MNT_DETACH); }

    void fill() const {
        std::ofstream filler(folder_ / "filler", std::ios::binary);
        for (const std::size_t size : {4096u, 1u})
            while (filler.write(std::string(size, 'x').data(), static_cast<std::streamsize>(size)).flush()) {
            }
    }
    void make_room() const { fs::remove(folder_ / "filler"); }

private:
    fs::path folder_;
};

TEST(MatchDataOnAFullDisk, CanBeReadAndLosesNothing) {
    using namespace match_store;
    const TemporaryFolder folder;
    const Variable appdata("APPDATA", folder.path().string());
    // app_data_dir follows APPDATA, so the variable has to be set before the disk is mounted
    // there.
    const SmallDisk disk(app_data_dir().value());
    // Stays open to the end, so that none of the calls below closes the last connection, at which
    // SQLite would clear away its -wal file.
    const Database running = open_match_data_hub().value();
    const Json match = parsed(R"({"a":1})");
    ASSERT_TRUE(store_canonical_match("riot:p-1", 1, "lcu", match));

    disk.fill();
    const auto read = read_canonical_match("riot:p-1", 1);
    ASSERT_TRUE(read) << read.error().text();
    EXPECT_EQ(read->value().document, match);
    // More than what may still fit into a page that is there already.
    const Json large = Json::object({{"text", to_hex(random_bytes(50'000))}});
    EXPECT_FALSE(store_canonical_match("riot:p-1", 2, "lcu", large));
    // The read itself has to succeed and find nothing: a failed write leaves no part of a match
    // behind.
    EXPECT_FALSE(read_canonical_match("riot:p-1", 2).value());

    disk.make_room();
    EXPECT_TRUE(store_canonical_match("riot:p-1", 2, "lcu", large));
    EXPECT_EQ(read_canonical_match("riot:p-1", 2).value()->document, large);
    Database database = open_match_data_hub().value();
    // One snapshot for each stored match; the failed attempt has added none.
    EXPECT_EQ(database.value("SELECT count(*) FROM source_snapshots"), SqlValue(2));
}

}
}
