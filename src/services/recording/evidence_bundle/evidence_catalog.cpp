/*
 * Cuts the samples of a match down to 320 and puts them in order of time. What the episodes refer
 * to comes first, taken in turns across the episodes; then each category fills up what is left of
 * its quota, spread evenly; then the earliest samples not yet taken fill the rest. The work is
 * done on places in the sample list, held in a set, so that none is taken twice.
 */
#include "services/recording/evidence_bundle/evidence_catalog.hpp"
#include <algorithm>
#include <array>
#include <map>
#include <numeric>
#include <set>
#include "base/core/json_fields.hpp"
#include "services/recording/decision_context/evidence_values.hpp"
#include "services/recording/evidence_bundle/episodes.hpp"
#include "services/recording/evidence_bundle/evenly_spaced.hpp"
#include "services/recording/evidence_bundle/runtime_samples.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::size_t most_samples = 320;
// They add up to 320, the same as most_samples. The places here are the numbers that category_of
// returns, so both have to change together.
constexpr std::array<std::size_t, 5> quotas{120, 40, 48, 96, 16};  // objectives, fights, tasks, statuses, others

using Places = std::vector<std::size_t>;

Places first_places(std::size_t count) {
    Places places(count);
    std::iota(places.begin(), places.end(), std::size_t(0));
    return places;
}

// A call about an objective goes first, whatever its kind. After that the order of the words
// decides: a kind with both "teamfight" and "status" in it counts as a fight.
std::size_t category_of(const Json& sample) {
    if (sample_objective_decision(sample)) return 0;
    const std::string_view kind = trim(text_of(sample["event_kind"]));
    return kind.contains("teamfight") ? 1 : kind.contains("quest") ? 2 : kind.contains("status") ? 3 : 4;
}

// From both ends and the middle first, so that a part of them shows the whole
std::vector<std::string_view> references_of(const Json& episode) {
    constexpr std::size_t spread = 12;
    std::vector<std::string_view> all, ordered;
    for (const Json& reference : episode["evidence_refs"].items())
        if (const std::string_view text = text_of(reference); !text.empty()) all.push_back(text);
    // Nothing to reorder, and an empty list must not reach the subtraction below.
    if (all.size() <= 2) return all;
    // Five references come out as places 0, 4, 2, 1, 3.
    Places places{0, all.size() - 1, all.size() / 2};
    for (const Places& more : {evenly_spaced_pick(first_places(all.size()), spread), first_places(all.size())})
        places.insert(places.end(), more.begin(), more.end());
    std::set<std::size_t> taken;
    for (const std::size_t place : places)
        if (taken.insert(place).second) ordered.push_back(all[place]);
    return ordered;
}

// One of each episode in turn, so that none crowds out the others
std::vector<std::string_view> references_in_turn(const Json::Items& episodes) {
    std::vector<const Json*> ordered;
    for (const Json& episode : episodes) ordered.push_back(&episode);
    // Highest priority first, and of equal ones the episode that ended later.
    std::ranges::stable_sort(ordered, std::greater(), [](const Json* episode) {
        return std::pair(rounded_count((*episode)["selection"]["priority_score"]),
                         rounded_count((*episode)["end_game_time_ms"]));
    });
    std::vector<std::vector<std::string_view>> each;
    std::size_t longest = 0;
    for (const Json* episode : ordered) {
        each.push_back(references_of(*episode));
        longest = std::max(longest, each.back().size());
    }
    std::vector<std::string_view> references;
    std::set<std::string_view> known;
    // Each round takes the next reference of every episode that still has one: from a1, a2 and b1
    // come a1, b1, a2.
    for (std::size_t i = 0; i < longest; ++i)
        for (const auto& own : each)
            if (i < own.size() && known.insert(own[i]).second) references.push_back(own[i]);
    return references;
}

// Needs at least 320 samples, or the last loop would never end and would choose places that don't
// exist.
std::set<std::size_t> chosen_places(const Json::Items& samples, const Json::Items& episodes) {
    std::map<std::string_view, std::size_t> by_id;
    std::array<Places, quotas.size()> categories;
    for (std::size_t i = 0; i < samples.size(); ++i) {
        if (const std::string_view id = evidence_id_of(samples[i]); !id.empty()) by_id[id] = i;
        categories[category_of(samples[i])].push_back(i);
    }
    std::set<std::size_t> chosen;
    const auto is_full = [&] { return chosen.size() >= most_samples; };
    for (const std::string_view reference : references_in_turn(episodes)) {
        if (is_full()) break;
        if (const auto found = by_id.find(reference); found != by_id.end()) chosen.insert(found->second);
    }
    const std::set<std::size_t> referred = chosen;
    for (std::size_t category = 0; category < quotas.size() && !is_full(); ++category) {
        Places& own = categories[category];
        const auto before = own.size();
        std::erase_if(own, [&](std::size_t place) { return referred.contains(place); });
        // What episodes refer to counts against the quota: with 30 calls already chosen, 90 more
        // are picked, and with 130 none. The min keeps the unsigned subtraction from wrapping.
        const std::size_t have = before - own.size();
        for (const std::size_t place : evenly_spaced_pick(own, quotas[category] - std::min(have, quotas[category])))
            if (!is_full()) chosen.insert(place);
    }
    // Reached with room left if some category had fewer samples than its quota. Places already
    // chosen change nothing.
    for (std::size_t i = 0; !is_full(); ++i) chosen.insert(i);
    return chosen;
}

}

Json::Items bound_evidence_catalog(Json::Items samples, const Json::Items& episodes) {
    if (samples.size() > most_samples) {
        Json::Items kept;
        for (const std::size_t place : chosen_places(samples, episodes)) kept.push_back(samples[place]);
        samples = std::move(kept);
    }
    // Sorts even if nothing was cut. Samples equal in both keep the order they came in.
    std::ranges::stable_sort(samples, {}, [](const Json& sample) {
        return std::pair(sample_time_ms(sample), rounded_count(sample["sequence_no"]));
    });
    return samples;
}

}
