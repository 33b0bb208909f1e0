/*
 * Runs the reminder pass of a tick: it loads the rules and preferences, tells the pages the
 * opening, evaluates the rules, and then hands the results on. What touches the reminder state
 * happens in one stretch under the live lock. The results leave it as a bundle of plain values, so
 * that lights, sounds, records and delivery follow after the lock is released. Notices are
 * filtered and completed before lights and capsules are made from them, which keeps those in step
 * with what is delivered.
 */
#include "coach/runtime/coach_notices_runtime.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "coach/backend/sidecar_observation.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/facts/battlefield.hpp"
#include "coach/guidance/decision_records.hpp"
#include "coach/guidance/reminder_light_runtime.hpp"
#include "coach/jungle/jungle_call_events.hpp"
#include "coach/reminders/conditions/buildings.hpp"
#include "coach/reminders/conditions/situation.hpp"
#include "coach/reminders/engine/evaluation.hpp"
#include "coach/reminders/engine/purchase_advice.hpp"
#include "coach/reminders/engine/state.hpp"
#include "coach/reminders/library/game_rules.hpp"
#include "coach/reminders/library/reminder_runtime.hpp"
#include "coach/reminders/library/reminder_session_runtime.hpp"
#include "coach/runtime/coach_live_context.hpp"
#include "coach/runtime/enemy_skills_runtime.hpp"
#include "coach/runtime/fired_reminders.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/notice_delivery.hpp"
#include "coach/runtime/objective_calls.hpp"
#include "coach/runtime/status/jungle_call_tick.hpp"
#include "coach/speech/voice_receipts.hpp"
#include "coach/voice/flash/flash_timers.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/draft/draft_runtimes.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach::coach_notices_runtime"};

// Read once per pass, so a setting changed midway counts from the next pass on.
struct Preferences {
    explicit Preferences(const settings::Settings& settings)
        : opening(settings::system_reminder_enabled(settings, "opening")),
          supply(settings::system_reminder_enabled(settings, "supply")) {
        const Json stored = settings::read_reminder_preferences(settings);
        // The defaults differ: with nothing stored, the lights are off while the lane recall light
        // is on. The second has no effect until the first is switched on.
        lights = stored["reminderLightEnabled"].as_bool() == true;
        lane_recall_lights = stored["laneRecallLightEnabled"].as_bool() != false;
        disabled_system_reminders = stored["disabledSystemReminders"];
    }

    bool lights = false, lane_recall_lights = false, opening = false, supply = false;
    Json disabled_system_reminders;
};

// What a pass has made, for those who are told after it
struct PassOutcome {
    // Filled under the live lock and used after it, so it holds values and no references into the
    // live state.
    std::vector<Json> fired, lights, session_fires, voice_verdicts, decision_events;
};

// Called while the pass is being constructed, so the match is remembered before its rules are
// loaded and before any other step of the pass.
SharedRules rules_of_match(const CoachServices& services, const TickView& tick) {
    remember_match_context(services, tick);
    return load_game_reminder_rules(services);
}

// Made for a single tick. It keeps references to its arguments and must not outlive the call that
// made it.
class NoticesPass {
public:
    NoticesPass(const CoachServices& services, GuardedLiveState& live, const TickView& tick)
        : services_(services), live_(live), tick_(tick) {}

    void run() {
        tell_enemy_skills(services_, live_, tick_);
        const Json opening = tell_opening();
        // The live lock is taken and released inside; the steps below work from the outcome.
        PassOutcome outcome = evaluate(opening);
        publish_reminder_lights(services_, outcome.lights);
        // Locks the live state itself and reads the capsules that the evaluation has just built,
        // so it belongs after it.
        emit_reminder_timers(services_, live_, tick_.now_ms);
        emit_reminder_sounds(services_, outcome.fired);
        // Switched-off bubbles don't end the pass: recording and delivery are both told of the
        // switch and go on from there.
        const bool live_bubbles = role_feature_enabled(services_.settings, tick_.role, "liveBubbles");
        record_fired_reminders(services_, tick_, {*rules_, live_bubbles}, outcome.fired);
        record_session_notices(services_, outcome.session_fires);
        for (const Json& verdict : outcome.voice_verdicts) reminder_voice_verdict(services_, tick_.game_key, verdict);
        // The events are moved out here and can't be used further down.
        for (Json& event : outcome.decision_events) record_runtime_decision_event(services_, std::move(event));
        // Delivery comes last, when the notices and verdicts of this pass have been recorded.
        for (const Json& notice : outcome.fired)
            deliver_fired_notice(services_, live_, tick_,
                                 {.rules = *rules_, .live_bubbles = live_bubbles, .is_english = is_english_}, notice);
    }

private:
    // The card of this match and role, or that there is none; the pages are told every time.
    Json tell_opening() {
        Json facts = live_.lock()->tick.mainline.opening_facts;
        // The test for an empty key matters: without it, facts that carry no game id could match a
        // tick that has none.
        const bool is_current = !tick_.game_key.empty() && facts["nativeGameId"].as_text() == tick_.game_key &&
                                facts["nativeRole"].as_text() == match_role_label(tick_.role);
        // Emptied facts are still sent and returned, so the pages and the rules agree that there
        // is no opening.
        if (!is_current) facts = {};
        bridge::emit_to_all(services_.application, "coach-opening-update", facts);
        return facts;
    }

