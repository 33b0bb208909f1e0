/*
 * Checks the talk in which a player makes, changes and deletes reminders. A helper keeps the
 * state, the list and a clock between requests: a sentence gets a ticket, the service's answer
 * comes back with it, and what follows is a preview to confirm, a question to answer or a refusal.
 * In a match a clear sentence is saved at once. The ids are taken from the last reply, so the
 * order of calls matters, and time passes only where a test moves the clock.
 */
#include "coach/reminders/authoring/authoring_turn.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/authoring/template_trials.hpp"
#include "coach/reminders/rules/rule_check.hpp"
#include "support/stored_reminders.hpp"

namespace tarnivel::coach {
namespace {

// A player who makes reminders, with the list that he has
class Player {
public:
    Json ask(std::string_view request) {
        const Json asked = parsed(request);
        // The turn gets a copy of the list, so the callback may replace the list while the turn
        // still reads its own.
        const AuthoringTurn turn{.request = asked,
                                 .session_key = session,
                                 .rules = std::make_shared<const Json>(rules),
                                 .now_ms = now_ms,
                                 .in_game = in_game,
                                 .match_runs = in_game};
        auto reply = run_reminder_authoring(state, turn, [&](const SharedRules& changed) -> Result<> {
            // The check comes first: a list that it refuses changes neither the rules nor the
            // count. An error comes back as a kind that begins with "failed".
            TRY(validate_reminder_rules(*changed));
            rules = *changed;
            ++saves;
            return {};
        });
        last = reply ? *reply : Json::object({{"kind", "failed: " + reply.error().text()}});
        return last;
    }
    // "none" stands for a reply that has no kind, as when a text isn't taken to be about
    // reminders.
    std::string kind(std::string_view request) { return std::string(ask(request)["kind"].as_text().value_or("none")); }

    // A sentence that the service reads, with its answer
    std::string read(std::string_view sentence, std::string_view answer) {
        // Two requests: the first gets a ticket for the sentence, the second hands it back with
        // the answer laid over it. Both overwrite the last reply, which ends as the second one.
        Json begin = Json::object({{"op", "reminders_parse_begin"}, {"text", sentence}});
        const Json ticket = ask(begin.to_text());
        Json preview = changed(Json::object({{"op", "reminders_parse_preview"}, {"ticket", ticket["ticket"]}}), answer);
        return kind(preview.to_text());
    }
    // Confirms the preview in the last reply, so if something else came in between, that preview
    // must be put back first. The changes are laid over the request and may replace even its
    // consent.
    std::string confirm(std::string_view changes = "{}") {
        const Json request = Json::object(
            {{"op", "reminders_confirm"}, {"previewId", last["previewId"]}, {"accept", true}, {"_clientDraft", true}});
        return kind(changed(request, changes).to_text());
    }
    std::string answer(std::string_view changes) {
        const Json request = Json::object({{"op", "reminders_answer"}, {"clarificationId", last["clarificationId"]}});
        return kind(changed(request, changes).to_text());
    }
    std::string message() const { return std::string(last["message"].as_text().value_or("")); }

    AuthoringState state;
    // One reminder is there from the start, so a new one is found at index 1.
    Json rules = Json::array({stored_rule("old", R"({"name": "旧的"})")}), last;
    std::string session = "1:7";
    std::uint64_t now_ms = 1'000'000;
    bool in_game = false;
    int saves = 0;
};

// The service's answer for a reminder at level six. It says that the reminder isn't for one match
// only, which a running match overrules.
constexpr const char* six =
    R"({"spec": {"schemaVersion": "coach_reminder_parse_v2", "kind": "composed",
        "spec": {"conditions": ["我到六级"], "operator": "and", "text": "Ward", "cooldown": 45, "sessionOnly": false}}})";
// The service gave no reading, so the program tries the sentence itself, and succeeds only with
// some.
constexpr const char* away = R"({"parseFailed": true})";

