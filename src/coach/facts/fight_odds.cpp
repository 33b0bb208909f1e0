/*
 * Rates a fight by adding small whole points, above zero for the allies and below zero for the
 * enemies. assess_fight_odds builds one FightAssessment, which first turns the groups' places into
 * players, since the later steps compare those two lists. Phase, levels, equipment and buffs are
 * then scored one after another, and each step leaves its evidence in the factors and what it
 * couldn't judge in the reasons. The reasons are added to the factors at the end, when no step can
 * raise a new one.
 */
#include "coach/facts/fight_odds.hpp"
#include <algorithm>
#include <array>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/sorted_lists.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/great_monsters.hpp"
#include "coach/facts/item_prices.hpp"
#include "coach/facts/objective_buffs.hpp"

namespace tarnivel::coach {

namespace {

// The ending marks a reason for which a neutral value could stand in. A reason without it makes
// is_judged false, so the wording of a doubt decides how the whole result is treated.
bool is_fallback(const std::string& reason) { return reason.ends_with(":neutral_fallback"); }

// Two points for a clear lead, one for a small one
int lead_points(double lead, double small, double clear) {
    // Both limits belong to the higher step. With 0.75 and 1.5, a lead of -0.8 has the size 0.8
    // and gives -1, while one of exactly 1.5 gives 2.
    const double size = std::abs(lead);
    const int points = size >= clear ? 2 : size >= small ? 1 : 0;
    return lead < 0 ? -points : points;
}

class FightAssessment {
public:
    explicit FightAssessment(const FightMoment& moment)
        : moment_(moment), match_(moment.match), prices_(item_prices_of(moment.match)) {}

    FightOdds assess(const FightGroups& groups) {
        // While the own team is unknown, the places are taken as the caller sorted them and buffs
        // aren't scored. This reason has no fallback ending, so the result doesn't count as
        // judged.
        if (!knows_team()) doubt("active_team");
        allies_ = attendees(FightSide::ally, groups.allies);
        enemies_ = attendees(FightSide::enemy, groups.enemies);
        factor("attendees:ally={}:enemy={}", allies_.size(), enemies_.size());
        odds_.phase_points = by_phase();
        odds_.level_points = by_level();
        odds_.equipment_points = by_equipment();
        if (knows_team()) odds_.buff_points = by_buffs();
        if (moment_.has_jungle_edge) factor("jungle:dead_or_other_half_within_20s");
        odds_.jungle_point = moment_.has_jungle_edge;
        odds_.lane_point = (moment_.lane_priority > 0) - (moment_.lane_priority < 0);
        factor("lane_priority:{}", odds_.lane_point);

        sort_and_unite(odds_.reasons);
        odds_.factors.insert(odds_.factors.end(), odds_.reasons.begin(), odds_.reasons.end());
        // The result is moved out, so an assessment can be used for one call only.
        return std::move(odds_);
    }

private:
    bool knows_team() const { return match_.own_team != Team::unknown; }

    template <class... Values>
    void factor(fmt::format_string<Values...> text, Values&&... values) {
        odds_.factors.push_back(fmt::format(text, std::forward<Values>(values)...));
    }
    void doubt(std::string reason) { odds_.reasons.push_back(std::move(reason)); }

    // A place without a player, or with one of the wrong team, becomes a reason and is left out. A
    // place named twice counts once, or it would distort averages and sums.
    std::vector<const LivePlayer*> attendees(FightSide side, std::span<const std::size_t> places) {
        std::vector<const LivePlayer*> found;
        for (const std::size_t place : places) {
            const LivePlayer* player = match_.at(place);
            if (!player) {
                doubt(fmt::format("{}_roster_index:{}", side_word(side), place));
                continue;
            }
            const bool fits = side == FightSide::ally ? match_.is_ally(*player) : match_.is_enemy(*player);
            if (knows_team() && !fits)
                doubt(fmt::format("{}_roster_team:{}", side_word(side), place));
            else if (std::ranges::find(found, player) == found.end())
                found.push_back(player);
        }
        return found;
    }

    int by_phase() {
        // The order carries the points: the index less 2, so "ally_slight" at index 3 gives 1 and
        // "enemy_strong" at 0 gives -2.
        constexpr std::array<std::string_view, 5> states{"enemy_strong", "enemy_slight", "even", "ally_slight",
                                                         "ally_strong"};
        const Json& window = moment_.power_window;
        const auto state = std::ranges::find(states, text_of(window["state"]));
        if (window["available"].as_bool() == true && state != states.end()) {
            factor("phase:teamPowerContext:{}:{}", window["slot"].as_text().value_or("current"), *state);
            return static_cast<int>(state - states.begin()) - 2;
        }
        // Without a usable plan the attendees' own strengths decide. If the phase is unknown too,
        // each player counts 0 and the sides come out even. The difference is cut to the range of
        // the plan's states: sums of 4 and 1 give 2, not 3.
        const auto phase = game_phase_index(moment_.game_time);
        const int ally = phase_strength(FightSide::ally, phase), enemy = phase_strength(FightSide::enemy, phase);
        factor("phase:catalog:phase={}:ally={}:enemy={}", phase ? fmt::format("Some({})", *phase) : "None", ally,
               enemy);
        return std::clamp(ally - enemy, -2, 2);
    }

