/*
 * Finds the champion's rule, turns the combo's actions into a suffix and looks up the text under
 * both together. The small helpers answer questions of count and order, and the champion functions
 * join the answers. Their pieces and the order in which they are joined must match the keys in
 * texts/combos.json, so changing either means changing the keys too.
 */
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "coach/combo/coverage.hpp"

// Which text a champion's combo has follows from a few facts about its actions. The names of those that hold, behind
// the champion's, are the text's key; where there is none, nothing needs to be said.
namespace tarnivel::coach {

namespace {

using Actions = std::span<const std::string>;

std::size_t count_of(Actions actions, std::string_view action) {
    return static_cast<std::size_t>(std::ranges::count(actions, action));
}
bool has(Actions actions, std::string_view action) { return count_of(actions, action) > 0; }
// The result is a view into the caller's actions and starts behind the first match. It's empty
// both when the action is missing and when it comes last.
Actions after_first(Actions actions, std::string_view action) {
    const auto found = std::ranges::find(actions, action);
    return found == actions.end() ? Actions() : Actions(found + 1, actions.end());
}
// Only the first occurrence of action counts as the start, so AA, E, AA has an AA after E, while
// AA, E has none.
bool comes_after(Actions actions, std::string_view later, std::string_view action) {
    return has(after_first(actions, action), later);
}

std::string named(bool holds, const char* name) { return holds ? std::string("_") + name : std::string(); }
// "_q_r" when the combo has Q and R, of those asked for
std::string spells(Actions actions, Words asked) {
    std::string names;
    // The pieces follow the order asked for, not that of the combo: R, Q asked for as Q and R
    // still gives "_q_r".
    for (const std::string_view action : asked) names += named(has(actions, action), ascii_lower(action).c_str());
    return names;
}

std::string diana(Actions a) {
    if (count_of(a, "E") < 2) return spells(a, {"W"});
    // A missing Q is found at the end, which is never before E, so it counts as no reset. Q, E, E
    // gives "_reset" and E, Q, E gives "_again".
    const bool has_reset = std::ranges::find(a, "Q") < std::ranges::find(a, "E");
    return std::string(has_reset ? "_reset" : "_again") + spells(a, {"W"});
}
std::string lillia(Actions a) {
    // R alone gives "_none". E alone gives "_burn" with no letter of its own.
    const bool burns = has(a, "Q") || has(a, "W") || has(a, "E");
    return burns ? "_burn" + spells(a, {"Q", "W", "R"}) : "_none";
}
std::string orianna(Actions a) {
    return spells(a, {"Q"}) + named(has(a, "W") || has(a, "R"), "ball") + named(count_of(a, "AA") >= 2, "attacks");
}
std::string hecarim(Actions a) {
    // Q, E, AA gives "_q_charge", but AA, Q, E gives "_q_e", since no attack follows the E.
    return spells(a, {"Q", "W"}) + named(has(a, "E"), comes_after(a, "AA", "E") ? "charge" : "e");
}
std::string chogath(Actions a) {
    if (!has(a, "E")) return "_none";
    // Attacks before the first E don't count, and more than three count as three: AA, E, AA gives
    // "_1", and E alone gives "_0".
    return "_" + std::to_string(std::min<std::size_t>(count_of(after_first(a, "E"), "AA"), 3));
}
std::string vex(Actions a) {
    const auto later = after_first(a, "E");
    const auto takes_mark = [](const std::string& action) { return one_of(action, {"AA", "Q", "W"}); };
    // The first AA, Q or W after E decides, so E, Q, AA, R gives "_by_q_r". Without an E there is
    // nothing to search, and only R can add a piece.
    const auto taker = std::ranges::find_if(later, takes_mark);
    return (taker == later.end() ? "" : "_by_" + ascii_lower(*taker)) + spells(a, {"R"});
}
std::string nautilus(Actions a) {
    const bool has_attack = has(a, "AA");
    // W needs an attack somewhere in the combo to add a piece: W, AA gives "_aa_shield" and AA, W
    // gives "_aa_w".
    return spells(a, {"E", "AA"}) + named(has_attack && has(a, "W"), comes_after(a, "AA", "W") ? "shield" : "w");
}
// Of those whose W strengthens an attack
std::string attack_after_w(Actions a) {
    return named(has(a, "W"), comes_after(a, "AA", "W") ? "hit" : "w") + spells(a, {"R"});
}
std::string blitzcrank(Actions a) {
    const bool hits = comes_after(a, "AA", "E");
    // The condition covers the whole sum behind the colon, so an E without a later attack drops R
    // as well: E, R gives "_e", while E, AA, R gives "_hit_r".
    return has(a, "E") && !hits ? "_e" : named(hits, "hit") + spells(a, {"R"});
}
std::string zyra(Actions a) {
    if (!has(a, "W")) return "_none";
    return comes_after(a, "E", "W") || comes_after(a, "Q", "W") ? "_plants" : "_seeds";
}
std::string naafiri(Actions a) { return named(count_of(a, "Q") >= 2, "again") + spells(a, {"W"}); }
std::string irelia(Actions a) {
    // A repeated Q goes before W, and W before E, so W, E gives just "_w".
    if (count_of(a, "Q") >= 2) return "_again" + spells(a, {"W"});
    return has(a, "W") ? "_w" : spells(a, {"E"});
}
std::string lissandra(Actions a) { return has(a, "R") ? "_r" : named(count_of(a, "E") >= 2, "again"); }
std::string quinn(Actions a) { return named(has(a, "Q") || has(a, "E"), "mark"); }

// When facts is set, it replaces the list of spells; the two are not combined.
struct Rule {
    std::string_view champion;
    Words spells;  // that make the difference, where no more does
    std::string (*facts)(Actions) = nullptr;
};
const Rule rules[] = {
    {"anivia", {"Q", "R"}},
    {"ashe", {"Q"}},
    {"blitzcrank", {}, blitzcrank},
    {"brand", {"R"}},
    {"chogath", {}, chogath},
    {"darius", {"Q"}},
    {"diana", {}, diana},
    {"elise", {"R", "AA"}},
    {"evelynn", {"W", "Q"}},
    {"fizz", {}, attack_after_w},
    {"graves", {"Q", "AA"}},
    {"hecarim", {}, hecarim},
    {"irelia", {}, irelia},
    {"jax", {"E", "W"}},
    {"kassadin", {}, attack_after_w},
    {"kayn", {"Q"}},
    {"kennen", {"W", "R"}},
    {"kindred", {"W", "E"}},
    {"lillia", {}, lillia},
    {"lissandra", {}, lissandra},
    {"mordekaiser", {"Q"}},
    {"morgana", {"W", "R"}},
    {"naafiri", {}, naafiri},
    {"nautilus", {}, nautilus},
    {"neeko", {"Q", "R"}},
    {"orianna", {}, orianna},
    {"qiyana", {"R"}},
    {"quinn", {}, quinn},
    {"rengar", {"Q", "R"}},
    {"sylas", {"Q", "E"}},
    {"syndra", {"W", "R"}},
    {"twistedfate", {"W"}},
    {"vayne", {"Q", "E"}},
    {"vex", {}, vex},
    {"viego", {"R"}},
    {"xerath", {"R"}},
    {"zac", {"Q", "R"}},
    {"zyra", {}, zyra},
};

}

std::optional<std::string_view> combo_assumption(std::string_view champion, Actions actions, bool english) {
    // Loaded at the first call and kept until the program ends.
    static const Json texts = json_resource("texts/combos.json");
    const auto rule = std::ranges::find(rules, champion, &Rule::champion);
    if (rule == std::end(rules)) return {};
    const std::string facts = rule->facts ? rule->facts(actions) : spells(actions, rule->spells);
    // Brand with an R is looked up as "combo.brand_r", and without one as "combo.brand".
    return texts[fmt::format("combo.{}{}", champion, facts)][english ? "en" : "zh"].as_text();
}

}
