/*
 * Measures how well learned readings of questions and reminders hold for sentences that were kept
 * out of learning. The sentences come from text files, in which " | " separates what is said from
 * what is meant. Success is a share of the sentences and not each single one, so a few misreadings
 * are allowed, and the failure message lists them. A last test ties the stored learning results to
 * the sentences that they were made from.
 */
#include "base/game/sentences/learned_meanings.hpp"
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "support/judge_reminders.hpp"
#include "support/learned_from.hpp"
#include "support/sentences.hpp"

namespace tarnivel {
namespace {

// The transparent comparison lets contains take a string_view without building a string for each
// lookup.
std::set<std::string, std::less<>> known_texts(std::string_view kind) {
    std::set<std::string, std::less<>> known;
    // Cut at the last separator, so that whatever stands before it, even another separator,
    // belongs to the text.
    for (const std::string& line : known_sentences(kind)) known.emplace(line.substr(0, line.rfind(" | ")));
    return known;
}

// What counts for players: nine of ten are understood, and hardly one wrongly without a word of what was understood.
TEST(LearnedMeanings, HoldForQuestionsThatWereNeverSeen) {
    const auto unseen = sentences_in("tests/base/game/sentences/unseen_questions.txt");
    const auto known = known_texts("questions");
    std::size_t right = 0, wrongs = 0;
    std::string wrong;
    for (const std::string_view line : unseen) {
        const std::string_view said = line.substr(0, line.find(" | "));
        // A sentence that was also learned from would prove nothing about unseen ones, so it has
        // to be removed from one of the files.
        EXPECT_FALSE(known.contains(said)) << said;
        const Json read = plan_of_question(said);
        const std::string plan = plan_in_words(read);
        // A line may allow several meanings, divided by slashes. Framing both sides makes the
        // search match whole meanings: "b / c" becomes "/ b / c /", where "/ c /" is found but a
        // mere part of c isn't.
        const std::string meant = fmt::format("/ {} /", line.substr(line.find(" | ") + 3));
        if (meant.contains(fmt::format("/ {} /", plan))) {
            ++right;
        } else if (plan != "none" && read["isDoubtful"] != Json(true)) {
            // Only a confident misreading counts as wrong. No plan, or one marked as doubtful,
            // just lowers the share of right ones, because the player can notice it.
            ++wrongs;
            wrong += fmt::format("{}: {}\n", line, plan);
        }
    }
    // Multiplying by 100 avoids fractions. Of 500 sentences at least 470 would have to be right
    // and at most 10 confidently wrong.
    EXPECT_GE(100 * right, 94 * unseen.size());
    EXPECT_LE(100 * wrongs, 2 * unseen.size()) << wrong;
}

TEST(LearnedMeanings, HoldForRemindersThatWereNeverSeen) {
    const auto known = known_texts("reminders");
    std::size_t all = 0, right = 0, others = 0, wrongly_made = 0;
    std::string wrong;
    for (const std::string& line : sentences_in("tests/base/game/sentences/unseen_reminders.txt")) {
        EXPECT_FALSE(known.contains(line.substr(0, line.rfind(" | ")))) << line;
        const ReminderExample meant = read_reminder_example(line);
        const std::string reading = reminder_reading(meant.text);
        // These lines ask for something that can't be done or for no reminder at all. They have a
        // limit of their own and are kept out of the share below.
        if (one_of(meant.kind, {"cant", "no_reminder"})) {
            ++others;
            // The condition adds 0 or 1. A reading that begins with "也许" (maybe) or "从现在起" (from
            // now on) isn't counted as wrongly made.
            wrongly_made += reading != "none" && !reading.starts_with("也许") && !reading.starts_with("从现在起");
            continue;
        }
        ++all;
        // Only the end has to agree, so a reading may have more in front of what was wanted. Case
        // is ignored for ASCII letters.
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
    // The callback sees what was told for each sentence and gathers the two harmful results, whose
    // names stand at the beginning, for the message below.
    auto counts = judge_reminders("tests/base/game/sentences/meant_reminders.txt", [&](std::string_view told) {
        if (told.starts_with(name_of(Understanding::wrong)) || told.starts_with(name_of(Understanding::opposite)))
            wrong += fmt::format("{}\n", told);
    });
    // A fixed number, so the shares refer to 500 even if the file changes: at least 380 understood
    // and at most 20 wrong or opposite. Being asked back or told counts as understood.
    const int all = 500,
              understood = counts[Understanding::right] + counts[Understanding::asked] + counts[Understanding::told];
    EXPECT_GE(100 * understood, 76 * all);
    EXPECT_LE(100 * (counts[Understanding::wrong] + counts[Understanding::opposite]), 4 * all) << wrong;
}

TEST(LearnedMeanings, AreThoseOfTheKnownSentences) {
    for (const auto& [document, kind] : {std::pair{"questions.learned", "questions"},
                                         {"reminder_wishes.learned", "reminders"},
                                         {"reminder_moments.learned", "reminders"},
                                         {"reminder_texts.learned", "reminders"},
                                         {"reminder_company.learned", "reminders"},
                                         {"reminder_evidence.learned", "reminders"}}) {
        const std::string_view stored = resource(fmt::format("service/{}", document));
        // The first line of a stored document is a JSON head, and the rest isn't needed here.
        const Json head = parse_json(stored.substr(0, stored.find('\n'))).value();
        // The head holds a digest of the sentences it was learned from. Changing one known
        // reminder therefore makes all five reminder documents fail until they are learned again.
        EXPECT_EQ(text_of(head["from"]), digest_of_known(kind)) << document << " is old: run scripts/learn";
    }
}

}
}
