/*
 * Measures how well questions and reminders are understood, on sentences kept apart from those the
 * program has learned from. Each test counts the right readings and, separately, the harmful ones,
 * and compares both with a limit in percent; the sentences that went wrong are gathered and
 * printed if a limit is missed. The last test makes sure that the learned files belong to the
 * present known sentences, as the numbers would otherwise speak of an older state.
 */
#include "service/reader/language/learned_meanings.hpp"
#include <gtest/gtest.h>
#include <set>
#include "base/core/json_fields.hpp"
#include "service/learning/judge_reminders.hpp"
#include "service/learning/known.hpp"
#include "service/learning/readings.hpp"

namespace tarnivel::reader {
namespace {

// A line is a sentence, " | " and its meaning. The last separator counts, so the sentence may
// contain one itself.
std::set<std::string, std::less<>> known_texts(std::string_view kind) {
    std::set<std::string, std::less<>> known;
    for (const std::string& line : known_sentences(kind)) known.emplace(line.substr(0, line.rfind(" | ")));
    return known;
}

// What counts for players: nine of ten are understood, and who asks for something else is hardly ever answered.
TEST(LearnedMeanings, HoldForQuestionsThatWereNeverSeen) {
    const auto known = known_texts("questions");
    int all = 0, right = 0, others = 0, wrongly_answered = 0;
    std::string wrong;
    for (const std::string& line : sentences_in("tests/service/reader/unseen_questions.txt")) {
        const std::string said = line.substr(0, line.rfind(" | "));
        EXPECT_FALSE(known.contains(said)) << said;
        // Several meanings may be allowed, parted by slashes. With slashes around both sides only
        // a whole one fits: in "/ dragon / baron /" the plan "baron" is found as "/ baron /", but
        // "bar" isn't.
        const std::string plan = plan_in_words(read_question(said, match_of_questions())),
                          meant = fmt::format("/ {} /", line.substr(line.rfind(" | ") + 3));
        const bool is_right = meant.contains(fmt::format("/ {} /", plan)), is_none = meant.contains("/ none /");
        // Lines that allow "none" are counted apart: for them a wrong reading adds to
        // wrongly_answered, for the rest a right one adds to right.
        ++(is_none ? others : all);
        (is_none ? wrongly_answered : right) += is_none ? !is_right : is_right;
        if (!is_right) wrong += fmt::format("{}: {}\n", line, plan);
    }
    // Whole numbers on both sides avoid rounding: of 200 questions 184 have to be right.
    EXPECT_GE(100 * right, 92 * all) << wrong;
    EXPECT_LE(100 * wrongly_answered, 2 * others) << wrong;
}

TEST(LearnedMeanings, HoldForRemindersThatWereNeverSeen) {
    const auto known = known_texts("reminders");
    std::size_t all = 0, right = 0, others = 0, wrongly_made = 0;
    std::string wrong;
    for (const std::string& line : sentences_in("tests/service/reader/unseen_reminders.txt")) {
        EXPECT_FALSE(known.contains(line.substr(0, line.rfind(" | ")))) << line;
        const ReminderExample meant = read_reminder_example(line);
        const std::string reading = reminder_reading(meant.text);
        // For what can't be done, or is no reminder, a reading counts as harmful only if it
        // commits itself. One that begins with "maybe" or "from now on" is let pass.
        if (one_of(meant.kind, {"cant", "no_reminder"})) {
            ++others;
            wrongly_made += reading != "none" && !reading.starts_with("也许") && !reading.starts_with("从现在起");
            continue;
        }
        ++all;
        // Only the end is compared, without regard to case in ASCII letters, so this judges what
        // is to be said and not the moment before it.
        const auto is_same = [&](std::string_view read) {
            return ascii_lower(read).ends_with(ascii_lower(meant.wanted()));
        };
        if (reading != "none" && is_same(reading))
            ++right;
        else
            wrong += fmt::format("{}: {}\n", line, reading);
    }
    EXPECT_GE(100 * right, 88 * all) << wrong;
    EXPECT_LE(100 * wrongly_made, 3 * others);
}

// By people who know nothing of the program, about anything
TEST(LearnedMeanings, LeadPlayersToWhatTheyMeant) {
    std::string wrong;
    auto counts = judge_reminders("tests/service/reader/meant_reminders.txt", [&](std::string_view told) {
        if (told.starts_with("WRONG") || told.starts_with("OPPOSITE")) wrong += fmt::format("{}\n", told);
    });
    // The share is taken of a fixed 500, not of the lines that were read, so losing lines makes
    // the test harder. At least 380 have to be understood, and at most 20 may be wrong or
    // opposite.
    const int all = 500, understood = counts["right"] + counts["asked"] + counts["told"];
    EXPECT_GE(100 * understood, 76 * all);
    EXPECT_LE(100 * (counts["WRONG"] + counts["OPPOSITE"]), 4 * all) << wrong;
}

TEST(LearnedMeanings, AreThoseOfTheKnownSentences) {
    for (const auto& [name, kind] : {std::pair{"questions.learned", "questions"},
                                     {"reminder_wishes.learned", "reminders"},
                                     {"reminder_moments.learned", "reminders"},
                                     {"reminder_texts.learned", "reminders"},
                                     {"reminder_company.learned", "reminders"},
                                     {"reminder_evidence.learned", "reminders"}}) {
        // The first line of a learned file is a JSON head, whose "from" is the digest of the
        // sentences it was made of. Changing a known sentence without learning again fails here.
        const std::string_view stored = document(name);
        const Json head = parse_json(stored.substr(0, stored.find('\n'))).value();
        EXPECT_EQ(text_of(head["from"]), digest_of_known(kind)) << name << " is old: run scripts/learn";
    }
}

}
}
