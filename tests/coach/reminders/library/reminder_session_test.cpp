/*
 * Follows a reminder session through matches: sync_reminder_session moves it along with the
 * client's phase and starts a new one for another match or user, and mark_session_game_started
 * fixes the deck in play. Rules kept for one match live in the session, others go to the library,
 * and entries remember where each went. Fires and playback receipts are then recorded against the
 * running match, and feed the snapshot, the lesson's account and the review asked for after the
 * match. Most calls depend on the phase, so the tests sync before they record or look up.
 */
#include "coach/reminders/library/reminder_session.hpp"
#include <gmock/gmock.h>
#include "coach/reminders/library/rules.hpp"
#include "coach/reminders/library/session_saving.hpp"
#include "coach/reminders/rules/rule_branches.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Sync comes first, as it gives the session its game id; then the start is marked with deck "A".
// The result is "session-1", and the default "7" fits the gameId in the notices and receipts
// below.
ReminderSession in_game(std::string_view game_id = "7") {
    ReminderSession session;
    sync_reminder_session(session, {"user", game_id, GamePhase::in_progress});
    mark_session_game_started(session, "A");
    return session;
}

// Joins the ids without a separator, so "baseskept" means base, s, kept in that order. Each rule
// needs a text id, as the result of as_text is dereferenced unchecked.
std::string ids(const Json& rules) {
    std::string all;
    for (const Json& rule : rules.items()) all += *rule["id"].as_text();
    return all;
}

TEST(ReminderSession, BeginsAnewWithAnotherMatchOrUser) {
    struct Case {
        SessionMoment moment;
        bool is_new;
        const char* game_id;
        GamePhase phase;
    };
    // An empty game id alone doesn't end the match: with no phase it changes nothing, but with
    // champ_select it begins a new session. So does going back to the lobby under the same id 7.
    // When game 8 is named without a phase, the earlier in_progress stays.
    const Case cases[] = {
        {{"user", "7", GamePhase::in_progress}, false, "7", GamePhase::in_progress},
        {{"user", "", {}}, false, "7", GamePhase::in_progress},
        {{"user", "7", GamePhase::end_of_game}, false, "7", GamePhase::end_of_game},
        {{"user", "7", GamePhase::lobby}, true, "7", GamePhase::lobby},
        {{"user", "", GamePhase::champ_select}, true, "", GamePhase::champ_select},
        {{"user", "8", {}}, true, "8", GamePhase::in_progress},
        {{"other", "7", GamePhase::in_progress}, true, "7", GamePhase::in_progress},
    };
    for (const Case& c : cases) {
        ReminderSession session = in_game();
        session.rules.push_back(stored_rule());
        sync_reminder_session(session, c.moment);
        EXPECT_EQ(session_id(session), c.is_new ? "session-2" : "session-1") << c.game_id << game_phase_label(c.phase);
        EXPECT_EQ(session.rules.empty(), c.is_new) << c.game_id << game_phase_label(c.phase);
        EXPECT_EQ(session.game_started, !c.is_new) << c.game_id << game_phase_label(c.phase);
        EXPECT_EQ(session.game_id, c.game_id);
        EXPECT_EQ(session.phase, c.phase);
        // The client may report the same moment again and again; the number must then stay at 2,
        // or at 1 where no session began.
        sync_reminder_session(session, c.moment);
        EXPECT_EQ(session.number, c.is_new ? 2 : 1) << "once is enough";
    }
}

