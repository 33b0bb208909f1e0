#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "service/reader/language/words.hpp"

namespace tarnivel::reader {

// "They're missing: remind me | every | 30 seconds": how often, but "once a | minute | before dragon"
bool is_interval(const Word& word, const Word& next);

// Fills the places of a phrase, "{side}拿下{objective}". A place takes the first thing that somebody said of the groups
// that it names, each said thing once, and else what stands after "=".
class Filling {
public:
    explicit Filling(Part words) : words_(words), taken_(words.size()) {}

    std::optional<std::string> fill(std::string_view phrase);
    bool is_taken(std::size_t word) const { return taken_[word] != nullptr; }
    int guessed() const { return guessed_; }  // places for which nothing was said

    // The taken word of which this one is another: "elder" where he goes on with "or Baron", "1100 gold" where "and
    // again at 1900" follows
    std::optional<std::size_t> fellow_of(std::size_t word) const;
    std::optional<std::size_t> somebody_beside(std::size_t word) const;  // "mid" where "jungler" is taken
    void take_as(std::size_t word, std::size_t fellow) { taken_[word] = taken_[fellow]; }

private:
    std::optional<std::string> value_for(std::string_view place, bool is_how_often);

    Part words_;
    std::vector<const Meaning*> taken_;
    int guessed_ = 0;
};

}
