/*
 * Runs tables of names, paths and versions through the functions that lay out a pet package on
 * disk. Free text becomes a folder segment, segments and inner paths are accepted or refused,
 * versions are compared, and a work folder's name is built and read back.
 */
#include "commands/companion/pets/package_names.hpp"
#include <gmock/gmock.h>

namespace tarnivel::pets {
namespace {

TEST(PackageNames, FoldersAreNamedByWhatStrangersWrite) {
    // Runs of hyphens are kept: " a - b " is trimmed and its three inner signs give "a---b". Where
    // no usable letter is left the fallback "pet" is taken, and 100 letters are cut to 80.
    const std::pair<std::string, std::string> cases[] = {{"My Pet!", "my-pet"},
                                                         {" a - b ", "a---b"},
                                                         {"  ", "pet"},
                                                         {"麻糬", "pet"},
                                                         {"麻糬 2", "2"},
                                                         {"V1.2 beta", "v1.2-beta"},
                                                         {std::string(100, 'x'), std::string(80, 'x')}};
    for (const auto& [text, expected] : cases) EXPECT_EQ(package_segment_part(text, "pet"), expected) << text;

    for (const char* good : {"mochi@1.0.0", "a_b@1.0-beta"}) EXPECT_TRUE(is_safe_pet_package_segment(good)) << good;
    for (const char* bad : {"", ".", "..", ".installing-a@1", "a/b", "a\\b", "c:a", "a b"})
        EXPECT_FALSE(is_safe_pet_package_segment(bad)) << bad;
}

TEST(PackageNames, PathsStayInThePackage) {
    // Only leading "./" parts are taken off, so "a/./b" below is still refused.
    for (const char* good : {"images/idle.png", "./images/idle.png", " images\\idle.png ", "././a/b"})
        EXPECT_TRUE(is_safe_package_path(normalize_package_path(good))) << good;
    for (const char* bad : {"", "/a", "../a", "a/../b", "a/./b", "a//b", "a/", "C:/a", "idle pet.png", "ü.png"})
        EXPECT_FALSE(is_safe_package_path(normalize_package_path(bad))) << bad;
    EXPECT_EQ(normalize_package_path(".\\images\\idle.png"), "images/idle.png");
}

TEST(PackageNames, VersionsHaveAnOrder) {
    const char* ascending[] = {
        "0.9",           "1.0-",       "1.0.0-alpha", "1.0.0-alpha.1", "1.0.0-alpha.beta", "1.0.0-beta.2",
        "1.0.0-beta.11", "1.0.0-rc.1", "v1",          "1.0.0.1",       "1.2.3.4",          "1.10"};
    for (std::size_t next = 1; next < std::size(ascending); ++next)
        EXPECT_TRUE(compare_package_versions(ascending[next - 1], ascending[next]) < 0) << ascending[next];
    EXPECT_TRUE(compare_package_versions("1.2+build.7", " V1.2.0") == 0);
    // The last one does not fit into 64 bits. Unordered makes <, > and == against zero all false.
    for (const char* none : {"", "abc", "1..2", "1.2.3.4.5", "-1", "99999999999999999999"})
        EXPECT_EQ(compare_package_versions(none, "1.0"), std::partial_ordering::unordered) << none;
}

TEST(PackageNames, WorkFoldersSayWhoseTheyAre) {
    // The segment has hyphens and a final number of its own, so the time must be split off at the
    // last hyphen.
    const auto found = parse_work_folder(removed_prefix, work_folder_name(removed_prefix, "a-b@1.0.0-5", 7));
    ASSERT_TRUE(found);
    EXPECT_EQ(found->segment, "a-b@1.0.0-5");
    EXPECT_EQ(found->at_ms, 7);
    for (const char* other :
         {".removed-a@1", ".removed-a@1-", ".removed-a@1-7x", ".removed-a b@1-7", ".rollback-a@1-7"})
        EXPECT_FALSE(parse_work_folder(removed_prefix, other)) << other;
}

}
}
