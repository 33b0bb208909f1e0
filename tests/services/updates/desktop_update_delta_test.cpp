/*
 * Follows a delta update of the desktop program through its stages: choosing a signed descriptor,
 * keeping the last installer as the base, rebuilding the new installer from base and patch, and
 * starting it. The fixture holds one consistent update from 1.0.0 to 1.1.0, and the tests break
 * single parts of it. The context is shared by the calls, and select rewrites its manifest, so a
 * test has to select a descriptor before it can load a base or rebuild.
 */
#include "services/updates/desktop_update_delta.hpp"
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "support/installer_patch.hpp"
#include "support/minisign_signer.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::updates {
namespace {

// Success becomes the empty string, so one comparison covers both outcomes.
std::string failure(const auto& result) { return result ? "" : result.error().message(); }

class DesktopUpdateDelta : public testing::Test {
protected:
    DesktopUpdateDelta() {
        context.channel = "stable";
        context.current_version = "1.0.0";
        context.target_version = "1.1.0";
        context.installer_url = Url::parse("https://updates.test/1.1.0.exe").value();
        context.public_key = signer.wrapped_key_file();
        // The signature file is wrapped in Base64 once more, as are the signatures in the
        // envelopes.
        context.installer_signature = to_base64(signer.sign(new_installer));
        context.update_base_dir = folder / "update-base";
    }

    // Describes the fixture's real installers and patch, so the hashes and sizes are true. Only
    // the base version varies, to produce descriptors meant for other installations.
    Json delta(std::string_view base_version = "1.0.0") const {
        return Json::object({{"schema", 1},
                             {"channel", "stable"},
                             {"target_version", "1.1.0"},
                             {"base_version", base_version},
                             {"base_sha256", sha256_hex(old_installer)},
                             {"base_size", old_installer.size()},
                             {"target_sha256", sha256_hex(new_installer)},
                             {"target_size", new_installer.size()},
                             {"patch_sha256", sha256_hex(patch)},
                             {"patch_size", patch.size()},
                             {"patch_url", "https://updates.test/a.patch?x=1"}});
    }
    // The signature is made over the JSON text itself, before that is turned into Base64.
    Json envelope(const Json& content) const {
        const std::string text = content.to_text();
        return Json::object({{"manifest", to_base64(text)}, {"signature", to_base64(signer.sign(text))}});
    }
    // Puts the descriptors where the parser looks for them and leaves them in context for later
    // calls.
    Result<std::optional<DeltaManifest>> select(Json deltas) {
        Json platform = Json::object({{"deltas", std::move(deltas)}});
        context.manifest = Json::object({{"platforms", Json::object({{"windows-x86_64", std::move(platform)}})}});
        return parse_delta_manifest(context);
    }

