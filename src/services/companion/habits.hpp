#pragma once
#include <functional>
#include <string>
#include "services/settings/settings.hpp"

namespace tarnivel::companion {

// How the player has the companion, so that he finds it like that after a restart. Whoever signs in has his own.
struct Habits {
    bool is_open = false;
    std::string persona;
    bool is_above_games = false, is_quiet = false;
    bool operator==(const Habits&) const = default;
};
Habits read_habits(const settings::Settings& settings);
void change_habits(settings::Settings& settings, const std::function<void(Habits&)>& change);

}
