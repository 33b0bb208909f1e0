/*
 * Adds up to three things to a review's payload, in the order of their claim on the remaining
 * bytes: the rank snapshot, the samples and the minimap track. The first two are measured before
 * they are set and lower the room for what follows; the track gets what is left then. A part that
 * doesn't fit is left out, and the rest of the payload stays as it was.
 */
#include "services/recording/match_state/review_samples.hpp"
#include <algorithm>
#include "base/core/env_flags.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/json_size.hpp"
#include "services/match_store/connected_accounts.hpp"
#include "services/recording/lookup/recorded_samples.hpp"
#include "services/recording/match_state/compact_samples.hpp"
#include "services/recording/match_state/match_state_samples.hpp"
#include "services/recording/match_state/sample_readers.hpp"
#include "services/recording/match_state/situation_track.hpp"
#include "services/recording/minimap/review_track.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::recording {

namespace {

constexpr const char *samples_key = "match_state_samples_v1", *rank_key = "focus_rank_snapshot_v1";

// Takes what a new member of a filled object needs from the room: quotation marks, colon and comma as well.
bool takes_room(std::size_t& room, std::string_view key, const Json& value) {
    // The 22 characters of samples_key with a value of 100 bytes take 126. Room is lowered only on
    // success, so a part that is refused costs nothing.
    const std::size_t size = key.size() + 4 + json_text_size(value);
    if (size > room) return false;
    room -= size;
    return true;
}

void add_rank(Json& payload, std::string_view puuid, std::size_t& room) {
    if (std::as_const(payload).contains(rank_key) || puuid.empty()) return;
    auto ranked = match_store::read_last_connected_ranked(settings::current_user_scope_key(), trim(puuid));
    if (ranked && takes_room(room, rank_key, *ranked)) payload.set(rank_key, *std::move(ranked));
}

// Only when exactly one is marked
std::optional<std::int64_t> focus_of(const Json& roster) {
    const Json* focus = nullptr;
    // The exchange gives back the entry marked before, so a second mark ends the search with no
    // focus at all.
    for (const Json& entry : roster.items())
        if (entry["is_focus_player"].as_bool() == true && std::exchange(focus, &entry)) return {};
    return focus ? sample_participant_id(*focus) : std::nullopt;
}

Json situation_track_source(std::int64_t game_id, std::string_view account) {
    // For another account the source is null, which attach_situation_track turns down by its
    // schema version.
    if (account != settings::current_account_key()) return {};
    return build_review_minimap_track(static_cast<std::uint64_t>(game_id), find_recording_source_index(game_id));
}

}

void add_match_state_samples(Json& payload, std::int64_t game_id, std::size_t room) {
    constexpr std::size_t most_samples = 1800;
    // Erased before the switch is asked, so that a payload with an older block doesn't keep it
    // when samples are turned off.
    payload.erase(samples_key);
    if (!env_switch_or_on("TARNIVEL_MATCH_STATE_SAMPLES_ENABLED")) return;
    const Json& read = payload;
    // A copy, since the payload holding the text is changed before its last use.
    const std::string puuid(text_of(read["focusIdentityBindingV1"]["puuid"]));
    add_rank(payload, puuid, room);

    // Looked up after add_rank has changed the payload and used up before the next change, so the
    // reference isn't held across a set().
    const Json& roster = read["core"]["match"]["roster"]["players"];
    const auto records = find_live_client_samples(match_of_current_player(game_id));
    Json block = build_match_state_samples(
        {.game_id = game_id, .roster = roster.items(), .focus = focus_of(roster), .records = records});
    const std::size_t around = std::string_view(samples_key).size() + 4;
    Json samples = project_match_state_samples(std::move(block), {.records = records.size(),
                                                                  .most_samples = most_samples,
                                                                  .most_bytes = room > around ? room - around : 0,
                                                                  .reason = "existing_payload_budget"});
    // The projection may still be over its budget, so it is measured again. If it fails here, the
    // track is left out too, as it lives inside this block.
    if (!takes_room(room, samples_key, samples)) return;
    const bool has_samples = std::as_const(samples)["available"].as_bool() == true;
    payload.set(samples_key, std::move(samples));
    if (has_samples && !puuid.empty())
        attach_situation_track(payload, game_id,
                               situation_track_source(game_id, settings::account_key_for_puuid(puuid)), room);
}

}
