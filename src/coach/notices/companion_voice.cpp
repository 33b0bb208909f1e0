/*
 * Turns a look at the match into at most one short line for the companion.
 * evaluate_companion_voice checks that the tick can be judged; CompanionPass then reads the new
 * events, follows the player's life and picks the line of highest priority. The memory carries
 * what was seen, counted and said from tick to tick, so ticks have to come in order. The chosen
 * event also waits in pending_events, so that companion_voice_event_still_valid can tell later
 * whether it still holds.
 */
#include "coach/notices/companion_voice.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

// Seconds by which an event may lie ahead of the game clock, or the clock may step back, before
// they are turned away.
constexpr double clock_slack = 1;

LifeState life_of(const LivePlayer& player) {
    return !player.dead ? LifeState::unknown : *player.dead ? LifeState::dead : LifeState::alive;
}

std::string identity_of(const LiveEvent& event) {
    return fmt::format("{}:{}", text_of((*event.record)["EventName"]), event.id.value_or(0));
}

struct Line {
    std::string about;
    std::string_view kind;
    int priority = 0;
};

bool outranks_pauses(std::string_view kind) { return one_of(kind, {"win", "loss", "double", "multi", "penta"}); }

// In a Mayhem match more happens than can be told: the great moments come first.
int mayhem_priority(const Line& line) {
    // Lies above the 90 of a death: a double kill rises from 70 to 121 and so beats a death, to
    // which it loses in other matches.
    constexpr int first = 120;
    struct Bonus {
        std::string_view kind;
        int bonus;
    };
    for (const auto& [kind, bonus] : {Bonus{"double", 1}, {"multi", 2}, {"win", 3}, {"loss", 3}, {"penta", 4}})
        if (line.kind == kind) return first + bonus;
    return line.priority;
}

// Both the player and the game time are dereferenced on construction, so the caller must have
// checked them. It holds references to the tick and the memory and is meant for one tick.
class CompanionPass {
public:
    CompanionPass(CompanionVoiceMemory& memory, const TickView& tick, bool is_mayhem, bool is_allowed)
        : memory_(memory),
          tick_(tick),
          match_(tick.match),
          me_(*tick.match.me()),
          now_(*tick.match.game_time),
          is_mayhem_(is_mayhem),
          is_allowed_(is_allowed) {}

    std::optional<Line> run() {
        constexpr double just_begun = 15;
        // Taken before initialised is set below, so on the first look events are marked as seen
        // and counted, but not told.
        speaks_ = memory_.initialised && is_allowed_;
        if (!memory_.initialised && is_allowed_ && now_ <= just_begun && life_ == LifeState::alive)
            lines_.push_back({"start", "start", 10});
        // The insert has to come last: an event too far ahead of the clock isn't marked as seen
        // and gets another chance at a later tick.
        for (const LiveEvent& event : match_.events)
            if (event.id && event.time <= now_ + clock_slack && memory_.seen_events.insert(identity_of(event)).second)
                read(event);
        follow_life();
        memory_.initialised = true;
        // Among equals the first wins. If the best line may not be said, the tick stays silent: no
        // lesser line is tried, and its event, being seen, won't come back.
        const auto best = std::ranges::max_element(lines_, {}, &Line::priority);
        if (best == lines_.end() || !may_be_said(best->kind)) return {};
        return std::move(*best);
    }

private:
    void read(const LiveEvent& event) {
        constexpr double recent = 3;
        // Has to run even when nothing may be said, because of_kill keeps the count of deaths and
        // the time of death.
        const Line line = line_for(event);
        if (line.kind.empty() || !speaks_ || now_ - event.time > recent) return;
        if (is_mayhem_ && one_of(line.kind, {"objective", "assist"})) return;
        lines_.push_back({identity_of(event), line.kind, is_mayhem_ ? mayhem_priority(line) : line.priority});
    }

    Line line_for(const LiveEvent& event) {
        using enum LiveEvent::Kind;
        if (event.kind == champion_kill) return of_kill(event);
        if (event.kind == first_blood && event.killer == me_.place) return {"", "first_blood", 60};
        if (event.kind == multikill) return of_multikill(event);
        if (event.kind == game_end) return of_end(to_lower(text_of((*event.record)["Result"])));
        const bool is_objective = is_great_monster(event.kind) && event.kind != grub_killed;
        const LivePlayer* killer = match_.at(event.killer);
        return is_objective && killer && match_.is_ally(*killer) ? Line{"", "objective", 20} : Line();
    }

