/*
 * Works out the jungler's status for one tick and records the evidence behind it.
 * evaluate_lane_pressure_status makes a JungleTick from the view and runs it once. The run goes
 * from the lane window to the status, then to the verdict, the live state, the authority summary
 * and the situation, and later steps use what earlier ones made. The caches handed in are what
 * this code carries from one tick to the next. status_view later joins the parts of a finished
 * record into one compact document.
 */
#include "coach/jungle/jungle_status.hpp"
#include "base/core/json_spellings.hpp"
#include "base/core/numbers.hpp"
#include "base/core/spellings.hpp"
#include "base/game/coach_payload.hpp"
#include "base/game/match_fields.hpp"
#include "coach/context/live_rune_context.hpp"
#include "coach/facts/monster_kills.hpp"
#include "coach/facts/power_windows.hpp"
#include "coach/jungle/jungle_evidence.hpp"
#include "coach/jungle/jungle_live_state.hpp"
#include "coach/jungle/jungler_reports.hpp"
#include "coach/jungle/objectives/jungle_power.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/evidence/runtime_authority.hpp"

namespace tarnivel::coach {

namespace {

// The lanes with all that is known of both teams
Json completed_champions(const RoleView& view) {
    // Without an object there is nothing to add members to, so the value goes back as it came.
    if (!view.lane_state.is_object()) return view.lane_state;
    Json champions = view.lane_state;
    // The snake-case copy is removed because only the camel-case one is computed anew for this
    // game time. Left in, it would let a reader pick up the older figures.
    champions.erase("team_power_context");
    champions.set(
        "teamPowerContext",
        current_team_power_window(first_present_key(view.coach_plan, {"teamPowerContext", "team_power_context"}),
                                  view.tick.game_time));
    // The report is null when none is known or when it is too long, and then nothing is added.
    if (const Json& report = reported_enemy_jungler(view.live_context); !report.is_null())
        champions.set("enemyJungleTracking",
                      Json::object({{"available", true}, {"source", "runtime_evidence_cache"}, {"raw", report}}));
    // The flag must be there and be true; a missing one counts as not available.
    if (view.enemy_jungle_tracking["available"].as_bool() == true)
        set_both(champions, "enemyJungleTrackingState", "enemy_jungle_tracking_state", view.enemy_jungle_tracking);
    return champions;
}

// A gank light counts as recent up to and including 12 seconds. At now_ms 20'000 one taken at
// 8'000 is returned and one taken at 7'999 is not. A light stamped later than the tick is ruled
// out before the subtraction, since an unsigned difference would wrap round. Returns null when
// there is no such light.
const StatusLightEntry* recent_gank(const RoleView& view) {
    constexpr std::uint64_t recent_ms = 12'000;
    const StatusLightEntry* last = view.last_gank_light;
    const bool is_recent = last && is_gank_action(last->action) && last->taken_at_ms <= view.tick.now_ms &&
                           view.tick.now_ms - last->taken_at_ms <= recent_ms;
    return is_recent ? last : nullptr;
}

// A plan passes only with the expected schema version, no reason for being unavailable, and at
// least one task. Otherwise the shared null document is returned; it is static so that the
// reference stays valid.
const Json& usable_quest_plan(const Json& plan) {
    static const Json none;
    const bool is_usable = first_present_key(plan, {"schemaVersion", "schema_version"}).as_text() == "quest_plan_v1" &&
                           plan["unavailable"].is_null() &&
                           !first_present_key(plan, {"tasksById", "tasks_by_id"}).members().empty();
    return is_usable ? plan : none;
}

Json objective_counts(const LiveMatch& match) {
    return build_objective_evidence_snapshot({}, monster_kills(match).counters(match.own_team));
}

// The work of a single tick. It keeps references into the view, so the view must outlive it. Call
// run() once per object, because its last step moves champions_ away.
class JungleTick {
public:
    explicit JungleTick(const RoleView& view)
        : view_(view),
          lane_pressure_(first_present_key(view.visual_evidence, {"lanePressure", "lane_minion_counts"})),
          champions_(completed_champions(view)),
          own_state_(self_resource_frame(view.tick.match)) {
        // Lane and source change together. Without a lane from the minimap, the lane stays empty
        // and the source keeps its default, which says that it is unavailable.
        if (const auto lane = evidence::minimap_camera_view_evidence(view.visual_evidence)) {
            camera_lane_ = *lane;
            camera_source_ = "ostrel_minimap_camera_box";
        }
    }

