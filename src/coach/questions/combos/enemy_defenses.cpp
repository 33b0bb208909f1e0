/*
 * Lists what could keep an enemy alive through a combo: his champion's own ability, his barrier or
 * heal, and his items. enemy_defenses gathers them in that order as short kind strings, and the
 * methods of the result turn these into localized names, notes and JSON. Kinds that start with
 * champion_ take their text from the champion, the others from the kind itself. The stored views
 * point at constants in static storage, so the result doesn't depend on the player it was built
 * from.
 */
#include "coach/questions/combos/enemy_defenses.hpp"
#include <algorithm>
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "coach/combo/attacker.hpp"

namespace tarnivel::coach {

namespace {

// Ids 2003 and 2031 share one kind, so a kind alone doesn't tell which item was found.
constexpr std::pair<std::uint64_t, std::string_view> defensive_items[] = {
    {2003, "potion"}, {2031, "potion"}, {2420, "armguard_stasis"}, {2502, "unending_despair"}, {3026, "guardian_angel"},
    {3040, "seraph"}, {3053, "sterak"}, {3102, "banshee"},         {3107, "redemption"},       {3156, "maw"},
    {3157, "zhonya"}, {3190, "locket"}, {3814, "edge_of_night"},   {6333, "death_dance"},      {6673, "shieldbow"},
};
constexpr std::string_view shielded[] = {"shen", "sett", "yone", "yasuo", "riven", "mordekaiser"};
constexpr std::string_view healed[] = {"aatrox", "warwick"};

std::string_view own_defense(std::string_view champion, EnemyDefenses& defenses) {
    for (const auto& [kind, champions] : {std::pair("champion_shield", std::span<const std::string_view>(shielded)),
                                          std::pair("champion_healing", std::span<const std::string_view>(healed))})
        if (const auto found = std::ranges::find(champions, champion); found != champions.end()) {
            defenses.kinds.emplace_back(kind);
            // This is the element of the static list, not the argument, whose text belongs to the
            // player.
            return *found;
        }
    return {};
}

std::string champion_text(std::string_view champion, const char* what, std::string_view locale) {
    return champion.empty() ? std::string()
                            : std::string(native_text(locale, fmt::format("defense.{}.{}", champion, what)));
}

}

bool EnemyDefenses::has(std::string_view kind) const { return std::ranges::find(kinds, kind) != kinds.end(); }

std::string EnemyDefenses::name(std::string_view kind, std::string_view locale) const {
    return kind.starts_with("champion_") ? champion_text(champion, "name", locale)
                                         : std::string(native_text(locale, fmt::format("defense.{}", kind)));
}
std::vector<std::string> EnemyDefenses::names(std::string_view locale) const {
    std::vector<std::string> all;
    for (const std::string_view kind : kinds) all.push_back(name(kind, locale));
    return all;
}
std::string EnemyDefenses::short_note(std::string_view locale) const {
    return champion_text(champion, "short", locale);
}
std::string EnemyDefenses::long_note(std::string_view locale) const { return champion_text(champion, "long", locale); }

Json EnemyDefenses::to_json() const {
    Json list = Json::array();
    for (const std::string_view kind : kinds) list.push(Json::object({{"kind", kind}, {"cooldownKnown", false}}));
    return list;
}

EnemyDefenses enemy_defenses(const LivePlayer& player) {
    EnemyDefenses found;
    // own_defense also adds its kind to found, so the champion and his kind are filled together or
    // both stay empty.
    found.champion = own_defense(player.champion, found);
    bool are_spells_known = true;
    for (const auto& [spell, kind] : {std::pair(SummonerSpell::barrier, "barrier"), {SummonerSpell::heal, "heal"}}) {
        const auto has = player.has_spell(spell);
        if (has == true) found.kinds.emplace_back(kind);
        // An empty optional means that the spell couldn't be read. It adds no kind but keeps
        // are_known false, so that a missing kind isn't taken for a missing spell.
        are_spells_known &= has.has_value();
    }
    const CarriedItems carried(player);
    // An enemy with items 2003 and 2031 gets "potion" once, since a kind that was already found
    // isn't added again.
    for (const LiveItem& item : carried)
        for (const auto& [id, kind] : defensive_items)
            if (item.id == id && !found.has(kind)) found.kinds.push_back(kind);
    found.are_known = are_spells_known && carried.are_known();
    return found;
}

std::string watch_for(const EnemyDefenses& defenses, std::string_view locale) {
    const auto names = defenses.names(locale);
    return std::string(
        native_text(locale, "kill.watch_for", fmt::arg("names", join(names, locale == "en-US" ? ", " : "、"))));
}

}
