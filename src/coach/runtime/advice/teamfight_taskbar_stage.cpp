/*
 * Runs two stages that get fight advice from the backend. The profile stage fetches the player's
 * part in fights and stores it in the live state, where the taskbar stage picks it up for its own
 * question. The taskbar stage updates the facts on both teams, follows the current objective fight
 * and shows a record for it, or asks for one. Answers come back in tasks that lock the live state
 * themselves. Messages go out with the lock released, because show_fight_taskbar takes it too.
 */
#include "coach/runtime/advice/teamfight_taskbar_stage.hpp"
#include "base/core/log.hpp"
#include "base/core/spellings.hpp"
#include "base/game/player_champion.hpp"
#include "coach/backend/sidecar_observation.hpp"
#include "coach/context/game_key.hpp"
#include "coach/context/lane_authority.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/facts/teamfight_facts.hpp"
#include "coach/guidance/decision_records.hpp"
#include "coach/quests/knowledge_context.hpp"
#include "coach/runtime/advice/own_skill_hud.hpp"
#include "coach/runtime/live_state.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/ws_messages.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};

// Both stages ask this first. An unknown role gets no advice, whatever the settings say.
bool wants_fight_advice(const CoachServices& services, const TickView& tick) {
    return tick.role != MatchRole::unknown && role_feature_enabled(services.settings, tick.role, "liveBubbles");
}

// The status on show, while its call to act holds; else null.
Json current_status(const CoachLiveState& state, std::uint64_t now_ms) {
    const StatusAuthorityMemory& authority = state.status_authority;
    // At the moment of expiry the status no longer holds: one that expires at 5000 is given at
    // 4999 and is null at 5000.
    const bool holds =
        !authority.last_copy_unconfirmed && now_ms < action_decision_expires_at_ms(authority.last_payload);
    return holds ? authority.last_payload : Json();
}

// Callers mustn't hold the live lock, as it is taken in here. The record is stamped with the
// clock's time now, which for an answer from a task is later than the tick that asked.
void show_fight_taskbar(const CoachServices& services, GuardedLiveState& live, Json record) {
    constexpr std::string_view source = "tarnivel_desktop_live_coach";
    // A const view of the same record: it reads without changing and also sees the fields that are
    // set further down.
    const Json& shown = record;
    const std::uint64_t now = services.bridge.clock().unix_ms_u64();
    set_both(record, "runtimeSource", "runtime_source", source);
    set_both(record, "updatedAt", "updated_at", now);
    // These are copies of their own, since the record is still written to below.
    const std::string game_key(json_first_string(shown, {"gameId", "game_id"}));
    const std::string episode_id(json_first_string(shown, {"episodeId", "episode_id"}));
    {
        const auto state = live.lock();
        // Facts are added to an available record alone, and before take_taskbar_to_show judges it,
        // so what is judged is what would be sent.
        if (shown["state"].as_text() == "available")
            record.set("teamfightFacts", build_teamfight_facts(state->teamfight, game_key, episode_id, now));
        // A refusal here means no log line, no message and no decision event.
        if (!take_taskbar_to_show(state->fight_taskbar, record, now)) return;
    }
    log::info(target, "teamfight taskbar update emitted",
              {{"episode_id", episode_id},
               {"role", shown["role"]},
               {"teamfight_role", json_first_string(shown, {"teamfightRole", "teamfight_role"})},
               {"state", shown["state"]}});
    bridge::tell_everyone(services, "teamfight-taskbar-update", record);
    record_runtime_decision_event(services, build_teamfight_runtime_event(record));
}

