#pragma once
#include <map>
#include "service/reader/reminders/learned_reminder.hpp"

namespace tarnivel::reader {

// What parts of one sentence would mean by themselves, each looked up once
class MomentsOfParts {
public:
    LikelyMoment likeliest(Part part);  // that can be known

private:
    std::map<std::vector<Word>, LikelyMoment> known_;
};

// "When I'm 6 | and he has no Flash"
struct TwoMoments {
    Conditions conditions;
    double sureness = 0;  // of the less likely one
};
std::vector<TwoMoments> two_moments_of(std::string_view text, const std::vector<Word>& sentence, MomentsOfParts& known);

}
