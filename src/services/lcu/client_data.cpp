#include "services/lcu/client_data.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/draft_choices.hpp"
#include "services/bridge/match_documents.hpp"
#include "services/bridge/ws_messages.hpp"

namespace tarnivel::lcu {

void set_current_summoner(BridgeState& state, Json summoner) {
    {
        auto inner = state.inner.lock();
        if (inner->current_summoner["puuid"].as_text() != summoner["puuid"].as_text()) {
            ++inner->connection_generation;
            inner->rank_bracket.reset();
        }
        inner->current_summoner = summoner;
    }
    bridge::broadcast(state, {"LCU_PROFILE_UPDATE", std::move(summoner)});
}

bool store_champ_select_session(BridgeState& state, Json session) {
    {
        auto inner = state.inner.lock();
        if (!bridge::accept_champ_select_session(*inner, session)) return false;
        const bool begins_or_goes_on = bridge::is_filled_object(session);
        Json before = std::exchange(inner->champ_select_session, session);
        if (begins_or_goes_on || bridge::is_filled_object(before))
            inner->left_champ_select = begins_or_goes_on ? Json() : std::move(before);
        // Misses counted before this draft must not end it.
        if (begins_or_goes_on) inner->champ_select_miss_count = 0;
    }
    bridge::broadcast(state, {"CHAMP_SELECT", std::move(session)});
    return true;
}

Json current_primary_champ_select_session(const BridgeState& state) { return state.inner.lock()->champ_select_session; }

bool store_teambuilder_session(BridgeState& state, Json session) {
    const bool filled = bridge::is_filled_object(session);
    if (!bridge::set_team_builder_session(state, std::move(session))) return false;
    if (filled) reset_champ_select_miss_count(state);
    return true;
}

Json current_teambuilder_session(const BridgeState& state) { return state.inner.lock()->team_builder_session; }
void clear_teambuilder_session(BridgeState& state) { state.inner.lock()->team_builder_session = {}; }

void clear_teambuilder_and_mayhem_state(BridgeState& state) { bridge::clear_mayhem_draft_state(*state.inner.lock()); }

void store_teambuilder_subset_champion_ids(BridgeState& state, std::vector<std::int64_t> ids) {
    state.inner.lock()->teambuilder_subset_champion_ids = std::move(ids);
}

void store_pickable_champion_ids(BridgeState& state, std::vector<std::int64_t> ids) {
    state.inner.lock()->teambuilder_pickable_champion_ids = std::move(ids);
}

std::uint32_t bump_champ_select_miss_count(BridgeState& state) {
    auto inner = state.inner.lock();
    if (inner->champ_select_miss_count < UINT32_MAX) ++inner->champ_select_miss_count;
    return inner->champ_select_miss_count;
}

void reset_champ_select_miss_count(BridgeState& state) { state.inner.lock()->champ_select_miss_count = 0; }

void clear_match_context_caches(BridgeState& state) {
    state.area<bridge::DraftChoices>().lock()->algo_result = {};
    *state.area<bridge::MatchDocuments>().lock() = {};
}

bool store_lcu_runtime_catalog(BridgeState& state, const LcuConnection& connection, Json catalog) {
    auto inner = state.inner.lock();
    if (inner->lcu_connection != connection) return false;
    inner->lcu_runtime_catalog = std::move(catalog);
    return true;
}

void store_end_of_game_stats(BridgeState& state, Json stats) {
    state.inner.lock()->end_of_game_stats = std::move(stats);
}
void clear_end_of_game_stats(BridgeState& state) { store_end_of_game_stats(state, {}); }

}
