#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// The sidecar sees health bars with levels, and doesn't know whose they are. The game tells every player's level: where
// one bar and one player of a team have the same, they belong together. Each hero of a frame gets a record of that as
// its `level_identity`.
namespace tarnivel::sidecar {

// The match's players with their levels, when the frame and the match were seen at about the same moment; else the
// error says why they can't be compared. The context may be null.
Result<std::span<const Json>> check_official_alignment(const Json& document, const Json& context, std::uint64_t now_ms,
                                                       std::uint64_t max_skew_ms);

std::optional<std::uint64_t> read_hero_level(const Json& hero);  // only where it was surely recognised

// When the frame comes in
void stamp_hero_level_identities(Json& document, const Json& context, std::uint64_t now_ms);

// Later, when the match is known as it stands after the frame was taken: heroes for whom the match was too old before
// may be named now, if no enemy's level has changed meanwhile.
bool level_resolution_due(const Json& document, std::uint64_t now_ms);
void resolve_hero_level_identity(Json& document, const Json& context, std::uint64_t now_ms);

// The champion whom the hero's record names, as long as that counts; empty without one. It lies in the hero.
std::string_view bound_level_identity_champion(const Json& document, const Json& hero, std::uint64_t now_ms);

}
