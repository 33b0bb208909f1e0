#include "base/core/data_folder.hpp"
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

TEST(DataFolder, IsTidiedAndClosedToOthers) {
    const test::TemporaryFolder folder;
    const fs::path path = folder.path() / "data";
    for (const char* name : {"settings.json", "settings.json.123-45.tmp", "notes.tmp", "x.1-2.tmp.json"})
        folder.write(fs::path("data") / name, "x");
    fs::permissions(path, fs::perms(0755));
    fs::permissions(path / "settings.json", fs::perms(0644));

    remove_left_temporaries(path);
    EXPECT_FALSE(fs::exists(path / "settings.json.123-45.tmp"));
    for (const char* name : {"notes.tmp", "settings.json", "x.1-2.tmp.json"})
        EXPECT_TRUE(fs::exists(path / name)) << name;
    ASSERT_TRUE(make_private(path));
    ASSERT_TRUE(make_private(folder.path() / "new/one"));
    ASSERT_TRUE(append_line(path / "new.log", "line"));
    const auto mode = [](const fs::path& any) { return fs::status(any).permissions(); };
    EXPECT_EQ(mode(path), fs::perms(0700));
    EXPECT_EQ(mode(folder.path() / "new/one"), fs::perms(0700));
    EXPECT_EQ(mode(path / "settings.json"), fs::perms(0600));
    EXPECT_EQ(mode(path / "new.log"), fs::perms(0600));
}

}
}
