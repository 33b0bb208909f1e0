#pragma once
#include <cstdint>
#include <set>
#include <string>
#include "base/core/shared_json.hpp"
#include "coach/facts/domain_events.hpp"
#include "coach/facts/synthetic_kills.hpp"
#include "coach/facts/turret_plates.hpp"
#include "coach/quests/countable_events.hpp"
#include "coach/quests/quest_capture.hpp"
#include "coach/quests/quest_plan_ticket.hpp"
#include "coach/quests/training_challenge/training_match.hpp"

namespace tarnivel::coach {

// What the coach remembers of a match's tasks. Times are Unix milliseconds, 0 for never.
struct QuestsState {
    SharedJson current_quest_plan;                         // "quest_plan_v1", as it was received last
    std::string stored_plan_key, last_requested_plan_key;  // what the plan, and the last request, were asked for with
    std::uint64_t last_plan_request_at_ms = 0;
    bool plan_request_in_flight = false;
    bool last_plan_request_failed = false;
    QuestPlanTicketSlot plan_request_generation;
    std::string last_brief_plan_id, last_brief_phase_id;  // what the opening was last told of

    // What the game doesn't tell, and what happened as the player's side sees it
    SyntheticKills synthetic_kills;
    TurretPlateTracker turret_plates;
    DomainEventReader domain_events;
    CountableEvents countable_events;
    ObservedEvents observed_events() const { return {synthetic_kills.events, turret_plates.pending_plate_events}; }

    SharedJson last_quest_state, last_emitted_state;  // "quest_runtime_state_v1"
    std::uint64_t last_state_emit_at_ms = 0;
    bool early_phase_rated = false;
    std::set<std::string, std::less<>> toasted_progress_keys;  // points that have been told
    Json teamfight_role_profile;
    QuestCaptureState capture;

    bool training_begun = false;  // decided once for the match
    std::unique_ptr<TrainingMatch> training;
};

}
