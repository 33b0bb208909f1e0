/*
 * Drives the reply commands by name, with JSON in and out, over one runtime store that keeps the
 * reply between calls. A reply arrives by downlink and is then drained, ended or interrupted by
 * its item id. A visible reply takes another path: it waits in the store, is claimed by a page and
 * leaves once that page acknowledges it.
 */
#include "commands/companion/reply_commands.hpp"
#include <gmock/gmock.h>
#include "services/companion/runtime_store.hpp"
#include "support/commands/command_test.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

class ReplyCommands : public test::CommandTest {
protected:
    ReplyCommands() { add_reply_commands(registry, context); }

    Json ask(std::string command, std::string_view arguments = "{}") {
        return parsed(call(std::move(command), arguments));
    }
    Json arrives(std::string_view id) {
        // The doubled braces are how fmt writes a single one; only the id is filled in.
        return ask("companion_session_apply_reply_downlink",
                   fmt::format(R"({{"payload": {{"itemId": "{}", "text": "a", "bbsid": "p"}}}})", id));
    }
};

TEST_F(ReplyCommands, LeadAReplyToItsEnd) {
    EXPECT_EQ(arrives("a")["session"]["replyActive"], Json(true));
    const Json snapshot = ask("companion_session_mark_reply_playback_drained", R"({"itemId": "a"})");
    EXPECT_EQ(snapshot["session"]["reply"]["phase"], Json("playback_drained"));

    // The spaces around "p" are trimmed before it is compared with the bbsid the reply arrived
    // with.
    const char* const end = R"({"personaSessionId": " p ", "itemId": "a"})";
    const Json ended = ask("companion_session_mark_persona_session_ended", end);
    EXPECT_EQ(ended["status"], Json("applied"));
    EXPECT_EQ(ended["matched"], Json(true));
    EXPECT_EQ(ended["snapshot"]["session"]["reply"]["phase"], Json("persona_ended"));
    // Ending it twice is no error: the second answer says it was already done and that nothing was
    // applied now.
    const Json again = ask("companion_session_mark_persona_session_ended", end);
    EXPECT_EQ(again["alreadyApplied"], Json(true));
    EXPECT_EQ(again["applied"], Json(false));
}

TEST_F(ReplyCommands, InterruptOnlyTheLastReply) {
    const auto interrupt = [&](std::string_view id) {
        return ask("companion_session_interrupt_reply_playback",
                   fmt::format(R"({{"itemId": "{}", "reason": " "}})", id));
    };
    // An id is cut to 120 letters, and one that matches no reply still gets an answer.
    const std::string long_id(200, 'a');
    EXPECT_EQ(interrupt(long_id)["itemId"], Json(long_id.substr(0, 120)));
    arrives("b");
    EXPECT_EQ(interrupt("a")["interrupted"], Json(false));
    // The id is trimmed, and the blank reason is replaced by "user_text_turn_started".
    const Json interrupted = interrupt(" b ");
    EXPECT_EQ(interrupted["interrupted"], Json(true));
    EXPECT_EQ(interrupted["snapshot"]["session"]["reply"]["lastPlaybackEndReason"], Json("user_text_turn_started"));
    EXPECT_EQ(interrupt("b")["interrupted"], Json(true)) << "its page may still play it";
}

TEST_F(ReplyCommands, HandOutWhatIsToBeSeenUntilItIsDrawn) {
    // The raw text is compared here, since an empty queue answers with a bare null.
    const auto claim = [&] { return call("companion_session_claim_visible_reply"); };
    const auto is_drawn = [&](const char* id) {
        return ask("companion_session_ack_visible_reply", fmt::format(R"({{"itemId": "{}"}})", id))["acknowledged"];
    };
    EXPECT_EQ(claim(), "null");
    companion::companion_runtime_store(state).pending_reply().set({"a", parsed(R"({"itemId": "a"})")});
    EXPECT_EQ(claim(), R"({"itemId":"a","presentationSurface":"reply_panel"})");
    EXPECT_EQ(is_drawn("b"), Json(false));
    // Claiming does not remove the reply, and acknowledging another id doesn't either. It is
    // handed out again until its own id is acknowledged, so a page that fails to draw it loses
    // nothing.
    EXPECT_EQ(claim(), R"({"itemId":"a","presentationSurface":"reply_panel"})");
    EXPECT_EQ(is_drawn("a"), Json(true));
    EXPECT_EQ(claim(), "null");
}

}
}
