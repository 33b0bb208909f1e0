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

// Its replies to these questions when it has listened so far, each as if it were the first; the service is away.
std::vector<Json> ask_coach(const Seat& seat, const Listening& how, std::span<const std::string> questions);

}