TEST(ReminderAuthoring, IsSeenBeforeItIsSaved) {
    Player player;
    EXPECT_EQ(player.kind(R"({"text": "创建提醒 我到六级提醒我检查位置；冷却两分钟"})"), "parse_needed");
    EXPECT_EQ(player.read("创建提醒 我到六级提醒我检查位置；冷却两分钟", away), "preview");
    EXPECT_EQ(player.saves, 0);
    // A wrong id leaves the preview waiting and sends it along, so the test can go back to it.
    EXPECT_EQ(player.kind(R"({"op": "reminders_confirm", "previewId": "other", "accept": true})"), "expired");
    EXPECT_EQ(player.last["pendingDialogue"]["kind"], Json("preview"));
    player.last = player.last["pendingDialogue"];
    // Consent must be the value true and not the word. The reply is a question, so the preview is
    // then fetched from the state.
    EXPECT_EQ(player.confirm(R"({"accept": "true"})"), "clarify");
    player.last = player.state.dialogue->payload;
    EXPECT_EQ(player.confirm(), "saved");
    ASSERT_EQ(player.rules.size(), 2u);
    EXPECT_EQ(std::as_const(player.rules)[1]["cooldownSec"], Json(120));

    // A confirmation heard again at once gets the same answer and saves nothing more; eight
    // seconds later it finds nothing to confirm.
    EXPECT_EQ(player.kind(R"({"text": "确认"})"), "saved") << "heard twice";
    EXPECT_EQ(player.saves, 1);
    player.now_ms += 8000;
    EXPECT_EQ(player.kind(R"({"text": "确认"})"), "expired");
    // The same sentence makes the same reminder, which is on the list already, so no preview
    // opens.
    EXPECT_EQ(player.read("我到六级提醒我检查位置；冷却两分钟", away), "unchanged");
    EXPECT_FALSE(player.state.dialogue);
}

TEST(ReminderAuthoring, SaveIsAnOrdinaryWordUnlessAPreviewWaits) {
    Player player;
    const auto says = [&](std::string_view word) {
        return player.kind(Json::object({{"text", word}, {"voiceAuthoring", player.in_game}}).to_text());
    };
    EXPECT_EQ(says("save"), "none");
    for (const char* word : {"Save.", "保存"}) {
        // The word is the reminder's text too, so the second round makes a different reminder and
        // isn't answered with "unchanged".
        player.read(fmt::format("Ward at six, {}", word), changed_at(parsed(six), "/spec/spec/text", word).to_text());
        EXPECT_EQ(says(word), "saved") << word;
        EXPECT_EQ(says(word), "saved") << "heard twice";
        player.now_ms += 8000;
        EXPECT_EQ(says(word), "none") << word;
    }
    EXPECT_EQ(player.saves, 2);

    player.read("Ward at six", six);
    player.in_game = true;
    EXPECT_EQ(says("save"), "none") << "said to friends";
    player.in_game = false;
    // Three minutes end the preview. The player hears so once, and after that the word is ordinary
    // again.
    player.now_ms += 180'000;
    EXPECT_EQ(says("save"), "expired") << "too late";
    EXPECT_EQ(says("save"), "none") << "nothing waits any more";

    // Deleting takes a plainer word than save: the preview stays open until he confirms.
    EXPECT_EQ(player.kind(R"({"text": "删除「旧的」"})"), "preview");
    EXPECT_EQ(says("save"), "none") << "nor does it delete";
    EXPECT_EQ(says("confirm"), "saved");

    player.now_ms += 8000;
    // The sentence doesn't say what to remind him of, so the next text fills that gap, even if it
    // is "save". Nothing is stored by it, and the count stays at three.
    EXPECT_EQ(player.read("我到六级提醒我", away), "clarify");
    EXPECT_EQ(player.answer(R"({"text": "save"})"), "parse_needed") << "it answers the question";
    EXPECT_EQ(player.saves, 3);
}