TEST(ReminderSession, TheLastMatchIsShownUntilTheNextHasBegun) {
    ReminderSession session = in_game();
    record_session_fire(session, parsed(R"({"gameId": "7", "ruleId": "r1", "fireId": "f1"})"));
    // A missing path gives null, so Json() below stands for "no last match shown".
    const auto shown = [&] { return reminder_session_snapshot(session).at_pointer("/lastMatch/counts/0/rule"); };
    sync_reminder_session(session, {"user", "7", GamePhase::end_of_game});
    EXPECT_EQ(shown(), Json()) << "it is the one at hand";
    for (const GamePhase phase : {GamePhase::lobby, GamePhase::matchmaking, GamePhase::champ_select}) {
        sync_reminder_session(session, {"user", "", phase});
        EXPECT_EQ(shown(), "r1") << game_phase_label(phase);
    }
    sync_reminder_session(session, {"user", "8", GamePhase::in_progress});
    EXPECT_EQ(shown(), "r1") << "the client names the next match";
    // Naming game 8 isn't enough to clear the last match; only the marked start does it.
    mark_session_game_started(session, "A");
    EXPECT_EQ(shown(), Json());
    sync_reminder_session(session, {"user", "8", GamePhase::lobby});
    sync_reminder_session(session, {"other", "", GamePhase::lobby});
    EXPECT_EQ(shown(), Json()) << "it is nobody else's";
}

TEST(ReminderSession, BringsItsRulesIntoTheMatch) {
    ReminderSession session = in_game();
    session.rules = {stored_rule("s"), stored_rule("known"), stored_rule("base")};
    // An entry holds the rule, the deck and rule id it was saved as, and whether it was removed.
    // "listed" was saved under the id "known", and "open" was never saved.
    session.entries = {{"kept", {stored_rule("kept"), "A", "kept"}},
                       {"listed", {stored_rule("listed"), "A", "known"}},
                       {"gone", {stored_rule("gone"), "A", "gone", true}},
                       {"open", {stored_rule("open")}}};
    const Json base = Json::array({stored_rule("base")});
    // The last argument lists ids to leave out. "known" goes, and so does "listed", which was
    // saved under that id; "gone" was removed and "open" isn't saved. The session's own "base"
    // isn't repeated, which leaves base, s, kept.
    EXPECT_EQ(ids(session_rules_for_game(session, base, SessionRules::included, {"known"})), "baseskept");
    EXPECT_EQ(ids(session_rules_for_game(session, base, SessionRules::left_out, {})), "base");
    EXPECT_EQ(ids(session_rules_for_game(session, {}, SessionRules::included, {"kept", "known"})), "sbase");
    // This one only puts the base in front and drops no doubles, so "base" appears twice.
    EXPECT_EQ(ids(session_rules_with_base(session, base)), "basesknownbase");

    Json branch = stored_rule("branch");
    // A branch stands for its logical rule: with "s" already present through it, the session's own
    // "s" is left out.
    branch.set("_logicalRuleId", "s");
    EXPECT_EQ(ids(session_rules_for_game(session, Json::array({branch}), SessionRules::included, {"kept", "known"})),
              "branchbase");
}

