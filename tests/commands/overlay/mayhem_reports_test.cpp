/*
 * Checks the reports that the mayhem overlay page sends back: a receipt for what it has drawn, and
 * replies to questions. One valid receipt is varied field by field, so each refusal can be traced
 * to its change.
 */
#include "commands/overlay/mayhem_reports.hpp"
#include "support/commands/command_test.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

struct MayhemReports : test::CommandTest {
    MayhemReports() { add_mayhem_report_commands(registry, context); }
};

TEST_F(MayhemReports, AReceiptMustMakeSense) {
    // Valid, but at its limits: 2 actionable slots and 1 without data fill the 3 rendered, the
    // duration is the longest allowed, and the state has blanks and a capital.
    const Json receipt = parsed(R"({"schemaVersion":"mayhem_overlay_render_receipt_v1","mayhemRuntimeGeneration":1,
        "refreshGeneration":2,"publishSeq":3,"renderState":" Ready ","visible":true,"renderedSlotCount":3,
        "actionableSlotCount":2,"noDataCount":1,"renderDurationMs":60000})");
    // The second row breaks two rules and is answered with the schema, so that is checked first.
    // With noDataCount 2, the parts make 2 + 2 = 4 slots out of 3. Unknown fields are refused as
    // well as missing ones.
    const struct {
        const char *changes, *answer;
    } cases[] = {{"{}", "null"},
                 {R"({"schemaVersion":"v2","publishSeq":0})", "unsupported Mayhem render receipt schema"},
                 {R"({"publishSeq":0})", "Mayhem render receipt publishSeq must be positive"},
                 {R"({"noDataCount":2})", "Mayhem render receipt slot counts are invalid"},
                 {R"({"renderedSlotCount":17})", "Mayhem render receipt slot counts are invalid"},
                 {R"({"renderDurationMs":60000.5})", "Mayhem render receipt duration is invalid"},
                 {R"({"renderDurationMs":-1})", "Mayhem render receipt duration is invalid"},
                 {R"({"renderState":"done"})", "Mayhem render receipt state is invalid"},
                 {R"({"more":1})", "invalid value for field `more`"},
                 {R"({"visible":null})", "missing field `visible`"}};
    for (const auto& [changes, answer] : cases)
        EXPECT_EQ(call("overlay_mayhem_render_ready", Json::object({{"receipt", changed(receipt, changes)}}).to_text(),
                       "overlay-mayhem"),
                  answer)
            << changes;
}

TEST_F(MayhemReports, NobodyHearsAReplyWithoutAQuestion) {
    // No question is waiting, so the reply is answered with false and not with an error.
    EXPECT_EQ(call("overlay_mayhem_choice_question_reply", R"({"payload":{}})", "overlay-mayhem"), "false");
}

}
}
