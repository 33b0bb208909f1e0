/*
 * Notices brief moments worth pointing out: minions moving along a lane, the player leaving his
 * base, the opponent holding a new item, an ally being ganked. The first three need a memory:
 * note_teaching_moments compares the present with TeachingMemory and writes the results as
 * readings, which the functions in holds later turn into answers. It therefore has to run before
 * them, and regularly, since a gap of more than five seconds breaks the comparison for the base
 * and the items. ally_ganked keeps no memory and works from the match's events.
 */
#include "coach/reminders/conditions/teaching_moments.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/condition_kinds.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/context/runtime_mechanics.hpp"
#include "coach/reminders/conditions/buildings.hpp"
#include "coach/reminders/conditions/positions.hpp"
#include "coach/reminders/conditions/rule_players.hpp"
#include "coach/reminders/conditions/state_conditions.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"

namespace tarnivel::coach {

namespace {

constexpr double longest_gap = 5;  // seconds between two passes that belong together

// The end is left out: with since at 100 and a length of 15, 114.9 is within and 115 is not. A
// since that lies ahead of now, as after the clock has gone back, isn't within either.
bool is_within(double since, double now, double length) { return now >= since && now - since < length; }

// Which way the minions have moved over the last half minute: "toward_them", "toward_us" or "steady"
class WaveMovement {
public:
    // Made anew for each lane and call; the samples belong to TeachingMemory and only they last
    // between calls.
    WaveMovement(std::deque<TeachingMemory::WaveSample>& samples, std::uint64_t now_ms)
        : samples_(samples), now_(now_ms) {}

    Json follow(const Json& wave) {
        // The newest sample may be 6 seconds old and is compared with one up to 30 seconds older,
        // so samples are needed for 36 seconds; 40 covers that.
        constexpr std::uint64_t kept_ms = 40'000;
        if (const auto sample = sample_of(wave)) add(*sample);
        while (!samples_.empty() && samples_.front().at_ms + kept_ms < now_) samples_.pop_front();
        return direction();
    }

private:
    std::optional<TeachingMemory::WaveSample> sample_of(const Json& wave) const {
        const auto age = wave["ageMs"].as_u64();
        const auto meet = wave["meet"].as_f64();
        // Only a fresh sighting with both fronts seen makes a sample. An age above now_ would wrap
        // in the subtraction below, and the negated range also turns away a NaN.
        if (!age || *age > fresh_ms || *age > now_ || wave["bothFronts"].as_bool() != true ||
            text_of(wave["source"]) != "dots" || !one_of(wave["push"], {"enemy", "ally", "even"}) || !meet ||
            !(*meet >= 0 && *meet <= 1))
            return {};
        // Stamped with the time of the sighting, not of this pass: an age of 2000 at 100000 gives
        // 98000.
        return TeachingMemory::WaveSample{now_ - *age, *meet};
    }

    void add(const TeachingMemory::WaveSample& sample) {
        // A time before the last sample means the clock has started over, so the old samples no
        // longer compare.
        if (!samples_.empty() && sample.at_ms < samples_.back().at_ms) samples_.clear();
        // The same sighting can be read in several passes; an equal time adds nothing. This also
        // keeps the samples in order of time, on which dropping from the front relies.
        if (samples_.empty() || sample.at_ms > samples_.back().at_ms) samples_.push_back(sample);
    }

    Json direction() const {
        constexpr std::int64_t compared_ms = 25'000, tolerance_ms = 5000;
        // A share of the lane's length, as meet runs from 0 to 1.
        constexpr double clearly = 0.08;
        // Old samples may still be kept after sightings have stopped, but they no longer say what
        // the minions do now.
        if (samples_.empty() || samples_.back().at_ms + fresh_ms < now_) return {};
        const auto newest = samples_.back();
        auto off = [&](const TeachingMemory::WaveSample& sample) {
            // Tells how far a sample is from being 25 seconds older than the newest. The
            // difference is made signed first, as subtracting the 25 seconds from an unsigned one
            // could wrap.
            return std::abs(static_cast<std::int64_t>(newest.at_ms - sample.at_ms) - compared_ms);
        };
        const auto before = std::ranges::min_element(samples_, {}, off);
        // A sample 22 seconds older is off by 3000 and will do, one 31 seconds older is off by
        // 6000 and won't. A lone sample is compared with itself, is off by 25000 and gives no
        // direction.
        if (off(*before) > tolerance_ms) return {};
        const double moved = newest.meet - before->meet;
        // From 0.45 to 0.55 is "toward_them", from 0.50 to 0.45 still "steady".
        return moved >= clearly ? "toward_them" : moved <= -clearly ? "toward_us" : "steady";
    }

