/*
 * Covers the component's data before anything is installed: reading and validating the manifest,
 * cleaning paths, the active pointer and the update settings from the build. Reading is strict
 * about the form of the JSON, while validation judges the values against the beta configuration
 * and the version of the running program. The manifests come from a Release and are spoiled from
 * there, so each starts out valid. The pointer tests write the file directly to try forms that the
 * installer would not produce.
 */
#include <gtest/gtest.h>
#include "services/updates/component_fixture.hpp"
#include "services/updates/component_updater/manifest.hpp"

namespace tarnivel::updates {
namespace {

const ComponentUpdateConfig beta{.manifest_url = "https://updates.test/latest.json", .channel = "beta"};

// Empty if the manifest is accepted. The default program version is itself a prerelease, which
// matters for the minimum client version.
std::string check(const ComponentManifest& manifest, std::string_view program = "2.4.7-beta.20261220.1") {
    const Result<> result = validate_component_manifest(manifest, beta, program);
    return result ? "" : result.error().message();
}

TEST(ComponentManifests, AreReadWholeOrNotAtAll) {
    const std::string text = Release("1.2.0-beta.1").manifest_json();
    const auto manifest = read_component_manifest(text);
    ASSERT_TRUE(manifest) << manifest.error().text();
    EXPECT_EQ(check(*manifest), "");
    EXPECT_EQ(manifest->payload.files.size(), 6u);
    // An unknown field is ignored, whereas a known one in other letter case counts as missing.
    EXPECT_TRUE(read_component_manifest(replace_all(text, "\"notes\":", "\"more\":1,\"notes\":")));
    EXPECT_EQ(read_component_manifest(replace_all(text, "\"notes\":", "\"Notes\":")).error().cause(),
              "missing field `notes`");
    // One pair each for a field given twice, a fraction, a negative number, a number as text, a
    // null and a renamed field. The pattern "size":1} matches the three model files, which hold
    // one byte each.
    const std::pair<const char*, const char*> bad[] = {{"\"notes\":", "\"version\":\"1\",\"notes\":"},
                                                       {"\"size\":1}", "\"size\":1.0}"},
                                                       {"\"size\":1}", "\"size\":-1}"},
                                                       {"\"size\":1}", "\"size\":\"1\"}"},
                                                       {"\"notes\":\"notes\"", "\"notes\":null"},
                                                       {"\"entrypoint\"", "\"start\""}};
    for (const auto& [from, to] : bad) {
        // Tells a pattern that no longer occurs in the text from a reader that has become too
        // lenient.
        ASSERT_NE(replace_all(text, from, to), text);
        EXPECT_FALSE(read_component_manifest(replace_all(text, from, to))) << to;
    }
}

TEST(ComponentManifests, AreCheckedInOrder) {
    // The expected message and the damage that has to bring it about.
    struct Case {
        const char* failure;
        void (*spoil)(ComponentManifest&);
    };
    // Each spoils one thing more, from the last check to the first, so that a check out of order shows.
    const Case cases[] = {
        {"component required file is not in the signed file inventory",
         [](ComponentManifest& m) { m.payload.required_files.push_back("models\\hero_hp_best.onnx"); }},
        {"component payload byte count mismatch", [](ComponentManifest& m) { m.payload.unpacked_size += 1; }},
        {"component payload size overflow", [](ComponentManifest& m) { m.payload.files[5].size = ~0ull; }},
        {"component manifest contains case-colliding files",
         [](ComponentManifest& m) { m.payload.files[4].path = "Ostrel_config.json"; }},
        {"component manifest contains duplicate files",
         [](ComponentManifest& m) { m.payload.files[3].path = m.payload.files[2].path; }},
        {"component file sha256 is not a SHA-256 digest",
         [](ComponentManifest& m) { m.payload.files[1].sha256 = "g"; }},
        {"unsafe component relative path", [](ComponentManifest& m) { m.payload.files[0].path = "../a"; }},
        {"component required file list is incomplete",
         [](ComponentManifest& m) { m.payload.required_files[2] = "models\\hero_hp_best.onnx"; }},
        {"component archive signature is empty", [](ComponentManifest& m) { m.archive.signature = " \n"; }},
        {"component URL must stay on the configured update origin",
         [](ComponentManifest& m) { m.archive.url = "https://updates.test:444/a.zip"; }},
        {"component URL must be an absolute HTTPS URL without user info",
         [](ComponentManifest& m) { m.fallback_installer_url = "https://me@updates.test/full.exe"; }},
        {"component fallback installer URL", [](ComponentManifest& m) { m.fallback_installer_url = "full.exe"; }},
        {"component archive URL", [](ComponentManifest& m) { m.archive.url = "a.zip"; }},
        {"component entrypoint mismatch", [](ComponentManifest& m) { m.payload.entrypoint = "Ostrel.exe"; }},
        {"component payload size or file count is outside allowed bounds",
         [](ComponentManifest& m) { m.payload.file_count = 5; }},
        {"component archive size is outside allowed bounds",
         [](ComponentManifest& m) { m.archive.size = (1ull << 30) + 1; }},
        {"payload tree sha256 is not a SHA-256 digest", [](ComponentManifest& m) { m.payload.tree_sha256 += "0"; }},
        {"archive sha256 is not a SHA-256 digest", [](ComponentManifest& m) { m.archive.sha256.pop_back(); }},
        {"beta component version must retain beta prerelease identity",
         [](ComponentManifest& m) { m.version = "1.2.3"; }},
        {"component requires a newer client bootstrap",
         [](ComponentManifest& m) { m.minimum_client_version = "2.4.7"; }},
        {"component minimum client version is not valid SemVer",
         [](ComponentManifest& m) { m.minimum_client_version = "2.4"; }},
        {"component manifest version is not valid SemVer", [](ComponentManifest& m) { m.version = "01.2.3"; }},
        {"component manifest identity mismatch", [](ComponentManifest& m) { m.channel = "Beta"; }},
    };
    // One manifest serves all cases and keeps its damage, so by the end it has every fault in the
    // table. The spoiled file moves from index 5 down to 0, so the newest fault also comes first
    // if the files are checked one after the other.
    ComponentManifest manifest = Release("1.2.0-beta.1").manifest;
    ASSERT_EQ(check(manifest), "");
    for (const Case& c : cases) {
        // For example, the size of ~0 makes the sum of the file sizes overflow, and this has to be
        // reported before the byte count that was already made wrong by the case before it.
        c.spoil(manifest);
        EXPECT_EQ(check(manifest), c.failure);
    }
}

TEST(ComponentManifests, AcceptWhatLiesOnTheBounds) {
    ComponentManifest manifest = Release("1.2.0-rc.1").manifest;
    // Numeric prerelease parts compare as numbers, so beta.1 is below beta.20261220.1 and the
    // program is new enough. Plain 2.4.7 would rank above both.
    manifest.minimum_client_version = "2.4.7-beta.1";
    manifest.archive.size = 1ull << 30;
    // The same origin as the configured one: host names ignore case, and 443 is the default port
    // of HTTPS.
    manifest.archive.url = "https://UPDATES.test:443/a.zip";
    manifest.archive.sha256 = ascii_upper(manifest.archive.sha256);
    EXPECT_EQ(check(manifest), "");
    EXPECT_EQ(check(manifest, "2.4"), "packaged client version is not valid SemVer");
    // Zero is refused and 1 << 30 was accepted above, so the upper bound belongs to the range.
    manifest.archive.size = 0;
    EXPECT_EQ(check(manifest), "component archive size is outside allowed bounds");
}

TEST(ComponentPaths, StayBelowTheirFolder) {
    // Whitespace around the path is dropped, the ideographic space U+3000 included, and
    // backslashes become slashes.
    for (const char* path : {"a/b", "a\\b", " a/b\n", "\u3000a/b"}) EXPECT_EQ(safe_component_path(path), "a/b") << path;
    // A single dot in the middle is accepted and kept as it is, though one at the start is refused
    // below.
    EXPECT_EQ(safe_component_path("a/./b"), "a/./b");
    // Empty parts, parent folders and colons are refused, the last because "C:a" names a drive on
    // Windows. "\\a" shows that a leading backslash counts as a leading slash.
    for (const char* path : {"", " ", "/a", "a/", "a//b", "../a", "a/..", "a/../b", "./a", ".", "C:a", "a:b", "\\a"})
        EXPECT_EQ(safe_component_path(path).error().message(), "unsafe component relative path") << path;
}

class ActiveComponent : public ComponentTest {};

TEST_F(ActiveComponent, PointerKeepsItsForm) {
    const ActiveComponentState state{.current = InstalledComponentRef{"1.0.0", "abc", "versions/1.0.0", 5}};
    // Compared character by character, with its order of fields, indentation and nulls, and no
    // newline at the end.
    const std::string text = R"({
  "schema_version": "tarnivel_component_active_v1",
  "current": {
    "version": "1.0.0",
    "tree_sha256": "abc",
    "relative_dir": "versions/1.0.0",
    "installed_at_ms": 5
  },
  "previous": null,
  "failed": null
})";
    EXPECT_EQ(active_component_text(state), text);