    // What only some conditions ask about, except for what the live state knows
    Json readings() const {
        // Collected before the evaluation takes the live lock, because the objective readings are
        // themselves given the live state.
        Json facts = Json::object();
        facts.set("resourceReadings", objective_call_readings(services_, live_, tick_, *rules_));
        facts.set("reportedFlash", flash_timers_for_game(tick_.game_key, tick_.now_ms));
        facts.set("disabledSystemReminders", preferences_.disabled_system_reminders);
        facts.set("buildPurchase",
                  draft::build_purchase_context_for(services_, tick_.game_key, match_role_label(tick_.role)));
        return facts;
    }

    // The minimap and the health bars, when a rule asks about them
    SharedJson seen_on_screen() const {
        // Rules that don't ask about the map spare the pass the observation.
        if (!rules_use_map_state(*rules_)) return {};
        SharedJson seen = observation_of_tick(services_, tick_, tick_.match.own_champion());
        // The same test as for the live context: an observation that doesn't show this match
        // becomes an empty receipt.
        return observation_shows_match(services_, seen) ? std::move(seen) : SharedJson();
    }

    PassOutcome evaluate(const Json& opening) {
        // The receipt and the readings are fetched ahead of the lock, which keeps the slower
        // questions to other services out of it.
        const SharedJson receipt = seen_on_screen();
        const bool watches_enemy_jungler = rules_use_enemy_jungler_seen(*rules_);
        const Json own_readings = readings();
        // Held until the return, so that facts, evaluation, lights and capsules all see one state.
        const auto state = live_.lock();
        Json seen = build_battlefield_facts(state->sightings, tick_, receipt);
        // Added after the battlefield facts, so a reading takes the place of a fact with the same
        // name.
        for (const auto& [name, reading] : own_readings.members()) seen.set(name, reading);
        state->tick.watches_enemy_jungler = watches_enemy_jungler;
        const Json objective_cycles = build_advisor_event_json(state->advisor);
        // The event and the current call come from the same state at the same time, so the rules
        // can't see one without the other's match.
        seen.set("callEvent", take_jungle_call_event(state->jungle.call, tick_.now_ms));
        seen.set("currentCall", jungle_call_json(state->jungle.call, tick_.now_ms));
        PassOutcome outcome;
        outcome.fired = evaluate_reminder_rules(*state->reminders, {.match = tick_.match,
                                                                    .evidence = tick_.client_context,
                                                                    .objective_cycles = objective_cycles,
                                                                    .rules = *rules_,
                                                                    .role = tick_.role,
                                                                    .game_id = tick_.game_key,
                                                                    .now_ms = tick_.now_ms,
                                                                    .is_english = is_english_,
                                                                    .opening = opening,
                                                                    .receipt = receipt,
                                                                    .readings = &seen});
        // The opening setting takes out just the warding notices here; other notices of the
        // opening kind stay. This comes before lights, capsules and lessons, so none of them is
        // made from a removed notice.
        if (!preferences_.opening) std::erase_if(outcome.fired, is_warding_notice);
        // Joins the fired notices before the lights and capsules are made, so purchase advice is
        // treated like a rule's notice from here on.
        advise_purchase(*state->reminders, seen["buildPurchase"], outcome.fired);
        outcome.lights = light_up(*state, outcome.fired, seen);
        for (const Json& notice : outcome.fired)
            build_reminder_capsule(state->notices.capsules, notice, tick_.game_key, tick_.now_ms);
        note_told_lessons(outcome.fired);
        // Swapped for empty lists, so that the next pass doesn't hand over the same entries again.
        outcome.session_fires = std::exchange(state->reminders->session_fires, {});
        outcome.voice_verdicts = std::exchange(state->reminders->voice_verdicts, {});
        outcome.decision_events = std::exchange(state->reminders->decision_events, {});
        return outcome;
    }

