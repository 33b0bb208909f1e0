#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>
#include "base/core/json.hpp"
#include "coach/facts/champion_tracker/champion_tracker.hpp"
#include "coach/reminders/conditions/condition_memory.hpp"
#include "coach/reminders/conditions/resource_calls.hpp"
#include "coach/reminders/engine/jungle_call_pacing.hpp"
#include "coach/reminders/engine/purchase_memory.hpp"
#include "coach/reminders/packs/similar_texts.hpp"

namespace tarnivel::coach {

// A rule that has fired and whose fate isn't known yet. It was charged at once: its cooldown runs and it counts.
struct PendingFire {
    std::string rule_id;
    std::string rule_text;  // the rule as it was, in JSON
    std::uint64_t fired_ms = 0;
    std::optional<std::uint64_t> previous_fire_ms;  // where the cooldown goes back to
    std::optional<std::string> previous_side;       // where the enemy jungler had been then
    std::uint64_t cooldown_ms = 0;
    std::uint64_t until_ms = 0;
    std::optional<std::string> event_key;  // of its notice
    bool released = false;                 // the charge was given back
};

// What a rule's last notice rested on. One that wasn't heard because of its source may be delivered once more.
struct EvidenceFire {
    std::string event_key, signature, fire_id;
    std::uint64_t until_ms = 0;
    bool suppressed = false;
    bool redelivered = false;
};

struct TopicFire {
    std::string topic, rule_id;
    std::optional<std::string> logical_rule_id;
    std::uint64_t fired_ms = 0;
};

// Which pack's rule has a moment of the match
struct PackClaim {
    std::string deck_id, rule_id, line;
    double second = 0;  // of the game, for rules that are bound to one
    std::uint64_t fired_ms = 0;
};

// What a reminder of a pack, or of this match alone, has said
struct SpokenLine {
    std::string rule_id, text;
    std::optional<std::string> logical_rule_id;
    SimilarityProfile profile;
    double game_time = 0;
    std::uint64_t spoken_at_ms = 0, fired_ms = 0;
    bool is_opening = false, is_call = false;
};

// The notice of a rule that waits after its moment
struct DelayedNotice {
    std::string fire_id, rule_id, text;
    std::string rule_version;  // in JSON: an edited rule never delivers it
    std::uint64_t triggered_at_ms = 0, scheduled_for_ms = 0;
    std::optional<std::string> phase;  // of the League client, when that has fired it
    Json delivery;                     // voice, light, capsule, sound, caption
};

// All that the reminders remember of one match
struct ReminderEngineState : ConditionMemory {
    std::string game_id, last_role;
    std::uint64_t last_now_ms = 0;  // of the last pass over the rules
    std::uint64_t notice_counter = 0;
    Map<Json> notice_memory;  // every notice in its latest form, by event key

    Map<bool> teaching_progress;      // by teaching rule: whether all its conditions hold
    Map<std::uint64_t> last_fire_ms;  // the cooldown's clock, by rule
    Map<std::string> last_fire_side;  // where the enemy jungler was, "upper", "lower" or "mid", by rule
    Map<bool> last_match;             // by rule
    Map<std::string> rule_texts;      // by rule, in JSON: an edited rule begins anew
    std::vector<TopicFire> topic_fires;
    Map<PackClaim> claimed_moments;
    std::vector<PackClaim> claimed_seconds;
    std::vector<SpokenLine> spoken_lines;  // the last ones, oldest first

    Map<PendingFire> pending_fires;      // by fire id
    Map<std::string> pending_fire_keys;  // from event key to fire id
    struct Speech {
        std::uint64_t at_ms = 0;
        std::string fire_id;
    };
    Map<Speech> last_speech;              // by rule
    Map<EvidenceFire> evidence_fires;     // by rule
    Map<std::string> evidence_fire_keys;  // from event key to rule

    // Made anew when the rules change, and the last for another role
    std::optional<Json> rules_snapshot;
    bool rules_valid = false;
    std::vector<std::string> rule_versions;  // the rules in JSON, in their order
    std::optional<std::string> role_key;
    std::vector<std::size_t> candidates;  // places in the rules, in the order of their evaluation

    std::optional<double> last_game_time;
    std::optional<double> latest_event;  // its number, in the last pass
    std::uint64_t events_seen_ms = 0;    // when that was
    Map<std::string> cycle_signatures;   // of what a rule last rested on, by rule

    std::vector<DelayedNotice> delayed_deliveries;
    ChampionTrackerState champion_tracking;
    ResourceCallMemory resource_calls;
    JungleCallPacing jungle_calls;
    PurchaseMemory purchases;

    std::string scope_key;                                 // of the account that the last phase was seen for
    std::string current_phase;                             // of the League client
    std::set<std::string, std::less<>> spoken_event_keys;  // notices that the player has heard

    // The tick takes these after each pass: for the recording, and for the review.
    std::vector<Json> decision_events;
    std::vector<Json> session_fires;
    std::vector<Json> voice_verdicts;  // why a rule that held wasn't spoken

    // Lines of imported teaching texts that were spoken lately
    std::vector<std::uint64_t> teaching_voice_times;
    std::set<std::string, std::less<>> opening_delivered;  // steps of the opening card
};

}
