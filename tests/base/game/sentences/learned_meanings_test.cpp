#include "base/game/sentences/learned_meanings.hpp"
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "support/learned_from.hpp"
#include "support/sentences.hpp"

namespace tarnivel {
namespace {

using std::filesystem::path;

std::vector<std::string> lines_of(const path& file) {
    std::vector<std::string> lines;
    const std::string text = read_file(file).value();
    for (const std::string_view line : split(text, '\n'))
        if (line.contains(" | ") && !line.starts_with('#')) lines.emplace_back(line);
    return lines;
}

// What counts for players: nine of ten are understood, and hardly one wrongly.
TEST(LearnedMeanings, HoldForQuestionsThatWereNeverSeen) {
    const auto unseen = lines_of(test::source_folder() / "tests/base/game/sentences/unseen_questions.txt");
    std::set<std::string, std::less<>> known;
    for (const path& file : example_files())
        for (const std::string& line : lines_of(file)) known.emplace(line.substr(0, line.find(" | ")));
    int right = 0;
    std::string wrong;
    int wrongs = 0;
    for (const std::string_view line : unseen) {
        const std::string_view said = line.substr(0, line.find(" | "));
        EXPECT_FALSE(known.contains(said)) << said;
        const std::string plan = question_plan(said);
        const std::string meant = fmt::format("/ {} /", line.substr(line.find(" | ") + 3));
        if (meant.contains(fmt::format("/ {} /", plan))) {
            ++right;
        } else if (plan != "none") {
            ++wrongs;
            wrong += fmt::format("{}: {}\n", line, plan);
        }
    }
    EXPECT_GE(right, 0.94 * static_cast<double>(unseen.size()));
    EXPECT_LE(wrongs, 0.015 * static_cast<double>(unseen.size())) << wrong;
}

TEST(LearnedMeanings, AreThoseOfTheExamples) {
    const std::string_view stored = resource("service/questions.learned");
    const Json head = parse_json(stored.substr(0, stored.find('\n'))).value();
    EXPECT_EQ(text_of(head["from"]), digest_of_examples()) << "the examples have changed: run scripts/learn";
}

}
}
