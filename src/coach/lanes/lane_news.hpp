#pragma once
#include "coach/lanes/status_evidence.hpp"

// What has just changed about the player and his opponent. Each change is news for three seconds.
namespace tarnivel::coach {

// Frames of one match that come closely one after the other
struct FrameSequence {
    std::string game_key;
    std::uint64_t observed_at_ms = 0, seen_at_ms = 0;

    // False when the frame belongs to another match, is older than the last one, or comes too late after it: then
    // nothing that was remembered until now says anything about it.
    bool goes_on_with(const TopStatusEvidence& evidence, std::uint64_t now_ms);
};
std::uint64_t frame_window_ms(const TopStatusEvidence& evidence);

class OwnChanges {
public:
    void follow(const TopStatusEvidence& evidence, std::uint64_t now_ms);
    Json recent(std::uint64_t now_ms) const;  // "equipment_changed", "enemy_respawn_soon" or null

private:
    void tell(std::string_view kind, std::uint64_t now_ms);

    Json equipment_ids_;  // null until they have been seen
    bool respawn_seen_ = false;
    std::string_view kind_;
    std::uint64_t until_ms_ = 0;
};

struct OpponentEquipmentNotice {
    std::string_view kind;  // "opponent_completed_item" or "opponent_equipment_updated"
    std::string_view key;   // of its wording
    std::uint64_t observed_at_ms = 0;
};
struct OpponentEquipmentState {
    FrameSequence frames;
    std::string champion;
    Json equipment_ids;  // null until they have been seen
    std::optional<std::uint64_t> completed_count;
    std::optional<OpponentEquipmentNotice> notice;
    std::uint64_t notice_until_ms = 0;
};
std::optional<OpponentEquipmentNotice> detect_opponent_equipment_update(OpponentEquipmentState& state,
                                                                        const TopStatusEvidence& evidence,
                                                                        std::uint64_t now_ms);
Json opponent_notice_json(const std::optional<OpponentEquipmentNotice>& notice);

}
