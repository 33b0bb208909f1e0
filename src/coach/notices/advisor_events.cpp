/*
 * Follows the great monsters and outer turrets of one game, announces coming spawns and reports
 * recent events to other parts of the program. evaluate_advisor_events runs an AdvisorPass on each
 * tick that has a game key; the pass updates the shared AdvisorEventsState and returns the notices
 * that have just fallen due. The builders and advisor_notice_is_current only read that state, so
 * they speak for the latest pass. When a pass is refused, available stays false while older timers
 * and events remain stored, which is why the readers have to look at that flag.
 */
#include "coach/notices/advisor_events.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/structures.hpp"
#include "coach/facts/monster_kills.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/rule_roles.hpp"
#include "coach/speech/copy.hpp"

namespace tarnivel::coach {

namespace {

constexpr double shown_before = 30, baron_shown_before = 60;  // seconds
constexpr double announced_within = 2;                        // of the moment that it is due
constexpr double clock_slack = 1;                             // what the game's clock may jump

Json timer_entry(const AdvisorEventsState& state, const ObjectiveTimer& timer) {
    // Must be positive, since a negative number can't be converted to the unsigned type; the
    // caller sees to that. A spawn at 1200 seen at game time 1180 and 50000 ms expires at 70000
    // ms.
    const double remaining_ms = (timer.spawns_at - state.last_game_time) * 1000;
    return Json::object({{"id", objective_window_key(timer)},
                         {"objective", timer.objective},
                         {"spawnAtGameTime", timer.spawns_at},
                         {"observedGameTime", state.last_game_time},
                         {"observedAtMs", state.observed_at_ms},
                         {"expiresAtMs", state.observed_at_ms + static_cast<std::uint64_t>(remaining_ms)}});
}

// The monsters that will still appear
std::vector<ObjectiveTimer> timers_after(const MonsterKills& kills) {
    std::vector<ObjectiveTimer> timers{{"baron", kills.next_baron()}};
    if (kills.heralds == 0) timers.push_back({"herald", great_monsters::herald.appears});
    if (!kills.are_grubs_gone()) timers.push_back({"voidgrubs", great_monsters::grubs.appears});
    // Whether the next one is an elder dragon depends on whose every dragon was.
    if (kills.dragons.nobody > 0 && kills.elders.all() == 0) return timers;
    timers.push_back({kills.brings_elder() ? "elder" : "dragon", kills.next_dragon()});
    return timers;
}

// "Turret_TChaos_L1_P3_2254202041" or "Turret_T1_L_03_A"
std::optional<Structure> parse_outer_turret_name(std::string_view name) {
    const auto turret = parse_structure_name(name, false);
    if (!turret || turret->tier != "outer") return {};
    constexpr std::string_view place = "_P3_";
    const std::size_t found = name.find(place);
    // The two forms are told apart by "_P3_". With it, at least one digit and nothing else must
    // follow; without it, the name must have exactly the length of the second example and end in
    // "_A".
    if (found == name.npos) return name.size() == 16 && name.ends_with("_A") ? turret : std::nullopt;
    const std::string_view number = name.substr(found + place.size());
    return !number.empty() && std::ranges::all_of(number, is_ascii_digit) ? turret : std::nullopt;
}

// What the backend is told of; null for everything else
Json live_event(const LiveMatch& match, const LiveEvent& event) {
    struct Kind {
        std::string_view name;
        double lasts = 0;
        bool is_ours = false;
        std::string_view lane;
    } kind;
    const Json& record = *event.record;
    if (event.kind == LiveEvent::Kind::baron_killed || event.is_elder == true) {
        const LivePlayer* killer = match.at(event.killer);
        // Without a killer whose team is known, neither side can be credited, so the event is left
        // out.
        if (!killer || killer->team == Team::unknown) return {};
        kind = {event.is_elder ? "elder_killed" : "baron_killed", event.is_elder ? 150.0 : 180.0,
                match.is_ally(*killer), ""};
    } else {
        const auto turret = event.kind == LiveEvent::Kind::turret_killed
                                ? parse_outer_turret_name(text_of(record["TurretKilled"]))
                                : std::nullopt;
        if (!turret) return {};
        // The side that did not own the turret is credited, so no killer is needed here. This
        // depends on own_team being known, which note_events checks before it calls. A turret that
        // falls at 900 stays news until 1140.
        kind = {"outer_turret_destroyed", 240, event.owner != match.own_team, turret->lane};
    }
    return Json::object({{"eventId", record["EventID"]},
                         {"kind", kind.name},
                         {"actingSide", kind.is_ours ? "ally" : "enemy"},
                         {"lane", kind.lane},
                         {"eventGameTime", record["EventTime"]},
                         {"expiresAtGameTime", event.time + kind.lasts},
                         {"source", "official_live_event"},
                         {"grantsActionPermission", false}});
}

// The work of a single tick. It holds references to the state, the tick and the match, so it must
// not outlive them.
class AdvisorPass {
public:
    // An unknown game time becomes -1, which can_be_judged() refuses.
    AdvisorPass(AdvisorEventsState& state, const TickView& tick)
        : state_(state), tick_(tick), match_(tick.match), now_(tick.match.game_time.value_or(-1)) {}

