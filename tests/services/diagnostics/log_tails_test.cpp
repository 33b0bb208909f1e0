#include "services/diagnostics/log_tails.hpp"
#include <gtest/gtest.h>
#include "support/surroundings.hpp"

namespace tarnivel::diagnostics {

TEST(LogTails, BeginWithAWholeLine) {
    const test::TemporaryFolder folder;
    struct Case {
        const char *name, *content;
        std::size_t most_bytes;
        const char* text;
        std::size_t kept_bytes;
    };
    const Case cases[] = {
        {"whole", "first\nsecond\n", 13, "first\nsecond\n", 13},
        {"cut inside a line", "first\nsecond\nthird\n", 9, "third\n", 6},
        {"cut without a line's end", "0123456789", 4, "6789", 4},
        {"cut inside a character", "小\xFFx", 3, "\uFFFD\uFFFDx", 3},
        {"empty", "", 4, "", 0},
    };
    for (const Case& c : cases) {
        const std::string_view content = c.content;
        const LogTail tail = read_log_tail(folder.write("a.log", content), c.most_bytes);
        EXPECT_EQ(tail.text, c.text) << c.name;
        EXPECT_EQ(tail.kept_bytes, c.kept_bytes) << c.name;
        EXPECT_EQ(tail.bytes, content.size()) << c.name;
        EXPECT_EQ(tail.truncated, content.size() > c.most_bytes) << c.name;
        EXPECT_TRUE(tail.exists && tail.error.empty() && tail.modified_at_ms) << c.name;
    }
    EXPECT_FALSE(read_log_tail(folder.path() / "none.log", 9).exists);
    EXPECT_EQ(read_log_tail(folder.path(), 9).error, "read_failed") << "a folder has nothing to read";
}

TEST(LogTails, OfEveryFileThatTheProgramWrites) {
    std::vector<std::string> files;
    std::size_t bytes = 0;
    for (const LogFileForSupport& file : log_files_for_support()) {
        files.push_back(file.name + " " + file.kind);
        bytes += file.most_bytes;
    }
    EXPECT_EQ(files,
              (std::vector<std::string>{"tarnivel.log current", "tarnivel.log.1 previous", "tarnivel.log.2 previous",
                                        "tarnivel.log.3 previous", "capture.log current", "capture.log.1 previous",
                                        "overlay.log current", "overlay.log.1 previous", "connection.log current",
                                        "connection.log.1 previous", "main.log legacy"}));
    EXPECT_EQ(bytes, 6'356'992u);
}

}
