/*
 * Plays through the questions that authoring asks back, from a spoken sentence down to a finished
 * reminder. A sentence goes in as a begin request and a preview request whose parse is marked as
 * failed, and the reply is then searched depth first. Clicks and suggested numbers run on copies
 * of the authoring state, so one branch can't disturb another. A path ends well at a preview, or
 * at a question without buttons that a spoken time settles.
 */
#include <gtest/gtest.h>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/words.hpp"
#include "base/game/sentences/reminder_reader.hpp"
#include "coach/reminders/authoring/authoring_turn.hpp"
#include "coach/reminders/authoring/reminder_voice.hpp"
#include "support/parsed.hpp"

// Whoever is asked back gets on with every button, and with what stands on it.
namespace tarnivel::coach {
namespace {

class Asked {
public:
    // Null teams stand for a player who is in no match; ask derives the other match fields from
    // them.
    Asked(std::string_view said, Json teams) : said_(said), teams_(std::move(teams)) {}

    // Follows all that he can choose until he sees what he gets.
    void follow_all() const {
        AuthoringState state;
        const Json reply = read(state, said_);
        follow(state, reply, {}, said_);
    }

    // As without the service
    Json read(AuthoringState& state, std::string_view text) const {
        // Both requests must run on the same state, since the preview hands back the ticket that
        // the begin request gave out. With parseFailed set, the sentence has to be understood
        // without a reading from the service.
        const Json begun = ask(state, Json::object({{"op", "reminders_parse_begin"}, {"text", text}}));
        return ask(state, Json::object(
                              {{"op", "reminders_parse_preview"}, {"ticket", begun["ticket"]}, {"parseFailed", true}}));
    }

private:
    Json ask(AuthoringState& state, const Json& request) const {
        // Match flag, teams and game time all hang on teams_, so they can't contradict each other:
        // either no match and no time, or a running match at 400.0. The rule list is empty, so no
        // stored reminder plays a part.
        const AuthoringTurn turn{.request = request,
                                 .session_key = "1:7",
                                 .rules = std::make_shared<const Json>(Json::array()),
                                 .now_ms = 1'000'000,
                                 .match_runs = !teams_.is_null(),
                                 .teams = teams_,
                                 .game_time = teams_.is_null() ? std::nullopt : std::optional(400.0)};
        // The callback only returns a default result and stores nothing. A turn that fails becomes
        // a null Json here.
        return run_reminder_authoring(state, turn, [](const auto&) { return Result<>(); }).value_or(Json());
    }

    // What he reads on a button. Pages word conditions themselves.
    std::string button(const Json& choice) const {
        const Json shown = language_of(said_) == "en" ? localize_authoring_reply(choice) : choice;
        return std::string(text_of(shown["label"]));
    }

    // Compares just the kind, the message and the conditions. The clarificationId and the choices
    // stay out, so two replies count as equal even if those differ.
    static std::string outcome(const Json& reply) {
        return fmt::format("{} {} {}", text_of(reply["kind"]), text_of(reply["message"]),
                           reply["preview"]["rule"]["conditions"].to_text());
    }

    // The set of questions is passed by value: it holds the ones on this path only, and sibling
    // branches may meet the same question.
    void follow(const AuthoringState& state, const Json& reply, std::set<std::string> asked,
                const std::string& way) const {
        if (text_of(reply["kind"]) == "preview") return;
        const Json& choices = reply["choices"];
        // The buttons belong to the question, so the same message with other choices is not a
        // repeat. An ASSERT leaves only this call; the caller goes on with its next button.
        const std::string question = fmt::format("{} {}", text_of(reply["message"]), choices.to_text());
        ASSERT_TRUE(asked.insert(question).second) << way << ": asked again: " << question;
        // Nothing to click and no number to fill in: only words can answer. A time in his own
        // language must then give a preview at once.
        if (choices.is_array() && choices.empty() && reply["missing"].empty()) {
            AuthoringState next = state;
            const Json named = read(next, language_of(said_) == "en" ? "at 10 minutes" : "十分钟的时候");
            EXPECT_EQ(text_of(named["kind"]), "preview") << way << ": " << question;
            return;
        }
        // The current question is already in the set, so a path may hold four that are answered by
        // button or number; a fifth such question fails.
        ASSERT_LE(asked.size(), 4u) << way;
        const Json answer = Json::object({{"op", "reminders_answer"}, {"clarificationId", reply["clarificationId"]}});
        if (choices.empty()) {
            // Keys are condition index and field, such as "0.seconds". The first suggestion is
            // taken, or the lower bound when there is none.
            Json values = Json::object();
            for (const Json& number : reply["missing"].items())
                values.set(
                    fmt::format("{}.{}", number["conditionIndex"].as_u64().value_or(0), text_of(number["field"])),
                    number["suggestions"].empty() ? number["min"] : number["suggestions"][0]);
            AuthoringState next = state;
            Json filled = answer;
            filled.set("values", values);
            // follow takes next by reference, so it sees the state that ask has left, in whatever
            // order the arguments are evaluated.
            return follow(next, ask(next, filled), asked, way + " > number");
        }
        for (const Json& choice : choices.items()) {
            const std::string label = button(choice);
            const std::string here = fmt::format("{} > {}", way, label);
            // An English speaker must not get Chinese on a button, hence the ASCII check. Choices
            // with a condition are exempt because the page words those.
            EXPECT_TRUE(choice.contains("condition") || language_of(said_) == "zh" || is_ascii(label)) << here;
            AuthoringState next = state;
            Json clicked = answer;
            clicked.set("choiceId", choice["id"]);
            const Json after = ask(next, clicked);
            // The label is typed in two ways: as bare text, and as an answer that names the
            // clarification. Both start from the state before the click and must end where the
            // click does.
            for (const Json& typed :
                 {Json::object({{"text", label}}), changed(answer, Json::object({{"text", label}}).to_text())}) {
                AuthoringState other = state;
                EXPECT_EQ(outcome(ask(other, typed)), outcome(after)) << here << " (typed)";
            }
            // Only the click is followed further, as typing has just been compared with it.
            follow(next, after, asked, here);
        }
    }