TEST(ReminderAuthoring, TakesWhatTheServiceSaysAsItComes) {
    Player player;
    // Lays changes over the inner spec, where the conditions and the text are; the outer one holds
    // the version and the kind.
    const auto composed = [](std::string_view changes) {
        return changed_at(parsed(six), "/spec/spec", changed(parsed(six)["spec"]["spec"], changes)).to_text();
    };
    // The service's text is shown as it came, even against the sentence, and the player sees it
    // before it is saved.
    EXPECT_EQ(player.read("Don't fight at six", composed(R"({"text": "Fight"})")), "preview");
    EXPECT_EQ(player.last["preview"]["rule"]["text"], Json("Fight"));
    // Conditions come as phrases and are turned into fields: 敌方射手阵亡 gives death, enemy and ADC.
    EXPECT_EQ(player.read("Ward when he's dead and she's dead",
                          composed(R"({"conditions": ["敌方射手阵亡", "敌方辅助阵亡"], "name": "Both"})")),
              "preview");
    EXPECT_EQ(player.last["preview"]["rule"]["conditions"], parsed(R"([
        {"kind": "death", "team": "enemy", "position": "ADC", "compare": "gte"},
        {"kind": "death", "team": "enemy", "position": "SUPPORT", "compare": "gte"}])"));

    EXPECT_EQ(player.read("Back when I have 1300 gold",
                          R"({"spec": {"schemaVersion": "coach_reminder_parse_v2", "kind": "not_reminder"}})"),
              "not_reminder");
    EXPECT_EQ(player.read("When he's angry", R"({"spec": {"schemaVersion": "coach_reminder_parse_v2", "kind": "clarify",
                  "reason": "self_check_failed", "message": "Nobody can see that."}})"),
              "clarify");
    EXPECT_EQ(player.message(), "Nobody can see that.");
    // With the service away the program asks again instead of guessing at 1.3k.
    EXPECT_EQ(player.read("back when I have 1.3k", away), "clarify") << "nor does it read for the service";
    EXPECT_EQ(player.message(), "暂时没有识别清楚，请明确条件后再试，或使用条件编辑。");
}

TEST(ReminderAuthoring, ANamedReminderIsChangedInEnglishToo) {
    Player player;
    EXPECT_EQ(player.read("Change \"Recall\" to remind me to ward at 6", six), "clarify") << "there is none";
    player.kind(R"({"text": "取消"})");
    EXPECT_EQ(player.read("Change \"旧的\" to remind me to ward at 6", six), "preview");
    EXPECT_EQ(player.confirm(), "saved");
    // Still one reminder: the named one was changed in its place.
    ASSERT_EQ(player.rules.size(), 1u);
    EXPECT_EQ(std::as_const(player.rules)[0]["text"], Json("Ward"));
}

TEST(ReminderAuthoring, WhatChangedElsewhereIsNotOverwritten) {
    Player player;
    player.read("Ward at six", six);
    const Json preview = player.last;
    // The list changes between the preview and its confirmation, and saving the older view would
    // undo that. So it is refused as a conflict, and a second try finds it expired.
    player.rules.push(stored_rule("new"));
    EXPECT_EQ(player.kind(R"({"text": "他到六级了吗？"})"), "none") << "a question is about something else";
    EXPECT_TRUE(player.state.dialogue);
    player.last = preview;
    EXPECT_EQ(player.confirm(), "conflict");
    EXPECT_EQ(player.saves, 0);
    EXPECT_EQ(player.confirm(), "expired");
}

TEST(ReminderAuthoring, CanBeChangedInThePreview) {
    struct Case {
        std::string_view changes, outcome;
    };
    // Text, cooldown and delay may be edited; switching it off, the id and branches may not. The
    // fifth case turns the draft into the reminder that is on the list already and is refused as
    // its duplicate, while an empty text fails as a reminder rather than as an edit.
    const Case cases[] = {
        {R"({"text": "Go", "cooldownSec": 20, "delaySec": 5})", "saved"},
        {R"({"enabled": false})", "failed: invalid_reminder_draft_edit"},
        {R"({"id": "other"})", "failed: invalid_reminder_draft_edit"},
        {R"({"branches": []})", "failed: invalid_reminder_draft_edit"},
        {R"({"text": "Ward now.", "cooldownSec": 30, "conditions": [{"kind": "at_time", "value": 300, "team": "my",
             "position": "self", "compare": "gte"}]})",
         "failed: reminder_target_duplicate"},
        {R"({"text": ""})", "failed: invalid_reminder"},
    };
    for (const Case& c : cases) {
        // A new player for each case, since a saved reminder leaves no preview for the next.
        Player player;
        player.read("Ward at six", six);
        const Json rule = changed(player.last["preview"]["rule"], c.changes);
        EXPECT_EQ(player.confirm(Json::object({{"editedRule", rule}}).to_text()), c.outcome) << c.changes;
        EXPECT_EQ(player.state.dialogue.has_value(), c.outcome != "saved") << "a refusal leaves the preview";
    }
}

