/*
 * Follows matches through what the client reports and judges whether each could have served for
 * training. observe() adds a match when it is first seen in play and watches it as current_; at
 * its end it becomes ready with a verdict or, if eligible, waits in context_pending until
 * note_context() tells what was found. next_due() hands out the next thing to do, and
 * note_delivery() closes a match or puts it off. A watch that was interrupted or began late ends
 * as unknown. read() and to_json() carry the list, of at most 512 distinct matches, from one
 * program run to the next.
 */
#include "services/telemetry/training/coverage_ledger.hpp"
#include <algorithm>
#include <set>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/match_queues.hpp"

namespace tarnivel::telemetry {

namespace {

using Stage = CoveredMatch::Stage;
constexpr std::size_t most_matches = 512;
// In the order of Stage, whose values serve as the index: ready is 2 in both. A change to one
// needs the same change in the other.
constexpr std::string_view stages[] = {"observing", "context_pending", "ready"};

bool is_before_game(GamePhase phase) {
    return one_of(phase, {GamePhase::none, GamePhase::champ_select}) || is_in_lobby(phase);
}

bool is_sound_key(const settings::MatchKey& key) {
    return key.user.starts_with(settings::signed_in_scope) && key.user.size() <= 128 &&
           settings::is_known_player(key.account, key.user) && key.account.size() > 5 && key.account.size() <= 256 &&
           key.game_id > 0;
}

bool fits(std::string_view eligibility, std::string_view context) {
    // Only an eligible match has a context to speak of, so eligible together with not_applicable
    // is refused like an unknown word.
    if (eligibility == "eligible") return one_of(context, {"available", "missing", "unavailable"});
    return one_of(eligibility, {"opted_out", "unsupported", "unknown"}) && context == "not_applicable";
}

const Error invalid_entry("coverage_ledger_invalid_entry");

}

std::string_view CoveredMatch::Watch::eligibility() const {
    // The order decides. A gap in the watching outweighs all else, so an opt-out seen in an
    // interrupted match still gives unknown.
    if (!started || !live_seen || interrupted) return "unknown";
    if (saw_opt_out) return "opted_out";
    // One known fact is enough to rule a match out: another map with no queue gives unsupported,
    // while summoners_rift with no queue gives unknown.
    if ((map && map != summoners_rift) || (queue && !is_usual_queue(*queue))) return "unsupported";
    return map && queue && !unknown_config ? "eligible" : "unknown";
}

void CoveredMatch::settle(std::string_view verdict, std::string_view found_context) {
    stage = Stage::ready;
    eligibility = verdict;
    context = found_context;
    // Due at once, so next_due() needn't wait before it offers the match.
    due_ms = 0;
    sent = false;
}

Result<CoveredMatch> CoveredMatch::read(const Json& stored, std::uint64_t now_ms) {
    // A creation time ahead of the clock is pulled back to now: a stored 2000 becomes 1500 if it
    // is 1500. A missing one becomes 0 and is refused below.
    CoveredMatch match {
        .key = TRY(settings::read_match_key(stored["key"]))
        , .receipt = std::string(text_of(stored["receipt"])),
          .created_ms = std::min(stored["created_at_ms"].as_u64().value_or(0), now_ms)
    };
    const Json& state = stored["state"];
    const auto stage = std::ranges::find(stages, text_of(state["stage"]));
    if (!is_sound_key(match.key) || !is_lower_hex(match.receipt, 32) || !match.created_ms || stage == std::end(stages))
        return std::unexpected(invalid_entry);
    match.stage = static_cast<Stage>(stage - std::begin(stages));
    if (match.stage == Stage::observing) match.settle("unknown");
    if (match.stage == Stage::context_pending) match.due_ms = state["not_before_ms"].as_u64().value_or(0);
    // An entry stored as observing is ready by now but has no verdict in its JSON. The iterator
    // still points at the stored word, so such an entry leaves here, before those fields are read.
    if (match.stage != Stage::ready || stage == std::begin(stages)) return match;
    match.eligibility = text_of(state["eligibility"]);
    match.context = text_of(state["context"]);
    match.sent = state["sent"].as_bool().value_or(false);
    match.due_ms = state["next_attempt_ms"].as_u64().value_or(0);
    return fits(match.eligibility, match.context) ? Result<CoveredMatch>(std::move(match))
                                                  : fail("coverage_ledger_invalid_context");
}

Json CoveredMatch::to_json() const {
    Json state = Json::object({{"stage", stages[static_cast<std::size_t>(stage)]}});
    if (stage == Stage::observing)
        state.set("observation", Json::object({{"started", watch.started},
                                               {"live_seen", watch.live_seen},
                                               {"interrupted", watch.interrupted},
                                               {"saw_opt_out", watch.saw_opt_out},
                                               {"unknown_config", watch.unknown_config},
                                               {"map", watch.map},
                                               {"queue", watch.queue}}));
    if (stage == Stage::context_pending) state.set("not_before_ms", due_ms);
    if (stage == Stage::ready) {
        state.set("eligibility", eligibility);
        state.set("context", context);
        state.set("sent", sent);
        state.set("next_attempt_ms", due_ms);
    }
    return Json::object(
        {{"key", Json::object({{"user", key.user}, {"account", key.account}, {"game_id", key.game_id}})},
         {"receipt", receipt},
         {"created_at_ms", created_ms},
         {"state", std::move(state)}});
}

Result<CoverageLedger> CoverageLedger::read(const Json& stored, std::uint64_t now_ms) {
    const Json& entries = stored["entries"];
    if (!entries.is_array()) return fail("coverage_ledger_corrupt");
    // Counted before pruning, so 513 entries are refused even if some of them have expired.
    if (stored["version"] != 1 || entries.size() > most_matches) return fail("coverage_ledger_bounds");
    CoverageLedger ledger;
    std::set<settings::MatchKey> keys;
    std::set<std::string> receipts;
    for (const Json& entry : entries.items()) {
        CoveredMatch match = TRY(CoveredMatch::read(entry, now_ms));
        // find() and find_receipt() stop at the first hit, so a second entry with the same key or
        // receipt would be out of reach. One bad entry is enough to refuse the whole ledger.
        if (!keys.insert(match.key).second || !receipts.insert(match.receipt).second)
            return std::unexpected(invalid_entry);
        ledger.matches_.push_back(std::move(match));
    }
    ledger.prune(now_ms);
    return ledger;
}

Json CoverageLedger::to_json() const {
    Json entries = Json::array();
    for (const CoveredMatch& match : matches_) entries.push(match.to_json());
    return Json::object({{"version", 1}, {"entries", std::move(entries)}});
}

void CoverageLedger::prune(std::uint64_t now_ms) {
    // 31 days are 2,678,400,000 ms, too much for a signed 32-bit int, hence the ull. A match of
    // exactly that age stays.
    constexpr std::uint64_t kept_ms = 31ull * 24 * 60 * 60 * 1000;
    // This may take away the match that current_ names, so find(*current_) can come back empty.
    std::erase_if(matches_, [&](const CoveredMatch& match) { return ms_since(match.created_ms, now_ms) > kept_ms; });
}

// The pointer is good until add() or prune() next changes matches_.
CoveredMatch* CoverageLedger::find(const settings::MatchKey& key) {
    const auto found = std::ranges::find(matches_, key, &CoveredMatch::key);
    return found == matches_.end() ? nullptr : &*found;
}

CoveredMatch* CoverageLedger::find_receipt(std::string_view receipt) {
    const auto found = std::ranges::find(matches_, receipt, &CoveredMatch::receipt);
    return found == matches_.end() ? nullptr : &*found;
}

CoveredMatch& CoverageLedger::add(const settings::MatchKey& key, std::uint64_t now_ms) {
    prune(now_ms);
    if (matches_.size() >= most_matches) {
        // The first delivered match gives way, as nothing is left to do for it; if none is
        // delivered, the one added first goes, even unsent. read() lets in no more than 512, so
        // one removal makes enough room.
        const auto delivered = std::ranges::find(matches_, true, &CoveredMatch::sent);
        matches_.erase(delivered == matches_.end() ? matches_.begin() : delivered);
    }
    // A UUID has 36 characters, 4 of them dashes; the 32 left are the length read() asks for.
    matches_.push_back({.key = key, .receipt = replace_all(random_uuid(), "-", ""), .created_ms = now_ms});
    return matches_.back();
}

void CoverageLedger::abandon() {
    if (!current_) return;
    // A match past observing keeps what it has; only the watching ends.
    if (CoveredMatch* match = find(*current_); match && match->stage == Stage::observing) match->settle("unknown");
    current_.reset();
}

void CoverageLedger::interrupt() {
    // Stays set until the client is back before a game, so a match first seen after the gap also
    // counts as interrupted.
    was_interrupted_ = true;
    abandon();
}

void CoverageLedger::observe(const ClientMoment& moment, std::uint64_t now_ms) {
    if (player_ != moment.player) abandon();
    player_ = moment.player;
    if (!player_) return;
    if (!moment.is_connected) return abandon();
    std::optional<settings::MatchKey> told;
    // The game number counts only when phase and session agree; in between, it may still belong to
    // the match before.
    if (moment.phase == moment.session_phase) {
        if (is_before_game(moment.phase)) was_interrupted_ = false;
        if (moment.game_id) told = {player_->user, player_->account, *moment.game_id};
    }
    if (has_match_results(moment.phase)) return observe_end(moment, std::move(told), now_ms);
    // Phase and session change one after the other; until both have, the match goes on.
    if (!told && current_ && moment.phase != moment.session_phase && moment.game_id == current_->game_id) return;
    if (is_loading_or_playing(moment.phase)) return observe_game(moment, told, now_ms);
    abandon();
}

void CoverageLedger::observe_game(const ClientMoment& moment, const std::optional<settings::MatchKey>& told,
                                  std::uint64_t now_ms) {
    if (!told) {
        // A game is on, but without a number that can be relied on, so what happens now can't be
        // put down to any match. The watched one keeps this gap for good.
        CoveredMatch* match = current_ ? find(*current_) : nullptr;
        if (match && match->stage == Stage::observing) match->watch.interrupted = true;
        return;
    }
    if (current_ && *current_ != *told) abandon();
    CoveredMatch* match = find(*told);
    // A match with its verdict isn't opened again, even if the client reports it as running once
    // more.
    if (match && match->stage != Stage::observing) return;
    if (!match) {
        match = &add(*told, now_ms);
        // Only a match first seen at game_start counts as started; one found midway ends as
        // unknown. Later looks are held against the map and queue of this first one.
        match->watch = {.started = moment.phase == GamePhase::game_start, .map = moment.map, .queue = moment.queue};
    }
    CoveredMatch::Watch& watch = match->watch;
    // These marks only go from false to true, so one look without consent isn't undone by later
    // ones with it.
    watch.live_seen |= is_playing(moment.phase);
    watch.interrupted |= was_interrupted_;
    watch.saw_opt_out |= !moment.allows_telemetry;
    // During the game, a map or queue that is missing counts as much as one that differs from the
    // first look.
    watch.unknown_config |= !moment.map || !moment.queue || watch.map != moment.map || watch.queue != moment.queue;
    current_ = told;
}

void CoverageLedger::observe_end(const ClientMoment& moment, std::optional<settings::MatchKey> told,
                                 std::uint64_t now_ms) {
    constexpr std::uint64_t settling_ms = 5000;
    // These may be the results of another match; then the watched one ends as unknown instead of
    // getting its verdict from them.
    if (current_ && ((told && *told != *current_) || (moment.game_id && *moment.game_id != current_->game_id)))
        abandon();
    // Taking current_ away ends the watch once: further reports of the same end find the match
    // past observing and change nothing.
    if (current_) told = std::exchange(current_, std::nullopt);
    if (!told) return;
    CoveredMatch* match = find(*told);
    if (!match) return add(*told, now_ms).settle("unknown");  // nobody saw it begin
    if (match->stage != Stage::observing) return;
    CoveredMatch::Watch& watch = match->watch;
    watch.saw_opt_out |= !moment.allows_telemetry;
    // Unlike during the game, a map or queue missing at the end doesn't count against the match;
    // only one that contradicts the first look does.
    watch.interrupted |= (moment.map && moment.map != watch.map) || (moment.queue && moment.queue != watch.queue);
    if (watch.eligibility() != "eligible") return match->settle(watch.eligibility());
    match->stage = Stage::context_pending;
    // With the end seen at 100000, the context falls due at 105000; until then next_due() passes
    // over the match.
    match->due_ms = now_ms + settling_ms;
}

const CoveredMatch* CoverageLedger::next_due(const settings::AccountScope& player, bool may_send, std::uint64_t now_ms,
                                             std::uint64_t told_from_ms) const {
    const auto first = [&](Stage stage, std::uint64_t from_ms) -> const CoveredMatch* {
        const auto found = std::ranges::find_if(matches_, [&](const CoveredMatch& match) {
            return match.stage == stage && !match.sent && match.due_ms <= now_ms && match.created_ms >= from_ms &&
                   match.key.user == player.user && match.key.account == player.account;
        });
        return found == matches_.end() ? nullptr : &*found;
    };
    // This step depends on neither may_send nor told_from_ms, so it is handed out even while
    // nothing may be sent.
    const CoveredMatch* match = first(Stage::context_pending, 0);
    return match || !may_send ? match : first(Stage::ready, told_from_ms);
}

void CoverageLedger::note_context(std::string_view receipt, std::string_view context) {
    // An answer for a match that has been removed or settled meanwhile is dropped. The context
    // must be one that fits() takes for eligible, or read() will refuse the stored ledger.
    if (CoveredMatch* match = find_receipt(receipt); match && match->stage == Stage::context_pending)
        match->settle("eligible", context);
}

void CoverageLedger::note_delivery(std::string_view receipt, bool delivered, std::uint64_t now_ms) {
    constexpr std::uint64_t pause_ms = 30'000;
    CoveredMatch* match = find_receipt(receipt);
    if (!match || match->stage != Stage::ready) return;
    match->sent = delivered;
    // A failure at 60000 is due again from 90000 on. A delivered match is kept out by sent, and
    // stays listed so that seeing it again adds no second entry.
    match->due_ms = now_ms + pause_ms;
}

}
