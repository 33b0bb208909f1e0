#include <cstdio>
#include <cstdlib>
#include "base/core/atomic_file.hpp"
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
        "usage: hear_coach MATCH.json TIMELINE.json PLAYER [zh-CN|en-US] [blind]\n"
        "       hear_coach comeback|thrown PLAYER [zh-CN|en-US] [blind]\n"
        "       hear_coach write comeback|thrown FOLDER\n"
        "PLAYER is the participant's number, from 1 to 10; blind: the minimap isn't read\n",
        stderr);
    return 2;
}

int write_match(std::string_view name, const fs::path& folder) {
    const auto [detail, timeline] = made_up_match(name);
    replace_json(folder / fmt::format("{}-match.json", name), detail).value();
    replace_json(folder / fmt::format("{}-timeline.json", name), timeline).value();
    return 0;
}

int hear(const OfficialMatch& match, std::span<const std::string_view> choices) {
    const auto player = choices.empty() ? std::nullopt : parse_i64(choices[0]);
    if (!player || *player < 1 || *player > 10) return usage();
    Seat seat{match, *player};
    Listening how;
    for (std::string_view choice : choices.subspan(1)) {
        if (choice == "blind")
            how.sees_map = false;
        else
            seat.locale = choice;
    }
    for (const CoachLine& line : listen_to_coach(seat, how))
        fmt::print("{} {:<8} {}{}  [{}]\n", format_game_clock(line.time), name_of(line.kind), line.text,
                   line.lasted > 0 ? fmt::format("  ({:.1f} s)", line.lasted) : "", line.about);
    return 0;
}

int run(std::span<const std::string_view> arguments) {
    const auto names = made_up_match_names();
    const auto is_name = [&](std::string_view word) { return std::ranges::find(names, word) != names.end(); };
    if (arguments.size() == 3 && arguments[0] == "write" && is_name(arguments[1]))
        return write_match(arguments[1], arguments[2]);
    if (arguments.size() < 2) return usage();
    if (is_name(arguments[0])) {
        auto [detail, timeline] = made_up_match(arguments[0]);
        return hear(OfficialMatch(std::move(detail), timeline), arguments.subspan(1));
    }
    if (arguments.size() < 3) return usage();
    Json detail = read_json(fs::path(arguments[0])).value(), timeline = read_json(fs::path(arguments[1])).value();
    if (timeline["data"].is_object()) timeline = Json(std::as_const(timeline)["data"]);  // as the program keeps it
    return hear(OfficialMatch(std::move(detail), normalize_sgp_timeline(timeline)), arguments.subspan(2));
}

}
}

int main(int count, char** arguments) {
    const std::vector<std::string_view> words(arguments + 1, arguments + count);
    return tarnivel::test::run(words);
}
