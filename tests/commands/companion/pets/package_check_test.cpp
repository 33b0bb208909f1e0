/*
 * Checks which install payloads are accepted and which error codes the others get, without
 * touching the disk. A payload is first read into its typed form, which fails as a whole when the
 * shape is wrong, and then validated, which gathers a code for each fault it finds. Most tests
 * start from the valid payload of MadeLook, change one thing and compare the list of codes. Codes
 * are compared in order, so the order in which the faults are reported is tested too.
 */
#include "commands/companion/pets/package_check.hpp"
#include <gmock/gmock.h>
#include "support/made_look.hpp"

namespace tarnivel::pets {
namespace {

using test::MadeLook;

// Gives "" for a valid payload, "unreadable" if it can't even be read, and otherwise the codes
// with spaces between them.
std::string errors_of(const Json& payload) {
    const auto read = InstallPayload::read(payload);
    if (!read) return "unreadable";
    const auto checked = validate_pet_install_payload(*read);
    return checked ? "" : fmt::format("{}", fmt::join(checked.error(), " "));
}

// "install_payload_" stands before each.
std::string codes(std::string_view words) {
    std::string all;
    for (const std::string_view word : split_white_space(words))
        all += fmt::format("{}install_payload_{}", all.empty() ? "" : " ", word);
    return all;
}

TEST(PackageCheck, AWholePackageIsTakenAsItIs) {
    // The manifest, the files and the phrase all agree here, so what goes wrong in the other tests
    // comes from their own change.
    const Json payload = MadeLook().payload();
    const auto read = InstallPayload::read(payload).value();
    const auto package = validate_pet_install_payload(read);
    ASSERT_TRUE(package) << package.error().front();
    EXPECT_EQ(package->segment, "mochi@1.0.0");
    EXPECT_EQ(package->confirmation_phrase, "安装 Mochi 1.0.0");
    // Found under its path and already decoded from base64.
    EXPECT_EQ(package->find_file("images/idle.png")->content, test::png_of(1, 1));
    EXPECT_EQ(package->assets.front().kind, "image");
}

TEST(PackageCheck, EveryFaultOfTheManifestHasItsCode) {
    // Assets are named in the codes by their path, or by their index if they have none, and one
    // asset can have several faults, as b.png does. "hash" is checked like "sha256", and a null
    // hash is as good as none. Of the permissions, -1 and " Yes " count as asked for, while 0.5
    // for network draws no code.
    const struct {
        const char *key, *value;  // in the manifest
        const char* expected;
    } cases[] = {
        {"id", "42", "confirmation_phrase_mismatch"},  // only where the name is empty does the id stand in the phrase
        {"id", R"(".installing-a")", "manifest_id_unsafe"},
        {"id", "null", "manifest_missing_id"},
        {"version", R"("  ")", "manifest_missing_version confirmation_phrase_mismatch"},
        {"permissions", "null", "manifest_permissions_missing"},
        {"permissions", R"({"network": 0.5, "shell": " Yes ", "filesystem": -1})",
         "manifest_permission_filesystem_not_allowed manifest_permission_shell_not_allowed"},
        {"assets", "[]", "manifest_assets_missing"},
        {"assets",
         R"([7, {"path": "../a"}, {}, {"path": "b.png", "hash": "x"}, {"path": "images/idle.png", "sha256": null}])",
         "asset_0_must_be_object asset_../a_unsafe_path asset_2_unsafe_path asset_b.png_invalid_sha256 "
         "asset_b.png_file_missing"},
    };
    for (const auto& [key, value, expected] : cases) {
        MadeLook made;
        made.manifest.set(key, parsed(value));
        // With the name emptied as well, the id takes its place in the phrase. This adds a fault,
        // so the codes for this row are put together below and not taken from the table.
        if (std::string_view(value) == "42") made.manifest.set("name", "");
        Json payload = made.payload();
        std::string expected_codes = codes(expected);
        if (std::string_view(value) == "42")
            expected_codes = codes("manifest_missing_name confirmation_phrase_mismatch");
        EXPECT_EQ(errors_of(payload), expected_codes) << key << " " << value;
    }
}

TEST(PackageCheck, EveryFaultOfAFileHasItsCode) {
    // change gets the payload and its second file, which is the picture; the first is
    // manifest.json.
    const auto with = [](auto change) {
        Json payload = MadeLook().payload();
        change(payload, payload.member("files").item(1));
        return errors_of(payload);
    };
    // A hash in capitals is the same hash.
    EXPECT_EQ(with([](Json&, Json& file) { file.set("sha256", ascii_upper(*file["sha256"].as_text())); }), "");
    EXPECT_EQ(with([](Json&, Json& file) { file.set("sizeBytes", 7); }), codes("file_images/idle.png_size_mismatch"));
    // 16777217 is 16 MiB plus one byte. The size stated is enough to make the file too large, and
    // as the content is far smaller it's a mismatch too.
    EXPECT_EQ(with([](Json&, Json& file) { file.set("sizeBytes", 16777217); }),
              codes("file_images/idle.png_too_large file_images/idle.png_size_mismatch"));
    // A file that can't be decoded counts as not there, so the asset that refers to it is reported
    // as well.
    EXPECT_EQ(with([](Json&, Json& file) { file.set("base64", "iVBORw="); }),
              codes("file_images/idle.png_base64_invalid asset_images/idle.png_file_missing"));
    // Both pictures have the same length, so only the hash gives the change away.
    EXPECT_EQ(with([](Json&, Json& file) { file.set("base64", to_base64(test::png_of(1, 2))); }),
              codes("file_images/idle.png_sha256_mismatch"));
    EXPECT_EQ(with([](Json&, Json& file) { file.set("sha256", "7"); }),
              codes("file_images/idle.png_invalid_sha256 file_images/idle.png_sha256_mismatch"));
    // Paths are brought into one form before they're compared, so ".\images\idle.png" is a
    // duplicate of "images/idle.png". An empty path is reported as "unknown". The policy's name is
    // reserved in any case of letters and also as a folder, or a package could bring its own
    // policy.
    EXPECT_EQ(with([](Json& payload, Json&) {
                  payload.member("files").push(MadeLook::file(".\\images\\idle.png", "again"));
                  payload.member("files").push(MadeLook::file("a//b", ""));
                  payload.member("files").push(MadeLook::file("", ""));
                  payload.member("files").push(MadeLook::file("Tarnivel-package-policy.json", "{}"));
                  payload.member("files").push(MadeLook::file("tarnivel-package-policy.json/a", ""));
              }),
              codes("file_images/idle.png_duplicate_path file_a//b_unsafe_path file_unknown_unsafe_path "
                    "file_Tarnivel-package-policy.json_unsafe_path "
                    "file_tarnivel-package-policy.json/a_unsafe_path"));
    EXPECT_EQ(with([](Json& payload, Json&) { payload.set("files", Json::array()); }),
              codes("files_missing manifest_json_entry_required asset_images/idle.png_file_missing"));
    // Not JSON at all here, and JSON that differs from the payload's manifest in the next case.
    // Either way the manifest stays unconfirmed.
    EXPECT_EQ(
        with([](Json& payload, Json&) { payload.member("files").item(0) = MadeLook::file("manifest.json", "{"); }),
        codes("manifest_json_invalid manifest_json_not_confirmed"));
    EXPECT_EQ(
        with([](Json& payload, Json&) { payload.member("files").item(0) = MadeLook::file("manifest.json", "{}"); }),
        codes("manifest_json_mismatch manifest_json_not_confirmed"));
    // 238 more and the two already there make 240, the most that is allowed; one more is too many.
    EXPECT_EQ(with([](Json& payload, Json&) {
                  for (int more = 0; more < 238; ++more)
                      payload.member("files").push(MadeLook::file(fmt::format("{}.png", more), ""));
              }),
              "");
    EXPECT_EQ(with([](Json& payload, Json&) {
                  for (int more = 0; more < 239; ++more)
                      payload.member("files").push(MadeLook::file(fmt::format("{}.png", more), ""));
              }),
              codes("file_count_exceeded"));
}

// Whoever lists the looks would else wait for this one for ever, and could never remove it.
TEST(PackageCheck, AManifestIsNoLongerThanItNeedsToBe) {
    MadeLook many, long_one;
    const Json asset = many.manifest["assets"][0];
    // One asset and 239 repeats make 240, which still passes. Repeating the same asset is no fault
    // in itself, so the 241st is refused for the count alone.
    for (int more = 1; more < 240; ++more) many.manifest.member("assets").push(asset);
    EXPECT_EQ(errors_of(many.payload()), "");
    many.manifest.member("assets").push(asset);
    EXPECT_EQ(errors_of(many.payload()), codes("asset_count_exceeded"));
    // The filler alone is 1,048,576 characters. That is far below what a picture may have, so
    // manifest.json has a tighter limit of its own.
    long_one.manifest.set("more", std::string(1 << 20, 'x'));
    EXPECT_EQ(errors_of(long_one.payload()), codes("file_manifest.json_too_large"));
}

// A few bytes may take a gigabyte, or a processor for ever, as soon as the look is shown.
TEST(PackageCheck, OnlyPicturesAreShownThatTakeLittleOfTheMachine) {
    using test::png_of;
    // The lengths are given because the bytes contain zeros, at which a plain literal would be cut
    // off.
    const std::string jpeg("\xff\xd8\xff\xc2\0\x0b\x08\0\x10\0\x10\1\1\x11\0", 15), scan("\xff\xda\0\x02 \xff\0", 7);
    const auto jpeg_of = [&](int scans) {
        std::string made = jpeg;
        while (scans-- > 0) made += scan;
        // One scan always follows the end marker and must not be counted: jpeg_of(16) contains 17
        // in all and still passes.
        return made + "\xff\xd9" + scan;  // what comes after the end is never drawn
    };
    const std::string gif("GIF89a\x58\2\x98\3\0\0\0;", 14), webp("RIFF\0\0\0\0WEBPVP8X\n\0\0\0", 20);
    const std::string large("\0\0\0\xff\xf\0\xff\xf\0", 9);  // 4096 x 4096
    // The same code as for too many bytes, here for pictures that are small as files but costly to
    // draw.
    const std::string too_large = codes("file_images/idle.png_too_large"),
                      no_picture = codes("asset_images/idle.png_not_a_picture");
    // The limits depend on the kind: a still PNG passes with 4096 x 4096, a moving one with 600 x
    // 920 but not with 601 x 920, and a JPEG with 16 scans but not 17. "One that hides it" puts
    // two bytes before the scans, and the count has to get past them.
    const struct {
        const char* name;
        std::string content, expected;
    } cases[] = {
        {"a large PNG", png_of(4096, 4096), ""},
        {"a PNG of a gigabyte", png_of(14000, 14000), too_large},
        {"a moving PNG", png_of(600, 920) + "acTL", ""},
        {"a large one", png_of(601, 920) + "acTL", too_large},
        {"a GIF", gif, ""},
        {"a large one", replace_all(gif, "\x58\2", "\x59\2"), too_large},
        {"a large WebP", webp + '\0' + large, ""},
        {"a moving one", webp + '\2' + large, too_large},
        {"a JPEG", jpeg_of(16), ""},
        {"one that is drawn again and again", jpeg_of(17), too_large},
        {"one that hides it", jpeg_of(0).substr(0, 15) + "\xff\1" + jpeg_of(17).substr(15), too_large},
        {"a drawing", "<svg xmlns='http://www.w3.org/2000/svg'/>", no_picture},
        {"nothing", "", no_picture},
    };
    for (const auto& [name, content, expected] : cases) {
        MadeLook made;
        // The size and hash in the payload fit the new content, so only the check of the picture
        // itself can object.
        made.files["images/idle.png"] = content;
        // One of the two checks once took this for white space, and the other one didn't.
        made.manifest.member("assets").item(0).set("path", "images/idle.png\u0085");
        EXPECT_EQ(errors_of(made.payload()), expected) << name;
    }
}

TEST(PackageCheck, WhoeverAsksMustMeanThisPackage) {
    // Sets one of the payload's own fields and leaves manifest and files as they are.
    const auto with = [](const char* key, const char* value) {
        Json payload = MadeLook().payload();
        payload.set(key, value);
        return errors_of(payload);
    };
    EXPECT_EQ(with("schemaVersion", "v2"), codes("schema_version_invalid"));
    // Spaces around the phrase are dropped, but a doubled space inside it is a mismatch.
    EXPECT_EQ(with("confirmationPhrase", " 安装 Mochi 1.0.0 "), "");
    EXPECT_EQ(with("confirmationPhrase", "安装  Mochi 1.0.0"), codes("confirmation_phrase_mismatch"));
    // Backslashes and a leading "." are evened out first, so this is the expected folder in
    // another spelling.
    EXPECT_EQ(with("installDirectory", ".\\companion-pets\\mochi@1.0.0"), "");
    EXPECT_EQ(with("installDirectory", "companion-pets/other@1.0.0"), codes("install_directory_mismatch"));
    EXPECT_EQ(with("manifestTargetPath", "companion-pets"), codes("manifest_target_path_mismatch"));
}

// Where null is a failure, where it is as good as nothing, and what only may be missing
TEST(PackageCheck, PayloadsAreReadStrictly) {
    // An object may leave out "files" but not set it to null; for "manifest" it's the other way
    // round. An array gives the fields by position: five must be there, the files may follow as a
    // sixth, and a seventh is too many. A file in that form has exactly four fields, and its size
    // must be a whole number, so 1.0 is refused.
    const struct {
        const char* payload;
        bool expected;
    } cases[] = {
        {R"({"schemaVersion": "", "manifest": null, "confirmationPhrase": "", "installDirectory": null})", true},
        {R"({"schemaVersion": "", "confirmationPhrase": ""})", false},
        {R"({"schemaVersion": null, "manifest": null, "confirmationPhrase": ""})", false},
        {R"({"schemaVersion": "", "manifest": {}, "confirmationPhrase": "", "files": null})", false},
        {R"(["", {}, "", null, null])", true},
        {R"(["", {}, "", null])", false},
        {R"(["", {}, "", null, null, [["a", 1, "", ""]]])", true},
        {R"(["", {}, "", null, null, [["a", 1]]])", false},
        {R"(["", {}, "", null, null, [["a", 1.0, "", ""]]])", false},
        {R"(["", {}, "", null, null, [["a", 1, "", "", null]]])", false},
        {R"(["", {}, "", null, null, [], 7])", false},
        {"7", false},
    };
    for (const auto& [payload, expected] : cases)
        EXPECT_EQ(InstallPayload::read(parsed(payload)).has_value(), expected) << payload;
    // The reason may be missing from an object, but "disabled" may not. An array has to be
    // complete, so the same three values fail there. Keys must match in case, too.
    EXPECT_TRUE(PolicyPayload::read(parsed(R"({"packageSegment": "a", "disabled": true, "confirmationPhrase": ""})")));
    EXPECT_FALSE(PolicyPayload::read(parsed(R"({"packageSegment": "a", "confirmationPhrase": ""})")));
    EXPECT_FALSE(PolicyPayload::read(parsed(R"(["a", true, ""])")));
    EXPECT_FALSE(NamedPackage::read(parsed(R"({"PackageSegment": "a", "confirmationPhrase": ""})"), "packageSegment"));
}

}
}
