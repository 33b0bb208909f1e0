/*
 * Adds up the haste from runes, items and map and divides the base wait by it. The runes come
 * first, because read_runes settles whether Cosmic Insight counts and whether that is known or
 * assumed, and the two haste sums differ by just that. A popular page, checked by
 * read_rune_reference, fills in where the match proves nothing. cooldown_evidence must get the
 * same reference as the estimate did, since it reads from it when that page was used.
 */
#include "coach/voice/flash/flash_cooldown.hpp"
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/item_haste.hpp"
#include "coach/facts/skills.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t cosmic_insight = 8347, cosmic_insight_haste = 18;
constexpr std::uint64_t inspiration = 8300;  // the tree that Cosmic Insight grows on
constexpr std::uint64_t trees[] = {8000, 8100, 8200, inspiration, 8400};
constexpr std::size_t full_page = 6;
constexpr std::string_view live_runes = "live_selected_runes", live_trees = "live_rune_trees",
                           popular_page = "popular_rune_page", nothing = "unknown";

bool is_tree(std::uint64_t id) { return std::ranges::find(trees, id) != std::end(trees); }

// A rune may stand as a bare number, in a list or in an object under one of these keys, at any
// depth, so each shape is tried in turn. Trees lie in the same range of ids and are left out, or
// they would count towards a full page: [8100, 8347, 8347] gives one rune.
void collect_runes(const Json& runes, std::set<std::uint64_t>& found) {
    constexpr std::uint64_t first = 8000, last = 9999;
    if (const auto id = runes.as_u64(); id && *id >= first && *id <= last && !is_tree(*id)) found.insert(*id);
    for (const Json& each : runes.items()) collect_runes(each, found);
    for (const char* key : {"id", "keystone", "generalRunes", "perkIds", "selectedPerkIds"})
        if (const Json* member = runes.find(key)) collect_runes(*member, found);
}

// Both trees have to be told and known: 8000 with 8400 rules Cosmic Insight out, 8000 without a
// second tree leaves it open.
bool rules_out_inspiration(const LivePlayer& player) {
    const auto is_another = [](std::optional<std::uint64_t> tree) {
        return tree && is_tree(*tree) && *tree != inspiration;
    };
    return is_another(player.runes.primary_tree) && is_another(player.runes.secondary_tree);
}

void read_runes(FlashCooldown& cooldown, const LivePlayer* player, bool is_aram, const FlashRuneReference* reference) {
    std::set<std::uint64_t> runes;
    // Of others the game tells the keystone and the trees only; recordings may have them all.
    if (player)
        for (const char* told : {"runes", "fullRunes"}) collect_runes((*player->record)[told], runes);
    cooldown.has_cosmic_insight = runes.contains(cosmic_insight);
    cooldown.evidence_is_known = true;
    // Finding the rune is proof even in part of a page, but missing it proves something only when
    // all six are there.
    if (cooldown.has_cosmic_insight || runes.size() == full_page) {
        cooldown.rune_source = live_runes;
    } else if (player && rules_out_inspiration(*player)) {
        cooldown.rune_source = live_trees;
    } else {
        cooldown.evidence_is_known = false;
        const bool counts_reference = reference && !is_aram;  // other runes are popular there
        cooldown.rune_source = counts_reference ? popular_page : nothing;
        cooldown.has_cosmic_insight = counts_reference && reference->has_cosmic_insight;
    }
}

std::uint64_t item_haste(const LivePlayer* player) {
    std::uint64_t haste = 0;
    if (!player || !player->items) return haste;
    // A negative double has no unsigned value, hence the floor of 0 before the cast. Fractions are
    // dropped item by item: 10.5 twice adds 20.
    for (const LiveItem& item : *player->items)
        haste += static_cast<std::uint64_t>(std::max(item_ability_haste(item.id)["spell"].as_f64().value_or(0), 0.0));
    return haste;
}

}

std::optional<FlashRuneReference> read_rune_reference(const Json& entry) {
    constexpr std::size_t longest_patch = 32;
    constexpr double most = 100;
    const Json& selected = entry["selectedRuneIds"];
    std::set<std::uint64_t> runes;
    collect_runes(selected, runes);
    const double pick_rate = entry["pickRate"].as_f64().value_or(0);
    const std::string_view patch = text_of(entry["sourcePatch"]);
    // Six entries with one of them twice, or with a tree among them, leave fewer than six runes
    // and are refused. The rate is tested in the negative so that NaN fails too.
    if (selected.items().size() != full_page || runes.size() != full_page || !(pick_rate > 0 && pick_rate <= most) ||
        patch.empty() || patch.size() > longest_patch)
        return {};
    return FlashRuneReference{std::string(patch), runes.contains(cosmic_insight), pick_rate};
}

FlashCooldown estimate_flash_cooldown(const LivePlayer* player, bool is_aram, const FlashRuneReference* reference) {
    constexpr double base = 30'000;  // 300 s by 100 parts
    FlashCooldown cooldown;
    read_runes(cooldown, player, is_aram, reference);
    const std::uint64_t rune = cooldown.has_cosmic_insight ? cosmic_insight_haste : 0;
    const std::uint64_t live = item_haste(player) + (is_aram ? abyss_spell_haste : 0);
    cooldown.summoner_haste = live + rune;
    cooldown.known_summoner_haste = live + (cooldown.evidence_is_known ? rune : 0);
    // Rounded to the nearest second: no haste gives 300, the rune alone 30000 / 118 = 254, the
    // rune with 12 from items 30000 / 130 = 231. If the rune is assumed in that last case, the
    // known haste is 12 and not 30.
    cooldown.seconds = static_cast<std::uint64_t>(base / static_cast<double>(100 + cooldown.summoner_haste) + 0.5);
    return cooldown;
}

Json cooldown_evidence(const FlashCooldown& cooldown, const FlashRuneReference* reference) {
    // read_runes names the popular page as source only when the reference isn't null, so it can be
    // read below. A null assumedCosmicInsight means that no page was assumed, false that the
    // assumed page lacks the rune.
    const bool is_assumed = cooldown.rune_source == popular_page;
    return Json::object({{"cooldownSeconds", cooldown.seconds},
                         {"summonerHaste", cooldown.summoner_haste},
                         {"knownSummonerHaste", cooldown.known_summoner_haste},
                         {"runeEvidenceKnown", cooldown.evidence_is_known},
                         {"runeSource", cooldown.rune_source},
                         {"assumedCosmicInsight", is_assumed ? Json(cooldown.has_cosmic_insight) : Json()},
                         {"runeReference", is_assumed ? Json::object({{"sourcePatch", reference->source_patch},
                                                                      {"pickRate", reference->pick_rate}})
                                                      : Json()}});
}

}