// The task has its own copy of the services and of the key but refers to the live state, which
// must outlive it.
void ask_for_taskbar(const CoachServices& services, GuardedLiveState& live, const std::string& key, Json context) {
    services.tasks.start("teamfight taskbar",
                         [services, &live, key, context = std::move(context)](const Scope& scope) mutable {
                             auto answer = request_fight_taskbar(services, scope, std::move(context));
                             // When the scope is stopping, the request stays unsettled and its
                             // answer is dropped.
                             if (scope.stopping()) return;
                             std::optional<Json> record;
                             {
                                 const auto state = live.lock();
                                 // The time is read after the answer has come, so a status that
                                 // ran out during the request no longer counts.
                                 const std::uint64_t now = services.bridge.clock().unix_ms_u64();
                                 record = settle_taskbar_request(state->fight_taskbar, key, std::move(answer),
                                                                 current_status(*state, now), now);
                             }
                             // This waits until the block above has released the lock, which
                             // show_fight_taskbar needs.
                             if (record) show_fight_taskbar(services, live, *std::move(record));
                         });
}

// One pass for one tick. It holds references to its arguments, so it is made and run in a single
// expression and isn't kept.
class FightStage {
public:
    FightStage(const CoachServices& services, GuardedLiveState& live, const TickView& tick)
        : services_(services),
          live_(live),
          tick_(tick),
          game_id_(bridge::current_game_id(services.bridge)),
          game_key_(match_context_game_id(tick.snapshot, tick.client_context, game_id_)) {}

    void run() {
        const bool is_enabled = wants_fight_advice(services_, tick_) && has_lane_authority(tick_.client_context);
        // The fight is looked for before the lock is taken, as this needs just the tick and the
        // observation.
        auto fight = is_enabled && !game_key_.empty() ? fight_in_sight() : std::nullopt;
        Json reference, taskbar;
        std::optional<TeamfightEpisode> episode;
        bool has_ended = false;
        {
            const auto state = live_.lock();
            FightTaskbar& fights = state->fight_taskbar;
            // The id is noted before tracking changes the episode; the comparison below depends on
            // it.
            const std::string before = episode_id(fights);
            if (is_enabled) {
                update_teamfight_state(state->teamfight, game_key_, tick_.match, tick_.now_ms);
                reference = build_coach_reference(state->teamfight, game_key_, match_role_label(tick_.role),
                                                  tick_.now_ms, state->tick.mainline.opening_facts);
            } else {
                // With advice off, the facts and the fight are forgotten, so nothing old comes
                // back when it is turned on again. A fight that was going on is then reported as
                // ended below.
                state->teamfight = {};
                fights.fights = {};
            }
            track_objective_fight_episode(fights.fights, game_key_, std::move(fight), tick_.now_ms);
            episode = fights.fights.episode;
            // From "a" to "b", or from "a" to none, a fight has ended; from none to "b" none has.
            has_ended = !before.empty() && episode_id(fights) != before;
            taskbar = taskbar_of_current_fight(fights, current_status(*state, tick_.now_ms), tick_.now_ms);
        }
        if (!reference.is_null()) show_reference(std::move(reference));
        // The end is told before the record of a new fight. In the other order it would come on
        // top of that record.
        if (has_ended) show_fight_taskbar(services_, live_, ended_fight_taskbar(tick_, game_key_));
        if (!taskbar.is_null())
            show_fight_taskbar(services_, live_, std::move(taskbar));
        else if (episode && !services_.backend.lacks(backend::endpoint::teamfight_taskbar))
            ask_about(*episode);
    }

private:
    // An empty string stands for no fight.
    static std::string episode_id(const FightTaskbar& taskbar) {
        return taskbar.fights.episode ? taskbar.fights.episode->episode_id : std::string();
    }

    std::optional<TeamfightEpisode> fight_in_sight() const {
        const std::string_view champion = tick_.match.own_champion();
        const SharedJson observation = usable_ostrel_observation(services_, tick_, champion);
        return detect_objective_fight_window(tick_.match,
                                             evaluate_local_presence(tick_.match, observation, tick_.now_ms));
    }

