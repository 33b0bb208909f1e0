/*
 * Checks how a reminder request is read from a sentence, changed by later commands and completed
 * by answers. parse_local_request makes the request, and apply_edit_command and
 * apply_missing_answer change it in place and return whether the words fitted. The results are
 * flattened by summary, so one expected line covers the whole outcome, including fields that
 * should have stayed unset.
 */
#include "coach/reminders/authoring/reminder_request.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

// All that was understood, in one line
std::string summary(const std::optional<LocalReminderRequest>& request) {
    if (!request) return "none";
    // A question mark means that nobody has said whether all conditions or just one must hold. The
    // optional parts follow in a fixed order, whatever their order in the sentence, and issues
    // show only their keys.
    std::string text = fmt::format("{} [{}] {} '{}'", request->action, join(request->conditions, "|"),
                                   request->logic.value_or("?"), request->text);
    if (request->target_name) text += " of " + *request->target_name;
    if (request->name) text += " named " + *request->name;
    if (request->cooldown) text += fmt::format(" every {}", *request->cooldown);
    if (request->delay) text += fmt::format(" after {}", *request->delay);
    if (request->session_only) text += " once";
    for (const auto& [key, message] : request->issues) text += fmt::format(" !{}", key);
    return text;
}

TEST(ReminderRequest, IsReadFromASentence) {
    struct Case {
        std::string_view sentence, request;
    };
    // A comma between conditions, or a mix of "and" and "or", leaves the logic open. After the
    // text, a comma starts a setting only if one follows: a cooldown is split off, "and also Y"
    // stays in the text. A cooldown of 5000 seconds is dropped with an issue, while a delay of 601
    // is kept beside its issue. Quoted words are not searched for "and" or "remind me".
    const Case cases[] = {
        {"创建提醒 我方中单等级至少六级提醒我检查位置", "create [我方中单等级至少六级] and '检查位置'"},
        {"我到六级，提醒我检查位置", "create [我到六级] and '检查位置'"},
        {"我方中单六级并且敌方打野死亡提醒我抓上", "create [我方中单六级|敌方打野死亡] and '抓上'"},
        {"A或者B提醒我X", "create [A|B] or 'X'"},
        {"A，B提醒我X", "create [A|B] ? 'X'"},
        {"A并且B或者C提醒我X", "create [A|B|C] ? 'X'"},
        {"A提醒我X；冷却两分钟；延迟五秒；命名为「检查视野」", "create [A] and 'X' named 检查视野 every 120 after 5"},
        {"A提醒我X，冷却两分钟", "create [A] and 'X' every 120"},
        {"A提醒我X，还有Y", "create [A] and 'X，还有Y'"},
        {"A提醒我X；冷却五千秒", "create [A] and 'X' !cooldown"},
        {"A提醒我X；冷却3600秒", "create [A] and 'X' every 3600"},
        {"A提醒我X；延迟601秒", "create [A] and 'X' after 601 !delay"},
        {"A提醒我X；大声一点", "create [A] and 'X' !other"},
        {"A提醒我「B提醒我C」", "create [A] and 'B提醒我C'"},
        {"「A并且B」死亡提醒我X", "create [「A并且B」死亡] and 'X'"},
        {"A提醒我B提醒我C", "create [A] and 'B' !text"},
        {"删除「检查视野」", "delete [] and '' of 检查视野"},
        {"删除「检查视野」提醒", "delete [] and '' of 检查视野"},
        {"删除「检查视野」吧", "none"},
        {"删除提醒检查视野", "delete [] and ''"},
        {"删除检查视野", "none"},
        {"把「检查视野」改成我到六级提醒我检查位置", "update [我到六级] and '检查位置' of 检查视野"},
        {"把灯打开", "none"},
        {"提醒我检查位置", "none"},
        {"创建提醒 提醒我检查位置", "create [] and '检查位置'"},
        {"本局我到六级提醒我检查位置", "create [我到六级] and '检查位置' once"},
        {"本局怎么打", "none"},
        {"「没有结束提醒我X", "none"},
        {"", "none"},
    };
    for (const Case& c : cases) EXPECT_EQ(summary(parse_local_request(c.sentence)), c.request) << c.sentence;
}

