#include "coach/notices/companion_voice.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_lookup.hpp"
#include "coach/reminders/conditions/rule_players.hpp"

namespace tarnivel::coach {

namespace {

constexpr double clock_slack = 1;

// The player as the events name him: only by what no other player is called too
class Player {
public:
    explicit Player(const Json& snapshot)
        : roster_(snapshot_all_players(snapshot)), entry_(active_player_roster_entry_by(snapshot, {})) {
        if (!entry_ || !is_side(team()) || !snapshot["allPlayers"].is_array()) return;
        for (const char* key : {"riotId", "summonerName", "riotIdGameName", "displayName", "name"})
            is_known_ |= is(text_of((*entry_)[key]));
    }
    explicit operator bool() const { return is_known_; }

    bool is(std::string_view name) const { return entry_ && denotes_player(name, *entry_, roster_); }
    std::string_view team() const { return text_of((*entry_)["team"]); }
    std::span<const Json> roster() const { return roster_; }
    LifeState life() const {
        const auto dead = (*entry_)["isDead"].as_bool();
        if (!dead || (*entry_)["observed"]["isDead"].as_bool() == false) return LifeState::unknown;
        return *dead ? LifeState::dead : LifeState::alive;
    }

private:
    std::span<const Json> roster_;
    const Json* entry_;
    bool is_known_ = false;
};

std::optional<std::string> identity_of(const Json& event) {
    const Json &name = event["EventName"], &id = event["EventID"];
    if (!name.is_text() || !(id.as_u64() || !trim(text_of(id)).empty())) return {};
    return fmt::format("{}:{}", text_of(name), id.to_text());
}

std::optional<double> time_of(const Json& event) {
    const auto time = event["EventTime"].as_f64();
    return time && std::isfinite(*time) && *time >= 0 ? time : std::nullopt;
}

struct Line {
    std::string about;
    std::string_view kind;
    int priority = 0;
};

bool outranks_pauses(std::string_view kind) { return one_of(kind, {"win", "loss", "double", "multi", "penta"}); }

// In a Mayhem match more happens than can be told: the great moments come first.
int mayhem_priority(const Line& line) {
    constexpr int first = 120;
    struct Bonus {
        std::string_view kind;
        int bonus;
    };
    for (const auto& [kind, bonus] : {Bonus{"double", 1}, {"multi", 2}, {"win", 3}, {"loss", 3}, {"penta", 4}})
        if (line.kind == kind) return first + bonus;
    return line.priority;
}

class CompanionPass {
public:
    CompanionPass(CompanionVoiceMemory& memory, const TickView& tick, const Player& player, double now, bool is_mayhem,
                  bool is_allowed)
        : memory_(memory), tick_(tick), player_(player), now_(now), is_mayhem_(is_mayhem), is_allowed_(is_allowed) {}

    std::optional<Line> run() {
        constexpr double just_begun = 15;
        speaks_ = memory_.initialised && is_allowed_;
        if (!memory_.initialised && is_allowed_ && now_ <= just_begun && life_ == LifeState::alive)
            lines_.push_back({"start", "start", 10});
        for (const Json* event : new_events()) read(*event);
        follow_life();
        memory_.initialised = true;
        const auto best = std::ranges::max_element(lines_, {}, &Line::priority);
        if (best == lines_.end() || !may_be_said(best->kind)) return {};
        return std::move(*best);
    }

private:
    // By time, each once
    std::vector<const Json*> new_events() {
        std::vector<const Json*> found;
        for (const Json& event : snapshot_events(tick_.snapshot)) {
            const auto identity = identity_of(event);
            const auto time = time_of(event);
            if (!identity || !time || *time > now_ + clock_slack) continue;
            if (memory_.seen_events.insert(*identity).second) found.push_back(&event);
        }
        std::ranges::stable_sort(found, {}, [](const Json* event) { return *time_of(*event); });
        return found;
    }

    void read(const Json& event) {
        constexpr double recent = 3;
        const Line line = line_for(event);
        if (line.kind.empty() || !speaks_ || now_ - *time_of(event) > recent) return;
        if (is_mayhem_ && one_of(line.kind, {"objective", "assist"})) return;
        lines_.push_back({*identity_of(event), line.kind, is_mayhem_ ? mayhem_priority(line) : line.priority});
    }

    Line line_for(const Json& event) {
        const std::string_view name = text_of(event["EventName"]);
        if (name == "ChampionKill") return of_kill(event);
        if (name == "FirstBlood" && player_.is(text_of(event["Recipient"]))) return {"", "first_blood", 60};
        if (name == "Multikill") return of_multikill(event);
        if (name == "GameEnd") return of_end(to_lower(text_of(event["Result"])));
        const bool is_objective =
            one_of(name, {"DragonKill", "HeraldKill", "BaronKill", "AtakhanKill", "RiftHeraldKill"});
        const Json* killer =
            is_objective ? find_player_by_name(text_of(event["KillerName"]), player_.roster()) : nullptr;
        return killer && text_of((*killer)["team"]) == player_.team() ? Line{"", "objective", 20} : Line();
    }

