/*
 * Checks the two questions asked of an installed component: which copy of a file to use, and
 * whether a published release is worth installing. Both weigh the active version against the
 * shipped copy, and the second also against the version that failed. The shipped copy consists of
 * nothing but its marker here, since the answers depend only on the version and tree digest in it.
 */
#include <gtest/gtest.h>
#include "services/updates/component_fixture.hpp"
#include "services/updates/component_updater/lookup.hpp"

namespace tarnivel::updates {
namespace {

class ComponentLookup : public ComponentTest {
protected:
    void ship(std::string_view version, std::string_view tree) {
        ASSERT_TRUE(replace_file(places.shipped / "component.json", Release::marker(version, tree)));
    }
    // Keeps three outcomes apart: an error gives its message, otherwise the answer is "yes" or
    // "no".
    std::string needed(const Release& release) {
        const auto result = check_installed_component(places, release.manifest);
        return !result ? result.error().message() : *result ? "yes" : "no";
    }
};

TEST_F(ComponentLookup, TheActiveVersionIsUsedUnlessTheShippedCopyIsNewer) {
    EXPECT_FALSE(installed_component_file(places, "ostrel.exe"));
    const Release release("1.2.0");
    ASSERT_TRUE(install(release));
    const auto path = installed_component_file(places, "ostrel.exe");
    EXPECT_EQ(path, places.root / "versions/1.2.0/ostrel.exe");
    // A folder is not a file, and a path that climbs out is refused although it would lead back to
    // a real file.
    EXPECT_FALSE(installed_component_file(places, "models"));
    EXPECT_FALSE(installed_component_file(places, "../1.2.0/ostrel.exe"));

    struct Case {
        const char* version;
        std::string tree;
        bool installed;
    };
    // The shipped copy wins only if it is newer and has another tree. The same tree under a higher
    // version changes nothing, a tie goes to the installed copy, and a shipped version that is not
    // SemVer leaves no installed file to use.
    const Case cases[] = {{"1.3.0", "other", false},
                          {"1.3.0", release.manifest.payload.tree_sha256, true},
                          {"1.2.0", "other", true},
                          {"1.1.0", "other", true},
                          {"1.3", "other", false}};
    for (const Case& c : cases) {
        ship(c.version, c.tree);
        EXPECT_EQ(installed_component_file(places, "ostrel.exe").has_value(), c.installed) << c.version << c.tree;
    }

    // An older shipped copy rules out that reason, so only the damaged marker can make the lookup
    // fail.
    ship("1.0.0", "other");
    ASSERT_TRUE(replace_file(places.root / "versions/1.2.0/component.json", Release::marker("1.2.0", "other")));
    EXPECT_FALSE(installed_component_file(places, "ostrel.exe"));
}

TEST_F(ComponentLookup, OnlyWhatIsNewerThanEverythingRecordedIsInstalled) {
    EXPECT_EQ(needed(Release("1.0.0")), "yes");
    ship("1.1.0", "other");
    EXPECT_EQ(needed(Release("1.0.0")), "no");
    EXPECT_EQ(needed(Release("1.1.0")), "no");
    EXPECT_EQ(needed(Release("1.1.1")), "yes");
    // The version is newer but the content is what already ships, and the digests match whatever
    // their case.
    ship("1.1.0", ascii_upper(Release("1.2.0").manifest.payload.tree_sha256));
    EXPECT_EQ(needed(Release("1.2.0")), "no");
    ship("1.1", "other");
    EXPECT_EQ(needed(Release("1.2.0")), "local component version is not valid SemVer");
    fs::remove_all(places.shipped);

    ASSERT_TRUE(install(Release("1.2.0")));
    ASSERT_TRUE(install(Release("1.3.0")));
    // Leaves 1.2.0 as current and 1.3.0 as failed, with no shipped copy, for the checks below.
    ASSERT_TRUE(
        roll_back_failed_component(places.root, places.root / "versions/1.3.0/ostrel.exe", RollBack::always, clock));
    EXPECT_EQ(needed(Release("1.2.0", "other")), "no");
    // A prerelease ranks below the release of the same number.
    EXPECT_EQ(needed(Release("1.2.0-beta.20261220.2")), "no");
    EXPECT_EQ(needed(Release("1.2.5")), "no");  // newer than current, but not than the one that failed
    EXPECT_EQ(needed(Release("1.4.0")), "yes");
    Release renamed("1.4.0");
    // A new number does not bring back the tree that failed.
    renamed.manifest.payload.tree_sha256 = Release("1.3.0").manifest.payload.tree_sha256;
    EXPECT_EQ(needed(renamed), "no");
    Release invalid("1.4.0");
    invalid.manifest.version = "1.4";
    EXPECT_EQ(needed(invalid), "remote component version is not valid SemVer");
}

}
}