TEST(ReminderAuthoring, AsksForNumbersThatAreMissing) {
    Player player;
    // The phrase has a gap, and the entry under "missing" tells which condition and field it
    // belongs to and the range, 15 to 300 seconds.
    constexpr const char* open = R"({"spec": {"schemaVersion": "coach_reminder_parse_v2", "kind": "clarify",
        "spec": {"conditions": ["对面打野已经{missing_a}秒没露头"], "operator": "and", "text": "Ward", "sessionOnly": false},
        "missing": [{"conditionIndex": 0, "field": "seconds", "unit": "秒", "min": 15, "max": 300, "suggestions": [60]}]}})";
    EXPECT_EQ(player.read("Ward when their jungler is gone for a while", open), "clarify");
    EXPECT_EQ(player.last["missing"][0]["suggestions"], parsed("[60, 90, 120]"));
    const Json question = player.last;
    // The key is the condition's index and the field. 10 is below 15, so the question comes again;
    // the test then goes back to the first one and gives 90.
    EXPECT_EQ(player.answer(R"({"values": {"0.seconds": 10}})"), "clarify");
    EXPECT_EQ(player.message(), "请填写有效范围内的数字，再继续核对。");
    player.last = question;
    EXPECT_EQ(player.answer(R"({"values": {"0.seconds": 90}})"), "preview");
    EXPECT_EQ(player.last["preview"]["sourceText"], Json("Ward when their jungler is gone for a while"));
    EXPECT_EQ(player.confirm(), "saved");
    EXPECT_EQ(std::as_const(player.rules)[1]["conditions"][0]["seconds"], Json(90));
}

TEST(ReminderAuthoring, GoesOnWithAnswers) {
    Player player;
    // Two conditions without an "and" or an "or", so it has to ask. The id of the choice must
    // match exactly: 01 is not 1, and 1 stands for "or".
    EXPECT_EQ(player.read("我到六级，我复活提醒我检查位置", away), "clarify");
    EXPECT_EQ(player.answer(R"({"choiceId": "01"})"), "clarify");
    EXPECT_EQ(player.answer(R"({"choiceId": "1"})"), "preview");
    EXPECT_EQ(player.last["preview"]["rule"]["op"], Json("or"));
    EXPECT_EQ(player.kind(R"({"text": "内容改为去中路"})"), "preview");
    EXPECT_EQ(player.last["preview"]["rule"]["text"], Json("去中路"));
    // A third condition brings back the question of all or any, even though the first two were
    // joined by "or". The answer keeps the text that was set before.
    EXPECT_EQ(player.kind(R"({"text": "再加条件 我方中单等级至少六级"})"), "clarify") << "all of them, or any?";
    EXPECT_EQ(player.kind(R"({"text": "全部满足"})"), "preview");
    EXPECT_EQ(player.last["preview"]["rule"]["text"], Json("去中路"));
    EXPECT_EQ(player.last["preview"]["rule"]["conditions"].size(), 3u);

    // Changing a named reminder is left to the service while a preview is open; after 取消 the
    // program previews the same sentence by itself.
    EXPECT_EQ(player.kind(R"({"text": "把「旧的」改成我到六级提醒我看小地图"})"), "parse_needed")
        << "another one is being made";
    player.ask(R"({"text": "取消"})");
    EXPECT_EQ(player.kind(R"({"text": "把「旧的」改成我到六级提醒我看小地图"})"), "preview");
    EXPECT_EQ(player.kind(R"({"text": "确认"})"), "saved");
    EXPECT_EQ(std::as_const(player.rules)[0]["text"], Json("看小地图"));
    EXPECT_EQ(player.kind(R"({"text": "删除「旧的」"})"), "preview");
    EXPECT_EQ(player.kind(R"({"text": "确认删除"})"), "saved");
    EXPECT_TRUE(player.rules.empty());
    EXPECT_EQ(player.kind(R"({"text": "take dragon?"})"), "none");
}

