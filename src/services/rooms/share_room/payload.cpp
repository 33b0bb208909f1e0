/*
 * Gathers what the bridge state knows of the draft into one KnownDraft and builds from it the
 * document that friends receive. The snapshot and the dashboards are both made from that one
 * gathering. The fingerprint is taken from a finished payload after without_times has removed the
 * bookkeeping members.
 */
#include "services/rooms/share_room/payload.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/draft_choices.hpp"
#include "services/bridge/lcu_payload.hpp"
#include "services/bridge/player_inspector.hpp"
#include "services/draft/draft_algorithm.hpp"
#include "services/rooms/share_room/dashboards.hpp"
#include "services/rooms/share_room/visible_draft.hpp"

namespace tarnivel::rooms {

namespace {

KnownDraft known_draft(const bridge::BridgeState& state) {
    // Works on a copy, so the fields below can be moved out without emptying the shared state.
    bridge::DraftChoices choices = state.area<bridge::DraftChoices>().copy();
    return {.client = bridge::build_lcu_update_payload(state),
            .queue = bridge::current_game_facts(state).queue,
            .focus_role = std::move(choices.draft_focus_role).value_or(""),
            .style = std::move(choices.style_preference),
            .lane_correction = std::move(choices.lane_correction),
            .knows_history = state.area<draft::LineupProfile>().lock()->is_known,
            .analysis = std::move(choices.algo_result),
            .inspector = bridge::player_inspector_snapshot(state)};
}

// Rebuilds the value at each depth without the named members, so a time inside a nested record is
// dropped as well. The argument stays as it is.
Json without_times(const Json& value) {
    if (value.is_array()) {
        Json::Items items;
        for (const Json& item : value.items()) items.push_back(without_times(item));
        return items;
    }
    if (!value.is_object()) return value;
    Json members = Json::object();
    for (const auto& [key, member] : value.members())
        if (!one_of(key, {"updated_at", "updatedAt", "last_draft_hash", "last_algo_request_hash"}))
            members.set(key, without_times(member));
    return members;
}

}

Json build_share_room_payload(const bridge::BridgeState& state) {
    const KnownDraft draft = known_draft(state);
    // Read once, so that both parts carry the same time.
    const std::uint64_t now_ms = state.clock().unix_ms_u64();
    return Json::object(
        {{"snapshot", build_share_visible_draft(draft, now_ms)},
         {"analysis", build_share_dashboards(draft.analysis, draft.focus_role, draft.inspector, now_ms)},
         {"status", "active"}});
}

// Two payloads that differ only in updatedAt give the same hash.
std::string share_payload_fingerprint(const Json& payload) { return sha1_hex(without_times(payload).to_text()); }

}
