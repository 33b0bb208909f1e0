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
        const AuthoringTurn turn{.request = asked,
                                 .session_key = session,
                                 .rules = std::make_shared<const Json>(rules),
                                 .now_ms = now_ms,
                                 .in_game = in_game && !writes,
                                 .match_runs = in_game,
                                 .game_time = in_game ? std::optional(400.0) : std::nullopt};
        auto reply = run_reminder_authoring(state, turn, [&](const SharedRules& changed) -> Result<> {
            TRY(validate_reminder_rules(*changed));
            rules = *changed;
            ++saves;
            return {};
        });
        last = reply ? *reply : Json::object({{"kind", "failed: " + reply.error().text()}});
        return last;
    }
    std::string kind(std::string_view request) { return std::string(ask(request)["kind"].as_text().value_or("none")); }

    // A sentence that the service reads, with its answer
    std::string read(std::string_view sentence, std::string_view answer) {
        Json begin = Json::object({{"op", "reminders_parse_begin"}, {"text", sentence}});
        const Json ticket = ask(begin.to_text());
        Json preview = changed(Json::object({{"op", "reminders_parse_preview"}, {"ticket", ticket["ticket"]}}), answer);
        return kind(preview.to_text());
    }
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
    Json rules = Json::array({stored_rule("old", R"({"name": "旧的"})")}), last;
    std::string session = "1:7";
    std::uint64_t now_ms = 1'000'000;
    bool in_game = false, writes = false;
    int saves = 0;
};

constexpr const char* six =
    R"({"spec": {"schemaVersion": "coach_reminder_parse_v2", "kind": "composed",
        "spec": {"conditions": ["我到六级"], "operator": "and", "text": "Ward", "cooldown": 45, "sessionOnly": false}}})";
constexpr const char* away = R"({"parseFailed": true})";

TEST(ReminderAuthoring, IsSeenBeforeItIsSaved) {
    Player player;
    EXPECT_EQ(player.kind(R"({"text": "创建提醒 我到六级提醒我检查位置；冷却两分钟"})"), "parse_needed");
    EXPECT_EQ(player.read("创建提醒 我到六级提醒我检查位置；冷却两分钟", away), "preview");
    EXPECT_EQ(player.saves, 0);
    EXPECT_EQ(player.kind(R"({"op": "reminders_confirm", "previewId": "other", "accept": true})"), "expired");
    EXPECT_EQ(player.last["pendingDialogue"]["kind"], Json("preview"));
    player.last = player.last["pendingDialogue"];
    EXPECT_EQ(player.confirm(R"({"accept": "true"})"), "clarify");
    player.last = player.state.dialogue->payload;
    EXPECT_EQ(player.confirm(), "saved");
    ASSERT_EQ(player.rules.size(), 2u);
    EXPECT_EQ(std::as_const(player.rules)[1]["cooldownSec"], Json(120));

    EXPECT_EQ(player.kind(R"({"text": "确认"})"), "saved") << "heard twice";
    EXPECT_EQ(player.saves, 1);
    player.now_ms += 8000;
    EXPECT_EQ(player.kind(R"({"text": "确认"})"), "expired");
    EXPECT_EQ(player.read("我到六级提醒我检查位置；冷却两分钟", away), "unchanged");
    EXPECT_FALSE(player.state.dialogue);
}

