/*
 * Sends the package of a match to the service, and keeps a pending entry from the first readable
 * match document until the complete package has arrived. follow does this for a match that has
 * just ended, trying again with growing pauses; resume makes one attempt for an entry left from
 * earlier. Consent and account are checked again around the slow steps, because either may change
 * while a request or a pause lasts. An empty entry is stored for a match once it is fully told or
 * may not be told.
 */
#include "services/telemetry/growth/growth_upload.hpp"
#include <algorithm>
#include "base/core/log.hpp"
#include "base/game/ganks/match_gank_profile.hpp"
#include "base/game/match_fields.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/lcu/client_link.hpp"
#include "services/match_history/match_detail.hpp"
#include "services/telemetry/consent/gates.hpp"
#include "services/telemetry/consent/preference_store.hpp"
#include "services/telemetry/growth/growth_package.hpp"
#include "services/telemetry/growth/pending_matches.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr log::Target target{"tarnivel_app_lib::growth_sync"};
// Both the most that send lets through and the least that the service must accept for is_wanted to
// say yes.
constexpr std::size_t largest_package = 16'384;
constexpr Duration limit = 8s, connect_limit = 3s;

bool tells_the_end(const Json& timeline) {
    for (const Json& frame : unwrapped_match(timeline)["frames"].items())
        for (const Json& event : frame["events"].items())
            if (event["type"] == "GAME_END") return true;
    return false;
}

std::int64_t game_of(const Json& entry) { return entry["game"].as_i64().value_or(0); }
std::int64_t stored_ms(const Json& entry) { return entry["at"].as_i64().value_or(0) * 1000; }

// The earlier of two clocks: this machine's may be wrong or set again, and not every record has the other.
std::int64_t beginning_of(const Json& detail, std::int64_t began_ms) {
    // Smaller values are taken as seconds: 1'700'000'000 becomes 1'700'000'000'000 ms, while a
    // value that is already that large stays as it is.
    constexpr std::int64_t latest_in_seconds = 100'000'000'000;
    const std::int64_t created = json_integer(unwrapped_match(detail)["gameCreation"]).value_or(0);
    if (created < 1) return began_ms;
    return std::min(began_ms, created < latest_in_seconds ? created * 1000 : created);
}

}

// The player must still be the current account, as well as allow it; after a change of account
// nothing more goes out for the old one.
bool GrowthUpload::may_send(const settings::AccountScope& player) const {
    return settings::current_account_scope(context_.settings) == player &&
           player_allows_telemetry(context_.settings, player.user);
}

// A match that began before the last change of consent is not told, whatever the consent says now,
// and its pending entry is emptied. With no consent stored, or no time of change, only may_send
// decides.
bool GrowthUpload::may_tell(const settings::AccountScope& player, std::int64_t game_id, std::int64_t began_ms) const {
    const auto consent = read_consent(context_.settings, player.user);
    if (!consent || began_ms >= static_cast<std::int64_t>(consent->changed_at_ms.value_or(0))) return may_send(player);
    store_pending(player, game_id, {});
    return false;
}

bool GrowthUpload::is_wanted(const Scope& scope, const settings::AccountScope& player) const {
    if (!may_send(player)) return false;
    const auto answer = service_.ask(scope, {.endpoint = backend::endpoint::growth_wanted,
                                             .limit = limit,
                                             .connect_limit = connect_limit,
                                             .on_behalf_of = player.token});
    // Asked a second time, since the player may have changed his mind while the request ran.
    return answer && may_send(player) && (*answer)["enabled"] == true &&
           (*answer)["max_bytes"].as_i64().value_or(0) >= std::int64_t(largest_package);
}

bool GrowthUpload::send(const Scope& scope, const settings::AccountScope& player, const Json& package) const {
    if (!may_send(player)) return false;
    std::string text = package.to_text();
    if (text.size() > largest_package) {
        log::warn(target, "Growth observation package over budget", {{"bytes", text.size()}});
        return false;
    }
    return service_
        .ask_once(scope, {.endpoint = backend::endpoint::growth_observations,
                          .query = {{"accountKey", player.account}},
                          .content = std::move(text),
                          .headers = {{"Content-Type", "application/json"}},
                          .limit = limit,
                          .connect_limit = connect_limit,
                          .on_behalf_of = player.token})
        .is_successful();
}