    // Replaces the pointer file and reads it back through the fixture, so a rejected form shows as
    // "no pointer".
    const auto read_as = [&](const std::string& content) {
        EXPECT_TRUE(replace_file(places.root / "active.json", content));
        return active();
    };
    EXPECT_EQ(active(), "no pointer");
    EXPECT_EQ(read_as(text), "1.0.0 - -");
    // The time is 2^128 - 1, far beyond 64 bits, and must not make the whole pointer unreadable. A
    // fraction does, even one as harmless as 5.0.
    EXPECT_EQ(read_as(replace_all(text, ": 5", ": 340282366920938463463374607431768211455")), "1.0.0 - -");
    EXPECT_EQ(read_as(replace_all(text, ": 5", ": 5.0")), "no pointer");
    EXPECT_EQ(read_as(replace_all(text, "active_v1", "active_v2")), "no pointer");
    // Entries that are left out count as none, just like null.
    EXPECT_EQ(read_as(R"({"schema_version": "tarnivel_component_active_v1"})"), "- - -");
}

TEST_F(ActiveComponent, VersionFoldersAreFoundByTheirPlace) {
    fs::create_directories(places.root / "versions/1.0.0");
    // This folder exists, so when it is refused below it is for its place and not for being
    // absent.
    fs::create_directories(places.root / "other");
    const auto found = [&](const char* relative) {
        // Only the relative folder is filled in, so the version and digest play no part in finding
        // it.
        return resolve_installed_component_dir(places.root, {.relative_dir = relative}).has_value();
    };
    EXPECT_TRUE(found("versions/1.0.0"));
    EXPECT_TRUE(found("versions\\1.0.0"));
    // The first does not exist, the next two lie outside versions/, and the last is versions/
    // itself instead of a folder in it.
    for (const char* bad : {"versions/2.0.0", "other", "versions/../other", "versions"})
        EXPECT_FALSE(found(bad)) << bad;
}

