/*
 * Takes one text frame of the League client's event stream, works out which resource it speaks of,
 * and passes it to the handler for that resource. dispatch_lcu_ws_event parses the frame, offers
 * it to the developers' capture, and then picks a handler by URI; an event that no handler wants
 * ends there. The handlers share the state in link.bridge: they change it first and publish
 * afterwards, because the update and the inspector refreshes build on what is stored. Champion
 * select reaches the store from two sides, the primary session and the team builder's, so the end
 * of one needn't be the end of both.
 */
#include "services/lcu/event_dispatch.hpp"
#include <algorithm>
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/announce.hpp"
#include "services/lcu/champ_select.hpp"
#include "services/lcu/champ_select_probe.hpp"
#include "services/lcu/champion_catalog.hpp"
#include "services/lcu/client_data.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/gameflow.hpp"
#include "services/lcu/inspector.hpp"
#include "services/lcu/mayhem_select.hpp"
#include "services/lcu/ws.hpp"
#include "services/match_store/connected_accounts.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/beta_coach_features.hpp"

namespace tarnivel::lcu {

namespace {

constexpr log::Target target{"tarnivel_app_lib::lcu::events"};
constexpr std::string_view team_builder_message = "/riot-messaging-service/v1/message/teambuilder";
// Matched as a prefix, so longer topics under it count as team builder sessions too. It begins
// with the path above and is therefore captured as well.
constexpr std::string_view team_builder_game = "/riot-messaging-service/v1/message/teambuilder/v1/tbdGameDtoV1";
// Limits how much of an unreadable frame log_rejected copies into the log.
constexpr std::size_t preview_characters = 120;

bool is_deletion(const WampEvent& event) { return event.eventType == "Delete"; }

// Answers from the phase in the store, not from the event at hand.
bool in_game(const ClientLink& link) { return is_loading_or_playing(bridge::current_raw_gameflow_phase(link.bridge)); }

// --- Developers' captures ---

bool is_captured(std::string_view uri) {
    // These are prefixes, so whatever lies below them is captured; the current summoner is
    // compared as a whole URI.
    constexpr std::array<std::string_view, 5> families{"/lol-champ-select/", "/lol-gameflow/",
                                                       "/lol-lobby-team-builder/champ-select/", "/lol-end-of-game/",
                                                       team_builder_message};
    return uri == resource::current_summoner ||
           std::ranges::any_of(families, [&](std::string_view family) { return uri.starts_with(family); });
}

// Does nothing unless the URI is of interest and the debug flags are set, so the record is built
// only when somebody may read it.
void capture(ClientLink& link, const WampEvent& event) {
    if (!is_captured(event.uri) || !settings::quest_debug_flags(link.settings)) return;
    const std::uint64_t now = link.bridge.clock().unix_ms_u64();
    // The time and the event type stand under two spellings with the same value, so a reader of
    // either spelling finds them.
    Json record = Json::object({{"capturedAtMs", now},
                                {"captured_at_ms", now},
                                {"uri", event.uri},
                                {"eventType", event.eventType},
                                {"event_type", event.eventType},
                                {"data", event.data}});
    // The task owns its record, since the handlers may move the event's data away meanwhile. It
    // holds link by reference, so link must outlive the task.
    link.tasks.start("League client capture",
                     [&link, record = std::move(record)](const Scope&) { link.observers.raw_event.notify(record); });
}

// --- Champion select ---

void end_champ_select(ClientLink& link) {
    // Runs once the empty session is stored. This first update tells of the end; the last one
    // tells what became of the Mayhem state and the inspector.
    publish_lcu_update(link);
    const bool playing = in_game(link);
    // Mayhem's champion is still needed after champion select. A team builder session that is
    // still there renews the context; without one the champion is preserved for the game. Other
    // modes drop both states.
    if (bridge::is_current_session_mayhem(link.bridge)) {
        const Json team_builder = current_teambuilder_session(link.bridge);
        if (team_builder.is_object())
            refresh_mayhem_champ_select_context(link.bridge, team_builder);
        else
            bridge::preserve_mayhem_ingame_champion(link.bridge);
    } else {
        clear_teambuilder_and_mayhem_state(link.bridge);
    }
    // While the game loads or runs the inspector keeps its players; otherwise nothing is left to
    // inspect.
    if (!playing) clear_player_inspector(link);
    publish_lcu_update(link);
}

// A deletion is handled as a null session, which is stored and announced like any other before
// end_champ_select tidies up.
void on_champ_select_session(ClientLink& link, WampEvent event) {
    const Json session = is_deletion(event) ? Json() : std::move(event.data);
    // False from the store ends the work: no announcement, no refresh.
    if (!store_champ_select_session(link.bridge, session)) return;
    emit_champ_select_session(link, session);
    // The move above took only the data; the event type is still there to be asked.
    if (is_deletion(event)) return end_champ_select(link);
    start_champion_catalogue_backfill(link, session);
    // Comes before the update, so that the update follows the renewed Mayhem context.
    refresh_mayhem_champ_select_context(link.bridge, session);
    publish_lcu_update(link);
    start_inspector_refresh_pregame(link, session);
}

// An update that isn't applied ends here. A deletion always goes on to the inspector below.
void on_team_builder_session(ClientLink& link, WampEvent event) {
    if (!is_deletion(event)) {
        if (!apply_teambuilder_champ_select_session(link, event.data)) return;
        log::debug(target, "teambuilder champ-select session updated", {{"uri", event.uri}});
    } else {
        clear_teambuilder_session(link.bridge);
        // The champion is preserved only when the primary session is gone too; as long as that one
        // exists, champion select is still going on.
        if (current_primary_champ_select_session(link.bridge).is_null() &&
            bridge::is_current_session_mayhem(link.bridge))
            bridge::preserve_mayhem_ingame_champion(link.bridge);
        publish_lcu_update(link);
    }

    // Read from the store and not from the event, so that updates and deletions share this ending:
    // a session that is still current refreshes the inspector, and without one it is cleared
    // unless the game is loading or running.
    const Json session = bridge::current_champ_select_session(link.bridge);
    if (!session.is_null())
        start_inspector_refresh_pregame(link, session);
    else if (!in_game(link))
        clear_player_inspector(link);
}

void on_subset_champions(ClientLink& link, const WampEvent& event) {
    if (is_deletion(event)) return;
    auto ids = champion_id_list(event.data);
    log::debug(target, "teambuilder subset champion list updated", {{"count", ids.size()}});
    // An empty list doesn't replace the one stored before. A filled one is stored even without a
    // session, so a list that comes early isn't lost; only the refresh below needs a Mayhem
    // session.
    if (!ids.empty()) store_teambuilder_subset_champion_ids(link.bridge, std::move(ids));
    if (!bridge::has_champ_select_session(link.bridge) || !bridge::is_current_session_mayhem(link.bridge)) return;
    refresh_mayhem_context_from_store(link.bridge);
    publish_lcu_update(link);
}

// Stricter than on_subset_champions: outside Mayhem the list isn't stored at all. In Mayhem an
// empty list is stored and replaces the old one.
void on_pickable_champions(ClientLink& link, const WampEvent& event) {
    if (is_deletion(event) || !bridge::is_current_session_mayhem(link.bridge)) return;
    auto ids = champion_id_list(event.data);
    log::debug(target, "teambuilder pickable champion IDs updated (lobby roster)", {{"count", ids.size()}});
    store_pickable_champion_ids(link.bridge, std::move(ids));
    refresh_mayhem_context_from_store(link.bridge);
    publish_lcu_update(link);
}

// --- Gameflow, account and results ---

void on_gameflow_phase(ClientLink& link, const WampEvent& event) {
    // Data that isn't text counts as the phase "Unknown".
    const std::string phase(event.data.as_text().value_or("Unknown"));
    observe_gameflow_phase_ws(link, phase);
    // A phase event carries no players, so the refresh takes the session from the store, and only
    // when the inspector is already active.
    if (!is_loading_or_playing(game_phase_named(phase)) || !is_player_inspector_active(link.bridge)) return;
    if (const Json session = bridge::current_gameflow_session(link.bridge); session.is_object())
        start_inspector_refresh_ingame(link, session);
}

void on_gameflow_session(ClientLink& link, const WampEvent& event) {
    store_gameflow_session(link, event.data);
    publish_lcu_update(link);
    start_inspector_refresh_ingame(link, event.data);
}

void on_current_summoner(ClientLink& link, WampEvent event) {
    set_current_summoner(link.bridge, event.data);
    // Only an event that isn't a deletion, and that comes while a connection is known, may change
    // the remembered account.
    if (!is_deletion(event) && bridge::current_lcu_connection(link.bridge))
        match_store::remember_last_connected_account(link.tasks, settings::current_user_scope_key(), event.data);
    // Moves the data away, so it has to be the last use of it.
    emit(link, "lcu-profile-update", std::move(event.data));
    publish_lcu_update(link);
}

void on_end_of_game_stats(ClientLink& link, WampEvent event) {
    // The results stored before stay when the client deletes its own.
    if (is_deletion(event)) return;
    store_end_of_game_stats(link.bridge, event.data);
    emit(link, "lcu-end-of-game-stats", std::move(event.data));
    publish_lcu_update(link);
}

void log_rejected(const RejectedFrame& frame, std::string_view text) {
    // Spares the work of building the fields when nobody logs at this level.
    if (!log::enabled(log::Level::debug, target)) return;
    if (frame.array)
        log::debug(target, "WS frame without uri payload (likely subscription ack)",
                   {{"len", frame.array->size()}, {"first", (*frame.array)[0]}});
    else
        log::debug(target, "WS frame not JSON array, ignoring",
                   {{"preview", first_characters(repair_utf8(text), preview_characters)}});
}

}

void dispatch_lcu_ws_event(ClientLink& link, std::string_view text) {
    auto event = parse_wamp_event(text);
    if (!event) return log_rejected(event.error(), text);
    // Must come before the routing, because some handlers move the data out of the event.
    capture(link, *event);
    log::debug(target, "LCU event", {{"uri", event->uri}, {"event_type", event->eventType}});

    const std::string& uri = event->uri;
    if (uri == resource::champ_select_session) return on_champ_select_session(link, *std::move(event));
    if (uri == resource::gameflow_phase) return on_gameflow_phase(link, *event);
    if (uri == resource::gameflow_session) return on_gameflow_session(link, *event);
    if (uri == resource::team_builder_session || uri.starts_with(team_builder_game))
        return on_team_builder_session(link, *std::move(event));
    if (uri == resource::subset_champions) return on_subset_champions(link, *event);
    if (uri == resource::pickable_champions) return on_pickable_champions(link, *event);
    if (uri == resource::current_summoner) return on_current_summoner(link, *std::move(event));
    if (uri == resource::end_of_game_stats) return on_end_of_game_stats(link, *std::move(event));
}

}
