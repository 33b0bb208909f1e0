#pragma once
#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include "base/game/live_match.hpp"
#include "base/game/map_geometry.hpp"
#include "coach/reminders/conditions/truth.hpp"

namespace tarnivel::coach {

struct ConditionContext;
class RoamScene;

// Follows one enemy laner on the minimap, to tell when he has left his lane towards the player. Times are game seconds.
struct RoamTracker {
    struct Spot {
        double at = 0;
        MapPoint point;
    };
    std::optional<Spot> last;  // where he was seen last
    std::optional<Spot> jump;  // a place too far from that to be believed at once
    std::deque<Spot> history;  // oldest first

    struct Visit {
        std::string_view lane;
        double since = 0;
    };
    std::optional<double> visible_since, near_lane_since;
    std::optional<Visit> other_lane;
    bool confirmed = false;  // seen for long enough to be trusted
    bool armed = false;      // has warned before, and must earn that trust anew

    std::optional<double> approach_since;
    int approaches = 0;  // how often that was confirmed
    std::optional<double> missing_since;
    struct Companion {
        std::string name;
        double at = 0, distance = 0;  // of the player to the enemy's last place
    };
    std::optional<Companion> companion;  // an ally who stood beside the player
    struct Decision {
        bool is_known = false;
        int score = 0;
        bool is_threat() const { return is_known && score >= 5; }
    };
    Decision decision;  // the last one

    bool open = false;
    std::string_view cue;  // of an open window: "approaching", "nearby" or "missing"
    std::optional<double> opened_at, frame_time;
    std::string champion;
};

// The enemy who is followed, and the frame of the minimap
struct Roamer {
    std::string_view position;
    const LivePlayer& player;
    const Json& person;                     // on the battlefield
    std::optional<RoamTracker::Spot> seen;  // the last time, when that counts
    double seen_at = 0;                     // the last time anyhow
    double frame_time = 0;
};

// Whether he comes towards the player
Truth follow_roamer(RoamTracker& tracker, const Roamer& roamer, const RoamScene& scene);

}
