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
};

void record_lane_veto(GateLists& gates, const JunglerThreat& threat);
// The policy says how the threat was placed on the map.
Json lane_veto_json(const JunglerThreat& threat, std::string_view position_policy);

}
