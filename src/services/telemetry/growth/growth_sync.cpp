/*
 * Turns game phases and coach ticks into one record per ranked match and hands it to the upload
 * when the match is over. The roles from champion select are kept as a binding, which the first
 * usable snapshot of the match uses up to begin a record. Later snapshots add samples and chances
 * to that record once the service has said that it wants them. At the end the record moves to a
 * short list of finished ones and a task sends it, while matches left over from earlier are taken
 * up again in the lobby. All of this goes through one locked state, and slow work such as requests
 * runs in tasks without the lock.
 */
#include "services/telemetry/growth/growth_sync.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/match_queues.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/account_identity.hpp"
#include "services/telemetry/growth/chances.hpp"
#include "services/telemetry/growth/growth_package.hpp"
#include "services/telemetry/growth/live_samples.hpp"
#include "services/telemetry/growth/match_binding.hpp"
#include "services/telemetry/growth/pending_matches.hpp"

namespace tarnivel::telemetry {

namespace {

// Older records drop out of memory; observations_of then falls back on their stored entries, if
// there are any.
constexpr std::size_t most_finished = 5;

bool is_ranked_match(const bridge::BridgeState& state, const Json& snapshot) {
    const std::int64_t queue = bridge::current_game_facts(state).queue;
    return is_ranked_queue(queue) && json_integer(snapshot["gameData"]["mapNumber"]) == summoners_rift;
}

// Whether something that is done once in a while is due; then it counts as done.
bool is_due_again(Guarded<std::optional<TimePoint>>& last, TimePoint now, Duration pause) {
    // The lock is held from the check to the change, so two callers at once can't both be told
    // that it is due. A refusal leaves the old time: with a pause of 90 s, work done at 0 s is
    // refused at 60 s and due again at 90 s.
    const auto done = last.lock();
    if (*done && now - **done < pause) return false;
    *done = now;
    return true;
}

}

// Gives a binding only when the player is found in his own team, by puuid and by the local cell.
// The roles of both teams are noted on the way, as far as puuid and role are known.
std::optional<DraftBinding> GrowthSync::binding_of_draft() const {
    auto player = settings::current_account_scope(context_.settings);
    if (!player) return {};
    const std::string puuid(settings::puuid_of_account(player->account));
    const Json draft = bridge::latest_champ_select_session(context_.bridge);
    DraftBinding binding{.scope = *std::move(player)};
    bool found_own = false;
    for (const char* team : {"myTeam", "theirTeam"})
        for (const Json& member : draft[team].items()) {
            const MatchRole role = match_role_named(text_of(member["assignedPosition"]));
            const std::string_view own = text_of(member["puuid"]);
            if (!own.empty() && role != MatchRole::unknown) binding.roles_by_puuid.emplace(own, role);
            if (own != puuid || team != std::string_view("myTeam") || member["cellId"] != draft["localPlayerCellId"])
                continue;
            found_own = true;
            binding.assigned_role = role;
        }
    return found_own ? std::optional(std::move(binding)) : std::nullopt;
}

// The binding has to be taken at this change of phase, from the latest champion select session. It
// replaces an older one even when it is empty, so a draft that can't be read never leaves the
// roles of an earlier match behind.
void GrowthSync::follow_phase_change(GamePhase old_phase, GamePhase phase) {
    if (old_phase == GamePhase::champ_select && is_loading_or_playing(phase)) {
        // Settings and bridge are read before the state is locked.
        auto binding = binding_of_draft();
        state_.lock()->binding = std::move(binding);
    } else if (one_of(phase, {GamePhase::none, GamePhase::lobby, GamePhase::champ_select})) {
        const auto state = state_.lock();
        state->binding.reset();
        // A match left without results loses its record here. Coming from a phase with results,
        // the record stays for end_match.
        if (!has_match_results(old_phase)) state->record.reset();
    }
}

// A phase may be reported more than once. That does no harm, since end_match takes the record away
// the first time and resume_pending keeps its own pauses.
void GrowthSync::follow_phase(GamePhase phase) {
    if (has_match_results(phase)) end_match();
    if (one_of(phase, {GamePhase::none, GamePhase::lobby})) resume_pending();
}

// For the match already recorded the sampling pause decides, and nothing is due until the record
// is wanted. For another match a waiting binding is enough, so a record left from an earlier one
// doesn't stop the new one from beginning.
bool GrowthSync::is_due(std::int64_t game_id, std::int64_t now_ms) const {
    const auto state = state_.lock();
    if (state->record && state->record->game_id == game_id)
        return state->record->is_wanted && is_sample_due(*state->record, now_ms);
    return state->binding.has_value();
}

void GrowthSync::observe(const Json& snapshot) {
    const auto now = snapshot_game_ms(snapshot);
    // Without a game time the id becomes 0 and the next line returns before it reads the time, so
    // its checks must keep their order.
    const std::int64_t game_id = now ? bridge::current_game_id(context_.bridge).value_or(0) : 0;
    if (game_id < 1 || !is_due(game_id, *now) || !is_ranked_match(context_.bridge, snapshot)) return;
    const auto player = settings::current_account_scope(context_.settings);
    {
        // This block ends before begin is called, because begin locks the state itself.
        const auto state = state_.lock();
        if (state->record && state->record->game_id == game_id) {
            if (state->record->binding.scope == player) take_live_sample(*state->record, snapshot);
            return;
        }
        // Another account than in champion select makes the roles worthless. The binding is
        // dropped for good, so this match is not recorded.
        if (!state->binding || state->binding->scope != player) {
            state->binding.reset();
            return;
        }
    }
    begin(snapshot, game_id, *player);
}

// Returning early while the player isn't found leaves the binding in place, and the next tick
// tries again. Once the roster is read the binding is used up, even if the role contradicts it, so
// a match gets one beginning at most.
void GrowthSync::begin(const Json& snapshot, std::int64_t game_id, const settings::AccountScope& player) {
    auto roster = live_binding_roster(snapshot);
    const auto own = roster ? live_player_by_name(*roster, player_name_keys(snapshot["activePlayer"])) : std::nullopt;
    if (!own) return;  // the game may still be loading
    const std::int64_t queue = bridge::current_game_facts(context_.bridge).queue;
    // The clock now less the time played: at 1'000'000 ms with 60'000 ms on the game clock the
    // match began at 940'000 ms.
    const std::int64_t began_ms = context_.bridge.clock().unix_ms() - snapshot_game_ms(snapshot).value_or(0);
    {
        const auto state = state_.lock();
        auto binding = std::exchange(state->binding, std::nullopt);
        if (!binding || (*roster)[*own].contradicts(binding->assigned_role)) return;
        state->record = LiveRecord{.binding = *std::move(binding),
                                   .roster = *std::move(roster),
                                   .own_place = *own,
                                   .game_id = game_id,
                                   .queue_id = queue,
                                   .began_ms = began_ms};
    }
    ask_whether_wanted(player, game_id);
}

// The request runs in a task, so by the time of the answer another match or account may be there;
// the record is therefore compared again before it is marked. After a refusal or a failed request
// the match stays without samples, and end_match won't take it.
void GrowthSync::ask_whether_wanted(const settings::AccountScope& player, std::int64_t game_id) {
    context_.tasks.start("growth: is it wanted", [this, player, game_id](const Scope& scope) {
        if (!upload_.is_wanted(scope, player)) return;
        const auto state = state_.lock();
        if (state->record && state->record->game_id == game_id && state->record->binding.scope == player)
            state->record->is_wanted = true;
    });
}

// The change must be short and must not lock the state again. Nothing happens for another match,
// another account or a record that isn't wanted.
template <class F>
void GrowthSync::with_record(std::int64_t game_id, const F& change) {
    const auto player = settings::current_account_scope(context_.settings);
    const auto state = state_.lock();
    if (state->record && state->record->game_id == game_id && state->record->is_wanted &&
        state->record->binding.scope == player)
        change(*state->record);
}

// True only for the snapshot that observe has just taken as a sample, so observe must come first
// in the tick. With the last sample at 60'000 ms and chances processed up to 30'000 ms, a snapshot
// at 60'000 ms is wanted and one at 61'000 ms is not.
bool GrowthSync::wants_chances(const Json& snapshot) const {
    const auto now = snapshot_game_ms(snapshot);
    const auto state = state_.lock();
    return now && state->record && !state->record->samples.empty() && state->record->samples.back().at_ms == *now &&
           state->record->opportunities.processed_ms < *now;
}

void GrowthSync::advance(const GrowthObservation& observation) {
    const ChanceView view{observation.snapshot, observation.sidecar_frame, observation.champion_key,
                          bridge::draft_challenge_state(context_.bridge)};
    with_record(bridge::current_game_id(context_.bridge).value_or(0),
                [&](LiveRecord& record) { advance_chances(record, view); });
}

void GrowthSync::note_coach_call(std::int64_t game_id, const Json& call, double game_time) {
    // Read before with_record locks the state. The inner call needs its namespace, as the method
    // of the same name would hide the function.
    const std::string decision = bridge::draft_challenge_decision(context_.bridge);
    with_record(game_id, [&](LiveRecord& record) { telemetry::note_coach_call(record, call, game_time, decision); });
}

void GrowthSync::note_heard_reminder(std::int64_t game_id, const Json& decision, double game_time) {
    with_record(game_id, [&](LiveRecord& record) { telemetry::note_heard_reminder(record, decision, game_time); });
}

// An unknown current game doesn't keep the match from ending, but the id of another game does.
// Records that aren't wanted or have no samples stay where they are and are not sent.
void GrowthSync::end_match() {
    const auto game_id = bridge::current_game_id(context_.bridge);
    FinishedRecord record;
    {
        const auto state = state_.lock();
        if (!state->record || !state->record->is_wanted || state->record->samples.empty() ||
            (game_id && *game_id != state->record->game_id))
            return;
        // From here on the record is constant and shared, so the task and the reviews can read it
        // without the lock.
        record = std::make_shared<LiveRecord>(*std::exchange(state->record, std::nullopt));
        state->finished.push_front(record);
        if (state->finished.size() > most_finished) state->finished.pop_back();
        // Keeps resume_pending from sending the same match while this task is still at it.
        state->uploading.insert(record->game_id);
    }
    context_.tasks.start("growth: finished match", [this, record](const Scope& scope) {
        // A shared pointer calls its deleter even when it holds null, so the id is taken out again
        // on each way out of the task.
        const std::shared_ptr<void> at_end(nullptr, [&](void*) { state_.lock()->uploading.erase(record->game_id); });
        // Written first, because following the match may take minutes.
        write_growth_trace(*record);
        upload_.follow(scope, *record);
    });
}

void GrowthSync::resume_pending() {
    constexpr std::size_t most_at_once = 5;
    const TimePoint now = context_.bridge.clock().now();
    // Old traces are cleaned whether or not an account is known, so this comes before the player
    // is asked for.
    if (is_due_again(cleaned_at_, now, 6h))
        context_.tasks.start("growth: old traces", [](const Scope&) { clean_growth_traces(); });
    const auto player = settings::current_account_scope(context_.settings);
    if (!player) return;
    auto entries = growth_pending_entries(context_.settings, growth_scope_key(*player),
                                          context_.bridge.clock().unix_ms_u64() / 1000);
    {
        const auto state = state_.lock();
        std::erase_if(entries,
                      [&](const Json& entry) { return state->uploading.contains(entry["game"].as_i64().value_or(0)); });
    }
    // The empty list is checked first, so that finding nothing doesn't use up the 90 s pause.
    if (entries.empty() || !is_due_again(resumed_at_, now, 90s)) return;
    if (entries.size() > most_at_once) entries.resize(most_at_once);
    context_.tasks.start("growth: earlier matches", [this, player = *player, entries](const Scope& scope) mutable {
        // The first sifting needs no request, so the service is asked only if something is left.
        std::erase_if(entries, [&](const Json& entry) { return !upload_.may_resume(player, entry); });
        if (entries.empty() || !upload_.is_wanted(scope, player)) return;
        for (const Json& entry : entries) {
            if (scope.stopping()) return;
            // A record still in memory has the live samples, which the stored entry lacks. Holding
            // the pointer here keeps it alive during resume, even if it drops out of the finished
            // list.
            const FinishedRecord record = finished_record(entry["game"].as_i64().value_or(0), player);
            upload_.resume(scope, player, entry, record.get());
        }
    });
}

GrowthSync::FinishedRecord GrowthSync::finished_record(std::int64_t game_id,
                                                       const settings::AccountScope& player) const {
    const auto state = state_.lock();
    for (const FinishedRecord& record : state->finished)
        if (record->game_id == game_id && record->binding.scope == player) return record;
    return {};
}

// Memory is asked before the stored entries, as the record tells more. Both are looked up for the
// current account only, so a review never shows the match of another one.
Json GrowthSync::observations_of(std::int64_t game_id, const Json& detail, const Json& timeline) const {
    const auto player = settings::current_account_scope(context_.settings);
    if (!player) return {};
    if (const FinishedRecord record = finished_record(game_id, *player))
        return growth_package_for_record(*record, detail, timeline);
    for (const Json& entry : growth_pending_entries(context_.settings, growth_scope_key(*player),
                                                    context_.bridge.clock().unix_ms_u64() / 1000))
        if (entry["game"] == game_id) return growth_package_for_entry(entry, *player, detail, timeline);
    return {};
}

// In one tick this has to run before growth_wants_snapshot, which compares the snapshot with the
// sample taken here; sync_growth_events then works on the same record.
void update_growth_observations(const bridge::ServiceContext& context, const Json& snapshot) {
    if (auto* growth = context.application.managed().find<GrowthSync>()) growth->observe(snapshot);
}

bool growth_wants_snapshot(const bridge::ServiceContext& context, const Json& snapshot) {
    const auto* growth = context.application.managed().find<GrowthSync>();
    return growth && growth->wants_chances(snapshot);
}

void sync_growth_events(const bridge::ServiceContext& context, const GrowthObservation& observation) {
    if (auto* growth = context.application.managed().find<GrowthSync>()) growth->advance(observation);
}

}
