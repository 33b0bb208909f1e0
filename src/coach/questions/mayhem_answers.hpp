#pragma once
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/game/live_match.hpp"

// Two questions of the Mayhem mode that need no service: which augment to take, and who has killed the player
namespace tarnivel::coach {

// The augments that the overlay shows, from left to right, once all of them are known and rated
struct MayhemOffer {
    struct Augment {
        std::uint64_t id = 0;
        std::string name;
        bool operator==(const Augment&) const = default;
    };
    std::uint64_t publish_seq = 0;  // of what the overlay was told
    std::vector<Augment> augments;
    bool operator==(const MayhemOffer&) const = default;
};

// What the overlay's data must belong to
struct MayhemMoment {
    std::uint64_t identity = 0, session = 0, platform = 0, data = 0;  // generations of each
};
std::optional<MayhemOffer> read_mayhem_offer(const Json& overlay_data, const MayhemMoment& moment,
                                             std::string_view locale);

// The places that the overlay calls the best, ascending; none for a reply that can't be right.
std::optional<std::vector<std::size_t>> read_mayhem_choice(const Json& reply, std::size_t slots);
std::string mayhem_pick_text(const MayhemOffer& offer, const std::vector<std::size_t>& best, std::string_view locale);

std::string mayhem_killer_text(const LiveMatch& match, std::string_view locale);

}
