#pragma once
#include <string_view>
#include <vector>
#include "coach/lanes/jungler_threat.hpp"

// A status is one of several candidates, and each stands or falls by named gates. Their names last for ever.
namespace tarnivel::coach {

struct GateLists {
    std::vector<std::string_view> passed, missing, blocked;  // in the order in which they were asked

    // Yes passes, no blocks, and what isn't known is missing.
    void record(std::string_view gate, Answer answer);
    bool all_passed() const { return missing.empty() && blocked.empty(); }
};

// How a list stands in keys: ["one", "two"]
std::string gate_list_text(const std::vector<std::string_view>& gates);

// What the gates of several actions ask
Answer health_at_least(const TopStatusEvidence& evidence, double ratio);
Answer local_numbers(const TopStatusEvidence& evidence);
Answer wave_can_leave(const TopStatusEvidence& evidence);
Answer no_close_enemy(const TopStatusEvidence& evidence);
Answer no_uncovered_threat(const TopStatusEvidence& evidence);
// For what has been seen, or else may still be so
inline Answer if_seen(bool seen) { return seen ? Answer::yes : Answer::unknown; }

void record_lane_veto(GateLists& gates, const JunglerThreat& threat);
// The policy says how the threat was placed on the map.
Json lane_veto_json(const JunglerThreat& threat, std::string_view position_policy);

}
