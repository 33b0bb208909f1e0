/*
 * Turns a finished match's detail and the timeline that a test hands in into a postgame payload,
 * so that a test varies just the timeline and the length.
 */
#pragma once
#include "base/game/match_context.hpp"
#include "commands/postgame/payload/postgame_payload.hpp"
#include "support/client_timeline.hpp"
#include "support/recording/finished_match.hpp"

namespace tarnivel::test {

// The payload of match 7001, as ten people played it, for the third of them
inline Json reviewed_match(const Json& timeline, double seconds = 1800) {
    Json detail = official_detail(7001);
    // Set before the detail goes into both the payload and the match context, so that both see one
    // length.
    detail.set("gameDuration", seconds);
    return commands::postgame_payload({.game_id = 7001,
                                       .detail = detail,
                                       .timeline = timeline,
                                       .detail_source = "sgp",
                                       .timeline_source = "sgp"},
                                      build_match_context_from_detail(detail, named_players()[2].puuid, "sgp"), {})
        .value();
}

}
