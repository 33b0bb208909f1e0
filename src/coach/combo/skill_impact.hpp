#pragma once
#include <span>
#include <string>
#include <vector>

namespace tarnivel::coach {

// What a combo still leaves of the target when one skill misses.
struct SkillImpact {
    std::string skill;
    double left = 0;
};

// "missing Q leaves about 130", in tens, for the first entries.
std::vector<std::string> skill_impact_lines(std::span<const SkillImpact> entries, bool english, std::size_t limit);

}
