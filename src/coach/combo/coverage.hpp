#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "base/game/live_match.hpp"

// How far a combo's figure can be trusted.
namespace tarnivel::coach {

struct ComboCoverage {
    std::string grade;                    // "over" where the model is known to say too much, else "untested"
    std::vector<std::string> left_out;    // texts, sorted, each once
    std::vector<std::string> unverified;  // codes, likewise
    Json slot_status;  // by "Q", "W", "E" and "R": "full", "first_stage", "no_damage" or "unsupported"
};
ComboCoverage combo_coverage(std::string_view champion, std::span<const std::string> actions,
                             const LivePlayer& attacker, const OwnState& own);
// What one run of the combo has left out tells more of that.
void add_note_codes(ComboCoverage& coverage, std::span<const std::string> notes);
bool is_general_note(std::string_view note);  // left out of every combo
bool is_overestimated(std::string_view champion);

// The one thing that must hold for a champion's figure, such as a skill shot that hits; nothing where there is none
std::optional<std::string_view> combo_assumption(std::string_view champion, std::span<const std::string> actions,
                                                 bool english);

}
