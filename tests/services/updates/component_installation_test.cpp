/*
 * Runs the installer on good and spoiled releases and checks what is left on disk afterwards. Most
 * tests turn a result into its error text and compare that, then look at the pointer and the
 * version folders to see that a refusal changed nothing. The later tests cover the limits on
 * entries and disk space and the way back from a version that failed. Steps within a test build on
 * the state left by earlier ones, so their order matters.
 */
#include <gtest/gtest.h>
#include "base/core/text.hpp"
#include "services/updates/component_fixture.hpp"
#include "services/updates/component_updater/installation.hpp"

namespace tarnivel::updates {
namespace {

using Names = std::set<std::string>;

class ComponentInstallation : public ComponentTest {
protected:
    // Empty on success. The text includes the context around the cause, as in "read component ZIP:
    // corrupt".
    std::string failure(const Release& release) {
        const auto result = install(release);
        return result ? "" : result.error().text();
    }
};

TEST_F(ComponentInstallation, NewVersionsBecomeCurrentAndUnusedOnesGo) {
    // Three versions are the fewest that show the clean-up: the third install makes the second one
    // previous, and the first is then neither current nor previous, so its folder goes.
    for (const char* version : {"1.0.0", "1.1.0-beta.2+a", "1.2.0"}) {
        const auto result = install(Release(version));
        ASSERT_TRUE(result) << result.error().text();
        // Joins both fields to check them at once, as in "1.0.0notes".
        EXPECT_EQ(result->version + result->notes, version + std::string("notes"));
        clock.advance(1s);
    }
    EXPECT_EQ(active(), "1.2.0 1.1.0-beta.2+a -");
    EXPECT_EQ(installed(), (Names{"1.1.0-beta.2+a", "1.2.0"}));
    EXPECT_EQ(read_file(places.root / "versions/1.2.0/ostrel.exe"), "program 1.2.0");
    EXPECT_NE(fs::status(places.root / "versions/1.2.0/ostrel.exe").permissions() & fs::perms::owner_exec,
              fs::perms::none);
    // The clock moved one second after the last install, hence the 1000 ms.
    EXPECT_EQ(read_active_component_state(places.root)->current->installed_at_ms, clock.unix_ms_u64() - 1000);
    // Nothing temporary stays in the root.
    EXPECT_EQ(std::distance(fs::directory_iterator(places.root), {}), 2);
}

TEST_F(ComponentInstallation, AVersionThatIsThereIsProvedAndActivatedAgain) {
    const Release first("1.0.0"), second("1.1.0");
    ASSERT_TRUE(install(first));
    ASSERT_TRUE(install(second));
    // Stands for an install that was cut short; the next one has to clear it away.
    fs::create_directories(places.root / "versions/.staging-1.2.0-1-1");
    clock.advance(5s);
    ASSERT_EQ(failure(second), "");
    // Activating the current version again must not make it its own predecessor, or the way back
    // to 1.0.0 would be lost.
    EXPECT_EQ(active(), "1.1.0 1.0.0 -");
    EXPECT_EQ(read_active_component_state(places.root)->current->installed_at_ms, clock.unix_ms_u64());
    EXPECT_EQ(installed(), (Names{"1.0.0", "1.1.0"}));

    // The version is the same but the tree digest differs, so the folder on disk is kept and the
    // release refused.
    EXPECT_EQ(failure(Release("1.1.0", "other")), "immutable component version already exists with different content");
    const fs::path version = places.root / "versions/1.1.0";
    const std::string wrapped = "verify existing immutable component version: ";
    struct Case {
        const char* name;
        std::function<void()> damage;
        const char* failure;
    };
    // Both changes to ostrel.exe are needed: "program 1.1.0!" has 14 bytes instead of 13 and fails
    // on size, while "Program 1.1.0" keeps the 13 bytes and only its digest gives it away. The
    // extra file is empty, so it is its presence that counts and not its size.
    const Case cases[] = {
        {"extra", [&] { (void)replace_file(version / "models/extra", ""); },
         "component version contains an unsigned file"},
        {"missing", [&] { fs::remove(version / "ostrel_config.json"); },
         "component version does not match the signed file inventory"},
        {"longer", [&] { (void)replace_file(version / "ostrel.exe", "program 1.1.0!"); },
         "component version file size mismatch"},
        {"changed", [&] { (void)replace_file(version / "ostrel.exe", "Program 1.1.0"); },
         "component version file SHA-256 mismatch"},
        {"link", [&] { fs::create_symlink(version / "ostrel.exe", version / "link"); },
         "component version contains a link or reparse point"},
    };
    // Kept outside the component root, so that the installer neither sees it nor cleans it up.
    const fs::path copy = folder / "copy";
    fs::copy(version, copy, fs::copy_options::recursive);
    for (const Case& c : cases) {
        c.damage();
        EXPECT_EQ(failure(second), wrapped + c.failure) << c.name;
        // The folder goes first, since copying over it would leave the extra file and the link in
        // place for the next case.
        fs::remove_all(version);
        fs::copy(copy, version, fs::copy_options::recursive);
    }
    // Without its marker the folder is refused under a message of its own, with no verification
    // context before it.
    fs::remove(version / "component.json");
    EXPECT_EQ(failure(second), "existing component version is incomplete");
    EXPECT_EQ(active(), "1.1.0 1.0.0 -");
}

TEST_F(ComponentInstallation, ArchivesHoldExactlyTheSignedFiles) {
    struct Case {
        const char* name;
        std::function<void(Release&)> spoil;
        const char* failure;
    };
    // Changes the ZIP but not the signed list; a null content drops the file. It works on a copy,
    // so release.files still matches the manifest.
    const auto repack = [](Release& release, const char* path, const char* content) {
        auto files = release.files;
        if (content == nullptr)
            files.erase(path);
        else
            files[path] = content;
        release.pack(files);
    };
    // Changes a file and signs it anew, so that the size and digest checks pass and the check of
    // the marker itself is reached.
    const auto sign_again = [](Release& release, const char* path, const std::string& content) {
        release.files[path] = content;
        for (ComponentFile& file : release.manifest.payload.files) {
            if (file.path != path) continue;
            // Has to run before the entry is overwritten, as it needs the old size. For a shorter
            // file the difference wraps around, but so does the sum: 500 + (2 - 100) still comes
            // to 402.
            release.manifest.payload.unpacked_size += content.size() - file.size;
            file = {path, content.size(), sha256_hex(content)};
        }
        release.pack(release.files);
    };
    // "longer" really packs 1 byte where 13 are signed, so a difference in either direction is
    // refused. "changed" keeps the 13 bytes and gets as far as the digest. "too much" signs one
    // byte less than the files hold.
    const Case cases[] = {
        {"no archive", [](Release& r) { r.archive = "zip"; }, "read component ZIP: corrupt"},
        {"more", [&](Release& r) { repack(r, "extra", "1"); }, "component ZIP contains an unsigned file"},
        {"outside", [&](Release& r) { repack(r, "../extra", "1"); }, "unsafe component relative path"},
        {"less", [&](Release& r) { repack(r, "ostrel.exe", nullptr); }, "component ZIP is missing signed files"},
        {"longer", [&](Release& r) { repack(r, "ostrel.exe", "1"); }, "component ZIP file size mismatch"},
        {"changed", [&](Release& r) { repack(r, "ostrel.exe", "Program 1.0.0"); },
         "component extracted file verification failed"},
        {"too much", [](Release& r) { r.manifest.payload.unpacked_size -= 1; },
         "component ZIP exceeds signed unpacked size"},
        {"no marker", [&](Release& r) { sign_again(r, "component.json", "{}"); },
         "component marker missing after extraction"},
        {"another marker", [&](Release& r) { sign_again(r, "component.json", Release::marker("1.0.1", "")); },
         "component marker does not match signed manifest"},
        {"required", [](Release& r) { r.manifest.payload.required_files.push_back("more"); },
         "component required file missing after extraction"},
        {"version", [](Release& r) { r.manifest.version = "1.0/0"; }, "component version is not valid SemVer"},
    };
    for (const Case& c : cases) {
        // The release is new for each case, but the folders are not: a staging folder left by one
        // case would make the next checks fail too.
        Release release("1.0.0");
        c.spoil(release);
        EXPECT_EQ(failure(release), c.failure) << c.name;
        EXPECT_EQ(installed(), Names{}) << c.name;
        EXPECT_EQ(active(), "no pointer") << c.name;
    }

    // Names with backslashes in the ZIP have to match the signed paths, which keep their slashes.
    Release windows_paths("1.0.0");
    std::map<std::string, std::string> files;
    for (const auto& [path, content] : windows_paths.files) files[replace_all(path, "/", "\\")] = content;
    windows_paths.pack(files);
    EXPECT_EQ(failure(windows_paths), "");
}

// An archive of empty folders, written by hand: the library takes seconds for so many.
std::string folders_archive(int count) {
    // ZIP numbers are little-endian: 40'001 is 0x9C41 and becomes the bytes 41 9C.
    const auto number = [](std::uint64_t value, int bytes) {
        std::string text;
        for (int i = 0; i < bytes; ++i) text += static_cast<char>(value >> (8 * i));
        return text;
    };
    const std::string version = number(20, 2), nothing(20, '\0');
    std::string files, directory;
    for (int i = 0; i < count; ++i) {
        const std::string name = fmt::format("{:05}/", i);
        // The 20 zero bytes cover flags, method, time, date, checksum and both sizes, all zero for
        // an empty folder stored as it is. The lengths of the name and of the extra field follow.
        const std::string sizes = nothing + number(name.size(), 2) + number(0, 2);
        // Takes files.size() as the offset of the local header, so it must come before that header
        // is appended. Each header is 30 bytes plus a name of 6, which puts the second entry at
        // 36.
        directory += "PK\x01\x02" + version + version + sizes + std::string(10, '\0') + number(files.size(), 4) + name;
        files += "PK\x03\x04" + version + sizes + name;
    }
    // The field has two bytes, so count may not exceed 65'535.
    const std::string entries = number(static_cast<std::uint64_t>(count), 2);
    return files + directory + "PK\x05\x06" + number(0, 4) + entries + entries + number(directory.size(), 4) +
           number(files.size(), 4) + number(0, 2);
}

TEST_F(ComponentInstallation, ArchivesWithTooManyEntriesAreRefused) {
    Release release("1.0.0");
    release.archive = folders_archive(40'001);
    EXPECT_EQ(failure(release), "component ZIP contains too many entries");
    // Exactly 40'000 entries pass the limit and fail only later, for the files they lack. Folders
    // do not count as unsigned files.
    release.archive = folders_archive(40'000);
    EXPECT_EQ(failure(release), "component ZIP is missing signed files");
}

TEST_F(ComponentInstallation, SpaceIsNeededForArchiveContentAndMargin) {
    ComponentManifest manifest;
    manifest.archive.size = 100;
    manifest.payload.unpacked_size = 50;
    const auto check = [&](std::optional<std::uint64_t> free) {
        const Result<> result = check_component_disk_space(manifest, free);
        return result ? "" : result.error().text();
    };
    // The margin is 256 MiB, on top of 100 bytes of archive and 50 of content. Having exactly that
    // much free is enough.
    EXPECT_EQ(check(268'435'456 + 150), "");
    EXPECT_EQ(check(268'435'456 + 149), "insufficient disk space for component staging and rollback");
    EXPECT_EQ(check({}), "component disk availability could not be determined");
    // The number is 2^64 less the margin. With the 50 bytes of content the sum is exactly 2^64 and
    // overflows; one byte less gives the largest value that fits.
    manifest.archive.size = 18'446'744'073'441'116'160ull - 50;
    EXPECT_EQ(check(~0ull), "component disk requirement overflow");
    manifest.archive.size -= 1;
    EXPECT_EQ(check(~0ull), "");
}

TEST_F(ComponentInstallation, AFailedVersionIsRolledBackDuringItsTrial) {
    // The version to give up is named by the path of its program, and only the current one can be
    // rolled back.
    const auto roll_back = [&](const char* version, RollBack when) {
        return roll_back_failed_component(places.root, places.root / "versions" / version / "ostrel.exe", when, clock);
    };
    EXPECT_FALSE(roll_back("1.0.0", RollBack::always));
    ASSERT_TRUE(install(Release("1.0.0")));
    ASSERT_TRUE(install(Release("1.1.0")));
    // The trial lasts 900'000 ms, its last millisecond included: at 900'001 it is over, and one
    // millisecond back it still runs.
    clock.advance(900'001ms);
    EXPECT_FALSE(roll_back("1.1.0", RollBack::during_trial));
    // 1.0.0 is only the previous version here, so even "always" does not touch it.
    EXPECT_FALSE(roll_back("1.0.0", RollBack::always));
    clock.advance(-1ms);
    EXPECT_TRUE(roll_back("1.1.0", RollBack::during_trial));
    EXPECT_EQ(active(), "1.0.0 - 1.1.0");
    EXPECT_FALSE(roll_back("1.1.0", RollBack::always));

    clock.set_unix_ms(clock.unix_ms() - 10'000'000);  // installed in the future
    EXPECT_TRUE(roll_back("1.0.0", RollBack::during_trial));
    // Nothing was left to go back to, so there is no current version at all, and 1.0.0 replaces
    // 1.1.0 as the failed one.
    EXPECT_EQ(active(), "- - 1.0.0");
    EXPECT_FALSE(roll_back("1.0.0", RollBack::always));

    ASSERT_TRUE(install(Release("1.2.0")));
    // A successful install clears the failed entry.
    EXPECT_EQ(active(), "1.2.0 - -");
    fs::remove_all(places.root / "versions/1.2.0");
    // The pointer still names 1.2.0, but its folder is gone, so there is nothing to roll back.
    EXPECT_FALSE(roll_back("1.2.0", RollBack::always));
}

}
}
