/*
 * Decides at each tick whether one of a set of prepared cues should be spoken, and hands back at
 * most one. CuePass first notes which cues are eligible and what their champions carry, then gives
 * a cue whose moment has just come a window in pending_cues, and last speaks the first pending one
 * that needn't wait. A cue that was spoken or has run out goes to done_cues and doesn't return in
 * that match. LineupCueState links the passes; the functions at the end tell it of other notices
 * and answer whether a spoken cue still holds.
 */
#include "coach/notices/lineup_cues.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "base/game/condition_kinds.hpp"
#include "base/game/great_monsters.hpp"
#include "base/game/laning.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"

namespace tarnivel::coach {

namespace {

// Seconds of game time. A spawn at 300 gives a window from 245 to 255.
constexpr double announced_before = 55, too_late_before = 45;  // an objective's spawn
constexpr std::uint64_t apart_ms = 8000;                       // lines about the same thing

struct Window {
    double from = 0, until = 0;
};

// The time sets apart events that come without an id, which would otherwise all share 0.
std::string identity_of(const LiveEvent& event) { return fmt::format("{}:{}", event.id.value_or(0), event.time); }

std::optional<double> first_spawn(std::string_view objective) {
    using namespace great_monsters;
    for (const auto& [name, monster] :
         {std::pair("baron", baron), {"dragon", dragon}, {"herald", herald}, {"voidgrubs", grubs}})
        if (name == objective) return monster.appears;
    return {};
}

// Whole items count; parts are only remembered, since one more of them means that he has been shopping again.
std::optional<LineupItems> progress_of(const LivePlayer& player) {
    const auto counts = enemy_item_counts(player);
    if (!counts) return {};
    LineupItems progress;
    for (const auto& [id, count] : *counts) {
        if (id == control_ward) continue;
        const bool is_whole = is_key_item(id) || is_finished_item(id);
        const std::string_view kind = item_kind(id);
        // An item that is neither whole nor of a known kind makes the count unsure, so the whole
        // look is given up rather than counting too few.
        if (kind.empty() && !is_whole) return {};
        if (is_whole) progress.finished += count;
        if (is_whole || kind == "component") progress.counts.emplace(id, count);
    }
    return progress;
}

// Looks one way: an item that is gone or fewer in number doesn't count. The pass compares the
// number of finished items separately.
bool has_more(const LineupItems& now, const LineupItems& before) {
    return std::ranges::any_of(now.counts, [&](const auto& item) {
        const auto had = before.counts.find(item.first);
        return item.second > (had == before.counts.end() ? 0 : had->second);
    });
}

class CuePass {
public:
    // The last game time must be copied here, since catch_up overwrites it at the start of the
    // run.
    CuePass(LineupCueState& state, const TickView& tick, const Json& objectives, const VoiceInterrupts& interrupts)
        : state_(state),
          tick_(tick),
          match_(tick.match),
          now_(*tick.match.game_time),
          objectives_(objectives),
          interrupts_(interrupts),
          before_(state.last_game_time) {}

    std::optional<SpokenLineupCue> run(const std::vector<Json>& cues, bool is_english) {
        catch_up();
        for (const Json& cue : cues) look(cue);
        // Marks items recorded at earlier looks as changed once the number of whole ones differs,
        // he has more of something, or they can't be read. The mark stays, so a later look that
        // fits again doesn't revive the cue.
        for (auto& [id, items] : state_.items) {
            const auto progress = progress_.find(id);
            items.changed |= is_catching_up_ || progress == progress_.end() ||
                             progress->second.finished != items.finished || has_more(progress->second, items);
        }
        for (const Json& cue : cues) wait_for(cue);
        // Comes after the cues have been looked through, so that two cues about the same turret
        // both find it new.
        for (const LiveEvent& event : match_.events)
            if (event.kind == LiveEvent::Kind::turret_killed) state_.seen_events.insert(identity_of(event));
        return speak(is_english);
    }

private:
    static constexpr std::uint64_t longest_gap_ms = 10'000;

