/*
 * Checks the include rules twice, first on a small invented library list with hand-written lines,
 * then on the real tree with the real src/libraries.txt. Both ways go through
 * IncludeRules::broken_by, which takes a path and a file's text and gives back one sentence for
 * each include that breaks a rule. The table pins down what the rules mean, and the walk applies
 * them. Each sentence from the walk becomes a failure of its own, so a single run names every
 * offender.
 */
#include <gmock/gmock.h>
#include <filesystem>
#include "architecture/include_rules.hpp"
#include "base/core/atomic_file.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::architecture {
namespace {

// Lowest first, as in src/libraries.txt. The indented lines order the subfolders of the library
// above them: facts lies below judges, so judges may include facts but not the other way round.
constexpr const char* libraries = R"(# from the bottom up
base/core: fmt
platform/net:
services/settings:
services/lcu:
  facts
  judges
commands/dispatch:
commands/account:
commands/program:
app:
)";

TEST(IncludeRules, FindWhatPointsUpOrToTheSystem) {
    struct Case {
        const char* path;
        const char* line;
        // Part of the sentence that is expected, so that a line refused for the wrong reason fails
        // as well.
        const char* reason;  // null: allowed
    };
    const Case cases[] = {
        {"src/services/lcu/ws.cpp", "#include \"services/settings/settings.hpp\"", nullptr},
        {"src/services/settings/a.cpp", "#include \"services/settings/deep/er.hpp\"", nullptr},
        {"src/services/lcu/judges/a.cpp", "#include \"services/lcu/facts/deep/er.hpp\"", nullptr},
        {"src/services/lcu/facts/a.hpp", "#include \"services/lcu/judges/b.hpp\"", "judges lies above facts"},
        {"src/services/lcu/facts/a.hpp", "#include \"services/lcu/new/b.hpp\"", "no place in its order"},
        {"src/services/settings/settings.cpp", "#include \"services/lcu/ws.hpp\"", "services/lcu lies above"},
        {"src/base/core/json.hpp", "  #  include \"app/setup.hpp\"  // why not", "app lies above"},
        {"src/base/core/json.hpp", "// #include \"app/setup.hpp\"", nullptr},
        {"src/commands/program/app.cpp", "#include \"commands/dispatch/registry.hpp\"", nullptr},
        {"src/commands/program/app.cpp", "#include \"commands/account/auth.hpp\"", "don't include each other"},
        {"src/services/lcu/ws.cpp", "#include \"inspector.hpp\"", "whole path"},
        {"src/services/lcu/ws.cpp", "#include <sys/socket.h>", "operating system"},
        {"src/services/lcu/ws.cpp", "#include <unistd.h>", "operating system"},
        {"src/services/lcu/ws.cpp", "#include <zlib.h>", nullptr},
        {"src/platform/net/http.cpp", "#include <sys/socket.h>", nullptr},
        {"src/base/core/atomic_file.cpp", "#include <fcntl.h>", nullptr},
        {"src/services/new_area/new.cpp", "", "no library"},
        {"src/precompiled.hpp", "#include \"base/core/json.hpp\"", nullptr},
        {"tests/services/settings/settings_test.cpp", "#include \"services/lcu/ws.hpp\"", "services/lcu lies above"},
        {"tests/services/settings/settings_test.cpp", "#include \"support/surroundings.hpp\"", nullptr},
        {"tests/services/settings/settings_test.cpp", "#include \"fixture.hpp\"", nullptr},
        {"tests/services/settings/settings_test.cpp", "#include <unistd.h>", nullptr},
        {"tests/program/start_test.cpp", "#include \"app/setup.hpp\"", nullptr},
    };
    const IncludeRules rules(libraries);
    for (const Case& c : cases) {
        const auto broken = rules.broken_by(c.path, c.line);
        // ElementsAre with one matcher asks for exactly one sentence; an include that is reported
        // twice fails, too.
        if (c.reason)
            EXPECT_THAT(broken, testing::ElementsAre(testing::HasSubstr(c.reason))) << c.path << " " << c.line;
        else
            EXPECT_THAT(broken, testing::IsEmpty()) << c.path << " " << c.line;
    }
}

TEST(Architecture, EveryIncludeKeepsToTheRules) {
    const fs::path root = test::source_folder();
    const IncludeRules rules(read_file(root / "src/libraries.txt").value());
    std::size_t files = 0;
    for (const char* top : {"src", "tests"})
        for (const auto& entry : fs::recursive_directory_iterator(root / top)) {
            // Made relative to the root below, because broken_by tells a library by a path that
            // begins with "src/" or "tests/".
            const fs::path& path = entry.path();
            if (path.extension() != ".hpp" && path.extension() != ".cpp") continue;
            ++files;
            for (const std::string& broken :
                 rules.broken_by(fs::relative(path, root).string(), read_file(path).value()))
                ADD_FAILURE() << broken;
        }
    // Without this the test would pass if the walk met no source file at all.
    EXPECT_GT(files, 0u);
}

}
}
