#pragma once
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "support/played_match/told_match.hpp"

namespace tarnivel::test {

// Something that the coach has told the player
struct CoachLine {
    enum class Kind {
        spoken,    // with the time at which the voice began
        cut,       // the voice was taken away from it before its end
        unspoken,  // the voice was refused
        left_out,  // the reminder's moment came, and others spoke instead
        shown,     // a text to read
        status,    // the light for his situation; empty when it went out
        light      // the light of a reminder
    };
    double time = 0;  // of the game
    Kind kind = Kind::shown;
    std::string text;
    std::string about;  // what it comes from: a rule's id, the kind of notice
    double lasted = 0;  // seconds, of a spoken line, a light, and a text that was taken away when it was over
};
std::string_view name_of(CoachLine::Kind kind);

struct Listening {
    bool sees_map = true;          // whether the minimap is read
    double from = 0, until = 1e9;  // seconds of the game; from is when the program is started
};

// The whole coach beside one player of a finished match, on a clock that runs as fast as the machine can.
std::vector<CoachLine> listen_to_coach(const Seat& seat, const Listening& how = {});

// What a player wants to be reminded of, in his own words
struct Wish {
    std::string sentence;
    double said_at = 0;  // of the game, or 0: before the match, as in the editor; during it he says it aloud
};
struct Reminded {
    std::string answer;            // what the program told him about his wish
    Json rule;                     // null when nothing came of it
    std::vector<CoachLine> lines;  // all that he got to hear and see of it, or why not
};
// One for each wish. Whatever he is asked back, he takes what is offered first.
std::vector<Reminded> listen_to_reminders(const Seat& seat, const Listening& how, std::span<const Wish> wishes);

// Its replies to these questions when it has listened so far, each as if it were the first.
std::vector<Json> ask_coach(const Seat& seat, const Listening& how, std::span<const std::string> questions);

}
