/*
 * Plays program starts over a SQLite database and its copy, both in a temporary folder, and checks
 * which of the two a training profile comes back from. A start restores, opens and copies, in that
 * order, so the copy holds what the database held at the latest start. The tests write values
 * before or after a start, harm one file or both, start again and read: the number that returns
 * tells which file supplied it. A second fixture does this with two hundred rows of which a few
 * are damaged.
 */
#include "services/match_store/match_data_copy.hpp"
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "services/match_store/match_data_hub.hpp"
#include "services/match_store/training_profiles.hpp"
#include "support/full_disk.hpp"
#include "support/match_data.hpp"

namespace tarnivel::match_store {
namespace {

class MatchDataCopy : public testing::Test {
protected:
    // The updater ignores the profile it is handed, so a call replaces what was stored, and small
    // numbers can serve as profiles.
    static void train(std::string_view account, const Json& profile) {
        ASSERT_TRUE(update_training_challenge_profile("user", account, [&](const auto&) { return profile; }));
    }
    // A missing row gives a null Json, while a failed read throws from value() and fails the test,
    // so the two can't be confused.
    static Json trained(std::string_view account) {
        return load_training_challenge_profile_row("user", account).value().value_or(Json());
    }
    // A whole start of the program
    static void start() {
        // Restoring comes before the hub is opened, and copying comes last, so a database that has
        // just been brought back is what gets copied.
        ASSERT_TRUE(restore_match_data());
        ASSERT_TRUE(open_match_data_hub());
        ASSERT_TRUE(copy_match_data());
    }
    fs::path file() const { return data_.path() / "match_data_hub_v1.sqlite3"; }
    // Bytes before the offset stay as they are; a file shorter than the offset comes through
    // unchanged.
    static void damage(const fs::path& path, std::size_t from) {
        std::string content = read_file(path).value();
        for (std::size_t i = from; i < content.size(); ++i) content[i] = static_cast<char>(i * 7);
        ASSERT_TRUE(replace_file(path, content));
    }

