/*
 * Plays ten thousand conversations with damaged words through the authoring code and demands that
 * whatever it wants to save passes validate_reminder_rules. One AuthoringState lasts through all
 * rounds. A round sends plain text, then begins a parse, hands in a damaged service answer or a
 * failure, and confirms. The ticket of the begin reply goes into the preview request and the
 * previewId of the preview reply into the confirmation, so the turns must keep this order. A
 * refused turn is no failure: it gives an empty Json and the round goes on.
 */
#include <gtest/gtest.h>
#include <random>
#include "coach/reminders/authoring/authoring_turn.hpp"
#include "coach/reminders/phrases/condition_phrases.hpp"
#include "coach/reminders/rules/rule_check.hpp"
#include "support/stored_reminders.hpp"

// Speech recognition and the service can say anything.
namespace tarnivel::coach {
namespace {

class Mangler {
public:
    // Some words missing, twice, in another place or from another text
    std::string mangle(std::string_view text) {
        std::vector<char32_t> letters = characters(text);
        // Makes one to three changes, with deleting, inserting and swapping equally likely: a
        // third delete, and half of the rest insert. The position is drawn anew each time, as
        // erase and insert invalidate iterators.
        for (int changes = 1 + pick(3); changes > 0 && !letters.empty(); --changes) {
            const auto at = letters.begin() + pick(letters.size());
            if (pick(3) == 0)
                letters.erase(at);
            else if (pick(2) == 0)
                letters.insert(at, strange[static_cast<std::size_t>(pick(strange.size()))]);
            else
                std::swap(*at, letters[static_cast<std::size_t>(pick(letters.size()))]);
        }
        std::string made;
        for (const char32_t letter : letters) append_character(made, letter);
        // One text in ten loses its last fifth, counted in bytes: 12 bytes become 10, and fewer
        // than 5 stay whole.
        if (pick(10) == 0) made.resize(made.size() - made.size() / 5);  // perhaps inside a letter
        return made;
    }
    // Builds a new Json and leaves its argument whole, so damage doesn't pile up in the answers
    // from round to round. Keys stay as they are, but one member in twenty is dropped. An array
    // item in eight gets zero to two copies, each damaged on its own.
    Json mangle(const Json& value) {
        if (value.is_text()) return pick(4) == 0 ? Json(mangle(*value.as_text())) : value;
        if (value.is_array()) {
            Json::Items items;
            for (const Json& item : value.items())
                for (int times = pick(8) == 0 ? pick(3) : 1; times > 0; --times) items.push_back(mangle(item));
            return items;
        }
        if (!value.is_object()) return pick(8) == 0 ? Json(pick(1000) - 500) : value;
        Json object = Json::object();
        for (const auto& [key, member] : value.members())
            if (pick(20) != 0) object.set(key, mangle(member));
        return object;
    }
    // Gives 0 to most - 1. A most of zero would divide by zero, so letters must not be empty here.
    int pick(std::size_t most) { return static_cast<int>(random_() % most); }

private:
    const std::u32string strange = U"一十百0９9「」“”\"（）；，,提醒我级秒分{}a\u0000\U0001F600并且或";
    // With a fixed seed the same damage comes in each run; another call to pick shifts all later
    // draws.
    std::mt19937 random_{7};
};

constexpr std::string_view sentences[] = {
    "创建提醒 我方中单等级至少六级提醒我检查位置；冷却两分钟；延迟五秒；命名为「检查视野」",
    "我到六级并且对面打野已经90秒没露头提醒我「插眼」，冷却一百二十秒",
    "把「旧的」改成每隔两分钟提醒我看小地图",
    "敌方「阿狸」10秒内复活或者算上10秒内复活的，对方人数比我方多提醒我小心",
    "内容改为“去中路”",
    "条件改为我方上单和中单的补刀总和领先敌方上单和中单至少20刀",
};

TEST(StrangeWords, GiveNothingOrARuleThatCanBeKept) {
    Mangler mangler;
    const Json answers[] = {
        parsed(R"({"schemaVersion": "coach_reminder_parse_v2", "kind": "composed", "provenance": [{"target": "speech",
            "index": 0, "span": "提醒"}], "spec": {"conditions": ["我到六级", "小龙刷新前30秒"], "operator": "and",
            "text": "Ward", "cooldown": 45, "sessionOnly": false, "light": {"color": "red"}, "speak": true}})"),
        parsed(R"({"schemaVersion": "coach_reminder_parse_v2", "kind": "clarify", "spec": {"conditions":
            ["对面打野已经{missing_a}秒没露头"], "operator": "and", "text": "Ward", "sessionOnly": false}, "missing":
            [{"conditionIndex": 0, "field": "seconds", "unit": "秒", "min": 15, "max": 300, "suggestions": [60]}]})"),
        parsed(R"({"schemaVersion": "coach_reminder_parse_v4", "kind": "branches", "notes": ["a"], "branches": [
            {"kind": "composed", "spec": {"conditions": ["我到六级"], "operator": "and", "text": "Ward",
             "sessionOnly": false}, "spokenText": "插眼", "teachingSubtitle": "插眼", "sourceText": "提醒",
             "provenance": [{"target": "source", "index": 0, "span": "提醒", "occurrence": 1}]},
            {"kind": "composed", "spec": {"conditions": ["我复活"], "operator": "or", "text": "Go",
             "sessionOnly": false, "conditionLogic": {"any": [[0]]}}, "sourceText": "我"}]})")};
    const auto rules = std::make_shared<const Json>(Json::array({stored_rule("old", R"({"name": "旧的"})")}));
    AuthoringState state;
    std::uint64_t now_ms = 1'000'000, saved = 0;
    // Ten seconds pass before each turn, so the fifth field of the turn alternates unless the
    // clock also moves elsewhere: 1,010,000 gives false, 1,020,000 gives true.
    const auto take = [&](const Json& request) {
        now_ms += 10'000;
        const AuthoringTurn turn{request, "1:7", rules, now_ms, now_ms % 20'000 == 0, true};
        const auto reply = run_reminder_authoring(state, turn, [&](const SharedRules& made) {
            // The new rules are checked and counted but not kept, so each turn starts from the one
            // stored rule.
            EXPECT_TRUE(validate_reminder_rules(*made)) << made->to_text();
            ++saved;
            return Result<>();
        });
        return reply.value_or(Json());
    };
    for (int i = 0; i < 10'000; ++i) {
        const std::string sentence = mangler.mangle(sentences[mangler.pick(std::size(sentences))]);
        parse_condition_phrase(sentence);
        take(Json::object({{"text", sentence}}));
        // Without the extra ten seconds the begin turn is of the other kind than the text turn,
        // with them of the same kind.
        now_ms += 10'000 * static_cast<std::uint64_t>(mangler.pick(2));
        Json result = Json::object({{"op", "reminders_parse_preview"}});
        result.set("ticket", take(Json::object({{"op", "reminders_parse_begin"}, {"text", sentence}}))["ticket"]);
        now_ms += 10'000;  // the same kind of turn again
        if (mangler.pick(3) == 0)
            result.set("parseFailed", true);
        else
            result.set("spec", mangler.mangle(answers[mangler.pick(std::size(answers))]));
        const Json reply = take(result);
        take(Json::object({{"op", "reminders_confirm"},
                           {"previewId", reply["previewId"]},
                           {"accept", true},
                           {"confirmPartial", true}}));
    }
    // If everything were refused, the check in the callback would never run and the test would
    // pass without testing anything.
    EXPECT_GT(saved, 100u) << "most of them were worth nothing";
}

}
}