    JungleEvaluation run(JungleCaches& caches) {
        const LiveMatch& match = view_.tick.match;
        // The window comes first because both the target lane of the evidence and the gank
        // evaluation depend on it. There may be none; the evaluator then gets a null pointer.
        const auto window =
            choose_lane_window(caches.windows, {.visual_evidence = view_.visual_evidence,
                                                .champions = champions_,
                                                .live_context = view_.live_context,
                                                .self = {team_label(match.own_team), match.own_champion()},
                                                .camera_lane = camera_lane_,
                                                .now_ms = view_.tick.now_ms});
        Json visual_model = visual_lane_model(view_.visual_evidence, camera_lane_, camera_source_);
        Json evidence = jungle_evidence(window, visual_model);
        Json status = evaluate_gank_window(caches.objective_lanes, {.tick = view_.tick,
                                                                    .own_health = own_state_["healthPct"],
                                                                    .lane_pressure = lane_pressure_,
                                                                    .visual_evidence = view_.visual_evidence,
                                                                    .champions = champions_,
                                                                    .camera_lane = camera_lane_,
                                                                    .window = window ? &*window : nullptr,
                                                                    .coach_plan = view_.coach_plan,
                                                                    .quest_plan = usable_quest_plan(view_.quest_plan),
                                                                    .last_gank = recent_gank(view_),
                                                                    .objective_key = view_.objective_key,
                                                                    .objective_label = view_.objective_label});
        // The bubble may refer into status. The verdict and the live state are therefore built
        // from it before status is changed and moved out below.
        const Json& bubble = status_bubble_of(status);
        JungleLiveRecord live;
        // One moment serves both documents, so their times are the same.
        const JungleStatusMoment moment{view_.tick.game_time, view_.tick.now_ms};
        live.live_verdict = evaluate_jungle_status(bubble, moment);
        live.live_state = build_jungle_live_state(bubble, live.live_verdict, view_.enemy_jungle_tracking, moment);
        // live must already hold the verdict and the live state here, or the summary would be
        // built with nulls in their place.
        live.runtime_authority = authority(live, status, evidence, visual_model);
        // The frame is attached after the summary has read the status, so the summary doesn't
        // contain itself. A null status is left alone, since null is how the caller learns that
        // there is nothing to say.
        if (!status.is_null()) evidence::attach_runtime_authority_frame(status, live.runtime_authority);
        // This has to stay last: it moves the evidence and the visual model, which the steps above
        // still read.
        live.situation = situation(std::move(evidence), std::move(visual_model));
        return {std::move(status), std::move(live)};
    }

private:
    Json jungle_evidence(const std::optional<LaneWindowRecord>& window, const Json& visual_model) const {
        Json record = jungle_runtime_evidence({.live_context = view_.live_context,
                                               .target_lane = jungle_target_lane(view_.live_context, window),
                                               .window = window,
                                               .camera_lane = camera_lane_,
                                               .camera_source = camera_source_,
                                               .lane_pressure = lane_pressure_,
                                               .visual_model = visual_model,
                                               .champions = champions_});
        // The same condition as in completed_champions, so the jungle evidence and the lanes agree
        // on whether tracking is known.
        if (view_.enemy_jungle_tracking["available"].as_bool() == true)
            set_both(record, "enemyJungleTrackingState", "enemy_jungle_tracking_state", view_.enemy_jungle_tracking);
        return record;
    }

