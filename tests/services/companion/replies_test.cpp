/*
 * Feeds reply documents to a runtime store and reads back its JSON record, to pin when a reply is
 * shown, suppressed, ended, interrupted or cleared. A document goes through
 * store_apply_reply_downlink, which returns a visible reply or nothing, while the session part of
 * the record tells what became of it. Ends come from several sides: the persona's session closing,
 * playback draining, and an interruption. The tests put a reply into the store's pending slot
 * themselves, with set.
 */
#include "services/companion/replies.hpp"
#include <gmock/gmock.h>
#include "services/companion/runtime_gates.hpp"
#include "services/companion/shortcut_route.hpp"
#include "support/parsed.hpp"

namespace tarnivel::companion {
namespace {

class CompanionReplies : public testing::Test {
protected:
    std::optional<VisibleReply> arrives(std::string_view document) {
        return store_apply_reply_downlink(store, parsed(document));
    }
    Json reply() { return session()["reply"]; }
    Json session() { return store.to_json()["session"]; }
    // Gives the outcome as text, so that a failed check prints the reason itself.
    std::string ends(std::string_view persona, std::string_view item = {}) {
        return std::string(to_text(store_persona_session_ended(store, persona, item, "")));
    }

    ManualClock clock;
    RuntimeStore store{clock};
};

// Most tests here build on this reply. Its bbsid p-1 is what a persona's end has to name; its
// replyTurnId t-1, not its itemId dl-1, is what the item has to name.
constexpr std::string_view hello = R"({"items": [{"itemId": "dl-1", "replyTurnId": "t-1", "personaSlot": "didi",
    "sessionId": "s-1", "route": "reply", "message": {"name": "say"}, "reply": {"visible": true, "text": "Hello",
    "bbsid": "p-1", "emotion": "glad"}}]})";

TEST_F(CompanionReplies, AreShownAsTheServiceWritesThem) {
    // The raw text keeps \n as two characters, so that the JSON parser sees an escape; a real line
    // break inside a JSON string would not be valid.
    const std::string words = [] {
        std::string text = "  ";
        for (int i = 0; i < 400; ++i) text += R"(说吧 \n a)";  // five characters, once its spaces are single ones
        return text;
    }();
    // Here the reply stands under item instead of items. It names no persona, so the viviro
    // expected below is the slot that a fresh session has.
    const auto shown = arrives(
        fmt::format(R"({{"item": {{"itemId": "dl-1", "replyTurnId": "t-1", "reply": {{"visible": true, "text": "{}",
            "visualReceipt": {{"schemaVersion": "tarnivel_companion_visual_reply_receipt_v1", "used": true,
            "owner": "companion_visual_reply_receipt.ts", "surface": "main_screen", "contentIncluded": false}}}},
            "conversation": {{"generation": "+42"}}, "content": {{"sourceRoute": "persona_trigger",
            "runtimeEvent": {{"source": "user_persona_command"}},
            "latency_trace": {{"traceId": "0123ABCD-0123-0123-0123-0123456789ab"}}}}}}}})",
                    words));
    ASSERT_TRUE(shown);
    EXPECT_EQ(shown->item_id, "t-1");
    const Json& page = shown->document;
    const std::string_view text = *page["text"].as_text();
    // Each of the 400 pieces shrinks to 说吧 a, four characters, so 1600 come in and 1200 are kept.
    // Characters are counted, not bytes: in UTF-8 each of the two Chinese ones takes three.
    EXPECT_EQ(count_characters(text), 1200u);
    EXPECT_TRUE(text.starts_with("说吧 a说吧 a"));
    EXPECT_EQ(page["itemId"], Json("t-1"));
    EXPECT_EQ(page["personaSlot"], Json("viviro"));
    EXPECT_EQ(page["conversationGeneration"], Json(42));
    EXPECT_EQ(page["userInitiated"], Json(true));
    EXPECT_EQ(page["latencyTraceId"], Json("0123ABCD-0123-0123-0123-0123456789ab"));
    EXPECT_EQ(page["visualReceipt"]["surface"], Json("main_screen"));
    // The record keeps a shorter cut of the same text than the page does.
    EXPECT_EQ(count_characters(*reply()["replyTextPreview"].as_text()), 240u);
}

