/*
 * Checks that the command table finds a command by its exact name and decodes its JSON arguments
 * by their declared types. Decoding either gives the arguments back in one fixed form or gives an
 * error that names the argument, the command and the member at fault. Pages see these texts, so
 * they are compared word for word.
 */
#include "commands/dispatch/command_table.hpp"
#include <gmock/gmock.h>

namespace tarnivel::commands {
namespace {

// The command must be in the table and the arguments must be valid JSON, since neither is checked
// here. Success and failure both come back as text, so a case needs just one expected string.
std::string outcome(const char* command, const char* arguments) {
    auto decoded = decode_arguments(*command_table().find(command), parse_json(arguments).value());
    return decoded ? decoded->to_text() : decoded.error().text();
}

TEST(CommandTable, FindsCommandsByTheirExactName) {
    // This number has to change with each command that is added or removed.
    EXPECT_EQ(command_table().entries().size(), 324u);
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
    // Unknown members are dropped and the result is written with its keys sorted. In the second
    // case both arguments are wrong and requestId is the one reported, so it is decoded before
    // choice. 65536 is one more than a u16 holds. A null scale is left out, while a null payload
    // of settings_save_visuals is kept.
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

TEST(CommandTable, ReadsRecordsToTheirLastMember) {
    const auto regions = [](const char* payload) {
        // The formatted text lives until the end of this statement, so its c_str() may be passed
        // on.
        return outcome("companion_update_interactive_regions", fmt::format(R"({{"payload":{}}})", payload).c_str());
    };
    constexpr const char* refused = "invalid args `payload` for command `companion_update_interactive_regions`: ";
    struct Case {
        const char* payload;
        std::string expected;
    };
    // A record may also come as an array, read by position: a region is id, kind, x, y, width,
    // height and one optional member. Such an array must have its full length, so optional members
    // are sent as null, and [1,2] is refused with 2 instead of 7.
    const Case cases[] = {
        {R"({"regions":[],"forceInteractive":null,"more":1})", R"({"payload":{"regions":[]}})"},
        {R"([[["a","b",1,2.5,3,4,null]],true,null])",
         R"({"payload":{"forceInteractive":true,"regions":[{"height":4,"id":"a","kind":"b","width":3,"x":1,"y":2.5}]}})"},
        {R"({})", fmt::format("{}missing field `regions`", refused)},
        {R"({"regions":[{"id":"a","x":1,"y":2,"width":3,"height":4}]})",
         fmt::format("{}regions: missing field `kind`", refused)},
        {R"({"regions":[[1,2]]})", fmt::format("{}regions: invalid length 2, expected 7", refused)},
        {"null", fmt::format("{}invalid value: null, expected record CompanionInteractiveRegionsPayload", refused)},
    };
    for (const Case& c : cases) EXPECT_EQ(regions(c.payload), c.expected) << c.payload;

    // The path to the wrong member, here intervalSeconds, comes before the reason.
    EXPECT_EQ(
        outcome("companion_screen_control_request", R"({"action":"a","details":{"intervalSeconds":2.5}})"),
        "invalid args `details` for command `companion_screen_control_request`: intervalSeconds: invalid value: a "
        "floating point number, expected u64");
}

}
}
