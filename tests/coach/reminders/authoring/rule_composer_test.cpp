/*
 * Checks the way from a request to a rule, and the questions asked when something doesn't add up.
 * compose_rule_change returns either one clarification or a change with the rule and the full new
 * list. The later tests cover readings that arrive as JSON: parse_rule_reading takes or refuses
 * them, normalize_provenance filters their source words, and probe_missing_slots and
 * fill_numeric_slots handle numbers that were left open.
 */
#include "coach/reminders/authoring/rule_composer.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/authoring/missing_numbers.hpp"
#include "coach/reminders/authoring/parsed_request.hpp"
#include "support/stored_reminders.hpp"

namespace tarnivel::coach {
namespace {

// Throws when the sentence isn't a request at all, so a mistyped test sentence can't pass
// unnoticed.
LocalReminderRequest request(std::string_view sentence) { return parse_local_request(sentence).value(); }
// Two rules share a name on purpose, so that naming it is ambiguous; the third name is unique.
const Json stored = Json::array({stored_rule("a", R"({"name": "视野", "enabled": false, "sessionOnly": true})"),
                                 stored_rule("b", R"({"name": "视野"})"), stored_rule("c", R"({"name": "小龙"})")});

// The question, or the rule that was made
std::string outcome(const LocalReminderRequest& asked, const Json& rules = stored) {
    const auto made = compose_rule_change(asked, rules, "new");
    // A question gives its message and a rule gives its JSON, which begins with a brace. The
    // tables below tell the two apart by that.
    if (const auto* question = std::get_if<Clarification>(&made)) return question->message;
    return std::get<RuleChange>(made).rule.to_text();
}

TEST(RuleComposer, MakesARule) {
    // The condition is said twice but must appear once in the rule. No name was given, so the text
    // serves as the name, and two minutes become 120 seconds.
    const auto made = std::get<RuleChange>(compose_rule_change(
        request("我方中单等级至少六级并且我方中单等级至少六级提醒我检查位置；冷却两分钟"), stored, "new"));
    EXPECT_EQ(made.rule, parsed(R"({"id": "new", "enabled": true, "text": "检查位置", "name": "检查位置", "op": "and",
        "cooldownSec": 120, "delaySec": 0, "conditions": [{"kind": "stat", "metric": "level", "team": "my",
        "position": "MID", "compare": "gte", "value": 6}]})"));
    // A new rule goes to the end, after the three stored ones.
    ASSERT_EQ(made.rules.size(), 4u);
    EXPECT_EQ(made.rules[3], made.rule);

    const auto changed_rule =
        std::get<RuleChange>(compose_rule_change(request("把「小龙」改成我到六级提醒我检查位置"), stored, "new"));
    // A change keeps the rule's place, id and name; the id "new" is not used for it.
    EXPECT_EQ(changed_rule.rules[2], changed_rule.rule);
    EXPECT_EQ(changed_rule.rule["id"], Json("c"));
    EXPECT_EQ(changed_rule.rule["name"], Json("小龙"));

    const auto removed = std::get<RuleChange>(compose_rule_change(request("删除「小龙」"), stored, ""));
    // A deletion still returns the rule that was removed, beside the list without it.
    EXPECT_EQ(removed.rule["id"], Json("c"));
    EXPECT_EQ(removed.rules.size(), 2u);
}

TEST(RuleComposer, WhatIsSaidReplacesAllThatAReminderWas) {
    // Carries branches and imported extras that a plain sentence can't express. Changing it must
    // give the same rule as changing a plain one with the same id and name, so none of them may
    // linger.
    Json lesson = stored_rule("l", R"({"name": "两件事", "championBook": {}, "teachingOrigin": "imported"})");
    lesson.set("branches", Json::array({stored_rule("l1"), stored_rule("l2")}));
    lesson.set("unsupportedBranches", parsed(R"([{"id": "u", "sourceText": "乱", "reason": "乱"}])"));
    EXPECT_EQ(outcome(request("把「两件事」改成我到六级提醒我检查位置"), Json::array({lesson})),
              outcome(request("把「两件事」改成我到六级提醒我检查位置"),
                      Json::array({stored_rule("l", R"({"name": "两件事"})")})));
}

TEST(RuleComposer, AsksOneThingAtATime) {
    // Exactly as many conditions as one reminder may have; the table adds a seventh.
    const std::string six = "我到1级并且我到2级并且我到3级并且我到4级并且我到5级并且我到6级";
    struct Case {
        std::string sentence, beginning;
    };
    // Several rows have more than one problem and pin down which is asked first. A bad cooldown
    // comes before the unclear condition, and so does a text of 201 characters, while 200 still
    // pass. Open logic also comes before an unclear condition. A row that expects a brace must
    // give a rule.
    const Case cases[] = {
        {"删除「大龙」", "没有找到这条提醒"},
        {"删除「视野」", "找到多条同名提醒"},
        {"乱提醒我；冷却五千秒；乱", "冷却请写0到3600秒"},
        {"对位装备经济差500金（领先或落后待确认）提醒我", "这次经济差要按领先还是落后"},
        {"创建提醒 我到六级", "达到条件后，要提醒你什么"},
        {"乱提醒我" + std::string(201, 'a'), "达到条件后，要提醒你什么"},
        {"我到六级提醒我" + std::string(200, 'a'), "{"},
        {six + "提醒我X", "{"},
        {six + "并且乱提醒我X", "一条提醒最多6个条件"},
        {"乱，我到六级提醒我X", "这些条件要全部满足"},
        {"我到六级并且乱提醒我X", "第2个条件还不明确"},
        {"每隔五秒提醒我X", "第1个条件超出范围"},
        {"对局时间不到10分钟提醒我X", "“前几分钟”只能限定时间范围"},
    };
    for (const Case& c : cases) EXPECT_TRUE(outcome(request(c.sentence)).starts_with(c.beginning)) << c.sentence;

    const auto same_name = std::get<Clarification>(compose_rule_change(request("删除「视野」"), stored, ""));
    EXPECT_EQ(same_name.missing.candidates, (std::vector<std::string>{"a", "b"}));
    EXPECT_EQ(same_name.choices[1].label, "第2条：Ward now.");
    auto chosen = request("删除「视野」");
    // The reply behind a button is fed back as if he had said it, so it has to be words that
    // apply_missing_answer understands. Here it picks the second candidate, "b".
    EXPECT_TRUE(apply_missing_answer(chosen, same_name.missing, same_name.choices[1].reply));
    EXPECT_EQ(std::get<RuleChange>(compose_rule_change(chosen, stored, "")).rule["id"], Json("b"));

    const auto bottom = std::get<Clarification>(compose_rule_change(request("敌方下路死亡提醒我X"), stored, "new"));
    auto answered = request("敌方下路死亡提醒我X");
    // The bottom lane holds two players, so the side alone doesn't say who is meant. The second
    // choice must lead to the support.
    ASSERT_EQ(bottom.choices.size(), 2u);
    EXPECT_TRUE(apply_missing_answer(answered, bottom.missing, bottom.choices[1].reply));
    EXPECT_TRUE(outcome(answered).contains("SUPPORT"));
}

TEST(RuleComposer, ALightNeedsNoWords) {
    LocalReminderRequest light = request("创建提醒 我到六级");
    light.light = parsed(R"({"color": "red"})");
    // A light alone doesn't excuse a missing text: as long as the reminder speaks, the question
    // comes.
    EXPECT_TRUE(outcome(light).starts_with("达到条件后"));
    // With speech off, the empty text is accepted and the rule gets a standard wording.
    light.speak = false;
    EXPECT_TRUE(outcome(light).contains("亮灯提醒"));
}

// A valid reading that the rows below alter, so a refusal can be traced to the one change.
const Json reading = parsed(R"({"conditions": ["我到六级"], "text": "Ward", "sessionOnly": false})");

TEST(ParsedRequest, IsTakenAsAWholeOrNotAtAll) {
    struct Case {
        std::string changes;
        bool is_taken;
    };
    const std::string phrase(240, 'a');
    // A single bad field refuses the whole reading. The bounds are tried from both sides: a
    // cooldown of 3600 passes and 3601 doesn't, a phrase of 240 characters passes and 241 doesn't.
    // Unknown keys, fractions, an upper-case operator and a null where a boolean belongs are
    // refused too.
    const Case cases[] = {
        {"{}", true},
        {R"({"sessionOnly": null})", false},
        {R"({"speak": false, "operator": "or", "cooldown": 3600, "delay": 0, "maxPerGame": 20})", true},
        {R"({"cooldown": 3601})", false},
        {R"({"cooldown": 30.5})", false},
        {R"({"operator": "AND"})", false},
        {R"({"name": ""})", false},
        {R"({"id": "a"})", false},
        {R"({"maxPerGame": 0})", false},
        {R"({"light": {"color": "red"}, "sound": "ding"})", true},
        {R"({"light": {"color": "blue"}})", false},
        {R"({"light": {"color": "red", "holdSec": 2}})", false},
        {R"({"light": {"color": "red", "more": 1}})", false},
        {R"({"sound": "dong"})", false},
        {fmt::format(R"({{"conditions": ["{}"]}})", phrase), true},
        {fmt::format(R"({{"conditions": ["{}a"]}})", phrase), false},
        {R"({"conditions": ["", "", "", "", "", "", ""]})", false},
    };
    for (const Case& c : cases)
        EXPECT_EQ(parse_rule_reading(changed(reading, c.changes)).has_value(), c.is_taken) << c.changes;
    EXPECT_FALSE(parse_rule_reading({}));
}

TEST(ParsedRequest, NamesTheWordsThatItComesFrom) {
    const auto kept = [](std::string_view entries) {
        // The 2 is the number of conditions, so index 1 is the last that can be named.
        return normalize_provenance(parsed(entries), "哈哈哈 ward", 2).size();
    };
    EXPECT_EQ(kept(R"([{"target": "condition", "index": 1, "span": "ward"}])"), 1u);
    EXPECT_EQ(kept(R"([{"target": "condition", "index": 2, "span": "ward"}])"), 0u);
    EXPECT_EQ(kept(R"([{"target": "light", "index": 1, "span": "ward"}])"), 0u);
    EXPECT_EQ(kept(R"([{"target": "speech", "index": 0, "span": "哈哈"}])"), 0u);
    // The span fits at two overlapping places in the three characters. Without an occurrence it is
    // ambiguous and dropped; the second exists, a third doesn't.
    EXPECT_EQ(kept(R"([{"target": "speech", "index": 0, "span": "哈哈", "occurrence": 2}])"), 1u);
    EXPECT_EQ(kept(R"([{"target": "speech", "index": 0, "span": "哈哈", "occurrence": 3}])"), 0u);
    // Both spans are in the text, but the same target and index may be claimed only once.
    EXPECT_EQ(kept(R"([{"target": "speech", "index": 0, "span": "w"}, {"target": "speech", "index": 0, "span": "a"}])"),
              1u);
    // The ninth entry would be valid by itself, yet it doesn't count, even though the eight before
    // it are empty.
    EXPECT_EQ(kept("[{}, {}, {}, {}, {}, {}, {}, {}, {\"target\": \"speech\", \"index\": 0, \"span\": \"w\"}]"), 0u);
}

TEST(ParsedRequest, KnowsWhomATextSpeaksTo) {
    // Both kinds of colon work, and a champion may follow the role, but other words after it spoil
    // the match. A side alone is no role. An empty role means that none is found.
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"上单阿狸：小心", "TOP"}, {"打野: 去上路", "JUNGLE"},          {"敌方：小心", ""},
        {"上单随便谁：小心", ""},  {"老师（打野）：来", "JUNGLE"},      {"什么？上单：小心", ""},
        {"没有冒号", ""},          {"a234567890123456789012345：x", ""}};
    for (const auto& [text, role] : cases) EXPECT_EQ(addressed_role_from_prefix(text).value_or(""), role) << text;

