#pragma once
#include <memory>
#include <stop_token>
#include <vector>
#include "base/core/async.hpp"
#include "coach/advice/fight_requests.hpp"
#include "coach/advice/support_pilot_tracking.hpp"
#include "coach/facts/sightings.hpp"
#include "coach/facts/status_occlusion.hpp"
#include "coach/facts/status_presence.hpp"
#include "coach/facts/teamfight_state.hpp"
#include "coach/guidance/shown_guidance.hpp"
#include "coach/guidance/status_authority.hpp"
#include "coach/jungle/jungle_state.hpp"
#include "coach/lanes/role_status.hpp"
#include "coach/notices/advisor_events.hpp"
#include "coach/notices/companion_voice.hpp"
#include "coach/notices/match_notices.hpp"
#include "coach/notices/short_reminder.hpp"
#include "coach/questions/questions_state.hpp"
#include "coach/quests/quests_state.hpp"
#include "coach/runtime/live_state_lock.hpp"
#include "coach/runtime/rune_reference_runtime.hpp"
#include "coach/runtime/sighting_forwarder.hpp"
#include "coach/runtime/status/status_state.hpp"
#include "coach/runtime/tick_memory.hpp"
#include "coach/runtime/voice_permission_runtime.hpp"

namespace tarnivel::coach {

struct ReminderEngineState;

// Everything that the coach remembers of the running match. Each part belongs to the library that it comes from; they
// share one lock, which nobody holds while he waits, writes a file or tells others.
struct CoachLiveState {
    CoachLiveState();
    CoachLiveState(CoachLiveState&&) noexcept;
    CoachLiveState& operator=(CoachLiveState&&) noexcept;
    ~CoachLiveState();

    TickMemory tick;
    SightingsMemory sightings;
    OverlapPresenceMemory presence;
    SelfOcclusionMemory occlusion;
    LanesState lanes;
    JungleState jungle;
    StatusAuthorityMemory status_authority;
    ShownGuidance shown;
    std::unique_ptr<ReminderEngineState> reminders;  // never null; only its users know what is in it
    ShortReminderState short_reminder;
    NoticesState notices;
    AdvisorEventsState advisor;
    CompanionVoiceMemory companion;
    QuestionsState questions;
    RuneReferenceState runes;
    SightingForwarding forwarding;
    GameClock game_clock;
    VoicePlan voice_plan;
    StatusState status;
    TeamfightFactsState teamfight;
    TeamfightProfileRequests profile_requests;
    FightTaskbar fight_taskbar;
    SupportPilotState support_pilot;
    SupportPilotTracking support_pilot_tracking;
    QuestsState quests;
    Json enemy_skills;  // as the overlay was told last

    // Requests that were made for what the screen showed
    std::vector<std::stop_source> pending_requests;
    void abort_pending_request_tasks() {
        for (std::stop_source& request : pending_requests) request.request_stop();
        pending_requests.clear();
    }
};

}