    Line of_kill(const LiveEvent& event) {
        constexpr std::uint32_t run = 3;
        if (event.victim == me_.place) {
            // Stops at the top instead of wrapping to 0, which would end the streak.
            if (memory_.deaths_in_a_row != UINT32_MAX) ++memory_.deaths_in_a_row;
            if (life_ == LifeState::dead) memory_.died_at = event.time;
            // True from the third death without a kill. The flag is set once the line has been
            // picked, so if the third death goes untold, the fourth still offers the streak;
            // afterwards deaths are plain ones until the next match.
            const bool is_streak = memory_.deaths_in_a_row >= run && !memory_.death_streak_spoken;
            return {"", is_streak ? "death_streak" : "death", 90};
        }
        if (event.killer == me_.place) {
            memory_.deaths_in_a_row = 0;
            return {"", "kill", 40};
        }
        return event.has_part(me_.place) ? Line{"", "assist", 30} : Line();
    }

    Line of_multikill(const LiveEvent& event) const {
        if (event.killer != me_.place) return {};
        switch ((*event.record)["KillStreak"].as_u64().value_or(0)) {
            case 2:
                return {"", "double", 70};
            case 3:
            case 4:
                return {"", "multi", 80};
            case 5:
                return {"", "penta", 120};
            default:
                return {};
        }
    }

    static Line of_end(std::string_view result) {
        if (one_of(result, {"win", "victory"})) return {"", "win", 110};
        return one_of(result, {"lose", "loss", "defeat"}) ? Line{"", "loss", 110} : Line();
    }

    // A return is told if the death is at least 20 seconds old: dead since 600 and alive at 625
    // gives a line, alive at 615 gives none. Runs after the events, so that a death's own time is
    // in died_at before this look's time would be used.
    void follow_life() {
        constexpr double long_death = 20;
        const bool was_dead = memory_.life == LifeState::dead;
        if (speaks_ && was_dead) {
            if (life_ == LifeState::alive && memory_.died_at && now_ - *memory_.died_at >= long_death)
                lines_.push_back({fmt::format("respawn:{:.2f}", now_), "respawn", 15});
        } else if (life_ == LifeState::dead && !was_dead && !memory_.died_at) {
            // No event has dated this death, so it counts from this look.
            memory_.died_at = now_;
        }
        if (life_ == LifeState::alive) memory_.died_at.reset();
        memory_.life = life_;
    }

    // The line has to fit the player's state now, not just the event: a kill isn't told if he has
    // died since. Great moments may break the 25 seconds of silence, but the Mayhem rules still
    // apply to them.
    bool may_be_said(std::string_view kind) const {
        constexpr std::uint64_t pause_ms = 25'000;
        const auto& last = memory_.last_spoken_at_ms;
        if (!outranks_pauses(kind) && last && !has_passed(*last, tick_.now_ms, pause_ms)) return false;
        if (!mayhem_companion_allows(memory_.mayhem, kind, now_)) return false;
        if (one_of(kind, {"death", "death_streak"})) return life_ == LifeState::dead;
        return one_of(kind, {"win", "loss", "penta"}) || life_ == LifeState::alive;
    }

    CompanionVoiceMemory& memory_;
    const TickView& tick_;
    const LiveMatch& match_;
    const LivePlayer& me_;
    const double now_;  // game time
    const bool is_mayhem_, is_allowed_;
    bool speaks_ = false;
    const LifeState life_ = life_of(me_);
    std::vector<Line> lines_;
};

bool is_allowed(CompanionVoiceMemory& memory, const CompanionFlavour& flavour) {
    if (!flavour.mayhem_voice) return flavour.rift_voice;
    memory.mayhem_generation = flavour.mayhem_generation;
    // The exchange runs just while the voice is on, so a rearm set at switching off lasts until
    // the voice is back and mutes its first judged tick. That tick still marks its events as seen.
    return *flavour.mayhem_voice && !std::exchange(memory.rearm, false);
}

Json event_of(const Line& line, const TickView& tick, const CompanionFlavour& flavour) {
    constexpr std::uint64_t holds_ms = 10'000, begins_within_ms = 4000;
    Json event = Json::object({{"schemaVersion", "companion_voice_event_v1"},
                               {"kind", line.kind},
                               {"eventKey", fmt::format("companion-event:{}:{}", line.kind, line.about)},
                               {"gameId", tick.game_key},
                               {"role", match_role_label(tick.role)},
                               {"observedAtMs", tick.now_ms},
                               {"expiresAtMs", tick.now_ms + holds_ms},
                               {"startBeforeMs", tick.now_ms + begins_within_ms},
                               {"grantsActionPermission", false}});
    if (flavour.mayhem_voice && flavour.mayhem_generation)
        event.set("mayhemIdentityGeneration", *flavour.mayhem_generation);
    if (tick.match.map != GameMap::rift) event.set("companionStartReceiptFence", true);
    return event;
}

