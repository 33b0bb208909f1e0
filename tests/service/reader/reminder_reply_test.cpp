/*
 * Checks what comes back when a player says in English or Chinese what he wants to be reminded of.
 * Most tests send a sentence through reply(), which asks reply_to_reminder, and let made_of()
 * flatten the conditions and text into one string to compare. Conditions come out as Chinese
 * phrases even for English sentences, so the expected strings mix both. The mode, "settings" or
 * "in_game", and the match sent along change the answer to the same words. The last two tests
 * build their requests themselves, as they send an unfinished or unsaved draft as context.
 */
#include "service/reader/reminders/reminder_reply.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "coach/reminders/phrases/condition_phrases.hpp"
#include "coach/reminders/rules/condition_checks.hpp"
#include "service/learning/known.hpp"
#include "support/parsed.hpp"

namespace tarnivel::reader {
namespace {

// A failed reply becomes a null Json here, so a test then fails on its comparison and still names
// the sentence.
Json reply(std::string_view said, std::string_view mode = "settings", const Json& match = {}) {
    return reply_to_reminder(
               Json::object({{"text", said}, {"mode", mode}, {"match", match}, {"multiResultEnabled", true}}))
        .value_or(Json());
}
// Of several branches, this looks at the first. The result refers into the reply, so a temporary
// reply may be used within one expression, but a loop over its items needs a reply with a name.
const Json& spec_of(const Json& reply) {
    return reply["branches"].is_array() ? reply["branches"][0]["spec"] : reply["spec"];
}

// "PHRASE, PHRASE: TEXT" of what is composed, else its kind
std::string made_of(const Json& reply) {
    // A question or a refusal gives its bare kind, such as "clarify", which can't be mistaken for
    // a composed reminder because it has no colon.
    if (!one_of(reply["kind"], {"composed", "branches"})) return std::string(text_of(reply["kind"]));
    std::vector<std::string> phrases;
    for (const Json& phrase : spec_of(reply)["conditions"].items()) phrases.emplace_back(text_of(phrase));
    return fmt::format("{}: {}", join(phrases, ", "), text_of(spec_of(reply)["text"]));
}

// Each line of the list is a sentence, then " | " and more, which is cut off at the last such
// mark. The lines take turns: the first is said in a match, the second in the settings, and so on,
// so inserting one line swaps the mode of those after it. Failures are gathered in one string, so
// a single run shows them all.
TEST(ReminderReply, SpeaksOfMomentsInTheProgramsOwnWords) {
    std::string unread;
    bool is_playing = false;
    for (const std::string& line : sentences_in("tests/service/reader/meant_reminders.txt")) {
        is_playing = !is_playing;
        const Json answer =
            reply(std::string_view(line).substr(0, line.rfind(" | ")), is_playing ? "in_game" : "settings");
        // An answer that asks back isn't finished yet, so its phrases don't have to parse.
        if (answer["kind"] == Json("clarify")) continue;
        for (const Json& phrase : spec_of(answer)["conditions"].items()) {
            const auto condition = coach::parse_condition_phrase(text_of(phrase));
            if (!condition || !coach::is_valid_condition({}, *condition))
                unread += fmt::format("{}\n    {}\n", line, text_of(phrase));
        }
    }
    EXPECT_EQ(unread, "");
}

// The match supplies what the sentence leaves out. Yasuo is found among the allies, and Lee Sin is
// the enemy jungler, so the condition names his role. At 600 seconds, "in 5 minutes" becomes 600 +
// 300 = 900 on the match clock. In the sentences that change a reminder, the old text must leave
// no trace in the new one, even where it contains 改成, the word that divides the two.
TEST(ReminderReply, KnowsInAMatchWhoIsMeantAndWhatTimeItIs) {
    const Json match = parsed(R"({"gameTimeSec": 600, "players": [
        {"championName": "Yasuo", "role": "MID", "side": "ally", "isSelf": false},
        {"championName": "Lee Sin", "role": "JUNGLE", "side": "enemy", "isSelf": false}]})");
    const std::pair<const char*, const char*> cases[] = {
        {"when yasuo dies tell me to back off", "我方「亚索」阵亡: Back off"},
        {"tell me when lee sin is missing", "对面打野已经20秒没露头: Lee Sin is missing"},
        {"remind me in 5 minutes to ward", "开局900秒: Ward"},
        {"提醒我插眼", "每隔180秒: 插眼"},
        {"把「回家」改成我到六级提醒我打架", "我到6级: 打架"},
        {"Change \"Go home\" to remind me to fight at level 6", "我到6级: Fight"},
        {"Change \"Time to recall\" to remind me to fight at level 6", "我到6级: Fight"},
        {"把“改成回家”改成我到六级提醒我打架", "我到6级: 打架"},
        {"Change Recall to remind me to fight at level 6", "我到6级: Fight"},
    };
    for (const auto& [said, made] : cases) EXPECT_EQ(made_of(reply(said, "in_game", match)), made) << said;
    // In the next match, that time would mean nothing.
    EXPECT_EQ(spec_of(reply("五分钟后提醒我看大龙", "settings", match))["sessionOnly"], Json(true));
    // Without 后, ten minutes is a time on the match clock rather than a wait from now. Such a time
    // comes in other matches too, so the reminder isn't tied to this one.
    EXPECT_EQ(spec_of(reply("十分钟提醒我看大龙", "settings", match))["sessionOnly"], Json(false));
}

