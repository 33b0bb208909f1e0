/*
 * Checks the pieces below the update flow one by one: the version form of each channel, the
 * reading and validation of a delta descriptor, the rebuilding of an installer from base and
 * patch, and the signature check. The tests work on values in memory and compare failure messages,
 * so they fix which check refuses an input as well as the fact that it is refused. Tables hold the
 * cases, with an empty message where success is expected.
 */
#include "services/updates/installer_delta.hpp"
#include <gtest/gtest.h>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "support/installer_patch.hpp"
#include "support/minisign_signer.hpp"

namespace tarnivel::updates {
namespace {

using test::installer_patch;

std::string failure(const auto& result) { return result ? "" : result.error().message(); }

TEST(ReleaseVersions, EachChannelHasItsForm) {
    struct Case {
        const char* channel;
        std::string version;
        const char* failure;
    };
    // The date is only counted as eight digits, which is why month 13 and day 99 pass. The part
    // before the long run of ones has 20 characters, so 108 ones make 128, which is allowed, and
    // 109 make 129, which is not. Build metadata is refused in both channels, and channel names
    // are matched by case.
    const Case cases[] = {
        {"stable", "1.2.3", ""},
        {"beta", "1.2.3-beta.20261220.1", ""},
        {"beta", "1.2.3-beta.20261399.7", ""},
        {"beta", "1.2.3-beta.20261220." + std::string(108, '1'), ""},
        {"beta", "1.2.3-beta.20261220." + std::string(109, '1'), "release version is too long"},
        {"stable", "1.2", "invalid release SemVer"},
        {"stable", "1.2.3+build.5", "release build metadata is not supported"},
        {"beta", "1.2.3+build.5", "release build metadata is not supported"},
        {"stable", "1.2.3-rc.1", "stable delta cannot use a prerelease version"},
        {"beta", "1.2.3", "beta version must use X.Y.Z-beta.YYYYMMDD.N"},
        {"beta", "1.2.3-beta.2026122.1", "beta version must use X.Y.Z-beta.YYYYMMDD.N"},
        {"beta", "1.2.3-beta.20261220", "beta version must use X.Y.Z-beta.YYYYMMDD.N"},
        {"beta", "1.2.3-beta.20261220.x", "beta version must use X.Y.Z-beta.YYYYMMDD.N"},
        {"beta", "1.2.3-Beta.20261220.1", "beta version must use X.Y.Z-beta.YYYYMMDD.N"},
        {"Beta", "1.2.3", "unsupported release channel"},
    };
    for (const Case& c : cases) EXPECT_EQ(failure(parse_release_version(c.channel, c.version)), c.failure) << c.version;
}

// Sits right at the limits: the base has the largest size allowed, and 799 is just below 80% of
// 1000. Version .10 must count as newer than .9, which holds for numbers but not for text.
DeltaManifest good_delta() {
    return {.schema = 1,
            .channel = "beta",
            .target_version = "1.2.3-beta.20261220.10",
            .base_version = "1.2.3-beta.20261220.9",
            .base_sha256 = sha256_hex("base"),
            .base_size = largest_installer,
            .target_sha256 = sha256_hex("target"),
            .target_size = 1000,
            .patch_sha256 = sha256_hex("patch"),
            .patch_size = 799,
            .patch_url = "https://updates.test/a.patch"};
}

TEST(DeltaManifests, AreCheckedInOrder) {
    // The expected channel and versions stay fixed, so that changing a member of the descriptor
    // makes it disagree with them.
    const auto check = [](const DeltaManifest& delta) {
        return failure(validate_delta_manifest(delta, "beta", "1.2.3-beta.20261220.9", "1.2.3-beta.20261220.10"));
    };
    ASSERT_EQ(check(good_delta()), "");

    struct Case {
        const char* failure;
        void (*spoil)(DeltaManifest&);
    };
    // Each spoils one member more, in the order of the checks from last to first.
    const Case cases[] = {
        {"delta is not below 80% of target size", [](DeltaManifest& d) { d.patch_size = 800; }},
        {"delta patch URL must be a bounded HTTPS URL", [](DeltaManifest& d) { d.patch_url = "HTTPS://a"; }},
        {"patch must not be empty", [](DeltaManifest& d) { d.patch_size = 0; }},
        {"target installer exceeds 512 MiB", [](DeltaManifest& d) { d.target_size = largest_installer + 1; }},
        {"base installer exceeds 512 MiB", [](DeltaManifest& d) { d.base_size = largest_installer + 1; }},
        {"invalid patch SHA-256: expected 64 lowercase hexadecimal characters",
         [](DeltaManifest& d) { d.patch_sha256[9] = 'A'; }},
        {"invalid target SHA-256: expected 64 lowercase hexadecimal characters",
         [](DeltaManifest& d) { d.target_sha256 += "0"; }},
        {"invalid base SHA-256: expected 64 lowercase hexadecimal characters",
         [](DeltaManifest& d) { d.base_sha256.clear(); }},
        {"delta target version mismatch", [](DeltaManifest& d) { d.target_version = "1.2.3-beta.20261220.010"; }},
        {"delta base version mismatch", [](DeltaManifest& d) { d.base_version = "1.2.3"; }},
        {"delta channel mismatch", [](DeltaManifest& d) { d.channel = "stable"; }},
        {"unsupported delta schema", [](DeltaManifest& d) { d.schema = 2; }},
    };
    // Deliberately not reset inside the loop: the damage piles up. Each new message can appear
    // only if its check runs before those for the members already spoiled, so moving a check makes
    // a case fail.
    DeltaManifest delta = good_delta();
    for (const Case& c : cases) {
        c.spoil(delta);
        EXPECT_EQ(check(delta), c.failure);
    }

    delta = good_delta();
    // The expected versions are the same one too, so the mismatch checks pass and only the rule
    // that the target must be newer is left to object.
    delta.target_version = delta.base_version;
    EXPECT_EQ(failure(validate_delta_manifest(delta, "beta", delta.base_version, delta.base_version)),
              "delta target must be newer than base");
    // Descriptor and expectation agree on the channel here, so the refusal comes from the name
    // itself and not from a mismatch.
    delta.channel = "nightly";
    EXPECT_EQ(failure(validate_delta_manifest(delta, "nightly", delta.base_version, delta.base_version)),
              "unsupported release channel");
    // In turn: no host, a blank, a tab, a control character outside ASCII, and a URL of 8 + 4089 =
    // 4097 characters.
    for (const std::string& url : {std::string("https://"), std::string("https://a b"), std::string("https://a\t"),
                                   std::string("https://a\u0085"), "https://" + std::string(4089, 'a')}) {
        delta = good_delta();
        delta.patch_url = url;
        EXPECT_EQ(check(delta), "delta patch URL must be a bounded HTTPS URL") << url;
    }
}

TEST(DeltaManifests, AreReadFromAnObjectOrAList) {
    const std::string members =
        R"("schema":1,"channel":"beta","target_version":"t","base_version":"b","base_sha256":"1","base_size":2,)"
        R"("target_sha256":"3","target_size":4,"patch_sha256":"5","patch_size":6,"patch_url":"u")";
    // An object may carry unknown members, which are ignored. A list has no names, so its values
    // must come in the order of the members.
    for (const std::string& text : {"{" + members + "}", "{\"more\":null," + members + "}",
                                    std::string(R"([1,"beta","t","b","1",2,"3",4,"5",6,"u"])")}) {
        auto delta = read_delta_manifest(text);
        ASSERT_TRUE(delta) << text;
        // Short values make one comparison cover two members: "u" and "t" here, 6 + 4 below.
        EXPECT_EQ(delta->patch_url + delta->target_version, "ut");
        EXPECT_EQ(delta->patch_size + delta->target_size, 10u);
    }
    // Cutting at the last comma removes exactly patch_url, the last member.
    EXPECT_EQ(read_delta_manifest("{" + members.substr(0, members.rfind(',')) + "}").error().cause(),
              "missing field `patch_url`");
    // Refused are a repeated member, a list one short or one too long, a negative size and a bare
    // number. 4294967297 is 2^32 + 1 and would turn into the valid schema 1 if it were cut down to
    // 32 bits.
    for (const std::string& bad :
         {"{" + members + ",\"schema\":1}", std::string(R"([1,"beta","t","b","1",2,"3",4,"5",6])"),
          std::string(R"([1,"beta","t","b","1",2,"3",4,"5",6,"u",0])"),
          std::string(R"([4294967297,"beta","t","b","1",2,"3",4,"5",6,"u"])"),
          std::string(R"([1,"beta","t","b","1",-2,"3",4,"5",6,"u"])"), std::string("1")})
        EXPECT_FALSE(read_delta_manifest(bad)) << bad;
}

TEST(InstallerDelta, RebuildsTheTargetExactly) {
    std::string base = random_bytes(300'000);
    // The target is the base without its first 1000 bytes, three new bytes, and the start of the
    // base again: 389,003 bytes in all. A patch below 2000 bytes is possible only if both long
    // parts are taken from the base, as random bytes do not compress.
    const std::string target = base.substr(1000) + "new" + base.substr(0, 90'000);
    const std::string patch = installer_patch(base, target);
    EXPECT_LT(patch.size(), 2000u);
    EXPECT_TRUE(apply_installer_delta(base, patch, target.size()) == target);

    // The declared size has to be exact: one byte less stops the output, one more is noticed at
    // the end.
    EXPECT_EQ(failure(apply_installer_delta(base, patch, target.size() - 1)),
              "delta output exceeds declared target size");
    EXPECT_EQ(failure(apply_installer_delta(base, patch, target.size() + 1)), "delta output size mismatch");
    // A second complete frame after the first is refused and not decoded as more output.
    EXPECT_EQ(failure(apply_installer_delta(base, patch + patch, target.size())),
              "delta contains trailing data or multiple frames");
    EXPECT_EQ(failure(apply_installer_delta(base, patch.substr(0, patch.size() - 1), target.size())),
              "decode delta frame");
    EXPECT_EQ(failure(apply_installer_delta(base, "no frame", target.size())), "decode delta frame");
    EXPECT_EQ(failure(apply_installer_delta("", patch, target.size())), "base installer must not be empty");
    EXPECT_EQ(failure(apply_installer_delta(base, patch, largest_installer + 1)), "target installer exceeds 512 MiB");
    // Byte 5000 is part of the target, so a wrong base cannot give the right result. The test
    // accepts an error as well as different bytes, so a caller must not count on an error and has
    // to check the hash of what comes out.
    base[5000] ^= 1;
    EXPECT_FALSE(apply_installer_delta(base, patch, target.size()) == target);
}

TEST(InstallerSignatures, AreWrappedInBase64) {
    const test::MinisignSigner signer;
    const std::string key = signer.wrapped_key_file();
    const std::string signature = to_base64(signer.sign("data"));
    // Blanks and line ends around the wrapped key are tolerated.
    EXPECT_TRUE(verify_minisign_signature("data", signature, " " + key + "\n"));
    // Legacy signatures are accepted here, unlike those of component manifests.
    EXPECT_TRUE(
        verify_minisign_signature("data", to_base64(signer.sign("data", test::MinisignSigner::Mode::legacy)), key));
    EXPECT_EQ(failure(verify_minisign_signature("Data", signature, key)), "Minisign signature verification failed");
    // The signature file without its Base64 wrapping is refused while being unwrapped, so the
    // message names only the part concerned.
    EXPECT_EQ(failure(verify_minisign_signature("data", signer.sign("data"), key)), "signature");
    EXPECT_EQ(failure(verify_minisign_signature("data", signature, std::string(16'385, 'A'))),
              "public key is too large");
    // Here the wrapping is good and the content is not, which gives a different message from a
    // failed unwrapping or a signature that does not match.
    EXPECT_EQ(failure(verify_minisign_signature("data", signature, to_base64("x"))), "invalid Minisign public key");
    EXPECT_EQ(failure(verify_minisign_signature("data", to_base64("x"), key)), "invalid Minisign signature");
}

}
}
