#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "coach/advice/support_pilot.hpp"

namespace tarnivel::coach {

// What turns single observations into events: something counts only after it has stayed the same for three seconds.
// A part of the coach's live state, under its lock.
struct SupportPilotTracking {
    template <class T>
    struct Candidate {
        T value;
        std::uint64_t since_ms = 0;
    };
    std::optional<bool> in_base;
    std::optional<Candidate<bool>> next_in_base;
    std::optional<std::string> revision;  // of the lane's situation
    std::optional<Candidate<std::string>> next_revision;
    bool could_leave_lane = false;
    std::uint64_t prepared_at_ms = 0;  // when the backend was told last to get ready; 0: never
};

// Takes in the next observation. Another match begins anew. True when the backend is to get ready for a decision, which
// is every 45 seconds while the pilot is on.
bool track_support_pilot(SupportPilotState& pilot, SupportPilotTracking& tracking, SupportPilotObservation seen,
                         std::uint64_t now_ms);

// 16 hexadecimal digits that stand for everything that advice rests on
std::string support_pilot_fingerprint(std::string_view window_key, const Json& fact);

}
