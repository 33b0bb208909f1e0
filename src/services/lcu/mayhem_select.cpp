/*
 * Builds the Mayhem context from a champion select session: what the player hovers, locks and
 * holds, the bench, the pool and the slots on offer. Both refresh functions lead to
 * build_mayhem_champ_select_context, one with a session in hand, the other with the stored one.
 * Ids are gathered first and then turned into heroes through the champion catalog of the inner
 * state, so its lock must be held while the context is built. The hero lookups serve the context
 * of a running game as well.
 */
#include "services/lcu/mayhem_select.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/draft_session.hpp"

namespace tarnivel::lcu {

namespace {

using Ids = std::vector<std::int64_t>;
using OptionalId = std::optional<std::int64_t>;

constexpr std::size_t slots_without_bench = 3;

const bridge::ChampionEntry* champion(const bridge::BridgeInner& inner, std::int64_t id) {
    const auto found = inner.champion_catalog.find(static_cast<std::uint64_t>(id));
    return found == inner.champion_catalog.end() ? nullptr : &found->second;
}

Ids champion_ids(const Json& entries) {
    Ids ids;
    for (const Json& entry : entries.items())
        if (const auto id = positive(entry["championId"].as_i64())) ids.push_back(*id);
    return ids;
}

Ids unique_positive_ids(const Ids& ids) {
    Ids kept;
    for (const std::int64_t id : ids)
        if (id > 0 && std::ranges::find(kept, id) == kept.end()) kept.push_back(id);
    return kept;
}

Ids without(const Ids& ids, const Ids& excluded) {
    Ids kept;
    for (const std::int64_t id : ids)
        if (std::ranges::find(excluded, id) == excluded.end()) kept.push_back(id);
    return kept;
}

Json heroes(const bridge::BridgeInner& inner, const Ids& ids) {
    Json list = Json::array();
    for (const std::int64_t id : ids) list.push(hero_for_id(inner, id));
    return list;
}

struct OwnPicks {
    OptionalId hovered, locked, held;
};

OwnPicks own_picks(const Json& session, std::int64_t cell) {
    OwnPicks picks;
    auto look_at = [&](const Json& action) {
        const auto id = positive(action["championId"].as_i64());
        if (!id || action["actorCellId"].as_i64().value_or(-1) != cell ||
            !ascii_equal(action["type"].as_text().value_or(""), "pick"))
            return;
        // A later completed pick replaces an earlier one, while the first open one stays: open 10,
        // open 20 and completed 30 give hovered 10 and locked 30.
        if (action["completed"].as_bool() == true)
            picks.locked = id;
        else if (!picks.hovered)
            picks.hovered = id;
    };
    for (const Json& entry : session["actions"].items()) {
        // Actions may stand in the list directly or in groups; both forms are read.
        if (!entry.is_array()) look_at(entry);
        for (const Json& action : entry.items()) look_at(action);
    }

    const auto team = session["myTeam"].items();
    const auto self = std::ranges::find_if(team, [&](const Json& member) { return member["cellId"].as_i64() == cell; });
    if (self != team.end()) picks.held = positive((*self)["championId"].as_i64());
    return picks;
}

// The champions that the player can still take, in the order in which they are shown.
Json draft_slots(const bridge::BridgeInner& inner, const Ids& bench, const Ids& subset, OptionalId held) {
    // The held champion goes before the cut, so that it doesn't use up a slot: without a bench,
    // the subset 10, 20, 20, 30, 40 with 10 held gives 20, 30, 40 at the indices 0, 1, 2. With a
    // bench the cut removes nothing, as the list can't be longer than the bench it came from.
    Ids ids = unique_positive_ids(bench.empty() ? subset : bench);
    if (held) std::erase(ids, *held);
    ids.resize(std::min(ids.size(), bench.empty() ? slots_without_bench : bench.size()));
    Json slots = heroes(inner, ids);
    for (std::size_t i = 0; i < slots.size(); ++i) slots.item(i).set("offeredIndex", i);
    return slots;
}

}

Json hero_for_id(const bridge::BridgeInner& inner, std::int64_t id) {
    const bridge::ChampionEntry* entry = champion(inner, id);
    // An id that the catalog doesn't know keeps its number and gets empty texts, so a list of
    // heroes stays as long as its ids.
    return Json::object({{"id", id}, {"key", entry ? entry->key : ""}, {"name", entry ? entry->name : ""}});
}

Json ingame_ally_heroes(const bridge::BridgeInner& inner, const Json& allies) {
    Ids known = champion_ids(allies);
    // Unlike the champion select lists, this one drops allies whom the catalog doesn't know.
    std::erase_if(known, [&](std::int64_t id) { return !champion(inner, id); });
    return heroes(inner, known);
}

Json build_mayhem_champ_select_context(const bridge::BridgeInner& inner, const Json& session) {
    // The null makes refresh_mayhem_champ_select_context leave the stored context as it is.
    if (!bridge::is_mayhem_session(inner, session)) return {};
    const auto cell = session["localPlayerCellId"].as_i64();
    const OwnPicks picks = cell ? own_picks(session, *cell) : OwnPicks();
    const OptionalId selected = picks.held ? picks.held : picks.hovered ? picks.hovered : picks.locked;
    // championRef comes from this alone, so it stays empty while the player merely hovers a
    // champion.
    const bridge::ChampionEntry* held = picks.held ? champion(inner, *picks.held) : nullptr;

    const Ids bench = champion_ids(session["benchChampions"]);
    const Ids team = champion_ids(session["myTeam"]);
    const Ids& subset = inner.teambuilder_subset_champion_ids;
    // The bench stands in when the subset is empty: bench 5 and 7 with 7 in the team gives a pool
    // of 5 and "bench-fallback". availableChampionPoolIds stays empty then, and
    // hasAuthoritativePool tells the two cases apart.
    const Ids pool = without(subset.empty() ? bench : subset, team);
    const std::string_view pool_source = !subset.empty()  ? "builder-session-subset"
                                         : !bench.empty() ? "bench-fallback"
                                                          : "";
    return Json::object({
        {"isMayhem", true},
        {"queueId", inner.queue_id},
        {"allowSubsetChampionPicks", session["allowSubsetChampionPicks"].as_bool().value_or(false)},
        {"timerPhase", session["timer"]["phase"].as_text().value_or("")},
        {"localPlayerCellId", cell},
        {"benchCount", bench.size()},
        {"benchChampionIds", Json(bench)},
        {"teambuilderSubsetChampionIds", Json(subset)},
        {"availableChampionPoolIds", Json(subset)},
        {"hasAuthoritativePool", !subset.empty()},
        {"poolSource", pool_source},
        {"localPlayerChampionId", picks.held},
        {"selectedChampionId", selected},
        {"hoveredChampionId", picks.hovered},
        {"lockedChampionId", picks.locked},
        {"championRef", held ? held->key : ""},
        {"teamHeroes", heroes(inner, team)},
        {"benchHeroes", heroes(inner, bench)},
        {"poolHeroes", heroes(inner, pool)},
        {"draftSlotHeroes", draft_slots(inner, bench, subset, picks.held)},
        {"sessionKey", fmt::format("mayhem-{}", session["gameId"].as_i64().value_or(0))},
    });
}

void refresh_mayhem_champ_select_context(bridge::BridgeState& state, const Json& session) {
    // This lock ends with the statement, so it is free again before set_mayhem_draft_context gets
    // the state.
    Json context = build_mayhem_champ_select_context(*state.inner.lock(), session);
    if (!context.is_null()) bridge::set_mayhem_draft_context(state, session, std::move(context));
}

void refresh_mayhem_context_from_store(bridge::BridgeState& state) {
    const Json session = bridge::current_champ_select_session(state);
    if (bridge::is_filled_object(session)) refresh_mayhem_champ_select_context(state, session);
}

}
