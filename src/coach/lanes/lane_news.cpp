/*
 * Compares each frame's evidence with what was remembered from earlier ones and turns a difference
 * into short-lived news. OwnChanges does so for the player, detect_opponent_equipment_update for
 * his opponent, whose memory also depends on FrameSequence finding that the frames belong
 * together. What is seen first becomes the baseline and makes no news. The caller keeps the state
 * between frames and passes the time in.
 */
#include "coach/lanes/lane_news.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/context/status_copy.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t news_for_ms = 3000;

// By which a change of somebody's items is told; null unless they have been seen.
const Json& equipment_change_ids(const Json& mechanics) {
    // Static, because a reference to it is returned and has to outlive the call.
    static const Json none;
    return mechanics["inventoryObserved"].as_bool() == true ? mechanics["equipmentChangeIds"] : none;
}

std::string_view opponent_of(const TopStatusEvidence& evidence) {
    return evidence.opponent ? std::string_view(evidence.opponent->champion_key)
                             : text_of(evidence.opponent_item_mechanics["champion"]);
}

OpponentEquipmentNotice equipment_notice(bool is_completed, const TopStatusEvidence& evidence) {
    const int variant = evidence.role == MatchRole::jungle ? 2 : evidence.role == MatchRole::support ? 1 : 0;
    return {.kind = is_completed ? "opponent_completed_item" : "opponent_equipment_updated",
            .key = lookup_status_label(is_completed ? "opponent_update.opponent_completed_item.{role}.{lane}"
                                                    : "opponent_update.opponent_equipment_updated.{role}.{lane}",
                                       variant),
            .observed_at_ms = evidence.observed_at_ms};
}

}

std::uint64_t frame_window_ms(const TopStatusEvidence& evidence) {
    constexpr std::uint64_t usual = 1200, longest = 3000;
    // 0 stands for no window given and becomes 1200; 500 stays 500, and 5000 is cut to 3000.
    return evidence.fresh_for_ms == 0 ? usual : std::min(evidence.fresh_for_ms, longest);
}

bool FrameSequence::goes_on_with(const TopStatusEvidence& evidence, std::uint64_t now_ms) {
    // Judged before the fields below are overwritten. They take the new frame even when it doesn't
    // go on, so that the next one is measured against it.
    const bool goes_on = game_key == evidence.game_key && evidence.observed_at_ms >= observed_at_ms &&
                         ms_since(seen_at_ms, now_ms) <= frame_window_ms(evidence);
    if (game_key != evidence.game_key) game_key = evidence.game_key;
    observed_at_ms = evidence.observed_at_ms;
    seen_at_ms = now_ms;
    return goes_on;
}

void OwnChanges::tell(std::string_view kind, std::uint64_t now_ms) {
    kind_ = kind;
    until_ms_ = now_ms + news_for_ms;
}

void OwnChanges::follow(const TopStatusEvidence& evidence, std::uint64_t now_ms) {
    const Json& ids = equipment_change_ids(evidence.self_item_mechanics);
    // Null ids leave the remembered ones alone, so a gap in what is seen isn't taken for a change.
    if (!ids.is_null() && ids != equipment_ids_) {
        if (!equipment_ids_.is_null()) tell("equipment_changed", now_ms);
        equipment_ids_ = ids;
    }
    const bool respawns = evidence.enemy_laner_respawning_soon;
    // The exchange stands first so that it runs with every frame: a false has to be stored too, or
    // the next respawn would go untold. Coming after the items, this news replaces theirs in the
    // same frame.
    if (!std::exchange(respawn_seen_, respawns) && respawns) tell("enemy_respawn_soon", now_ms);
}

Json OwnChanges::recent(std::uint64_t now_ms) const { return now_ms < until_ms_ ? Json(kind_) : Json(); }

std::optional<OpponentEquipmentNotice> detect_opponent_equipment_update(OpponentEquipmentState& state,
                                                                        const TopStatusEvidence& evidence,
                                                                        std::uint64_t now_ms) {
    if (!evidence.visual_source) {
        state = {};
        return {};
    }
    // frames already holds the new frame and is carried over; champion, ids, count and notice
    // start afresh.
    if (!state.frames.goes_on_with(evidence, now_ms)) state = {.frames = std::move(state.frames)};

    const std::string_view champion = opponent_of(evidence);
    if (champion.empty()) {
        // Just the notice goes. Champion, ids and count stay for comparison if he is named again.
        state.notice.reset();
        return {};
    }
    const Json& mechanics = evidence.opponent_item_mechanics;
    const Json& ids = equipment_change_ids(mechanics);
    const auto completed = mechanics["available"].as_bool() == true ? mechanics["completedCount"].as_u64()
                                                                    : std::optional<std::uint64_t>();
    if (champion != state.champion) {
        state = {.frames = std::move(state.frames), .champion = std::string(champion)};
    } else if (!ids.is_null() && !state.equipment_ids.is_null() && ids != state.equipment_ids) {
        // A count going from 1 to 2 along with new ids is a completed item; without both counts it
        // is told as a plain update.
        const bool is_completed = completed && state.completed_count && *completed > *state.completed_count;
        state.notice = equipment_notice(is_completed, evidence);
        state.notice_until_ms = now_ms + news_for_ms;
    }
    if (!ids.is_null() && ids != state.equipment_ids) state.equipment_ids = ids;
    state.completed_count = completed;
    return now_ms < state.notice_until_ms ? state.notice : std::nullopt;
}

Json opponent_notice_json(const std::optional<OpponentEquipmentNotice>& notice) {
    if (!notice) return {};
    return Json::object(
        {{"kind", notice->kind}, {"pausesShortTrade", false}, {"observedAtMs", notice->observed_at_ms}});
}

}