    void note_told_lessons(const std::vector<Json>& fired) const {
        // Taken while the live lock is held. Code that holds the lessons must therefore not wait
        // for the live state, or the two could block each other.
        const auto lessons = services_.application.managed().get<ReminderRuntime>().lessons.lock();
        for (const Json& notice : fired) note_told_card(lessons->cards, notice);
    }

    void advise_purchase(ReminderEngineState& reminders, const Json& reading, std::vector<Json>& fired) const {
        auto notice = purchase_advice_notice(reminders, reading, tick_.now_ms, is_english_);
        // The setting is asked after the notice is made, so the engine's state goes through the
        // purchase check whether supply reminders are on or off.
        if (!notice || !preferences_.supply) return;
        log::info(target, "purchase advice candidate", {{"target_item", reading["target"]["itemId"]}});
        fired.push_back(std::move(*notice));
    }

    // Both the kind and the key must fit: "notice:warding:1" counts with the kind "opening" and
    // with no other.
    static bool is_warding_notice(const Json& notice) {
        return text_of(notice["kind"]) == "opening" && text_of(notice["eventKey"]).starts_with("notice:warding:");
    }

    // As far as the map shows it
    bool is_home(const Json& battlefield) const {
        // Without a position on the map the player counts as not at home. A coordinate of 0 is a
        // position like others, since the test is for presence and not for value.
        const auto x = battlefield["me"][0].as_f64(), y = battlefield["me"][1].as_f64();
        return x && y && in_team_base_area(team_label(tick_.match.own_team), {*x, *y});
    }

    // Lights from rules come first, then lane recall, then the jungle call, and the final
    // evaluation reads what the earlier steps left in the shared light state.
    std::vector<Json> light_up(CoachLiveState& state, const std::vector<Json>& fired, const Json& seen) const {
        ReminderLightState& lights = state.notices.lights;
        if (preferences_.lights)
            for (const Json& notice : fired)
                reminder_light_from_rule(lights, match_role_label(tick_.role), notice, is_english_, tick_.now_ms);
        LightMoment moment{.game_id = tick_.game_key,
                           .role = match_role_label(tick_.role),
                           .enabled = preferences_.lights && preferences_.lane_recall_lights,
                           .now_ms = tick_.now_ms};
        // Called even when the light is off, with the moment saying so. An unknown death state
        // counts as alive.
        update_lane_recall_light(lights, moment,
                                 {.match = tick_.match,
                                  .is_dead = tick_.match.own_dead() == true,
                                  .is_home = is_home(seen["battlefield"]),
                                  .game_time = tick_.game_time,
                                  .is_english = is_english_});
        // The moment is used again with the wider switch: with lights on and lane recall off, the
        // update above got false and the evaluation below gets true.
        moment.enabled = preferences_.lights;
        const Json call = reminder_light_from_jungle_call(state.jungle.call, tick_.game_key, tick_.now_ms);
        return evaluate_reminder_light(lights, moment, call);
    }

    const CoachServices& services_;
    GuardedLiveState& live_;
    const TickView& tick_;
    // Members are initialized in the order they are declared, so this must stay below the services
    // and the tick it uses.
    const SharedRules rules_ = rules_of_match(services_, tick_);
    const Preferences preferences_{services_.settings};
    // Just this one locale counts as English; "en-GB" would not.
    const bool is_english_ = settings::client_locale_from_settings(services_.settings) == "en-US";
};

}

// Takes the game from the bridge and not from a tick, so it can be called without one.
void emit_reminder_timers(const CoachServices& services, GuardedLiveState& live, std::uint64_t now_ms) {
    const std::string game_key = bridge::current_game_id_text(services.bridge);
    // The lock ends with this statement, so the pages are told outside it. Without a result
    // nothing is sent, and they keep what they were last told.
    const auto timers = reminder_capsule_timers(live.lock()->notices.capsules, game_key, now_ms);
    if (timers) bridge::emit_to_all(services.application, "coach-reminder-timers-update", *timers);
}

void run_coach_notices_tick(const CoachServices& services, GuardedLiveState& live, const TickView& tick) {
    NoticesPass(services, live, tick).run();
}

}