    Line of_kill(const Json& event) {
        constexpr std::uint32_t run = 3;
        if (player_.is(text_of(event["VictimName"]))) {
            if (memory_.deaths_in_a_row != UINT32_MAX) ++memory_.deaths_in_a_row;
            if (life_ == LifeState::dead) memory_.died_at = time_of(event);
            const bool is_streak = memory_.deaths_in_a_row >= run && !memory_.death_streak_spoken;
            return {"", is_streak ? "death_streak" : "death", 90};
        }
        if (player_.is(text_of(event["KillerName"]))) {
            memory_.deaths_in_a_row = 0;
            return {"", "kill", 40};
        }
        const bool helped = std::ranges::any_of(event["Assisters"].items(),
                                                [&](const Json& name) { return player_.is(text_of(name)); });
        return helped ? Line{"", "assist", 30} : Line();
    }

    Line of_multikill(const Json& event) const {
        if (!player_.is(text_of(event["KillerName"])) && !player_.is(text_of(event["Recipient"]))) return {};
        switch (event["KillStreak"].as_u64().value_or(0)) {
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

    void follow_life() {
        constexpr double long_death = 20;
        const bool was_dead = memory_.life == LifeState::dead;
        if (speaks_ && was_dead) {
            if (life_ == LifeState::alive && memory_.died_at && now_ - *memory_.died_at >= long_death)
                lines_.push_back({fmt::format("respawn:{:.2f}", now_), "respawn", 15});
        } else if (life_ == LifeState::dead && !was_dead && !memory_.died_at) {
            memory_.died_at = now_;
        }
        if (life_ == LifeState::alive) memory_.died_at.reset();
        memory_.life = life_;
    }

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
    const Player& player_;
    const double now_;  // game time
    const bool is_mayhem_, is_allowed_;
    bool speaks_ = false;
    const LifeState life_ = player_.life();
    std::vector<Line> lines_;
};

bool is_allowed(CompanionVoiceMemory& memory, const CompanionFlavour& flavour) {
    if (!flavour.mayhem_voice) return flavour.rift_voice;
    memory.mayhem_generation = flavour.mayhem_generation;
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
    if (tick.snapshot["gameData"]["mapNumber"].as_u64() != summoners_rift)
        event.set("companionStartReceiptFence", true);
    return event;
}

void begin_game(CompanionVoiceMemory& memory, std::string_view game_id) {
    std::string voice = std::move(memory.voice_identity);
    reset_companion_voice_state(memory);
    memory.voice_identity = std::move(voice);
    memory.game_id = game_id;
}

}

void reset_companion_voice_state(CompanionVoiceMemory& memory) { memory = {}; }

void rearm_companion_voice(CompanionVoiceMemory& memory) {
    memory.pending_events.clear();
    memory.rearm = memory.initialised && memory.mayhem_generation;
}

std::vector<Json> evaluate_companion_voice(CompanionVoiceMemory& memory, const TickView& tick,
                                           const CompanionFlavour& flavour) {
    memory.is_bound = false;
    if (tick.game_key.empty()) return {};
    if (memory.game_id != tick.game_key) begin_game(memory, tick.game_key);
    const auto now = snapshot_game_time(tick.snapshot);
    const Player player(tick.snapshot);
    if (!now || !std::isfinite(*now) || *now < 0 || !tick.snapshot["events"]["Events"].is_array() || !player ||
        (memory.initialised && memory.last_game_time > *now + clock_slack))
        return {};

    memory.role = match_role_label(tick.role);
    memory.is_bound = true;
    memory.last_game_time = *now;
    memory.last_tick_at_ms = tick.now_ms;
    memory.mayhem.active |= flavour.is_mayhem;
    update_mayhem_companion(memory.mayhem, tick.snapshot, player.team(), *now);
    const bool allowed = is_allowed(memory, flavour);
    std::erase_if(memory.pending_events,
                  [&](const auto& entry) { return entry.second["expiresAtMs"].as_u64().value_or(0) <= tick.now_ms; });

    const auto line = CompanionPass(memory, tick, player, *now, flavour.mayhem_voice.has_value(), allowed).run();
    if (!line) return {};
    memory.last_spoken_at_ms = tick.now_ms;
    record_mayhem_line(memory.mayhem, line->kind, *now);
    memory.death_streak_spoken |= line->kind == "death_streak";
    Json event = event_of(*line, tick, flavour);
    memory.pending_events.insert_or_assign(std::string(text_of(event["eventKey"])), event);
    return {std::move(event)};
}

bool companion_voice_event_still_valid(const CompanionVoiceMemory& memory, const Json& event, std::uint64_t now_ms) {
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

RecentKiller companion_recent_killer(const Json& snapshot) {
    constexpr double recent = 60;
    const Player player(snapshot);
    const auto now = snapshot_game_time(snapshot);
    if (!player || !now) return {};
    const Json* last = nullptr;
    bool is_sure = true;
    for (const Json& event : snapshot_events(snapshot)) {
        const auto time = time_of(event);
        if (text_of(event["EventName"]) != "ChampionKill" || !time || *time > *now || *now - *time > recent ||
            !identity_of(event) || !player.is(text_of(event["VictimName"])))
            continue;
        const double before = last ? *time_of(*last) : -1;
        if (*time < before) continue;
        is_sure = (*time > before || (is_sure && event["KillerName"] == (*last)["KillerName"]));
        last = &event;
    }
    if (!last) return {};
    const Json* killer = is_sure ? find_player_by_name(text_of((*last)["KillerName"]), player.roster()) : nullptr;
    const std::string_view team = killer ? text_of((*killer)["team"]) : std::string_view();
    return {true, is_side(team) && team != player.team() ? killer : nullptr};
}

}