// The document must carry the id that was asked for; otherwise the result is null, as when
// fetching failed.
Json GrowthUpload::detail_of(const Scope& scope, std::int64_t game_id) const {
    auto match =
        match_history::fetch_match_detail(context_.application.managed().get<lcu::ClientLink>(), scope, game_id);
    return match && json_integer(unwrapped_match(match->detail)["gameId"]) == game_id ? std::move(match->detail)
                                                                                      : Json();
}

Json GrowthUpload::timeline_of(const Scope& scope, std::int64_t game_id) const {
    auto fetched =
        match_history::fetch_match_timeline(context_.application.managed().get<lcu::ClientLink>(), scope, game_id);
    return fetched ? std::move(fetched->timeline) : Json();
}

void GrowthUpload::store_pending(const settings::AccountScope& player, std::int64_t game_id, Json entry) const {
    store_growth_pending_entry(context_.settings, growth_scope_key(player), game_id, std::move(entry),
                               context_.bridge.clock().unix_ms_u64() / 1000);
}

// Six attempts within about 373 s of pauses. Each step is kept once it has worked: the detail is
// fetched, the entry stored and the first package sent only until they succeed. If the attempts
// run out or the program ends, the entry stays for resume.
void GrowthUpload::follow(const Scope& scope, const LiveRecord& record) {
    const settings::AccountScope& player = record.binding.scope;
    Json detail, sent;
    bool is_pending = false;
    // Until the detail is there, only the beginning noted by this machine counts; afterwards the
    // match's own creation time may move it earlier, so the answer can change.
    const auto may_go_on = [&] { return may_tell(player, record.game_id, beginning_of(detail, record.began_ms)); };
    for (const Duration pause : {0s, 3s, 10s, 30s, 90s, 240s}) {
        if (!scope.sleep(pause) || !may_go_on()) return;
        if (detail.is_null()) detail = detail_of(scope, record.game_id);
        if (detail.is_null()) continue;
        if (!may_go_on()) return;
        if (!is_pending) {
            Json entry = growth_pending_entry(record, detail, context_.bridge.clock().unix_ms() / 1000);
            is_pending = !entry.is_null();
            if (is_pending) store_pending(player, record.game_id, std::move(entry));
        }
        // Sent without the timeline, so that something arrives even if the timeline never comes.
        // It goes out only if it has measurements or chances.
        if (sent.is_null()) {
            Json first = growth_package_for_record(record, detail, {});
            const bool tells_something = !std::as_const(first)["o"].empty() || !std::as_const(first)["e"].empty();
            if (tells_something && send(scope, player, first)) sent = std::move(first);
        }
        const Json timeline = timeline_of(scope, record.game_id);
        if (!may_go_on()) return;
        Json package = growth_package_for_record(record, detail, timeline);
        // A package equal to the one sent last isn't sent again, but still counts as told, so the
        // end can be reached below.
        if (package.is_null() || (package != sent && !send(scope, player, package))) continue;
        sent = std::move(package);
        // Only a timeline with the end of the game makes the package final. Before that, the next
        // round fetches the timeline again.
        if (tells_the_end(timeline)) return store_pending(player, record.game_id, {});
    }
}

// Goes by the time of storing, as the beginning isn't known without the detail. resume therefore
// checks again once it has fetched that.
bool GrowthUpload::may_resume(const settings::AccountScope& player, const Json& entry) const {
    return may_tell(player, game_of(entry), stored_ms(entry));
}

// Unlike follow, this sends nothing without a timeline that reaches the end. When a step fails the
// entry stays for a later attempt, unless consent rules the match out. The record may be null;
// then the entry alone has to do.
void GrowthUpload::resume(const Scope& scope, const settings::AccountScope& player, const Json& entry,
                          const LiveRecord* record) const {
    const std::int64_t game_id = game_of(entry);
    if (game_id < 1 || !may_resume(player, entry)) return;
    const Json detail = detail_of(scope, game_id);
    const auto may_go_on = [&] { return may_tell(player, game_id, beginning_of(detail, stored_ms(entry))); };
    if (detail.is_null() || !may_go_on()) return;
    const Json timeline = timeline_of(scope, game_id);
    if (!tells_the_end(timeline) || !may_go_on()) return;
    const Json package = record ? growth_package_for_record(*record, detail, timeline)
                                : growth_package_for_entry(entry, player, detail, timeline);
    if (!package.is_null() && send(scope, player, package)) store_pending(player, game_id, {});
}

}
