/*
 * Answers what to buy, finish or sell from the player's gold and items in the live match and the
 * prices in the item catalogue. One recursive cost, which lets owned parts count once, serves both
 * the price of a wanted item and the search for one nearly finished. The count of free slots
 * decides whether something has to be sold, and whether it is time for an elixir. Gold, items or
 * names that aren't known mostly lead to an answer of their own instead of a guess.
 */
#include "coach/questions/purchases.hpp"
#include <algorithm>
#include <map>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/numbers.hpp"
#include "base/game/champion_identity.hpp"
#include "coach/context/runtime_mechanics.hpp"
#include "coach/facts/damage_kinds.hpp"
#include "coach/facts/item_prices.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view kind = "next_item";

// What an item still costs with these parts, each of which counts once
std::int64_t cost_of_rest(std::uint64_t item, std::map<std::uint64_t, std::uint64_t>& owned) {
    // A part is used up when it is counted, so a recipe that needs two of them with one owned
    // still pays for the second. The map is changed by this: callers hand over one that they can
    // spare.
    if (const auto part = owned.find(item); part != owned.end() && part->second > 0) {
        --part->second;
        return 0;
    }
    const Json& entry = item_catalogue_entry(item);
    std::int64_t cost = entry["totalGold"].as_i64().value_or(0);
    for (const Json& id : entry["from"].items()) {
        const std::uint64_t part = parse_u64(text_of(id)).value_or(0);
        // Swaps the part's full price for what it still costs. An item of 3000 made from parts of
        // 1300 and 400, with the first owned, gives 3000 + (0 - 1300) + (400 - 400) = 1700. The
        // difference between the item and its parts, the fee for combining, thus stays in.
        cost += cost_of_rest(part, owned) - item_catalogue_entry(part)["totalGold"].as_i64().value_or(0);
    }
    return cost;
}

// Adds up the same item from several slots. The map is empty both for no items and for unknown
// ones, so callers that must tell these apart look at the match itself.
std::map<std::uint64_t, std::uint64_t> items_owned(const LiveMatch& match) {
    std::map<std::uint64_t, std::uint64_t> owned;
    if (match.me() && match.me()->items)
        for (const LiveItem& each : *match.me()->items) owned[each.id] += each.count;
    return owned;
}

}

std::int64_t gold_missing(const Json& purchase) {
    const auto cost = purchase["target"]["remainingCost"].as_f64(), gold = purchase["currentGold"].as_f64();
    return cost && gold ? rounded_i64(std::max(*cost - *gold, 0.0)) : 0;
}

LiveAnswer answer_next_item(const Json& purchase, std::string_view locale) {
    const Json& item = purchase["target"];
    const std::string_view name = trim(text_of(item["name"]));
    // A plan without a target has nothing left to buy. No plan at all isn't an object and falls
    // through to the unknown answer by its empty name.
    if (purchase.is_object() && item.is_null())
        return plain_answer(kind, "complete", std::string(native_text(locale, "known.item.complete")), locale);
    if (name.empty())
        return plain_answer(kind, "unknown", std::string(native_text(locale, "known.item.unknown")), locale);
    if (purchase["canComplete"].as_bool() == true)
        return plain_answer(kind, "buy", native_text(locale, "known.item.now", fmt::arg("item", name)), locale);
    // A result of 0 can also mean that the cost or the gold isn't known, so the text then names
    // the item without a sum.
    const std::int64_t missing = gold_missing(purchase);
    return plain_answer(
        kind, "save",
        missing > 0 ? native_text(locale, "known.item.missing", fmt::arg("item", name), fmt::arg("gold", missing))
                    : native_text(locale, "known.item.next", fmt::arg("item", name)),
        locale);
}

std::int64_t rest_of_price(const LiveMatch& match, std::uint64_t item) {
    auto owned = items_owned(match);
    return cost_of_rest(item, owned);
}

bool means_item(std::uint64_t asked, std::uint64_t item) {
    // Works one way only: a question about plain boots is met by any pair, but one about a certain
    // pair isn't met by plain boots.
    return item == asked || (asked == plain_boots && item_kind(item) == "boots");
}

namespace {

// Gives the id that he really has, which for boots can differ from the one asked, so that name and
// price fit his own pair. With several matches the lowest id is taken, by the order of the map.
std::optional<std::uint64_t> owned_item(const LiveMatch& match, std::uint64_t asked) {
    for (const auto& [item, count] : items_owned(match))
        if (means_item(asked, item)) return item;
    return {};
}

}

bool has_item(const LiveMatch& match, std::uint64_t item) { return owned_item(match, item).has_value(); }

