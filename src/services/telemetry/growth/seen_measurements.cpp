/*
 * Turns live samples and match events into measurements: the minion count at ten minutes, the
 * jungler's level, items and steals, and how the player bought, saved and prepared. Contradictory
 * minion counts or objective kills yield no value instead of a guess. The purchase part collects
 * the player's lasting purchases once, and its measurements then read that list. Results go into
 * the shared `Measurements`, as a value or as missing with a reason.
 */
#include <algorithm>
#include <cmath>
#include "base/game/match_fields.hpp"
#include "services/telemetry/growth/measuring.hpp"

// What only the player's own game told while the match was played
namespace tarnivel::telemetry {

namespace {

using enum MatchRole;

struct SeenMinions {
    std::int64_t at_ms = 0, count = 0;
};

// In the order of time; none where two moments contradict each other.
std::optional<std::vector<SeenMinions>> minions_seen(const MatchFacts& match, std::size_t place) {
    // Ninety seconds on either side of ten minutes, that is 8:30 to 11:30, bounds included.
    constexpr std::int64_t from_ms = 510'000, until_ms = 690'000;
    std::vector<SeenMinions> seen;
    for (const LiveSample& sample : match.samples) {
        const auto minions = sample.minions.find(place);
        if (sample.at_ms < from_ms || sample.at_ms > until_ms || minions == sample.minions.end()) continue;
        // A count can't fall, nor have two values at one moment, so either spoils the whole
        // series. The same count at the same moment is let through.
        if (!seen.empty() && (minions->second < seen.back().count ||
                              (sample.at_ms == seen.back().at_ms && minions->second != seen.back().count)))
            return {};
        seen.push_back({sample.at_ms, minions->second});
    }
    return seen;
}

std::set<ObjectiveKill> objectives_seen(const MatchFacts& match) {
    std::set<ObjectiveKill> seen;
    for (const LiveSample& sample : match.samples) seen.insert(sample.objectives.begin(), sample.objectives.end());
    return seen;
}

}

std::optional<double> minions_seen_at_ten(const MatchFacts& match, std::int64_t participant) {
    // The gap is tested with less than, so 8000 ms still counts as close.
    constexpr std::int64_t ten_ms = 600'000, close_ms = 8001;
    const auto place = match.who.live_places.find(participant);
    if (place == match.who.live_places.end()) return {};
    const auto seen = minions_seen(match, place->second);
    if (!seen) return {};
    // The count only tells something at the moment in which it grows.
    struct Step {
        SeenMinions at;
        bool is_close = false;
    };
    // `before` ends as the last growth up to ten minutes, as later ones replace it, and `after`
    // stays at the first growth beyond.
    std::optional<Step> before, after;
    for (std::size_t i = 1; i < seen->size(); ++i) {
        const SeenMinions &last = (*seen)[i - 1], &next = (*seen)[i];
        if (next.count == last.count) continue;
        const Step step{next, next.at_ms - last.at_ms < close_ms};
        if (next.at_ms <= ten_ms)
            before = step;
        else if (!after)
            after = step;
    }
    // A step after a long gap between samples may have come at any time within it, so it can't fix
    // a moment.
    if (!before || !after || !before->is_close || !after->is_close) return {};
    const auto& [from_ms, from] = before->at;
    const auto& [to_ms, to] = after->at;
    // A straight line between the two steps: 70 minions at 590,000 ms and 76 at 610,000 ms give 70
    // + 10,000 * 6 / 20,000 = 73. The divisor is above zero, since one step lies at or before ten
    // minutes and the other after it.
    return static_cast<double>(from) +
           static_cast<double>((ten_ms - from_ms) * (to - from)) / static_cast<double>(to_ms - from_ms);
}

void measure_seen_jungler(const MatchFacts& match, Measurements& out) {
    constexpr std::int64_t clear_ms = 210'000, close_ms = 5000;
    if (match.role != jungle) return;
    const auto off = [&](const LiveSample& sample) { return std::abs(sample.at_ms - clear_ms); };
    // Of two samples equally far from 3:30 the first in the list is taken.
    const auto nearest = std::ranges::min_element(match.samples, {}, off);
    if (nearest != match.samples.end() && off(*nearest) <= close_ms) {
        const auto tell = [&](const char* item, Json value) {
            out.add(item, {.value = std::move(value), .at_ms = nearest->at_ms, .source = Measurements::seen});
        };
        tell("clear_level", nearest->level);
        tell("clear_items", nearest->items.size());
    }
    int balance = 0;
    std::size_t steals = 0;
    for (const ObjectiveKill& kill : objectives_seen(match)) {
        if (!kill.stolen || kill.team <= 0) continue;
        ++steals;
        balance += kill.team == match.own_team ? 1 : -1;
    }
    // Two steals by the own team and one by the other give the value 1 with a count of 3. Without
    // steals it's 0 with a count of 0.
    out.add("smite_steal", {.value = balance, .count = steals, .source = Measurements::seen});
}

namespace {

struct Purchase {
    std::int64_t at_ms = 0, item = 0;
};

// Holds references to the match and the prices, so both must outlive it. `bought_` keeps the order
// of the match events, and `next_cost` takes the first later purchase from it, so the events have
// to be in order of time.
class Purchases {
public:
    Purchases(const MatchFacts& match, const Json& prices) : match_(match), prices_(prices) {
        for (const MatchEvent& event : match.events) {
            const auto item = json_integer(event.told["itemId"]);
            if (is_own(event, "ITEM_PURCHASED") && item && entry(*item)[1] == 1 && !is_undone(event.at_ms, *item))
                bought_.push_back({event.at_ms, *item});
        }
    }

