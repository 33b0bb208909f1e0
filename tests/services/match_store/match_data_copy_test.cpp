#include "services/match_store/match_data_copy.hpp"
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "services/match_store/match_data_hub.hpp"
#include "services/match_store/match_data_start.hpp"
#include "services/match_store/training_profiles.hpp"
#include "support/match_data.hpp"
#include "support/ordinary_user.hpp"

namespace tarnivel::match_store {
namespace {

class MatchDataCopy : public testing::Test {
protected:
    static void train(std::string_view account, const Json& profile) {
        ASSERT_TRUE(update_training_challenge_profile("user", account, [&](const auto&) { return profile; }));
    }
    static Json trained(std::string_view account) {
        return load_training_challenge_profile_row("user", account).value().value_or(Json());
    }
    // A whole start of the program
    static void start() {
        ASSERT_TRUE(begin_match_data());
        ASSERT_TRUE(copy_match_data());
    }
    fs::path file() const { return data_.path() / "match_data_hub_v1.sqlite3"; }
    static void damage(const fs::path& path, std::size_t from) {
        std::string content = read_file(path).value();
        for (std::size_t i = from; i < content.size(); ++i) content[i] = static_cast<char>(i * 7);
        ASSERT_TRUE(replace_file(path, content));
    }

    test::MatchDataFolder data_;
};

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

TEST_F(MatchDataCopy, IsMadeAnewWhenItIsDamagedItself) {
    const fs::path copy = data_.path() / "match_data_hub_v1.copy.sqlite3";
    start();
    train("riot:a", 1);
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

TEST_F(MatchDataCopy, WhatIsStoredWhileTheDatabaseIsClosedJoinsIt) {
    if (::getuid() != 0) GTEST_SKIP() << "only root can act as somebody else";
    start();
    train("riot:a", 1);
    train("riot:b", 1);
    start();
    for (fs::path folder = data_.path(); folder != "/tmp"; folder = folder.parent_path())
        fs::permissions(folder, fs::perms::all);
    {
        const test::OrdinaryUser player;  // to whom root's files are closed
        start();
        EXPECT_EQ(trained("riot:a"), Json(1)) << "from the copy";
        train("riot:a", 2);
    }
    EXPECT_EQ(trained("riot:a"), Json(1));
    start();
    EXPECT_EQ(trained("riot:a"), Json(2));
    EXPECT_EQ(trained("riot:b"), Json(1));
}

}
}
