/*
 * The command line for learning and for looking at what was learned. main picks a task by its
 * first two arguments: it learns one of three things, judges a file of questions or reminders, or
 * explains how one sentence is understood. The judging tasks print their verdicts line by line and
 * then the totals.
 */
#include <fstream>
#include "base/core/json_fields.hpp"
#include "service/learning/judge_reminders.hpp"
#include "service/learning/known.hpp"
#include "service/learning/learn.hpp"
#include "service/learning/readings.hpp"
#include "service/reader/reminders/reminder_words.hpp"
#include "service/reader/reminders/wishes.hpp"

// For people who work on the reader: it learns, and shows what it understands of the sentences in a file.
namespace tarnivel::reader {
namespace {

// Lines "SENTENCE | MEANING / MEANING", any of which will do
void read_questions(const char* file) {
    std::ifstream lines(file);
    Json match = match_of_questions();
    int right = 0, wrong = 0;
    for (std::string line; std::getline(lines, line);) {
        // A line that begins with "@ " sets the match for the questions after it, until the next
        // such line.
        if (line.starts_with("@ ")) match = match_of(std::string_view(line).substr(2));
        // The last bar counts, so the sentence may have one itself.
        const std::size_t bar = line.rfind(" | ");
        if (line.starts_with('@') || line.starts_with('#') || bar == std::string::npos) continue;
        const std::string plan = plan_in_words(read_question(std::string_view(line).substr(0, bar), match));
        // The slashes at both ends make whole meanings match: "push" is found in "/ push / ward /"
        // but not in "/ push top /".
        const bool is_right = fmt::format("/ {} /", line.substr(bar + 3)).contains(fmt::format("/ {} /", plan));
        ++(is_right ? right : wrong);
        fmt::print("{}  {}\n       {}\n", is_right ? "right" : "WRONG", line, plan);
    }
    fmt::print("{} right, {} wrong\n", right, wrong);
}

void read_reminders(const char* file) {
    // The lines are printed as they are judged, through the function handed over; what comes back
    // is only the number for each verdict.
    const auto counts = judge_reminders(file, [](std::string_view told) { fmt::print("{}\n", told); });
    for (const auto& [verdict, number] : counts) fmt::print("{} {}  ", number, verdict);
    fmt::print("\n");
}

// What each word of a reminder can mean, then the likeliest ways to understand it, with what speaks for and against
// each
void tell_why(std::string_view said) {
    constexpr std::size_t most = 7;
    for (const Word& word : words_of_reminder(said)) {
        fmt::print("{}", word.text);
        for (const auto& [group, value] : word.meanings) fmt::print("  {}:{}", group, value);
        fmt::print("\n");
    }
    const auto wishes = likely_wishes(said);
    for (const auto& wish : std::span(wishes).first(std::min(most, wishes.size()))) {
        fmt::print("{:.3f} {} {}: {}\n", wish.sureness, wish.conditions.refusal, wish.conditions.phrases.to_text(),
                   wish.text);
        // What has no weight in the decision is left out.
        for (const auto& [name, much] : wish.evidence)
            if (much != 0) fmt::print("      {} {:.2g}\n", name, much);
    }
}

}
}

int main(int count, char** arguments) {
    using namespace tarnivel::reader;
    // Missing arguments become empty text, so the checks below also make sure that arguments[2] is
    // there before it is used as a file.
    const std::string_view task = count > 1 ? arguments[1] : "", what = count > 2 ? arguments[2] : "";
    if (task == "learn" && what == "questions") return learn_questions(), 0;
    if (task == "learn" && what == "reminders") return learn_reminders(), 0;
    if (task == "learn" && what == "evidence") return learn_evidence(), 0;
    if (task == "questions" && !what.empty()) return read_questions(arguments[2]), 0;
    if (task == "reminders" && !what.empty()) return read_reminders(arguments[2]), 0;
    // The sentence is a single argument and has to be quoted in a shell.
    if (task == "why" && !what.empty()) return tell_why(what), 0;
    std::fputs("usage: read_sentences learn questions|reminders|evidence, questions|reminders FILE, why SENTENCE\n",
               stderr);
    return 2;
}
