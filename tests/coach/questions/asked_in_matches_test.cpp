#include "coach/questions/question_topics.hpp"
#include "support/learned_from.hpp"
#include "support/sentences.hpp"

namespace tarnivel::coach {
namespace {

// What counts for players: nine of ten are understood, though the answer may have to say what was understood; and
// hardly one is answered as if it were another.
TEST(Questions, AskedInMatchesAreUnderstood) {
    std::size_t all = 0, understood = 0, wrong = 0;
    std::string others;
    Json match = match_of_questions();
    const std::string text = read_file(test::source_folder() / "tests/coach/questions/asked_in_matches.txt").value();
    for (const std::string_view line : split(text, '\n')) {
        if (line.starts_with('@')) match = match_of(line.substr(1));
        const std::size_t bar = line.rfind(" | ");
        if (line.starts_with('@') || line.starts_with('#') || bar == std::string_view::npos) continue;
        const std::string_view said = line.substr(0, bar);
        const Json plan = plan_with_topic(Said(said, match), plan_question(fmt::format("{}?", said), match));
        const std::string told = plan_in_words(plan);
        ++all;
        if (fmt::format("/ {} /", line.substr(bar + 3)).contains(fmt::format("/ {} /", told))) {
            ++understood;
        } else if (told != "none" && plan["isDoubtful"] != Json(true)) {
            ++wrong;
            others += fmt::format("{}: {}\n", line, told);
        }
    }
    EXPECT_GE(100 * understood, 87 * all);
    EXPECT_LE(100 * wrong, 5 * all) << others;
}

}
}