TEST(ReminderAuthoring, ReadsThePlayersOwnWordsWithoutTheService) {
    Player player;
    const auto conditions = [&] { return std::as_const(player.last)["preview"]["rule"]["conditions"].to_text(); };
    EXPECT_EQ(player.kind(R"({"text": "back when i have 1.3k"})"), "parse_needed") << "without the word remind";
    EXPECT_EQ(player.read("back when i have 1.3k", away), "preview");
    EXPECT_TRUE(conditions().contains(R"("value":1300)")) << conditions();
    EXPECT_EQ(player.confirm(), "saved");

    EXPECT_EQ(player.read("对面打野没露头提醒我小心", away), "preview");
    EXPECT_TRUE(conditions().contains(R"("seconds":60)")) << conditions();
    EXPECT_EQ(player.kind(R"({"text": "Cancel"})"), "cancelled");

    EXPECT_EQ(player.read("打野死了提醒我换线", away), "clarify") << "whose?";
    EXPECT_EQ(std::as_const(player.last)["choices"][0]["label"], Json("对面"));
    EXPECT_EQ(player.answer(R"({"choiceId": "0"})"), "preview");
    EXPECT_TRUE(conditions().contains(R"("team":"enemy")")) << conditions();

    EXPECT_EQ(player.read("狗熊没闪提醒我上", away), "clarify") << "Flashes are known by role";
    EXPECT_EQ(player.answer(R"({"choiceId": "1"})"), "preview");
    EXPECT_TRUE(conditions().contains(R"("position":"JUNGLE")")) << conditions();
    EXPECT_EQ(player.read("阿狸没闪提醒我上", away), "preview") << "she plays mid";
    EXPECT_TRUE(conditions().contains(R"("position":"MID")")) << conditions();
    EXPECT_TRUE(conditions().contains(R"("championKey":"ahri")")) << "not every mid laner: " << conditions();

    EXPECT_EQ(player.read("at 14 remind me to swap lanes", away), "preview");
    EXPECT_TRUE(conditions().contains(R"("value":840)")) << conditions();

    EXPECT_EQ(player.read("我第一件装备出了提醒我打团", away), "preview");
    EXPECT_TRUE(conditions().contains(R"("category":"first_legendary")")) << conditions();
    EXPECT_EQ(player.kind(R"({"text": "when is dragon"})"), "none") << "a question is no answer";
    EXPECT_EQ(player.kind(R"({"text": "garen's getting dived, should i go help him"})"), "none");
    EXPECT_EQ(player.kind(R"({"text": "i've got 1300 gold and low health, stay or recall"})"), "none");
    EXPECT_EQ(player.kind(R"({"text": "对面ad没闪了吧"})"), "none");
    EXPECT_EQ(Player().kind(R"({"text": "enemy mid no flash"})"), "none") << "the coach is told so";

    EXPECT_EQ(player.read("remind me when my ult is up", away), "clarify");
    EXPECT_TRUE(player.message().contains("can't see")) << player.message();
    EXPECT_EQ(player.read("五分钟后提醒我插眼", away), "preview");
    EXPECT_TRUE(conditions().contains(R"("value":300)")) << conditions();
    EXPECT_TRUE(player.message().contains("没在对局里")) << "from when, without a match? " << player.message();
    EXPECT_EQ(player.read("when i kill my laner tell me to push", away), "preview");
    EXPECT_TRUE(player.message().contains("my laner")) << "what isn't held is told: " << player.message();
    EXPECT_EQ(player.read("每两分钟提醒我插眼，到二十分钟为止", away), "preview");
    EXPECT_TRUE(player.message().contains("二十分钟为止")) << player.message();
    EXPECT_EQ(player.kind(R"({"text": "cancel"})"), "cancelled");
    EXPECT_EQ(player.kind(R"({"text": "小龙什么时候刷"})"), "none");
}

TEST(ReminderAuthoring, TellsWhyHeGetsSomethingNear) {
    struct Case {
        const char *said, *told, *text, *condition;
    };
    const Case cases[] = {
        {"let me know when kayle is 16", "too late", "Kayle may be level 16", R"("value":1500)"},
        {"mundo lvl 11 group with him", "", "Group with him", R"("championKey":"drmundo")"},
        {"when i hit level 6 let me know", "", "You're level 6", R"("value":6)"},
    };
    for (const Case& c : cases) {
        Player player;
        ASSERT_EQ(player.read(c.said, away), "preview") << c.said;
        const Json rule = player.last["preview"]["rule"];
        EXPECT_EQ(player.message().contains('\n'), *c.told != 0) << player.message();
        EXPECT_TRUE(player.message().contains(c.told)) << player.message();
        EXPECT_EQ(rule["text"], Json(c.text));
        EXPECT_TRUE(rule["conditions"].to_text().contains(c.condition)) << rule["conditions"].to_text();
    }
    Player player;
    ASSERT_EQ(player.read("if the surrender vote comes up remind me to vote no", away), "clarify");
    EXPECT_TRUE(player.message().contains("Vote no")) << player.message();
    EXPECT_EQ(player.read("at 15 minutes", away), "preview") << player.message();
    EXPECT_FALSE(player.message().contains("can't see")) << player.message();
    EXPECT_EQ(player.last["preview"]["rule"]["conditions"][0]["kind"], Json("at_time"));
    player.in_game = true;
    EXPECT_EQ(player.read("let me know when kayle is 16", away), "unsupported") << "nobody asked him";
}

TEST(ReminderAuthoring, TakesWordsInPlaceOfButtons) {
    struct Case {
        const char *reminder, *answer, *condition;
    };
    const Case cases[] = {
        {"let me know when volibear burns flash", "jungle", R"("position":"JUNGLE")"},
        {"tell me to go baron when an inhibitor falls", "the enemy's", R"("team":"enemy")"},
        {"打野死了提醒我换线", "对面的", R"("team":"enemy")"},
        {"when i have enough gold remind me to recall", "1300 gold", R"("value":1300)"},
    };
    for (const Case& c : cases) {
        Player player;
        ASSERT_EQ(player.read(c.reminder, away), "clarify") << c.reminder;
        EXPECT_EQ(player.kind(Json::object({{"text", c.answer}}).to_text()), "preview") << c.answer;
        const std::string read = std::as_const(player.last)["preview"]["rule"]["conditions"].to_text();
        EXPECT_TRUE(read.contains(c.condition)) << c.answer << ": " << read;
        EXPECT_EQ(player.kind(R"({"text": "yes"})"), "saved") << c.reminder;
        EXPECT_EQ(player.saves, 1);
    }
    Player player;
    player.read("打野死了提醒我拿龙", away);
    EXPECT_EQ(player.kind(R"({"text": "no"})"), "cancelled");
}

TEST(ReminderAuthoring, WhatChangedElsewhereIsNotOverwritten) {
    Player player;
    player.read("Ward at six", six);
    const Json preview = player.last;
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
        Player player;
        player.read("Ward at six", six);
        const Json rule = changed(player.last["preview"]["rule"], c.changes);
        EXPECT_EQ(player.confirm(Json::object({{"editedRule", rule}}).to_text()), c.outcome) << c.changes;
        EXPECT_EQ(player.state.dialogue.has_value(), c.outcome != "saved") << "a refusal leaves the preview";
    }
}

TEST(ReminderAuthoring, AsksForNumbersThatNobodyCanGuess) {
    const auto open = [](std::string_view phrase, std::string_view slot) {
        return fmt::format(R"({{"spec": {{"schemaVersion": "coach_reminder_parse_v2", "kind": "clarify",
            "spec": {{"conditions": ["{}"], "operator": "and", "text": "Recall", "sessionOnly": false}},
            "missing": [{}]}}}})",
                           phrase, slot);
    };
    const std::string gold =
        open("我金币至少{missing_a}",
             R"({"conditionIndex": 0, "field": "value", "unit": "", "min": 0, "max": 10000, "suggestions": []})");
    Player player;
    EXPECT_EQ(player.read("Recall when I have enough gold", gold), "clarify");
    const Json question = player.last;
    EXPECT_EQ(player.answer(R"({"values": {"0.value": 10001}})"), "clarify");
    EXPECT_EQ(player.message(), "这个数字不行，请换一个。");
    player.last = question;
    EXPECT_EQ(player.answer(R"({"values": {"0.value": 1300}})"), "preview");
    EXPECT_EQ(player.last["preview"]["sourceText"], Json("Recall when I have enough gold"));
    EXPECT_EQ(player.confirm(), "saved");
    EXPECT_EQ(std::as_const(player.rules)[1]["conditions"][0]["value"], Json(1300));

    const std::string jungler = open(
        "对面打野已经{missing_a}秒没露头",
        R"({"conditionIndex": 0, "field": "seconds", "unit": "秒", "min": 15, "max": 300, "suggestions": [60, 90, 120]})");
    EXPECT_EQ(player.read("Recall when their jungler is gone for a while", jungler), "preview");
    EXPECT_EQ(player.last["preview"]["rule"]["conditions"][0]["seconds"], Json(60));
    player.in_game = true;
    EXPECT_EQ(player.read("Recall when their jungler is gone for a while", jungler), "saved");
    EXPECT_EQ(player.read("Recall when I have enough gold", gold), "unsupported") << "who plays isn't asked";
}

