/*
 * Sends two kinds of telemetry event to the client_events endpoint of the backend. send() first
 * has is_training_event hold the payload against a closed set of fields and values, then asks
 * may_send about the sign-in, the consent and an earlier refusal, and adds the build fields only
 * after that. A 401 or 403 is kept with a hash of the token, which may_send reads on later calls.
 */
#include "services/telemetry/training/loop_events.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "platform/system/runtime_env.hpp"
#include "platform/system/source_commit.hpp"
#include "services/telemetry/consent/gates.hpp"

namespace tarnivel::telemetry {

bool is_training_event(std::string_view schema, const Json& payload) {
    if (!payload.is_object()) return false;
    if (schema == match_decision_event)
        return payload.size() == 2 && one_of(payload["decision"], {"accepted", "skipped"}) &&
               payload["surface"] == "champ_select";
    // The size is compared as well as the fields, so one extra key fails an event whose three
    // known fields are right.
    if (schema != match_coverage_event || payload.size() != 3 || !is_lower_hex(text_of(payload["receipt"]), 32))
        return false;
    // The two fields depend on each other: "eligible" with "missing" passes, while "eligible" with
    // "not_applicable" fails, and so does "opted_out" with "available".
    if (payload["eligibility"] == "eligible")
        return one_of(payload["context"], {"available", "missing", "unavailable"});
    return one_of(payload["eligibility"], {"opted_out", "unsupported", "unknown"}) &&
           payload["context"] == "not_applicable";
}

bool TrainingEvents::may_send(const settings::AccountScope& player, const Clock& clock) const {
    constexpr Duration pause = 1h;
    if (settings::current_account_scope(settings_) != player || !player_allows_telemetry(settings_, player.user) ||
        service_.lacks(backend::endpoint::client_events))
        return false;
    const auto refusal = refusal_.lock();
    // A refusal holds for one token, so a new sign-in may send at once. With the same token, a
    // refusal at 10:00 blocks up to 11:00, when the difference equals the pause and passes.
    return !*refusal || (*refusal)->token_hash != siphash_1_3(player.token) || clock.now() - (*refusal)->at >= pause;
}

bool TrainingEvents::send(const Scope& scope, const settings::AccountScope& player, std::string_view schema,
                          Json payload) {
    if (!is_training_event(schema, payload) || !may_send(player, scope.clock())) return false;
    // Must come after the check above: with these fields the payload would no longer have the size
    // that is_training_event demands.
    payload.set("client_build_channel", release_channel());
    payload.set("client_version", program_version);
    if (is_lower_hex(program_source_commit, 40)) payload.set("client_source_commit", program_source_commit);
    const auto answer = service_.ask_once(scope, {.endpoint = backend::endpoint::client_events,
                                                  .body = Json::object({{"event", schema},
                                                                        {"source", "desktop_client"},
                                                                        {"trigger", "training_loop"},
                                                                        {"meta", std::move(payload)}}),
                                                  .limit = 6s,
                                                  .on_behalf_of = player.token});
    if (answer.status == 401 || answer.status == 403)
        *refusal_.lock() = Refusal{siphash_1_3(player.token), scope.clock().now()};
    // The account is compared again because the player can sign out while the request runs.
    return answer.is_successful() && settings::current_account_scope(settings_) == player;
}

}
