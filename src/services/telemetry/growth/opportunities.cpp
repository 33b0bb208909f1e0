/*
 * Keeps a list of chances and a log beside it. open() adds a chance with a window of time;
 * update() and the note methods find it again by kind, target and time, since no ids are given
 * out. An outcome closes the window early, and follow_up() can then add what came after a kill.
 * Chances are never removed, so wire_form() lists them all.
 */
#include "services/telemetry/growth/opportunities.hpp"
#include <algorithm>

namespace tarnivel::telemetry {

namespace {

constexpr std::size_t most = 80;
constexpr std::int64_t window_ms = 45'000, pause_ms = 25'000;
constexpr int cut_short = 2;    // among the flags
// ChanceOutcome goes up to 5 and fits in the lowest three bits. The bits for follow_up() must lie
// above them: a kill (1) with bit 8 becomes 9, and 9 & 7 is still 1, so the gank is found again
// for another bit.
constexpr int result_bits = 7;  // of the outcome; above them stands what followed

template <class E>
int number(E value) {
    return static_cast<int>(value);
}

}

void OpportunityTracker::open(Opportunity next, double health) {
    // A chance opened at 100000 runs to 145000, so the next of its kind and target may open from
    // 170000 on. After an early end the pause counts from there.
    const bool is_too_soon = std::ranges::any_of(all_, [&](const Opportunity& each) {
        return each.kind == next.kind && each.target == next.target && each.until_ms + pause_ms > next.at_ms;
    });
    if (all_.size() >= most || is_too_soon) return;
    next.until_ms = next.at_ms + window_ms;
    log_.push_back(Json::object({{"at", next.at_ms},
                                 {"kind", number(next.kind)},
                                 {"target", next.target},
                                 {"conditions", next.conditions},
                                 {"visible", next.visible},
                                 {"ownHealthRatio", health},
                                 {"challenge", next.challenge}}));
    all_.push_back(next);
}

void OpportunityTracker::update(const ChanceUpdate& update) {
    const auto is_meant = [&](const Opportunity& each) {
        return each.kind == update.kind && (!update.target || each.target == update.target) &&
               each.is_at(update.at_ms) && each.outcome == 0;
    };
    const auto found = std::ranges::find_if(all_, is_meant);
    // The count is tested first: without a match, found is the end and must not be read. Two
    // matches are as useless as none, because either could be meant.
    if (std::ranges::count_if(all_, is_meant) != 1 ||
        (update.outcome == ChanceOutcome::none && update.action == found->action))
        return;
    if (update.action != ChanceAction::none) found->action = update.action;
    if (update.outcome != ChanceOutcome::none) {
        found->outcome = number(update.outcome);
        found->flags = 0;
        // The chance ends here; as its outcome is no longer 0, later updates pass it by.
        found->until_ms = update.at_ms;
    }
    log_.push_back(Json::object({{"at", update.at_ms},
                                 {"kind", number(update.kind)},
                                 {"target", found->target},
                                 {"action", number(update.action)},
                                 {"outcome", number(update.outcome)}}));
    if (update.action != ChanceAction::took_part) return;
    // Nobody can be in two fights: what else he could have done meanwhile is no missed chance.
    for (Opportunity& other : all_) {
        if (&other == &*found || !other.is_at(update.at_ms) || other.kind == Chance::retreat ||
            other.action != ChanceAction::none || other.outcome != 0)
            continue;
        other.action = ChanceAction::gave_way;
        other.flags |= cut_short;
        other.until_ms = update.at_ms;
    }
}

void OpportunityTracker::follow_up(std::int64_t at_ms, int bit) {
    constexpr std::int64_t within_ms = 90'000;
    Opportunity* latest = nullptr;
    // A gank that ended at 600000 can gain something up to 690000, and the latest such gank gets
    // it.
    for (Opportunity& each : all_)
        if (each.kind == Chance::gank && (each.outcome & result_bits) == number(ChanceOutcome::kill) &&
            each.until_ms < at_ms && at_ms - each.until_ms <= within_ms &&
            (!latest || each.until_ms >= latest->until_ms))
            latest = &each;
    if (!latest || (latest->outcome & bit)) return;
    latest->outcome |= bit;
    log_.push_back(
        Json::object({{"at", at_ms}, {"kind", number(Chance::gank)}, {"target", latest->target}, {"followup", bit}}));
}

void OpportunityTracker::note_objective(const ObjectiveKill& kill) {
    // Grubs and herald aren't waited for again, so their timer is cleared even after a valid kill.
    // While a timer is empty, further kills of that objective are passed over.
    const bool comes_again = kill.objective != Objective::grubs && kill.objective != Objective::herald;
    // What contradicts the rules of the game was missed in part, so nobody knows when the next one comes.
    if (timers.of(kill.objective) && (!timers.take(kill) || !comes_again)) timers.of(kill.objective).reset();
}

void OpportunityTracker::note_coach_call(Opportunity call, int bit, double health) {
    const auto is_meant = [&](const Opportunity& each) {
        // Both ends count here, unlike in is_at(), so a call at the very moment of opening joins
        // that chance.
        return each.kind == call.kind && each.target == call.target && each.at_ms <= call.at_ms &&
               call.at_ms <= each.until_ms;
    };
    const auto newest = std::ranges::find_if(all_.rbegin(), all_.rend(), is_meant);
    if (newest == all_.rend()) {
        call.conditions = bit + 1;
        call.visible = 1;
        // This may still be refused, during the pause or when the list is full.
        return open(call, health);
    }
    if (newest->action != ChanceAction::none || newest->outcome != 0 || (newest->conditions & bit)) return;
    newest->conditions |= bit;
    log_.push_back(Json::object({{"at", call.at_ms},
                                 {"kind", number(call.kind)},
                                 {"target", call.target},
                                 {"conditions", bit},
                                 {"source", "native_call"}}));
}

void OpportunityTracker::note_playback(std::int64_t at_ms, Chance kind, int target) {
    constexpr int heard = 2;
    const auto is_meant = [&](const Opportunity& each) {
        return each.kind == kind && (!target || each.target == target) && each.at_ms <= at_ms && at_ms <= each.until_ms;
    };
    const auto found = std::ranges::find_if(all_, is_meant);
    if (std::ranges::count_if(all_, is_meant) != 1 || found->playback) return;
    found->playback = heard;
    log_.push_back(
        Json::object({{"at", at_ms}, {"kind", number(kind)}, {"target", found->target}, {"playback", heard}}));
}

Json OpportunityTracker::wire_form() const {
    constexpr int version = 1;
    Json all = Json::array();
    // A window still running is cut at what was processed so far, but not before its start: one
    // from 100000 to 145000 ends at 120000 if that much was processed, and at 100000 if it was
    // only 90000.
    for (const Opportunity& each : all_)
        all.push(
            Json::array({version, number(each.kind), each.target, each.at_ms,
                         std::max(std::min(processed_ms, each.until_ms), each.at_ms), each.conditions, each.visible,
                         number(each.action), each.outcome, each.flags, each.challenge, each.playback}));
    return all;
}

Json OpportunityTracker::trace() const {
    return log_.empty() ? Json() : Json::object({{"schemaVersion", 1}, {"events", log_}});
}

}
