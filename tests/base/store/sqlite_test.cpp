/*
 * Checks the SQLite wrapper on databases in memory and on real files. Statements report failure as
 * a result and not by throwing, and transactions can be nested, each undoing just its own work
 * when it fails. The file tests open several connections to one path, since locks, WAL mode and
 * waiting show only between connections. The last one checks the verdict on whether a file is
 * damaged.
 */
#include "base/store/sqlite.hpp"
#include <gtest/gtest.h>
#include <stdexcept>
#include <thread>
#include "base/core/atomic_file.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

namespace fs = std::filesystem;

// Expects a table t. A failed query or a value that isn't an integer throws here, which ends the
// test.
std::int64_t count(Database& database) {
    return std::get<std::int64_t>(database.value("SELECT count(*) FROM t").value());
}

Database with_table() {
    // ":memory:" is no path, so no folder is to be made, and a database in memory can't use a WAL.
    Database database = Database::open(":memory:", {.make_folders = false, .wal = false}).value();
    EXPECT_TRUE(database.run_script("CREATE TABLE t(a, b); CREATE INDEX i ON t(a);"));
    return database;
}

TEST(Sqlite, ValuesComeBackAsTheyWere) {
    Database database = with_table();
    // The length is given because a plain literal would end at the zero byte; text and blob must
    // both carry it through.
    const std::string zeros("a\0b", 3);
    ASSERT_EQ(database.run("INSERT INTO t VALUES(?, ?), (?, ?)", {1ll << 40, 1.5, zeros, Blob{zeros}}), 2);
    int rows = 0;
    // Reading a column as another kind gives nothing rather than a converted value. The callback
    // returns false on the second row, and stopping that way is still a success.
    ASSERT_TRUE(database.each("SELECT a, b, NULL FROM t ORDER BY rowid", {}, [&](const SqlRow& row) {
        EXPECT_EQ(row.text(2), std::nullopt);
        EXPECT_EQ(row.integer(0), rows == 0 ? std::optional(1ll << 40) : std::nullopt);
        EXPECT_EQ(row.real(1), rows == 0 ? std::optional(1.5) : std::nullopt);
        EXPECT_EQ(row.text(0), rows == 1 ? std::optional(zeros) : std::nullopt);
        EXPECT_EQ(row.blob(1), rows == 1 ? std::optional(zeros) : std::nullopt);
        return ++rows < 2;
    }));
    EXPECT_EQ(rows, 2);
    // No row is told as an empty value, not as a failure.
    EXPECT_TRUE(std::holds_alternative<std::monostate>(database.value("SELECT a FROM t WHERE a = 'none'").value()));
    EXPECT_EQ(database.run("UPDATE t SET a = 1 WHERE a = 'none'"), 0);
    EXPECT_EQ(database.run("DELETE FROM t"), 2);
    // SQLite keeps the count of the last change, here the 2 deleted rows, so a statement that
    // changes no rows must be told apart to give 0.
    EXPECT_EQ(database.run("DROP INDEX i"), 0);
}

TEST(Sqlite, FailuresAreResults) {
    Database database = with_table();
    EXPECT_FALSE(database.run("NONSENSE"));
    // The number of values has to match the placeholders exactly. SQLite itself would take a
    // missing one as NULL and store the row.
    EXPECT_FALSE(database.run("INSERT INTO t VALUES(?, ?)", {1}));
    EXPECT_FALSE(database.run("INSERT INTO t VALUES(?, 1)", {1, 2}));
    EXPECT_FALSE(Database::open("/proc/none/a.db"));
    EXPECT_EQ(count(database), 0);
}

TEST(Sqlite, AStatementCanRunInsideItself) {
    Database database = with_table();
    ASSERT_TRUE(database.run("INSERT INTO t VALUES(1, 2), (2, 3), (3, 0)"));
    // The same text runs again while the outer query is still on its row. Were both to share one
    // prepared statement, the inner run would reset the outer. From 1 the path goes to 2, 3 and 0,
    // where no row is found and it ends.
    const char* next = "SELECT b FROM t WHERE a = ?";
    std::string path;
    const std::function<void(std::int64_t)> follow = [&](std::int64_t from) {
        ASSERT_TRUE(database.each(next, {from}, [&](const SqlRow& row) {
            path += std::to_string(*row.integer(0));
            follow(*row.integer(0));
            return true;
        }));
    };
    follow(1);
    EXPECT_EQ(path, "230");
}

TEST(Sqlite, TransactionsNest) {
    Database database = with_table();
    const auto insert = [&] { return database.run_script("INSERT INTO t VALUES(1, 1)"); };
    // The inner failure takes back only its own row, so the count is 1 inside the outer
    // transaction, and the next nested one brings it to 2.
    EXPECT_TRUE(database.transaction([&]() -> Result<> {
        TRY(insert());
        EXPECT_FALSE(database.transaction([&]() -> Result<> {
            TRY(insert());
            return fail("inner");
        }));
        EXPECT_EQ(count(database), 1);
        return database.transaction(insert);
    }));
    EXPECT_EQ(count(database), 2);

    // The nested transaction succeeded, but its row isn't final until the outer one commits, so it
    // goes too and the count stays 2.
    EXPECT_EQ(database
                  .transaction([&]() -> Result<> {
                      TRY(database.transaction(insert));
                      return fail("outer");
                  })
                  .error()
                  .cause(),
              "outer");
    // An exception must undo the work and still reach the caller. The last insert shows that no
    // transaction was left open behind it.
    EXPECT_THROW((void)database.transaction([&]() -> Result<> {
        TRY(insert());
        throw std::logic_error("defect");
    }),
                 std::logic_error);
    EXPECT_EQ(count(database), 2);
    EXPECT_TRUE(database.transaction(insert));
}

