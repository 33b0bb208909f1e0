#include "services/settings/settings.hpp"
#include <gmock/gmock.h>
#include <sys/stat.h>
#include "services/settings/settings_file.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::settings {
namespace {

Json parse(std::string_view text) { return parse_json(text).value(); }

class SettingsStore : public testing::Test {
protected:
    test::TemporaryFolder folder;
    const fs::path path = folder.path() / "data" / "settings.json";
    Settings settings{path, SettingsDocument(parse(R"({"volume": 50, "none": null})"))};

    std::string file() const { return read_file(path).value_or("no file"); }
    // The file can't be replaced any more.
    void block_writing() const { fs::create_directories(path / "in the way"); }
};

TEST_F(SettingsStore, WritesTheWholeDocumentSortedAndForItsOwnerAlone) {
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
    struct stat found {};
    ASSERT_EQ(::stat(path.c_str(), &found), 0);
    EXPECT_EQ(found.st_mode & 0777, 0600u);
}

TEST_F(SettingsStore, ReadingTellsAnAbsentKeyFromNullAndKeepsWhatItRead) {
    EXPECT_TRUE(settings.read_setting_value("none"));
    EXPECT_FALSE(settings.read_setting_value("absent"));
    EXPECT_TRUE((*settings.read_setting_value("absent")).is_null());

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

}
}