// Names in braces, such as {my_cs}, have to stay in the text, to be filled when it is spoken.
// Where no duration is said, one is put in: 60 seconds for a missing jungler, 20 for Vayne.
// Without a match nobody knows whether she plays, so a second condition asks for her in the enemy
// team.
TEST(ReminderReply, TellsWhatHeHears) {
    const std::pair<const char*, const char*> cases[] = {
        {"tell me when baron is up", "大龙已经刷新且还没被拿: Baron is up"},
        {"对面打野不见了告诉我", "对面打野已经60秒没露头: 对面打野不见了"},
        {"對面打野不見了告訴我", "对面打野已经60秒没露头: 对面打野不见了"},
        {"warn me not to push when their jungler is missing", "对面打野已经60秒没露头: Don't push"},
        {"when vayne is missing let me know", "对面射手已经20秒没露头, 敌方阵容有薇恩: Vayne is missing"},
        {"every 5 minutes tell me my cs", "每隔300秒: You have {my_cs} CS"},
        {"每过五分钟跟我说一下我现在补了多少刀", "每隔300秒: 你补了{my_cs}刀"},
        {"every 5 mins tell me my cs and the enemy's", "每隔300秒: You're {cs_gap}"},
        {"every 5 minutes tell me my kda and cs", "每隔300秒: You're {my_kda} with {my_cs} CS"},
        {"read me the score every 5 min", "每隔300秒: Kills are {ally_kills} to {enemy_kills}"},
        {"at 10 min tell me their jungler's cs", "开局600秒: Their jungler has {enemy_jungle_cs} CS"},
        {"拿了大龙提醒我buff还有多久", "我方拿下大龙: 大龙buff有三分钟"},
        {"15分钟报一下两边经济差多少", "开局900秒: 我们经济{item_gold_gap}"},
        {"我死了告诉我还有多久复活", "我阵亡: 你还有{respawn_in}秒复活"},
        {"对面打野一露头就说他在哪边", "对面打野30秒内在任意区域露过头: 对面打野在{place}露头"},
        {"复活了说一下对面还活几个", "我复活: 对面活着{enemy_alive}个"},
    };
    for (const auto& [said, made] : cases) EXPECT_EQ(made_of(reply(said)), made) << said;
}

// "Are dead" is a state that lasts, 死亡, while "dies" is a moment, 阵亡. Two deaths seldom fall on
// the same moment, so joining two of them by "and" needs the states. The first trip back gets
// 开局120秒 besides the place, since the player also stands in his base when a match begins.
TEST(ReminderReply, WaitsForWhatCanHoldTogether) {
    const std::pair<const char*, const char*> cases[] = {
        {"tell me to push when their adc and their support are dead", "敌方AD死亡, 敌方辅助死亡: Push"},
        {"tell me to push when their adc dies", "敌方AD阵亡: Push"},
        {"if they have a syndra remind me to dodge her stun", "敌方阵容有Syndra, 开局说一次: Dodge her stun"},
        {"remind me to buy boots on my first back", "我在我方高地, 开局120秒: Buy boots"},
        {"tell me to group when two of them are at baron",
         "30秒内在大龙附近露过头的敌人至少2人, 大龙已经刷新且还没被拿: Group"},
    };
    for (const auto& [said, made] : cases) EXPECT_EQ(made_of(reply(said)), made) << said;
}

