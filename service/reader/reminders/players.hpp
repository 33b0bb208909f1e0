#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// Whom a condition is about: the reader leaves open on which side "Brand" is, "哪方「火男」阵亡", and some conditions
// know players by their roles alone.
namespace tarnivel::reader {

struct Scene {
    std::string_view said;    // "group with him" is about a friend
    std::string_view wanted;  // of it, what he wants to hear then
    const Json& match;        // {"gameTimeSec", "players"}: who plays what; null outside of one
};

struct Settled {
    std::vector<std::string> phrases;  // all must hold; none where nobody can tell who is meant
    std::string_view why;              // what he has to know of it: a key of the table's texts
};
Settled settle_players(std::string phrase, const Scene& scene);

// Whether the phrase names a champion whom nobody plays in this match
bool is_about_absent_champion(std::string_view phrase, const Json& match);

}
