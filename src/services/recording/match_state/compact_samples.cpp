/*
 * Shrinks a block of match samples until it keeps within a limit on their number and one on its
 * size in bytes. The samples are thinned by growing strides, then cut down to their middle, and at
 * last reduced to a single one or none. Each attempt is encoded anew from the untouched samples,
 * and the encoded text is what gets measured. In the encoding a sample lists all players or only
 * what changed since the one before, so each sample must be read after its predecessor.
 */
#include "services/recording/match_state/compact_samples.hpp"
#include <algorithm>
#include <map>
#include <optional>
#include <vector>
#include "base/core/env_flags.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/json_size.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::int64_t longest_step_ms = 6000;  // between samples that follow each other
constexpr std::string_view from_payload = "existing_payload_budget", from_projection = "projection_size_budget";

// A sample that stays, with the one before it among those that stay
struct Kept {
    // Points into the samples that the projection holds, and is valid only as long as they are.
    const Json* sample = nullptr;
    Json previous;  // its reference

    std::int64_t time() const { return (*sample)["time_ms"].as_i64().value_or(0); }
    const Json& reference() const { return (*sample)["sample_ref"]; }
};
using KeptSamples = std::vector<Kept>;

// A step of 0 or backwards is none, so samples with equal times are never linked.
bool is_step(std::int64_t ms) { return ms >= 1 && ms <= longest_step_ms; }

// The later one must name the earlier as its predecessor, lie in the same segment and follow
// within the longest step. Thinning rewrites the predecessor, so that samples left standing can
// still be linked.
bool is_linked(const Kept& earlier, const Kept& later) {
    return later.previous == earlier.reference() && (*earlier.sample)["segment"] == (*later.sample)["segment"] &&
           is_step(later.time() - earlier.time());
}

// Counts only linked neighbours, so breaks don't stretch the result. Steps of 1000, 2000 and 4000
// give 2000; 1000 and 2000 give 1500. Null when nothing is linked.
Json median_step(const KeptSamples& samples) {
    std::vector<std::int64_t> steps;
    for (std::size_t i = 1; i < samples.size(); ++i)
        if (is_linked(samples[i - 1], samples[i])) steps.push_back(samples[i].time() - samples[i - 1].time());
    if (steps.empty()) return {};
    std::ranges::sort(steps);
    const std::size_t middle = steps.size() / 2;
    if (steps.size() % 2) return steps[middle];
    return static_cast<double>(steps[middle - 1] + steps[middle]) * 0.5;
}

using Players = std::map<std::int64_t, const Json*>;

// Borrows the players from the sample. If two share an id, the later one stands.
Players players_of(const Json& sample) {
    Players players;
    for (const Json& player : sample["players"].items())
        players[player["participant_id"].as_i64().value_or(0)] = &player;
    return players;
}

// Compares the ids alone, not what is told of the players.
bool are_the_same(const Players& a, const Players& b) {
    return std::ranges::equal(a, b, {}, &Players::value_type::first, &Players::value_type::first);
}

// A player whose is_dead is missing isn't counted as alive.
bool is_alive(const Json& player) { return player["is_dead"].as_bool() == false; }

// Writes one sample after the other, each against the one before.
class CompactEncoder {
public:
    // `before` must be the sample of the previous call, because before_ still holds its players.
    Json encode(const Kept& kept, const Kept* before) {
        Json compact = Json::object();
        for (const auto& [key, value] : kept.sample->members())
            if (key != "players") compact.set(key, value);
        compact.set("previous_sample_ref", kept.previous);

        Players players = players_of(*kept.sample);
        constexpr std::int64_t whole_every_ms = 30'000;
        // Changes are only written within the same 30 seconds of match time. From 24000 to 29000
        // they suffice; from 29000 to 31000 a new window begins and all players are written, so a
        // reader never has to go back further than its start.
        const bool is_change = before && is_linked(*before, kept) &&
                               before->time() / whole_every_ms == kept.time() / whole_every_ms &&
                               are_the_same(before_, players);
        if (is_change)
            add_changes(players, kept.time(), compact);
        else
            add_whole(players, (*kept.sample)["players"], compact);
        before_ = std::move(players);
        return compact;
    }

private:
    void add_whole(const Players& players, const Json& all, Json& compact) {
        // A whole sample tells every timer again, so what was remembered from earlier ones no
        // longer counts.
        timers_.clear();
        for (const auto& [id, player] : players)
            if (is_alive(*player)) timers_[id] = &(*player)["respawn_timer_s"];
        compact.set("players", all);
        compact.set("players_full", true);
    }

