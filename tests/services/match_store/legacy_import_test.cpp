#include "services/match_store/legacy_import.hpp"
#include <gtest/gtest.h>
#include <thread>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "services/match_store/canonical_matches.hpp"
#include "services/match_store/match_data_copy.hpp"
#include "services/match_store/match_data_start.hpp"
#include "services/match_store/match_index.hpp"
#include "services/match_store/review_cache.hpp"
#include "support/match_data.hpp"
#include "support/old_match_files.hpp"
#include "support/parsed.hpp"

namespace tarnivel::match_store {
namespace {

class LegacyImport : public testing::Test {
protected:
    void write(const fs::path& path, std::string_view content) const {
        ASSERT_TRUE(replace_file(data_.path() / path, content));
    }

    // "completed 3 1 0": the status and what was imported, skipped and unreadable.
    static std::string start() {
        const Json status = initialize_match_data_hub(Scope()).value();
        const Json& migration = status["migration"];
        return fmt::format("{} {} {} {}", text_of(migration["status"]), migration["importedCount"].to_text(),
                           migration["skippedCount"].to_text(), migration["errorCount"].to_text());
    }

    // All rows of one column, in order.
    static std::string all(const std::string& column, const std::string& table) {
        std::string values;
        EXPECT_TRUE(open_match_data_hub()->each(fmt::format("SELECT {} FROM {} ORDER BY 1", column, table), {},
                                                [&](const SqlRow& row) {
                                                    values += row.text(0).value_or("") + " ";
                                                    return true;
                                                }));
        return values;
    }