TEST_F(CompanionReplies, StandInTheConversation) {
    ASSERT_TRUE(arrives(hello));
    EXPECT_EQ(session()["phase"], Json("replying"));
    EXPECT_EQ(session()["personaSlot"], Json("didi"));
    EXPECT_EQ(session()["sessionId"], Json("s-1"));
    EXPECT_EQ(reply()["emotion"], Json("glad"));

    // is_reply tells whether the document takes the place of the reply before it, is_visible
    // whether the caller gets something to show. A document can do the first without the second.
    struct Case {
        const char *name, *document;
        bool is_reply, is_visible;
    };
    for (const Case& each : {
             Case{"another route", R"({"itemId": "a", "text": "b", "route": "gate", "message": {"name": "offer"}})",
                  false, false},
             Case{"nothing said", R"({"emotion": "sad"})", false, false},
             Case{"no object", R"("hello")", false, false},
             Case{"not to be seen", R"({"itemId": "a", "text": "b", "route": "gate"})", true, false},
             Case{"not quite to be seen", R"({"itemId": "a", "text": "b", "visible": "true"})", true, false},
             Case{"without an id", R"({"text": "b", "visible": true})", true, false},
             Case{"the last part", R"({"item_id": "a", "text": "b", "visible": true, "isEnd": " yes "})", true, true},
         }) {
        // Puts t-1 back before each case, so that a changed replyTurnId can come from this case's
        // document alone.
        arrives(hello);
        EXPECT_EQ(arrives(each.document).has_value(), each.is_visible) << each.name;
        EXPECT_EQ(reply()["replyTurnId"] != Json("t-1"), each.is_reply) << each.name;
    }
    // Speaks of the last case in the table, which therefore has to stay last. Its isEnd is
    // accepted as the text yes with spaces around it, whereas the text true was not enough for
    // visible.
    EXPECT_EQ(reply()["phase"], Json("transport_ended"));
}

TEST_F(CompanionReplies, AreSuppressedWhileTheCompanionIsHeldBack) {
    // Muted before the reply arrives: the caller gets nothing, yet the reply is recorded with the
    // reason for withholding it, and the session stays idle.
    store_audio_control(store, parsed(R"({"muted": true})"));
    EXPECT_FALSE(arrives(hello));
    EXPECT_EQ(reply()["phase"], Json("suppressed"));
    EXPECT_EQ(reply()["lastSuppressionReason"], Json("mute_suspended"));
    EXPECT_EQ(session()["phase"], Json("idle"));

    store_audio_control(store, parsed(R"({"muted": false})"));
    EXPECT_TRUE(arrives(hello));
    store_audio_control(store, parsed(R"({"muted": true})"));
    EXPECT_EQ(reply()["phase"], Json("suppressed")) << "also in the middle of it";
    EXPECT_EQ(session()["replyActive"], Json(false));
}

TEST_F(CompanionReplies, EndInManyWays) {
    EXPECT_EQ(ends("p-1"), "reply_missing");
    arrives(hello);
    // Refused ends leave the reply open, which is why the right one after them still counts as
    // applied.
    EXPECT_EQ(ends(" "), "persona_session_missing");
    EXPECT_EQ(ends("p-2"), "persona_session_mismatch");
    EXPECT_EQ(ends("p-1", "dl-1"), "reply_item_mismatch");
    EXPECT_EQ(ends(" p-1 ", "t-1"), "applied");
    EXPECT_EQ(ends("p-1"), "already_applied");
    EXPECT_EQ(session()["replyActive"], Json(true)) << "it is still being said";
    arrives(hello);
    EXPECT_EQ(reply()["personaSessionEndReceived"], Json(true)) << "the same conversation stays closed";
    // The persona's end has come, so the drained playback of t-1 is all that is still awaited. A
    // report about t-2 must not count, or another reply's end would cut this one off.
    store_reply_playback_drained(store, "t-2", "");
    EXPECT_EQ(reply()["phase"], Json("replying"));
    store_reply_playback_drained(store, "t-1", "");
    EXPECT_EQ(reply()["phase"], Json("persona_ended"));
    EXPECT_EQ(reply()["lastPlaybackEndReason"], Json("reply_playback_drained"));
    EXPECT_EQ(session()["phase"], Json("idle"));
    EXPECT_FALSE(store_interrupt_reply(store, "", "late"));

    // The same document makes the finished reply active again, so there is something to interrupt.
    arrives(hello);
    EXPECT_FALSE(store_interrupt_reply(store, "t-2", ""));
    // A blank turn id means whatever is being said now, while t-2 names another reply and is
    // refused. The reason loses its outer spaces.
    EXPECT_TRUE(store_interrupt_reply(store, " ", " he speaks "));
    EXPECT_EQ(reply()["lastPlaybackEndReason"], Json("he speaks"));
    EXPECT_EQ(store.to_json()["activityPresence"]["lastCompanionOutputReason"], Json("he speaks"));
}