TEST(ReminderSession, FollowsItsRulesIntoTheLibrary) {
    Guarded<ReminderSession> session(in_game());
    ReminderLibrary library = library_of({deck("A")});
    std::string refusal;
    bool next_match = false;
    const auto save = [&](Json rules, bool is_running = true) {
        const std::string id = session_id(*session.lock());
        // Stands in for the disk. It may lock the session itself, so save_session_reminders
        // mustn't hold that lock while it calls the store.
        const auto store = [&](ReminderLibrary changed) -> Result<> {
            // std::exchange clears the flag as it reads it, so the next match begins during one
            // save only.
            if (std::exchange(next_match, false))  // the coach needn't wait for the disk
                sync_reminder_session(*session.lock(), {"user", "8", GamePhase::in_progress});
            if (!refusal.empty()) return fail(refusal);
            library = std::move(changed);
            return {};
        };
        // A copy, because the store overwrites library while the save still works from the state
        // before.
        const ReminderLibrary before = library;
        return outcome(save_session_reminders(
            session, std::move(rules),
            {.session_id = id, .in_game = is_running, .deck_id = "A", .library = before, .store = store}));
    };
    // Ids in the session, a bar, then ids in the deck: "ac|b" is a and c for this match, b in the
    // library.
    const auto where = [&] { return ids(Json(session.lock()->rules)) + "|" + ids(library.decks[0].rules); };
    const Json a = stored_rule("a"), b = stored_rule("b", R"({"text": "B", "sessionOnly": false})"),
               own_a = changed(a, R"({"sessionOnly": true})"), own_c = stored_rule("c", R"({"sessionOnly": true})");

    EXPECT_EQ(save(Json::object()), "invalid_reminders");
    // A new rule for one match only needs a running match.
    EXPECT_EQ(save(Json::array({own_a, b}), false), "session_game_required");
    refusal = "disk full";
    // When the store refuses, both sides stay empty: the session mustn't take a rule on before the
    // library has been stored.
    EXPECT_EQ(save(Json::array({own_a, b})), "disk full");
    EXPECT_EQ(where(), "|");
    refusal.clear();
    EXPECT_EQ(save(Json::array({own_a, b, own_c})), "");
    EXPECT_EQ(where(), "ac|b");
    // The list is the whole wanted state, so leaving b out deletes it from the deck. a and c may
    // stay without a running match because the session has them already.
    EXPECT_EQ(save(Json::array({own_a, own_c}), false), "") << "kept, though no match runs";
    EXPECT_EQ(where(), "ac|");
    // Without sessionOnly, a moves from the session to the deck. c is left out and so is removed,
    // but its entry stays, marked as such.
    EXPECT_EQ(save(Json::array({a, b})), "");
    EXPECT_EQ(where(), "|ab");
    {
        const auto locked = session.lock();
        EXPECT_EQ(locked->entries.at("a").saved_deck_id, "A");
        EXPECT_EQ(locked->entries.at("a").saved_rule_id, "a");
        EXPECT_FALSE(locked->entries.at("a").removed);
        EXPECT_TRUE(locked->entries.at("c").removed);
    }
    next_match = true;
    // own_a leaves the deck for the session, but match 8 begins while the library is being stored.
    // It must not slip into the new session, so it ends up in neither place.
    EXPECT_EQ(save(Json::array({own_a, b})), "");
    EXPECT_EQ(where(), "|b") << "the match that the first one was for is over";
}

TEST(ReminderSession, KeepsTheLastRequestsThatFailed) {
    ReminderSession session = in_game();
    const auto draft = [](std::string_view text) {
        return Json::object({{"originalText", text}, {"reason", "unclear"}});
    };
    // The repeated "2" and the empty text aren't kept, which leaves six drafts, of which the last
    // five stay: 2 to 6. The text of 1201 characters is dropped too, so "6" remains the last.
    for (const char* text : {"1", "2", "2", "", "3", "4", "5", "6"}) record_failed_draft(session, draft(text));
    record_failed_draft(session, draft(std::string(1201, 'x')));
    const Json kept = reminder_session_snapshot(session)["failedDrafts"];
    ASSERT_EQ(kept.size(), 5);
    // The id is made of the session's number and the draft's: the repeated "2" keeps the number of
    // its first appearance.
    EXPECT_EQ(kept[0]["id"], "failed-1-2");
    EXPECT_EQ(kept[4]["originalText"], "6");

    // Drafts can't be looked up while the match still runs; the same call succeeds after the end
    // of the game.
    EXPECT_EQ(outcome(find_failed_draft(session, "session-1", "failed-1-2")), "reminder_session_expired");
    sync_reminder_session(session, {"user", "7", GamePhase::end_of_game});
    // Had this been recorded, it would have pushed out the oldest of the five, and the next lookup
    // of "failed-1-2" would fail.
    record_failed_draft(session, draft("too late"));
    EXPECT_EQ(find_failed_draft(session, "session-1", "failed-1-2").value()["originalText"], "2");
    EXPECT_EQ(outcome(find_failed_draft(session, "session-1", "failed-1-1")), "reminder_session_missing");
    EXPECT_EQ(outcome(find_failed_draft(session, "session-2", "failed-1-2")), "reminder_session_expired");
}