void begin_game(CompanionVoiceMemory& memory, std::string_view game_id) {
    // The account outlasts the match, so it is carried over the reset.
    std::string voice = std::move(memory.voice_identity);
    reset_companion_voice_state(memory);
    memory.voice_identity = std::move(voice);
    memory.game_id = game_id;
}

}

void reset_companion_voice_state(CompanionVoiceMemory& memory) { memory = {}; }

void rearm_companion_voice(CompanionVoiceMemory& memory) {
    memory.pending_events.clear();
    // Before the first tick there is nothing to hush: that tick tells no events anyway, and a
    // rearm would cost it the start line.
    memory.rearm = memory.initialised && memory.mayhem_generation;
}

std::vector<Json> evaluate_companion_voice(CompanionVoiceMemory& memory, const TickView& tick,
                                           const CompanionFlavour& flavour) {
    // Cleared first, so that each early return below also voids what was handed out before.
    memory.is_bound = false;
    if (tick.game_key.empty()) return {};
    if (memory.game_id != tick.game_key) begin_game(memory, tick.game_key);
    const LiveMatch& match = tick.match;
    const auto now = match.game_time;
    if (!now || !match.tells_events || !match.me() || match.own_team == Team::unknown ||
        (memory.initialised && memory.last_game_time > *now + clock_slack))
        return {};

    memory.role = match_role_label(tick.role);
    memory.is_bound = true;
    memory.last_game_time = *now;
    memory.last_tick_at_ms = tick.now_ms;
    memory.mayhem.active |= flavour.is_mayhem;
    update_mayhem_companion(memory.mayhem, match);
    const bool allowed = is_allowed(memory, flavour);
    std::erase_if(memory.pending_events,
                  [&](const auto& entry) { return entry.second["expiresAtMs"].as_u64().value_or(0) <= tick.now_ms; });

    const auto line = CompanionPass(memory, tick, flavour.mayhem_voice.has_value(), allowed).run();
    if (!line) return {};
    memory.last_spoken_at_ms = tick.now_ms;
    record_mayhem_line(memory.mayhem, line->kind, *now);
    memory.death_streak_spoken |= line->kind == "death_streak";
    Json event = event_of(*line, tick, flavour);
    memory.pending_events.insert_or_assign(std::string(text_of(event["eventKey"])), event);
    return {std::move(event)};
}

bool companion_voice_event_still_valid(const CompanionVoiceMemory& memory, const Json& event, std::uint64_t now_ms) {
    // Ties an event to a fresh tick: after one at 50000 it holds until 52999 at the latest, even
    // if its own expiry is further off.
    constexpr std::uint64_t tick_holds_ms = 2999;
    const auto pending = memory.pending_events.find(text_of(event["eventKey"]));
    if (!memory.is_bound || now_ms > memory.last_tick_at_ms + tick_holds_ms ||
        event["gameId"].as_text() != memory.game_id || event["role"].as_text() != memory.role ||
        event["expiresAtMs"].as_u64().value_or(0) <= now_ms || pending == memory.pending_events.end() ||
        !json_values_equivalent(pending->second, event))
        return false;
    const std::string_view kind = text_of(event["kind"]);
    if (one_of(kind, {"win", "loss", "penta"})) return true;
    const bool is_of_death = one_of(kind, {"death", "death_streak"});
    return memory.life == (is_of_death ? LifeState::dead : LifeState::alive) &&
           mayhem_line_still_fits(memory.mayhem, kind);
}

RecentKiller companion_recent_killer(const LiveMatch& match) {
    constexpr double recent = 60;
    const LivePlayer* me = match.me();
    if (!me || !match.game_time) return {};
    const LiveEvent* last = nullptr;
    bool is_sure = true;
    for (const LiveEvent& event : match.events) {
        if (event.kind != LiveEvent::Kind::champion_kill || event.victim != me->place ||
            event.time > *match.game_time || *match.game_time - event.time > recent)
            continue;
        // Sure if this death is later than the one before it in the list, or names the same
        // killer. Two at the same time by different killers give has_died without a killer, unless
        // a later death settles it.
        is_sure = !last || event.time > last->time || (is_sure && event.killer_name == last->killer_name);
        last = &event;
    }
    const LivePlayer* killer = last && is_sure ? match.at(last->killer) : nullptr;
    return {last != nullptr, killer && match.is_enemy(*killer) ? killer : nullptr};
}

}
