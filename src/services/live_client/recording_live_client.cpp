/*
 * Reads the running game over HTTP and shares a reading among those who ask at about the same
 * time. One caller at a time gets through; it takes the last result if that is recent and of the
 * same match, or else fetches a new one. A fetch asks for the game data and then the abilities,
 * joins the events with those of the newest snapshot and reports to the bridge. The identity taken
 * at the start is compared again after the requests, so a reading during which account or game
 * changed is turned away. Failures are kept and shared like readings.
 */
#include "services/live_client/recording_live_client.hpp"
#include "base/core/log.hpp"
#include "base/core/monotonic.hpp"
#include "base/game/live_snapshot.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/live_client/event_list.hpp"
#include "services/live_client/game_certificates.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::live_client {

namespace {

constexpr auto request_limit = 2s;
constexpr std::string_view identity_changed = "liveclient snapshot identity changed";

// That the game gave, before it went away perhaps
struct NewestSnapshot {
    // Kept in the bridge's state and apart from last_, which a failure overwrites. So the events
    // told before the game stopped answering are still there when it comes back.
    SharedSnapshot snapshot;
};

std::string failure_text(std::string_view source, std::string_view kind, std::string_view status,
                         std::string_view detail) {
    // A request that took too long gives "source=liveclientdata.allgamedata kind=timeout
    // status=none", followed by the error's own text.
    return fmt::format("source={} kind={} status={} {}", source, kind, status, detail);
}

// On the loading screen the clock stands at its start, also for who comes back into a match.
bool has_begun(const Json& document) { return snapshot_game_time(document).value_or(0) > 0; }

std::string_view kind_of(const Error& error) {
    const std::string& cause = error.cause();
    if (cause == http_failure::timeout || cause == timed_out) return "timeout";
    if (cause == http_failure::connect) return "connect";
    if (cause == http_failure::decode) return "decode";
    if (cause == http_failure::broken || cause == http_failure::too_large) return "body";
    return "request";
}

}

// Read while no change of account, user or game is under way.
LiveMatchIdentity LiveClientPoll::identity_now() const {
    settings::IdentityChange none_meanwhile;
    return live_match_identity_key(bridge_);
}

Result<SharedSnapshot> LiveClientPoll::fetch_live_client_snapshot(const Scope& scope, Duration oldest) {
    // Taken before the wait for the turn: a caller who waited while the match changed holds the
    // old identity and fails at the last comparison, instead of getting the new match's data.
    const LiveMatchIdentity identity = identity_now();
    Result<SharedSnapshot> result;
    {
        const auto turn = TRY(turn_.acquire(scope));
        // The age counts from the end of a fetch. With a limit of 1 s, a result completed 0.8 s
        // ago is reused even if its requests began earlier than that.
        const Clock& clock = scope.clock();
        // A snapshot of a match that nobody can name belongs to whoever asked for it alone.
        const bool reusable = last_ && last_->identity == identity && (!identity.game.empty() || !last_->result) &&
                              clock.now() - last_->completed <= oldest;
        if (!reusable) {
            auto fetched = fetch(scope, identity);
            if (!fetched) TRY(scope.check());  // a caller that gave up says nothing about the game
            last_ = Entry{std::move(fetched), clock.now(), identity};
        }
        result = last_->result;
    }
    // Needed for reused results as well, since the identity may have changed after the entry was
    // checked.
    if (identity_now() != identity) return fail(std::string(identity_changed));
    return result;
}

Result<CertificateRule> LiveClientPoll::current_certificates(TimePoint now) {
    const std::filesystem::path file = named_authority(settings_);
    std::error_code unreadable;
    // With an error code this doesn't throw for an empty or missing path but gives the smallest
    // file time. That value is the same at each call, so the compiled-in authority is also found
    // again in authority_.
    const auto written_at = std::filesystem::last_write_time(file, unreadable);
    if (authority_ && authority_->file == file && authority_->written_at == written_at) return authority_->rule;
    auto rule = certificates_issued_by(file);
    // A failed read leaves authority_ as it was, so the next call tries the file again; the gate
    // only holds back the warning.
    if (!rule) {
        if (unreadable_authority_.pass(now))
            log::warn({"tarnivel_app_lib::live_client"}, "matches can't be read without the authority that was named",
                      {{"file", file.string()}, {"error", rule.error().text()}});
        return in("live_client_authority_unreadable", std::move(rule));
    }
    authority_ = Authority{file, written_at, *std::move(rule)};
    return authority_->rule;
}

