/*
 * Keeps a ledger of matches in a JSON file and settles its due entries one at a time by a probe,
 * which either asks for the review of a match or sends its coverage event. follow_phase and the
 * probe's task only put moments and results into the locked inbox and raise news_. run() alone
 * holds the ledger: it takes in the inbox, observes the present moment, prunes, saves what changed
 * and then looks for the next probe. Because saving comes first, a change is on disk before a
 * probe acts on it.
 */
#include "services/telemetry/training/training_coverage.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/telemetry/consent/gates.hpp"
#include "services/telemetry/consent/preference_store.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr log::Target target{"tarnivel_app_lib::training_match_coverage"};

Result<CoverageLedger> load_ledger(const fs::path& path, std::uint64_t now_ms) {
    constexpr std::size_t largest = 1 << 20;
    const auto text = read_file(path, largest);
    // Only an absent file gives an empty ledger. Any other failure ends run() before its first
    // write, so a file that is too large or corrupt stays as it is and is not replaced by an empty
    // one.
    if (!text && text.error().cause() == "not_found") return CoverageLedger();
    if (!text) return fail(text.error().cause() == "too_large" ? "coverage_ledger_bytes" : text.error().text());
    const auto stored = parse_json(*text, {.refuse_equal_keys = true});
    return stored ? CoverageLedger::read(*stored, now_ms) : fail("coverage_ledger_corrupt");
}

std::optional<std::int64_t> positive_number(const Json& value) {
    // An id may come as a number or as text, so 42 and "42" give the same.
    const auto text = value.as_text();
    return positive(text ? parse_i64(*text) : value.as_i64());
}

}

std::string_view context_verdict(const Json& answer, const settings::MatchKey& match) {
    const Json &payload = answer["payload"], &context = payload["decision_context_v1"];
    // The match id is compared in each part that carries one, and the account both outside and
    // inside the payload, so parts that belong to different matches or accounts do not pass
    // together.
    const bool is_this_match = payload["meta"]["game_id"] == match.game_id &&
                               payload["core"]["match"]["game_id"] == match.game_id &&
                               context["gameId"] == match.game_id && answer["accountKey"] == match.account &&
                               payload["accountKey"] == match.account;
    const auto available = context["available"].as_bool();
    // "missing" needs a sound answer for this match that says false; an answer that failed, is
    // about another match or has another schema says nothing of the context and gives
    // "unavailable".
    if (answer["success"] != true || !is_this_match || context["schemaVersion"] != "decision_context_v1" || !available)
        return "unavailable";
    return *available ? "available" : "missing";
}

void TrainingCoverage::start() {
    context_.tasks.start("training coverage", [this](const Scope& scope) {
        const auto ended = run(scope);
        if (!ended && !scope.stopping())
            log::warn(target, "training match coverage stopped; local ledger unavailable",
                      {{"reason", ended.error().text()}});
    });
}

void TrainingCoverage::tell_decision(settings::AccountScope player, std::string decision) {
    // The result of send() is dropped, so a decision that may not be sent or fails on the way is
    // not tried again here.
    context_.tasks.start("training decision", [this, player = std::move(player), decision](const Scope& scope) {
        events_.send(scope, player, match_decision_event,
                     Json::object({{"decision", decision}, {"surface", "champ_select"}}));
    });
}

void TrainingCoverage::follow_phase(GamePhase phase) {
    constexpr std::size_t most = 128;
    // Built before the lock is taken, so the inbox is not held while the session and the settings
    // are read.
    ClientMoment now = moment(phase);
    {
        const auto inbox = inbox_.lock();
        // With 128 moments unread the whole backlog goes, and lost makes take_in interrupt the
        // ledger, which would otherwise see a sequence with a hole as unbroken. The new moment is
        // still added, so the inbox then holds one.
        if (inbox->moments.size() >= most) {
            inbox->moments.clear();
            inbox->lost = true;
        }
        inbox->moments.push_back(std::move(now));
    }
    news_.raise();
}

ClientMoment TrainingCoverage::moment(GamePhase phase) const {
    const Json session = bridge::current_gameflow_session(context_.bridge);
    const Json& game = session["gameData"];
    const auto game_id = positive_number(game["gameId"]), map = positive_number(session["map"]["id"]);
    auto player = settings::current_account_scope(context_.settings);
    const bool allows = player && player_allows_telemetry(context_.settings, player->user);
    // A gameId in gameData that gives no positive number counts as absent, and the one at the top
    // of the session is used. The map is looked for the other way round, at the top first.
    return {.game_id = game_id ? game_id : positive_number(session["gameId"]),
            .map = map ? map : positive_number(game["mapId"]),
            .queue = positive_number(game["queue"]["id"]),
            .phase = phase,
            .session_phase = game_phase_named(text_of(session["phase"])),
            .player = std::move(player),
            .is_connected = bridge::current_lcu_connection(context_.bridge).has_value(),
            .allows_telemetry = allows};
}