    // After a gap, what waited is stale, and what has come meanwhile isn't made up for.
    void catch_up() {
        // More than 10 seconds between looks, or a game clock that went back. The first look of a
        // match catches up too, but has nothing pending to drop.
        const bool is_stale = before_ && (tick_.now_ms > state_.last_tick_at_ms + longest_gap_ms || *before_ > now_);
        is_catching_up_ = !before_ || is_stale;
        if (is_stale) {
            for (const auto& [id, cue] : state_.pending_cues) state_.done_cues.insert(id);
            state_.pending_cues.clear();
        }
        state_.last_game_time = now_;
        state_.last_tick_at_ms = tick_.now_ms;
        state_.eligible_cues.clear();
    }

    const LivePlayer* subject_of(const Json& cue) const {
        const Team team = text_of(cue["side"]) == "ally" ? match_.own_team : other_team(match_.own_team);
        return match_.player(team, ascii_lower(text_of(cue["champion"])));
    }

    void look(const Json& cue) {
        const auto id = cue["id"].as_text();
        if (!id) return;
        const LivePlayer* subject = subject_of(cue);
        // A cue on the allied side needs its champion known to be alive; an unknown state isn't
        // enough. The others are eligible at each look.
        if (text_of(cue["side"]) != "ally" || (subject && subject->dead == false)) state_.eligible_cues.emplace(*id);
        if (text_of(cue["when"]) != "champion_items" || !subject) return;
        if (auto progress = progress_of(*subject)) progress_.emplace(*id, std::move(*progress));
    }

    void wait_for(const Json& cue) {
        const std::string id(text_of(cue["id"]));
        if (id.empty() || state_.done_cues.contains(id) || state_.pending_cues.contains(id)) return;
        const Json& roles = cue["to"];
        // An empty list means everyone, a missing one nobody. A cue for other roles is done for
        // the match, even if the player's role changes later.
        const bool is_for_me =
            roles.is_array() &&
            (roles.size() == 0 ||
             std::ranges::find(roles.items(), Json(match_role_label(tick_.role))) != roles.items().end());
        if (!is_for_me) return retire(id);
        if (const auto window = window_of(cue, id))
            state_.pending_cues.insert_or_assign(
                id, PendingLineupCue{.from = window->from, .until = window->until, .cue = cue});
    }
    void retire(const std::string& id) { state_.done_cues.insert(id); }

    // The time in which it may be spoken, if its moment has just come
    std::optional<Window> window_of(const Json& cue, const std::string& id) {
        const std::string_view when = text_of(cue["when"]);
        if (when == "game_stage") {
            const double begins = text_of(cue["stage"]) == "mid" ? laning_ends : late_game_begins;
            return crossed(id, begins, begins + 60);
        }
        if (when == "objective_soon") {
            const auto spawn = first_spawn(text_of(cue["objective"]));
            return spawn ? crossed(id, *spawn - announced_before, *spawn - too_late_before) : std::nullopt;
        }
        if (when == "fight_objective_soon") {
            const auto spawn = next_fight();
            // The window doesn't open before laning ends. next_fight skips spawns whose window
            // would close before that, so the start can't come after the end.
            return spawn ? crossed(id, std::max(*spawn - announced_before, laning_ends), *spawn - too_late_before)
                         : std::nullopt;
        }
        if (when == "champion_level") return reached_level(cue, id);
        if (when == "champion_items") return reached_items(cue, id);
        if (when == "ally_outer_turret_down") return turret_fell(cue, id, match_.own_team);
        if (when == "enemy_outer_turret_down") return turret_fell(cue, id, other_team(match_.own_team));
        return {};
    }

    // Gives a window in the look in which the clock passes the moment: with looks at 898 and 901,
    // a moment at 900 counts and one at 897 doesn't. The latter isn't retired, since the spawn
    // behind a fight cue can change and bring a new moment. While catching up, a moment already
    // past retires the cue.
    std::optional<Window> crossed(const std::string& id, double moment, double until) {
        if (now_ < moment) return {};
        if (is_catching_up_) retire(id);
        return !is_catching_up_ && moment > *before_ ? std::optional(Window{moment, until}) : std::nullopt;
    }

    std::optional<double> next_fight() const {
        std::optional<double> next;
        for (const Json& cycle : objectives_["cycles"].items()) {
            const auto spawn = cycle["spawnAtGameTime"].as_f64();
            if (!one_of(cycle["objective"], {"baron", "dragon"}) || !spawn || *spawn - too_late_before < laning_ends)
                continue;
            next = std::min(next.value_or(*spawn), *spawn);
        }
        return next;
    }

