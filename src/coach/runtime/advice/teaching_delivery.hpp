#pragma once
#include <optional>
#include <string>
#include <vector>
#include "base/game/game_phase.hpp"
#include "coach/runtime/coach_runtime.hpp"

// A lesson that the backend has sent is handed to the player: to the overlay, which has it spoken paragraph by
// paragraph, or to his reminders where it comes as rules.
namespace tarnivel::coach {

// Who has asked, and in which match
struct TeachingAsker {
    explicit TeachingAsker(const CoachServices& services);
    bool operator==(const TeachingAsker&) const = default;

    std::optional<std::int64_t> game_id;
    std::string scope;  // settings::auth_token_scope_hash
};

// All that can be made ready before the live state is locked. The overview of the line-ups is part of it while the
// match loads.
struct PreparedLesson {
    PreparedLesson(const CoachServices& services, const TeachingAsker& asked_by, Json teaching_queue,
                   const Json& response, const Json& client_context);

    Json queue;
    std::vector<Json> books;  // empty where they aren't the player's any more, too
    Json matchup;
    std::string lineup;
    GamePhase phase{};
    std::string session_key;
    TeachingAsker asker;
};

// With the live state's lock held; gives the lesson as it is told from now on, null when there is none.
Json build_teaching_delivery_queue(const CoachServices& services, CoachLiveState& state, PreparedLesson lesson);

// Tells the pages, without the lock. The generation is MainlineMemory::session.
void deliver_opening_brief(CoachRuntime& coach, std::uint64_t generation, const Json& teaching_queue);

// What is to be said of the two line-ups; empty when nobody knows.
std::string build_lineup_context(const CoachServices& services, const Json& client_context);

}