TEST_F(CompanionReplies, WaitUntilTheyAreCleared) {
    // A reference to the store's own slot, so the effect of store_forget_user can be seen through
    // it at the end.
    PendingReply& pending = store.pending_reply();
    EXPECT_FALSE(pending.acknowledge(""));
    EXPECT_FALSE(pending.clear());
    // The optional is dereferenced unchecked, which holds because hello is visible and nobody has
    // asked for quiet here.
    pending.set(*arrives(hello));
    EXPECT_EQ(pending.to_display()->shown_by("reply_panel")["presentationSurface"], Json("reply_panel"));
    EXPECT_TRUE(pending.to_display()) << "until it is drawn";
    EXPECT_FALSE(pending.acknowledge("dl-1"));
    // Acknowledging ends the display but not the reply, which exists until it is cleared under its
    // own id.
    EXPECT_TRUE(pending.acknowledge(" t-1 "));
    EXPECT_FALSE(pending.to_display());
    EXPECT_TRUE(pending.exists());
    EXPECT_FALSE(pending.clear("t-2"));
    EXPECT_TRUE(pending.clear("t-1"));
    // A reply set anew is displayed again, even under an id that was acknowledged before.
    pending.set(*arrives(hello));
    EXPECT_TRUE(pending.to_display());
    store_forget_user(store);
    EXPECT_FALSE(pending.exists());
    EXPECT_EQ(reply()["replyTextPreview"], Json(""));
}

TEST_F(CompanionReplies, FollowShortcuts) {
    // Returns the intent as JSON text, which is why the expected values carry their own quotes.
    const auto press = [&](const char* intent, const char* payload = "null") {
        store_session_route_shortcut(store, intent, parsed(payload));
        return store.to_json()["lastShortcut"]["intent"].to_text();
    };
    EXPECT_EQ(store.to_json()["lastShortcut"], Json());
    arrives(hello);
    EXPECT_EQ(press(" Stop_Reply "), R"("interrupt_reply")");
    EXPECT_EQ(reply()["lastPlaybackEndReason"], Json("shortcut_interrupt_reply"));
    EXPECT_EQ(store.to_json()["audioIngress"]["interruptedReply"], Json(true));

    EXPECT_EQ(press("sleep"), R"("sleep_toggle")");
    EXPECT_EQ(press("sleep"), R"("sleep_toggle")");
    EXPECT_EQ(session()["phase"], Json("suspended")) << "it only switches off";
    EXPECT_EQ(store.to_json()["railGovernor"]["blocked"], Json(true));
    // An interruption with no reply to stop must leave the sleep alone; if it set the phase to
    // idle, this shortcut would wake the companion.
    EXPECT_EQ(press("stop_reply"), R"("interrupt_reply")");
    EXPECT_EQ(session()["phase"], Json("suspended")) << "there was none";
    EXPECT_EQ(press("RESUME"), R"("wake")");
    EXPECT_EQ(session()["phase"], Json("idle"));
    EXPECT_EQ(store.to_json()["railGovernor"]["blocked"], Json(false));

    store_audio_control(store, parsed(R"({"voiceMode": "live", "listening": true})"));
    EXPECT_EQ(press("quiet"), R"("quiet_toggle")");
    // The second press shows that quiet does not bring the listening back.
    EXPECT_EQ(press("quiet"), R"("quiet_toggle")");
    EXPECT_EQ(store.to_json()["audioIngress"]["listening"], Json(false));

    EXPECT_EQ(press(" Second-Window "), R"("toggle_second_window")");
    // Unlike sleep and quiet, this shortcut goes both ways.
    EXPECT_EQ(session()["secondWindowActive"], Json(true));
    press("second_window");
    EXPECT_EQ(session()["secondWindowActive"], Json(false));

    press("persona", R"({"persona": " Viviro "})");
    EXPECT_EQ(session()["personaSlot"], Json("viviro"));
    // A persona that is not text leaves the slot as it is.
    press("persona", R"({"persona": 1})");
    EXPECT_EQ(session()["personaSlot"], Json("viviro"));
    // An unknown name is recorded as noop, but its payload is kept, so the record still shows what
    // came with it.
    EXPECT_EQ(press("wake up", R"({"a": 1})"), R"("noop")");
    EXPECT_EQ(store.to_json()["lastShortcut"]["payload"], parsed(R"({"a": 1})"));
}

}
}
