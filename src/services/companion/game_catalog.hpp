#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// Which processes belong to which game.
namespace tarnivel::companion {

inline constexpr std::string_view game_catalog_schema = "tarnivel_companion_game_catalog_v1";
inline constexpr std::string_view game_profile_schema = "tarnivel_companion_game_profile_v1";

// One of the processes that belong to a game, and what it does there
struct CompanionGameProcessRule {
    std::string process_name;
    std::string role;                      // "gameplay" is the game itself; else "client", "launcher" or "support"
    std::uint16_t selection_priority = 0;  // the lowest is preferred
    bool operator==(const CompanionGameProcessRule&) const = default;
};
bool is_gameplay_process_rule(const CompanionGameProcessRule& rule);
std::vector<std::string> collect_gameplay_process_names(std::span<const CompanionGameProcessRule> rules);

struct GameProfile {
    std::string game_key, display_name, family;
    std::vector<std::string> session_aliases;
    std::string visual_profile_id;
    std::vector<CompanionGameProcessRule> rules;
};

// The part of a profile by which its processes are known. There may be far more of these than of whole profiles.
struct GamePresenceProfile {
    std::string game_key, display_name;
    bool visual_supported = false;
    std::vector<CompanionGameProcessRule> rules;
};
GamePresenceProfile presence_profile_of(const GameProfile& profile);

// Both lie in the catalogue.
struct GameProcessMatch {
    const GamePresenceProfile& game;
    const CompanionGameProcessRule& rule;
};

struct GameCatalog {
    std::string source, revision;
    std::vector<std::string> process_names, game_client_process_names;
    std::vector<GameProfile> profiles;
    std::vector<GamePresenceProfile> presence_profiles;  // pages don't see these
    std::uint64_t updated_at_ms = 0;

    std::optional<GameProcessMatch> find(std::string_view process_name) const;
    std::vector<std::string> watched_names() const;  // of all processes that belong to a game
    Json to_json() const;
};

// It changes only as a whole, so that all copies of the companion's record share one.
using SharedGameCatalog = std::shared_ptr<const GameCatalog>;
SharedGameCatalog default_game_catalog(std::uint64_t now_ms);

}