    std::vector<Json> run() {
        // Nothing in the state may change before this test. In particular last_game_time stays as
        // it was, so that a clock that jumped back is measured against the same moment on the next
        // tick.
        if (!can_be_judged()) return {};
        state_.role = match_role_label(tick_.role);
        state_.available = true;
        state_.last_game_time = now_;
        state_.observed_at_ms = tick_.now_ms;
        // An event without an expiry counts as 0 and goes too. One that expires exactly now is
        // already over.
        std::erase_if(state_.live_events,
                      [&](const Json& event) { return !(event["expiresAtGameTime"].as_f64().value_or(0) > now_); });
        note_events();
        // The timers have to be renewed before forget_notices() and announce() run, because both
        // work from this list.
        state_.timers = timers_after(monster_kills(match_));
        // Set only after note_events(), which on the first pass marks the events as seen without
        // keeping them.
        state_.initialized = true;
        forget_notices();
        // Not knowing whether the player is dead counts as free. announce() reads this, so it must
        // be set before the loop below.
        state_.player_free = match_.own_dead() != true;

        std::vector<Json> notices;
        for (const ObjectiveTimer& timer : state_.timers)
            if (Json notice = announce(timer); !notice.is_null()) notices.push_back(std::move(notice));
        return notices;
    }

private:
    bool can_be_judged() const {
        const bool has_role = tick_.role != MatchRole::unknown || match_.is_practice_like();
        // Small steps back are tolerated: after 600, a clock at 599.2 is accepted and one at 598.5
        // is refused.
        return has_role && match_.may_be_coached() && now_ >= 0 && match_.tells_events &&
               !(state_.initialized && state_.last_game_time > now_ + clock_slack);
    }

    // What happened before the first look is no news.
    void note_events() {
        for (const LiveEvent& event : match_.events) {
            if (!event.id || (event.kind != LiveEvent::Kind::turret_killed && !is_great_monster(event.kind))) continue;
            std::string key = fmt::format("{}:{}:{}", text_of((*event.record)["EventName"]), *event.id, event.time);
            // The insertion stands first so that an event is marked as seen even if it isn't kept.
            // One that comes up while the own team is unknown is therefore not reported later
            // either.
            if (state_.seen_events.insert(key).second && state_.initialized && match_.own_team != Team::unknown)
                keep(live_event(match_, event), std::move(key));
        }
    }

    void keep(Json event, std::string key) {
        // This also drops the null that live_event returns for events of no interest, as it has no
        // expiry. An event that is first noticed too late goes the same way: a baron killed at
        // 1500 is no longer kept at 1680.
        if (!(std::as_const(event)["expiresAtGameTime"].as_f64().value_or(0) > now_)) return;
        event.set("eventKey", std::move(key));
        state_.live_events.push_back(std::move(event));
    }

    void forget_notices() {
        // A notice goes when its time is up or when its window is no longer among the timers, for
        // example because a kill has moved the next spawn and so changed the key.
        std::erase_if(state_.active_notices, [&](const auto& entry) {
            const Json& notice = entry.second;
            return notice["expiresAtMs"].as_u64().value_or(0) <= tick_.now_ms ||
                   std::ranges::find(state_.timers, text_of(notice["windowKey"]), objective_window_key) ==
                       state_.timers.end();
        });
    }

