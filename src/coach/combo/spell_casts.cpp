/*
 * Answers, from fixed tables keyed by champion and slot letter, how a spell that is cast twice or
 * again counts in a combo. GenericSimulation::is_admitted first lets a lone cast be raised to
 * number 2, then asks whether a later cast is merely a second half, and last whether it may come
 * again after its cooldown. A spell that no row names keeps its number and may not repeat.
 */
#include "coach/combo/spell_casts.hpp"
#include <algorithm>
#include <span>

namespace tarnivel::coach {

namespace {

struct TwoCasts {
    std::string_view champion, slot, not_learned, assumption, note;
};
constexpr TwoCasts two_casts[] = {
    {"camille", "E", "卡蜜尔E未学习或等级未知", "单个E假设挂墙后再次施放并命中"},
    {"irelia", "E", "艾瑞莉娅E未学习或等级未知", "单个E按两段施放并命中计算"},
    {"sylas", "E", "塞拉斯E未学习或等级未知", "单个E按两段施放并命中计算", "塞拉斯E第一段位移及被动层数未完整计算"},
    {"syndra", "W", "辛德拉W未学习或等级未知", "单个W按拾取后投掷并命中计算"},
    {"zoe", "Q", "佐伊Q未学习或等级未知", "单个Q假设发射、重定向后命中"},
};

// Spells whose second cast is a part of the first
constexpr std::pair<std::string_view, std::string_view> second_halves[] = {
    {"anivia", "Q"}, {"irelia", "E"}, {"monkeyking", "R"}, {"swain", "R"}, {"urgot", "R"}, {"vi", "E"}};

// Spells that a combo may hold again once they are ready. The first list counts on any run, the second only where the
// target's health is followed.
constexpr std::pair<std::string_view, std::string_view> repeated_spells[] = {
    {"ahri", "QR"}, {"annie", "Q"}, {"darius", "Q"}, {"drmundo", "Q"}, {"elise", "Q"},
    {"lux", "QR"},  {"milio", "Q"}, {"vayne", "Q"},  {"yone", "Q"},
};
constexpr std::pair<std::string_view, std::string_view> repeated_when_followed[] = {
    {"anivia", "E"},  {"ezreal", "Q"},      {"hecarim", "Q"},   {"illaoi", "W"},      {"kaisa", "Q"},
    {"karma", "Q"},   {"kassadin", "R"},    {"katarina", "QE"}, {"kayn", "Q"},        {"kennen", "QW"},
    {"kindred", "Q"}, {"lillia", "Q"},      {"lissandra", "Q"}, {"mordekaiser", "Q"}, {"nasus", "Q"},
    {"orianna", "Q"}, {"pantheon", "Q"},    {"rengar", "QE"},   {"swain", "Q"},       {"syndra", "Q"},
    {"thresh", "Q"},  {"twistedfate", "Q"}, {"viego", "Q"},     {"viktor", "Q"},      {"vladimir", "Q"},
};

// The second string of an entry is a set of letters, searched as text, so "QR" matches both "Q"
// and "R".
bool lists(std::span<const std::pair<std::string_view, std::string_view>> spells, std::string_view champion,
           std::string_view action) {
    return std::ranges::any_of(
        spells, [&](const auto& entry) { return entry.first == champion && entry.second.contains(action); });
}

}

bool cast_twice_in_one(ComboRun& run, SpellCast& cast) {
    const auto* const row = std::ranges::find_if(
        two_casts, [&](const TwoCasts& two) { return two.champion == run.fight.champion && two.slot == cast.action; });
    // A combo that names the action twice already holds both casts, so they keep the numbers 1 and
    // 2 and no assumption is noted.
    if (row == std::end(two_casts) || run.fight.count(cast.action) != 1) return true;
    // An unknown rank is treated as rank 0, and the row's own text is noted in place of the
    // general one.
    if (run.rank(cast.action).value_or(0) == 0) {
        run.combat.leave_out(row->not_learned);
        return false;
    }
    cast.number = 2;
    run.combat.assume(row->assumption);
    if (!row->note.empty()) run.combat.leave_out(row->note);
    return true;
}

// A lone E of irelia that cast_twice_in_one raised to number 2 passes here as well.
bool is_second_half(const ComboRun& run, const SpellCast& cast) {
    return run.combat.is_tracked() && cast.number == 2 && lists(second_halves, run.fight.champion, cast.action);
}

bool may_repeat_after_cooldown(const ComboRun& run, std::string_view action) {
    return lists(repeated_spells, run.fight.champion, action) ||
           (run.combat.is_tracked() && lists(repeated_when_followed, run.fight.champion, action));
}

}
