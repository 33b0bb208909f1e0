/*
 * Cuts the minimap samples in a payload down to a byte budget, and makes smaller copies of the
 * same evidence. fit_minimap_timeline works out how many bytes the samples may take and calls
 * thin_minimap_timeline, which measures each sample, picks evenly spaced ones and records the cut
 * beside them. minimap_of_window and minimap_reference change nothing in place and return new
 * values.
 */
#include "commands/postgame/payload/minimap_budget.hpp"
#include <algorithm>
#include <optional>
#include <vector>
#include "base/core/json_size.hpp"

namespace tarnivel::commands {

namespace {

// Has to name the same path that minimap_of walks, as readers of a window or reference are sent
// there.
constexpr const char* timeline_place = "postgame_authority.coordinate_evidence.user_perspective_minimap.timeline";

// Spreads the picks from first to last: 4 of 10 gives 0, 3, 6, 9. Asking for 0 or 1 out of more
// returns the first alone, which also keeps the divisor wanted - 1 from being 0.
std::vector<std::size_t> evenly_spaced_indices(std::size_t count, std::size_t wanted) {
    std::vector<std::size_t> indices;
    if (wanted <= 1 && wanted < count) return {0};
    for (std::size_t i = 0; i < std::min(count, wanted); ++i)
        indices.push_back(wanted >= count ? i : i * (count - 1) / (wanted - 1));
    return indices;
}

Json* minimap_of(Json& payload) {
    const Json& found =
        std::as_const(payload)["postgame_authority"]["coordinate_evidence"]["user_perspective_minimap"]["timeline"];
    if (!found.is_array()) return nullptr;
    return &payload.member("postgame_authority").member("coordinate_evidence").member("user_perspective_minimap");
}

// Size of the chosen samples as a JSON array: two brackets, a comma between neighbours and the
// samples themselves. Three of 10 bytes make 2 + 2 + 30 = 34.
std::size_t array_size(const std::vector<std::size_t>& sizes, const std::vector<std::size_t>& chosen) {
    std::size_t size = 2 + (chosen.empty() ? 0 : chosen.size() - 1);
    for (const std::size_t index : chosen) size += sizes[index];
    return size;
}

// Starts from the share of bytes allowed and drops about a tenth until the real size fits, since
// samples differ in length. 1000 samples of 100,000 bytes in total with 25,000 allowed start at
// 250, then try 225. One sample stays even if it is over the limit. sizes must not be empty, or
// the bounds of clamp would be reversed.
std::vector<std::size_t> choose_samples(const std::vector<std::size_t>& sizes, std::size_t total, std::size_t most) {
    const double share = static_cast<double>(most) / static_cast<double>(total);
    std::size_t kept =
        std::clamp<std::size_t>(static_cast<std::size_t>(share * static_cast<double>(sizes.size())), 1, sizes.size());
    for (;;) {
        auto chosen = evenly_spaced_indices(sizes.size(), kept);
        if (kept < 2 || array_size(sizes, chosen) <= most) return chosen;
        kept = std::min(kept - 1, kept * 9 / 10);
    }
}

// In seconds
std::optional<double> sample_time(const Json& sample) {
    if (const auto ms = sample["game_time_ms"].as_f64()) return *ms / 1000;
    return sample["game_time"].as_f64();
}

Json without_timeline(const Json& evidence) {
    Json rest = Json::object();
    for (const auto& [key, value] : evidence.members())
        if (key != "timeline") rest.set(key, value);
    return rest;
}

}

bool thin_minimap_timeline(Json& payload, std::size_t most_bytes) {
    Json* minimap = minimap_of(payload);
    if (!minimap) return false;
    // Takes the samples out of the payload, so both ways out below have to set timeline again.
    Json::Items samples = minimap->member("timeline").take_items();
    std::vector<std::size_t> sizes;
    for (const Json& sample : samples) sizes.push_back(json_text_size(sample));
    const std::size_t total = array_size(sizes, evenly_spaced_indices(sizes.size(), sizes.size()));
    if (samples.empty() || total <= most_bytes) {
        minimap->set("timeline", Json(std::move(samples)));
        return false;
    }
    Json kept = Json::array();
    for (const std::size_t index : choose_samples(sizes, total, most_bytes)) kept.push(std::move(samples[index]));
    // A second thinning carries over the original figures of the first: 1000 samples cut to 400
    // and then to 200 still report 1000.
    const Json before = std::as_const(*minimap)["timeline_thinning"];
    const auto original = [&](const char* key, std::size_t now) {
        const Json* known = before.find(key);
        return known ? *known : Json(now);
    };
    minimap->set("timeline_thinning", Json::object({{"original_samples", original("original_samples", sizes.size())},
                                                    {"kept_samples", kept.size()},
                                                    {"original_bytes", original("original_bytes", total)},
                                                    {"max_bytes", most_bytes},
                                                    {"reason", "review_request_size_budget"}}));
    minimap->set("timeline", std::move(kept));
    return true;
}

std::size_t fit_minimap_timeline(Json& payload, std::size_t payload_budget) {
    constexpr std::size_t always_kept = 512 << 10, room_for_the_record = 512;
    const Json* minimap = minimap_of(payload);
    const std::size_t size = json_text_size(payload);
    if (!minimap || size <= payload_budget) return size;
    const std::size_t timeline = json_text_size((*minimap)["timeline"]);
    // The extra 512 bytes leave room for the timeline_thinning record. A payload of 5,000,000 with
    // a budget of 4,000,000 gives 1,000,512, so a timeline of 2,000,000 may keep 999,488.
    const std::size_t excess = size - payload_budget + room_for_the_record;
    // The comparison keeps the unsigned subtraction from wrapping round. When always_kept wins,
    // the payload may stay over budget, which the caller can tell from the returned size.
    const std::size_t allowed = std::max(always_kept, timeline > excess ? timeline - excess : 0);
    if (allowed >= timeline) return size;
    thin_minimap_timeline(payload, allowed);
    return json_text_size(payload);
}

Json minimap_of_window(const Json& evidence, double start, double end) {
    constexpr double margin = 6;
    constexpr std::size_t most_samples = 24;
    // Evidence already cut to a window comes back as it is, so whole_game_samples is not replaced
    // by the count of a window.
    if (evidence.contains("timeline_window") || !evidence["timeline"].is_array()) return evidence;
    // A scene from 3 to 15 covers 0 to 21. Samples without a time are left out.
    const double from = std::max(0.0, start - margin), to = end + margin;
    std::vector<const Json*> within;
    for (const Json& sample : evidence["timeline"].items())
        if (const auto time = sample_time(sample); time && *time >= from && *time <= to) within.push_back(&sample);
    Json kept = Json::array();
    for (const std::size_t index : evenly_spaced_indices(within.size(), most_samples)) kept.push(*within[index]);
    Json window = without_timeline(evidence);
    window.set("timeline_window", Json::object({{"start_s", from},
                                                {"end_s", to},
                                                {"window_samples", within.size()},
                                                {"kept_samples", kept.size()},
                                                {"whole_game_samples", evidence["timeline"].size()},
                                                {"whole_game_timeline", timeline_place}}));
    window.set("timeline", std::move(kept));
    return window;
}

Json minimap_reference(const Json& evidence) {
    if (!evidence.contains("timeline")) return evidence;
    Json reference = without_timeline(evidence);
    reference.set("timeline_ref", timeline_place);
    return reference;
}

}
