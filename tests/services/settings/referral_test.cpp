/*
 * Checks the two halves of a referral: the proof of device and account, and the code an installer
 * leaves in a text file. The proof holds a hash of the machine's GUID and the puuid from the
 * summoner's JSON. The code is cleaned and validated on each read and stays available until
 * consume_install_ref is called.
 */
#include "services/settings/referral.hpp"
#include <gmock/gmock.h>
#include "base/core/hashing.hpp"
#include "platform/system/registry.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::settings {
namespace {

TEST(Referral, ProvesTheDeviceWithoutNamingIt) {
    test::TemporaryFolder folder;
    // Puts the registry into a file of the temporary folder, so the machine's own entries play no
    // part.
    test::Variable registry("TARNIVEL_REGISTRY", folder.path() / "registry.json");
    const RegistryKey cryptography{RegistryRoot::local_machine, "SOFTWARE\\Microsoft\\Cryptography"};
    const auto hash = [] { return referral_device_proof({}).machine_guid_hash; };

    ASSERT_TRUE(write_registry_text(cryptography, "MachineGuid", " AB-1 "));
    // The GUID is trimmed and put in lower case before hashing, so " AB-1 " and "ab-1" give the
    // same proof.
    EXPECT_EQ(hash(), sha256_hex("tarnivel-referral-device-v1:ab-1"));
    // Same text, but stored as an expandable string, which isn't accepted and leaves the hash
    // empty.
    ASSERT_TRUE(write_registry_text(cryptography, "MachineGuid", "ab-1", RegistryText::expandable));
    EXPECT_EQ(hash(), "");
}

TEST(Referral, KnowsTheAccountUnlessItIsAllZeros) {
    const std::pair<const char*, const char*> cases[] = {
        {R"({"puuid": " a-1 "})", "a-1"}, {R"({"puuid": "000-0000"})", ""}, {R"({"puuid": 1})", ""}, {"null", ""}};
    for (const auto& [summoner, puuid] : cases)
        EXPECT_EQ(referral_device_proof(parse_json(summoner).value()).puuid, puuid) << summoner;
}

TEST(Referral, ReadsTheInstallersCodeUntilItIsConsumed) {
    test::TemporaryFolder folder;
    const auto file = folder.path() / "install_ref.txt";
    // Only the first line counts, without a byte order mark, but the whole file must be UTF-8: the
    // \xFF after "ab\n" voids it. Codes have 2 to 32 characters.
    const std::pair<std::string, std::string> cases[] = {
        {"Code-1_x\r\nmore", "code-1_x"},
        {"\xEF\xBB\xBF  ab  ", "ab"},
        {"a", ""},
        {std::string(32, 'a'), std::string(32, 'a')},
        {std::string(33, 'a'), ""},
        {"-ab", ""},
        {"a.b", ""},
        {"ab\n\xFF", ""},
        {"", ""},
    };
    for (const auto& [content, code] : cases) {
        folder.write("install_ref.txt", content);
        EXPECT_EQ(read_install_ref(file), code) << content;
    }
    folder.write("install_ref.txt", "code");
    EXPECT_EQ(read_install_ref(file), "code");
    EXPECT_EQ(read_install_ref(file), "code");
    consume_install_ref(file);
    // Consuming twice must do no harm, as the file is already gone.
    consume_install_ref(file);
    EXPECT_EQ(read_install_ref(file), "");
}

}
}