TEST(ReminderAuthoring, GoesOnWithAnswers) {
    Player player;
    const Json either =
        changed_at(parsed(six), "/spec/spec",
                   changed(parsed(six)["spec"]["spec"], R"({"conditions": ["我到六级", "我复活"], "operator": null})"));
    EXPECT_EQ(player.read("Ward at six, when I'm back", either.to_text()), "clarify");
    EXPECT_EQ(player.answer(R"({"choiceId": "01"})"), "clarify");
    EXPECT_EQ(player.answer(R"({"choiceId": "1"})"), "preview");
    EXPECT_EQ(player.last["preview"]["rule"]["op"], Json("or"));
    EXPECT_EQ(player.kind(R"({"text": "内容改为去中路"})"), "parse_needed");
    EXPECT_EQ(player.read("内容改为去中路", away), "preview");
    EXPECT_EQ(player.last["preview"]["rule"]["text"], Json("去中路"));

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
    EXPECT_EQ(player.read("Ward at six", six), "saved");
    EXPECT_EQ(player.message(), "已添加本局提醒：我到六级 → Ward（冷却45秒）");
    EXPECT_EQ(player.last["receipt"]["timing"], Json("冷却45秒"));
    EXPECT_EQ(std::as_const(player.rules)[1]["sessionOnly"], Json(true));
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
    EXPECT_EQ(player.read("this game remind me to ward at 3:00", away), "preview");
    EXPECT_TRUE(player.message().contains("以后每局都会提醒")) << player.message();
    EXPECT_FALSE(player.last["preview"]["rule"].contains("sessionOnly"));
    EXPECT_EQ(player.confirm(), "saved");
}

