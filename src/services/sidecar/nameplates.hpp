#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// The names above the enemies' heads say whose health bars a frame shows where levels don't. They are read from small
// pictures that come with the frame (nameplate_reading.hpp).
namespace tarnivel::sidecar {

// All names in one match, and the champions whom they stand for. A champion that can't be told is nothing.
struct NameplateLevelRoster {
    std::string context_id, game_id;
    std::map<std::string, std::set<std::optional<std::string>>, std::less<>> names;
};
std::optional<NameplateLevelRoster> nameplate_level_roster(const Json& snapshot, const Json& context);

// The form in which names are compared; nothing for texts that aren't names.
std::optional<std::string> normalize_nameplate_name(std::string_view text);

Json nameplate_frame_key(const Json& document);  // equal for the same frame of the same match

// The pictures that are worth reading; null without any.
Json pending_enemy_nameplates(const Json& document, const Json& nameplates, std::uint64_t now_ms);

struct NameplateRecognition {
    Json frame_key;
    std::map<std::string, std::string, std::less<>> champion_by_hero_id;
};
bool nameplate_recognition_matches_frame(const NameplateRecognition& recognition, const Json& document,
                                         std::uint64_t now_ms);

// Gives each hero who was recognised without contradictions a record of it as his `nameplate_identity`.
void enemy_nameplate_states(Json& document, const Json& context, const NameplateRecognition& recognition,
                            std::uint64_t now_ms);

// The champion whom the hero's record names, as long as that counts; empty without one. It lies in the hero.
std::string_view bound_nameplate_identity_champion(const Json& document, const Json& hero, std::uint64_t now_ms);

}
