#include "services/diagnostics/crash_dumps.hpp"
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "platform/system/crash_dumps.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::diagnostics {

TEST(CrashDumpIndex, NamesTheNewest) {
    const test::TemporaryFolder home;
    const test::Variable data("APPDATA", home.path().string());
    EXPECT_EQ(build_minidump_index()["folderExists"].as_bool(), false);
    EXPECT_EQ(build_minidump_index()["fileCount"].as_u64(), 0u);

    const std::filesystem::path folder = crash_dump_dir().value();
    for (int i = 0; i < 12; ++i) {
        const auto file = folder / fmt::format("{}.{}", i, i % 2 ? "dmp" : "DMP");
        ASSERT_TRUE(create_file(file, "dump"));
        // The last one is from before 1970.
        const auto written = std::chrono::sys_days(std::chrono::year(i == 11 ? 1960 : 2026) / 1 / 1);
        std::filesystem::last_write_time(
            file, std::chrono::file_clock::from_sys(written + std::chrono::milliseconds(i * 100)));
    }
    ASSERT_TRUE(create_file(folder / "c.txt", "no dump"));

    const Json index = build_minidump_index();
    EXPECT_EQ(index["folderExists"].as_bool(), true);
    EXPECT_EQ(index["fileCount"].as_u64(), 8u);
    ASSERT_EQ(index["files"].size(), 8u);
    EXPECT_EQ(index["files"][0]["name"].as_text(), "10.DMP");
    EXPECT_EQ(index["files"][7]["name"].as_text(), "3.dmp");
    EXPECT_EQ(index["files"][0]["bytes"].as_u64(), 4u);
    EXPECT_EQ(index["configured"].as_bool(), false);
}

}
