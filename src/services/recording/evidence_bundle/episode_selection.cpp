/*
 * Picks at most 24 episodes out of a longer list, so that high scores, the known episode types,
 * the parts of the game and its end are all represented. Each episode first gets a score relative
 * to the latest end in the list; then the latest episode, a quota for each type and a general fill
 * by score are selected in that order. Selection works on places in the input list, kept in a set,
 * so one episode can be picked for several reasons but takes one slot. The result is copied out in
 * order of start time with the reasons attached.
 */
#include "services/recording/evidence_bundle/episode_selection.hpp"
#include <algorithm>
#include <ranges>
#include <set>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "services/recording/decision_context/evidence_values.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::string_view phases[] = {"early", "mid", "late"};

// type is only a view, so the episodes it was read from must outlive the candidate.
struct Candidate {
    std::string_view type;
    std::uint64_t start = 0, end = 0, score = 0;
    std::vector<std::string> reasons;

    // The two comparisons add up to an index into phases. The limits are 14 and 25 minutes in
    // milliseconds, and a start exactly on a limit belongs to the earlier phase: 840'000 gives 0,
    // "early"; 900'000 gives 1, "mid"; 1'600'000 gives 2, "late".
    std::string_view phase() const { return phases[(start > 840'000) + (start > 1'500'000)]; }
};

class EpisodeSelection {
public:
    explicit EpisodeSelection(const Json::Items& episodes) : episodes_(episodes) {
        // The latest end has to be known before any score is worked out, hence two passes over the
        // list.
        std::uint64_t latest = 0;
        for (const Json& episode : episodes) latest = std::max(latest, rounded_count(episode["end_game_time_ms"]));
        for (const Json& episode : episodes)
            candidates_.push_back({.type = trim(text_of(episode["episode_type"])),
                                   .start = rounded_count(episode["start_game_time_ms"]),
                                   .end = rounded_count(episode["end_game_time_ms"]),
                                   .score = episode_priority_score(episode, latest)});
    }

    Json::Items run() {
        constexpr std::pair<std::string_view, std::size_t> types[] = {
            {"resource_decision_sequence", 8}, {"teamfight_surface_sequence", 6}, {"scene_context_window", 8}};
        constexpr std::size_t most = 24;
        // The picks below dereference the result of max_element, which needs at least one
        // candidate.
        if (candidates_.empty()) return {};
        const Places all = by_priority([](const Candidate&) { return true; });
        select(last_of(places(), &Candidate::end), "latest_match_episode");
        // The quotas add up to 22, and the latest episode may be of another type, so at most 23
        // slots are taken here. The fill below therefore has room for at least one more, and a
        // list of 24 or fewer is selected whole.
        for (const auto& [type, quota] : types) select_type(type, quota);
        // Episodes already selected are passed over without using a slot, but they gain this
        // reason as well.
        for (const std::size_t place : all) {
            if (selected_.size() >= most) break;
            select(place, "global_priority_fill");
        }
        return chosen();
    }

private:
    using Places = std::vector<std::size_t>;

    Places places() const {
        Places all(candidates_.size());
        std::ranges::generate(all, [next = std::size_t(0)]() mutable { return next++; });
        return all;
    }

    // Highest score first; with equal scores the later end goes first, and after that the input
    // order stands.
    Places by_priority(auto belongs) const {
        Places found = places();
        std::erase_if(found, [&](std::size_t place) { return !belongs(candidates_[place]); });
        std::ranges::stable_sort(found, std::greater(), [&](std::size_t place) {
            return std::pair(candidates_[place].score, candidates_[place].end);
        });
        return found;
    }

    // The one with the most of something; among equals the last
    std::size_t last_of(const Places& among, std::uint64_t Candidate::*what) const {
        const auto rank = [&](std::size_t place) { return candidates_[place].*what; };
        // max_element returns the first of equals, so going backwards yields the last one in the
        // order given. In a list sorted by priority, that is the equal with the lowest priority.
        return *std::ranges::max_element(among | std::views::reverse, {}, rank);
    }

    void select(std::size_t place, std::string reason) {
        selected_.insert(place);
        auto& reasons = candidates_[place].reasons;
        if (std::ranges::find(reasons, reason) == reasons.end()) reasons.push_back(std::move(reason));
    }

    std::size_t selected_of(std::string_view type) const {
        return static_cast<std::size_t>(
            std::ranges::count_if(selected_, [&](std::size_t place) { return candidates_[place].type == type; }));
    }

    // The first three picks don't look at the quota; they may fall on the same episode and stay
    // below the smallest quota of 6. After them come the best of each phase and then the rest by
    // score, until the quota is full. Episodes selected earlier, such as the latest of the match,
    // count towards it.
    void select_type(std::string_view type, std::size_t quota) {
        const Places own = by_priority([&](const Candidate& candidate) { return candidate.type == type; });
        if (own.empty()) return;
        select(own.front(), "type_high_value");
        select(last_of(own, &Candidate::end), "type_latest");
        select(*std::ranges::min_element(own, {}, [&](std::size_t place) { return candidates_[place].start; }),
               "type_earliest_context");
        for (const std::string_view phase : phases) {
            if (selected_of(type) >= quota) break;
            Places in_phase = own;
            std::erase_if(in_phase, [&](std::size_t place) { return candidates_[place].phase() != phase; });
            if (!in_phase.empty())
                select(last_of(in_phase, &Candidate::score), fmt::format("phase_coverage_{}", phase));
        }
        for (const std::size_t place : own) {
            if (selected_of(type) >= quota) break;
            select(place, "type_priority_fill");
        }
    }

    Json::Items chosen() const {
        Places order(selected_.begin(), selected_.end());
        // The set yields places in ascending order and the sort is stable, so episodes with equal
        // start and type keep their input order.
        std::ranges::stable_sort(
            order, {}, [&](std::size_t place) { return std::pair(candidates_[place].start, candidates_[place].type); });
        Json::Items found;
        for (const std::size_t place : order) {
            const Candidate& candidate = candidates_[place];
            // A copy, so the caller's episodes stay as they were. An entry that isn't an object is
            // passed on without a selection note.
            Json episode = episodes_[place];
            if (episode.is_object())
                episode.set("selection", Json::object({{"policy", "decision_value_phase_type_coverage_v1"},
                                                       {"priority_score", candidate.score},
                                                       {"phase", candidate.phase()},
                                                       {"reasons", candidate.reasons}}));
            found.push_back(std::move(episode));
        }
        return found;
    }

    const Json::Items& episodes_;
    std::vector<Candidate> candidates_;
    std::set<std::size_t> selected_;
};

std::uint64_t value_of_type(std::string_view type) {
    if (type == "teamfight_surface_sequence") return 78;
    if (type == "scene_context_window") return 74;
    return type == "resource_decision_sequence" ? 70 : 55;
}

// Later decisions count for more, those of the very end most.
std::uint64_t recency(std::uint64_t end, std::uint64_t latest_end) {
    // Half of the latest end gives 6 and the latest end itself 12 + 12 = 24. The check for 0
    // avoids dividing by it, and min holds the first part at 12 if end lies beyond latest_end.
    constexpr std::uint64_t most = 12;
    if (latest_end == 0) return 0;
    const double part = static_cast<double>(end) / static_cast<double>(latest_end);
    return std::min(most, static_cast<std::uint64_t>(part * most)) + (end == latest_end ? most : 0);
}

}

std::uint64_t episode_priority_score(const Json& episode, std::uint64_t latest_end_ms) {
    const Json* arrival = episode.find("observed_arrival_order");
    const bool is_known = arrival && trim(text_of((*arrival)["order"])) != "unknown";
    const double source = std::clamp(json_f64_or_text(episode["source_score"]).value_or(0), 0.0, 1.0);
    const std::uint64_t rank = rounded_count(episode["source_rank"]);
    // Each part is capped, so a long list of references can't outweigh everything else. Rank 1
    // adds 8, rank 8 adds 1, and 0 or anything from 9 up adds nothing. A teamfight with 3
    // references, 2 transitions, a context, focus, source score 0.5 and rank 1 that ends last gets
    // 78 + 3 + 2 + 10 + 8 + 6 + 8 + 24 = 139.
    return value_of_type(trim(text_of(episode["episode_type"]))) +
           std::min<std::uint64_t>(episode["evidence_refs"].items().size(), 12) +
           std::min<std::uint64_t>(episode["state_transitions"].items().size(), 10) +
           (episode["decision_context_ref"].is_null() ? 0 : 10) + (is_known ? 6 : 0) +
           (episode["focus_involved"].as_bool() == true ? 8 : 0) + rounded_u64(source * 12) +
           (rank >= 1 && rank <= 9 ? 9 - rank : 0) + recency(rounded_count(episode["end_game_time_ms"]), latest_end_ms);
}

Json::Items select_evidence_episodes(const Json::Items& episodes) { return EpisodeSelection(episodes).run(); }

}
