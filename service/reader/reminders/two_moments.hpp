#pragma once
#include <map>
#include <optional>
#include "service/reader/reminders/learned_reminder.hpp"

namespace tarnivel::reader {

// What parts of one sentence would mean by themselves, each looked up once
class MomentsOfParts {
public:
    const std::vector<LikelyMoment>& of(std::span<const Word> part);
    LikelyMoment likeliest(std::span<const Word> part);  // that can be known
    double sureness_of_known(std::span<const Word> part);

private:
    std::map<std::vector<Word>, std::vector<LikelyMoment>> known_;
};

// "When I'm 6 | and he has no Flash"
struct TwoMoments {
    std::string_view first, second;  // their kinds
    Conditions conditions;
    double sureness = 0;     // of the less likely one
    bool is_joined = false;  // by words or marks
};
std::vector<TwoMoments> two_moments_of(std::string_view text, const std::vector<Word>& sentence, MomentsOfParts& known);

// "When I have TP | and dragon is coming up": the one of two that can be known, and what it leaves out
std::optional<Conditions> known_half_of(std::string_view text, const std::vector<Word>& sentence);

}
