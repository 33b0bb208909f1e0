#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// What may save an enemy from a combo that the figures say kills him. Nobody can see whether it's ready.
struct EnemyDefenses {
    std::vector<std::string_view> kinds;  // "zhonya", "champion_shield" and so on
    std::string_view champion;            // whose own ability is among them; else empty
    bool are_known = false;               // there are no others

    bool has(std::string_view kind) const;
    std::vector<std::string> names(std::string_view locale) const;
    std::string name(std::string_view kind, std::string_view locale) const;
    // Of the champion's own ability: "Sett W shield excluded", and a sentence that explains it; empty without one
    std::string short_note(std::string_view locale) const;
    std::string long_note(std::string_view locale) const;
    Json to_json() const;  // [{kind, cooldownKnown}]
};
EnemyDefenses enemy_defenses(const LivePlayer& player);
std::string watch_for(const EnemyDefenses& defenses, std::string_view locale);  // the sentence that names them

}
