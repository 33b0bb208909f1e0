/*
 * Asks the service whether an invitation is pending for the player and, if so, reports a completed
 * match. run() puts the first question and report() names the match; where the service answers
 * 409, prove() fetches the match, sends evidence taken from it and reports once more. judge()
 * turns the answers that decide something into an outcome, and its callers settle the rest.
 * Whether the player has left is asked again after each request and after the fetching, since a
 * late answer must not count.
 */
#include "services/telemetry/review_invites/invite_check.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/session_record.hpp"

namespace tarnivel::telemetry {

namespace {

using Outcome = InviteCheck::Outcome;

// A body that isn't JSON or has no code matches nothing, so the status alone is never enough.
bool is_refused_with(const backend::Attempt& attempt, int status, std::string_view code) {
    return attempt.status == status && parse_json(attempt.body).value_or(Json())["detail"]["code"].as_text() == code;
}

const Json& puuid_of(const Json& identity) { return identity["player"]["puuid"]; }

}

// The same player isn't enough: the stored session must also be confirmed for the token the player
// was invited with.
bool is_still_invited_player(const settings::Settings& settings, const TelemetryScope& player) {
    return telemetry_identity_scope(settings) == player &&
           settings::is_confirmed_for(*settings.read_setting_value("authSession"), player.session.token);
}

Outcome InviteCheck::run(const Scope& scope) const {
    if (has_left()) return Outcome::left;
    const backend::Attempt attempt = ask(scope, backend::endpoint::pending_invite);
    if (has_left()) return Outcome::left;
    const bool is_absent = attempt.error && attempt.error->cause() == backend::not_offered;
    if (is_absent || is_refused_with(attempt, 503, "INVITE_DISABLED")) return Outcome::closed;
    const Json invitation = attempt.json().value_or(Json());
    // An answer without a true or false here is a failure, not a "no"; a clear false settles the
    // matter without a report.
    const auto is_pending = invitation["pending"].as_bool();
    if (!is_pending) return Outcome::failed;
    return *is_pending ? report(scope, invitation) : Outcome::settled;
}

Outcome InviteCheck::report(const Scope& scope, const Json& invitation) const {
    constexpr int needs_proof = 409;
    const backend::Attempt attempt = ask(scope, backend::endpoint::completed_match, named_match());
    if (const auto outcome = judge(attempt)) return *outcome;
    return attempt.status == needs_proof ? prove(scope, invitation) : Outcome::failed;
}

Outcome InviteCheck::prove(const Scope& scope, const Json& invitation) const {
    const auto match = fetch_match_(scope, game_id_);
    const auto bound_at = invitation["bound_at_ms"].as_i64();
    const Json proof = match ? evidence(*match) : Json();
    if (has_left()) return Outcome::left;
    // Has to stand before the next lines, which read the proof's numbers and bound_at without
    // asking whether they are there.
    if (proof.is_null() || !bound_at) return Outcome::failed;
    // The duration is turned from seconds into milliseconds. A match created at 1,000,000 that
    // lasted 1,800 seconds ends at 2,800,000; if the invitation was bound at 2,800,001, the match
    // came too early and no evidence is sent.
    const std::int64_t length_ms = rounded_i64(*proof["game_duration"].as_f64() * 1000);
    if (saturating_add(*proof["game_creation"].as_i64(), length_ms) < *bound_at) return Outcome::settled;

    const backend::Attempt taken = ask(scope, backend::endpoint::match_evidence, proof);
    const auto outcome = judge(taken);
    // A refusal as ineligible is settled too, but there is nothing left to report then. Only
    // accepted evidence leads to the second report, and another 409 there ends as failed instead
    // of starting over.
    if (outcome != Outcome::settled || !taken.is_successful()) return outcome.value_or(Outcome::failed);
    return judge(ask(scope, backend::endpoint::completed_match, named_match())).value_or(Outcome::failed);
}

// Null unless the record is of this match and names the player
Json InviteCheck::evidence(const Json& match) const {
    const std::string_view puuid = settings::puuid_of_account(player_.account);
    const auto identities = match["participantIdentities"].items();
    const auto own =
        std::ranges::find(identities, puuid, [](const Json& each) { return trim(text_of(puuid_of(each))); });
    const std::int64_t created = lenient_i64(match["gameCreation"]), duration = lenient_i64(match["gameDuration"]);
    if (lenient_i64(first_present_key(match, {"gameId", "game_id"})) != game_id_ || own == identities.end() ||
        created < 1 || duration < 1)
        return {};
    // The id may be a number or a text, so both sides are brought to a number before they are
    // compared. The player must stand in both lists of the match.
    const auto number = json_i64_or_text((*own)["participantId"]);
    const auto is_own = [&](const Json& each) { return json_i64_or_text(each["participantId"]) == number; };
    if (!number || std::ranges::none_of(match["participants"].items(), is_own)) return {};

    Json puuids = Json::array();
    for (const Json& identity : identities)
        if (const std::string_view each = trim(text_of(puuid_of(identity))); !each.empty()) puuids.push(each);
    Json proof = named_match();
    proof.set("game_creation", created);
    proof.set("game_duration", duration);
    proof.set("participant_puuids", std::move(puuids));
    return proof;
}

// What an answer decides; nothing for all others
std::optional<Outcome> InviteCheck::judge(const backend::Attempt& attempt) const {
    // Comes first, so that even a success counts as left once the player is gone.
    if (has_left()) return Outcome::left;
    if (attempt.is_successful() || is_refused_with(attempt, 400, "INVITE_INELIGIBLE")) return Outcome::settled;
    return {};
}

backend::Attempt InviteCheck::ask(const Scope& scope, const backend::Endpoint& endpoint,
                                  std::optional<Json> body) const {
    // True for all requests but the first question, which has no body.
    const bool insists = body.has_value();  // the service has just answered
    return service_.ask_once(scope, {.endpoint = endpoint,
                                     .body = std::move(body),
                                     .limit = 8s,
                                     .on_behalf_of = player_.session.token,
                                     .insists = insists});
}

Json InviteCheck::named_match() const {
    return Json::object({{"puuid", settings::puuid_of_account(player_.account)}, {"game_id", game_id_}});
}

}