TEST(ReminderAuthoring, InAMatchASentenceIsEnough) {
    Player player;
    player.in_game = true;
    EXPECT_EQ(player.ask(R"({"text": "我到六级提醒我检查位置"})"),
              parsed(R"({"handled": false, "reminderClarification": true})"));
    // No preview in a match: it is saved at once, and for one match only although the answer said
    // otherwise.
    EXPECT_EQ(player.read("Ward at six", six), "saved");
    EXPECT_EQ(player.message(), "已添加本局提醒：我到六级 → Ward（冷却45秒）");
    EXPECT_EQ(player.last["receipt"]["timing"], Json("冷却45秒"));
    EXPECT_EQ(std::as_const(player.rules)[1]["sessionOnly"], Json(true));
    // A reminder from elsewhere now stands last. Three become two, and a second request changes
    // nothing though two are left, so taking back doesn't simply go down the list.
    player.rules.push(stored_rule("new"));
    EXPECT_EQ(player.kind(R"({"text": " Cancel the last reminder. "})"), "saved");
    EXPECT_EQ(player.rules.size(), 2u);
    EXPECT_EQ(player.kind(R"({"text": "cancel the last reminder"})"), "unchanged");

    EXPECT_EQ(player.read("我到六级提醒我检查位置", away), "saved") << "without the service";
    EXPECT_EQ(player.read("删除「旧的」", away), "unsupported");
    EXPECT_EQ(player.read("?", R"({"spec": {"schemaVersion": "coach_reminder_parse_v2", "kind": "not_reminder"}})"),
              "not_reminder");
}

TEST(ReminderAuthoring, BeforeAMatchNothingIsForOneAlone) {
    Player player;
    EXPECT_EQ(player.read("本局我到六级提醒我检查位置", away), "preview");
    // 本局 means this match, but none is running, so the rule doesn't get the field.
    EXPECT_FALSE(player.last["preview"]["rule"].contains("sessionOnly"));
    EXPECT_EQ(player.confirm(), "saved");
    EXPECT_EQ(player.message(), "提醒已保存。");
}

TEST(ReminderAuthoring, InAMatchHeHearsWhyNothingCameOfIt) {
    struct Case {
        std::string_view changes, reason;
    };
    // Each draft lacks something or can't be judged. In a match that ends with a reason and no
    // open question. Conditions are counted from one: 乱 is the second.
    const Case cases[] = {
        {R"({"conditions": ["我到六级", "我复活"], "operator": null})", "没说清是全部满足还是满足一个"},
        {R"({"text": ""})", "没说要提醒什么"},
        {R"({"conditions": ["我到六级", "乱"]})", "第2个条件没听明白"},
        {R"({"conditions": ["暂不支持：隐身"]})", "‘隐身’现在判断不了"},
        {R"({"conditions": ["对位装备经济差500金（领先或落后待确认）"]})", "要说领先还是落后"},
    };
    for (const Case& c : cases) {
        Player player;
        player.in_game = true;
        const Json answer = changed_at(parsed(six), "/spec/spec", changed(parsed(six)["spec"]["spec"], c.changes));
        EXPECT_EQ(player.read("said", answer.to_text()), "unsupported");
        EXPECT_EQ(player.last["failedDraft"]["reason"], Json(c.reason));
        EXPECT_FALSE(player.state.dialogue);
        EXPECT_EQ(player.saves, 0);
    }
}