    bool has_level(const Json& cue) const {
        const LivePlayer* subject = subject_of(cue);
        const auto level = subject ? subject->level : std::nullopt, wanted = cue["level"].as_u64();
        return level && wanted && *level >= *wanted;
    }

    // Whether it was so at the last look
    std::optional<bool> remember_reached(const std::string& id, bool is_reached) {
        const auto known = state_.reached.find(id);
        const auto before = known == state_.reached.end() ? std::nullopt : std::optional(known->second);
        state_.reached.insert_or_assign(id, is_reached);
        return before;
    }

    std::optional<Window> reached_level(const Json& cue, const std::string& id) {
        if (text_of(cue["side"]) != "ally") {
            retire(id);
            return {};
        }
        const LivePlayer* subject = subject_of(cue);
        if (!subject || !subject->level || !cue["level"].as_u64()) return {};
        const bool is_reached = has_level(cue);
        const auto before = remember_reached(id, is_reached);
        if (is_catching_up_ && is_reached) retire(id);
        // He must have been seen below the level first: without an earlier look the value is
        // empty, not false, and nothing is said.
        if (is_catching_up_ || before != false || !is_reached) return {};
        return Window{now_, now_ + 30};
    }

    std::optional<Window> reached_items(const Json& cue, const std::string& id) {
        constexpr std::uint64_t begins_within_ms = 6000;
        const auto progress = progress_.find(id);
        if (progress == progress_.end()) {
            // Forgets the earlier answer, so the next readable look starts afresh and an item
            // bought unseen isn't told as news.
            state_.reached.erase(id);
            return {};
        }
        const auto wanted = cue["count"].as_u64();
        if (!wanted) return {};
        const std::uint64_t finished = progress->second.finished;
        const auto before = remember_reached(id, finished >= *wanted);
        if (finished < *wanted) return {};
        // The count has to be hit exactly: going from 1 to 3 when 2 is wanted means that the
        // moment was missed.
        if (is_catching_up_ || !before || finished > *wanted) {
            retire(id);
            return {};
        }
        if (*before) return {};
        // What an enemy has bought is told first by the notice about it.
        const bool is_enemy = text_of(cue["side"]) == "enemy";
        LineupItems items = progress->second;
        // For an enemy at game time 600 and tick 100000, the cue may be spoken from 608 and is
        // dropped at 114000, although its window runs to 630. For an ally it may start at 600 and
        // is dropped at 106000.
        items.due_at_ms = tick_.now_ms + begins_within_ms + (is_enemy ? apart_ms : 0);
        state_.items.insert_or_assign(id, std::move(items));
        return Window{now_ + (is_enemy ? apart_ms / 1000.0 : 0), now_ + 30};
    }

    std::optional<Window> turret_fell(const Json& cue, const std::string& id, Team team) {
        for (const LiveEvent& event : match_.events) {
            if (event.kind != LiveEvent::Kind::turret_killed || state_.seen_events.contains(identity_of(event)) ||
                event.building != Structure{team_label(team), text_of(cue["lane"]), "outer"})
                continue;
            // Counted from the fall itself, so a late look shortens the time that is left.
            if (!is_catching_up_) return Window{event.time + 3, event.time + 30};
            retire(id);
            return {};
        }
        return {};
    }

    std::optional<SpokenLineupCue> speak(bool is_english) {
        // Gathered here and erased after the loop, as erasing the entry that the loop stands on
        // would break it.
        std::vector<std::string> over;
        std::optional<SpokenLineupCue> spoken;
        for (auto& [id, pending] : state_.pending_cues) {
            if (is_over(id, pending)) {
                over.push_back(id);
            } else if (!must_wait(id, pending)) {
                spoken = line_of(id, pending, is_english);
                over.push_back(id);
                // Cues with reservedCoreItems don't use up the four that must_wait grants to a
                // match.
                state_.spoken += pending.cue["reservedCoreItems"].as_bool() != true;
                // One cue per look: the others stay pending and may run out meanwhile.
                break;
            }
        }
        for (const std::string& id : over) {
            state_.pending_cues.erase(id);
            retire(id);
        }
        return spoken;
    }

