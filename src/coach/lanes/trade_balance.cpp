/*
 * Compares the player's side with the opponent's in items, levels, health and minions, and answers
 * whether a trade is worth it. The constructor settles the item comparison and the pair of levels
 * once; the answers are worked out from these and the evidence at each call. economy_behind and
 * health_lead carry several of the others, so a change to either reaches the wave and trade
 * answers as well.
 */
#include "coach/lanes/trade_balance.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/laning.hpp"
#include "coach/lanes/side_by_side.hpp"

namespace tarnivel::coach {

namespace {

// Taken off the edges because a difference of ratios can fall just short: 0.7 - 0.5 gives slightly
// less than 0.2 in floating point and should still count as an edge of 0.2.
constexpr double rounding = 1e-9;
constexpr double health_edge = 0.2 - rounding, great_health_edge = 0.3 - rounding;
constexpr double least_health = 0.4;
constexpr double nearly_beaten = 0.3;  // an opponent's health

// From which difference in gold on somebody is ahead; none once laning is over.
std::optional<std::int64_t> gold_threshold(double game_time) {
    // Written as a negation so that a game time that is not a number gets no threshold either.
    if (!(game_time >= 0 && game_time < laning_ends)) return {};
    return game_time < 360 ? 500 : game_time < 600 ? 800 : 1200;
}

struct Inventory {
    std::int64_t gold = 0;
    std::uint64_t completed = 0;
};
std::optional<Inventory> read_inventory(const Json& mechanics) {
    const auto gold = mechanics["nominalValue"].as_i64();
    const auto completed = mechanics["completedCount"].as_u64();
    if (mechanics["available"].as_bool() != true || gold.value_or(-1) < 0 || !completed) return {};
    return Inventory{*gold, *completed};
}

}

// The evidence and the match-up are kept by reference, and tier_ is a view of text, so both
// arguments must outlive this object. compare_inventory() reads evidence_ and is_bottom_, which
// therefore have to stay declared before inventories_.
TradeBalance::TradeBalance(const TopStatusEvidence& evidence, const Json& matchup)
    : evidence_(evidence),
      matchup_(matchup),
      tier_(text_of(matchup["tier"])),
      is_bottom_(one_of(evidence.role, {MatchRole::adc, MatchRole::support})),
      inventories_(compare_inventory()) {
    std::optional<std::uint64_t> opponent;
    if (!is_bottom_ && evidence.opponent) opponent = evidence.opponent->level;
    // Both enemy levels must be known, or the higher one could be missed: against levels 5 and 7 a
    // player of level 6 is behind.
    if (is_bottom_ && evidence.enemy_laner_levels.size() == 2) opponent = std::ranges::max(evidence.enemy_laner_levels);
    if (evidence.self_level && opponent) levels_ = {*evidence.self_level, *opponent};
}

std::optional<TradeBalance::Inventories> TradeBalance::compare_inventory() const {
    const TopStatusEvidence& known = evidence_;
    // Items recorded for another champion than the present opponent would give a false comparison,
    // so they are refused.
    if (!is_bottom_ &&
        (!known.opponent || known.opponent_item_mechanics["champion"].as_text() != known.opponent->champion_key))
        return {};
    const auto own = read_inventory(is_bottom_ ? known.ally_adc_item_mechanics : known.self_item_mechanics);
    const auto other = read_inventory(is_bottom_ ? known.enemy_adc_item_mechanics : known.opponent_item_mechanics);
    if (!own || !other) return {};
    return Inventories{own->gold - other->gold, own->completed, other->completed};
}

std::optional<double> TradeBalance::health_lead() const {
    if (!evidence_.self_hp_ratio || !evidence_.opponent || !evidence_.opponent->hp_ratio) return {};
    return *evidence_.self_hp_ratio - *evidence_.opponent->hp_ratio;
}

Answer TradeBalance::economy_behind() const {
    const auto threshold = gold_threshold(evidence_.game_time);
    if (!inventories_ || !threshold) return Answer::unknown;
    // Either sign is enough. At game time 300 the threshold is 500, so a difference of -500 is
    // behind and -499 is not, unless fewer items are completed.
    return answer_of(inventories_->delta_gold <= -*threshold ||
                     inventories_->own_completed < inventories_->opponent_completed);
}

Answer TradeBalance::economy_ahead() const {
    // Being behind is settled first, so 900 more gold with fewer completed items is not ahead. An
    // answer of no also proves that the inventories and the threshold exist, which the lines below
    // rely on.
    const Answer behind = economy_behind();
    if (behind != Answer::no) return behind == Answer::yes ? Answer::no : Answer::unknown;
    return answer_of(inventories_->delta_gold >= *gold_threshold(evidence_.game_time) ||
                     inventories_->own_completed > inventories_->opponent_completed);
}

Answer TradeBalance::self_health_ok() const {
    const auto& health = evidence_.self_hp_ratio;
    if (!health) return Answer::unknown;
    // Between the two limits, health suffices only against an opponent who is nearly beaten: 0.5
    // against 0.3 passes, 0.45 against 0.3 does not. If the opponent's health is unknown, the
    // answer there is no.
    if (*health >= enough_health || *health < least_health) return answer_of(*health >= enough_health);
    const auto lead = health_lead();
    return answer_of(lead && *evidence_.opponent->hp_ratio <= nearly_beaten && *lead >= health_edge);
}

Answer TradeBalance::level_not_worse() const {
    if (!evidence_.self_level || !evidence_.opponent || !evidence_.opponent->level) return Answer::unknown;
    return answer_of(*evidence_.self_level >= *evidence_.opponent->level);
}

Answer TradeBalance::wave_not_worse() const {
    if (!evidence_.wave_balance) return Answer::unknown;
    return answer_of(*evidence_.wave_balance >= 0 || wave_deficit_compensated());
}

bool TradeBalance::trade_needs_health_edge() const {
    if (tier_ == "favored") return false;
    const bool has_levels = has_level_lead(), has_items = economy_ahead() == Answer::yes;
    return tier_ == "unfavored" ? !(has_levels && has_items) : !(has_levels || has_items);
}

bool TradeBalance::wave_deficit_compensated() const {
    constexpr double worst_balance = -3;
    const auto lead = health_lead();
    // The defaults make an unknown wave balance (-4) or an unknown health lead (-1) fail. A
    // balance of -3 still passes. Once past this test, both levels and the lead are known, so they
    // can be read below without another check.
    if (level_not_worse() != Answer::yes || economy_behind() != Answer::no || self_health_ok() != Answer::yes ||
        evidence_.wave_balance.value_or(worst_balance - 1) < worst_balance || lead.value_or(-1) < 0)
        return false;
    return economy_ahead() == Answer::yes || *evidence_.self_level >= *evidence_.opponent->level + 2 ||
           *lead >= health_edge;
}

Answer TradeBalance::positive_trade_advantage() const {
    if (!levels_) return Answer::unknown;
    if (levels_->first < levels_->second) return Answer::no;
    const auto lead = health_lead();
    // A favored match-up tolerates a deficit below the edge: a lead of -0.1 is still an advantage,
    // -0.25 is not. Unknown health counts as even.
    if (tier_ == "favored") return answer_of(lead.value_or(0) > -health_edge);

    const int supports = (economy_ahead() == Answer::yes) + has_level_lead();
    if (tier_ != "unfavored") {
        if (supports > 0) return Answer::yes;
        return lead ? answer_of(*lead >= health_edge) : Answer::unknown;
    }
    if (!lead) return supports == 2 ? Answer::yes : supports == 1 ? Answer::unknown : Answer::no;
    // Two of items, level and health are needed, or a great health edge alone. One level up with a
    // lead of 0.2 makes 1 + 1 and passes; a lead of 0.25 with nothing else makes 1 and fails,
    // while 0.3 passes.
    return answer_of(supports + (*lead >= health_edge) >= 2 || *lead >= great_health_edge);
}

void TradeBalance::record_trade_hazards(GateLists& gates) const {
    if (evidence_.wave_hp_mass_ok == Answer::no && !wave_deficit_compensated())
        gates.record("wave_hp_mass", Answer::no);
    if (evidence_.forward_dark_zone == Answer::yes && !evidence_.any_ready_near_ally)
        gates.record("nearby_entrance_visibility", Answer::unknown);
}

Json TradeBalance::lane_economy_record() const {
    Json completed;
    // Without both inventories this stays null, so that unknown is not mistaken for zero completed
    // items.
    if (inventories_)
        completed =
            Json::object({{"own", inventories_->own_completed}, {"opponent", inventories_->opponent_completed}});
    return Json::object({{"metric", "combat_inventory_catalog_value"},
                         {"deltaGold", inventories_ ? Json(inventories_->delta_gold) : Json()},
                         {"completedItems", std::move(completed)},
                         {"comparedPair", is_bottom_ ? "ally_adc_vs_enemy_adc" : "self_vs_bound_opponent"},
                         {"advantageThresholdGold", gold_threshold(evidence_.game_time)},
                         {"priceSourceVersion", evidence_.self_item_mechanics["sourceVersion"]},
                         {"economyReady", answer_json(opposite(economy_behind()))},
                         {"economyAdvantage", answer_json(economy_ahead())},
                         {"matchupPrior", matchup_}});
}

}