TEST(Sqlite, WritersOfOneFileWaitForEachOther) {
    const test::TemporaryFolder folder;
    // The folder "new" doesn't exist yet, so opening has to make it.
    const fs::path path = folder.path() / "new/a.db";
    {
        Database first = Database::open(path).value();
        EXPECT_EQ(std::get<std::string>(first.value("PRAGMA journal_mode").value()), "wal");
        ASSERT_TRUE(first.run_script("CREATE TABLE t(a)"));
        // Each reads, then writes what it read plus one: without the write lock from the start one would fail.
        const auto add = [&] {
            // Each thread opens its own connection, so they meet only in the file and its locks.
            Database database = Database::open(path).value();
            for (int i = 0; i < 50; ++i)
                EXPECT_TRUE(database.transaction([&]() -> Result<> {
                    const SqlValue before = TRY(database.value("SELECT count(*) FROM t"));
                    TRY(database.run("INSERT INTO t VALUES(?)", {std::get<std::int64_t>(before) + 1}));
                    return {};
                }));
        };
        std::jthread a(add), b(add);
        a.join();
        b.join();
        // Two threads of 50 give 100 different numbers. If both had read the same count, a number
        // would appear twice and the result would be lower.
        EXPECT_EQ(std::get<std::int64_t>(first.value("SELECT count(DISTINCT a) FROM t").value()), 100);

        Database reader = Database::open(path, {.read_only = true}).value();
        EXPECT_EQ(count(reader), 100);
        EXPECT_FALSE(reader.run("DELETE FROM t"));
        // A transaction that takes the write lock at its start would fail on a read-only database,
        // so it has to begin differently there.
        EXPECT_TRUE(reader.transaction([&]() -> Result<> { return {}; }));
    }
    // The scope above has closed the connections before their files are removed. Opening for
    // reading must then fail without making the folder again.
    fs::remove_all(path.parent_path());
    EXPECT_FALSE(Database::open(path, {.read_only = true}));
    EXPECT_FALSE(fs::exists(path.parent_path()));
}

TEST(Sqlite, TheFirstWriterOfANewFileIsWaitedFor) {
    const test::TemporaryFolder folder;
    const fs::path path = folder.path() / "a.db";
    Database other = Database::open(path, {.wal = false}).value();
    // The open transaction holds the lock while a second connection, which wants WAL mode, tries
    // to open the file. It must wait its 50 milliseconds before giving up, and the same call
    // succeeds once the lock is gone.
    ASSERT_TRUE(other.transaction([&]() -> Result<> {
        const auto before = std::chrono::steady_clock::now();
        EXPECT_EQ(Database::open(path, {.busy_ms = 50}).error().text(), "database is locked");
        EXPECT_GE(std::chrono::steady_clock::now() - before, std::chrono::milliseconds(50));
        return {};
    }));
    EXPECT_TRUE(Database::open(path));
}

TEST(Sqlite, TellsADamagedFileFromOneThatCannotBeReadNow) {
    const test::TemporaryFolder folder;
    const fs::path path = folder.path() / "a.db";
    // The temporary connection closes at the end of this statement, so the file is complete when
    // it is read.
    ASSERT_TRUE(Database::open(path, {.wal = false})->run_script("CREATE TABLE t(a)"));
    const std::string whole = read_file(path).value();
    std::string without_schema = whole;
    // The first 100 bytes are SQLite's file header. Leaving them whole makes a file that looks
    // like a database until its schema is read.
    std::ranges::fill(without_schema.begin() + 100, without_schema.begin() + 1000, 'x');
    // An empty file is a valid database without tables, so it isn't damaged.
    for (const auto& [content, damaged] : {std::pair(whole, false), std::pair(without_schema, true),
                                           std::pair(std::string(4096, 'x'), true), std::pair(std::string(), false)}) {
        ASSERT_TRUE(replace_file(path, content));
        EXPECT_EQ(Database::is_damaged(path), damaged) << content.substr(0, 16);
        // A leftover journal must not change the verdict, neither hiding damage nor making a whole
        // file look broken.
        ASSERT_TRUE(replace_file(path.string() + "-journal", "of a transaction that was cut short"));
        EXPECT_EQ(Database::is_damaged(path), damaged) << "beside a journal: " << content.substr(0, 16);
    }
    // A folder or a missing file can't be opened as a database, but that says nothing about
    // damage, so the answer is false.
    EXPECT_FALSE(Database::is_damaged(folder.path()));
    EXPECT_FALSE(Database::is_damaged(folder.path() / "none"));
}

}
}