    void measure(Measurements& out) const {
        measure_big_item(out);
        measure_spending(out);
        measure_preparation(out);
    }

private:
    // Rows are found by the item's number as text. In a row, place 0 is read as the cost, 1 as a
    // flag and 2 as the list of parts.
    const Json& entry(std::int64_t item) const { return prices_[std::to_string(item)]; }
    bool is_own(const MatchEvent& event, std::string_view type) const {
        return event.is(type) && json_integer(event.told["participantId"]) == match_.own_id;
    }
    bool is_undone(std::int64_t at_ms, std::int64_t item) const {
        // A purchase at 300,000 ms is void with an undo up to 310,000 ms, and stands if the undo
        // comes later.
        constexpr std::int64_t within_ms = 10'000;
        return std::ranges::any_of(match_.events, [&](const MatchEvent& event) {
            return is_own(event, "ITEM_UNDO") && json_integer(event.told["beforeId"]) == item && event.at_ms >= at_ms &&
                   event.at_ms <= at_ms + within_ms;
        });
    }
    bool is_big(std::int64_t item) const {
        constexpr std::int64_t big_cost = 2300;
        const Json& known = entry(item);
        return known[1] == 1 && json_integer(known[0]).value_or(0) >= big_cost && !known[2].empty();
    }

    // What the player saved for: the cheapest part that he didn't have yet of what he bought next
    std::optional<std::int64_t> next_cost(const LiveSample& sample) const {
        // Strictly later, so a purchase at the sample's own moment counts as made.
        const auto next =
            std::ranges::find_if(bought_, [&](const Purchase& each) { return each.at_ms > sample.at_ms; });
        if (next == bought_.end()) return {};
        // A multiset, because an item may need the same part twice: holding one of two equal parts
        // leaves the other to be paid for. Erasing by iterator takes away a single copy, where
        // erasing by value would take them all.
        std::multiset<std::int64_t> held(sample.items.begin(), sample.items.end());
        std::optional<std::int64_t> cheapest;
        for (const Json& part : entry(next->item)[2].items()) {
            const auto id = json_integer(part);
            if (!id) continue;
            if (const auto own = held.find(*id); own != held.end()) {
                held.erase(own);
                continue;
            }
            const auto cost = json_integer(entry(*id)[0]);
            // With one price unknown, nobody can say which part is the cheapest.
            if (!cost) return {};
            cheapest = std::min(cheapest.value_or(*cost), *cost);
        }
        // When no part is left to buy, the item's own price counts.
        return cheapest ? cheapest : json_integer(entry(next->item)[0]);
    }

