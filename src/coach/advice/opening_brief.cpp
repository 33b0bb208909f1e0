/*
 * Builds the brief about the match plan in its two forms, pending and ready. Both start from
 * brief_of(), so a listener finds the same basic keys in either and can go by "ready"; each form
 * then adds its own. The session goes out as mainlineGeneration, which ties a brief to the
 * identity it was made for.
 */
#include "coach/advice/opening_brief.hpp"
#include "base/core/json_spellings.hpp"
#include "base/core/spellings.hpp"
#include "coach/context/mainline_phase.hpp"

namespace tarnivel::coach {

namespace {

Json brief_of(const PlanPhase& plan, bool is_ready, const Json& opening_brief, const Json& status, const Json& mode,
              std::uint64_t now_ms) {
    Json brief = Json::object(
        {{"ready", is_ready}, {"phase", plan.phase}, {"mainlineGeneration", plan.session}, {"updatedAt", now_ms}});
    // From here on each value is written under two spellings, so readers of either find it. A new
    // field of this kind needs both names.
    set_both(brief, "mainlinePhase", "mainline_phase", mainline_phase_key(plan.phase));
    set_both(brief, "openingBrief", "opening_brief", opening_brief);
    set_both(brief, "openingBriefStatus", "opening_brief_status", status);
    set_both(brief, "generationMode", "generation_mode", mode);
    return brief;
}

}

// The one status serves as openingBriefStatus, as generationMode and inside aiStatus, so the three
// agree. The opening brief itself is null until there is an answer.
Json build_pending_brief(const PlanPhase& plan, std::string_view status, std::uint64_t now_ms) {
    Json brief = brief_of(plan, false, {}, status, status, now_ms);
    brief.set("userRole", plan.role);
    brief.set("role", plan.role);
    brief.set("gameTime", plan.game_time);
    set_both(brief, "guidanceSource", "guidance_source", "ai_mainline");
    set_both(brief, "aiStatus", "ai_status",
             Json::object({{"status", status}, {"provider", "deepseek"}, {"required_for_surface", true}}));
    return brief;
}

// The answer may spell its keys in either way, hence the lists of names. With neither
// opening_brief_status nor generation_mode in it, the status is "ready" and the mode
// "ai_generated"; a generation_mode alone serves for both.
Json build_ready_brief(const PlanPhase& plan, const Json& answer, const PlanTiming& timing, std::uint64_t now_ms) {
    Json brief = brief_of(plan, true, answer["opening_brief"],
                          present_or(answer, {"opening_brief_status", "generation_mode"}, "ready"),
                          present_or(answer, {"generation_mode"}, "ai_generated"), now_ms);
    brief.set("coachPlan", present_or(answer, {"coachPlan", "coach_plan"}, {}));
    brief.set("coachPlanPackage", present_or(answer, {"coachPlanPackage", "coach_plan_package"}, {}));
    brief.set("runtimeContextPack", present_or(answer, {"runtimeContextPack", "runtime_context_pack"}, {}));
    brief.set("aiStatus", present_or(answer, {"aiStatus", "ai_status"}, {}));
    // displayReadyAt is the time at which this brief is built, the same as updatedAt, and not when
    // a page has drawn it. The other three times come from the caller.
    brief.set("generationTiming", Json::object({{"evidenceReadyAt", timing.evidence_ready_ms},
                                                {"requestStartedAt", timing.request_started_ms},
                                                {"responseReceivedAt", timing.response_received_ms},
                                                {"displayReadyAt", now_ms},
                                                {"displayReadyMeaning", "native_event_ready"}}));
    return brief;
}

}