TEST(ReminderAuthoring, TicketsAreForOneSentence) {
    Player player;
    const auto begin = [&](std::string_view text) {
        return std::string(
            player.ask(Json::object({{"op", "reminders_parse_begin"}, {"text", text}}).to_text())["ticket"]
                .as_text()
                .value_or("none"));
    };
    EXPECT_EQ(begin(" "), "none");
    EXPECT_EQ(begin(std::string(1201, 'a')), "none");
    const std::string first = begin("a");
    // Within eight seconds the same sentence is the same request: at 7999 ms the ticket is the old
    // one, at 8000 a new one, and the first no longer works.
    player.now_ms += 7999;
    EXPECT_EQ(begin("a"), first);
    player.now_ms += 1;
    const std::string second = begin("a");
    EXPECT_NE(second, first);
    const auto result = [&](const std::string& ticket, std::string_view more = "{}") {
        const Json request = changed(parsed(six), more);
        return player.kind(
            changed(request, Json::object({{"op", "reminders_parse_preview"}, {"ticket", ticket}}).to_text())
                .to_text());
    };
    EXPECT_EQ(result(first), "expired");
    // A busy service doesn't use up the ticket; a preview does, so the next try is expired.
    EXPECT_EQ(result(second, R"({"parseBusy": true})"), "parse_pending");
    EXPECT_EQ(result(second), "preview");
    EXPECT_EQ(result(second), "expired");
    EXPECT_GE(player.state.dialogue->expires_at_ms, player.now_ms + 60'000);

    // The ticket is 179'999 ms old when its answer comes, just under three minutes, and the
    // preview still gets its full minute.
    player.now_ms += 170'000;
    const std::string late = begin("b");
    player.now_ms += 179'999;
    EXPECT_EQ(result(late), "preview") << "an open preview takes no time from what follows";
    EXPECT_EQ(player.state.dialogue->expires_at_ms, player.now_ms + 60'000);
}

TEST(ReminderAuthoring, WhatIsBeingReadStaysUntilHeTakesItBack) {
    struct Case {
        std::string_view words;  // said meanwhile
        bool in_game;
        std::string_view answer, outcome;
        std::string_view heard = "{}", began = "{}";  // how these, and how the reminder
    };
    constexpr std::string_view overheard = R"({"overheard": true})";
    // Other talk leaves the reading alone, even a second reminder. The same sentence said again
    // makes it expire, as does other talk if the reading began as overheard. An overheard 算了
    // doesn't cancel a reminder that he asked for directly, but does cancel one that was overheard
    // itself.
    const Case cases[] = {
        {"who is winning?", true, "none", "saved"},      {"对面中单没闪", true, "none", "saved"},
        {"who is winning?", false, "none", "preview"},   {"我到七级提醒我回城", false, "parse_needed", "preview"},
        {"Ward at six.", true, "none", "expired"},       {"who is winning?", true, "none", "expired", "{}", overheard},
        {"Never mind.", true, "cancelled", "cancelled"}, {"算了。", false, "cancelled", "cancelled"},
        {"取消", false, "cancelled", "cancelled"},       {"Cancel the last reminder", true, "cancelled", "cancelled"},
        {"算了", true, "none", "saved", overheard},      {"算了", true, "cancelled", "cancelled", overheard, overheard},
    };
    for (const Case& c : cases) {
        Player player;
        player.in_game = c.in_game;
        // In a match one reminder is saved beforehand, so that "Cancel the last reminder" has
        // something that it must leave: it takes back the reading, and the size of the list stays.
        if (c.in_game) player.read("Recall at six", changed_at(parsed(six), "/spec/spec/text", "Recall").to_text());
        const std::size_t rules = player.rules.size();
        const Json begin = Json::object({{"op", "reminders_parse_begin"}, {"text", "Ward at six"}});
        const Json ticket = player.ask(changed(begin, c.began).to_text())["ticket"];
        EXPECT_EQ(player.kind(changed(Json::object({{"text", c.words}}), c.heard).to_text()), c.answer) << c.words;
        EXPECT_EQ(player.rules.size(), rules) << c.words;
        const Json result = Json::object({{"op", "reminders_parse_preview"}, {"ticket", ticket}});
        EXPECT_EQ(player.kind(changed(result, six).to_text()), c.outcome) << c.words;
        EXPECT_EQ(player.message().empty(), c.outcome == "cancelled") << "he has heard that";
    }
}

TEST(ReminderAuthoring, AnswersOfTheServiceAreChecked) {
    struct Case {
        std::string_view changes, kind;
    };
    // The changes go to the outer spec. Fields, kinds and combinations that don't fit are refused:
    // a question may come with a draft or with a reason, but not with both. In the last case
    // version and kind are nulled and the draft's fields stand directly in the outer spec, which
    // is accepted too.
    const Case cases[] = {
        {R"({"more": 1})", "unsupported"},
        {R"({"kind": "sing"})", "unsupported"},
        {R"({"missing": []})", "unsupported"},
        {R"({"draftDisposition": "replace_unsaved"})", "unsupported"},
        {R"({"kind": "clarify", "spec": null, "reason": "mixed_logic"})", "clarify"},
        {R"({"kind": "clarify", "reason": "mixed_logic"})", "unsupported"},
        {R"({"kind": "clarify"})", "clarify"},
        {R"({"kind": "cancel", "spec": null})", "cancelled"},
        {R"({"kind": "empty", "spec": null})", "empty"},
        {R"({"kind": "delete_last", "spec": null})", "unsupported"},
        {R"({"spec": {"conditions": 1}})", "clarify"},
        {R"({"spec": {"conditions": ["我到六级"], "text": "{reason}", "sessionOnly": false}})", "unsupported"},
        {R"({"schemaVersion": null, "kind": null, "spec": null, "conditions": ["我到六级"], "text": "Ward",
             "operator": "and", "sessionOnly": false})",
         "preview"},
    };
    for (const Case& c : cases) {
        Player player;
        const Json answer = Json::object({{"spec", changed(parsed(six)["spec"], c.changes)}});
        EXPECT_EQ(player.read("Ward", answer.to_text()), c.kind) << c.changes;
        EXPECT_EQ(player.saves, 0);
    }
}