Result<SharedSnapshot> LiveClientPoll::fetch(const Scope& scope, const LiveMatchIdentity& identity) {
    // Where it can't be read the game isn't asked, which says nothing about the game.
    const CertificateRule certificates = TRY(current_certificates(scope.clock().now()));
    auto snapshot = std::make_shared<LiveClientSnapshot>();
    snapshot->identity = identity;
    snapshot->request_started_at_ms = scope.clock().unix_ms_u64();
    snapshot->request_started_monotonic_ms = monotonic_ms(scope.clock());
    auto document = fetch_document(scope, "allgamedata", certificates);
    // JSON without a gameData object takes the same way as a failed request from here on.
    if (document && !(*document)["gameData"].is_object()) document = fail("response missing gameData object");
    if (document) {
        snapshot->document = std::move(*document);
        // Taken before the second request, so it dates the game data and not the abilities.
        snapshot->received_at_ms = scope.clock().unix_ms_u64();
        // The abilities are optional: without them the snapshot is still good, and its flag stays
        // false.
        if (auto abilities = fetch_document(scope, "activeplayerabilities", certificates)) {
            snapshot->document.set("activePlayerAbilities", std::move(*abilities));
            snapshot->active_player_abilities_merged = true;
        }
    }
    // Whoever waited in vain for the abilities alone still gets the rest.
    if (!document || scope.stopping()) TRY(scope.check());

    // Held until the function returns, so that the comparison, the report and the storing of the
    // snapshot belong to one identity. The key is read directly because identity_now would take
    // the same guard again.
    settings::IdentityChange none_meanwhile;
    const bool unchanged = live_match_identity_key(bridge_) == identity;
    if (!document) {
        // After a change the failure may concern the previous game, so the bridge isn't told of
        // it.
        if (unchanged) bridge::report_live_client_failure(bridge_);
        return std::unexpected(std::move(document).error());
    }
    if (!unchanged) return fail(std::string(identity_changed));
    const SharedSnapshot before = bridge_.area<NewestSnapshot>().lock()->snapshot;
    if (before && before->identity.game == identity.game && !identity.game.empty()) {
        // last_ still holds the result before this fetch, as the caller replaces it only
        // afterwards. A failure in it means that the game was away.
        const bool was_away = last_ && !last_->result;
        // Failing here keeps the newest snapshot with its events, and the failure becomes the next
        // last_. So the following attempts are held back as well until the clock runs.
        if (was_away && has_begun(before->document) && !has_begun(snapshot->document)) return fail("game is loading");
        continue_events(before->document, snapshot->document);
    }
    const auto game_time = snapshot->document.at_pointer("/gameData/gameTime").as_f64();
    // A missing game time is reported as such, with 0 merely filling its place.
    bridge::report_live_client_snapshot(bridge_, game_time.has_value(), game_time.value_or(0),
                                        roster_signature(snapshot->document));
    snapshot->request_finished_at_ms = scope.clock().unix_ms_u64();
    snapshot->request_finished_monotonic_ms = monotonic_ms(scope.clock());
    // Stored after the last field is filled in; from here on others share the snapshot, and it
    // mustn't be changed any more.
    bridge_.area<NewestSnapshot>().lock()->snapshot = snapshot;
    return snapshot;
}

Result<Json> LiveClientPoll::fetch_document(const Scope& scope, std::string_view name,
                                            const CertificateRule& certificates) {
    const std::string source = fmt::format("liveclientdata.{}", name);
    HttpRequest request{.url = fmt::format("{}/liveclientdata/{}", base_, name)};
    request.certificates = certificates;
    // The limit holds for each request, so a reading with its two requests can keep the turn for
    // about 4 s.
    request.limits.connect = request.limits.total = request_limit;
    request.system_proxy = false;

    auto response = http_.send(scope, std::move(request));
    if (!response) return fail(failure_text(source, kind_of(response.error()), "none", response.error().text()));
    if (!response->ok())
        return fail(
            failure_text(source, "http_status", std::to_string(response->status), reason_phrase(response->status)));
    auto document = parse_json(response->body);
    if (!document) return fail(failure_text(source, "decode", "none", document.error().text()));
    return document;
}

}