    void add_changes(const Players& players, std::int64_t time, Json& compact) {
        constexpr std::int64_t early_until_ms = 240'000;
        Json changes = Json::array(), creeps = Json::array();
        for (const auto& [id, player] : players) {
            if (Json change = change_of(id, *player); !change.is_null()) changes.push(std::move(change));
            if (const auto score = (*player)["creep_score"].as_i64()) creeps.push(Json::array({id, *score}));
        }
        compact.set("players", std::move(changes));
        // Up to and including 240000 ms the scores of all players are written, changed or not, as
        // pairs of id and score.
        if (time <= early_until_ms && !std::as_const(creeps).empty())
            compact.set("early_creep_scores", std::move(creeps));
    }

    Json change_of(std::int64_t id, const Json& player) {
        Json change = Json::object();
        // The id is sure to be there, since changes are only written when both samples have the
        // same players.
        const Json& earlier = *before_.at(id);
        for (const char* key : {"is_dead", "level", "items"})
            if (player[key] != earlier[key]) change.set(key, player[key]);
        const Json& timer = player["respawn_timer_s"];
        const auto known = timers_.find(id);
        // A living player's timer is left out if it equals the one last told while alive, even
        // across a death in between: 10 alive, 8 dead, then 10 alive again needs no mention. A
        // dead player's timer is always written.
        const bool is_known = is_alive(player) && known != timers_.end() && *known->second == timer;
        if (!is_known) change.set("respawn_timer_s", timer);
        if (is_alive(player)) timers_[id] = &timer;
        if (std::as_const(change).empty()) return {};
        // Added only after the check for emptiness, or every player would seem changed.
        change.set("participant_id", id);
        return change;
    }

    Players before_;
    std::map<std::int64_t, const Json*> timers_;  // of the living, as they were last told
};

// Every `stride`-th sample, the ends of unbroken stretches, and what would leave too long a gap
KeptSamples thinned(const KeptSamples& samples, std::size_t stride) {
    if (samples.empty()) return {};
    // Numbers the unbroken stretches: if of four samples only the second and third aren't linked,
    // they get 0, 0, 1, 1.
    std::vector<std::size_t> runs = {0};
    for (std::size_t i = 1; i < samples.size(); ++i)
        runs.push_back(runs.back() + !is_linked(samples[i - 1], samples[i]));

    KeptSamples kept = {{samples[0].sample, {}}};
    std::size_t last = 0;
    for (std::size_t i = 1; i < samples.size(); ++i) {
        // The last sample is tested first, which keeps i + 1 within range for the rest. The gap is
        // measured to the next sample: at 2500 ms apart and a stride of 4, the one at 5000 stays
        // because 7500 would be too far from 0.
        const bool stays = i + 1 == samples.size() || i - last >= stride || runs[i] != runs[i - 1] ||
                           runs[i + 1] != runs[i] || samples[i + 1].time() - samples[last].time() > longest_step_ms;
        if (!stays) continue;
        // The sample now refers to the last one kept, not to one that was dropped. Across a break
        // or too long a step it refers to none.
        const bool follows = runs[i] == runs[last] && is_step(samples[i].time() - samples[last].time());
        kept.push_back({samples[i].sample, follows ? samples[last].reference() : Json()});
        last = i;
    }
    return kept;
}

// Holds the samples and the rest of the block apart, so that each attempt can join a selection of
// them with a fresh copy of the rest.
class Projection {
public:
    Projection(Json block, const SampleLimits& limits)
        : limits_(limits), samples_(block.member("samples").take_items()) {
        own_reason_ = text_of(std::as_const(block)["omission_reason"]);
        rejected_ = std::as_const(block)["rejected_samples"].as_u64().value_or(0);
        block.set("schema_version", "match_state_samples_v2");
        rest_ = std::move(block);
    }

