#pragma once
#include <cstdint>
#include <string>
#include <vector>
#include "base/core/json.hpp"

// What is read of the augments on offer, as one of the sources of what the program sees.
namespace tarnivel::companion {

// A card that was recognised for sure
struct MatchedAugment {
    std::uint64_t slot = 0;  // from the left
    std::int64_t id = 0;
    std::string key, name;
    double confidence = 0;
};
std::vector<MatchedAugment> parse_matched_augment_slots(const Json& slots);  // from the left

// As "tarnivel_visual_evidence_v1". The panel is what the recognition last saw of the offer, or null.
Json mayhem_ocr_visual_evidence(const Json& panel, std::uint64_t now_ms);
Json mayhem_ocr_source_health(const Json& panel, std::uint64_t now_ms);

}
