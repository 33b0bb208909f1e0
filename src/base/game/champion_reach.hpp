#pragma once
#include <optional>
#include <string_view>

namespace tarnivel {

// A champion whose ultimate changes fights far from where it stands: some arrive there, others only act on them.
enum class ChampionReach : bool { global_effect, arrives };
std::optional<ChampionReach> champion_reach(std::string_view champion_key);  // "twistedfate"
// Whether it counts for fights that haven't begun yet. The recorded matches that this rests on were reckoned without
// Kled.
inline bool crosses_the_map(std::string_view champion_key) {
    return champion_reach(champion_key) && champion_key != "kled";
}

}
