#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include <utility>
#include "coach/facts/lane_wave_reading.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/live_answer.hpp"

namespace tarnivel::coach {

// All that the answer to "shall I push?" rests on. Times are seconds.
struct PushQuestion {
    std::string_view lane, locale;
    LaneWaveReading wave;
    std::uint64_t opponents_known = 0, opponents_dead = 0;
    std::optional<double> opponent_respawn;  // the first one's
    std::optional<double> health, gold;      // the health as a part of a full bar
    JunglerSighting jungler;
    double game_time = 0;
    std::uint64_t unseen_enemies = 0, enemies_elsewhere = 0;

    using Spawn = std::pair<std::string_view, double>;  // a great monster, and when it appears
    std::optional<Spawn> next_here, next_elsewhere;

    // Why staying in the lane could cost more than the lane
    enum class Danger : std::uint8_t { none, few_nearby, outmatched };
    Danger danger = Danger::none;
    std::string_view stake;  // "baron", "elder", "soul_point" or "highground"

    bool can_freeze = false, opponent_is_stronger = false, has_teleport = false;
};
LiveAnswer answer_push_question(const PushQuestion& question);

}