Result<> TrainingCoverage::run(const Scope& scope) {
    const fs::path path = TRY(app_data_dir())
    / "training_match_coverage_v1.json";
    const auto now_ms = [&] { return context_.bridge.clock().unix_ms_u64(); };
    CoverageLedger ledger = TRY(load_ledger(path, now_ms()));
    // Written back at once, so a ledger that cannot be saved ends run() here, before any match is
    // followed.
    TRY(replace_file(path, ledger.to_json().to_text()));
    while (true) {
        const bool is_quiet = is_before_draft(bridge::current_raw_gameflow_phase(context_.bridge));
        // The time is only an upper bound, as news_ ends the wait early. Why it ended makes no
        // difference: a pass without news is still needed to observe the client and to find
        // entries that have become due.
        static_cast<void>(news_.wait(scope.within(is_quiet ? 10s : 1s)));
        if (scope.stopping()) return {};
        const CoverageLedger before = ledger;
        // The inbox is exchanged for an empty one in one locked step, so nothing that arrives in
        // between is lost. What lock() returns lives to the end of this statement, so take_in must
        // not lock the inbox itself.
        take_in(ledger, std::exchange(*inbox_.lock(), {}), now_ms());
        // After the inbox, whose moments are older; the ledger gets them in the order in which
        // they happened.
        ledger.observe(moment(bridge::current_raw_gameflow_phase(context_.bridge)), now_ms());
        ledger.prune(now_ms());
        if (ledger.matches() != before.matches()) TRY(replace_file(path, ledger.to_json().to_text()));
        start_probe(ledger, now_ms());
    }
}

void TrainingCoverage::take_in(CoverageLedger& ledger, Inbox inbox, std::uint64_t now_ms) {
    // Before the moments are observed, since those that remain came after the gap.
    if (inbox.lost) ledger.interrupt();
    const auto player = settings::current_account_scope(context_.settings);
    for (ClientMoment& moment : inbox.moments) {
        // A moment of an account that is no longer the current one is still observed, but without
        // its player.
        if (moment.player != player) moment.player.reset();
        ledger.observe(moment, now_ms);
    }
    if (!inbox.result) return;
    // Not when the probe ends: until its result is taken in, the ledger would have the same match probed again.
    is_probing_ = false;
    // The slot is free again, but the entry stays as it was, so the match can be found due once
    // more.
    if (inbox.result->cancelled) return;
    if (inbox.result->context.empty())
        ledger.note_delivery(inbox.result->receipt, inbox.result->delivered, now_ms);
    else
        ledger.note_context(inbox.result->receipt, inbox.result->context);
}

void TrainingCoverage::start_probe(const CoverageLedger& ledger, std::uint64_t now_ms) {
    if (is_probing_) return;
    const auto player = settings::current_account_scope(context_.settings);
    if (!player) return;
    // What he played before his last choice belongs to what he took back.
    const auto consent = read_consent(context_.settings, player->user);
    const std::uint64_t told_from_ms = consent ? consent->changed_at_ms.value_or(0) : 0;
    const bool may_send = events_.may_send(*player, context_.bridge.clock());
    const CoveredMatch* due = ledger.next_due(*player, may_send, now_ms, told_from_ms);
    if (!due) return;
    is_probing_ = true;
    // due points into the ledger, which run() goes on changing while the task works, so the task
    // gets copies of the match and the player.
    context_.tasks.start("training coverage of a match", [this, player = *player, match = *due](const Scope& scope) {
        // Cancelled until probe() has returned. If the task is left by an exception, this is the
        // result that goes to the inbox; with none at all, is_probing_ would stay true and no
        // further probe would start.
        ProbeResult result{.cancelled = true};
        // A shared_ptr runs its deleter even for a null pointer, here on every way out of the
        // task. It is declared after result and so destroyed before it, while result can still be
        // moved.
        const std::shared_ptr<void> at_end(nullptr, [&](void*) {
            inbox_.lock()->result = std::move(result);
            news_.raise();
        });
        result = probe(scope, player, match);
    });
}

TrainingCoverage::ProbeResult TrainingCoverage::probe(const Scope& scope, const settings::AccountScope& player,
                                                      const CoveredMatch& match) {
    ProbeResult result{.receipt = match.receipt};
    // One probe does one step. A match in context_pending only gets its context here; its event
    // takes another probe, once the ledger has taken that in and is at another stage.
    if (match.stage == CoveredMatch::Stage::context_pending) {
        const auto answer = payload_(scope.within(30s), match.key.game_id);
        result.context = answer ? context_verdict(*answer, match.key) : "unavailable";
    } else {
        result.delivered = events_.send(
            scope.within(10s), player, match_coverage_event,
            Json::object({{"receipt", match.receipt}, {"eligibility", match.eligibility}, {"context", match.context}}));
    }
    // Judged last, so that an answer which arrived after the player signed out or changed is not
    // entered in the ledger, and a request cut short by the end of the program does not count as
    // "unavailable".
    result.cancelled = scope.stopping() || settings::current_account_scope(context_.settings) != player;
    return result;
}

}