    // Watching out for a counter-gank and going for one are opposites, even when the first is only
    // described. If one text has nothing to do with it, there is no conflict.
    EXPECT_TRUE(counter_gank_polarity_differs("小心反蹲", "去反蹲"));
    EXPECT_FALSE(counter_gank_polarity_differs("上路反蹲", "去反蹲"));
    EXPECT_TRUE(counter_gank_polarity_differs("抓上路，防对面来人", "去反蹲"));
    EXPECT_FALSE(counter_gank_polarity_differs("小心反蹲", "去上路"));
}

// The placeholder marks where the number goes; the slot below gives its field, unit and bounds.
const Json unseen = parsed(R"({"conditions": ["对面打野已经{missing_a}秒没露头"], "text": "Ward", "operator": "and",
                               "sessionOnly": false})");
const Json seconds = parsed(R"({"conditionIndex": 0, "field": "seconds", "unit": "秒", "min": 15, "max": 300,
                                "suggestions": [60]})");

TEST(MissingNumbers, AreFilledInWithinTheirBounds) {
    const LocalReminderRequest draft = parse_rule_reading(unseen).value();
    const auto open = probe_missing_slots(draft, Json::array({seconds}));
    ASSERT_TRUE(open);
    // The rule can be built before the number is known, but its field stays null until then.
    EXPECT_TRUE(open->rule["conditions"][0]["seconds"].is_null());
    // The single suggestion is extended to three, which all lie within 15 to 300.
    EXPECT_EQ(open->slots[0]["suggestions"], parsed("[60, 90, 120]"));
    struct Case {
        std::string_view values, phrase;  // none: refused
    };
    // 90.0 counts as whole and is written as 90. A value under the minimum of 15, a number in
    // quotes, a missing value or one for a slot that doesn't exist is refused, the last even
    // though the other value is good.
    const Case cases[] = {{R"({"0.seconds": 120})", "对面打野已经120秒没露头"},
                          {R"({"0.seconds": 90.0})", "对面打野已经90秒没露头"},
                          {R"({"0.seconds": 30.5})", ""},
                          {R"({"0.seconds": 10})", ""},
                          {R"({"0.seconds": "90"})", ""},
                          {R"({"0.seconds": 90, "1.seconds": 90})", ""},
                          {"{}", ""}};
    for (const Case& c : cases) {
        const auto filled = fill_numeric_slots(draft, *open, parsed(c.values));
        EXPECT_EQ(filled ? filled->conditions[0] : "", c.phrase) << c.values;
    }
}

