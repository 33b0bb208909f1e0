/*
 * Takes a page's request for a match, gathers the best detail and timeline it can get, and hands
 * them on to be made into a payload. PayloadLoader notes the account at the start, fetches the
 * detail or falls back to the end-of-game statistics, and may replace a detail that lacks the
 * role. It then checks that the account is unchanged before the timeline is fetched. After each
 * fetch the scope is checked first, so an ended scope fails the call, while an ordinary failure
 * becomes part of the answer.
 */
#include "commands/postgame/payload/payload_request.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "base/game/lcu_sgp_summary.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/timeline/match_timeline.hpp"
#include "commands/postgame/failures.hpp"
#include "commands/postgame/payload/payload_checks.hpp"
#include "commands/postgame/payload/settlement.hpp"
#include "commands/postgame/review_access.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/lcu/client_data.hpp"
#include "services/lcu/client_link.hpp"
#include "services/match_history/match_detail.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::commands {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::postgame"};

std::int64_t requested_game(const Json& request) {
    // A positive id in the request itself wins. Otherwise the request is taken as an object and
    // searched under the three keys.
    const std::int64_t id = timeline_json_int(request);
    return id > 0 ? id : timeline_int_by_keys(request, {"gameId", "game_id", "id"});
}

Json failed_result(const Error& error) { return Json::object({{"success", false}, {"error", error.text()}}); }

// A success can still carry a warning: the first source that failed before another one answered.
Json timeline_result(match_history::FetchedTimeline fetched) {
    return Json::object({{"success", true},
                         {"data", std::move(fetched.timeline)},
                         {"source", fetched.source},
                         {"cached", fetched.from_cache},
                         {"warning", fetched.first_failure}});
}

class PayloadLoader {
public:
    // The account is noted once, and later checks compare with it. account_ is declared before
    // puuid_ and so is initialised first, which the puuid needs because it's derived from it.
    PayloadLoader(const bridge::ServiceContext& context, const Scope& scope, std::int64_t game_id)
        : context_(context),
          scope_(scope),
          link_(context.application.managed().get<lcu::ClientLink>()),
          game_id_(game_id),
          account_(review_account(context)),
          puuid_(settings::puuid_of_account(account_)) {}

    Result<Json> run(PayloadWishes wishes) {
        // A null here means that detail_ has been filled; anything else is a finished answer that
        // tells of the failure.
        if (auto refused = TRY(fetch_detail(wishes.official_only)); !refused.is_null()) return refused;
        TRY(refresh_role());
        // Fetching takes time, in which the player may have switched accounts. The check stands
        // before the timeline so that no further request is made for a review that can't be used.
        if (review_account(context_, account_) != account_) return account_binding_changed_result();
        Json timeline = Json::object({{"success", false}, {"source", "unavailable"}});
        // A settlement has no official timeline to go with it, so none is asked for and the
        // prepared "unavailable" is passed on.
        if (std::as_const(detail_)["settlementOnly"].as_bool() != true) {
            auto fetched = match_history::fetch_match_timeline(link_, scope_, game_id_);
            TRY(scope_.check());
            timeline = fetched ? timeline_result(*std::move(fetched)) : failed_result(fetched.error());
        }
        return prepare_postgame_payload(context_, {.game_id = game_id_,
                                                   .account = account_,
                                                   .detail = std::move(detail_),
                                                   .timeline = std::move(timeline),
                                                   .wishes = wishes});
    }

private:
    // Null, or why there is no detail from which a payload could be made
    Result<Json> fetch_detail(bool may_come_later) {
        auto fetched = match_history::fetch_match_detail(link_, scope_, game_id_);
        TRY(scope_.check());
        if (fetched) {
            detail_ = match_history::attach_match_impact(*std::move(fetched));
            return Json();
        }
        // The statistics are copied while the lock is held. It's released at the end of this
        // statement, before the client is asked for the summoner.
        const Json stats = context_.bridge.inner.lock()->end_of_game_stats;
        const Json summoner = lcu::current_summoner(context_.bridge);
        auto settlement = postgame_settlement(stats, game_id_, json_trimmed_string(summoner["puuid"]));
        // The error told is that of the official fetch, not of the settlement. It's marked as
        // retryable only for an official-only request.
        if (!settlement)
            return Json::object({{"success", false},
                                 {"error", fetched.error().text()},
                                 {"error_code", "MATCH_DETAIL_UNAVAILABLE"},
                                 {"retryable", may_come_later},
                                 {"detail", failed_result(fetched.error())}});
        log::info(target, "postgame payload: using immediate LCU end-of-game settlement fallback",
                  {{"game_id", game_id_}});
        detail_ = *std::move(settlement);
        return Json();
    }