TEST(ReminderSession, TellsAfterTheMatchWhatBecameOfItsRules) {
    ReminderSession session = in_game();
    session.rules = {stored_rule("kept"), stored_rule("open")};
    session.entries = {{"kept", {stored_rule("kept")}}, {"open", {stored_rule("open")}}};
    // Takes the rule out of the session's rules but keeps its entry, with the new id "new", so
    // that the snapshot can still tell what became of it.
    mark_session_rule_saved(session, "kept", "A", "new");
    EXPECT_EQ(ids(Json(session.rules)), "open");
    EXPECT_EQ(outcome(pending_session_rule(session, "session-1", "open")), "reminder_session_expired");

    sync_reminder_session(session, {"user", "7", GamePhase::waiting_for_stats});
    // Three answers to keep apart: the rule itself while it is open, success without a rule once
    // it has been saved, and an error for an id the session doesn't know.
    EXPECT_EQ(pending_session_rule(session, "session-1", "open").value(), stored_rule("open"));
    EXPECT_EQ(pending_session_rule(session, "session-1", "kept").value(), std::nullopt);
    EXPECT_EQ(outcome(pending_session_rule(session, "session-1", "other")), "reminder_session_missing");

    const Json snapshot = reminder_session_snapshot(session);
    EXPECT_EQ(snapshot["postGame"], true);
    EXPECT_EQ(snapshot["deckAtStart"], "A");
    EXPECT_EQ(snapshot["entries"][0]["savedRuleId"], "new");
    EXPECT_FALSE(snapshot.contains("teachingCards"));
}

// Fires and playback

Json notice(std::string_view fire, std::string_view rule = "r1") {
    return Json::object({{"gameId", "7"}, {"fireId", fire}, {"ruleId", rule}});
}
Json spoken(std::string_view fire) { return Json::object({{"coachNoticeDecision", notice(fire)}}); }
// Receipts share one id and key, so in these tests it's the fire, phase, mode and window that tell
// them apart.
Json receipt(std::string_view phase, std::string_view mode = "audio") {
    return Json::object(
        {{"gameId", "7"}, {"receiptId", "a"}, {"semanticKey", "k"}, {"phase", phase}, {"playbackMode", mode}});
}

TEST(SessionProgress, CountsEachFireOnce) {
    ReminderSession session = in_game();
    // f1 arrives twice but counts once, and a fire from game 8 is ignored: fireCount is 2.
    for (const char* fire : {"f1", "f1", "f2"}) record_session_fire(session, notice(fire));
    record_session_fire(session, changed(notice("f3"), R"({"gameId": "8"})"));
    const PlaybackMoment moment{"overlay-main", 60.0, 1000};
    // A start is accepted only for a fire recorded before, and only under the same rule: "other"
    // never fired, and f1 belongs to r1, not r2.
    EXPECT_FALSE(record_started_receipt(session, spoken("other"), receipt("started"), moment));
    EXPECT_FALSE(record_started_receipt(session, Json::object({{"coachNoticeDecision", notice("f1", "r2")}}),
                                        receipt("started"), moment));
    EXPECT_TRUE(record_started_receipt(session, spoken("f1"), receipt("started"), moment));
    record_terminal_receipt(session, receipt("ended"), "main");  // another window than the one that began
    // This one comes from the window where f1 began, so it settles that playback as failed; a
    // later "ended" can't turn it into a success.
    record_terminal_receipt(session, receipt("failed"), "overlay-main");
    EXPECT_FALSE(record_started_receipt(session, spoken("f1"), receipt("started"), moment)) << "begun before";
    record_terminal_receipt(session, receipt("ended"), "overlay-main");  // it had failed
    EXPECT_TRUE(record_started_receipt(session, spoken("f2"), receipt("started", "caption_only"), moment));
    record_terminal_receipt(session, receipt("ended"), "overlay-main");
    EXPECT_EQ(reminder_session_snapshot(session)["counts"].to_text(),
              R"([{"fireCount":2,"playbackCount":1,"rule":"r1"}])");
    // Two starts were accepted, f1 with audio and f2 with a caption only, yet the count for r1 is
    // 1.
    EXPECT_EQ(session.progress.starts["r1"], 1);
}