    const LineupItems* items_of(const std::string& id) const {
        const auto items = state_.items.find(id);
        return items == state_.items.end() ? nullptr : &items->second;
    }

    bool is_over(const std::string& id, const PendingLineupCue& pending) const {
        const LineupItems* items = items_of(id);
        if (now_ > pending.until || (items && (items->changed || tick_.now_ms >= items->due_at_ms))) return true;
        if (text_of(pending.cue["when"]) == "champion_level" && !has_level(pending.cue)) return true;
        // An armed cue was ready but held back by an interruption. It is dropped once an
        // interruption is known to have ended at or after that moment, so it doesn't follow as a
        // belated line.
        return pending.armed_at_ms != 0 && (now_ >= pending.until || tick_.now_ms >= pending.armed_until_ms ||
                                            interrupts_.ended_at_ms >= pending.armed_at_ms);
    }

    bool must_wait(const std::string& id, PendingLineupCue& pending) const {
        constexpr int most_in_a_match = 4;
        const Json& cue = pending.cue;
        const std::string_view when = text_of(cue["when"]);
        if ((cue["reservedCoreItems"].as_bool() != true && state_.spoken >= most_in_a_match) || now_ < pending.from ||
            !state_.eligible_cues.contains(id))
            return true;
        const bool is_of_champion = one_of(when, {"champion_level", "champion_items"});
        if (is_of_champion && interrupts_.busy_until_ms >= tick_.now_ms) {
            // Armed at the first refusal and not again, so that its limit stays fixed in tick
            // time: with the window ending at 630, arming at 610 leaves 20000 ms.
            if (pending.armed_at_ms == 0) {
                pending.armed_at_ms = tick_.now_ms;
                pending.armed_until_ms = tick_.now_ms + left_ms(pending);
            }
            return true;
        }
        if (one_of(when, {"objective_soon", "fight_objective_soon"})) return is_recent(state_.objective_spoken_at_ms);
        return when == "champion_items" && text_of(cue["side"]) == "enemy" && is_recent(role_spoken_at(cue["role"]));
    }

    std::optional<std::uint64_t> role_spoken_at(const Json& role) const {
        auto found = state_.role_spoken_at_ms.find(text_of(role));
        // The entry for "any" stands in where nothing has been noted for this very role.
        if (found == state_.role_spoken_at_ms.end()) found = state_.role_spoken_at_ms.find("any");
        return found == state_.role_spoken_at_ms.end() ? std::nullopt : std::optional(found->second);
    }
    bool is_recent(std::optional<std::uint64_t> spoken_at_ms) const {
        return spoken_at_ms && !has_passed(*spoken_at_ms, tick_.now_ms, apart_ms);
    }
    std::uint64_t left_ms(const PendingLineupCue& pending) const {
        // Clamped before the cast, because turning a negative double into an unsigned integer is
        // undefined.
        return static_cast<std::uint64_t>(std::max(0.0, (pending.until - now_) * 1000));
    }

    SpokenLineupCue line_of(const std::string& id, const PendingLineupCue& pending, bool is_english) const {
        const Json& cue = pending.cue;
        const auto english = cue["sayEn"].as_text();
        SpokenLineupCue spoken{.cue_id = id,
                               .text = std::string(is_english && english ? *english : text_of(cue["say"])),
                               .duration_ms = std::max<std::uint64_t>(1, left_ms(pending)),
                               .deadline_ms = {}};
        if (text_of(cue["when"]) == "game_stage") {
            const std::size_t most = is_english ? 96 : 48;
            const std::string summary = lineup_game_summary(match_, is_english);
            // The summary is added whole or left out. With a limit of 48, a text of 30 characters
            // takes a summary of 18, but not one of 19.
            if (count_characters(spoken.text) + count_characters(summary) <= most) spoken.text += summary;
        }
        // The subtraction can't wrap: is_over has already dropped a cue whose armed_until_ms is
        // reached.
        if (pending.armed_at_ms != 0)
            spoken.duration_ms = std::min(spoken.duration_ms, pending.armed_until_ms - tick_.now_ms);
        // For an ally's items at tick 100000 with 30 seconds left, 130000 meets a limit of 106000,
        // and the deadline is 106000.
        if (const LineupItems* items = items_of(id))
            spoken.deadline_ms = std::min(tick_.now_ms + spoken.duration_ms, items->due_at_ms);
        return spoken;
    }

