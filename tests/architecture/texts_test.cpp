/*
 * Searches the sources below src for calls that ask for a text by a literal key, and looks each
 * key up among the en-US texts. Every asking function has its own pattern for where the key stands
 * and its own prefix, which together give the full key.
 */
#include <gmock/gmock.h>
#include <filesystem>
#include <regex>
#include "base/core/atomic_file.hpp"
#include "base/core/native_texts.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::architecture {
namespace {

// A text that isn't there throws, and only when somebody should read it.
TEST(Architecture, EveryTextThatIsAskedForByNameIsThere) {
    struct Asker {
        const char *function, *area;  // what it puts before the key
        std::regex key;
    };
    // The first pattern takes the key from the first argument, the second from the second one:
    // native_text(language(), "a.b") gives "a.b". A key must be followed by a comma or a
    // parenthesis, so one that is put together at run time is passed over.
    const std::regex first(R"re(^\("([\w.]+)"[,)])re"), second(R"re(^\([^",;]*(?:\([^"()]*\))?,\s*"([\w.]+)"[,)])re");
    const Asker askers[] = {{"native_text", "", second},
                            {"voice_text", "hearing.", first},
                            {"stored_text", "reminder.", first},
                            {"authoring_text", "authoring.", first},
                            {"facts.say", "word.", first}};
    std::vector<std::string> missing;
    std::size_t asked = 0;
    for (const auto& entry : fs::recursive_directory_iterator(test::source_folder() / "src")) {
        if (!entry.is_regular_file()) continue;
        const std::string source = read_file(entry.path()).value();
        for (const auto& [function, area, pattern] : askers)
            for (std::size_t at = source.find(function); at != source.npos; at = source.find(function, at + 1)) {
                constexpr std::size_t longest = 150;
                // The patterns are anchored at the parenthesis right after the name, so a short
                // piece is enough.
                const std::string call = source.substr(at + std::string_view(function).size(), longest);
                std::smatch found;
                if (!std::regex_search(call, found, pattern)) continue;
                ++asked;
                if (const std::string key = area + found[1].str(); !find_native_text("en-US", key))
                    missing.push_back(entry.path().filename().string() + ": " + key);
            }
    }
    EXPECT_THAT(missing, testing::IsEmpty());
    // Guards against patterns that have stopped matching the calls.
    EXPECT_GT(asked, 200u);
}

}
}
