/*
 * Tells the pages the match's plan and the player's tasks, and keeps the last of each in
 * MatchDocuments so that repeat_briefs can send them again. Documents are stored under the lock
 * and sent after it is released.
 */
#include "coach/runtime/advice/told_plan.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/match_documents.hpp"
#include "services/bridge/ws_messages.hpp"

namespace tarnivel::coach {

// While the next one is being made, and when that fails, the pages keep the plan of the same match.
static bool outlasts(const Json& plan, const Json& brief) {
    // A ready plan of generation 4 survives an unready brief of generation 4, but not one of
    // generation 5 or another ready one. A brief without the ready field counts as unready.
    return plan["ready"].as_bool() == true && brief["ready"].as_bool() != true &&
           plan["mainlineGeneration"] == brief["mainlineGeneration"];
}

void tell_opening_brief(const bridge::ServiceContext& services, const Json& brief) {
    {
        const auto documents = services.bridge.area<bridge::MatchDocuments>().lock();
        if (!outlasts(documents->opening_brief, brief)) documents->opening_brief = brief;
    }
    // The brief is sent even when the kept plan outlasts it, so the pages still hear of the
    // attempt.
    bridge::tell_everyone(services, "opening-brief-update", brief);
}

void tell_quest_brief(const bridge::ServiceContext& services, const Json& brief) {
    {
        const auto documents = services.bridge.area<bridge::MatchDocuments>().lock();
        documents->quest_brief = brief;
        // The time is stored under the same lock as the brief, so the two always match for
        // repeat_briefs.
        documents->quest_brief_told_at = services.bridge.clock().now();
    }
    bridge::emit_to_all(services.application, "quest-opening-brief-update", brief);
}

void repeat_briefs(const bridge::ServiceContext& services) {
    if (!is_loading_or_playing(bridge::current_gameflow_phase(services.bridge))) return;
    // A copy is taken so that the lock isn't held while the messages go out.
    const auto told = services.bridge.area<bridge::MatchDocuments>().copy();
    const auto repeat = [&](std::string_view channel, const Json& brief) {
        if (!brief.is_null()) bridge::emit_to_overlay_main(services.application, channel, brief);
    };
    repeat("opening-brief-update", told.opening_brief);
    // Later it is old news to a page that was loaded again.
    if (services.bridge.clock().now() - told.quest_brief_told_at < 30s)
        repeat("quest-opening-brief-update", told.quest_brief);
}

}
