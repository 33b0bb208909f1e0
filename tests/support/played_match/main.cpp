/*
 * Runs the coach over a finished match from the command line and prints what it says. The words
 * choose one of three functions with a common signature, hear, ask or remind, and name the match,
 * either a story that is built on the spot or two JSON files. Either way an OfficialMatch comes
 * out, and the chosen function gets it with the words left over, which it checks itself. Questions
 * and reminders are read from standard input, one a line, until it ends. Without a player from 1
 * to 10 the usage is shown and the exit status is 2.
 */
#include <cstdio>
#include <cstdlib>
#include <iostream>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/timeline/lcu_sgp_timeline.hpp"
#include "support/played_match/coached_player.hpp"
#include "support/played_match/made_up_match.hpp"

// Says what the coach would have told a player of a finished match: docs/reminder.md
namespace tarnivel::test {
namespace {

int usage() {
    std::fputs(
        "usage: hear_coach MATCH.json TIMELINE.json PLAYER [zh-CN|en-US] [blind] [FROM [UNTIL]]\n"
        "       hear_coach STORY PLAYER [zh-CN|en-US] [blind] [FROM [UNTIL]]\n"
        "       hear_coach ask MATCH.json TIMELINE.json|STORY PLAYER TIME [zh-CN|en-US] < QUESTIONS\n"
        "       hear_coach remind MATCH.json TIMELINE.json|STORY PLAYER [zh-CN|en-US] [blind] < REMINDERS\n"
        "       hear_coach write STORY FOLDER\n"
        "STORY is comeback or thrown, and on the Howling Abyss abyss or mayhem;\n"
        "PLAYER is the participant's number, from 1 to 10; blind: the minimap isn't read;\n"
        "FROM is when the program is started: 12:30\n"
        "A reminder is a sentence: remind me to ward when dragon spawns. With \"@12:30 \" before it, it is said "
        "then.\n",
        stderr);
    return 2;
}

int write_match(std::string_view name, const fs::path& folder) {
    const auto [detail, timeline] = made_up_match(name);
    replace_json(folder / fmt::format("{}-match.json", name), detail).value();
    replace_json(folder / fmt::format("{}-timeline.json", name), timeline).value();
    return 0;
}

// "12:30", or minutes alone
double seconds_of(std::string_view clock) {
    // "12:30" gives 60 * 12 + 30 = 750, and "4" gives 240. A part that isn't a number counts as 0.
    const auto parts = split(clock, ':');
    return 60 * parse_f64(parts[0]).value_or(0) + (parts.size() > 1 ? parse_f64(parts[1]).value_or(0) : 0);
}

struct Listener {
    Seat seat;
    Listening how;
};
// The player's number comes first and is the only word that must be there; without one from 1 to
// 10 nothing is returned, and the caller shows the usage. The words after it are told apart by
// their looks: "blind", a colon for a time, and whatever is left is the locale.
std::optional<Listener> listener(const OfficialMatch& match, std::span<const std::string_view> choices) {
    const auto player = choices.empty() ? std::nullopt : parse_i64(choices[0]);
    if (!player || *player < 1 || *player > 10) return {};
    Listener chosen{{match, *player}, {}};
    for (std::string_view choice : choices.subspan(1)) {
        if (choice == "blind")
            chosen.how.sees_map = false;
        else if (choice.contains(':'))
            (chosen.how.from > 0 ? chosen.how.until : chosen.how.from) = seconds_of(choice);
        else
            chosen.seat.locale = choice;
    }
    return chosen;
}

void print_line(const CoachLine& line) {
    fmt::print("{} {:<8} {}{}  [{}]\n", format_game_clock(line.time), name_of(line.kind), line.text,
               line.lasted > 0 ? fmt::format("  ({:.1f} s)", line.lasted) : "", line.about);
}

int hear(const OfficialMatch& match, std::span<const std::string_view> choices) {
    const auto chosen = listener(match, choices);
    if (!chosen) return usage();
    for (const CoachLine& line : listen_to_coach(chosen->seat, chosen->how)) print_line(line);
    return 0;
}

// One reminder a line, and below each what it is and when it was heard
int remind(const OfficialMatch& match, std::span<const std::string_view> choices) {
    const auto chosen = listener(match, choices);
    if (!chosen) return usage();
    std::vector<Wish> wishes;
    for (std::string line; std::getline(std::cin, line);) {
        // For "@12:30 remind me" the space is at 6, so the clock is the 5 characters after the
        // "@", 750 seconds, and the sentence starts at 7. Without an "@" the space is 0, which
        // keeps the whole line and gives the time 0.
        const std::size_t space = line.starts_with('@') ? line.find(' ') : 0;
        wishes.push_back({line.substr(space ? space + 1 : 0), space ? seconds_of(line.substr(1, space - 1)) : 0});
    }
    const std::vector<Reminded> reminded = listen_to_reminders(chosen->seat, chosen->how, wishes);
    for (std::size_t i = 0; i < wishes.size(); ++i) {
        // The results are matched to the wishes by index. A reminder that became a rule shows the
        // conditions of that rule, otherwise the answer stands in its place.
        const auto& [answer, rule, lines] = reminded[i];
        fmt::print("{}\n    {}\n", wishes[i].sentence, rule.is_null() ? answer : rule["conditions"].to_text());
        for (const CoachLine& line : lines) {
            fmt::print("    ");
            print_line(line);
        }
    }
    return 0;
}

// One question a line, and below each what the player sees
int ask(const OfficialMatch& match, std::span<const std::string_view> choices) {
    const auto player = choices.empty() ? std::nullopt : parse_i64(choices[0]);
    if (!player || *player < 1 || *player > 10 || choices.size() < 2) return usage();
    Seat seat{match, *player};
    if (choices.size() > 2) seat.locale = choices[2];
    std::vector<std::string> questions;
    for (std::string line; std::getline(std::cin, line);) questions.push_back(line);
    constexpr double warm_up = 240;  // until it has seen the players
    const double now = seconds_of(choices[1]);
    // Asked at 12:30 the coach listens from 8:30, which is 750 - 240 = 510 seconds; asked at 3:00
    // it starts at 0 instead of -60.
    const std::vector<Json> replies = ask_coach(seat, {.from = std::max(now - warm_up, 0.0), .until = now}, questions);
    for (std::size_t i = 0; i < questions.size(); ++i) {
        const Json& answer = replies[i]["answer"];
        fmt::print("{}\n", questions[i]);
        if (answer.is_null()) fmt::print("    [{}]\n", text_of(replies[i]["reason"]));
        for (const char* part : {"voiceLine", "caption"})
            if (const auto told = text_of(answer[part]); !told.empty()) fmt::print("    {:<10} {}\n", part, told);
    }
    return 0;
}

int run(std::span<const std::string_view> arguments) {
    const auto names = made_up_match_names();
    const auto is_name = [&](std::string_view word) { return std::ranges::find(names, word) != names.end(); };
    if (arguments.size() == 3 && arguments[0] == "write" && is_name(arguments[1]))
        return write_match(arguments[1], arguments[2]);
    // hear has no word of its own, so it is what remains, and only the other two have a first word
    // to drop. After that the words begin with the match in all three cases.
    auto* tell_of = !arguments.empty() && arguments[0] == "ask"      ? ask
                    : !arguments.empty() && arguments[0] == "remind" ? remind
                                                                     : hear;
    if (tell_of != hear) arguments = arguments.subspan(1);
    const auto tell = [&](const OfficialMatch& match, std::size_t words) {
        return tell_of(match, arguments.subspan(words));
    };
    // Checked after the drop, because arguments[0] and arguments[1] are read below without another
    // look.
    if (arguments.size() < 2) return usage();
    if (is_name(arguments[0])) {
        auto [detail, timeline] = made_up_match(arguments[0]);
        return tell(OfficialMatch(std::move(detail), timeline), 1);
    }
    Json detail = read_json(fs::path(arguments[0])).value(), timeline = read_json(fs::path(arguments[1])).value();
    // The inner value is copied into a new Json before the assignment, because it is a part of the
    // one being overwritten.
    if (timeline["data"].is_object()) timeline = Json(std::as_const(timeline)["data"]);  // as the program keeps it
    return tell(OfficialMatch(std::move(detail), normalize_sgp_timeline(timeline)), 2);
}

}
}

int main(int count, char** arguments) {
    const std::vector<std::string_view> words(arguments + 1, arguments + count);
    return tarnivel::test::run(words);
}