TEST(MissingNumbers, MustFitTheConditions) {
    const LocalReminderRequest draft = parse_rule_reading(unseen).value();
    const auto is_taken = [&](const Json& slots) { return probe_missing_slots(draft, slots).has_value(); };
    EXPECT_FALSE(is_taken(Json::array()));
    EXPECT_FALSE(is_taken(Json::array({seconds, seconds})));
    // The description must agree with the condition itself: raising the minimum to 30 is refused
    // although 60 would still fit. Bounds must be written as integers, suggestions must lie within
    // them and be at most three.
    for (const char* changes :
         {R"({"min": 30})", R"({"min": 15.0})", R"({"suggestions": [60, 60, 60, 60]})", R"({"suggestions": [10]})",
          R"({"field": "value"})", R"({"conditionIndex": 1})", R"({"more": 1})", R"({"suggestions": null})"})
        EXPECT_FALSE(is_taken(Json::array({changed(seconds, changes)}))) << changes;
    LocalReminderRequest twice = draft;
    // Two placeholders can't share one slot, whether they repeat a name or, as below, have
    // different ones.
    twice.conditions[0] += "{missing_a}";
    EXPECT_FALSE(probe_missing_slots(twice, Json::array({seconds})));
    twice.conditions[0] = draft.conditions[0] + "{missing_b}";
    EXPECT_FALSE(probe_missing_slots(twice, Json::array({seconds})));
}

}
}