    void show_reference(Json reference) const {
        const Json& known = reference;
        // The reference must say outright that it is fresh; a missing mark counts as stale. The
        // placement is then set to null and not left out.
        const bool shows_skills = known["fresh"].as_bool() == true && !known["ownSkillUpgrade"].is_null();
        reference.set("ownSkillHud", shows_skills ? own_skill_hud_placement(services_) : Json());
        // The champion's name is in the game's language, which needn't be the player's here.
        reference.set("championKey", champion_key_from_alias(text_of(known["champion"])));
        bridge::tell_everyone(services_, "coach-reference-update", reference);
    }

    void ask_about(const TeamfightEpisode& episode) const {
        const std::string& key = episode.episode_id;
        Json profile;
        {
            const auto state = live_.lock();
            // Admission and the copy of the profile share one lock. The stage comes by here on
            // each tick that has a fight without a record, and admission decides whether another
            // request may start.
            if (!admit_taskbar_request(state->fight_taskbar, key, tick_.now_ms)) return;
            profile = state->quests.teamfight_role_profile;
        }
        Json context = detect_teamfight_windows(tick_,
                                                {.kind = "teamfight_window",
                                                 .dedupe_key = key,
                                                 .target_objective = episode.area,
                                                 .game_time = episode.game_time_sec,
                                                 .power_lead = team_power_diff(tick_.match),
                                                 .kill_count = static_cast<std::int64_t>(episode.local_kill_count)},
                                                profile, game_id_);
        build_teamfight_context(episode, context);
        // The lock is taken again for the facts, so they are those of this moment and not of the
        // admission.
        const Json facts = build_teamfight_facts(live_.lock()->teamfight, game_key_, key, tick_.now_ms);
        // Both spellings get the same facts, and after build_teamfight_context, so nothing it
        // writes there can replace them.
        for (const char* fight : {"teamfightContext", "teamfight_context"})
            context.member(fight).set("teamfightFacts", facts);
        ask_for_taskbar(services_, live_, key, std::move(context));
    }

    const CoachServices& services_;
    GuardedLiveState& live_;
    const TickView& tick_;
    const std::optional<std::int64_t> game_id_;
    // The key is worked out from game_id_, so it must stay declared after it: members are
    // initialised in the order of their declaration.
    const std::string game_key_;
};

}

void run_teamfight_profile_stage(const CoachServices& services, GuardedLiveState& live, const TickView& tick) {
    if (!wants_fight_advice(services, tick) || services.backend.lacks(backend::endpoint::teamfight_profile)) return;
    // A reason means that the lane isn't settled well enough to ask; it is logged at debug level
    // and the stage ends.
    if (const auto reason = resolve_lane_authority(tick.client_context).reason) {
        log::debug(target, "teamfight profile request blocked",
                   {{"role", match_role_label(tick.role)}, {"reason", *reason}});
        return;
    }
    const auto game_id = bridge::current_game_id(services.bridge);
    const std::string key = teamfight_profile_key(build_quest_match_up(tick, game_id));
    {
        const auto state = live.lock();
        // The profile already held is shown to the admission along with the key, which is made
        // from the match-up and the game id.
        if (!admit_profile_request(state->profile_requests, key, state->quests.teamfight_role_profile, tick.now_ms))
            return;
    }
    // The context is built as the task is made, so the task keeps no reference to the tick.
    services.tasks.start(
        "teamfight profile",
        [services, &live, key, context = build_quest_knowledge_context(tick, game_id)](const Scope& scope) mutable {
            auto answer = request_teamfight_profile(services, scope, std::move(context));
            if (scope.stopping()) return;
            const auto state = live.lock();
            // The request is settled whatever the answer was. A missing or null profile then
            // leaves the earlier one in place.
            auto profile = settle_profile_request(state->profile_requests, key, std::move(answer));
            if (profile && !profile->is_null()) state->quests.teamfight_role_profile = *std::move(profile);
        });
}

void run_teamfight_taskbar_stage(const CoachServices& services, GuardedLiveState& live, const TickView& tick) {
    FightStage(services, live, tick).run();
}

}
