#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <tuple>
#include "base/core/json.hpp"

namespace tarnivel::coach {

struct ReminderSession;

// What each reminder did in a match: how often it fired, was begun and was heard to its end
struct SessionProgress {
    template <class T>
    using Map = std::map<std::string, T, std::less<>>;

    struct Branch {
        std::string logical_rule_id, branch_id;
    };
    struct Counts {
        std::uint64_t fires = 0, playbacks = 0;
    };
    struct Receipt {
        std::string fire_id;
        bool closed = false;
    };

    Map<std::string> fires;                                                         // the rule of each fire
    Map<Branch> branches;                                                           // by rule
    Map<Counts> counts;                                                             // by rule
    Map<std::uint64_t> starts;                                                      // heard beginnings, by rule
    std::map<std::tuple<std::string, std::string, std::string>, Receipt> receipts;  // by receipt, meaning and window
    std::set<std::string, std::less<>> started, finished;                           // fires
    Map<std::optional<double>> taught;  // when a lesson's sentence was first heard, by rule
};

void record_session_fire(ReminderSession& session, const Json& notice);

// A window has begun to play a notice. Gives the fire when it is its first beginning.
struct StartedFire {
    std::string fire_id;
    Json record;  // for the review after the match; null when the rule doesn't come from one
};
struct PlaybackMoment {
    std::string_view surface;  // the window's label
    std::optional<double> game_time;
    std::uint64_t now_ms = 0;
};
std::optional<StartedFire> record_started_receipt(ReminderSession& session, const Json& decision, const Json& receipt,
                                                  const PlaybackMoment& moment);
void record_terminal_receipt(ReminderSession& session, const Json& receipt, std::string_view surface);

// A notice as it was given to the voice carries its decision; one of a phase is the decision itself.
const Json& notice_decision(const Json& decision);

}
