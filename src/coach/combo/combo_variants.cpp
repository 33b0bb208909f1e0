/*
 * Finds the combos of a champion that the player can use now, and ranks them. VariantSearch takes
 * the champion's own combo and the listed ones through add(), which strips R where needed, checks
 * them, puts in an item and simulates the damage at full health. run() then sorts what is left, by
 * kill line where that was asked for and by damage otherwise, and picks one by the requested
 * offset. The flags set in the constructor steer add() and are later told in notes().
 */
#include "coach/combo/combo_variants.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/combo/assassins/assassins.hpp"
#include "coach/combo/combo_evaluation.hpp"
#include "coach/combo/item_actives.hpp"
#include "coach/combo/written_combos.hpp"

namespace tarnivel::coach {

namespace {

bool is_spell(const std::string& action) { return one_of(action, {"Q", "W", "E", "R"}); }
bool is_item(const std::string& action) { return action.starts_with("ITEM"); }

// An unknown rank counts as not learned. Aphelios has W at once, Q from level 2 and R from level
// 6, so at level 5 he has Q but no R; his E goes by its rank.
bool is_learned(const OwnState& own, std::string_view champion, std::uint64_t level, std::string_view spell) {
    // His come with his level.
    if (champion == "aphelios" && spell != "E") return spell == "W" || level >= (spell == "Q" ? 2U : 6U);
    return own.rank(spell).value_or(0) > 0;
}

class VariantSearch {
public:
    explicit VariantSearch(const ComboVariantRequest& request) : request_(request) {
        found_.category = request.category;
        const auto r_rank = request.own.rank("R");
        // Only a known rank of 0 takes R out of the combos. With an unknown rank R stays in, and
        // can_play_combo refuses those combos.
        const bool lacks_r = request.champion == "aphelios"
                                 ? !is_learned(request.own, request.champion, request.stats.level, "R")
                                 : r_rank && *r_rank == 0;
        // Stays false when the caller ruled R out himself, so the notes tell the two reasons
        // apart; add() strips R for either.
        found_.unlearned_r_removed = !request.without_r && lacks_r;
        found_.ranks_kills = request.intent["killLineRequested"] == Json(true);
        found_.counts_ignite = found_.ranks_kills && request.intent["igniteRequested"] == Json(true) &&
                               request.attacker.has_spell(SummonerSpell::ignite) == true;
    }

    // Can run only once, since it moves the result out. The champion's own combo goes in first, so
    // it is the one kept among duplicates, and the stable sort leaves it ahead on a tie.
    std::optional<ComboVariants> run() {
        add({.actions = reference_combo(request_.champion, true), .source = "demo"});
        for (const Json& other : other_combos(request_.champion).items())
            add({.actions = texts_of(other["actions"]),
                 .source = "list_sample",
                 .level = other["level"].as_u64(),
                 .category = std::string(text_of(other["category"]))});
        // Also keeps the remainder below from dividing by zero.
        if (found_.candidates.empty()) return {};

        const auto is_better = [&](const ComboVariant& a, const ComboVariant& b) {
            // Health of -1 puts combos without a kill line behind those with one. When kills
            // aren't ranked all have -1, and damage decides.
            const double kills_a = a.kill_health.value_or(-1), kills_b = b.kill_health.value_or(-1);
            return kills_a != kills_b ? kills_a > kills_b : a.damage > b.damage;
        };
        std::ranges::stable_sort(found_.candidates, is_better);
        // The offset wraps around: 4 with three candidates selects index 1.
        found_.selected = request_.intent["variantOffset"].as_u64().value_or(0) % found_.candidates.size();
        return std::move(found_);
    }

private:
    // The order matters. R goes first, so a combo can pass without it, and two that differ only in
    // R become duplicates. Length and duplicates are judged after the item is in, on the actions
    // that are really played.
    void add(ComboVariant variant) {
        auto& actions = variant.actions;
        if (request_.without_r || found_.unlearned_r_removed) std::erase(actions, "R");
        if (!suits(actions)) return;
        insert_item(actions);
        const std::size_t longest = is_assassin(request_.champion) ? 11 : 13;
        if (actions.empty() || actions.size() > longest || (request_.category == "short" && actions.size() > 4)) return;
        if (std::ranges::find(found_.candidates, actions, &ComboVariant::actions) != found_.candidates.end()) return;

        const ComboFight fight{
            request_.own, request_.attacker, request_.champion, combo_profile(request_.champion), actions,
            false,        request_.stats,    request_.target};
        const double full = request_.target.target.health;
        // A function of the target's health, asked here for full health and by kill_health() for
        // others.
        const DamageAtHealth damage = combo_damage(fight, new_combo_scenario(full));
        const auto dealt = damage(full);
        // Written as a negation so that NaN is dropped too.
        if (!dealt || !(*dealt > 0)) return;
        variant.damage = *dealt;
        if (found_.ranks_kills) variant.kill_health = kill_health(actions, damage);
        found_.candidates.push_back(std::move(variant));
    }

