/*
 * Sends the phases of spoken lines to a VoiceHistory and reads its snapshot, the newest line
 * first. The scope of user and match is set first, and events of another match are ignored. Events
 * with the same receipt move one line from status to status, and some of these are final.
 */
#include "coach/speech/voice_history.hpp"
#include <gtest/gtest.h>
#include "base/core/text.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

struct Histories : testing::Test {
    Histories() { history.reset_voice_history_scope("u", "7"); }
    // Each report comes 1 ms after the last and belongs to match 7, whatever the scope is by then.
    void report(std::string_view receipt, std::string_view phase, bool validated = false,
                std::string_view more = "{}") {
        Json event = parsed(more);
        event.set("gameId", "7");
        event.set("receiptId", receipt);
        event.set("semanticKey", "k");
        event.set("phase", phase);
        history.apply_voice_history_event(event, validated, ++now);
    }
    // "ID STATUS", the newest first; "!" behind a line that was heard to its end
    std::string lines() const {
        std::string all;
        const Json snapshot = history.voice_history_snapshot();
        for (const Json& alert : snapshot["alerts"].items())
            all += fmt::format("{}{} {}{}", all.empty() ? "" : ", ", alert["receiptId"].as_text().value(),
                               alert["status"].as_text().value(), alert["completed"].as_bool() == true ? "!" : "");
        return all;
    }

    VoiceHistory history;
    std::uint64_t now = 0;
};

TEST_F(Histories, ALineGoesItsWayOnce) {
    struct Case {
        const char *phases, *status;  // "+" before a start that was checked
    };
    // A start counts only when it was checked, and an end or an interruption only after a start. A
    // failure before the start can still be followed by one, but after the start it is final, as
    // are ended and interrupted. An empty status means that no line appears.
    const Case cases[] = {
        {"queued", "queued"},
        {"started", ""},
        {"ended", ""},
        {"queued interrupted", "queued"},
        {"waiting +started ended", "ended!"},
        {"+started ended +started failed", "ended!"},
        {"+started waiting skipped +started", "started"},
        {"+started interrupted ended", "interrupted"},
        {"failed queued", "failed"},
        {"failed +started", "started"},
        {"+started failed +started", "failed"},
        {"stopped", ""},
    };
    for (const Case& c : cases) {
        // Each case needs an empty history, as all of them use the receipt "a".
        history = {};
        history.reset_voice_history_scope("u", "7");
        for (std::string_view phase : split(c.phases, ' '))
            report("a", phase.starts_with('+') ? phase.substr(1) : phase, phase.starts_with('+'));
        EXPECT_EQ(lines(), *c.status ? fmt::format("a {}", c.status) : "") << c.phases;
    }
}

TEST_F(Histories, KeepsTheLastFiveLinesOfAMatch) {
    for (const char* line : {"a", "b", "c", "d", "e", "f"}) report(line, "queued");
    // Line a was pushed out by the sixth, and a late event for it must not push out another.
    report("a", "failed");
    EXPECT_EQ(lines(), "f queued, e queued, d queued, c queued, b queued") << "the first doesn't come back";
    // An empty match keeps the lines, a different one clears them.
    history.reset_voice_history_scope("u", "");
    EXPECT_NE(lines(), "");
    history.reset_voice_history_scope("u", "8");
    EXPECT_EQ(lines(), "");
    report("a", "queued");
    EXPECT_EQ(lines(), "") << "of the old match";
    history.reset_voice_history_scope("v", "7");
    // A receipt of 201 characters is refused, even though the match fits again.
    report(std::string(201, 'r'), "queued");
    EXPECT_EQ(lines(), "");
    report("a", "queued");
    // The lines a to f took the numbers 1 to 6. Neither the ignored events nor a change of scope
    // sets the count back.
    EXPECT_EQ(history.voice_history_snapshot()["alerts"][0]["id"], Json(7)) << "numbers go on";
}

TEST_F(Histories, NamesTheLineThatItWasMergedWith) {
    const std::string more =
        fmt::format(R"({{"text": "{}", "reason": "merged_with_similar", "otherRuleId": "r2"}})", std::string(201, 't'));
    report("a", "skipped", false, more);
    // The line below refers into this snapshot, so it must be kept.
    const Json snapshot = history.voice_history_snapshot();
    const Json& line = snapshot["alerts"][0];
    EXPECT_EQ(line["text"].as_text()->size(), 200u);
    EXPECT_EQ(line["otherRuleId"], Json("r2"));
    // The text of the other line wasn't reported, and it isn't made up.
    EXPECT_FALSE(line.contains("otherText"));
}

}
}
