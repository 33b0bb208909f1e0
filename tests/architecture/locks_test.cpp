/*
 * Tries locks_ended_too_early on single lines that must or must not be reported, then runs it over
 * the .hpp and .cpp files below src and tests, where each finding is a failure. A change to the
 * text matching should bring a new line in the table, since the second test shows just what the
 * present sources happen to contain.
 */
#include <gmock/gmock.h>
#include <filesystem>
#include "architecture/lock_rules.hpp"
#include "base/core/atomic_file.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::architecture {
namespace {

TEST(LockRules, FindWhatOutlivesItsLock) {
    struct Case {
        const char* line;
        bool is_broken;
    };
    // The last line would look like a kept reference, "& clock = ", if the "lock()" within
    // system_clock() were taken for a call.
    const Case cases[] = {
        {"for (auto& [key, memory] : *memories_.lock()) {", true},
        {"for (const Json& note : state.inner.lock()->coach_notes)\n show(note);", true},
        {"auto& held = state_.lock()->held;", true},
        {"const Json* session = &state.inner.lock()->session;", true},
        {"std::string_view phase = state.lock()->phase;", true},
        {"if (const auto& name = *names().lock(); !name.empty()) {", true},
        {"state.lock()->phase = \"Lobby\";", false},
        {"const Json session = state.inner.lock()->session;", false},
        {"change(*state.lock());", false},
        {"for (int i = 0; i < 9 && state.lock()->waits; ++i) {", false},
        {"for (const auto& item : items) state.lock()->add(item);", false},
        {"for (const std::string& item : items) if (state.lock()->has(item)) return;", false},
        {"for (auto& [key, memory] : *memories) {", false},
        {"if (auto* window = find(label)) { window->state.lock()->shown = true;", false},
        {"Session(Settings& settings, Clock& clock = system_clock())", false},
    };
    // Compares a count with a bool: a broken line must give exactly one finding, a good one none.
    for (const Case& c : cases) EXPECT_EQ(locks_ended_too_early("a.cpp", c.line).size(), c.is_broken) << c.line;
}

TEST(Architecture, EveryLockLastsAsLongAsItsValueIsUsed) {
    const fs::path root = test::source_folder();
    for (const char* top : {"src", "tests"})
        for (const auto& entry : fs::recursive_directory_iterator(root / top)) {
            const fs::path& path = entry.path();
            // The samples above break the rule on purpose, so this file is left out.
            const bool examples = path.filename() == "locks_test.cpp";
            if (examples || (path.extension() != ".hpp" && path.extension() != ".cpp")) continue;
            for (const std::string& broken :
                 locks_ended_too_early(fs::relative(path, root).string(), read_file(path).value()))
                ADD_FAILURE() << broken;
        }
}

}
}
