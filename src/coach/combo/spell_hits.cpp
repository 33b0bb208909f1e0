/*
 * Records spells that deal their damage in several hits, under another label or with a second
 * part, and notes what the result doesn't cover. All of it is driven by tables keyed by champion
 * and slot, so a new case is usually a new row. GenericSimulation::cast asks for the notes of the
 * cast before it works out damage; once the spell lands, the notes on its effects come next, and
 * last the question whether items and runes react. Hit counts in the tables are checked against
 * the profile, and a mismatch fails the run.
 */
#include "coach/combo/spell_hits.hpp"
#include <algorithm>
#include <utility>

namespace tarnivel::coach {

namespace {

// So many hits, as the profile must say where it has a member for that; more where a condition holds
struct HitCount {
    // The count the code works with; member, when not empty, names the profile value that must
    // equal it.
    int hits = 1;
    std::string_view member;
};
struct SpellHits {
    std::string_view champion, slot;
    std::string_view label;  // {} stands for the number
    std::string_view note, assumption;
    HitCount count;
    // Shares needn't add up to 1: eight hits of 1/8 give hecarim's W its damage once, while eight
    // of 0.25 give monkeyking's R twice its damage.
    double share = 1;          // of the spell's damage, that each hit deals
    std::string_view later;    // the profile's factor of all but the first
    Condition condition = {};  // for the count that follows
    // Zero hits mean that the row has no larger count, and the condition is then not asked at all.
    HitCount full = {.hits = 0};
};
// The slot must match in full here, so a champion with several such spells has a row for each of
// them.
constexpr SpellHits spell_hits[] = {
    {"thresh", "R", "锤石R首面墙", "锤石R墙体碰撞、控制和时序未核验", "R需碰到第一面墙"},
    {"pyke", "E", "派克E回程", "派克E回程命中和触发时序未核验"},
    {.champion = "swain",
     .slot = "Q",
     .label = "斯维因Q第{}发",
     .note = "斯维因Q弹体命中数和距离未核验",
     .later = "extraBoltRatio",
     .condition = Condition::swain_five_bolts,
     .full = {5, "boltCount"}},
    {"swain", "W", "斯维因W爆发", "斯维因W爆发、E回程及灵魂治疗时序未核验"},
    {"swain", "E", "斯维因E回程", "斯维因W爆发、E回程及灵魂治疗时序未核验"},
    {"neeko", "R", "妮蔻R爆发", "妮蔻R落地时序、护盾和控制未核验"},
    {"katarina",
     "R",
     "卡特琳娜R第{}段",
     "卡特琳娜R物理部分、命中特效、持续命中与时序未计或未核验",
     {},
     {15, "hitCount"}},
    {.champion = "syndra",
     .slot = "R",
     .label = "辛德拉R第{}球",
     .note = "辛德拉场上球数、碎片升级、斩杀和逐球时序未核验",
     .count = {3, "minSpheres"},
     .condition = Condition::r_seven_spheres,
     .full = {7, "maxSpheres"}},
    {"jax", "E", "贾克斯E反击", "贾克斯E闪避数、触发时序、减伤和控制未核验"},
    {.champion = "zac",
     .slot = "R",
     .label = "扎克R第{}跳",
     .note = "扎克R持续命中与各跳时序未核验",
     .later = "subsequentMultiplier",
     .condition = Condition::r_full_bounces,
     .full = {4, "hitCount"}},
    {"fizz", "R", "菲兹R鲨鱼", "菲兹R距离、鲨鱼延迟及控制时序未核验"},
    {"hecarim", "W", "人马W持续伤害", "人马W持续命中、治疗与双抗未完整计算", {}, {8, "hitCount"}, 1.0 / 8},
    {"warwick", "R", "R第{}段", "狼人R分段比例、治疗和额外命中特效未核验", {}, {3, "hitCount"}, 1.0 / 3},
    {"monkeyking", "R", "R第{}段", "悟空R转圈时序、分身与额外触发未核验", {}, {8, "hitCount"}, 0.25},
    {"diana", "W", "皎月W球体", "皎月W球体时序、护盾及装备符文逐段触发未核验", {}, {3, "hitCount"}},
    {"diana", "R", "皎月R爆炸", "皎月R延迟时序和额外目标伤害未核验"},
    {"nocturne", "E", "梦魇E持续伤害", "梦魇E持续伤害时序和控制未核验"},
    {.champion = "masteryi",
     .slot = "Q",
     .label = "Q第{}段",
     .note = "剑圣Q命中特效和暴击未完整计算",
     .later = "subsequentMultiplier",
     .condition = Condition::isolated,
     .full = {4, "hitCount"}},
    {"kayn", "Q", "Q", "凯隐形态、Q两段命中及逐段触发时序未核验", {}, {2, "hitCount"}},
    {"zoe",
     "W",
     "佐伊W一发",
     "佐伊W碎片本身效果和弹体时序未计",
     "W假设已拾取碎片且三发追踪同一目标",
     {3, "missileCount"}},
    {"nidalee", "W", "奈德丽陷阱持续伤害", "奈德丽陷阱需触发且持续四秒，狩猎状态未计", {}, {4, "ticks"}},
};

// For all but same, the amount comes from a formula of its own in the profile.
enum class Type : std::uint8_t { physical, magic, pure, same };  // the same damage as the spell's own

// What a spell deals after it has landed under its own letter
struct FollowUp {
    std::string_view champion, slot;
    std::string_view label;
    // Names the profile's formula for one hit of the follow-up. It is empty with Type::same, which
    // reuses the damage already worked out for the spell.
    std::string_view member;
    Type type = Type::same;
    std::string_view note;
    HitCount count;
    // When empty, the follow-up is always recorded; otherwise only in a run where the condition
    // holds.
    std::optional<Condition> only_with;
};
constexpr FollowUp follow_ups[] = {
    {"morgana", "R", "莫甘娜R二段", "", Type::same, "莫甘娜R锁链保持及二段触发未核验"},
    {"karma", "W", "卡尔玛W二段", "", Type::same, "卡尔玛W连线保持、治疗与时序未核验"},
    {"graves", "Q", "男枪Q爆炸", "followupDamage", Type::physical, "男枪Q爆炸碰墙与延迟时序未核验"},
    {"sylas", "Q", "塞拉斯Q爆炸", "followupDamage", Type::magic, "塞拉斯Q爆炸时序和被动强化普攻未核验"},
    {"lillia", "Q", "莉莉娅Q外圈", "edgeTrueDamage", Type::pure, ""},
    {"naafiri", "E", "纳亚菲利E二段", "followupDamage", Type::physical, "纳亚菲利E二段及狼群触发时序未核验"},
    {"pantheon", "E", "潘森E盾击", "slamDamage", Type::physical, "潘森E持续命中、免伤和盾击时序未核验"},
    {"neeko",
     "Q",
     "妮蔻Q再次绽放",
     "extraBloomDamage",
     Type::magic,
     "妮蔻Q重复绽放命中、时序及额外触发未核验",
     {2, "extraBlooms"}},
    {"viktor",
     "E",
     "维克托E余震",
     "aftershockDamage",
     Type::magic,
     "维克托E升级状态、余震命中与时序未核验",
     {},
     Condition::e_aftershock},
    {"viktor",
     "R",
     "维克托R持续伤害",
     "tickDamage",
     Type::magic,
     "维克托R持续命中、风暴移动与时序未核验",
     {6, "maxTicks"},
     Condition::r_six_ticks},
};

// The moment at which a note is given. A row belongs to exactly one, so a text that should appear
// at two moments needs two rows.
enum class Notes : std::uint8_t {
    when_cast,  // also of a spell that has no damage
    when_landed,
    when_followed,  // landed, while the target's health is followed
};
struct SpellNote {
    // Several letters may share a row, and several rows may match one action: orianna's Q gets
    // both her "Q" and her "QWR" note.
    std::string_view champion, slots;
    Notes when;
    std::string_view text;
};
constexpr SpellNote spell_notes[] = {
    {"anivia", "W", Notes::when_cast, "艾尼维亚W地形和控制未计"},
    {"blitzcrank", "W", Notes::when_cast, "机器人W移动速度和攻击速度未计"},
    {"caitlyn", "WE", Notes::when_cast, "凯特琳被动层数、网标记与爆头时序未完整计算"},
    {"ekko", "W", Notes::when_cast, "艾克W护盾和控制对对拼的影响"},
    {"graves", "E", Notes::when_cast, "男枪装填及E双抗叠层未计算"},
    {"kaisa", "E", Notes::when_cast, "卡莎E攻速、进化和隐身未计"},
    {"kaisa", "R", Notes::when_cast, "卡莎R护盾与等离子条件未计"},
    {"karma", "E", Notes::when_cast, "卡尔玛E护盾与强化效果未计"},
    {"kayn", "E", Notes::when_cast, "凯隐E治疗、穿墙与时序未计"},
    {"kindred", "R", Notes::when_cast, "千珏R保护和治疗未计"},
    {"masteryi", "R", Notes::when_cast, "剑圣R攻速与时序未计"},
    {"masteryi", "W", Notes::when_cast, "剑圣W治疗和减伤未计"},
    {"mordekaiser", "R", Notes::when_cast, "莫德凯撒R属性偷取和领域效果未计"},
    {"mordekaiser", "W", Notes::when_cast, "莫德凯撒W护盾和治疗未计"},
    {"nasus", "W", Notes::when_cast, "内瑟斯W减速与攻速降低未计"},
    {"neeko", "W", Notes::when_cast, "妮蔻W隐身、分身和移动速度未计"},
    {"orianna", "E", Notes::when_cast, "发条E护盾和附身双抗未计算"},
    {"orianna", "Q", Notes::when_cast, "发条Q假设对手为球路首个命中目标"},
    {"orianna", "QWR", Notes::when_cast, "发条球的位置及技能命中时序未核验"},
    {"pyke", "W", Notes::when_cast, "派克W隐身、移速与治疗时序未计"},
    {"quinn", "R", Notes::when_cast, "奎因R飞行与落地伤害未计"},
    {"quinn", "W", Notes::when_cast, "奎因W视野和移速未计"},
    {"riven", "E", Notes::when_cast, "锐雯E护盾和位移时序未计"},
    {"sylas", "R", Notes::when_cast, "塞拉斯偷取的大招未计算"},
    {"thresh", "W", Notes::when_cast, "锤石W护盾与灯笼位移未计"},
    {"twistedfate", "R", Notes::when_cast, "卡牌R视野和传送时序未计"},
    {"viego", "E", Notes::when_cast, "佛耶戈E攻速、伪装与持续时间未计"},
    {"viktor", "W", Notes::when_cast, "维克托W控制与减速未计"},
    {"warwick", "E", Notes::when_cast, "狼人E减伤和控制未计"},
    {"warwick", "W", Notes::when_cast, "狼人W攻速影响未计"},
    {"zoe", "E", Notes::when_cast, "佐伊E睡眠、唤醒真伤和减魔抗未计"},
    {"zoe", "R", Notes::when_cast, "佐伊R位置与返回时序未计"},

    {"irelia", "QWER", Notes::when_landed, "艾瑞莉娅被动层数、治疗、W减伤及R边缘伤害未完整计算"},
    {"jax", "QWER", Notes::when_landed, "贾克斯R已有普攻计数、双抗和增益时序未核验"},
    {"kayn", "QWER", Notes::when_landed, "凯隐形态、标记持续、变身被动和治疗未完整核验"},
    {"kennen", "QWER", Notes::when_landed, "凯南目标既有标记、控制和攻击时序未核验"},
    {"naafiri", "R", Notes::when_landed, "纳亚菲利R狼群、护盾与减甲未完整计算"},
    {"vi", "R", Notes::when_landed, "蔚R是否叠W层数未核验"},
    {"viego", "R", Notes::when_landed, "佛耶戈R选择附近最低生命比例目标与附身未核验"},
    {"viktor", "Q", Notes::when_landed, "维克托Q护盾与强化持续时序未核验"},
    {"yone", "Q", Notes::when_landed, "永恩Q暴击与普攻命中特效"},
    {"yone", "W", Notes::when_landed, "永恩W护盾对对拼的影响"},
    {"zyra", "R", Notes::when_landed, "婕拉R强化植物及控制未计"},

    {"blitzcrank", "R", Notes::when_followed, "机器人R被动闪电及其冷却未计"},
    {"camille", "Q", Notes::when_followed, "卡蜜尔Q重施窗口、暴击与装备转伤未完整核验"},
    {"lissandra", "R", Notes::when_followed, "丽桑卓R按对敌方施放，自保治疗与金身未计"},
    {"nautilus", "E", Notes::when_followed, "泰坦E只计首波，后续波次及实际命中未计"},
    {"sylas", "W", Notes::when_followed, "塞拉斯W治疗和被动强化普攻未计"},
    {"warwick", "Q", Notes::when_followed, "狼人Q治疗和额外命中特效未计"},
    {"xinzhao", "R", Notes::when_followed, "赵信R远程防御效果未计"},
    {"zac", "QWER", Notes::when_followed, "扎克技能生命消耗、治疗与Q第二目标未完整计算"},
};

// Spells whose damage doesn't set off items and runes while the target's health is followed; the
// note says so.
struct LateSpell {
    std::string_view champion, slots, note;
};
constexpr LateSpell late_spells[] = {
    {"gnar", "QWER", "纳尔形态与装备和符文触发未完整计算"},
    {"jayce", "QWER", "杰斯形态切换的装备和符文触发未完整计算"},
    {"nasus", "R", "内瑟斯R延迟触发装备与符文未计"},
    {"nidalee", "QWER", "奈德丽形态切换的装备和符文触发未完整计算"},
    {"pyke", "E", "派克E延迟触发装备与符文未计"},
    {"swain", "R", "斯维因R延迟触发装备与符文未计"},
    {"thresh", "R", "锤石R延迟触发装备与符文未计"},
    {"urgot", "W", "厄加特W命中特效和符文未计"},
    {"vladimir", "R", "弗拉基米尔R延迟触发装备与符文未计"},
    {"zoe", "W", "佐伊W弹体触发装备与符文未计"},
};

// Gives a pointer into the table itself, which lives as long as the program, or null when no row
// fits. The array's size is deduced, so tables of any length can be passed.
template <class Row, std::size_t size>
const Row* row_of(const Row (&rows)[size], std::string_view champion, std::string_view slot) {
    const auto found =
        std::ranges::find_if(rows, [&](const Row& row) { return row.champion == champion && row.slot == slot; });
    return found == std::end(rows) ? nullptr : found;
}

// Keeps the table and the profile from drifting apart. If the profile says 4 where the row says 3,
// the run fails; a missing number fails it too, as an empty optional equals no number.
void expect_count(ComboRun& run, const SpellCast& cast, const HitCount& count) {
    if (!count.member.empty() && cast[count.member].as_f64() != count.hits) run.fail();
}

// Records one entry for each hit, scaling the expected and the highest damage alike, so the range
// between them keeps its proportions.
void record_hits(ComboRun& run, const SpellCast& cast, const SpellHits& row) {
    const bool is_full = row.full.hits > 0 && run.combat.is(row.condition);
    const HitCount& count = is_full ? row.full : row.count;
    expect_count(run, cast, count);
    // The factor isn't looked up for a single hit, so swain's Q without its condition doesn't
    // depend on extraBoltRatio.
    const double later =
        row.later.empty() || count.hits == 1 ? 1 : run.need(rank_value(*cast.spell, row.later, cast.rank));
    for (int hit = 1; hit <= count.hits; ++hit) {
        // With four hits, a share of 1 and a later factor of 0.5, the hits deal 1, 0.5, 0.5 and
        // 0.5 of the spell's damage, 2.5 times in all.
        const double factor = row.share * (hit == 1 ? 1 : later);
        // Hits are numbered from 1. The label is known only at run time, hence fmt::runtime; one
        // without {} simply ignores the number.
        run.combat.record(fmt::format(fmt::runtime(row.label), hit), cast.expected * factor, cast.most * factor);
    }
    if (!row.assumption.empty()) run.combat.assume(row.assumption);
    run.combat.leave_out(row.note);
}

// The spell's own damage is recorded first under its letter, then the follow-up under its label,
// so where health is followed the second part comes after the first.
void record_follow_up(ComboRun& run, const SpellCast& cast, const FollowUp& row) {
    run.combat.record(std::string(cast.action), cast.expected, cast.most);
    if (!row.note.empty()) run.combat.leave_out(row.note);
    // The note above is given even when the condition doesn't hold and the follow-up is dropped.
    if (row.only_with && !run.combat.is(*row.only_with)) return;
    if (row.type == Type::same) {
        run.combat.record(std::string(row.label), cast.expected, cast.most);
        return;
    }
    // From here on the damage comes from the profile. For neeko's Q, extraBlooms must be 2, and
    // the amount is then recorded twice in full rather than split.
    expect_count(run, cast, row.count);
    const double amount = run.need(formula_value(*cast.spell, row.member, cast.rank, run.stats));
    const DamageParts damage = row.type == Type::physical ? physical_damage(amount)
                               : row.type == Type::magic  ? magic_damage(amount)
                                                          : true_damage(amount);
    for (int hit = 0; hit < row.count.hits; ++hit) run.combat.record(std::string(row.label), damage);
}

// Goes through the whole table instead of stopping at the first match, because an action may have
// several notes for the same moment.
bool add_notes(ComboRun& run, std::string_view action, Notes when) {
    bool has_any = false;
    for (const SpellNote& row : spell_notes) {
        if (row.when != when || row.champion != run.fight.champion || !row.slots.contains(action)) continue;
        run.combat.leave_out(row.text);
        has_any = true;
    }
    return has_any;
}

}

// No champion and slot stands in both tables, so the order of the two searches decides nothing.
// The search goes by cast.slot, while the notes go by the action.
bool record_spell_hits(ComboRun& run, const SpellCast& cast) {
    if (const SpellHits* row = row_of(spell_hits, run.fight.champion, cast.slot))
        record_hits(run, cast, *row);
    else if (const FollowUp* follow_up = row_of(follow_ups, run.fight.champion, cast.slot))
        record_follow_up(run, cast, *follow_up);
    else
        return false;
    return true;
}

// The result matters to GenericSimulation::cast: a spell that has a note but no damage object ends
// there without a further message.
bool note_spell(ComboRun& run, std::string_view action) { return add_notes(run, action, Notes::when_cast); }

// Notes that apply in any run come first, then those that make sense only while the target's
// health is followed.
void note_spell_effects(ComboRun& run, std::string_view action) {
    add_notes(run, action, Notes::when_landed);
    if (run.combat.is_tracked()) add_notes(run, action, Notes::when_followed);
}

bool sets_off_effects(ComboRun& run, std::string_view action) {
    // Without followed health the table isn't consulted, so late spells set off effects as well
    // and get no note.
    if (!run.combat.is_tracked()) return true;
    for (const LateSpell& row : late_spells) {
        if (row.champion != run.fight.champion || !row.slots.contains(action)) continue;
        run.combat.leave_out(row.note);
        return false;
    }
    return true;
}

}
