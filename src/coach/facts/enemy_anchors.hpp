#pragma once
#include <deque>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include "base/game/live_match.hpp"
#include "coach/facts/observed_track.hpp"

// Where enemies were whom nobody saw on the minimap: who kills somebody, takes a monster or a turret, gives himself
// away. Times are game seconds.
namespace tarnivel::coach {

struct EnemyAnchor {
    enum class Source { kill, assist, dragon, elder, baron, herald, grubs, turret, inhib, respawn };

    double time = 0;
    MapPoint at;
    Source source = Source::kill;
    std::string_view lane;  // "top", "mid" or "bot"; else empty
    std::string victim;     // the champion who was killed
};
int source_rank(EnemyAnchor::Source source);  // the lower one says more of the place
Json anchor_json(const EnemyAnchor& anchor);

using AllyTracks = std::map<std::string, ObservedTrack, std::less<>>;  // by champion

struct EnemyAnchors {
    std::map<std::string, std::deque<MapSample>, std::less<>> ally_history;  // of the last minute
    std::map<std::string, double, std::less<>> seen_events;
    std::map<std::string, EnemyAnchor, std::less<>> latest;  // by the enemy's champion
};
void update_enemy_anchors(EnemyAnchors& anchors, const LiveMatch& match, const AllyTracks& allies);

}
