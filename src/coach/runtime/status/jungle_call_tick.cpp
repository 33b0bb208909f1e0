/*
 * Runs the jungle call through one tick and collects its results in the outcome. The call's state
 * is evaluated first, because the active call, the light and the reported call are all read from
 * it afterwards. A gank follow-up is then closed, continued or started from the same inputs, and
 * the events are appended last, apart from one that a newly started follow-up may give at once.
 */
#include "coach/runtime/status/jungle_call_tick.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "base/game/player_champion.hpp"
#include "coach/context/status_bubble.hpp"
#include "coach/jungle/jungle_call_events.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/evidence/visual_evidence.hpp"

namespace tarnivel::coach {

namespace {

// Compares copy ids by prefix, so what comes after the dot doesn't matter. A missing id reads as
// empty text and matches none.
bool is_gank_call_status(MatchRole role, const Json& status) {
    const std::string_view copy = status_bubble_of(status)["copyId"].as_text().value_or("");
    return role == MatchRole::jungle &&
           (copy.starts_with("gank_window_go.") || copy.starts_with("gank_window_map_go.") ||
            copy.starts_with("gank_window_counter."));
}

// The player's own icon; none when it isn't there, or there are two.
std::optional<FollowupPositionSample> own_position(const TickView& tick, const Json& visual) {
    const auto observed = evidence::evidence_observed_at_ms(visual);
    const Json* positions = evidence::minimap_positions_array(visual);
    const LivePlayer* me = tick.match.me();
    // Without a time, positions, a known player or fresh evidence there is no position at all; an
    // old one would be noted at the wrong second.
    if (!observed || !positions || !me || !evidence::evidence_hp_ratio_fresh(visual, tick.now_ms)) return {};

    auto is_own = [&](const Json& entry) {
        // The raw team is accepted under two spellings and can only rule an icon out. An entry
        // without it still counts if it is marked as an ally and shows the player's champion.
        const Json* raw_team = first_member(entry, {"teamRaw", "team_raw"});
        const bool is_other_team = raw_team && raw_team->is_text() && team_named(text_of(*raw_team)) != me->team;
        return entry["team"].as_text() == "ally" && !is_other_team && me->is_champion(icon_champion_key(entry));
    };
    if (std::ranges::count_if(positions->items(), is_own) != 1) return {};
    const auto at = evidence::minimap_evidence_from_entry(*std::ranges::find_if(positions->items(), is_own));
    return at ? std::optional(FollowupPositionSample{*at, *observed}) : std::nullopt;
}

// Leaves the active call null; the caller sets it once these inputs have replaced the plain ones.
FollowupTick followup_inputs(const TickView& tick, const Json& visual_evidence) {
    return {.now_ms = tick.now_ms,
            .game_time = tick.game_time,
            .position = own_position(tick, visual_evidence),
            .kills = recent_champion_kills(tick.match, tick.game_time),
            .has_events = tick.match.tells_events};
}

Json tick_record(const TickView& tick, const Json& current_call, const Json& event) {
    // When it isn't known whether the player is dead, selfAlive is null, not false.
    const auto dead = tick.match.own_dead();
    return Json::object({{"schemaVersion", "jungle_call_tick_v1"},
                         {"gameTimeMs", whole_ms(tick.game_time)},
                         {"observedAtMs", tick.now_ms},
                         {"selfAlive", dead ? Json(!*dead) : Json()},
                         {"currentCall", current_call},
                         {"event", event}});
}

void add_event(StatusOutcome& outcome, Json event) {
    if (!event.is_null()) outcome.events.push_back(std::move(event));
}

}

// The state may still hold a call from another match, so its id is compared as text with the game
// key. Id 123 matches the key "123"; a state without an id gives no light.
Json reminder_light_from_jungle_call(const JungleCallState& state, std::string_view game_key, std::uint64_t now_ms) {
    const bool is_of_match = state.game_id && std::to_string(*state.game_id) == game_key;
    return is_of_match ? jungle_call_json(state, now_ms) : Json();
}

void run_jungle_call_tick(CoachLiveState& state, const TickView& tick, const Json& status, const Json& visual_evidence,
                          bool reminder_lights_enabled, StatusOutcome& outcome) {
    // Empty when the key isn't a number. The call is evaluated even so, but no tick record is
    // written below.
    const auto game_id = parse_i64(tick.game_key);
    JungleCallState& calls = state.jungle.call;
    GankFollowupState& followup = state.status.followup;

    const auto change = evaluate_jungle_call(
        calls,
        {.game_id = game_id,
         .role = tick.role,
         .game_time = tick.game_time,
         .now_ms = tick.now_ms,
         .jungler_sighting = fresh_battlefield_facts(state.sightings, tick.game_key, tick.game_time)},
        status);

    FollowupTick seen{.now_ms = tick.now_ms, .game_time = tick.game_time};
    // Positions and kills are gathered only while a gank is followed or this status could start
    // one; other ticks get by with the times.
    if (followup.pending || is_gank_call_status(tick.role, status)) seen = followup_inputs(tick, visual_evidence);
    // Must come after the evaluation, which can change the call, and after the assignment above,
    // which would overwrite the pointer.
    seen.active_call = active_jungle_call(calls, tick.now_ms);
    Json ended = observe_followup_game(followup, game_id, tick.game_time, tick.now_ms);
    // Skipped when the change of match has already given a record, so one tick doesn't close two
    // follow-ups here.
    if (ended.is_null()) ended = update_gank_followup(followup, seen);
    // Starting comes after the old follow-up has had its chance to end, since a pending one blocks
    // a new one. The new one is updated at once, so this tick's position and kills aren't lost. A
    // change with a skip reason isn't followed, though it still becomes an event below.
    if (change && !change->skip_reason) {
        start_gank_followup(followup, change->call_event_id, change->call, seen);
        add_event(outcome, update_gank_followup(followup, seen));
    }

    const Json light = reminder_light_from_jungle_call(calls, tick.game_key, tick.now_ms);
    // Evaluated with a null light too, so that the light's own state hears that the call is gone.
    outcome.reminder_lights = evaluate_reminder_light(state.notices.lights,
                                                      {.game_id = tick.game_key,
                                                       .role = match_role_label(tick.role),
                                                       .enabled = reminder_lights_enabled,
                                                       .now_ms = tick.now_ms},
                                                      light);
    outcome.jungle_call = jungle_call_json(calls, tick.now_ms);

    const Json event = change ? build_jungle_call_event(*change) : Json();
    add_event(outcome, event);
    if (tick.role == MatchRole::jungle && game_id) add_event(outcome, tick_record(tick, outcome.jungle_call, event));
    add_event(outcome, std::move(ended));
}

}
