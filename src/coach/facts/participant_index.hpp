#pragma once
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// The game names players in its events by free texts that don't match its own roster one to one. The index tells which
// player of the match a text means, and whether it is the focus player: the one that the coach serves.
namespace tarnivel::coach {

inline constexpr std::string_view unknown_participant = "participant:unknown";

struct ParticipantKey {
    std::string key;
    std::string_view kind;
    double weight = 0;
};

struct ParticipantEntry {
    std::string participant_id;
    std::string team;
    std::string position;  // "TOP" … "SUPPORT", or empty
    std::string champion_key;
    std::string champion_name;
    std::string_view key_kind;  // of the name under which the entry stands
    double key_weight = 0;
    bool operator==(const ParticipantEntry&) const = default;
};

struct ParticipantIndex {
    std::string focus_team;
    std::set<std::string, std::less<>> self_keys, self_participant_ids;
    std::map<std::string, std::string, std::less<>> team_by_key;
    std::map<std::string, ParticipantEntry, std::less<>> participant_by_key;
    bool operator==(const ParticipantIndex&) const = default;
};
ParticipantIndex build_participant_index(const Json& snapshot, const Json& focus_player);

struct ParticipantMatch {
    std::string key;
    const ParticipantEntry* entry = nullptr;
};
ParticipantMatch lookup_participant(const ParticipantIndex& index, std::string_view name);
bool is_focus_participant(const ParticipantIndex& index, const ParticipantMatch& match);

std::string participant_id(const Json& player);
std::string participant_team(const Json& snapshot, const Json& player);
std::vector<ParticipantKey> participant_keys(const Json& player);
std::vector<std::string> name_key_variants(std::string_view name);

// Events
std::optional<double> event_has_time(const Json& event);
std::vector<std::string_view> event_assisters(const Json& event);  // as the event names them
bool event_involves_focus_player(const Json& event, const ParticipantIndex& index);

struct RecentChampionKill {
    std::string event_id;
    std::optional<std::string> victim_champion;
    double event_time = 0;
    bool focus_involved = false;
    bool victim_is_focus = false;
};
// None for other events, and for kills more than 45 seconds ago.
std::optional<RecentChampionKill> recent_champion_kill(const Json& event, double game_time,
                                                       const ParticipantIndex& index, const Json& snapshot);
std::string event_id_of(const Json& event);

}