// Several reminders in one text
Json branch(std::string_view condition, std::string_view changes = "{}") {
    // A branch has the shape of a single answer's spec, without the version. The changes go beside
    // its inner spec, not into it.
    Json made = parsed(R"({"kind": "composed", "spec": {"operator": "and", "text": "Ward", "sessionOnly": false}})");
    made.member("spec").set("conditions", Json::array({condition}));
    return changed(made, changes);
}
std::string branches(std::vector<Json> list, std::string_view changes = "{}") {
    const Json result = Json::object(
        {{"schemaVersion", "coach_reminder_parse_v4"}, {"kind", "branches"}, {"branches", std::move(list)}});
    return Json::object({{"spec", changed(result, changes)}}).to_text();
}

TEST(ReminderAuthoring, ListsWhatItCouldNotUnderstand) {
    Player player;
    // The second of three can't be read. The other two go on and it is listed with its reason, so
    // the player has to say that he accepts a part.
    EXPECT_EQ(player.read("two things", branches({branch("我到六级"), branch("乱"), branch("我复活")})), "preview");
    const Json rule = player.last["preview"]["rule"];
    EXPECT_EQ(rule["branches"].size(), 2u);
    EXPECT_EQ(rule["unsupportedBranches"][0]["reason"], Json("这个结果还有无法可靠判断或缺失的条件。"));
    EXPECT_EQ(player.confirm(), "failed: partial_reminder_confirmation_required");
    EXPECT_EQ(player.kind(R"({"text": "冷却改为一分钟"})"), "parse_needed")
        << "the program knows only the first of them";
    player.last = player.state.dialogue->payload;
    EXPECT_EQ(player.confirm(R"({"confirmPartial": true})"), "saved");

    // A single branch becomes an ordinary reminder, unless its timing has to be confirmed.
    // Declining in between closes the preview before the next sentence.
    EXPECT_EQ(player.read("one", branches({branch("我到七级")})), "preview");
    EXPECT_FALSE(player.last["preview"]["rule"].contains("branches"));
    player.confirm(R"({"accept": false})");
    EXPECT_EQ(player.read("one", branches({branch("我到七级")}, R"({"requiresTimingConfirmation": true})")), "preview");
    EXPECT_TRUE(player.last["preview"]["rule"].contains("branches"));
    player.confirm(R"({"accept": false})");
    // A list with nothing readable is refused, an empty one is asked about, and seven notes make
    // even a readable answer fail.
    EXPECT_EQ(player.read("none", branches({branch("乱")})), "unsupported");
    EXPECT_EQ(player.read("none", branches({})), "clarify");
    EXPECT_EQ(player.read("none", branches({branch("我到六级")}, R"({"notes": ["1", "2", "3", "4", "5", "6", "7"]})")),
              "unsupported");
    // A match takes no branches, not even a single one that would be an ordinary reminder before
    // it.
    player.in_game = true;
    EXPECT_EQ(player.read("one", branches({branch("我到七级")})), "unsupported");
}

