#pragma once
#include "support/played_match/official_match.hpp"

// What the program would have found around itself while one of the ten played the match.
namespace tarnivel::test {

struct Seat {
    const OfficialMatch& match;
    std::int64_t player = 1;
    std::string_view locale = "zh-CN";  // the game's language
};

Json told_by_game(const Seat& seat, double time);       // "allgamedata"
Json told_by_client(const Seat& seat);                  // the gameflow session
Json seen_on_minimap(const Seat& seat, double time);    // the sidecar's "minimap_champions"
Json seen_of_teammates(const Seat& seat, double time);  // its "teammate_hud", their portraits

}
