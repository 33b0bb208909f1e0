/*
 * Builds one JSON snapshot of what the League client, the coach and the recorder know at this
 * moment, for pages that ask for it. `current_moment` first gathers phase, game id and connection
 * into a `Moment`, and the other functions take their decisions from that, so the parts of one
 * reply agree about the phase. Parts that don't apply to the moment are null or empty. Without
 * runtime authentication the reply says little more than whether the client is connected.
 */
#include "commands/matches/client_snapshot.hpp"
#include <algorithm>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/match_queues.hpp"
#include "base/game/roles.hpp"
#include "coach/context/quest_state.hpp"
#include "coach/quests/training_challenge/prompt.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/champion_catalog.hpp"
#include "services/bridge/coach_documents.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/lcu_payload.hpp"
#include "services/bridge/match_documents.hpp"
#include "services/draft/draft_source.hpp"
#include "services/draft/selected_player.hpp"
#include "services/lcu/build_plan_check.hpp"
#include "services/recording/recording.hpp"
#include "services/rooms/share_room/payload.hpp"
#include "services/settings/recording_defaults.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::commands {

namespace {

constexpr std::string_view schema = "client_live_snapshot_v1";
constexpr std::size_t longest_name = 64;

// Trims before it cuts, so leading blanks don't use up the limit. The result is a view, and the
// text behind it has to outlive it.
std::string_view json_text_clipped(const Json& value, std::size_t characters) {
    return first_characters(trim(text_of(value)), characters);
}

// The moment that a snapshot shows
struct Moment {
    GamePhase phase;
    std::optional<std::int64_t> game_id;
    Json client;  // what windows are told of it
    bool connected = false;
    bool supported = false;  // the coach knows nothing of Mayhem
    bool in_game = false;
    bool after_game = false;

