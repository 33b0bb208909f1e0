/*
 * Checks how environment variables decide which components run, how a switched-off component is
 * logged, and how the record of the environment is worded. It also covers which web origins count
 * as local development and where the data folder lies. The code under test reads the variables at
 * each call, so a changed one shows up at the next.
 */
#include "platform/system/runtime_env.hpp"
#include <gmock/gmock.h>
#include <list>
#include "support/captured.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

TEST(RuntimeEnv, TheFirstVariableThatIsOnDecides) {
    struct Case {
        const char* name;
        std::vector<std::pair<const char*, const char*>> variables;
        const RuntimeComponent& component;
        const char* source;  // empty: the component runs
    };
    // Case and surrounding blanks don't matter: " YES " and " On " switch off, while "2" doesn't.
    // Where two variables are on, the earlier in the component's list is named, whatever the order
    // in which they were set.
    const Case cases[] = {
        {"none", {}, components::overlay_tracker, ""},
        {"any spelling",
         {{"TARNIVEL_DISABLE_TRACKER", " YES "}},
         components::overlay_tracker,
         "TARNIVEL_DISABLE_TRACKER"},
        {"not any number", {{"TARNIVEL_DISABLE_TRACKER", "2"}}, components::overlay_tracker, ""},
        {"safe mode comes first",
         {{"TARNIVEL_GAME_SAFE_MODE", " On "}, {"TARNIVEL_DISABLE_INPUT_HOOK", "1"}},
         components::input_hook,
         "TARNIVEL_GAME_SAFE_MODE"},
        {"then the list's order",
         {{"DOVRANE_DISABLE_MAYHEM_RUNTIME", "1"}, {"TARNIVEL_DISABLE_MAYHEM", "true"}},
         components::mayhem_runtime,
         "TARNIVEL_DISABLE_MAYHEM"},
        {"two names only", {{"DOVRANE_DISABLE_OSTREL", "on"}}, components::ostrel, "DOVRANE_DISABLE_OSTREL"},
    };
    for (const Case& c : cases) {
        // A list builds each variable in place and never moves it, as a growing vector might. They
        // are gone at the end of the round, before the next case sets its own.
        std::list<test::Variable> variables;
        for (const auto& [name, value] : c.variables) variables.emplace_back(name, value);
        EXPECT_EQ(find_component_disable_switch(c.component).value_or(""), c.source) << c.name;
    }
}

TEST(RuntimeEnv, ASwitchedOffComponentIsLogged) {
    test::CapturedLog log{log::Level::info};
    EXPECT_FALSE(component_disabled_by_env(components::bp_algo));
    test::Variable off("TARNIVEL_DISABLE_BP_ALGO", "1");
    EXPECT_TRUE(component_disabled_by_env(components::bp_algo));
    // Exactly one line may be there, so the first call, with the component on, must have logged
    // nothing.
    EXPECT_THAT(log.lines(), testing::ElementsAre(
                                 testing::EndsWith("WARN runtime component disabled by environment component=bp_algo "
                                                   "disable_source=TARNIVEL_DISABLE_BP_ALGO")));
}

TEST(RuntimeEnv, TheRecordListsItsMembersInTheirOrder) {
    const auto record = [] {
        JsonWriter writer;
        write_runtime_environment_info(writer.object(), {.api_base_override = "", .renderer_api_base = "https://x"});
        return writer.end().text();
    };
    const std::string text = record();
    // The privilege part is left out of the comparison, as it depends on the user who runs the
    // test.
    EXPECT_THAT(
        text, testing::StartsWith(R"({"environment":"production","isDevelopment":false,"isProduction":true,)"
                                  R"("isPackaged":true,"buildChannel":"beta","appDirName":"com.tarnivel.desktop.beta",)"
                                  R"("apiBaseOverride":"","rendererApiBase":"https://x",)"
                                  R"("localDevRuntimeAuthBypass":false,"processPrivilege":{)"));
    EXPECT_THAT(text, testing::EndsWith(R"(},"perfSafeMode":false,"perfSafeModeSource":""})"));
    test::Variable on("DOVRANE_PERF_SAFE_MODE", "1");
    EXPECT_THAT(record(), testing::EndsWith(R"(},"perfSafeMode":true,"perfSafeModeSource":"DOVRANE_PERF_SAFE_MODE"})"));
}

TEST(RuntimeEnv, KnowsLocalDevelopmentOrigins) {
    // Blanks in front and capitals don't matter, and a colon is enough without a port number.
    for (const char* local : {" HTTP://LOCALHOST:3000/x", "https://127.0.0.1:1", "http://localhost:"})
        EXPECT_TRUE(is_local_dev_origin(local)) << local;
    // Here the colon is missing, the address merely begins like a local one, the scheme is
    // another, or there is no text.
    for (const char* other : {"http://localhost", "http://127.0.0.10:80", "ws://localhost:1", ""})
        EXPECT_FALSE(is_local_dev_origin(other)) << other;
}

TEST(RuntimeEnv, TheDataFolderLiesInTheRoamingFolder) {
    test::Variable appdata("APPDATA", "/some/where");
    EXPECT_EQ(app_data_dir().value(), "/some/where/com.tarnivel.desktop.beta");
}

}
}
