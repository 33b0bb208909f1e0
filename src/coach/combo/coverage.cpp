/*
 * Collects what a combo's figure leaves out or takes on trust. combo_coverage goes through the
 * champion, the four spell slots, the items and the runes, and gathers texts and codes in two
 * sets, which it returns as lists with a grade and a status for each slot. add_note_codes later
 * adds codes for what a run itself has noted. Data that is unknown is reported as a gap.
 */
#include "coach/combo/coverage.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/combat_values.hpp"
#include "coach/combo/attacker.hpp"
#include "coach/combo/profile_values.hpp"

namespace tarnivel::coach {

namespace {

using Texts = std::set<std::string, std::less<>>;

constexpr std::string_view overestimated[] = {"ahri", "ekko", "kennen", "tryndamere", "zed"};

struct ChampionCode {
    std::string_view champion;
    Words actions;  // one of which the combo must have
    std::string_view code;
};
// A code applies only if the combo has one of the listed actions: Jinx with W and E alone gets
// none.
const ChampionCode champion_codes[] = {
    {"yasuo", {"Q", "AA"}, "windbrothers:critical_and_onhit_interactions_unverified"},
    {"yone", {"Q", "AA"}, "windbrothers:critical_and_onhit_interactions_unverified"},
    {"jinx", {"Q", "AA"}, "jinx:weapon_and_switch_unobserved"},
    {"lulu", {"AA", "E", "Q"}, "lulu:pix_position_and_timing_unobserved"},
    {"ezreal", {"Q", "W"}, "ezreal:q_onhit_and_timing_unverified"},
    {"caitlyn", {"AA", "E", "W"}, "caitlyn:headshot_stack_and_timing_unobserved"},
};

// Notes are matched by their whole text, so a wording changed here or where the note is written,
// but not in both, loses its code without any error.
constexpr std::pair<std::string_view, std::string_view> note_codes[] = {
    {"布甲鞋对强化普攻的减伤未完整计算", "item:steelcaps:empowered_attack_unverified"},
    {"烬R已损生命插值、命中数量及触发时序未核验", "jhin:r_interpolation_and_timing_unverified"},
    {"卢锡安被动暴击与触发、大招额外弹数和时序未核验", "lucian:passive_and_r_interactions_unverified"},
    {"卡莎已有等离子、W进化及触发顺序未核验", "kaisa:plasma_stacks_and_order_unverified"},
    {"厄斐琉斯当前武器、弹药及武器特效未确认", "aphelios:weapon_and_ammo_unobserved"},
    {"塞拉斯被动既有层数和装备触发顺序未核验", "sylas:passive_damage_and_timing_unverified"},
};

// The first match wins: a first stage outranks a full profile, and the spell catalog is asked only
// when the profile has nothing for the slot. Whatever the catalog doesn't mark as free of direct
// damage is "unsupported".
std::string_view slot_status(std::string_view champion, std::string_view slot) {
    const Json& profile = combo_profile(champion);
    const Json& spell = profile[slot];
    if (spell["firstStageOnly"] == Json(true) || (champion == "aphelios" && slot == "Q")) return "first_stage";
    // Some deal their damage with attacks alone, or have it under the names of two forms.
    const auto is_form = [&](const Json::Member& other) {
        // With no "Q" entry, a "Q2" that has a damage object makes Q "full". Asking for that
        // object keeps out members that merely start with the same letter.
        return other.key.size() > 1 && other.key.starts_with(slot) && other.value["damage"].is_object();
    };
    if (!spell.is_null() || std::ranges::any_of(profile.members(), is_form)) return "full";
    const Json& known = spell_catalog()["champions"][champion][slot]["damageStatus"];
    return known == Json("no_direct_damage") ? "no_damage" : "unsupported";
}

// Whether the effect that an item or a rune has on damage is played, or there is none
bool is_played(const Json& values) { return values.is_object() && values["offense"] != Json("unmodeled"); }

// An item that the combat values don't list counts as not played, so it is reported by its id.
void add_items(const LivePlayer& attacker, Texts& left_out) {
    const CarriedItems items(attacker);
    if (!items.are_known()) left_out.insert("装备资料");
    for (const LiveItem& item : items)
        if (!is_played(combat_values()["items"][std::to_string(item.id)]))
            left_out.insert(fmt::format("装备{}伤害效果", item.id));
}

void add_runes(const OwnState& own, Texts& left_out, Texts& unverified) {
    constexpr std::uint64_t conqueror = 8010, cut_down = 8017;
    // Unknown runes are not the same as no runes: both rune groups are reported as missing.
    if (!own.rune_ids) {
        left_out.insert({"基石符文资料", "次级符文资料"});
        return;
    }
    for (const std::uint64_t id : *own.rune_ids) {
        // This rune and Conqueror are reported whatever the combat values say of them, so they are
        // tested before the general lookup.
        if (id == cut_down) {
            left_out.insert("砍倒与真实伤害及触发时序的交互待核验");
            unverified.insert("rune:cut_down:true_damage_and_timing_unverified");
        } else if (id == conqueror) {
            left_out.insert("征服者换算及先前层数待核验");
            unverified.insert("rune:conqueror_adaptive_and_prior_stacks");
        } else if (!is_played(combat_values()["runes"][std::to_string(id)])) {
            left_out.insert(fmt::format("符文{}效果", id));
        }
    }
}

}

// A code that is already in the list isn't added again, so it can be called for several runs.
void add_note_codes(ComboCoverage& coverage, std::span<const std::string> notes) {
    for (const auto& [text, code] : note_codes)
        if (std::ranges::find(notes, text) != notes.end() &&
            std::ranges::find(coverage.unverified, code) == coverage.unverified.end())
            coverage.unverified.emplace_back(code);
}

// These are the texts that GenericSimulation::play() leaves out of its combos; a change there has
// to be made here too.
bool is_general_note(std::string_view note) {
    return one_of(note,
                  {"其他英雄效果和特殊普攻", "未计算的装备与符文效果", "英雄被动和特殊普攻", "目标状态及双抗变化"});
}

bool is_overestimated(std::string_view champion) {
    return std::ranges::find(overestimated, champion) != std::end(overestimated);
}

ComboCoverage combo_coverage(std::string_view champion, std::span<const std::string> actions,
                             const LivePlayer& attacker, const OwnState& own) {
    // Sets, so the lists come out sorted and several sources may report the same thing.
    Texts left_out, unverified;
    const bool is_over = is_overestimated(champion);
    if (!is_over) unverified.insert("reference:alternate_scenario");  // nothing to compare with
    for (const auto& [of, with, code] : champion_codes) {
        const auto matters = [&](const std::string& action) { return one_of(action, with); };
        if (of == champion && std::ranges::any_of(actions, matters)) unverified.emplace(code);
    }

    Json statuses = Json::object();
    for (const char* slot : {"Q", "W", "E", "R"}) {
        const std::string_view status = slot_status(champion, slot);
        statuses.set(slot, status);
        // The status is given for all four slots, but a gap is reported only for a slot that the
        // combo uses.
        if (one_of(status, {"first_stage", "unsupported"}) && std::ranges::find(actions, slot) != actions.end())
            left_out.insert(fmt::format("{}技能未完整计算", slot));
    }
    add_items(attacker, left_out);
    add_runes(own, left_out, unverified);
    return {is_over ? "over" : "untested",
            {left_out.begin(), left_out.end()},
            {unverified.begin(), unverified.end()},
            std::move(statuses)};
}

}
