/*
 * Clears what a vanished champion select left in the bridge and then tells the pages. The stored
 * sessions, caches and lane choices go first, the emptied channels follow, and the general update
 * comes last, when the state is settled. The gameflow phase, read once at the start, decides how
 * much more is dropped.
 */
#include "services/lcu/champ_select_end.hpp"
#include "base/core/log.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/draft_choices.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/announce.hpp"
#include "services/lcu/client_data.hpp"
#include "services/lcu/gameflow.hpp"
#include "services/lcu/inspector.hpp"

namespace tarnivel::lcu {

static constexpr log::Target target{"tarnivel_app_lib::lcu"};

void clear_stale_champ_select(ClientLink& link, std::string_view reason) {
    const GamePhase phase = bridge::current_raw_gameflow_phase(link.bridge);
    log::info(target, "LCU HTTP probe cleared stale ChampSelect context",
              {{"raw", game_phase_label(phase)}, {"reason", reason}});

    store_champ_select_session(link.bridge, {});
    clear_teambuilder_session(link.bridge);
    clear_match_context_caches(link.bridge);
    {
        // The lock is held for this block only and is released before the steps below use the
        // bridge again.
        const auto choices = link.bridge.area<bridge::DraftChoices>().lock();
        choices->draft_focus_role.reset();
        choices->lane_correction = {};
    }
    if (is_before_draft(phase)) bridge::reset_draft_session(link.bridge);
    for (const char* channel : {"champ-select-session", "champ-select", "draft-session-update", "algo-result"})
        emit(link, channel, {});

    const bool in_game = is_loading_or_playing(phase);
    if (!in_game) clear_player_inspector(link);
    // A Mayhem match that is loading or being played keeps its champion. Outside a match the team
    // builder and Mayhem state are cleared.
    if (bridge::is_current_session_mayhem(link.bridge)) {
        if (in_game)
            bridge::preserve_mayhem_ingame_champion(link.bridge);
        else
            clear_teambuilder_and_mayhem_state(link.bridge);
    }
    publish_lcu_update(link);
}

}