    bool suits(const std::vector<std::string>& actions) const {
        if (request_.category == "skills" && !std::ranges::all_of(actions, is_spell)) return false;
        if (request_.category == "no_auto" && std::ranges::find(actions, "AA") != actions.end()) return false;
        return can_play_combo(request_.own, request_.attacker, request_.champion, actions);
    }

    // The player's own damaging item, right after the first spell
    void insert_item(std::vector<std::string>& actions) const {
        // A short combo may have four actions, so one that has four already gets no item; it would
        // be thrown out for its length.
        if (request_.category == "skills" || (request_.category == "short" && actions.size() >= 4)) return;
        if (!has_combo_item(CarriedItems(request_.attacker)) || std::ranges::any_of(actions, is_item)) return;
        const auto first = std::ranges::find_if(actions, is_spell);
        // Q, AA, E becomes Q, ITEMAUTO, AA, E. A combo without a spell stays as it is.
        if (first != actions.end()) actions.insert(first + 1, "ITEMAUTO");
    }

    std::optional<double> kill_health(const std::vector<std::string>& actions, const DamageAtHealth& damage) const {
        const bool executes = one_of(request_.champion, {"urgot", "pyke"});
        // Without a kill line these combos sort behind those that have one.
        if (executes && std::ranges::find(actions, "R") != actions.end()) return {};
        // Counts as 0 when ignite wasn't asked for or its damage is unknown.
        const double ignite = found_.counts_ignite ? ignite_damage(request_.stats.level).value_or(0) : 0;
        const KillLine line = find_kill_line(request_.target.target.health, kill_margin, [&](double health) {
            const auto dealt = damage(health);
            // Unknown damage stays unknown; ignite alone must not pass for the combo's damage.
            return dealt ? std::optional(*dealt + ignite) : std::nullopt;
        });
        return line.kills() ? std::optional(line.health) : std::nullopt;
    }

    const ComboVariantRequest& request_;
    ComboVariants found_;
};

}

std::optional<ComboVariants> combo_variants(const ComboVariantRequest& request) { return VariantSearch(request).run(); }

// Attacks and other actions that are neither spells nor items pass unchecked. An unknown level
// counts as 0, which refuses Aphelios' Q and R.
bool can_play_combo(const OwnState& own, const LivePlayer& player, std::string_view champion,
                    std::span<const std::string> actions) {
    if (std::ranges::any_of(actions, is_item) && !has_combo_item(CarriedItems(player))) return false;
    const std::uint64_t level = champion_level(player).value_or(0);
    return std::ranges::all_of(actions, [&](const std::string& action) {
        return !is_spell(action) || is_learned(own, champion, level, action);
    });
}

// The candidates are listed in ranked order, so "selected" is an index into this very list. Damage
// is rounded here, the kill health is not.
Json ComboVariants::notes() const {
    Json list = Json::array();
    for (const ComboVariant& variant : candidates)
        list.push(Json::object({{"sequence", variant.actions},
                                {"source", variant.source},
                                {"sourceLevel", variant.level},
                                {"categoryAtSourceInput", variant.category},
                                {"exampleItems", {}},
                                {"sourceUrl", {}},
                                {"targetAtSourceInput", {}},
                                {"targetKindAtSourceInput", {}},
                                {"knownDamage", rounded_i64(variant.damage)},
                                {"modeledKillHealth", variant.kill_health}}));
    return Json::object({{"method", ranks_kills ? "local_known_kill_threshold_hypothesis"
                                                : "local_known_damage_full_health_hypothesis"},
                         {"notHpmpLiveSearch", true},
                         {"exampleItemsAreNotLiveItems", true},
                         {"unlearnedRRemoved", unlearned_r_removed},
                         {"mode", category},
                         {"rankedWithIgnite", counts_ignite},
                         {"selected", selected},
                         {"candidates", std::move(list)}});
}

}
