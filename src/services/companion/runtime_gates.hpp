#pragma once
#include <optional>
#include "base/core/json.hpp"
#include "services/companion/power_session.hpp"
#include "services/companion/record_change.hpp"

// What follows for the companion from a change of its record. All of it happens under the record's lock, right after
// the change and for its reason.
namespace tarnivel::companion {

struct RuntimeRecord;

void follow_conversation(RuntimeRecord& record, Change change);  // after its phase, its queue or the service's word
void follow_hearing(RuntimeRecord& record, Change change);       // after how it listens
void recompute_rails(RuntimeRecord& record, Change change);      // before what is only done while they are open
void refresh_gates(RuntimeRecord& record, Change change);        // after anything else that may keep it from acting

// Whoever tells of the machine or its desktop, and which of its sessions is meant, where it is numbered
struct Teller {
    std::string_view source;
    std::optional<std::uint32_t> session_id = {};
};
void follow_power_session(RuntimeRecord& record, PowerSessionEvent event, const Teller& teller, std::uint64_t now_ms);
void follow_desktop(RuntimeRecord& record, const Teller& teller,
                    std::uint64_t now_ms);  // as the record knows it by now
void follow_idleness(RuntimeRecord& record, Change change);

void apply_audio_control(RuntimeRecord& record, const Json& control, std::uint64_t now_ms);

}
