#pragma once
#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <utility>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Whose match it is. The user is a digest of his sign-in.
struct VoiceHistoryScope {
    std::string user, game_id;  // no game's id is empty
    bool operator==(const VoiceHistoryScope&) const = default;
};

// The last few lines of the running match and what became of each. The overlay reports it; "started" counts only when
// it was checked that this line really was the one allowed to speak.
class VoiceHistory {
public:
    // A known scope without a game keeps what is there; another scope or game begins anew.
    void reset_voice_history_scope(std::string_view scope_key, std::string_view game_id);
    void apply_voice_history_event(const Json& event, bool validated, std::uint64_t now_ms);
    Json voice_history_snapshot() const;  // "coach_alert_history_v1", the newest line first

private:
    struct HistoryRecord {
        std::uint64_t id = 0;
        std::string receipt_id, semantic_key, text, source;
        std::uint64_t at_ms = 0;
        std::string status = "candidate";
        bool started_validated = false, completed = false;
        std::uint64_t updated_at_ms = 0;
        std::string reason;
        Json other_rule_id, other_text;  // of the line that it was merged with

        Json to_json() const;
    };
    using Key = std::pair<std::string, std::string>;  // receipt id and semantic key

    HistoryRecord* find_record(const Key& key);
    HistoryRecord* begin_record(const Key& key, const Json& event, std::uint64_t now_ms);

    std::string scope_key_, game_id_;
    std::deque<HistoryRecord> records_;  // the newest first
    std::deque<Key> seen_;               // a late report doesn't bring back a line that has left the records
    std::uint64_t counter_ = 0;
};

}
