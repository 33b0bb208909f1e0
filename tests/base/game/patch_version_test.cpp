/*
 * Versions are read from loose JSON values, checked strictly and cut down to a patch. Where a
 * match has no version extract_game_version gives an empty value, and where it has a bad one an
 * error.
 */
#include "base/game/patch_version.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

TEST(PatchVersion, TakesOnlyWhatIsAVersion) {
    // A version has two to four numbers. A suffix after a plus is cut off, but it must not be
    // empty or have empty parts. The second number may not be 65536, while the fourth may be as
    // high as 4294967295. The JSON number 16.15 is no text and is refused.
    const std::pair<const char*, std::optional<std::string>> cases[] = {
        {R"(" 16.15.1.5177+branch-1.release ")", "16.15.1.5177"},
        {R"("16.15")", "16.15"},
        {R"("14.1.0.4294967295")", "14.1.0.4294967295"},
        {R"("16.15+")", {}},
        {R"("16.15+a..b")", {}},
        {R"("16")", {}},
        {R"("16.15.1.2.3")", {}},
        {R"("0.15")", {}},
        {R"("16.65536")", {}},
        {R"("16.+5")", {}},
        {R"("16.15b")", {}},
        {"16.15", {}},
    };
    for (const auto& [value, version] : cases) EXPECT_EQ(parse_game_version(parsed(value)), version) << value;
}

TEST(PatchVersion, TheRunningGameKnowsBest) {
    const Result<std::optional<std::string>> invalid = fail("invalid_game_version"), none = std::nullopt;
    // A snapshot that names a version decides even if it is unreadable: soon is an error and no
    // reason to take 16.14. Two names in one object must agree.
    const struct {
        const char *snapshot, *other;
        Result<std::optional<std::string>> version;
    } cases[] = {
        {R"({"gameData":{"gameVersion":"16.15.1"}})", R"("16.14")", "16.15.1"},
        {R"({"gameData":{"gameVersion":null,"version":"16.15.1"}})", "7", "16.15.1"},
        {R"({"gameData":{"gameVersion":"soon"}})", R"("16.14")", invalid},
        {"{}", R"("16.14")", "16.14"},
        {"{}", R"("  ")", none},
        {"null", "{}", none},
        {"null", "5", invalid},
        {"null", R"({"gameVersion":"16.14.2","version":"16.14.2"})", "16.14.2"},
        {"null", R"({"gameVersion":"16.14.2","version":"16.14.3"})", invalid},
        {"null", R"({"gameVersion":null})", none},
        {"null", R"({"patch":"16.14"})", invalid},
    };
    for (const auto& c : cases)
        EXPECT_EQ(extract_game_version(parsed(c.snapshot), parsed(c.other)), c.version) << c.snapshot << c.other;
}

TEST(PatchVersion, APatchIsItsFirstTwoNumbers) {
    // Leading zeros go, so 014.05 becomes 14.5; a second number of 0 or 100 gives no patch.
    const std::pair<const char*, std::optional<std::string>> cases[] = {
        {"14.23.1", "14.23"}, {"014.05", "14.5"}, {"14.100.1", {}}, {"14.0.2", {}}};
    for (const auto& [version, patch] : cases) EXPECT_EQ(game_patch_version({}, version), patch) << version;
}

}
}
