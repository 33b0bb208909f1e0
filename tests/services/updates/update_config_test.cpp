#include "services/updates/update_config.hpp"
#include <gtest/gtest.h>
#include "platform/system/folders.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::updates {
namespace {

using test::Variable;

TEST(UpdateConfig, IsWhatTheNearestOneSays) {
    struct Case {
        const char* name;
        std::vector<std::pair<const char*, const char*>> environment;
        const char* settings;
        const char* expected;  // address, channel, source and seconds; or "off"
    };
    const std::string own_folder = executable_path().value().parent_path().string();
    const Case cases[] = {
        {"a build without a key", {}, "{}", "off"},
        {"the makers' site",
         {{"TARNIVEL_APP_UPDATE_PUBKEY", "k"}},
         "{}",
         "https://updates.tarnivel.invalid/downloads/desktop/beta/windows/x86_64/latest.json beta env 15"},
        {"a channel of its own is on one site alone",
         {},
         R"({"pubkey": "k", "channel": "try"})",
         "https://updates-cn.tarnivel.invalid/downloads/desktop/try/windows/x86_64/latest.json try settings 15"},
        {"settings",
         {},
         R"({"publicKey": " k ", "endpoint": "https://a/{channel}", "channel": "stable", "timeoutMs": 5})",
         "https://a/stable stable settings 1"},
        {"an empty key is none",
         {},
         R"({"pubkey": " ", "publicKey": "k", "endpoint": "https://a"})",
         "https://a beta settings 15"},
        {"the environment first",
         {{"TARNIVEL_APP_UPDATE_ENDPOINT", "https://b/{{arch}}"}, {"DOVRANE_APP_UPDATE_TIMEOUT_MS", "+2500"}},
         R"({"pubkey": "k", "endpoint": "https://a", "timeoutMs": 9000})",
         "https://b/x86_64 beta env 2"},
        {"no number",
         {{"TARNIVEL_APP_UPDATE_TIMEOUT_MS", "x"}, {"DOVRANE_APP_UPDATE_TIMEOUT_MS", "5000"}},
         R"({"pubkey": "k", "endpoint": "https://a"})",
         "https://a beta settings 15"},
        {"switched off", {{"TARNIVEL_APP_UPDATE_ENABLED", " Off "}}, R"({"pubkey": "k", "enabled": true})", "off"},
        {"by the older name",
         {{"TARNIVEL_APP_UPDATE_ENABLED", "hm"}, {"DOVRANE_APP_UPDATE_ENABLED", "0"}},
         R"({"pubkey": "k"})",
         "off"},
        {"by the settings", {}, R"({"pubkey": "k", "enabled": false})", "off"},
        {"a text is no switch",
         {},
         R"({"pubkey": "k", "endpoint": "https://a", "enabled": "false"})",
         "https://a beta settings 15"},
        {"among other programs", {{"PATH", own_folder.c_str()}}, R"({"pubkey": "k"})", "off"},
    };
    const Variable path("PATH", "/nowhere");
    for (const Case& c : cases) {
        std::vector<std::unique_ptr<Variable>> environment;
        for (const auto& [name, value] : c.environment) environment.push_back(std::make_unique<Variable>(name, value));
        const settings::Settings settings(
            "/nowhere", settings::SettingsDocument(Json::object({{"runtimeUpdate", parsed(c.settings)}})));
        const auto config = updater_config(settings);
        const std::string found =
            config ? fmt::format("{} {} {} {}", config->manifest_url, config->channel, config->source,
                                 std::chrono::duration_cast<std::chrono::seconds>(config->timeout).count())
                   : "off";
        EXPECT_EQ(found, c.expected) << c.name;
    }
}

}
}
