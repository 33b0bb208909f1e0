/*
 * Searches the sources for direct sending of events to pages and compares the files found with a
 * short list of exceptions. It compares text and doesn't parse: a call counts when it is made on a
 * variable named application or application_.
 */
#include <gmock/gmock.h>
#include <algorithm>
#include <filesystem>
#include "base/core/atomic_file.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::architecture {
namespace {

// services/bridge/bridge.hpp knows in which form each event travels; whoever passes it by would have to know, too.
TEST(Architecture, EveryEventForPagesGoesThroughTheBridge) {
    const std::vector<std::string> allowed{
        "src/services/bridge/bridge.cpp",
        "src/coach/runtime/match_value_display_runtime.cpp",  // one event comes in two forms
    };
    std::vector<std::string> found;
    const fs::path root = test::source_folder();
    for (const auto& entry : fs::recursive_directory_iterator(root / "src")) {
        const std::string path = fs::relative(entry.path(), root).string();
        // Only .cpp files are read, and the folder that implements the web view is left out.
        if (entry.path().extension() != ".cpp" || path.starts_with("src/platform/web_view/")) continue;
        const std::string text = read_file(entry.path()).value();
        if (std::ranges::any_of(std::array{".emit(", ".emit_to("}, [&](const char* call) {
                return text.contains(std::string("application") + call) ||
                       text.contains(std::string("application_") + call);
            }))
            found.push_back(path);
    }
    // Works both ways: a listed file that no longer sends events fails the test too, which keeps
    // the list short.
    EXPECT_THAT(found, testing::UnorderedElementsAreArray(allowed));
}

}
}