    test::MatchDataFolder data_;
};

TEST_F(LegacyImport, WithoutOldFilesThereIsNothingToDo) {
    const Json status = initialize_match_data_hub(Scope()).value();
    EXPECT_EQ(status["counts"]["matchIndex"], 0);
    EXPECT_EQ(status["counts"].size(), 9u);
    EXPECT_EQ(status["rawSnapshotBytes"], 0);
    EXPECT_EQ(status["schemaUserVersion"], 1);
    EXPECT_EQ(status["databasePath"], (data_.path() / "match_data_hub_v1.sqlite3").string());
    for (const char* migration : {"migration", "timelineFilenameBackfill"}) {
        EXPECT_EQ(status[migration]["status"], "completed");
        EXPECT_EQ(status[migration]["importedCount"], 0);
        EXPECT_TRUE(status[migration]["completedAt"].is_integer());
    }
    EXPECT_EQ(all("details_json", "migration_journal WHERE migration_id LIKE 'legacy_json%'"),
              R"({"errors":[],"historyPath":null,"validation":{"canonicalMatchCount":0,"canonicalTimelineCount":0,)"
              R"("historyDocumentHash":null,"matchIndexCount":0}} )");
}

TEST_F(LegacyImport, EverythingIsTakenOverOnce) {
    test::write_old_match_files(data_.path(), 3);
    // One review by an unknown method: the others are not lost over it.
    EXPECT_EQ(start(), "completed 10 0 1");
    EXPECT_EQ(all("account_key || '/' || game_id", "match_index"), "riot:p-1/1 riot:p-1/2 riot:p-1/3 ");
    EXPECT_EQ(all("primary_source", "canonical_matches"), "lcu lcu lcu ");
    EXPECT_EQ(all("primary_source", "canonical_timelines"), "legacy-cache legacy-cache legacy-cache ");
    EXPECT_EQ(all("account_key || '/' || artifact_id || '/' || protected", "artifact_refs"),
              "riot:p-2/s1:manifestPath/1 ");
    EXPECT_EQ(all("account_key || '/' || consumer", "derived_products"),
              "riot:p-1/history_meta riot:p-2/recording_manifest ");

    const auto rows = all("last_seen_at", "accounts") + all("completed_at", "migration_journal");
    write("match_detail_cache/4.json", "{}");
    EXPECT_EQ(start(), "completed 10 0 1");
    EXPECT_EQ(all("last_seen_at", "accounts") + all("completed_at", "migration_journal"), rows);
}

TEST_F(LegacyImport, ReadsOldFilesAsTheyWereWritten) {
    // No list in the first file; the second, of an earlier build, has one, and a byte-order mark.
    write("match_history.json", R"({"puuid":"p-9"})");
    write("../com.tarnivel.lite/match_history.json",
          "\xEF\xBB\xBF"
          R"({"matches":[{"game_id":1},{"gameId":0,"game_id":2}],"source":"sgp"})");
    write("match_detail_cache/a.json", R"({"accountKey":"p-2","gameId":"3"})");
    write("match_detail_cache/b.json", R"({"accountKey":"legacy:x","source":"sgp","data":{"gameId":4}})");
    write("match_detail_cache/+5.json", R"({"data":null})");
    write("match_detail_cache/+6.json", R"({"data":{}})");
    write("match_detail_cache/x7.json", "{}");
    write("match_detail_cache/8.txt", "{}");
    write("match_detail_cache/9.json", "{");
    write("postgame_review_cache_v1/a/b.json",
          R"({"gameId":1,"tier":"deep","analysisMethod":"chat","data":{"locale":"en-US"}})");
    write("postgame_review_cache_v1/a/c.json", R"({"game_id":1,"tier":"deep","analysisMethod":"chat","data":{}})");
    write("postgame_popup_cache/a.json", R"({"payload":{"meta":{"game_id":7}}})");
    fs::create_directory_symlink(data_.path() / "postgame_review_cache_v1",
                                 data_.path() / "postgame_review_cache_v1/a/d");
    write("data/raw/recording_source_index.json", R"({"sessions":{"s2":{"gameId":2,"coachNotesPath":" "},"s0":{}}})");

    // Skipped: the first list, game 0, two matches without a document or an id, a review and a recording without one.
    EXPECT_EQ(start(), "completed 7 6 1");
    EXPECT_EQ(all("account_key || '/' || primary_source", "match_index"), "legacy:unbound/sgp ");
    EXPECT_EQ(all("account_key || '/' || game_id", "canonical_matches"), "legacy:unbound/6 legacy:x/4 riot:p-2/3 ");
    EXPECT_EQ(all("analysis_method", "review_cache"), "en-US:chat ");
    EXPECT_EQ(all("consumer || game_id", "derived_products"), "history_meta0 postgame_popup7 recording_manifest2 ");
    EXPECT_EQ(all("artifact_id", "artifact_refs"), "");
}

TEST_F(LegacyImport, WhatCameLaterStays) {
    constexpr const char* account = "riot:p-1";
    ASSERT_TRUE(store_match_history_page(account, parsed(R"({"new":1,"matches":[{"gameId":1,"new":1}]})")));
    Database database = open_match_data_hub().value();
    const auto review = review_cache_entry("deep", "chat", "", parsed(R"({"new":1})")).value();
    ASSERT_TRUE(database.transaction([&] { return store_review_cache_entry(database, account, 1, review); }));
    write("match_history.json", R"({"puuid":"p-1","old":1,"matches":[{"gameId":1,"old":1},{"gameId":2,"old":1}]})");
    write("postgame_review_cache_v1/a.json", R"({"gameId":1,"tier":"deep","analysisMethod":"chat","data":{"old":1}})");

    EXPECT_EQ(start(), "completed 1 2 0");
    const Json list = read_local_match_index(account).value().value();
    EXPECT_EQ(list["new"], 1);
    EXPECT_EQ(list["matches"].to_text(), R"([{"gameId":2,"old":1},{"gameId":1,"new":1}])");
    EXPECT_EQ(read_review_cache(account, 1, "deep", "chat", "zh-CN").value().value()["data"]["new"], 1);
}

TEST_F(LegacyImport, AnInterruptedOneLeavesNothingAndBeginsAgain) {
    test::write_old_match_files(data_.path(), 2);
    std::stop_source stop;
    stop.request_stop();
    EXPECT_EQ(initialize_match_data_hub(Scope(system_clock(), stop.get_token())).error().cause(), cancelled);
    EXPECT_EQ(all("status", "migration_journal"), "running ");
    EXPECT_EQ(all("account_key", "accounts"), "");
    EXPECT_EQ(start(), "completed 7 0 1");
}

TEST_F(LegacyImport, TwoAtOnceImportOnce) {
    test::write_old_match_files(data_.path(), 20);
    {
        std::vector<std::jthread> starts;
        for (int i = 0; i < 4; ++i) starts.emplace_back([] { EXPECT_EQ(start(), "completed 61 0 1"); });
    }
    Database database = open_match_data_hub().value();
    EXPECT_EQ(database.value("SELECT count(*) FROM source_snapshots"), SqlValue(40));
    EXPECT_EQ(database.value("SELECT count(*) FROM canonical_matches WHERE cached_at = last_accessed_at"),
              SqlValue(20));
}

TEST_F(LegacyImport, ATimelineKnownByItsFileBelongsToWhoPlayedTheMatch) {
    ASSERT_EQ(start(), "completed 0 0 0");
    ASSERT_TRUE(open_match_data_hub()->run("DELETE FROM migration_journal WHERE migration_id LIKE '%backfill%'"));
    const Json match = Json::object();
    for (const auto& [account, game] :
         {std::pair("riot:p-1", 1), std::pair("riot:p-1", 2), std::pair("riot:p-2", 2), std::pair("riot:p-1", 4)})
        ASSERT_TRUE(store_canonical_match(account, game, "lcu", match));
    ASSERT_TRUE(store_canonical_timeline("riot:p-1", 4, "lcu", parsed(R"({"frames":[1,2],"first":true})")));
    for (const char* name : {"1.json", "2.json", "3.json", "4.json", "5.txt"})
        write(fs::path("match_timeline_cache") / name, R"({"frames":[1,2]})");
    write("match_timeline_cache/6.json", R"({"accountKey":"p-3","data":{"frames":[1,2]}})");
    write("match_timeline_cache/7.json", R"({"accountKey":"p-3","data":[]})");
    write("match_timeline_cache/8.json", "no JSON");

    const Json status = initialize_match_data_hub(Scope()).value()["timelineFilenameBackfill"];
    EXPECT_EQ(status["importedCount"], 2);
    EXPECT_EQ(status["skippedCount"], 4);
    EXPECT_EQ(status["errorCount"], 1);
    EXPECT_EQ(all("account_key || '/' || game_id", "canonical_timelines"), "riot:p-1/1 riot:p-1/4 riot:p-3/6 ");
    EXPECT_EQ(read_canonical_timeline("riot:p-1", 4).value()->document["first"], true);
}

TEST_F(LegacyImport, ADamagedDatabaseIsPutAsideAndBegunAgain) {
    test::write_old_match_files(data_.path(), 2);
    const std::string text(4096, 'x');
    write("match_data_hub_v1.sqlite3", text);
    write("match_data_hub_v1.sqlite3-wal", "side");
    ASSERT_TRUE(restore_match_data());
    EXPECT_EQ(start(), "completed 7 0 1");
    int kept = 0;
    for (const auto& entry : fs::directory_iterator(data_.path())) {
        const std::string name = entry.path().filename().string();
        if (!name.contains(".damaged-") || name.ends_with("-shm")) continue;
        EXPECT_EQ(read_file(entry.path()), name.ends_with("-wal") ? "side" : text);
        ++kept;
    }
    EXPECT_EQ(kept, 2);
}

// Only a file that can't ever be read again is put aside.
TEST_F(LegacyImport, ALockedDatabaseIsNoDamagedOne) {
    const auto is_alone = [&] {
        for (const auto& entry : fs::directory_iterator(data_.path()))
            if (entry.path().string().contains(".damaged-")) return false;
        return true;
    };
    Database database = open_match_data_hub().value();
    ASSERT_TRUE(database.transaction([&]() -> Result<> {
        EXPECT_TRUE(restore_match_data());
        return {};
    }));
    EXPECT_TRUE(is_alone());
}

}
}