    bool is_same_player() const {
        const Json summoner = lcu::current_summoner(context_.bridge);
        return json_trimmed_string(summoner["puuid"]) == puuid_;
    }

    // The client's own detail may not say which role was played; the match history service's does.
    Result<> refresh_role() {
        // needs_role_refresh comes first because it's a plain look at the detail, and it also
        // refuses an empty puuid, which could otherwise equal that of a client with no summoner.
        if (!needs_role_refresh(detail_, game_id_, puuid_) || !is_same_player()) return {};
        auto summary = match_history::fetch_authoritative_sgp_detail(link_, scope_, puuid_, game_id_);
        TRY(scope_.check());
        // The player is checked again because the fetch took time. In each of these cases the role
        // stays unknown, and the detail already held is kept.
        if (!summary || !*summary || !is_same_player()) return {};
        auto normalized = normalize_sgp_game_summary(**summary);
        // If the summary can't be normalized it's used as it came, and the check below decides
        // whether it will do.
        Json detail = normalized ? *std::move(normalized) : **std::move(summary);
        Json wrapped =
            match_history::attach_match_impact({.detail = std::move(detail), .source = "sgp", .puuid = puuid_});
        // The new detail has to be of the same game and player and tell a usable role. Until that
        // is shown, neither the stored detail nor detail_ is touched.
        if (!has_refreshed_role(wrapped, game_id_, puuid_)) return {};
        match_history::persist_match_detail(game_id_, std::as_const(wrapped)["data"], puuid_, "sgp-detail",
                                            "postgame_role_refresh");
        log::info(target, "postgame payload: refreshed exact-game SGP detail for missing role",
                  {{"game_id", game_id_}});
        detail_ = std::move(wrapped);
        return {};
    }

    const bridge::ServiceContext& context_;
    const Scope& scope_;
    lcu::ClientLink& link_;
    const std::int64_t game_id_;
    const std::string account_, puuid_;
    Json detail_;
};

}

Result<Json> load_postgame_payload(const bridge::ServiceContext& context, const Scope& scope, const Json& request) {
    const std::int64_t game_id = requested_game(request);
    const bool official_only = request["officialOnly"].as_bool() == true;
    // An official-only request overrides the other wishes: with officialOnly true, tier "deep" and
    // includeMinimapTrack true, both is_deep and with_minimap_track are false.
    const PayloadWishes wishes{
        .official_only = official_only,
        .is_deep = !official_only && ascii_equal(text_of(request["tier"]), "deep"),
        .with_minimap_track = !official_only && request["includeMinimapTrack"].as_bool() == true,
    };
    // An id of 0 or less is answered at once, without creating a loader or asking any source.
    Json result = game_id > 0 ? TRY(PayloadLoader(context, scope, game_id).run(wishes))
                              : Json::object({{"success", false}, {"error", "invalid_game_id"}});
                              // Covers whatever kind of answer came back, so a page can rely on a
                              // code wherever "success" isn't true. A code set earlier, such as
                              // that of a missing detail, is replaced by the one derived from the
                              // whole result.
                              if (std::as_const(result)["success"].as_bool() != true)
                                  result.set("error_code", payload_failure_code(result));
                              return result;
}

}
