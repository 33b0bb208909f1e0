/*
 * Builds the JSON package that tells how one match went, either from the record held in memory or
 * from an entry stored earlier. Both ways first settle who the player was, through
 * bind_growth_match or stored_binding, and then meet in assembled, which measures the match and
 * filters its chances. A record brings its live samples along; a stored entry has none, and is
 * checked field by field and against the match document before it is used. What fails these checks
 * gives a null Json, not an error.
 */
#include "services/telemetry/growth/growth_package.hpp"
#include <algorithm>
#include <numeric>
#include "base/core/hashing.hpp"
#include "base/game/ganks/match_gank_profile.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/match_queues.hpp"
#include "services/settings/account_identity.hpp"
#include "services/telemetry/growth/measuring.hpp"

namespace tarnivel::telemetry {

namespace {

// Objectives come at other times in other versions, and chances to be there would be wrong.
Json::Items kept_chances(const Json& chances, const GamePatch& patch) {
    // Both ends count: 16.21 and 16.23 keep everything, while 16.20 and 16.24 lose the entries
    // whose second item is the objective kind.
    constexpr GamePatch first{16, 21}, last{16, 23};
    Json::Items kept;
    for (const Json& each : chances.items())
        if ((patch >= first && patch <= last) || each[1] != static_cast<int>(Chance::objective)) kept.push_back(each);
    return kept;
}

struct Game {
    std::int64_t id = 0, queue = 0;
};

// Without a patch there is nothing to choose prices or chances by, so the result is null. The keys
// e and a are set only when there is something to put there.
Json assembled(const Game& game, const MatchFacts& match, const Json& chances) {
    constexpr int version = 1;
    if (!match.patch) return {};
    Measurements measured = measure_growth(match, growth_item_prices(match.patch));
    Json::Items kept = kept_chances(chances, *match.patch);
    // What could not be measured is told too, so only a match with all three lists empty gives
    // null.
    if (measured.measured.empty() && measured.not_measured.empty() && kept.empty()) return {};
    Json package = Json::object({{"v", version},
                                 {"g", game.id},
                                 {"q", game.queue},
                                 {"m", summoners_rift},
                                 {"r", role_code(match.role)},
                                 {"p", Json::array({match.patch->first, match.patch->second})},
                                 {"i", match.own_id},
                                 {"b", match.opponent ? 2 : 1},
                                 {"o", std::move(measured.measured)},
                                 {"x", std::move(measured.not_measured)}});
    if (!kept.empty()) package.set("e", std::move(kept));
    if (const auto& audit = match.who.audit) package.set("a", std::vector<int>(audit->begin(), audit->end()));
    return package;
}

// Five counts, each from 0 to 10, in two groups of at most ten together: 6, 4, 3, 3, 4 gives 10
// and 10 and fits, while 6, 5, 0, 0, 0 gives 11 and is refused.
std::optional<std::array<int, 5>> stored_audit(const Json& stored) {
    std::array<int, 5> audit{};
    if (stored.size() != audit.size()) return {};
    for (std::size_t i = 0; i < audit.size(); ++i) {
        const auto count = stored[i].as_i64();
        if (!count || *count < 0 || *count > 10) return {};
        audit[i] = static_cast<int>(*count);
    }
    const bool fits = audit[0] + audit[1] <= 10 && audit[2] + audit[3] + audit[4] <= 10;
    return fits ? std::optional(audit) : std::nullopt;
}

std::optional<std::vector<Participant>> stored_roster(const Json& stored) {
    std::vector<Participant> roster;
    std::set<std::int64_t> ids;
    for (const Json& entry : stored.items()) {
        // What as_i64 can't give falls back to a value that the next check refuses: 0 for id and
        // team, but -1 for the role, where 0 is allowed.
        const std::int64_t id = entry[0].as_i64().value_or(0), team = entry[1].as_i64().value_or(0),
                           role = entry[2].as_i64().value_or(-1);
        if (entry.size() != 3 || id < 1 || id > 10 || (team != 100 && team != 200) || role < 0 || role > 5) return {};
        ids.insert(id);
        roster.push_back({id, team, role_with_code(role)});
    }
    // Ten entries with ten different ids from 1 to 10 mean that each id is there exactly once.
    return roster.size() == 10 && ids.size() == 10 ? std::optional(std::move(roster)) : std::nullopt;
}

// The own role must be from 1 to 5, though others in the roster may have 0, and the roster must
// show the same id with the same role. An unfit audit is left empty without losing the binding.
std::optional<MatchBinding> stored_binding(const Json& entry) {
    const std::int64_t own = entry["own"].as_i64().value_or(0), role = entry["role"].as_i64().value_or(0);
    auto roster = stored_roster(entry["roster"]);
    if (!roster || role < 1 || role > 5) return {};
    const auto is_own = [&](const Participant& each) { return each.id == own && each.role == role_with_code(role); };
    if (std::ranges::none_of(*roster, is_own)) return {};
    return MatchBinding{.roster = *std::move(roster),
                        .own_id = own,
                        .own_role = role_with_code(role),
                        .audit = stored_audit(entry["binding_audit"]),
                        .live_places = {}};
}

// The puuid stands either in the participant itself or in the player of a separate identity list,
// so both are searched. Id and puuid have to match in the same element.
bool is_match_of(const Json& match, const Game& game, std::int64_t own, std::string_view puuid) {
    const auto is_his = [&](const Json& player, const Json& identity) {
        return json_integer(player["participantId"]) == own && identity["puuid"] == puuid;
    };
    const bool took_part =
        std::ranges::any_of(match["participants"].items(), [&](const Json& each) { return is_his(each, each); }) ||
        std::ranges::any_of(match["participantIdentities"].items(),
                            [&](const Json& each) { return is_his(each, each["player"]); });
    return took_part && !puuid.empty() && json_integer(match["gameId"]) == game.id &&
           json_integer(match["queueId"]) == game.queue && json_integer(match["mapId"]) == summoners_rift;
}

}

// The zero character keeps the two parts apart: without it, ab and c would give the same key as a
// and bc. Stored entries and trace folders are found by this key, so changing it loses track of
// those already kept.
std::string growth_scope_key(const settings::AccountScope& scope) {
    return sha256_hex(scope.user + '\0' + scope.account);
}

Json growth_package_for_record(const LiveRecord& record, const Json& detail, const Json& timeline) {
    const auto who = bind_growth_match(detail, record);
    if (!who) return {};
    return assembled({record.game_id, record.queue_id}, {detail, timeline, *who, record.samples},
                     record.opportunities.wire_form());
}

// stored_binding and growth_package_for_entry read these keys back, so both sides have to change
// together. The time is in seconds.
Json growth_pending_entry(const LiveRecord& record, const Json& detail, std::int64_t now_s) {
    const auto who = bind_growth_match(detail, record);
    if (!who) return {};
    Json roster = Json::array();
    for (const Participant& each : who->roster) roster.push(Json::array({each.id, each.team, role_code(each.role)}));
    return Json::object({{"scope", growth_scope_key(record.binding.scope)},
                         {"game", record.game_id},
                         {"queue", record.queue_id},
                         {"at", now_s},
                         {"own", who->own_id},
                         {"role", role_code(who->own_role)},
                         {"roster", std::move(roster)},
                         {"opportunities", record.opportunities.wire_form()},
                         {"binding_audit", std::vector<int>(who->audit->begin(), who->audit->end())}});
}

Json growth_package_for_entry(const Json& entry, const settings::AccountScope& scope, const Json& detail,
                              const Json& timeline) {
    const Game game{entry["game"].as_i64().value_or(0), entry["queue"].as_i64().value_or(0)};
    const auto who = stored_binding(entry);
    if (!who || entry["scope"] != growth_scope_key(scope) || !is_ranked_queue(game.queue) ||
        !is_match_of(unwrapped_match(detail), game, who->own_id, settings::puuid_of_account(scope.account)))
        return {};
    return assembled(game, {detail, timeline, *who, {}}, entry["opportunities"]);
}

}