namespace {

// Serves as the trinket's slot and as the number of slots before it, 0 to 5.
constexpr std::size_t trinket_slot = 6;  // behind those for items

// Nothing where his items aren't known
std::optional<std::size_t> free_slots(const LiveMatch& match) {
    if (!match.me() || !match.me()->items) return {};
    // Each entry takes one slot, however many pieces lie in it: four entries outside the trinket's
    // slot leave two free. The limit below keeps the unsigned subtraction from wrapping.
    const auto used =
        std::ranges::count_if(*match.me()->items, [](const LiveItem& item) { return item.slot != trinket_slot; });
    return trinket_slot - std::min(static_cast<std::size_t>(used), trinket_slot);
}

// What a support's wards come from; it costs little and is never sold.
bool is_support_item(std::uint64_t id) {
    constexpr std::uint64_t first = 3865, last = 3877;
    return id >= first && id <= last;
}

// All slots taken by what stays, and not by parts or potions
bool is_fully_built(const LiveMatch& match) {
    // The test for zero free slots has to come first: it fails where the player or his items are
    // unknown, and so guards the access that follows.
    return free_slots(match) == std::size_t{0} && std::ranges::all_of(*match.me()->items, [](const LiveItem& item) {
               return item.slot == trinket_slot || is_finished_item(item.id) || is_support_item(item.id) ||
                      item_kind(item.id) == "boots";
           });
}

// What a player would miss least
std::string_view cheapest_item(const LiveMatch& match, std::string_view locale) {
    // The items must be known here; both callers make sure of it by first finding no free slot.
    // Potions, boots, the support item and whatever has no price are passed over, and of two
    // equally cheap items the first stays. Empty where none is left.
    const LiveItem* found = nullptr;
    const auto price = [](const LiveItem& item) {
        return item_catalogue_entry(item.id)["totalGold"].as_i64().value_or(0);
    };
    for (const LiveItem& item : *match.me()->items)
        if (item.is_consumable != true && !is_support_item(item.id) && price(item) > 0 &&
            item_kind(item.id) != "boots" && (!found || price(item) < price(*found)))
            found = &item;
    return found ? item_display_name(found->id, locale == "en-US").value_or("") : "";
}

}

LiveAnswer answer_item_price(const LiveMatch& match, const ItemWanted& wanted, std::string_view locale) {
    const auto& [item, count, asks_price] = wanted;
    // A second ward is another one, and so are two more swords.
    const bool is_used_up = item_kind(item) == "consumable";
    // Only a single item that isn't used up can count as already owned.
    const auto owned = count == 1 && !is_used_up ? owned_item(match, item) : std::nullopt;
    const auto name = item_display_name(owned.value_or(item), locale == "en-US");
    const auto price = item_catalogue_entry(owned.value_or(item))["totalGold"].as_i64();
    if (!name || !price || !match.own.gold || !match.me() || !match.me()->items)
        return plain_answer(kind, "unknown", std::string(native_text(locale, "known.item.unknown")), locale);
    const auto say = [&](std::string_view stance, std::string_view key, std::int64_t gold) {
        return plain_answer(
            kind, stance,
            native_text(locale, count > 1 ? fmt::format("{}.many", key) : std::string(key), fmt::arg("item", *name),
                        fmt::arg("gold", gold), fmt::arg("price", *price), fmt::arg("count", count)),
            locale);
    };
    if (owned) return say("complete", asks_price ? "known.item.price.owned" : "known.item.owned", 0);
    // Several pieces, or something used up, are paid in full without regard to parts: two at 75
    // gold with 100 in hand leave 50 missing.
    const std::int64_t cost = count > 1 || is_used_up ? static_cast<std::int64_t>(count) * *price
                                                      : rest_of_price(match, item),
                       missing = cost - rounded_i64(*match.own.gold);
    LiveAnswer answer =
        missing > 0 ? say("save", asks_price ? "known.item.price" : "known.item.short", missing)
                    : say("buy", asks_price && count == 1 ? "known.item.price.enough" : "known.item.affordable", cost);
    // It takes the place of its parts, if he has any.
    const bool needs_place = !is_used_up && cost == *price && is_fully_built(match);
    // A cost equal to the full price means that nothing he has goes into the item, so no slot is
    // freed. Only then, with a full build, is the cheapest item named as the one to give up.
    const std::string_view least = needs_place ? cheapest_item(match, locale) : "";
    return least.empty()
               ? answer
               : answer_with_second(std::move(answer), native_text(locale, "known.item.full", fmt::arg("item", least)));
}