    test::MatchDataFolder data_;
};

// The start before the damage puts the healthy row into the copy, and the one after it has to
// bring the row back, so a case doesn't depend on how the previous one ended.
TEST_F(MatchDataCopy, TakesADamagedDatabasesPlace) {
    start();
    train("riot:a", 1);
    const auto overwrite = [&](std::size_t from) { damage(file(), from); };
    const std::pair<const char*, std::function<void()>> damages[] = {
        {"another content", [&] { overwrite(0); }},
        {"cut to nothing", [&] { fs::resize_file(file(), 0); }},
        {"gone", [&] { fs::remove(file()); }},
        {"damaged behind its tables' names",
         [&] {
             // The first 4096 bytes hold SQLite's header and the start of its schema, so the
             // damage is met when a row is read.
             overwrite(4096);
             EXPECT_FALSE(load_training_challenge_profile_row("user", "riot:a")) << "as somebody finds out";
         }},
    };
    for (const auto& [name, damage] : damages) {
        start();
        damage();
        start();
        EXPECT_EQ(trained("riot:a"), Json(1)) << name;
    }
}

// The copy first takes value 1 with a time far ahead. Were rows compared by updated_at, that 1
// could outlive the later 2; the copy has to follow the database instead.
TEST_F(MatchDataCopy, FollowsItsDatabaseWhateverTheClockSaid) {
    start();
    train("riot:a", 1);
    // As in a match for which the clock was weeks ahead
    ASSERT_TRUE(Database::open(file()).value().run("UPDATE training_challenge_state SET updated_at=updated_at+5e9"));
    start();
    train("riot:a", 2);
    start();
    fs::remove(file());
    start();
    EXPECT_EQ(trained("riot:a"), Json(2));
}

TEST_F(MatchDataCopy, BringsBackAtTheNextStartWhatFoundNoRoom) {
    train("riot:a", 1);
    start();
    fs::remove(file());
    {
        // The limit ends with this block, so the training below can be written to a database that
        // doesn't have the old rows yet. The next start must then add riot:a without losing
        // riot:new.
        const test::FullDisk full(40'000);
        EXPECT_FALSE(restore_match_data());
    }
    train("riot:new", 2);
    start();
    EXPECT_EQ(trained("riot:a"), Json(1));
    EXPECT_EQ(trained("riot:new"), Json(2));
}

// Value 1 of riot:a is in the copy, while riot:b is first trained after the last start and is in
// the database alone. No start follows the damage: the read itself falls back to the copy.
TEST_F(MatchDataCopy, HasTheTrainingWhoseDocumentIsDamaged) {
    train("riot:a", 1);
    start();
    for (const char* account : {"riot:a", "riot:b"}) {
        train(account, 2);
        ASSERT_TRUE(open_match_data_hub().value().run(
            "UPDATE training_challenge_state SET data_blob=?2 WHERE account_key=?1", {account, Blob{"damaged"}}));
    }
    EXPECT_EQ(trained("riot:a"), Json(1));
    EXPECT_EQ(trained("riot:b"), Json());
    for (const char* account : {"riot:a", "riot:b"}) {
        // A damaged document mustn't block the next update, whether or not the copy has an older
        // one.
        train(account, 3);
        EXPECT_EQ(trained(account), Json(3)) << account;
    }
}

// Two hundred players, on several pages of the table
class DamagedRows : public MatchDataCopy {
protected:
    // Its page is wiped, which takes the rows sharing that page along.
    static constexpr const char* unreadable = "riot:p100";
    static constexpr const char* broken = "riot:p050";  // its document alone

    // The ones reach the copy through start(), the twos stay in the database, so a later read of 1
    // means the copy and 2 the database. EXPECT is used because a constructor can't contain
    // gtest's ASSERT.
    DamagedRows() {
        train_all(1);
        start();
        train_all(2);
        EXPECT_TRUE(Database::open(file()).value().run(
            "UPDATE training_challenge_state SET data_blob=?2 WHERE account_key=?1", {broken, Blob{"damaged"}}));
        zero_page_of(unreadable);
        EXPECT_FALSE(load_training_challenge_profile_row("user", unreadable)) << "as somebody finds out";
    }

    void train_all(int value) {
        EXPECT_TRUE(open_match_data_hub().value().run(
            "WITH RECURSIVE player(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM player WHERE i < 199) "
            "INSERT OR REPLACE INTO training_challenge_state SELECT 'user', printf('riot:p%03d', i), '__profile__', "
            "'training_challenge_profile_v1', ?1, ?2 FROM player",
            {value, encode_blob(value)}));
    }

    // Of the table; its index stays.
    void zero_page_of(std::string_view account) {
        // The search begins at the second page, as the first one carries the database header.
        constexpr std::size_t page = 4096;
        // SQLite's type byte for a leaf page of a table. Index pages have other types, so the
        // index goes on naming rows that can't be read.
        constexpr char rows = 0x0D;
        std::string content = read_file(file()).value();
        for (std::size_t at = page; at < content.size(); at += page)
            if (content[at] == rows && content.substr(at, page).contains(std::string(account) + "__profile__"))
                content.replace(at, page, page, '\0');
        ASSERT_TRUE(replace_file(file(), content));
    }

    static void expect_all_but_the_damaged() {
        for (const char* whole : {"riot:p000", "riot:p199"}) EXPECT_EQ(trained(whole), Json(2)) << whole;
        for (const char* damaged : {broken, unreadable}) EXPECT_EQ(trained(damaged), Json(1)) << damaged;
    }
};

TEST_F(DamagedRows, ReplaceNoGoodOnesOfTheCopy) {
    start();
    expect_all_but_the_damaged();
}

TEST_F(DamagedRows, KeepNoOtherOutOfTheCopy) {
    // The copying reports the damage but still has to take the readable rows: after the database
    // is removed, riot:p000 must come back as 2.
    EXPECT_FALSE(copy_match_data());
    fs::remove(file());
    start();
    expect_all_but_the_damaged();
}

TEST_F(DamagedRows, CostNoOtherWhereThereIsNoCopyYet) {
    fs::remove(data_.path() / "match_data_hub_v1.copy.sqlite3");
    start();
    for (const char* whole : {"riot:p000", "riot:p199"}) EXPECT_EQ(trained(whole), Json(2)) << whole;
}

TEST_F(DamagedRows, AreReplacedByTheNextStartWhereThisOneFoundNoRoom) {
    {
        const test::FullDisk full(40'000);  // a side file fits, the copy doesn't
        EXPECT_FALSE(restore_match_data());
    }
    train("riot:new", 3);
    start();
    expect_all_but_the_damaged();
    EXPECT_EQ(trained("riot:new"), Json(3));

    // The repair must not be repeated: the copy has 2 for this account by now, and the newer 4 has
    // to survive another start.
    train("riot:p000", 4);
    start();
    EXPECT_EQ(trained("riot:p000"), Json(4));
}

TEST_F(MatchDataCopy, IsMadeAnewWhenItIsDamagedItself) {
    const fs::path copy = data_.path() / "match_data_hub_v1.copy.sqlite3";
    start();
    train("riot:a", 1);
    // The intact database is what the next start makes a new copy from; removing the database
    // afterwards proves that this copy is usable.
    damage(copy, 0);
    start();
    fs::remove(file());
    start();
    EXPECT_EQ(trained("riot:a"), Json(1));

    damage(copy, 0);
    damage(file(), 0);
    start();
    train("riot:a", 2);
    start();
    EXPECT_EQ(trained("riot:a"), Json(2)) << "with both damaged, a new one begins";
}

}
}