TEST(ReminderAuthoring, InAMatchHeCountsFromNow) {
    Player player;
    player.in_game = true;
    EXPECT_EQ(player.read("remind me in 2 minutes to gank top", away), "saved") << player.message();
    const Json& rule = std::as_const(player.rules)[1];
    EXPECT_EQ(rule["conditions"][0]["value"], Json(520));
    EXPECT_EQ(rule["sessionOnly"], Json(true));
    EXPECT_EQ(player.read("in half an hour remind me to stretch", away), "saved") << player.message();
    EXPECT_EQ(std::as_const(player.rules)[2]["conditions"][0]["value"], Json(2200));
    EXPECT_EQ(player.read("when zed hits 6 tell me to back off", away), "unsupported");
    EXPECT_TRUE(player.message().contains("too late")) << player.message();
    player.writes = true;
    EXPECT_EQ(player.read("remind me in 5 minutes to ward", away), "preview");
    EXPECT_FALSE(player.message().contains("Outside")) << player.message();
}

TEST(ReminderAuthoring, InAMatchHeHearsWhyNothingCameOfIt) {
    struct Case {
        std::string_view changes, reason;
    };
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
    EXPECT_EQ(result(second, R"({"parseBusy": true})"), "parse_pending");
    EXPECT_EQ(result(second), "preview");
    EXPECT_EQ(result(second), "expired");
    EXPECT_GE(player.state.dialogue->expires_at_ms, player.now_ms + 60'000);

    player.now_ms += 170'000;
    const std::string late = begin("b");
    player.now_ms += 179'999;
    EXPECT_EQ(result(late), "preview") << "an open preview takes no time from what follows";
    EXPECT_EQ(player.state.dialogue->expires_at_ms, player.now_ms + 60'000);
}

TEST(ReminderAuthoring, AnswersOfTheServiceAreChecked) {
    struct Case {
        std::string_view changes, kind;
    };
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
    EXPECT_EQ(player.read("two things", branches({branch("我到六级"), branch("乱"), branch("我复活")})), "preview");
    const Json rule = player.last["preview"]["rule"];
    EXPECT_EQ(rule["branches"].size(), 2u);
    EXPECT_EQ(rule["unsupportedBranches"][0]["reason"], Json("有的条件我看不准，或者没说全。"));
    EXPECT_EQ(player.confirm(), "failed: partial_reminder_confirmation_required");
    player.last = player.state.dialogue->payload;
    EXPECT_EQ(player.confirm(R"({"confirmPartial": true})"), "saved");

    EXPECT_EQ(player.read("one", branches({branch("我到七级")})), "preview");
    EXPECT_FALSE(player.last["preview"]["rule"].contains("branches"));
    player.confirm(R"({"accept": false})");
    EXPECT_EQ(player.read("one", branches({branch("我到七级")}, R"({"requiresTimingConfirmation": true})")), "preview");
    EXPECT_TRUE(player.last["preview"]["rule"].contains("branches"));
    player.confirm(R"({"accept": false})");
    EXPECT_EQ(player.read("none", branches({branch("乱")})), "unsupported");
    EXPECT_EQ(player.read("none", branches({})), "clarify");
    EXPECT_EQ(player.read("none", branches({branch("我到六级")}, R"({"notes": ["1", "2", "3", "4", "5", "6", "7"]})")),
              "unsupported");
    player.in_game = true;
    EXPECT_EQ(player.read("one", branches({branch("我到七级")})), "unsupported");
}

TEST(ReminderAuthoring, TakesOverALesson) {
    Player player;
    const auto sentence = [](std::string_view text, int index, std::string_view more) {
        Json source = Json::object({{"target", "source"}, {"index", index}, {"span", text}, {"occurrence", 1}});
        Json made = branch("我到六级", more);
        made.set("sourceText", text);
        made.set("provenance", Json::array({source}));
        return made;
    };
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
    EXPECT_TRUE(template_trial_request("本局试用「没有」").is_null());
    const auto start = [&](const Json& in_force) {
        const AuthoringTurn turn{request, player.session, std::make_shared<const Json>(player.rules), player.now_ms};
        return player.last = start_template_trial(player.state, turn, in_force, "s").value();
    };
    const Json offer = start(Json::array());
    EXPECT_EQ(offer["expiresAtMs"], Json(player.now_ms + 30'000));
    player.now_ms += 5000;
    EXPECT_EQ(start(Json::array()), offer);
    end_other_trials(player.state, "s");
    ASSERT_TRUE(player.state.dialogue);
    EXPECT_EQ(player.confirm(), "saved");
    EXPECT_EQ(std::as_const(player.rules)[1]["sessionOnly"], Json(true));
    EXPECT_EQ(start(player.rules)["kind"], Json("unchanged"));
    player.rules = Json::array();
    start(Json::array());
    end_other_trials(player.state, {});
    EXPECT_FALSE(player.state.dialogue);
}

}
}