// Goes through all prices and keeps the best candidate. With 1200 gold, an item of 2900 with 1700
// paid can be had now and wins over one of 3600 with 2200 paid, which lacks 200. Unknown gold
// counts as 0.
std::optional<BegunItem> item_to_finish(const LiveMatch& match, std::string_view locale) {
    const auto owned = items_owned(match);
    const std::int64_t gold = rounded_i64(match.own.gold.value_or(0));
    std::optional<BegunItem> found;
    std::int64_t most = 0;
    const ItemPrices& catalog = embedded_item_price_catalog();
    if (!catalog) return {};
    for (const auto& [item, price] : catalog->prices) {
        if (!is_finished_item(item) || !is_announced_item(item) || owned.contains(item)) continue;
        // A fresh copy for each candidate, because working out the cost uses the parts up.
        auto parts = owned;
        const std::int64_t cost = cost_of_rest(item, parts), paid = price - cost,
                           missing = std::max<std::int64_t>(cost - gold, 0);
        // Skips what is half paid or less: at a price of 3000, a remaining cost of 1500 is out and
        // 1400 is in.
        if (cost <= 0 || cost >= paid) continue;
        // What he can have at once comes before what he has paid more of.
        const bool is_better = !found || (missing == 0) > (found->missing == 0) ||
                               ((missing == 0) == (found->missing == 0) && paid > most);
        const auto name = item_display_name(item, locale == "en-US");
        if (!is_better || !name) continue;
        // Raised only after the name check, so an item without a name can't push out one that can
        // be spoken of.
        most = paid;
        found = BegunItem{*name, missing};
    }
    return found;
}

LiveAnswer answer_selling(const LiveMatch& match, std::string_view locale) {
    const auto free = free_slots(match);
    const std::string_view key = !free ? "known.item.unknown" : *free > 0 ? "known.sell.no" : "known.sell.yes";
    LiveAnswer answer = plain_answer(
        kind, key,
        native_text(locale, key, fmt::arg("count", free.value_or(0)), fmt::arg("s", free == std::size_t{1} ? "" : "s"),
                    fmt::arg("gold", rounded_i64(match.own.gold.value_or(0)))),
        locale);
    // Left unset where the items are unknown, as there is neither a yes nor a no to give.
    if (free) answer.affirms = *free == 0;
    if (const std::string_view least = free == std::size_t{0} ? cheapest_item(match, locale) : ""; !least.empty())
        answer =
            answer_with_second(std::move(answer), native_text(locale, "known.sell.first", fmt::arg("item", least)));
    return answer;
}

// "How much do I get for my boots?"
LiveAnswer answer_sale_price(const LiveMatch& match, std::uint64_t item, std::string_view locale) {
    // For "boots" this is the pair he wears. If he owns nothing that fits, the asked item itself
    // is priced.
    const std::uint64_t sold = owned_item(match, item).value_or(item);
    const auto name = item_display_name(sold, locale == "en-US");
    const auto gold = item_catalogue_entry(sold)["sellsFor"].as_i64();
    return name && gold ? plain_answer(kind, "sale",
                                       native_text(locale, *gold > 0 ? "known.sell.price" : "known.sell.nothing",
                                                   fmt::arg("item", *name), fmt::arg("gold", *gold)),
                                       locale)
                        : answer_selling(match, locale);
}

LiveAnswer answer_elixir(const LiveMatch& match, std::string_view locale) {
    constexpr std::uint64_t sorcery = 2139, wrath = 2140;
    constexpr int price = 500;
    // An unknown player gets the second one, like everyone whose damage isn't magic.
    const std::uint64_t elixir = match.me() && damage_kind_of(*match.me()) == DamageKind::magic ? sorcery : wrath;
    const auto name = item_display_name(elixir, locale == "en-US");
    if (!free_slots(match) || !name)
        return plain_answer(kind, "unknown", std::string(native_text(locale, "known.item.unknown")), locale);
    // An elixir is for now only when the build is full; before that the answer puts it off.
    const std::string_view key = is_fully_built(match) ? "known.elixir" : "known.elixir.later";
    return plain_answer(kind, key, native_text(locale, key, fmt::arg("item", *name), fmt::arg("gold", price)), locale);
}

LiveAnswer answer_resistance(const LiveMatch& match, std::string_view locale) {
    constexpr double next_to_nothing = 2500, clearly_more = 1.5;
    double physical = 0, magic = 0;
    int physical_players = 0, magic_players = 0;
    for (const LivePlayer& player : match.enemies()) {
        // Gold spent on offense weighs more than the number of players, so one rich enemy can
        // outweigh several poor ones.
        const OffenseBought bought = offense_bought(player);
        physical += bought.physical;
        magic += bought.magic;
        physical_players += damage_kind_of(player) == DamageKind::physical;
        magic_players += damage_kind_of(player) == DamageKind::magic;
    }
    // Before they have bought anything, their champions tell.
    if (physical + magic < next_to_nothing && physical_players + magic_players > 0)
        return plain_answer(kind, "usual",
                            native_text(locale, "known.resist.usual", fmt::arg("physical", physical_players),
                                        fmt::arg("magic", magic_players)),
                            locale);
    // One kind has to exceed the other by more than half: 4500 physical against 2800 magic passes
    // 4200 and asks for armor, while 4000 doesn't and gives both. Unknown remains for little
    // bought and no champion whose damage kind is counted.
    const std::string_view needed = physical + magic < next_to_nothing ? "unknown"
                                    : physical > clearly_more * magic  ? "armor"
                                    : magic > clearly_more * physical  ? "magic_resist"
                                                                       : "both";
    return plain_answer(kind, needed, std::string(native_text(locale, fmt::format("known.resist.{}", needed))), locale);
}

}