    static constexpr std::uint64_t fresh_ms = 6000;
    std::deque<TeachingMemory::WaveSample>& samples_;
    const std::uint64_t now_;
};

// True for a while after the player has left his base; null while nobody knows where he is.
Json left_home(TeachingMemory& memory, const ConditionContext& context) {
    constexpr double told_for = 15;
    const double now = context.player.game_time;
    auto at = map_point_of(context.reading("selfCurrentPosition"));
    // The observed position only stands in when the current one gives no point.
    if (!at) at = map_point_of(context.reading("selfObservedPosition"));
    // Unless he is known to be alive and somewhere, the chain is cut, so that an old place isn't
    // compared with the one where he turns up next.
    if (context.player.me.dead != false || !at) {
        memory.home.reset();
        memory.left_home_at.reset();
        return {};
    }
    const bool is_inside = in_team_base_area(context.player.team, *at);
    // The last sighting must be at most five seconds back and not ahead of now; otherwise he may
    // have come and gone in between.
    const bool follows = memory.home && now >= memory.home->seen_at && now - memory.home->seen_at <= longest_gap;
    // Being inside or a broken chain clears the time, the step from inside to outside sets it, and
    // staying outside leaves it as it is. Inside at 100 and outside at 102 gives true until just
    // before 117.
    if (is_inside || !follows)
        memory.left_home_at.reset();
    else if (memory.home->is_inside)
        memory.left_home_at = now;
    // Stored only after the comparison above, which needs the previous place.
    memory.home = TeachingMemory::Home{is_inside, now};
    return memory.left_home_at && is_within(*memory.left_home_at, now, told_for);
}

// The game's own price of an item is what its last step costs.
std::int64_t whole_price(const LiveItem& item) {
    // The price must be known even when the catalogue has the item, because the fallback is worked
    // out in either case. opponent_inventory checks it beforehand.
    return item_catalogue_entry(item.id)["totalGold"].as_i64().value_or(static_cast<std::int64_t>(*item.price));
}

// Ornn makes his items himself, so they say nothing of a visit to the shop.
bool is_followed(const LivePlayer& opponent) {
    const auto& scores = opponent.scores;
    // One sign of play is enough: a level above 1, a creep, a kill or an assist. Until then he
    // isn't followed, so what he buys at the very start isn't taken for news.
    const bool has_played = opponent.level.value_or(0) > 1 || scores.creeps.value_or(0) > 0 ||
                            scores.kills.value_or(0) > 0 || scores.assists.value_or(0) > 0;
    return opponent.dead == false && !opponent.is_champion("ornn") && has_played;
}

// Lists the opponent's lasting items by id, or gives nothing if a part of the picture is missing.
// Nothing breaks the chain of comparisons in opponent_has_new_item.
std::optional<TeachingMemory::Inventory> opponent_inventory(const ConditionContext& context) {
    const LivePlayer* opponent = context.pass.match.enemy_in(context.pass.role);
    if (!opponent || !is_followed(*opponent) || !opponent->items || opponent->id.empty()) return {};
    TeachingMemory::Inventory inventory{.owner = opponent->id, .seen_at = context.player.game_time};
    for (const LiveItem& item : *opponent->items) {
        // Skipping an item of unknown kind or price would make it look new once it becomes known,
        // so the whole inventory is given up.
        if (!item.is_consumable) return {};
        if (*item.is_consumable) continue;
        if (!item.price) return {};
        if (*item.price == 0) continue;
        const auto id = static_cast<std::int64_t>(item.id);
        // Looking up a new id creates an entry with count 0, which marks it as not yet filled. The
        // same item in two slots then adds up to one entry with count 2.
        TeachingMemory::Item& known = inventory.items[id];
        if (known.count == 0) known = {id, whole_price(item), 0, std::string(trim(item.name))};
        known.count += item.count;
    }
    return inventory;
}

// Some only grow out of others: nobody brings them from the shop.
bool is_bought(const TeachingMemory::Item& item) {
    const auto id = static_cast<std::uint64_t>(item.id);
    // Unfinished items pass as they are; finished ones only if they are among the announced.
    return is_announced_item(id) || !is_finished_item(id);
}

// The dearest of what he has more of than before
std::optional<TeachingMemory::Item> newest_item(const TeachingMemory::Inventory& before,
                                                const TeachingMemory::Inventory& now) {
    std::optional<TeachingMemory::Item> found;
    for (const auto& [id, item] : now.items) {
        const auto old = before.items.find(id);
        // A second copy counts as new too, as when the count goes from 1 to 2.
        const bool is_new = old == before.items.end() || item.count > old->second.count;
        // With new items at 1100 and 3000 the second is told. At equal prices the later one in the
        // map wins, which is the higher id.
        if (is_new && is_bought(item) && (!found || item.price >= found->price)) found = item;
    }
    return found;
}

Json opponent_has_new_item(TeachingMemory& memory, const ConditionContext& context) {
    constexpr double told_for = 30;
    const double now = context.player.game_time;
    auto inventory = opponent_inventory(context);
    // Both inventories must belong to the same player and lie at most five seconds apart.
    // Otherwise the difference could come from a change of opponent or from a time when he wasn't
    // followed.
    const bool follows = inventory && memory.opponent && inventory->owner == memory.opponent->owner &&
                         now >= memory.opponent->seen_at && now - memory.opponent->seen_at <= longest_gap;
    if (!follows) memory.new_item.reset();
    if (follows)
        if (auto item = newest_item(*memory.opponent, *inventory)) {
            // A later purchase replaces the one before and starts the 30 seconds again.
            memory.new_item = std::move(item);
            memory.new_item_at = now;
        }
    // Stored even when empty: the next pass then has nothing to compare with and only takes stock.
    memory.opponent = std::move(inventory);
    // Null while his items can't be told, otherwise whether the last new item is recent enough.
    return memory.opponent ? Json(memory.new_item && is_within(memory.new_item_at, now, told_for)) : Json();
}

// Two or three enemies, their jungler among them, have killed an ally. Who can't be told may have been one more.
class Gank {
public:
    Gank(const ConditionContext& context, const LivePlayer& jungler)
        : context_(context), match_(context.pass.match), jungler_(jungler) {}

