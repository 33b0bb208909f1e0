#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel {
class TaskPool;
}

// Whose League client was connected while this person was signed in (the user scope key), with a small profile and the
// last known rank, so that both can be shown while no client runs. No failure reaches the caller.
namespace tarnivel::match_store {

// Returns at once; a task of its own waits for the database.
void remember_last_connected_account(TaskPool& tasks, std::string_view user_scope_key, const Json& summoner);

// The queues of an account that was remembered before.
void store_last_connected_ranked(std::string_view user_scope_key, std::string_view puuid, const Json& queues);

struct LastConnectedAccount {
    std::string puuid;
    Json profile;  // with "lastConnectedAt" and, if it is known, "rank"
};
std::optional<LastConnectedAccount> read_last_connected_account(std::string_view user_scope_key);
std::optional<Json> read_last_connected_ranked(std::string_view user_scope_key, std::string_view puuid);

}