    Json run() {
        KeptSamples all;
        for (const Json& sample : samples_) all.push_back({&sample, sample["previous_sample_ref"]});
        KeptSamples kept;
        if (auto fitting = fewer_and_fewer(all, kept)) return *std::move(fitting);
        if (auto fitting = from_the_middle(std::move(kept))) return *std::move(fitting);
        // An empty block without samples keeps the reason it came with. If samples had to go, the
        // limit's reason is given.
        Json nothing = encode({}, samples_.empty() ? own_reason_ : limits_.reason);
        // This block is returned even though it is over the limit, so a caller can't take the size
        // for granted.
        if (size_of(nothing) > limits_.most_bytes) return nothing;  // then no sample fits either
        // Samples differ in size, so each is tried in turn and the first that fits is taken.
        for (const Kept& one : all)
            if (Json single = encode({{one.sample, {}}}, limits_.reason); fits(single, 1)) return single;
        return nothing;
    }

private:
    Json encode(const KeptSamples& kept, std::string_view reason) const {
        CompactEncoder encoder;
        Json samples = Json::array();
        for (std::size_t i = 0; i < kept.size(); ++i) samples.push(encoder.encode(kept[i], i ? &kept[i - 1] : nullptr));
        // Rejected samples aren't counted as thinned: of 100 records with 5 rejected and 40 kept,
        // 55 were thinned. More known than recorded gives 0, not an underflow.
        const std::uint64_t known = kept.size() + rejected_;
        Json block = rest_;
        block.set("samples", std::move(samples));
        block.set("available", !kept.empty());
        block.set("omission_reason", reason.empty() ? Json() : Json(reason));
        block.set("thinning", Json::object({{"original_samples", limits_.records},
                                            {"retained_samples", kept.size()},
                                            {"thinned_samples", limits_.records > known ? limits_.records - known : 0},
                                            {"median_interval_ms", median_step(kept)}}));
        return block;
    }

    static std::size_t size_of(const Json& block) { return json_text_size(block); }
    bool fits(const Json& block, std::size_t samples) const {
        return samples <= limits_.most_samples && size_of(block) <= limits_.most_bytes;
    }

    // Returns the first selection that fits. If none does, `kept` is left with the last one tried,
    // from which the middle is then cut.
    std::optional<Json> fewer_and_fewer(const KeptSamples& all, KeptSamples& kept) {
        bool is_over_budget = false;
        // The last stride is as long as the whole list, so only the ends of stretches and the
        // samples that bridge long gaps remain.
        for (const std::size_t stride :
             {std::size_t(1), std::size_t(2), std::size_t(3), std::max(all.size(), std::size_t(1))}) {
            const std::size_t before = kept.size();
            kept = stride == 1 ? all : thinned(all, stride);
            // The limit's reason is given only once an attempt was too large in bytes. Thinning
            // for the number of samples alone leaves the block's own reason.
            Json block = encode(kept, is_over_budget ? limits_.reason : own_reason_);
            const std::size_t size = size_of(block);
            // Measured on the unthinned block only. The changed reason stays for all later
            // attempts.
            if (stride == 1 && limits_.reason == from_payload && size > postgame_payload_byte_budget())
                limits_.reason = from_projection;
            if (kept.size() <= limits_.most_samples && size <= limits_.most_bytes) return block;
            // If this stride left as many samples as the one before, the search ends here.
            if (stride != 1 && kept.size() == before) break;
            is_over_budget |= size > limits_.most_bytes;
        }
        return {};
    }

    std::optional<Json> from_the_middle(KeptSamples kept) const {
        while (kept.size() >= 2) {
            // Takes the middle half: of 10 samples those at 2 to 6, of these 5 the second and
            // third, then one.
            const std::size_t half = kept.size() / 2, first = (kept.size() - half) / 2;
            kept = KeptSamples(kept.begin() + static_cast<std::ptrdiff_t>(first),
                               kept.begin() + static_cast<std::ptrdiff_t>(first + half));
            // Its predecessor has been cut away, so it mustn't refer to it any more.
            kept.front().previous = {};
            if (Json block = encode(kept, limits_.reason); fits(block, kept.size())) return block;
        }
        return {};
    }

    SampleLimits limits_;
    // The kept samples and the encoder point into this list, so it must not change while the
    // projection runs.
    const Json::Items samples_;
    Json rest_;  // of the block, without its samples
    std::string own_reason_;
    std::uint64_t rejected_ = 0;
};

}

Json project_match_state_samples(Json block, SampleLimits limits) { return Projection(std::move(block), limits).run(); }

std::size_t postgame_payload_byte_budget() { return most_upload_bytes(); }

}