    // Hands the tick's findings over for one summary, adding the objective counts and runes that
    // only this step needs. team_power receives the whole coach plan, not just its power section;
    // the window computed for this game time travels inside champions_.
    Json authority(const JungleLiveRecord& live, const Json& status, const Json& evidence,
                   const Json& visual_model) const {
        const LiveMatch& match = view_.tick.match;
        const Json objectives = objective_counts(match), runes = build_live_rune_context(match);
        return evidence::build_runtime_authority_summary({.role = "JUNGLE",
                                                          .champion = match.own_champion(),
                                                          .team = team_label(match.own_team),
                                                          .game_time = view_.tick.game_time,
                                                          .camera_lane = camera_lane_,
                                                          .camera_source = camera_source_,
                                                          .client_context = view_.tick.client_context,
                                                          .visual_evidence = view_.visual_evidence,
                                                          .lane_pressure = lane_pressure_,
                                                          .objectives = objectives,
                                                          .visual_model = visual_model,
                                                          .jungle_evidence = evidence,
                                                          .champions = champions_,
                                                          .runes = runes,
                                                          .enemy_jungle_tracking = view_.enemy_jungle_tracking,
                                                          .jungle_live_state = live.live_state,
                                                          .jungle_live_verdict = live.live_verdict,
                                                          .team_power = view_.coach_plan,
                                                          .status = status});
    }

    // The last step: it takes what the others have read.
    Json situation(Json evidence, Json visual_model) {
        // Starts from the runtime evidence of the live context, less its oversized members, or
        // from an empty object when there is none. The tick's own findings are set afterwards so
        // that they stand in place of members with the same name.
        Json view = short_members(first_object_field(view_.live_context, {"runtimeEvidence", "runtime_evidence"}));
        view.set("source", "native_realtime_coach");
        view.set("visualModel", std::move(visual_model));
        view.set("lanePressure", lane_pressure_);
        view.set("jungleRuntimeEvidence", std::move(evidence));
        // Set whether or not tracking is available, unlike in the jungle evidence and the lanes,
        // so a reader has to look at its flag.
        view.set("enemyJungleTrackingState", view_.enemy_jungle_tracking);
        view.set(
            "cameraLaneInspection",
            camera_lane_.empty() ? Json() : Json::object({{"currentLane", camera_lane_}, {"source", camera_source_}}));
        // The move leaves champions_ without a usable value, so the evaluator, the evidence and
        // the authority summary must have read it by now.
        view.set("championState", std::move(champions_));
        view.set("policy", Json::object({{"hp_visual_evidence", "soft_signal_only"},
                                         {"runes", "official_live_client_data_when_available"},
                                         {"runtime_evidence_cache_max_age_ms", 10'000},
                                         {"low_confidence_visual_results_do_not_become_facts", true},
                                         {"jungle_authority_owner", "runtime_authority_frame_v1"}}));
        return view;
    }

    const RoleView& view_;
    // Refers into the view's visual evidence, or to whatever first_present_key gives when neither
    // key is there. It isn't a copy.
    const Json& lane_pressure_;
    // champions_ is a separate document, so the members added to it don't reach the lane state in
    // the view.
    Json champions_, own_state_;
    std::string_view camera_lane_, camera_source_ = "camera_lane_unavailable";
};

}

JungleEvaluation evaluate_lane_pressure_status(JungleCaches& caches, const RoleView& view) {
    return JungleTick(view).run(caches);
}

// Works on a copy of the situation, so the record stays as it was and can be asked again. The
// record's own runtime_authority isn't added.
Json JungleLiveRecord::status_view() const {
    Json view = situation;
    set_both(view, "jungleLiveState", "jungle_live_state", live_state);
    set_both(view, "jungleLiveVerdict", "jungle_live_verdict", live_verdict);
    // run() leaves status empty, so the bubble is null here until a shown status has been stored
    // in the record.
    view.set("statusBubble", status ? status_bubble_of(*status) : Json());
    return compact_coach_payload(view, {"runtime_authority", "status_bubble", "enemy_jungle_tracking_state",
                                        "jungle_runtime_evidence", "visual_model", "runtimeAuthority"});
}

// The player may be missing from the match: the level is then null, dead is false and the item
// count is 0. An unknown health share is written as 0, whereas an unknown resource share is null,
// so only the latter can be told apart from a real zero.
Json self_resource_frame(const LiveMatch& match) {
    const LivePlayer* me = match.me();
    const auto resource = match.own.resource_share();
    return Json::object({{"level", me ? Json(me->level) : Json()},
                         {"gold", match.own.gold},
                         {"dead", me && me->dead == true},
                         {"healthPct", to_thousandths(match.own.health_share().value_or(0))},
                         {"manaPct", resource ? Json(to_thousandths(*resource)) : Json()},
                         {"itemCount", me && me->items ? me->items->size() : 0}});
}

}