TEST(ComponentConfig, ComesFromTheBuild) {
    // Wraps the inputs in braces to make the componentUpdates object, so each case writes only its
    // fields.
    const auto config = [](const std::string& inputs, const char* channel = "beta") {
        return component_update_config(
            Json::object({{"channel", channel}, {"componentUpdates", parse_json("{" + inputs + "}").value()}}));
    };
    // The switch is read without regard to case or surrounding spaces, and placeholders work with
    // one pair of braces or two.
    const auto full = config(R"("enabled": " On ", "publicKey": "key",
        "manifestUrl": "https://a/{{channel}}/{channel}/{{target}}/{{arch}}/{arch}")");
    ASSERT_TRUE(full);
    EXPECT_EQ(full->manifest_url, "https://a/beta/beta/windows/x86_64/x86_64");
    // A blank channel falls back to stable.
    EXPECT_EQ(config(R"("enabled": "1", "publicKey": "key", "manifestUrl": "u")", " ")->channel, "stable");
    // Updates need the switch, a key that is not blank and an address. The third case has all of
    // them, but "disabled" overrides "enabled".
    for (const char* off : {R"("publicKey": "key", "manifestUrl": "u")", R"("enabled": "1", "publicKey": "key")",
                            R"("enabled": "1", "disabled": "yes", "publicKey": "key", "manifestUrl": "u")",
                            R"("enabled": "1", "publicKey": " ", "manifestUrl": "u")"})
        EXPECT_FALSE(config(off)) << off;
}

}
}