    // Both tests demand a connected client and a supported mode, so parts that depend on them
    // vanish as soon as either is lost.
    bool is_live() const { return connected && supported && in_game; }
    bool is_draft() const { return connected && supported && phase == GamePhase::champ_select; }
};

Moment current_moment(const bridge::BridgeState& state) {
    Moment moment{.phase = bridge::current_gameflow_phase(state), .client = bridge::build_lcu_update_payload(state)};
    moment.in_game = is_loading_or_playing(moment.phase);
    moment.after_game = has_match_results(moment.phase);
    // Outside a game and its results the id stays empty, which also keeps notes, ratings and
    // recording facts of an earlier game out of the snapshot.
    if (moment.in_game || moment.after_game) moment.game_id = bridge::current_game_id(state);
    const std::int64_t queue = bridge::current_game_facts(state).queue;
    // Any one of the three signs is enough to make the mode unsupported: the flag in the payload,
    // the ARAM queue or a Mayhem queue id.
    moment.supported = moment.client["isMayhem"].as_bool() != true && queue != aram_queue && !is_mayhem_queue_id(queue);
    // Locked only after the bridge calls above, and held just for the last reads.
    const auto inner = state.inner.lock();
    moment.connected = inner->lcu_connected;
    // After a game the usual source may no longer give an id; the one kept with the gameflow then
    // stands in.
    if (moment.after_game && !moment.game_id) moment.game_id = inner->gameflow_game_id;
    return moment;
}

// The enemy in the same position, when there is one alone
std::string_view lane_opponent(const Json& client, std::string_view role) {
    const Json* const enemies = first_member(client, {"theirTeam", "enemyTeam"});
    if (!enemies || role.empty()) return {};
    const Json* opponent = nullptr;
    for (const Json& enemy : enemies->items()) {
        if (participant_role_key(enemy) != role) continue;
        // A second enemy in the role makes the match ambiguous. Two enemies in "mid" therefore
        // give an empty key, as none would.
        if (opponent) return {};
        opponent = &enemy;
    }
    return opponent ? json_text_clipped((*opponent)["championKey"], longest_name) : "";
}

Json champ_select_bp_selection(GamePhase phase, const Json& client) {
    const auto cell = client["localPlayerCellId"].as_i64();
    const auto team = client["myTeam"].items();
    // `cell` is tested first because two empty optionals compare equal: without it, a missing
    // localPlayerCellId would match the first member that has no cellId.
    const auto self =
        std::ranges::find_if(team, [&](const Json& member) { return cell && member["cellId"].as_i64() == cell; });
    if (self == team.end()) return {};
    const auto champion = (*self)["championId"].as_i64();
    // A champion that doesn't pass the check for build plans in this phase gives no selection at
    // all, not one with gaps.
    if (!champion || !lcu::check_build_plan_champion_selection(*champion, phase, client)) return {};
    const std::string_view role = participant_role_key(*self).value_or("");
    return Json::object({{"championId", *champion},
                         {"championKey", json_text_clipped((*self)["championKey"], longest_name)},
                         {"championName", json_text_clipped((*self)["championName"], longest_name)},
                         {"role", role},
                         {"enemyKey", lane_opponent(client, role)}});
}

// The line-up of a running match names champions by their ids, or by their keys where those aren't known.
std::optional<std::int64_t> champion_id(const bridge::BridgeState& state, std::string_view champion) {
    // "103" is taken as the id itself; a text that isn't a positive number is looked up as a key.
    if (const auto id = positive(parse_i64(champion))) return id;
    const auto known = bridge::champion_id_for_key(state, champion);
    return known ? std::optional(static_cast<std::int64_t>(*known)) : std::nullopt;
}

// The opposite way to `champion_id`: a number becomes the key of its champion, and a text that
// isn't a number or an id that isn't known is returned as it came.
std::string champion_key(const bridge::BridgeState& state, std::string_view champion) {
    const auto id = parse_i64(champion);
    const auto known = id ? bridge::champion_entry_for_id(state, *id) : std::nullopt;
    return known ? known->key : std::string(champion);
}

Json in_game_selection(const bridge::BridgeState& state, const Json& line_up) {
    const auto own = draft::local_player_selected_context(line_up);
    // The line-up has to be marked as selectedAssessmentOnly and give the player's own role. Since
    // the role is known to be there, an enemy without a position can't match it below.
    if (line_up["selectedAssessmentOnly"].as_bool() != true || !own || !own->role) return {};
    const auto id = champion_id(state, own->champion);
    if (!id) return {};
    const auto champion = bridge::champion_entry_for_id(state, *id);
    const auto enemies = line_up["enemyTeam"].items();
    // Compares the positions as the line-up spells them; only the reply has the role in lower
    // case. Unlike in champion select, the first match is taken even if there are more.
    const auto opponent = std::ranges::find_if(
        enemies, [&](const Json& enemy) { return enemy["assignedPosition"].as_text() == own->role; });
    return Json::object(
        {{"championId", *id},
         {"championKey", champion ? champion->key : own->champion},
         {"championName", champion ? champion->name : ""},
         {"role", ascii_lower(*own->role)},  // as in champion select
         {"enemyKey", opponent == enemies.end()
                          ? ""
                          : champion_key(state, json_text_clipped((*opponent)["championKey"], longest_name))},
         {"authority", "official_in_game"}});
}

Json bp_selection(const bridge::BridgeState& state, const Moment& moment,
                  const std::optional<draft::DraftSource>& played) {
    if (!moment.connected || !moment.supported) return {};
    // `played` is filled only for a live game, so its presence chooses the line-up over the
    // champion select data.
    if (played) return in_game_selection(state, played->session);
    return champ_select_bp_selection(moment.phase, moment.client);
}

Json training_prompt(const bridge::ServiceContext& context, const Moment& moment) {
    // Outside a draft the session stays empty, which leads to the same null as a draft without a
    // session.
    const std::string session = moment.is_draft() ? bridge::current_draft_session_id(context.bridge) : "";
    if (session.empty()) return {};
    return coach::build_training_challenge_bp_prompt(
        context, session, json_text_clipped(moment.client.at_pointer("/matchContext/focus/role"), 24));
}

// Newest first, and the limit counts notes looked at, not notes kept. Of 60 notes it reads indexes
// 59 down to 12; blank ones among them are dropped and not replaced by older ones.
Json summarize_coach_notes(std::span<const Json> notes) {
    constexpr std::size_t most_notes = 48, longest_note = 1600;
    Json summaries = Json::array();
    for (std::size_t n = 0; n < std::min(notes.size(), most_notes); ++n) {
        const Json& note = notes[notes.size() - 1 - n];
        const Json* const text = first_member(note, {"text", "message"});
        const std::string_view shown = text ? json_text_clipped(*text, longest_note) : "";
        if (shown.empty()) continue;
        // Notes may carry either spelling of the time; without one, gameTime gets no value.
        const Json* const time = first_member(note, {"gameTime", "game_time"});
        summaries.push(Json::object({{"text", shown},
                                     {"gameTime", time ? time->as_f64() : std::nullopt},
                                     {"recordedAt", note["recordedAt"].as_u64()},
                                     {"displayed", note["displayed"].as_bool()}}));
    }
    return summaries;
}

Json coach_notes(const bridge::BridgeState& state, const Moment& moment) {
    // Gives an empty list and not null, so pages can always iterate. Results may still be shown
    // after the client has disconnected, but a running game needs the connection.
    if (!moment.supported || !moment.game_id || !(moment.after_game || moment.is_live())) return Json::array();
    // The temporary lock lives until the end of the whole expression, so the notes can't change
    // while they are summarized.
    return summarize_coach_notes(state.area<bridge::MatchDocuments>().lock()->coach_notes);
}

Json recording_facts(const bridge::ServiceContext& context, const Moment& moment) {
    auto* const runtime = context.application.managed().find<recording::RecordingRuntime>();
    Json recording = runtime ? runtime->known_state() : Json();
    // Facts about another game are dropped, which makes every flag but "enabled" false. The id is
    // tested first because two missing ids would compare equal.
    if (!moment.game_id || recording["gameId"].as_i64() != moment.game_id) recording = {};
    return Json::object(
        {{"enabled", settings::recording_enabled_setting(*context.settings.read_setting_value("autoTriggerConfig"))},
         {"active", recording["status"].as_text() == "recording"},
         {"sceneIndexReady", recording["sceneIndexReady"].as_bool() == true},
         {"videoReady", recording["videoReady"].as_bool() == true},
         {"eventCount", recording["runtimeDecisionEventCount"].as_u64()}});
}

// Tells pages one player from another without naming him.
std::string owner_of(const bridge::BridgeState& state) {
    // Kept in a local because `puuid` is a view into it.
    const Json summoner = bridge::current_summoner(state);
    const std::string_view puuid = json_text_clipped(summoner["puuid"], 128);
    return puuid.empty() ? "" : sha1_hex(puuid);
}

Json quest_state(const bridge::BridgeState& state) {
    // The lock ends with this statement; `latest` keeps its own hold on the state, so the
    // conversion below runs without blocking others.
    const SharedJson latest = state.area<coach::SharedQuestState>().lock()->quest_state;
    return coach::told_quest_state(latest);
}

Json client_live_snapshot(const bridge::ServiceContext& context) {
    const bridge::BridgeState& state = context.bridge;
    if (!settings::is_runtime_authenticated(context.settings))
        return Json::object(
            {{"schemaVersion", schema}, {"authRequired", true}, {"connected", state.inner.lock()->lcu_connected}});

    const Moment moment = current_moment(state);
    // Fetched once, for live games only, and used for both "bpSelection" and "bp".
    const auto played = moment.is_live() ? draft::draft_source_payload(context) : std::nullopt;
    // Doesn't ask for a connection, unlike `is_live`, so a rating stays visible when the client
    // goes away.
    const bool is_rated = moment.supported && moment.game_id && (moment.in_game || moment.after_game);
    return Json::object({{"schemaVersion", schema},
                         {"authRequired", false},
                         {"connected", moment.connected},
                         {"owner", owner_of(state)},
                         {"phase", game_phase_label(moment.phase)},
                         {"gameId", moment.game_id},
                         {"supported", moment.supported},
                         {"updatedAt", state.clock().unix_ms_u64()},
                         {"training", training_prompt(context, moment)},
                         {"bpSelection", bp_selection(state, moment, played)},
                         {"bp", moment.is_draft() || played ? rooms::build_share_room_payload(state) : Json()},
                         {"quest", moment.is_live() ? quest_state(state) : Json()},
                         {"phaseRating", is_rated ? bridge::quest_progress_for_game(state, moment.game_id) : Json()},
                         {"notes", coach_notes(state, moment)},
                         {"recording", recording_facts(context, moment)}});
}

}

void add_client_snapshot_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    // The closure holds its own copy of the context, and each call builds the snapshot anew.
    registry.add("client_live_get_snapshot",
                 [context](CommandCall&) -> Result<Json> { return client_live_snapshot(context); });
}

}