    void measure_big_item(Measurements& out) const {
        if (match_.role != adc) return;
        // The first big item in the list ends the search, told in minutes: 1,500,000 ms gives 25.
        for (const Purchase& each : bought_)
            if (each.at_ms > 0 && each.at_ms <= match_.duration_ms && is_big(each.item))
                return out.add("big_item", {.value = static_cast<double>(each.at_ms) / 60'000, .at_ms = each.at_ms});
        if (match_.events.empty()) return out.missing("big_item", NotMeasured::no_frame);
        constexpr std::int64_t latest_end_ms = 7'200'000;
        std::int64_t end_ms = 0;
        for (const MatchEvent& event : match_.events)
            if (event.is("GAME_END")) end_ms = event.at_ms;
        // A big item in a slot at the end contradicts the events, which showed no purchase of one,
        // so nothing can be told then.
        const bool has_one = std::ranges::any_of(std::initializer_list<int>{0, 1, 2, 3, 4, 5}, [&](int slot) {
            const auto item = json_integer(match_.stats[fmt::format("item{}", slot)]);
            return item && is_big(*item);
        });
        const bool has_bought = std::ranges::any_of(match_.events, [&](const MatchEvent& event) {
            return is_own(event, "ITEM_PURCHASED") && json_integer(event.told["itemId"]).value_or(0) > 0 &&
                   event.at_ms <= end_ms;
        });
        if (end_ms < 1 || end_ms > latest_end_ms || has_one || !has_bought)
            return out.missing("big_item", NotMeasured::no_prices);
        // `extra` marks the value 0 as no big item until the end, not as one at minute 0.
        out.add("big_item", {.value = 0, .extra = 1, .at_ms = end_ms});
    }

    // The moments after a visit to the shop
    std::vector<const LiveSample*> visits() const {
        constexpr std::int64_t gap_ms = 8000, settled_ms = 9999;
        constexpr double least_spent = 50;
        std::vector<const LiveSample*> found;
        const LiveSample* pending = nullptr;
        for (std::size_t i = 1; i < match_.samples.size(); ++i) {
            const LiveSample &before = match_.samples[i - 1], &now = match_.samples[i];
            // What happened in a long gap is unknown, so a visit that still waits to settle is
            // given up.
            if (now.at_ms - before.at_ms > gap_ms) {
                pending = nullptr;
                continue;
            }
            // Runs before the current pair is looked at, so a purchase now can't push aside a
            // visit that has already settled.
            if (pending && now.at_ms - pending->at_ms > settled_ms) found.push_back(std::exchange(pending, nullptr));
            const std::multiset<std::int64_t> had(before.items.begin(), before.items.end()),
                has(now.items.begin(), now.items.end());
            // Gold must fall and something new be held; after a mere sale the items are a subset,
            // for which `includes` is true. It needs sorted ranges, as multisets are. A further
            // purchase before the visit has settled replaces it, so purchases at 100 s and 104 s
            // are one visit, told as of 104 s.
            if (before.gold && now.gold && *before.gold - *now.gold >= least_spent && !std::ranges::includes(had, has))
                pending = &now;
        }
        return found;
    }

    void measure_spending(Measurements& out) const {
        constexpr double much = 1200;
        std::size_t known = 0;
        int left = 0, much_left = 0;
        for (const LiveSample* visit : visits()) {
            const auto cost = next_cost(*visit);
            if (!visit->gold || !cost) continue;
            ++known;
            // With 1300 gold left and a next part at 900 both counters grow; with the part at 1400
            // neither does.
            const bool could_buy = *visit->gold >= static_cast<double>(*cost);
            left += could_buy;
            much_left += could_buy && *visit->gold >= much;
        }
        if (!known) return out.missing("spend", NotMeasured::no_prices);
        out.add("spend", {.value = left, .count = known, .extra = much_left, .source = Measurements::seen});
    }

    // When objectives came, by one source; none where it contradicts the rules of the game.
    std::optional<std::set<std::int64_t>> spawns_after(const auto& kills) const {
        ObjectiveTimers timers;
        std::set<std::int64_t> spawns;
        const auto keep = [&] {
            for (const auto& next : timers.next)
                if (next) spawns.insert(*next);
        };
        keep();
        for (const ObjectiveKill& kill : kills) {
            if (!timers.take(kill)) return {};
            keep();
        }
        return spawns;
    }

    std::vector<ObjectiveKill> official_objectives() const {
        std::vector<ObjectiveKill> kills;
        for (const MatchEvent& event : match_.events)
            if (event.is("ELITE_MONSTER_KILL") && event.objective() != Objective::none)
                kills.push_back({event.at_ms, event.objective(), match_.killing_team(event).value_or(0)});
        return kills;
    }

    void measure_preparation(Measurements& out) const {
        constexpr std::int64_t first_ms = 120'000, last_ms = 10'000, from_ms = 65'000, until_ms = 60'000;
        constexpr double healthy = 0.65, worth_a_visit = 1500;
        const auto samples = match_.samples;
        // Samples must begin within two minutes and reach into the last ten seconds, else a kill
        // may have gone unseen and the times derived from the kills would be off.
        const bool saw_all = !samples.empty() && samples.front().at_ms <= first_ms &&
                             samples.back().at_ms + last_ms >= match_.duration_ms;
        // The official kills just have to obey the rules; the times themselves come from what was
        // seen.
        const auto spawns =
            saw_all && spawns_after(official_objectives()) ? spawns_after(objectives_seen(match_)) : std::nullopt;
        std::size_t known = 0;
        int ready = 0, with_gold = 0;
        for (const std::int64_t spawn : spawns.value_or(std::set<std::int64_t>())) {
            const LiveSample* sample = nullptr;
            // The last sample from 65 to 60 seconds ahead wins: for a spawn at 300,000 ms, one
            // between 235,000 and 240,000.
            for (const LiveSample& each : samples)
                if (each.at_ms >= spawn - from_ms && each.at_ms <= spawn - until_ms) sample = &each;
            // `is_dead` is tested here for being known, not for its value, which counts below.
            if (spawn >= match_.duration_ms || !sample || !sample->is_dead || !sample->gold || !sample->health)
                continue;
            const auto cost = next_cost(*sample);
            if (!cost) continue;
            ++known;
            const double price = static_cast<double>(*cost);
            // Ready means healthy, alive and short of gold for the next part, such as 800 gold
            // with a part at 1100. With 1600 gold it counts under `with_gold` instead.
            ready += *sample->health >= healthy && !*sample->is_dead && price > *sample->gold;
            with_gold += *sample->gold >= worth_a_visit && *sample->gold >= price;
        }
        if (!known) return out.missing("prepare", NotMeasured::no_prices);
        out.add("prepare", {.value = ready, .count = known, .extra = with_gold, .source = Measurements::seen});
    }

    const MatchFacts& match_;
    const Json& prices_;
    std::vector<Purchase> bought_;
};

}

void measure_purchases(const MatchFacts& match, const Json& item_prices, Measurements& out) {
    if (item_prices.is_object()) return Purchases(match, item_prices).measure(out);
    for (const char* item : {"spend", "prepare", "big_item"}) out.missing(item, NotMeasured::no_prices);
}

}