    std::string said_;
    Json teams_;
};

// Lists Volibear and Braum as enemies, while others in the sentences, such as Darius, are in
// neither team. So both known and unknown champions are covered.
const Json match = parsed(R"({"myTeam": [{"championId": 64, "championKey": "LeeSin", "role": "JUNGLE"}],
    "enemyTeam": [{"championId": 106, "championKey": "Volibear", "role": "JUNGLE"},
                  {"championId": 201, "championKey": "Braum", "role": "SUPPORT"}]})");

TEST(ReminderChoices, AllLeadToAReminder) {
    const char* sentences[] = {
        "狗熊一露头就告诉我",
        "等狗熊在上路出现再叫我推线",
        "大树一去下半区 你让我反他上面的野",
        "奎因不在上路了就通知我一下哈",
        "布隆要是在中路逛街就提醒我别压线",
        "对面打野来中了 别废话 直接喊跑",
        "看到狗熊去打先锋了 让我跟小鹿说打龙",
        "火男一来中路游走就提醒小法危险 我来打字",
        "看到对面上单往河道走，提醒我别追",
        "对面下路不见了提醒我小心",
        "打野血量低了提醒我上",
        "够暴风大剑了叫我",
        "tell me when volibear shows up",
        "when braum roams tell me not to push",
        "warn me when their jungler comes mid",
        "tell me to back off when their bot lane goes missing",
        "let me know when the jungler is low",
        "tell me when darius dies",
        "at 14 remind me to swap lanes",
        "狗熊死了或者大树死了就叫我开团",
        "tell me to dive when volibear dies or kayle dies",
        "兰博回家 我就要推线 你看着点叫我",
        "when vayne hits 6 tell me to back off",
        "rell comes mid, remind me to hide when she shows up",
        "when our jungler recalls tell me to back off",
    };
    for (const char* said : sentences)
        for (const Json& teams : {Json(), match}) Asked(said, teams).follow_all();
}

TEST(ReminderChoices, AreNamedInOtherWords) {
    // Only read is called on him, and it takes its text as an argument.
    const Asked player("", Json());
    const auto conditions = [](const Json& reply) { return reply["preview"]["rule"]["conditions"].to_text(); };
    AuthoringState state;
    Json reply = player.read(state, "小兵上高地了没人管的时候提醒我回去清");
    EXPECT_EQ(reply["kind"], Json("clarify"));
    // Copied while the question is still open, so that the new sentence about the dragon doesn't
    // use up the state that the last answer needs.
    AuthoringState other = state;
    reply = player.read(other, "小龙刷了告诉我");
    EXPECT_EQ(reply["preview"]["rule"]["text"], Json("小龙刷新了")) << "another reminder: " << reply.to_text();
    reply = player.read(state, "我复活的时候");
    EXPECT_TRUE(conditions(reply).contains("respawn")) << reply.to_text();
    // A bare time fills in the open reminder and keeps its text, whereas the full sentence above
    // started one with a text of its own.
    EXPECT_EQ(reply["preview"]["rule"]["text"], Json("回去清")) << "he has only said when";
}

}
}
