#pragma once
#include <array>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "base/game/map_geometry.hpp"

namespace tarnivel::test {

// One of the ten players of a finished match
struct OfficialPlayer {
    std::int64_t id = 0;        // as the official record numbers them, from 1
    std::string_view team;      // "ORDER" or "CHAOS"
    std::string_view position;  // "TOP", "JUNGLE", "MIDDLE", "BOTTOM" or "UTILITY"; empty where there are no roles
    std::int64_t champion = 0;
    std::string name, puuid;
    std::array<std::int64_t, 2> spells{};
};

struct PlayedMode {
    std::string_view name = "CLASSIC";
    std::int64_t queue = 420, map = 11;
    bool has_roles() const { return map == 11; }
};

// A finished match at any of its seconds. Its official timeline tells of the players once a minute, and of events to
// the millisecond; what lies between is drawn as a player would have gone.
class OfficialMatch {
public:
    OfficialMatch(Json detail, const Json& timeline);

    const Json& detail() const { return detail_; }
    const PlayedMode& mode() const { return mode_; }
    const std::vector<OfficialPlayer>& players() const { return players_; }
    const OfficialPlayer& player(std::int64_t id) const { return players_.at(static_cast<std::size_t>(id - 1)); }
    double length() const { return length_; }  // seconds

    MapPoint place_of(std::int64_t id, double time) const;
    double respawns_in(std::int64_t id, double time) const;  // 0 while he lives
    bool is_dead(std::int64_t id, double time) const { return respawns_in(id, time) > 0; }
    double health_of(std::int64_t id, double time) const;  // the part that he has left

    struct Standing {
        std::int64_t level = 1, kills = 0, deaths = 0, assists = 0;
        double creeps = 0, gold = 0, wards = 0;
        std::map<std::int64_t, int> items;        // how many he carries of each
        std::array<std::int64_t, 4> abilities{};  // their levels
    };
    Standing standing_of(std::int64_t id, double time) const;

    struct Ward {
        double from = 0, until = 0;
        std::string_view team;
        MapPoint at;
    };
    const std::vector<Ward>& wards() const { return wards_; }

    std::string_view terrain_at(double time) const;  // as the game names it

    // What the game itself has told by this second, in its own words
    Json events_until(double time) const;

private:
    struct Stop {
        double at = 0;
        MapPoint point;
        bool is_home = false;
    };
    struct Frame {
        double at = 0;
        Json players;
    };
    struct Change {
        double at = 0;
        Json event;
    };
    struct Death {
        double at = 0, back = 0;
    };

    void read_players();
    void read_events(const Json& timeline);
    void take_kill(double at, const Json& event);
    void take_monster(double at, const Json& event);
    void take_building(double at, const Json& event);
    void tell(double at, std::string_view name, std::initializer_list<Json::Field> members);
    void let_items_grow(std::int64_t id, std::vector<Change>& changes) const;
    void place_wards();
    const Json& frame_of(std::int64_t id, std::size_t frame) const;
    std::size_t frame_before(double time) const;
    double between_frames(std::int64_t id, double time, std::string_view key) const;
    double gold_of(std::int64_t id, double time) const;
    std::string name_of(const Json& id) const;
    Json names_of(const Json& ids) const;

    Json detail_;
    PlayedMode mode_;
    std::vector<OfficialPlayer> players_;
    std::vector<Frame> frames_;
    std::map<std::int64_t, std::vector<Stop>> stops_;      // where each player surely was
    std::map<std::int64_t, std::vector<Change>> changes_;  // of his items, level and abilities
    std::map<std::int64_t, std::vector<Death>> deaths_;
    std::map<std::int64_t, std::vector<double>> fights_;
    std::vector<Change> kills_, ward_events_;
    std::vector<Ward> wards_;
    std::vector<Json> told_;
    double length_ = 0;
};

}
