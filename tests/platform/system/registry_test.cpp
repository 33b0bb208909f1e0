/*
 * Keeps registry values in a JSON file that TARNIVEL_REGISTRY names, and checks that they are
 * found by root, key, name and type, that writers on several threads lose nothing and that a
 * damaged file is left as it is. Each test has a folder of its own, so none sees the values of
 * another.
 */
#include "platform/system/registry.hpp"
#include <gtest/gtest.h>
#include <thread>
#include "base/core/atomic_file.hpp"
#include "platform/system/machine.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

const RegistryKey run{RegistryRoot::current_user, "Software\\Microsoft\\Windows\\CurrentVersion\\Run"};

class Registry : public testing::Test {
protected:
    // Built in this order: the file's path needs the folder, and the variable needs the path.
    test::TemporaryFolder folder;
    const std::string file = (folder.path() / "values.json").string();
    const test::Variable store{"TARNIVEL_REGISTRY", file};
};

TEST_F(Registry, KeepsValuesByKeyNameAndType) {
    EXPECT_EQ(read_registry_text(run, "Tarnivel"), std::nullopt);
    ASSERT_TRUE(write_registry_text(run, "Tarnivel", "\"/opt/Tarnivel/tarnivel_app\""));
    ASSERT_TRUE(write_registry_text(run, "", "the key's own"));
    ASSERT_TRUE(write_registry_text(run, "Folder", "%APPDATA%", RegistryText::expandable));
    // Above 2'147'483'647, so it would turn negative if it were kept as a signed 32-bit number.
    ASSERT_TRUE(write_registry_number(run, "Count", 4'000'000'000));

    const RegistryKey other_case{RegistryRoot::current_user, "SOFTWARE\\microsoft\\Windows\\CurrentVersion\\run"};
    EXPECT_EQ(read_registry_text(other_case, "tarnivel"), "\"/opt/Tarnivel/tarnivel_app\"");
    EXPECT_EQ(read_registry_text(run, ""), "the key's own");
    // Asking for the wrong type finds nothing, not a converted value.
    EXPECT_EQ(read_registry_text(run, "Folder"), std::nullopt);
    EXPECT_EQ(read_registry_text(run, "Folder", RegistryText::expandable), "%APPDATA%");
    EXPECT_EQ(read_registry_number(run, "Count"), 4'000'000'000);
    EXPECT_EQ(read_registry_text(run, "Count"), std::nullopt);
    EXPECT_EQ(read_registry_number(run, "Tarnivel"), std::nullopt);
    EXPECT_EQ(read_registry_text({RegistryRoot::local_machine, run.path}, "Tarnivel"), std::nullopt);

    ASSERT_TRUE(delete_registry_value(run, "TARNIVEL"));
    // The value went with the line before, under another spelling; deleting what isn't there
    // succeeds.
    ASSERT_TRUE(delete_registry_value(run, "Tarnivel"));
    EXPECT_EQ(read_registry_text(run, "Tarnivel"), std::nullopt);
    EXPECT_EQ(read_registry_text(run, ""), "the key's own");
}

TEST_F(Registry, LosesNothingToWritersAtTheSameTime) {
    std::vector<std::jthread> writers;
    for (int writer = 0; writer < 4; ++writer)
        writers.emplace_back([writer] {
            for (int i = 0; i < 10; ++i)
                EXPECT_TRUE(write_registry_number(run, std::to_string(writer * 10 + i), static_cast<std::uint32_t>(i)));
        });
    // Destroying the threads waits for their end, so all 40 writes are done.
    writers.clear();
    // Writer 2 stores its i = 3 under "23", and 23 % 10 = 3.
    for (int i = 0; i < 40; ++i) EXPECT_EQ(read_registry_number(run, std::to_string(i)), i % 10) << i;
}

TEST_F(Registry, NeverReplacesAStoreThatItCantRead) {
    folder.write("values.json", "{damaged");
    EXPECT_FALSE(read_registry_text(run, "Tarnivel"));
    EXPECT_FALSE(write_registry_text(run, "Tarnivel", "x"));
    EXPECT_EQ(read_file(file), "{damaged");
}

TEST_F(Registry, HoldsTheMachinesIdentifier) {
    const RegistryKey key{RegistryRoot::local_machine, "SOFTWARE\\Microsoft\\Cryptography"};
    ASSERT_TRUE(write_registry_text(key, "MachineGuid", "ABC-1"));
    EXPECT_EQ(machine_identifier(), "ABC-1");
    // The text is the same, but as an expandable one it doesn't count as the identifier.
    ASSERT_TRUE(write_registry_text(key, "MachineGuid", "ABC-1", RegistryText::expandable));
    EXPECT_EQ(machine_identifier(), std::nullopt);
}

}
}
