/*
 * Checks a table of sentences against what the program makes of them and prints those that don't
 * come out right, with a count of each outcome. main picks the reader for questions or for
 * reminders, both of which return an Understood, and read_file compares its meaning with the one
 * in the table. A wrong line makes the exit code 1, and a bad call makes it 2.
 */
#include <fstream>
#include "base/core/json_fields.hpp"
#include "base/core/words.hpp"
#include "base/game/sentences/spelling.hpp"
#include "coach/reminders/authoring/authoring_turn.hpp"
#include "coach/reminders/authoring/reminder_voice.hpp"
#include "support/sentences.hpp"

// For people: what the program understands of sentences, one a line, and whether that is what they mean
namespace tarnivel {
namespace {

struct Understood {
    std::string meaning;  // as in the tables of sentences
    std::string told;     // what the player gets to read about it
    // Whether the program would go ahead without asking back: with a plan for a question, with a
    // preview for a reminder.
    bool is_settled = false;
};

// The players that questions are about. A line with @ replaces them for the lines after it, so the
// order of the file counts.
Json match = match_of_questions();

Understood understand_question(std::string_view said) {
    const Json read = plan_question(said, match);
    std::string plan = plan_in_words(read);
    const bool is_doubtful = read["isDoubtful"] == Json(true), is_settled = plan != "none" && !is_doubtful;
    return {std::move(plan), is_doubtful ? "if that is meant" : "", is_settled};
}

// "After 300 s, once a match": what belongs to a reminder beside its moment
std::string settings_of(const Json& rule) {
    // A pause of 30 s goes unsaid, just like a missing one. A rule with delaySec 300, cooldownSec
    // 45 and maxPerGame 1 gives " after 300 s pause 45 s 1 a match".
    constexpr std::uint64_t usual_pause = 30;
    std::string told;
    if (const auto delay = rule["delaySec"].as_u64().value_or(0)) told += fmt::format(" after {} s", delay);
    if (const auto pause = rule["cooldownSec"].as_u64().value_or(usual_pause); pause != usual_pause)
        told += fmt::format(" pause {} s", pause);
    if (const auto most = rule["maxPerGame"].as_u64()) told += fmt::format(" {} a match", *most);
    return told;
}

// As an editor does it that has no service: it may show a preview, or ask back.
Understood understand_reminder(std::string_view said) {
    // Both turns below share this state, as the second hands in the ticket that the first one gave
    // out. A new state for each sentence keeps them apart.
    coach::AuthoringState state;
    const auto ask = [&](const Json& request) {
        const coach::AuthoringTurn turn{.request = request,
                                        .session_key = "1:1",
                                        .rules = std::make_shared<const Json>(Json::array()),
                                        .now_ms = 1'000'000};
        return run_reminder_authoring(state, turn, [](const auto&) -> Result<> { return {}; }).value();
    };
    const Json begun = ask(Json::object({{"op", "reminders_parse_begin"}, {"text", said}}));
    const Json answer =
        ask(Json::object({{"op", "reminders_parse_preview"}, {"ticket", begun["ticket"]}, {"parseFailed", true}}));
    const Json reply = language_of(said) == "en" ? coach::localize_authoring_reply(answer) : answer;
    std::string told = fmt::format("{} {}", text_of(reply["kind"]), text_of(reply["message"]));
    for (const Json& choice : reply["choices"].items()) told += fmt::format(" [{}]", text_of(choice["label"]));
    for (const Json& number : reply["missing"].items()) told += fmt::format(" [{}?]", text_of(number["unit"]));
    const bool is_settled = text_of(reply["kind"]) == "preview";
    // A preview replaces the text put together so far, because its rule says more than the choices
    // would.
    if (is_settled) {
        const Json& rule = reply["preview"]["rule"];
        told = fmt::format("{} “{}” {}{}", text_of(reply["message"]), text_of(rule["text"]),
                           rule["conditions"].to_text(), settings_of(rule));
    }
    return {reminder_reading(said), std::move(told), is_settled};
}

int read_file(std::istream& sentences, Understood (*understand)(std::string_view said)) {
    int right = 0, worded = 0, asked = 0, open = 0, wrong = 0;
    for (std::string line; std::getline(sentences, line);) {
        if (line.starts_with('@')) {
            match = match_of(std::string_view(line).substr(1));
            continue;
        }
        const auto parts = split(line, '|');
        // A line without a bar has an empty meaning. Empty lines and those that start with # are
        // passed over below.
        const std::string_view said = trim(parts[0]), meant = parts.size() > 1 ? trim(parts[1]) : "";
        if (said.empty() || said.starts_with('#')) continue;
        const auto [meaning, told, is_settled] = understand(sentences::in_simplified_characters(said));
        const char* verdict = "WRONG";
        // The slashes at both ends let whole alternatives match and not parts of them: "gold /
        // items" becomes "/ gold / items /", which has "/ items /" in it but not "/ item /".
        const bool is_meant = fmt::format("/ {} /", meant).contains(fmt::format("/ {} /", meaning));
        // A meaning of "none" is right without being settled, since a question without a plan
        // never is.
        if (is_meant && (is_settled || meaning == "none")) {
            ++right;
            continue;
        }
        // A match that gets here is not settled, so it counts as asked back. Settled ones get here
        // by their moment alone and count as worded otherwise.
        if (is_meant || moment_alone(meaning) == moment_alone(meant)) {
            if (!is_settled) {
                fmt::print("asked   {} ({}): {}\n", said, meaning, told);
                ++asked;
                continue;
            }
            verdict = "worded";
            ++worded;
        } else if (is_settled) {
            // Settled on another moment: the program would go ahead with something that wasn't
            // meant. Without being settled the same difference is merely open.
            ++wrong;
        } else {
            verdict = "open";
            ++open;
        }
        fmt::print("{:<7} {}\n        is  {}\n        not {}\n        {}\n", verdict, said, meaning, meant, told);
    }
    fmt::print("{} right, {} worded otherwise, {} asked back, {} open, {} wrong\n", right, worded, asked, open, wrong);
    return wrong > 0 ? 1 : 0;
}

}
}

int main(int count, char** arguments) {
    using namespace tarnivel;
    const std::string_view kind = count == 3 ? arguments[1] : "";
    // Without both arguments the empty name opens no file, and the check below prints the usage.
    std::ifstream sentences(count == 3 ? arguments[2] : "");
    if (!sentences || !one_of(kind, {"reminders", "questions"})) {
        std::fputs(
            "usage: read_sentences reminders|questions FILE\n"
            "A line is SENTENCE | MEANING, as in the tables of tests/base/game/sentences; MEANING / MEANING where "
            "either\n"
            "will do. The players of questions: @ garen sejuani *syndra jinx leona darius leesin ahri caitlyn lux\n",
            stderr);
        return 2;
    }
    return read_file(sentences, kind == "questions" ? understand_question : understand_reminder);
}