    Attendees of(FightSide side) const { return side == FightSide::ally ? allies_ : enemies_; }

    int phase_strength(FightSide side, std::optional<int> phase) {
        int sum = 0;
        for (const LivePlayer* player : of(side)) {
            const auto strength = phase ? champion_phase_strength(*player, *phase) : std::nullopt;
            if (!strength) doubt(fmt::format("{}_phase_strength:{}:neutral_fallback", side_word(side), player->place));
            sum += strength.value_or(0);
        }
        return sum;
    }

    // One unknown level spoils the average, but the loop goes on so that each such player gets his
    // reason. A missing level becomes 0 and so fails the range check. An empty side starts as
    // unknown, which also keeps the division from a zero count.
    std::optional<double> average_level(FightSide side) {
        if (of(side).empty()) doubt(fmt::format("{}_attendees_empty", side_word(side)));
        double sum = 0;
        bool is_known = !of(side).empty();
        for (const LivePlayer* player : of(side)) {
            const std::uint64_t level = player->level.value_or(0);
            const bool is_level = level >= 1 && level <= 18;
            if (!is_level) doubt(fmt::format("{}_level:{}", side_word(side), player->place));
            is_known &= is_level;
            sum += static_cast<double>(level);
        }
        return is_known ? std::optional(sum / static_cast<double>(of(side).size())) : std::nullopt;
    }

    int by_level() {
        const auto ally = average_level(FightSide::ally), enemy = average_level(FightSide::enemy);
        if (!ally || !enemy) return 0;
        factor("level:ally={:.3f}:enemy={:.3f}", *ally, *enemy);
        return lead_points(*ally - *enemy, 0.75, 1.5);
    }

    std::optional<double> total_gold(FightSide side) {
        double total = 0;
        bool is_known = true;
        for (const LivePlayer* player : of(side)) {
            const auto gold = items_worth(prices_, *player);
            if (!gold) doubt(fmt::format("{}_equipment_price:{}", side_word(side), player->place));
            is_known &= gold.has_value();
            total += static_cast<double>(gold.value_or(0));
        }
        return is_known ? std::optional(total) : std::nullopt;
    }

    int by_equipment() {
        if (allies_.empty() && enemies_.empty()) return 0;
        // Without a catalog no player could be priced. Stopping here leaves one fallback reason,
        // where total_gold would add one for each player without that ending and the fight would
        // no longer count as judged.
        if (!prices_) doubt("equipment_prices:neutral_fallback");
        if (!prices_) return 0;
        const auto ally = total_gold(FightSide::ally), enemy = total_gold(FightSide::enemy);
        if (!ally || !enemy) return 0;
        factor("equipment_price:ally={:.0f}:enemy={:.0f}", *ally, *enemy);
        // A lead of 2000 gold gives 1 point, and one of 3000 gives 2.
        return lead_points(*ally - *enemy, 1500, 3000);
    }

    bool has_buff(const OfficialBuffState& state, FightSide side) {
        // The soul counts only when somebody of that side is in the fight. Together with a held
        // buff it still makes one yes, though both are noted as factors.
        const bool has_soul = state.of(side).dragons >= great_monsters::dragons_for_soul && !of(side).empty();
        if (has_soul) factor("buff:{}:dragon_soul", side_word(side));
        BuffHolder holder = side_holds_active_buff(state, side, of(side), moment_.game_time);
        for (std::string& reason : holder.reasons) doubt(std::move(reason));
        if (holder.index) factor("buff:{}:{}:attendee={}", side_word(side), holder.buff, *holder.index);
        return has_soul || holder.index;
    }

    int by_buffs() {
        constexpr int clearly_more = 2;
        const auto state = collect_official_buff_state(match_, match_.own_team, moment_.game_time);
        if (!state) {
            doubt(state.error().cause());
            return 0;
        }
        for (const std::string& reason : state->reasons) doubt(reason);
        const bool ally = has_buff(*state, FightSide::ally), enemy = has_buff(*state, FightSide::enemy);
        // Buffs on both sides cancel out. Dragons add at most one more point: with a buff for the
        // allies alone and 1 dragon against 3, the result is 2 - 1 = 1.
        int points = 2 * (ally - enemy);
        if (!state->dragons_complete) doubt("dragon_stacks_incomplete:neutral_fallback");
        if (state->dragons_complete && !allies_.empty() && !enemies_.empty()) {
            const int more = state->allies.dragons - state->enemies.dragons;
            factor("buff:dragon_stacks:ally={}:enemy={}", state->allies.dragons, state->enemies.dragons);
            points += (more >= clearly_more) - (more <= -clearly_more);
        }
        return points;
    }

    // Both are references, so the moment and its match must outlive the assessment.
    const FightMoment& moment_;
    const LiveMatch& match_;
    const ItemPrices prices_;
    std::vector<const LivePlayer*> allies_, enemies_;
    FightOdds odds_;
};

}

bool FightOdds::rests_on_guess() const {
    return std::ranges::any_of(
        reasons, [](const std::string& reason) { return is_fallback(reason) && !reason.contains("_phase_strength:"); });
}
// True as well when there are no reasons.
bool FightOdds::is_judged() const { return std::ranges::all_of(reasons, is_fallback); }

FightOdds assess_fight_odds(const FightMoment& moment, const FightGroups& groups) {
    return FightAssessment(moment).assess(groups);
}

}