TEST(ReminderReply, SaysWhatItCannotKnow) {
    // The enemy's level is replaced by a time, 390 seconds into the match, and the notes must not
    // be empty when that happens.
    const Json near = reply("tell me to back off when their mid hits 6");
    EXPECT_EQ(made_of(near), "开局390秒: Back off");
    EXPECT_FALSE(near["notes"].items().empty()) << near.to_text();

    const Json unknown = reply("tell me when my flash is back");
    EXPECT_EQ(unknown["reason"], Json("self_check_failed"));
    EXPECT_FALSE(text_of(unknown["message"]).empty());
    EXPECT_EQ(reply("nice weather today")["kind"], Json("not_reminder"));

    EXPECT_EQ(reply("remind me to ward")["missing"].size(), 1U) << "how often, he is asked outside a match";

    Json match = parsed(R"({"players": [{"championName": "Yasuo", "role": "MID", "side": "ally"}]})");
    // Takes match by reference, so the players added further down count in the later call.
    const auto told = [&](std::string_view said) {
        return std::string(text_of(reply(said, "settings", match)["message"]));
    };
    EXPECT_TRUE(
        told("when yasuo has no flash tell me to stay near").starts_with("I only keep track of enemies' Flashes"));
    // One player and nine more make ten, two full teams. With everybody listed, Zed's absence can
    // be told for certain.
    for (int others = 0; others < 9; ++others) match.member("players").push(parsed(R"({"championName": "Lux"})"));
    EXPECT_EQ(told("when zed is dead tell me to push"), "That champion isn't in this match.");
}

// Only an editor without an open draft has a place to tell what was replaced.
TEST(ReminderReply, ReplacesNothingInSilence) {
    const Json draft = parsed(R"({"conditions": ["我到6级"], "operator": "and", "text": "Ward"})");
    const auto beside_draft = [&](std::string_view said) {
        return reply_to_reminder(Json::object({{"text", said}, {"mode", "settings"}, {"context", draft}}))
            .value_or(Json());
    };
    for (const char* replaced : {"诺手到六级了提醒我", "remind me to ward every 3 min unless i'm low",
                                 "when i'm on a killing spree tell me to ward"}) {
        // Each of these sentences loses something on the way. In the settings one note says so; in
        // a match or beside a draft the player is asked first, and beside a draft the question
        // opens with that same note.
        EXPECT_EQ(reply(replaced)["notes"].size(), 1U) << replaced;
        EXPECT_EQ(reply(replaced, "in_game")["kind"], Json("clarify")) << replaced;
        const Json asked = beside_draft(replaced);
        EXPECT_EQ(asked["kind"], Json("clarify")) << replaced;
        EXPECT_EQ(asked["draftDisposition"], Json("replace_unsaved")) << "else he would be asked again and again";
        EXPECT_TRUE(text_of(asked["message"]).starts_with(text_of(reply(replaced)["notes"][0]))) << asked.to_text();
    }
    // The counterpart: sentences that are kept whole are composed at once, without a question, in
    // both situations.
    for (const char* said : {"tell me when drake is up", "when the baron buff runs out tell me to go back home"}) {
        EXPECT_EQ(reply(said, "in_game")["kind"], Json("composed")) << said;
        EXPECT_EQ(beside_draft(said)["kind"], Json("composed")) << said;
    }
}

// The draft lacks its interval, and pendingQuestion names what was asked. "Two minutes" fills the
// gap with 120 and keeps "Ward"; an answer about conditions replaces the condition and keeps the
// text too. A complete new reminder replaces both, although a question was still open.
TEST(ReminderReply, TakesAnAnswerForTheDraftThatWaitsForIt) {
    const auto answer = [](std::string_view said, std::string_view field) {
        const Json draft = parsed(R"({"conditions": ["每隔{missing_a}秒"], "operator": null, "text": "Ward",
                                      "name": null, "cooldown": null, "delay": null, "sessionOnly": false})");
        return made_of(reply_to_reminder(Json::object({{"text", said},
                                                       {"mode", "settings"},
                                                       {"context", draft},
                                                       {"pendingQuestion", Json::object({{"field", field}})}}))
                           .value_or(Json()));
    };
    EXPECT_EQ(answer("two minutes", "options"), "每隔120秒: Ward");
    EXPECT_EQ(answer("when i'm back in base", "conditions"), "我在我方高地: Ward");
    EXPECT_EQ(answer("tell me to group when baron is up", "options"), "大龙已经刷新且还没被拿: Group");
}

}
}