    // Each one has its moment. When that is missed, or the player can't use it, it isn't made up for.
    Json announce(const ObjectiveTimer& timer) {
        const auto lead = objective_advisory_lead_secs(timer.objective);
        const double remaining = std::ceil(timer.spawns_at - now_);
        if (!lead || remaining <= 0 || !objective_call_applies(state_.role, timer.objective)) return {};
        const double since_due = now_ - (timer.spawns_at - *lead);
        std::string window = objective_window_key(timer);
        // The order matters: a window that isn't due yet returns before the insertion and so isn't
        // used up. Once due, it is marked whatever follows, and later ticks can't announce it
        // again.
        if (since_due < 0 || !state_.announced_windows.insert(window).second) return {};
        if (since_due >= announced_within || !state_.player_free) return {};

        // Counts back from this tick to the moment the notice was due, so a late tick doesn't
        // lengthen its life. With a spawn at 1200, a lead of 60 and the clock at 1141.5, 1500 ms
        // have passed; at 80000 ms the notice was due at 78500 and expires at 93500.
        const auto elapsed_ms = static_cast<std::uint64_t>(std::ceil(since_due * 1000));
        // The smaller value is subtracted so that the unsigned time stops at 0 instead of wrapping
        // round.
        const std::uint64_t due_ms = tick_.now_ms - std::min(tick_.now_ms, elapsed_ms);
        // Built before window is moved into the notice below.
        std::string key = "objective:" + window;
        Json notice = Json::object({{"schemaVersion", "advisor_notice_v1"},
                                    {"kind", "objective_spawn"},
                                    {"gameId", state_.game_id},
                                    {"role", state_.role},
                                    {"eventKey", key},
                                    {"windowKey", std::move(window)},
                                    {"objective", timer.objective},
                                    {"spawnAtGameTime", timer.spawns_at},
                                    {"observedGameTime", now_},
                                    {"leadSeconds", *lead},
                                    {"remainingSeconds", static_cast<std::uint64_t>(remaining)},
                                    {"observedAtMs", tick_.now_ms},
                                    {"expiresAtMs", due_ms + 15'000},
                                    {"startBeforeMs", due_ms + 2000},
                                    {"grantsActionPermission", false},
                                    {"algorithmReference", "brask-desktop-3.1.4"}});
        // A copy stays in the state, and advisor_notice_is_current later compares notices with it.
        state_.active_notices.insert_or_assign(std::move(key), notice);
        return notice;
    }

    AdvisorEventsState& state_;
    const TickView& tick_;
    const LiveMatch& match_;
    const double now_;  // game time
};

}

std::vector<Json> evaluate_advisor_events(AdvisorEventsState& state, const TickView& tick) {
    // Cleared before anything else, so that each early return leaves the state marked as unusable.
    state.available = state.player_free = false;
    if (tick.game_key.empty()) return {};
    if (state.game_id != tick.game_key) {
        // Another game starts from nothing; otherwise the events already seen and windows already
        // announced would silence those of the new game with the same keys.
        state = {};
        state.game_id = tick.game_key;
    }
    return AdvisorPass(state, tick).run();
}

bool advisor_notice_is_current(const AdvisorEventsState& state, const Json& notice, std::uint64_t now_ms) {
    constexpr std::uint64_t observation_holds_ms = 3000;
    const auto active = state.active_notices.find(text_of(notice["eventKey"]));
    // A notice holds only while it equals the stored copy and the game, role and player still fit.
    // The observation must be recent as well: one from 50000 ms supports a notice up to and
    // including 53000 ms. The last condition ends it once the spawn time is reached, even if it
    // hasn't expired.
    return state.available && state.player_free && now_ms <= state.observed_at_ms + observation_holds_ms &&
           notice["gameId"].as_text() == state.game_id && notice["role"].as_text() == state.role &&
           active != state.active_notices.end() && json_values_equivalent(active->second, notice) &&
           notice["expiresAtMs"].as_u64().value_or(0) > now_ms &&
           notice["spawnAtGameTime"].as_f64().value_or(0) > state.last_game_time;
}

Json build_objective_timers_payload(const AdvisorEventsState& state) {
    Json timers = Json::array();
    for (const ObjectiveTimer& timer : state.timers) {
        const double remaining = timer.spawns_at - state.last_game_time;
        const double limit = timer.objective == "baron" ? baron_shown_before : shown_before;
        // With a spawn at 1200, baron is listed from 1140 and the others from 1170, until the
        // spawn itself. Without a valid pass the list is empty, whatever timers are stored.
        if (state.available && remaining > 0 && remaining <= limit) timers.push(timer_entry(state, timer));
    }
    return Json::object({{"schemaVersion", "coach_objective_timers_v1"},
                         {"gameId", state.game_id},
                         {"observedAtMs", state.observed_at_ms},
                         {"available", state.available},
                         {"timers", std::move(timers)}});
}

Json build_advisor_event_json(const AdvisorEventsState& state) {
    Json cycles = Json::array();
    // Unlike the payload above, this lists the stored timers however far off they are, even when
    // available is false, so a reader must check that flag.
    for (const ObjectiveTimer& timer : state.timers)
        cycles.push(Json::object({{"objective", timer.objective}, {"spawnAtGameTime", timer.spawns_at}}));
    return Json::object({{"gameId", state.game_id},
                         {"available", state.available},
                         {"observedGameTime", state.last_game_time},
                         {"observedAtMs", state.observed_at_ms},
                         {"cycles", std::move(cycles)}});
}

Json build_coach_event_context(const AdvisorEventsState& state) {
    return Json::object({{"schemaVersion", "coach_event_context_v1"},
                         {"gameId", state.game_id},
                         {"observedGameTime", state.last_game_time},
                         {"events", state.available ? Json(state.live_events) : Json::array()},
                         {"grantsActionPermission", false}});
}

std::string objective_window_key(const ObjectiveTimer& timer) {
    // Rounding to whole seconds lets spawn times of 1234.2 and 1234.4 share the key "dragon:1234",
    // so that such a small difference doesn't announce the same spawn twice.
    return fmt::format("{}:{:.0f}", timer.objective, timer.spawns_at);
}

}