    const test::MinisignSigner signer;
    // The order of these members matters: the new installer is made from the old one, and the
    // patch from both. "MZ" is how a Windows executable begins, and the launch test needs it.
    const std::string old_installer = "MZ" + random_bytes(50'000);
    const std::string new_installer = old_installer + "new";
    const std::string patch = test::installer_patch(old_installer, new_installer);
    const test::TemporaryFolder temporary;
    const fs::path folder = temporary.path();
    DeltaUpdateContext context;
};

TEST_F(DesktopUpdateDelta, SelectsTheDescriptorForTheRunningVersion) {
    EXPECT_EQ(parse_delta_manifest(context), std::nullopt);
    EXPECT_EQ(select(Json::array()), std::nullopt);
    EXPECT_EQ(select(Json::array({envelope(delta("0.9.0"))})), std::nullopt);
    // A descriptor for another base version is passed over, and an entry that is no envelope does
    // no harm after the match.
    const auto found = select(Json::array({envelope(delta("0.9.0")), envelope(delta()), Json(1)}));
    ASSERT_TRUE(found && *found) << failure(found);
    EXPECT_EQ((*found)->base_version, "1.0.0");

    // Takes the value as a copy, so the original can be used for the next case.
    const auto with = [](Json value, const char* key, Json content) {
        value.set(key, std::move(content));
        return value;
    };
    const auto at = [&](const char* url) { return Json::array({envelope(with(delta(), "patch_url", url))}); };
    // An envelope for another version, signed by a foreign key. It would be passed over if its
    // signature were good; as it is not, the whole selection fails even though a good envelope
    // follows.
    Json other_version = envelope(delta("0.9.0"));
    other_version.set("signature", to_base64(test::MinisignSigner().sign("x")));
    // The URL cases are signed after the change, so only the origin rule can refuse them. Another
    // port, another host, user info and a fragment are all refused, while the query in the
    // fixture's own patch URL is allowed.
    const std::pair<const char*, Json> cases[] = {
        {"delta descriptors must be an array", Json::object()},
        {"delta descriptors must be an array", nullptr},
        {"too many delta descriptors", Json(Json::Items(5, envelope(delta())))},
        {"delta manifest missing", Json::array({with(envelope(delta()), "manifest", 1)})},
        {"delta signature missing", Json::array({with(envelope(delta()), "signature", nullptr)})},
        {"delta envelope too large", Json::array({with(envelope(delta()), "signature", std::string(16'385, 'A'))})},
        {"decode delta manifest", Json::array({with(envelope(delta()), "manifest", "A")})},
        {"Minisign signature verification failed", Json::array({other_version, envelope(delta())})},
        {"delta target version mismatch", Json::array({envelope(with(delta(), "target_version", "1.2.0"))})},
        {"delta URL must use the installer's HTTPS origin", at("https://updates.test:444/a")},
        {"delta URL must use the installer's HTTPS origin", at("https://other.test/a")},
        {"delta URL must use the installer's HTTPS origin", at("https://me@updates.test/a")},
        {"delta URL must use the installer's HTTPS origin", at("https://updates.test/a#b")},
    };
    for (const auto& [text, deltas] : cases)
        EXPECT_EQ(failure(select(deltas)), text) << deltas.to_text().substr(0, 200);
}

TEST_F(DesktopUpdateDelta, TheKeptInstallerBecomesTheNextBase) {
    const auto descriptor = select(Json::array({envelope(delta())})).value().value();
    // Having no base yet is not an error, just no result.
    EXPECT_EQ(load_update_base(context, descriptor), std::nullopt);

    ASSERT_TRUE(replace_file(folder / "kept.exe", old_installer));
    const auto store = [&](const char* pending) {
        return failure(
            store_update_base(context.update_base_dir, folder / "kept.exe", parse_json(pending).value(), "1.0.0"));
    };
    // A pending installer for a version that is not the running one is skipped without an error,
    // and not even the folder is created.
    EXPECT_EQ(store(R"({"version": "0.9.0"})"), "");
    EXPECT_FALSE(fs::exists(context.update_base_dir));
    EXPECT_EQ(store(R"({"version": "1.0.0"})"), "pending channel missing");
    EXPECT_EQ(store(R"({"version": "1.0.0", "channel": "Beta"})"), "unknown pending channel");
    // Stored twice to show that an existing base can be replaced.
    for (int i = 0; i < 2; ++i) ASSERT_EQ(store(R"({"version": "1.0.0", "channel": "stable"})"), "");
    EXPECT_EQ(read_file(context.update_base_dir / "installer.json"), R"({"channel":"stable","version":"1.0.0"})");
    EXPECT_FALSE(fs::exists(context.update_base_dir / "installer.json.tmp"));

    const auto base = load_update_base(context, descriptor);
    ASSERT_TRUE(base && *base) << failure(base);
    EXPECT_TRUE(**base == old_installer);
    // Descriptor, stored base and patch come together here and give the new installer byte for
    // byte.
    const auto rebuilt = rebuild_delta_installer(context, descriptor, **base, patch);
    EXPECT_EQ(failure(rebuilt), "");
    EXPECT_TRUE(rebuilt == new_installer);

    // A base from another channel counts as no base at all, whereas a damaged one is an error.
    context.channel = "beta";
    EXPECT_EQ(load_update_base(context, descriptor), std::nullopt);
    context.channel = "stable";
    std::string changed = old_installer;
    // One flipped bit leaves the size as it was, so only the hash can notice.
    changed[9] ^= 1;
    ASSERT_TRUE(replace_file(context.update_base_dir / "installer.exe", changed));
    EXPECT_EQ(failure(load_update_base(context, descriptor)), "delta base hash mismatch");
    ASSERT_TRUE(replace_file(context.update_base_dir / "installer.exe", old_installer + "1"));
    EXPECT_EQ(failure(load_update_base(context, descriptor)), "delta base size mismatch");
    // The installer beside it still has the wrong size, so this message shows that the metadata is
    // checked first.
    ASSERT_TRUE(replace_file(context.update_base_dir / "installer.json", std::string(16'385, ' ')));
    EXPECT_EQ(failure(load_update_base(context, descriptor)), "delta base metadata too large");

    ASSERT_TRUE(replace_file(folder / "kept.exe", ""));
    EXPECT_EQ(store(R"({"version": "1.0.0", "channel": "stable"})"), "pending base size outside bounds");
}

TEST_F(DesktopUpdateDelta, OnlyTheSignedInstallerIsRebuilt) {
    DeltaManifest descriptor = select(Json::array({envelope(delta())})).value().value();
    const auto rebuild = [&](std::string_view with) {
        return failure(rebuild_delta_installer(context, descriptor, old_installer, with));
    };
    std::string changed = patch;
    // The patch keeps its length, so its hash has to catch the change before it is applied.
    changed.back() ^= 1;
    EXPECT_EQ(rebuild(changed), "delta download integrity mismatch");
    // Changed after the selection, so the descriptor's signature no longer matters; the rebuilt
    // bytes themselves are held against the hash.
    descriptor.target_sha256 = sha256_hex("");
    EXPECT_EQ(rebuild(patch), "reconstructed installer hash mismatch");
    descriptor.target_sha256 = sha256_hex(new_installer);
    // A good signature, but for the old installer. The hash was put right on the line above, since
    // otherwise the rebuild would stop there.
    context.installer_signature = to_base64(signer.sign(old_installer));
    EXPECT_EQ(rebuild(patch), "Minisign signature verification failed");
}

TEST_F(DesktopUpdateDelta, TheInstallerIsToldHowToStartTheProgramAgain) {
    EXPECT_EQ(installer_parameters({"--x", "a b", ""}, "/opt/My App"),
              R"(/P /R /UPDATE /ARGS --x "a b" "" /TARNIVELUPDATEPATH="/opt/My App")");
    const std::pair<const char*, const char*> cases[] = {
        {R"(a\)", R"(a\)"}, {R"(a b\)", R"("a b\\")"}, {R"(a"b)", R"("a\"b")"},   {R"(a\\"b)", R"("a\\\\\"b")"},
        {"/S", R"("/S")"},  {"a\tb", "\"a\tb\""},      {R"(a\b c)", R"("a\b c")"}};
    for (const auto& [argument, text] : cases)
        EXPECT_EQ(installer_parameters({argument}, "d"),
                  fmt::format(R"(/P /R /UPDATE /ARGS {} /TARNIVELUPDATEPATH="d")", text));
}

TEST_F(DesktopUpdateDelta, OnlyTheVerifiedFileIsStarted) {
    // The staged file stays the same throughout; what changes is the verified content it is
    // compared with. The journal appears only when a launch goes through.
    const fs::path journal = folder / "journal", staged = folder / "staged.exe";
    ASSERT_TRUE(replace_file(staged, new_installer));
    const test::Variable journalled("TARNIVEL_SYSTEM_JOURNAL", journal.string());
    const auto launch = [&](const std::string& verified) { return failure(launch_staged_installer(staged, verified)); };
    EXPECT_EQ(launch(new_installer.substr(1)), "expected the signed NSIS executable");
    EXPECT_EQ(launch(new_installer + "1"), "read staged executable");
    // The old installer is the new one without its last three bytes, so all the compared bytes
    // agree and only the surplus gives the file away.
    EXPECT_EQ(launch(old_installer), "staged executable has unexpected trailing bytes");
    std::string changed = new_installer;
    // The file is 50,005 bytes long, so a change this far in is found only by comparing the
    // content and not just its beginning.
    changed[40'000] ^= 1;
    EXPECT_EQ(launch(changed), "staged executable changed after verification");
    EXPECT_FALSE(fs::exists(journal));

    EXPECT_EQ(launch(new_installer), "");
    const Json line = read_json(journal).value();
    EXPECT_EQ(line["path"].as_text(), staged.string());
    EXPECT_TRUE(line["parameters"].as_text()->starts_with("/P /R /UPDATE /ARGS"));
}

}
}
