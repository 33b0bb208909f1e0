#pragma once
#include <string_view>
#include "services/sidecar/sidecar_core.hpp"

namespace tarnivel::sidecar {

// "tarnivel_visual_evidence_v1": what the last frame shows, for the coach of the player with this champion and line-up.
// Its `availability` says whether that can be used. Health bars are named by the match as the coach read it last, or as
// a newer reading tells it.
Json coach_observation(const SidecarCore& core, std::string_view self_champion, const Json& lineup,
                       const MatchReading* newer = nullptr);

}
