/*
 * Links a champion's name to the function that makes its rules. Each function takes the run of a
 * combo and hands back a new object that the caller owns, so the champions' classes can stay
 * hidden in their own source files. The object keeps references to the run and its combat, so the
 * run must outlive it. Its marks and counters belong to one combo; used for a second, it would
 * start with what the first left behind. The champions' sources also get ChampionMechanics from
 * here, and <utility> for std::exchange.
 */
#pragma once
#include <string_view>
#include <utility>
#include "coach/combo/champion_mechanics.hpp"

namespace tarnivel::coach {

// These must be defined in this namespace but outside the unnamed one that holds the class, or the
// linker won't find them for the table below. They share one signature so that they fit its
// function pointers.
MechanicsPtr aatrox(ComboRun& run);
MechanicsPtr ahri(ComboRun& run);
MechanicsPtr anivia(ComboRun& run);
MechanicsPtr aphelios(ComboRun& run);
MechanicsPtr ashe(ComboRun& run);
MechanicsPtr blitzcrank(ComboRun& run);
MechanicsPtr brand(ComboRun& run);
MechanicsPtr caitlyn(ComboRun& run);
MechanicsPtr camille(ComboRun& run);
MechanicsPtr chogath(ComboRun& run);
MechanicsPtr darius(ComboRun& run);
MechanicsPtr diana(ComboRun& run);
MechanicsPtr drmundo(ComboRun& run);
MechanicsPtr ekko(ComboRun& run);
MechanicsPtr elise(ComboRun& run);
MechanicsPtr evelynn(ComboRun& run);
MechanicsPtr ezreal(ComboRun& run);
MechanicsPtr fiora(ComboRun& run);
MechanicsPtr fizz(ComboRun& run);
MechanicsPtr gnar(ComboRun& run);
MechanicsPtr graves(ComboRun& run);
MechanicsPtr hecarim(ComboRun& run);
MechanicsPtr illaoi(ComboRun& run);
MechanicsPtr irelia(ComboRun& run);
MechanicsPtr jarvaniv(ComboRun& run);
MechanicsPtr jax(ComboRun& run);
MechanicsPtr jayce(ComboRun& run);
MechanicsPtr jhin(ComboRun& run);
MechanicsPtr jinx(ComboRun& run);
MechanicsPtr kaisa(ComboRun& run);
MechanicsPtr karma(ComboRun& run);
MechanicsPtr kassadin(ComboRun& run);
MechanicsPtr katarina(ComboRun& run);
MechanicsPtr kayn(ComboRun& run);
MechanicsPtr kennen(ComboRun& run);
MechanicsPtr kindred(ComboRun& run);
MechanicsPtr leesin(ComboRun& run);
MechanicsPtr lillia(ComboRun& run);
MechanicsPtr lissandra(ComboRun& run);
MechanicsPtr lucian(ComboRun& run);
MechanicsPtr lulu(ComboRun& run);
MechanicsPtr lux(ComboRun& run);
MechanicsPtr masteryi(ComboRun& run);
MechanicsPtr monkeyking(ComboRun& run);
MechanicsPtr mordekaiser(ComboRun& run);
MechanicsPtr morgana(ComboRun& run);
MechanicsPtr naafiri(ComboRun& run);
MechanicsPtr nasus(ComboRun& run);
MechanicsPtr nautilus(ComboRun& run);
MechanicsPtr neeko(ComboRun& run);
MechanicsPtr nidalee(ComboRun& run);
MechanicsPtr nocturne(ComboRun& run);
MechanicsPtr orianna(ComboRun& run);
MechanicsPtr pantheon(ComboRun& run);
MechanicsPtr pyke(ComboRun& run);
MechanicsPtr qiyana(ComboRun& run);
MechanicsPtr quinn(ComboRun& run);
MechanicsPtr rengar(ComboRun& run);
MechanicsPtr riven(ComboRun& run);
MechanicsPtr sett(ComboRun& run);
MechanicsPtr swain(ComboRun& run);
MechanicsPtr sylas(ComboRun& run);
MechanicsPtr thresh(ComboRun& run);
MechanicsPtr twistedfate(ComboRun& run);
MechanicsPtr urgot(ComboRun& run);
MechanicsPtr vayne(ComboRun& run);
MechanicsPtr veigar(ComboRun& run);
MechanicsPtr vex(ComboRun& run);
MechanicsPtr vi(ComboRun& run);
MechanicsPtr viego(ComboRun& run);
MechanicsPtr viktor(ComboRun& run);
MechanicsPtr vladimir(ComboRun& run);
MechanicsPtr warwick(ComboRun& run);
MechanicsPtr xerath(ComboRun& run);
MechanicsPtr xinzhao(ComboRun& run);
MechanicsPtr yasuo(ComboRun& run);
MechanicsPtr yone(ComboRun& run);
MechanicsPtr zoe(ComboRun& run);
MechanicsPtr zyra(ComboRun& run);
// One function for several names: six rows at the end of the table point to it.
MechanicsPtr uncounted_attacker(ComboRun& run);  // whose attacks aren't attacks of the ordinary kind

// The keys are in lower case without spaces or apostrophes, as in "drmundo" or "chogath", and
// string_view compares exactly, so "Aatrox" would not match. Except for the last six rows, a key
// is spelled like its function. A new champion needs a definition, a declaration above and a row
// here; without the row it still compiles, but the table doesn't lead to it. Nothing in the array
// keeps a key from standing twice. Being inline, it is one object for all sources that include it,
// and no mechanics are made until a function is called.
inline constexpr std::pair<std::string_view, MechanicsPtr (*)(ComboRun&)> champions_with_mechanics[] = {
    {"aatrox", aatrox},
    {"ahri", ahri},
    {"anivia", anivia},
    {"aphelios", aphelios},
    {"ashe", ashe},
    {"blitzcrank", blitzcrank},
    {"brand", brand},
    {"caitlyn", caitlyn},
    {"camille", camille},
    {"chogath", chogath},
    {"darius", darius},
    {"diana", diana},
    {"drmundo", drmundo},
    {"ekko", ekko},
    {"elise", elise},
    {"evelynn", evelynn},
    {"ezreal", ezreal},
    {"fiora", fiora},
    {"fizz", fizz},
    {"gnar", gnar},
    {"graves", graves},
    {"hecarim", hecarim},
    {"illaoi", illaoi},
    {"irelia", irelia},
    {"jarvaniv", jarvaniv},
    {"jax", jax},
    {"jayce", jayce},
    {"jhin", jhin},
    {"jinx", jinx},
    {"kaisa", kaisa},
    {"karma", karma},
    {"kassadin", kassadin},
    {"katarina", katarina},
    {"kayn", kayn},
    {"kennen", kennen},
    {"kindred", kindred},
    {"leesin", leesin},
    {"lillia", lillia},
    {"lissandra", lissandra},
    {"lucian", lucian},
    {"lulu", lulu},
    {"lux", lux},
    {"masteryi", masteryi},
    {"monkeyking", monkeyking},
    {"mordekaiser", mordekaiser},
    {"morgana", morgana},
    {"naafiri", naafiri},
    {"nasus", nasus},
    {"nautilus", nautilus},
    {"neeko", neeko},
    {"nidalee", nidalee},
    {"nocturne", nocturne},
    {"orianna", orianna},
    {"pantheon", pantheon},
    {"pyke", pyke},
    {"qiyana", qiyana},
    {"quinn", quinn},
    {"rengar", rengar},
    {"riven", riven},
    {"sett", sett},
    {"swain", swain},
    {"sylas", sylas},
    {"thresh", thresh},
    {"twistedfate", twistedfate},
    {"urgot", urgot},
    {"vayne", vayne},
    {"veigar", veigar},
    {"vex", vex},
    {"vi", vi},
    {"viego", viego},
    {"viktor", viktor},
    {"vladimir", vladimir},
    {"warwick", warwick},
    {"xerath", xerath},
    {"xinzhao", xinzhao},
    {"yasuo", yasuo},
    {"yone", yone},
    {"zoe", zoe},
    {"zyra", zyra},
    {"azir", uncounted_attacker},
    {"belveth", uncounted_attacker},
    {"corki", uncounted_attacker},
    {"kalista", uncounted_attacker},
    {"kled", uncounted_attacker},
    {"zeri", uncounted_attacker},
};

}