TEST(SessionProgress, TellsWhichSentencesOfALessonWereHeard) {
    ReminderSession session = in_game();
    // Each branch stands for one outcome of a sentence, in the order of the expected list below:
    // played, fired without a receipt, muted with a reason, voice off, wrong role for MID, not
    // fired.
    const Json card = parsed(R"({"id": "card", "name": "N", "enabled": true, "teachingCardSource": "S", "branches": [
        {"id": "heard", "text": "A"}, {"id": "fired"}, {"id": "muted", "teachingMuteReason": "M"},
        {"id": "silent", "speak": false, "text": "B"}, {"id": "top", "roles": ["TOP"]}, {"id": "quiet"}]})");
    register_teaching_card(session, card, CardMatch::fallback, "MID");
    // A card that is switched off isn't registered, hence one card in the snapshot.
    register_teaching_card(session, changed(card, R"({"id": "off", "enabled": false})"), CardMatch::own, "MID");
    for (const char* branch : {"heard", "fired"}) {
        // A branch fires under an id derived from card and branch; logicalRuleId and branchId lead
        // back to the sentence of the card.
        Json fired = notice(branch, derived_branch_id("card", branch));
        fired.set("logicalRuleId", "card");
        fired.set("branchId", branch);
        record_session_fire(session, fired);
        // The string_view makes this compare the text; two plain char pointers would be compared
        // by address.
        if (branch == std::string_view("heard"))
            record_started_receipt(session, Json::object({{"coachNoticeDecision", fired}}), receipt("started"),
                                   {"overlay-main", 61.5, 1000});
    }
    const Json cards = reminder_session_snapshot(session)["teachingCards"];
    ASSERT_EQ(cards.size(), 1);
    EXPECT_EQ(cards[0]["matchFallback"], "分路未知，按敌方阵容匹配");
    std::vector<std::string> told;
    // Shows the start time of a played sentence and the reason for one that wasn't, so one list
    // checks both.
    for (const Json& sentence : cards[0]["sentences"].items())
        told.push_back((sentence["played"] == Json(true) ? sentence["startedGameTime"] : sentence["reason"]).to_text());
    EXPECT_THAT(told, ElementsAre("61.5", R"("已触发，未收到语音开播回执")", R"("M")", R"("语音已关闭")",
                                  R"("本局位置不适用")", R"("本局未触发")"));
    EXPECT_TRUE(cards[0]["sentences"][3]["spoken"].is_null());
}

// The review after the match

Json recommended(std::string_view changes = "{}") {
    return changed(stored_rule("r1", R"({"origin": "postgame_recommendation"})"), changes);
}