TEST(ReminderRequest, IsChangedByCommands) {
    struct Case {
        std::string_view command, request;  // none: it is no command
    };
    // Adding a second condition reopens the logic, as no word joins the two. "Unlimited" sets the
    // cooldown to 0, but an explicit "every 0 seconds" raises an issue instead.
    const Case cases[] = {
        {"内容改为「去中路」", "create [我到六级] and '去中路'"},
        {"条件改为我到七级或者我到八级", "create [我到七级|我到八级] or 'X'"},
        {"再加一个条件我复活", "create [我到六级|我复活] ? 'X'"},
        {"改成任意满足", "create [我到六级] or 'X'"},
        {"改成不限次数", "create [我到六级] and 'X' every 0"},
        {"改成每 30 秒最多说一次", "create [我到六级] and 'X' every 30"},
        {"Change to at most once every 45 seconds", "create [我到六级] and 'X' every 45"},
        {"改成每 0 秒最多说一次", "create [我到六级] and 'X' !cooldown"},
        {"延迟改为五秒", "create [我到六级] and 'X' after 5"},
        {"名称改为「视野」", "create [我到六级] and 'X' named 视野"},
        {"今天天气不错", ""},
    };
    for (const Case& c : cases) {
        // Starts afresh for each command, as a command changes the request in place.
        auto request = parse_local_request("我到六级提醒我X");
        const std::string before = summary(request);
        EXPECT_EQ(apply_edit_command(*request, c.command), !c.request.empty()) << c.command;
        // A refused command must leave the request exactly as it was.
        EXPECT_EQ(summary(request), c.request.empty() ? before : c.request) << c.command;
    }
}

TEST(ReminderRequest, TakesAnswersThatFit) {
    using Kind = MissingSlot::Kind;
    struct Case {
        MissingSlot slot;
        std::string_view answer, request;  // none: it doesn't fit
    };
    // Condition slots count from zero: slot 1 replaces the unclear second condition, and slot 2 is
    // refused because there are only two. A question is not taken as the reminder's text. With two
    // candidates, "the third" points at nothing.
    const Case cases[] = {
        {{Kind::text}, "去中路", "create [我到六级|乱] ? '去中路'"},
        {{Kind::text}, "你说什么？", ""},
        {{Kind::text}, "", ""},
        {{Kind::condition_logic}, "任意满足", "create [我到六级|乱] or 'X'"},
        {{Kind::condition_logic}, "随便", ""},
        {{Kind::condition, 1}, "我复活", "create [我到六级|我复活] ? 'X'"},
        {{Kind::condition, 1}, "不知道", ""},
        {{Kind::condition, 2}, "我复活", ""},
        {{Kind::other}, "冷却两分钟", "create [我到六级|乱] ? 'X' every 120"},
        {{Kind::other}, "大声一点", ""},
        {{Kind::target}, "「视野」", "create [我到六级|乱] ? 'X' of 视野"},
        {{Kind::target, 0, {"a", "b"}}, "第3条", ""},
    };
    for (const Case& c : cases) {
        auto request = parse_local_request("我到六级，乱提醒我X");
        const std::string before = summary(request);
        EXPECT_EQ(apply_missing_answer(*request, c.slot, c.answer), !c.request.empty()) << c.answer;
        EXPECT_EQ(summary(request), c.request.empty() ? before : c.request) << c.answer;
    }
    // Starts without a sentence, to show that answers can also fill an empty request.
    LocalReminderRequest request;
    EXPECT_TRUE(apply_missing_answer(request, {Kind::target, 0, {"a", "b"}}, "第二条"));
    // Spoken numbers count from one, so "the second" picks index 1 of the candidates.
    EXPECT_EQ(request.chosen_target, "b");
    // Slot 0 is accepted although there is no condition yet to replace.
    EXPECT_TRUE(apply_missing_answer(request, {Kind::condition}, "我到六级"));
}

}
}