    Truth is_gank(const LiveEvent& kill) const {
        // From four killers on it counts as a team fight and no longer as a gank.
        constexpr std::size_t fight = 4;
        const LivePlayer* victim = match_.at(kill.victim);
        if (!victim) return Truth::unknown;
        // The player's own death is left out; only what happens to his allies is meant.
        if (!match_.is_ally(*victim) || victim == &context_.player.me) return Truth::no;
        std::size_t killers = 0, strangers = 0;
        for (const LivePlayer& player : match_.players) {
            if (!kill.has_part(player.place)) continue;
            // Whoever took part without being on the jungler's team is a sign that the record
            // wasn't understood.
            ++(player.team == jungler_.team ? killers : strangers);
        }
        // Comes before the check for completeness, since a helper who is still missing could only
        // raise the number.
        if (killers >= fight) return Truth::no;
        const Json& helpers = (*kill.record)["Assisters"];
        // The helpers matched to players must be as many as the record lists: three names with two
        // of them found stay unknown. That holds even if the jungler is among the two, as the
        // missing one may change the count.
        const bool is_known = helpers.is_array() && strangers == 0 && (kill.killer || kill.is_by_nobody()) &&
                              kill.assisters.count() == helpers.size();
        return is_known ? truth_of(kill.has_part(jungler_.place)) : Truth::unknown;
    }

private:
    const ConditionContext& context_;
    const LiveMatch& match_;
    const LivePlayer& jungler_;
};

}

ConditionAnswer holds::ally_ganked(const ConditionContext& context) {
    constexpr double told_for = 10;
    const LiveMatch& match = context.pass.match;
    const LivePlayer* jungler = match.enemy_in(MatchRole::jungle);
    // Without the enemy jungler or the events nothing can be ruled out, so the answer is unknown
    // and not no.
    if (!jungler || !match.tells_events) return {};
    const Gank gank(context, *jungler);
    bool has_unknown = false;
    for (const LiveEvent& event : match.events) {
        if (event.kind != LiveEvent::Kind::champion_kill || !is_within(event.time, context.player.game_time, told_for))
            continue;
        const Truth truth = gank.is_gank(event);
        // The search goes on after an unknown kill, because a later one may still be a clear yes.
        has_unknown |= truth == Truth::unknown;
        if (truth != Truth::yes) continue;
        // is_gank says yes only for a victim it has found, so this lookup can't come back empty.
        const LivePlayer& victim = *match.at(event.victim);
        Json facts = Json::object({{"allyGanked", true}, {"victimKey", victim.champion}});
        append_nonempty(facts, "victim", victim.champion_name);
        if (const auto position = lane_label_of(victim)) {
            facts.set("position", *position);
            if (const auto lane = role_lane_word(victim.role)) facts.set("lane", *lane);
        }
        // The first gank in the order of the events is the one told, even if another followed
        // within the ten seconds.
        return {Truth::yes, std::move(facts), &victim};
    }
    // A single kill that couldn't be judged is enough to keep this from being a no.
    return {has_unknown ? Truth::unknown : Truth::no};
}

ConditionAnswer holds::wave_moving(const Json& condition, const ConditionContext& context) {
    std::string_view lane = text_of(condition["lane"]);
    // "self" stands for the lane that belongs to the player's role.
    if (lane == "self") lane = role_lane_word(context.pass.role).value_or("");
    const auto movement = context.reading("waveMovement")[lane].as_text();
    // No movement is told while the samples are too few or too old, which leaves the condition
    // unknown.
    if (!movement) return {};
    return {truth_of(movement == condition["state"].as_text()), Json::object({{"lane", lane}})};
}

ConditionAnswer holds::opponent_new_items(const ConditionContext& context) {
    const auto is_new = context.reading("opponentNewItems").as_bool();
    ConditionAnswer answer{truth_of(is_new), Json::object({{"oppNewItems", true}})};
    // The two facts are added only where a reading exists, so an item without a name still brings
    // its id.
    for (const auto& [fact, reading] : {std::pair("itemId", "opponentNewItemId"), {"itemName", "opponentNewItemName"}})
        if (const Json& value = context.reading(reading); !value.is_null()) answer.facts.set(fact, value);
    return answer;
}

ConditionAnswer holds::self_left_home(const ConditionContext& context) {
    return {truth_of(context.reading("selfLeftHome").as_bool())};
}

// Brings the memory up to date and writes the readings for wave_moving, self_left_home and
// opponentNewItems. Only what the rules ask for is followed.
void note_teaching_moments(ConditionMemory& conditions, Json& readings, const ConditionContext& context) {
    TeachingMemory& memory = conditions.teaching;
    const auto asks = [&](ConditionKind kind) { return conditions.asked_kinds.contains(kind); };
    if (asks(ConditionKind::wave_moving) || conditions.asks_lane_priority) {
        Json movement = Json::object();
        // Each lane is followed with its own samples, whichever lane the rules ask about.
        for (const std::string_view lane : {"top", "mid", "bot"})
            movement.set(lane, WaveMovement(memory.waves[std::string(lane)], context.pass.now_ms)
                                   .follow(context.reading("laneWaves")[lane]));
        readings.set("waveMovement", std::move(movement));
    } else {
        // Dropped while nobody asks, so that following starts from fresh samples when a rule asks
        // again.
        memory.waves.clear();
    }
    // The memory of the base isn't cleared when nobody asks. left_home discards it by itself once
    // it is more than five seconds old.
    if (asks(ConditionKind::self_left_home)) readings.set("selfLeftHome", left_home(memory, context));
    if (!asks(ConditionKind::opp_new_items)) return;
    readings.set("opponentNewItems", opponent_has_new_item(memory, context));
    // The item stays in memory after its 30 seconds, until a newer one replaces it or the chain
    // breaks, so its id and name can come with a reading of false.
    if (!memory.new_item) return;
    readings.set("opponentNewItemId", memory.new_item->id);
    if (!memory.new_item->name.empty()) readings.set("opponentNewItemName", memory.new_item->name);
}

}