    LineupCueState& state_;
    const TickView& tick_;
    const LiveMatch& match_;
    const double now_;  // game time
    const Json& objectives_;
    const VoiceInterrupts& interrupts_;
    const std::optional<double> before_;  // game time of the last look
    bool is_catching_up_ = false;
    std::map<std::string, LineupItems, std::less<>> progress_;  // now, by cue
};

// Of which opponents' items or objectives a reminder has spoken
void observe_rule(LineupCueState& state, std::string_view rule_version, std::uint64_t now_ms) {
    // The rule version is itself read as JSON; text that doesn't parse leaves the state as it is.
    const auto rule = parse_json(rule_version);
    if (!rule) return;
    for (const Json& condition : std::as_const(*rule)["conditions"].items()) {
        if (one_of(condition_kind(condition), {ConditionKind::resource_call, ConditionKind::objective_spawn}))
            state.objective_spoken_at_ms = now_ms;
        const auto position = condition["position"].as_text();
        if (condition_kind(condition) == ConditionKind::item && condition["team"].as_text() == "enemy" && position)
            state.role_spoken_at_ms.insert_or_assign(std::string(*position), now_ms);
    }
}

}

std::vector<SpokenLineupCue> run_lineup_cues(LineupCueState& state, const TickView& tick, const std::vector<Json>& cues,
                                             const Json& objectives, bool is_english,
                                             const VoiceInterrupts& interrupts) {
    const LiveMatch& match = tick.match;
    // A tick refused here leaves the state untouched, last_tick_at_ms included. After more than 10
    // seconds of them the next pass therefore catches up instead of telling old moments.
    if (!match.may_be_coached() || cues.empty() || tick.game_key.empty() || !match.game_time || !match.tells_events ||
        match.own_team == Team::unknown)
        return {};
    if (state.game_key != tick.game_key) state = {.game_key = std::string(tick.game_key)};
    auto spoken = CuePass(state, tick, objectives, interrupts).run(cues, is_english);
    if (!spoken) return {};
    return {std::move(*spoken)};
}

// Links a notice to its cue. Without it lineup_cue_receipt refuses the notice, so the event key
// has to be registered before anyone asks.
void register_lineup_cue_event_key(LineupCueState& state, std::string_view cue_id, const Json& notice) {
    if (const auto key = notice["eventKey"].as_text())
        state.event_keys.insert_or_assign(std::string(*key), std::string(cue_id));
}

bool lineup_cue_receipt(const LineupCueState& state, const Json& notice, std::uint64_t now_ms, bool is_renewal) {
    // The last look may be at most this old, and the cue must have been eligible in it: one about
    // an ally stops holding when a look finds him dead.
    constexpr std::uint64_t tick_holds_ms = 2999;
    const auto cue = state.event_keys.find(text_of(notice["eventKey"]));
    if (notice["gameId"].as_text() != state.game_key || now_ms > state.last_tick_at_ms + tick_holds_ms ||
        cue == state.event_keys.end() || notice["lineupCueId"].as_text() != cue->second ||
        !state.eligible_cues.contains(cue->second))
        return false;
    const auto items = state.items.find(cue->second);
    // A renewal isn't held to the items, so neither a new purchase nor the passed due time ends
    // it.
    return is_renewal || items == state.items.end() || (!items->second.changed && now_ms < items->second.due_at_ms);
}

void lineup_cues_observe_decisions(LineupCueState& state, const Json& payload, std::string_view game_key,
                                   std::uint64_t now_ms) {
    if (state.game_key != game_key) return;
    // An advisor notice or an objective call holds objective cues back for 8 seconds; an equipment
    // notice does the same for cues about the items of an enemy in that role.
    const Json& notice = payload["coachNoticeDecision"];
    if (!payload["advisorNoticeDecision"].is_null() ||
        one_of(notice["jungleCall"]["call"], {"objective_go", "objective_risk"}))
        state.objective_spoken_at_ms = now_ms;
    if (const auto role = payload["equipmentNoticeDecision"]["targetRole"].as_text())
        state.role_spoken_at_ms.insert_or_assign(std::string(*role), now_ms);
    observe_rule(state, text_of(notice["ruleVersion"]), now_ms);
}

}