TEST(ReminderAuthoring, TakesOverALesson) {
    Player player;
    const auto sentence = [](std::string_view text, int index, std::string_view more) {
        // Tells where in the text the lesson stands. Branches must follow the order of the text,
        // or the answer is refused, as at the end of the test.
        Json source = Json::object({{"target", "source"}, {"index", index}, {"span", text}, {"occurrence", 1}});
        Json made = branch("我到六级", more);
        made.set("sourceText", text);
        made.set("provenance", Json::array({source}));
        return made;
    };
    // What is said aloud and what is shown. The spoken words replace Ward as the first branch's
    // text; those of the second only say that the minimap is needed, so it is shown without
    // speech.
    const std::string told = R"({"spokenText": "先推线", "teachingSubtitle": "先推线再走"})",
                      shown = R"({"spokenText": "需要结合小地图", "teachingSubtitle": "看地图"})";
    ASSERT_EQ(
        player.read("中单：先推线。看地图。", branches({sentence("先推线", 0, told), sentence("看地图", 1, shown)},
                                                       R"({"championBook": {"ownChampion": "Ahri"}})")),
        "preview");
    const Json rule = player.last["preview"]["rule"];
    EXPECT_EQ(rule["championBook"], parsed(R"({"ownChampion": "Ahri"})"));
    EXPECT_EQ(rule["branches"][0]["text"], Json("先推线"));
    EXPECT_EQ(rule["branches"][0]["roles"], parsed(R"(["MID"])"));
    EXPECT_EQ(rule["branches"][1]["speak"], Json(false));
    EXPECT_EQ(rule["branches"][1]["teachingMuteReason"], Json("只有字幕，未安排口播"));
    EXPECT_EQ(player.read("先推线。看地图。", branches({sentence("看地图", 1, told), sentence("先推线", 0, told)})),
              "unsupported")
        << "not in the order of the text";
}

TEST(ReminderAuthoring, ATemplateIsTriedForAMatch) {
    Player player;
    const Json request = template_trial_request("本局试用「定时看地图」");
    ASSERT_EQ(request["op"], Json("reminders_template"));
    EXPECT_EQ(template_trial_request("本局试用，定时看地图。"), request) << "as it is heard";
    EXPECT_TRUE(template_trial_request("本局试用「没有」").is_null());
    // Starts the trial directly, with the reminders in force as a list of their own, and keeps the
    // offer as the last reply so that it can be confirmed.
    const auto start = [&](const Json& in_force) {
        const AuthoringTurn turn{request, player.session, std::make_shared<const Json>(player.rules), player.now_ms};
        return player.last = start_template_trial(player.state, turn, in_force, "s").value();
    };
    const Json offer = start(Json::array());
    EXPECT_EQ(offer["expiresAtMs"], Json(player.now_ms + 30'000));
    player.now_ms += 5000;
    // Asking again five seconds later gives the same offer with the same end, not a new half
    // minute.
    EXPECT_EQ(start(Json::array()), offer);
    // The trial was begun under "s", so ending the others leaves it open; the call with an empty
    // name below closes it.
    end_other_trials(player.state, "s");
    ASSERT_TRUE(player.state.dialogue);
    EXPECT_EQ(player.confirm(), "saved");
    // For one match only, even though the player isn't in one.
    EXPECT_EQ(std::as_const(player.rules)[1]["sessionOnly"], Json(true));
    EXPECT_EQ(start(player.rules)["kind"], Json("unchanged"));
    player.rules = Json::array();
    start(Json::array());
    end_other_trials(player.state, {});
    EXPECT_FALSE(player.state.dialogue);
}

}
}
