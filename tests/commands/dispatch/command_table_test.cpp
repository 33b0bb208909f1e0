#include "commands/dispatch/command_table.hpp"
#include <gmock/gmock.h>

namespace tarnivel::commands {
namespace {

std::string outcome(const char* command, const char* arguments) {
    auto decoded = decode_arguments(*command_table().find(command), parse_json(arguments).value());
    return decoded ? decoded->to_text() : decoded.error().text();
}

TEST(CommandTable, FindsCommandsByTheirExactName) {
    EXPECT_EQ(command_table().entries().size(), 318u);
    EXPECT_TRUE(command_table().find("postgame_analyze"));
    for (const char* name : {"", "postgame_analyz", "Postgame_analyze", " postgame_analyze", "postgame_analyze2"})
        EXPECT_FALSE(command_table().find(name)) << name;
}

TEST(CommandTable, DecodesArgumentsInTheirOrder) {
    struct Case {
        const char* command;
        const char* arguments;
        const char* expected;
    };
    const Case cases[] = {
        {"window_close_prompt_resolve", R"({"requestId":7,"choice":"exit","more":1})",
         R"({"choice":"exit","requestId":7})"},
        {"window_close_prompt_resolve", R"({"choice":3})",
         "invalid args `requestId` for command `window_close_prompt_resolve`: command window_close_prompt_resolve "
         "missing "
         "required key requestId"},
        {"window_close_prompt_resolve", R"({"requestId":7,"choice":"Exit"})",
         "invalid args `choice` for command `window_close_prompt_resolve`: invalid value: a string, expected enum "
         "ClosePromptChoice"},
        {"window_close_prompt_ack", R"({"requestId":7.0})",
         "invalid args `requestId` for command `window_close_prompt_ack`: invalid value: a floating point number, "
         "expected "
         "u64"},
        {"window_set_display_scale", R"({"userScalePercent":null})", "{}"},
        {"window_set_display_scale", R"({"userScalePercent":65536})",
         "invalid args `userScalePercent` for command `window_set_display_scale`: invalid value: an integer, expected "
         "u16"},
        {"settings_save_visuals", R"({"payload":null})", R"({"payload":null})"},
        {"window_close", R"([1,2])", "{}"},
    };
    for (const Case& c : cases) EXPECT_EQ(outcome(c.command, c.arguments), c.expected) << c.command << c.arguments;
}

}
}