TEST(SessionReview, RestsOnWhatRecommendedRulesDid) {
    ReminderSession session = in_game();
    // The revision grows when the evidence for a review changes. Ordinary and disabled rules leave
    // it at 0, the first recommended rule makes it 1, a new _deckEpoch alone doesn't count, and a
    // new text makes it 2.
    const auto revision_after = [&](const Json& rule) {
        track_recommendation_rules(session, Json::array({rule}));
        return session.review.revision;
    };
    EXPECT_EQ(revision_after(stored_rule()), 0);
    EXPECT_EQ(revision_after(recommended(R"({"enabled": false})")), 0);
    EXPECT_EQ(revision_after(recommended()), 1);
    EXPECT_EQ(revision_after(recommended(R"({"_deckEpoch": 2})")), 1);
    EXPECT_EQ(revision_after(recommended(R"({"text": "New"})")), 2);

    // The fire must be recorded before its start. ruleVersion carries the rule as it was when it
    // fired, and the record's rule is taken from there: it's the earlier text, not the "New" one
    // tracked last.
    const auto start = [&](const Json& rule, std::string_view fire) {
        Json fired = notice(fire);
        fired.set("ruleVersion", rule.to_text());
        record_session_fire(session, fired);
        return record_started_receipt(session, Json::object({{"coachNoticeDecision", fired}}),
                                      receipt("started", "sound"), {"overlay-main", 60.0, 1000})
            ->record;
    };
    EXPECT_TRUE(start(stored_rule(), "f1").is_null());
    const Json record = start(recommended(), "f2");
    // Made of the moment's time, the receipt's id and the fire's id.
    EXPECT_EQ(record["startId"], "1000:a:f2");
    EXPECT_EQ(record["outputMode"], "unknown");
    EXPECT_EQ(record["rule"], recommended());
    // The start of a recommended rule is evidence as well and lifts the revision from 2 to 3; the
    // ordinary rule's start gave no record.
    EXPECT_EQ(session.review.revision, 3);

    sync_reminder_session(session, {"user", "7", GamePhase::end_of_game});
    const auto request = session_review_payload(session, 1000);
    ASSERT_TRUE(request);
    EXPECT_THAT(request->starts, ElementsAre(record));
    EXPECT_EQ(request->rules.size(), 1);
}

TEST(SessionReview, IsAskedForAgainAfterGrowingPauses) {
    ReminderSession session = in_game();
    EXPECT_FALSE(session_review_payload(session, 0)) << "during the match";
    sync_reminder_session(session, {"user", "7", GamePhase::end_of_game});
    std::uint64_t now = 1000;
    // An answer of nullopt is a failure and starts the pause. The first request at 1000 may be
    // repeated at 4000 but not at 3999, then at 11000, 31000, 61000 and 91000; the pause stops
    // growing at 30000.
    for (const std::uint64_t pause : {3000, 7000, 20000, 30000, 30000}) {
        ASSERT_TRUE(session_review_payload(session, now));
        // A request already handed out blocks another until it is finished.
        EXPECT_FALSE(session_review_payload(session, now)) << "asked already";
        finish_session_review(session, "session-1", 0, std::nullopt, now);
        EXPECT_FALSE(session_review_payload(session, now + pause - 1));
        now += pause;
    }
    const auto request = session_review_payload(session, now);
    ASSERT_TRUE(request);
    session.review.revision = 1;  // evidence that came late
    // The answer belongs to revision 0 and the evidence is now at 1, so it's thrown away. That
    // isn't a failure: the next request may follow at the same moment, without a pause.
    finish_session_review(session, "session-1", request->revision, Json::object(), now);
    EXPECT_TRUE(session.review.review.is_null());

    ASSERT_TRUE(session_review_payload(session, now));
    finish_session_review(session, "session-1", 0, Json::object(), now);  // an answer to the old request
    finish_session_review(session, "session-1", 1, parsed(R"({"recommendation": {"id": "x"}})"), now);
    // Once a review is there, no time that passes brings another request.
    EXPECT_FALSE(session_review_payload(session, now + 60000));
    EXPECT_TRUE(session_recommendation_state(session, "session-1", "x"));
    EXPECT_EQ(outcome(session_recommendation_state(session, "session-1", "y")), "reminder_recommendation_expired");
    EXPECT_EQ(outcome(session_recommendation_state(session, "session-2", "x")), "reminder_session_expired");

    // An empty deck id is kept as null.
    mark_recommendation_saved(session, "x", {}, "r9");
    EXPECT_EQ(session_recommendation_state(session, "session-1", "x").value().to_text(),
              R"({"id":"x","savedDeckId":null,"savedRuleId":"r9"})");
    // Binding an owner drops the review and its revision, so what was gathered before isn't shown
    // to them.
    bind_review_owner(session, "riot:p", "tarnivel:u");
    EXPECT_TRUE(session.review.review.is_null());
    EXPECT_EQ(session.review.revision, 0);
}

}
}
