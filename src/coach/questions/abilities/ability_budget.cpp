/*
 * Reckons what a set of skills costs in mana or does to a planned target, and words the result for
 * voice, caption and facts. answer takes the wanted skills one by one; each ends up counted,
 * skipped or, when not learned, left out. Costs and raw damage pile up in members, and tell_mana
 * or tell_damage then turns the sums into the answer, applying resistances at that late point.
 * Because the tallies are never reset, an AbilityBudget serves one question.
 */
#include "coach/questions/abilities/ability_budget.hpp"
#include <algorithm>
#include <map>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/numbers.hpp"
#include "base/game/combat_stats.hpp"
#include "base/game/combat_values.hpp"
#include "base/game/patch_version.hpp"
#include "coach/questions/combos/combo_target.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view ignite = "点燃";  // as the facts name it

// Why there is nothing to reckon
struct Obstacle {
    // code goes into the facts as the reason, while text is the key of the words for the player.
    // Both kinds of missing penetration share one code.
    std::string_view code, text;
};
constexpr Obstacle no_data{"skill_profile_unavailable", "ability.no_data"},
    no_target{"target_missing", "ability.no_target"}, no_defense{"target_defense_unavailable", "ability.no_defense"},
    no_magic_penetration{"penetration_unavailable", "ability.no_magic_penetration"},
    no_armor_penetration{"penetration_unavailable", "ability.no_armor_penetration"},
    no_identity{"target_identity_unavailable", "ability.no_identity"};

struct Stats {
    std::optional<double> ability_power, attack_damage, bonus_attack_damage;
};

std::optional<double> skill_damage(const Json& damage, std::size_t rank, const Stats& stats) {
    double total = 0;
    for (const auto& [name, stat] : {std::pair("base", std::optional(1.0)),
                                     {"ap", stats.ability_power},
                                     {"totalAD", stats.attack_damage},
                                     {"bonusAD", stats.bonus_attack_damage}}) {
        const auto part = damage[name][rank - 1].as_f64();
        if (!part || (*part != 0 && !stat)) return {};
        if (*part != 0) total += *part * *stat;
    }
    return total;
}

bool is_listed(const std::vector<std::string>& names, std::string_view name) {
    return std::ranges::find(names, name) != names.end();
}
void list_once(std::vector<std::string>& names, std::string_view name) {
    if (!is_listed(names, name)) names.emplace_back(name);
}

class AbilityBudget {
public:
    AbilityBudget(const Json& plan, const LiveMatch& match, std::string_view locale)
        : plan_(plan),
          match_(match),
          locale_(locale),
          champion_(match.own_champion()),
          spells_(spell_catalog()["champions"][champion_]),
          level_(match.me() ? champion_level(*match.me()) : std::nullopt),
          asks_for_mana_(plan["family"].as_text() == "mana_budget"),
          stats_(read_stats()) {}

    AbilityAnswer answer() {
        const auto skills = wanted_skills();
        if (!match_.is_classic() || !spells_.is_object() || !skills) return failed(no_data);
        for (const std::string_view skill : *skills) skill == "IGNITE" ? add_ignite() : add_skill(skill);
        // Nothing counted is still an answer with facts, not a failure: the skills may all be
        // unlearned or skipped.
        if (counted_.empty())
            return with_facts(say("ability.nothing", fmt::arg("version", version_note()),
                                  fmt::arg("skipped", note("ability.skipped", skipped_))),
                              "", Json::object());
        return asks_for_mana_ ? tell_mana() : tell_damage();
    }

private:
    template <class... Parts>
    std::string say(std::string_view key, const Parts&... parts) const {
        return std::string(native_text(locale_, key, parts...));
    }
    bool is_english() const { return locale_ == "en-US"; }

    Stats read_stats() const {
        Stats read{match_.own.ability_power, match_.own.attack_damage, {}};
        const auto base =
            level_ ? champion_stat(combat_values()["champions"][champion_], "attackdamage", *level_) : std::nullopt;
        // The total less the champion's own value at this level: 100 against 70 gives 30, and a
        // total below it gives 0. Without a level or an own value this stays unknown, and skills
        // with a bonus ratio are skipped for it.
        if (read.attack_damage && base) read.bonus_attack_damage = std::max(*read.attack_damage - *base, 0.0);
        return read;
    }

    std::optional<std::vector<std::string_view>> wanted_skills() const {
        constexpr std::size_t most = 8;
        // No list means the four skills without Ignite; an empty list stays empty. One unknown
        // name, or more than eight entries, refuses the whole request instead of answering for a
        // part of it.
        if (!plan_["skills"].is_array()) return std::vector<std::string_view>{"Q", "W", "E", "R"};
        std::vector<std::string_view> skills;
        for (const Json& skill : plan_["skills"].items()) {
            if (!one_of(skill, {"Q", "W", "E", "R", "IGNITE"})) return {};
            skills.push_back(text_of(skill));
        }
        return skills.size() <= most ? std::optional(skills) : std::nullopt;
    }

    void skip(std::string_view name) { list_once(skipped_, name); }

    void add_ignite() {
        const auto damage = level_ ? ignite_damage(*level_) : std::nullopt;
        const bool has_ignite = match_.me() && match_.me()->has_spell(SummonerSpell::ignite) == true;
        // A second Ignite is refused like one that the player doesn't have. Ignite adds nothing to
        // the mana, and its damage goes in as true damage, which isn't reduced later.
        if (!has_ignite || is_listed(counted_, ignite) || !level_) return skip(ignite);
        counted_.emplace_back(ignite);
        if (!asks_for_mana_) damage_["true"] += damage.value_or(0);
    }

    // Only Ahri can use her ultimate several times.
    bool may_repeat(std::string_view skill) const { return skill == "R" && champion_ == "ahri"; }

    void add_skill(std::string_view skill) {
        // A plan may name Q, W or E several times, but R counts once at most, or three times for
        // Ahri.
        const std::uint64_t highest = skill == "R" ? 3 : 5, most = may_repeat(skill) ? 3 : 1;
        const auto rank = match_.own.rank(skill);
        const auto used = static_cast<std::uint64_t>(std::ranges::count(counted_, skill));
        // A skill that isn't learned is left out silently; an unknown rank is something else and
        // gets skipped, with a note.
        if (rank == std::uint64_t{0}) return;
        if (!rank || *rank > highest || (skill == "R" && used >= most)) return skip(skill);
        const Json& spell = spells_[skill];
        // Ahri's further casts of R add no mana: at a cost of 100, three casts are counted three
        // times but add 100. Their damage is added each time.
        const bool is_counted = asks_for_mana_ ? add_mana(spell, *rank, used > 0 && may_repeat(skill))
                                               : add_damage(spell, skill, *rank, used > 0);
        is_counted ? counted_.emplace_back(skill), void() : skip(skill);
    }

    bool add_mana(const Json& spell, std::uint64_t rank, bool is_free) {
        const auto cost = spell["mana"][rank - 1].as_f64();
        if (cost && !is_free) mana_ += *cost;
        return cost.has_value();
    }

    bool add_damage(const Json& spell, std::string_view skill, std::uint64_t rank, bool is_again) {
        const std::string_view status = text_of(spell["damageStatus"]), type = text_of(spell["damage"]["type"]);
        const bool is_first_stage = spell["firstStageOnly"].as_bool() == true;
        // When the damage is for the first stage alone, naming the skill again doesn't count that
        // damage a second time, unless the skill may repeat.
        if (is_first_stage && is_again && !may_repeat(skill)) return false;
        if (status == "simple") {
            const auto damage = skill_damage(spell["damage"], rank, stats_);
            // The check of type also protects the map: its keys are views, and this keeps it to
            // the three that it starts with.
            if (!damage || !one_of(type, {"physical", "magic", "true"})) return false;
            damage_[type] += *damage;
            // Ignite doesn't set this, so tell_damage can tell skill damage from Ignite alone.
            deals_damage_ |= *damage > 0;
        } else if (status != "no_direct_damage") {
            // Another status means that the damage can't be reckoned, while a skill without direct
            // damage is counted and adds 0.
            return false;
        }
        if (is_first_stage) list_once(first_stage_, skill);
        return true;
    }

    AbilityAnswer failed(const Obstacle& obstacle) const {
        const std::string text = say(obstacle.text);
        return {text, text, Json::object({{"source", "unavailable"}, {"reason", obstacle.code}})};
    }

    std::optional<std::string> live_patch() const { return played_patch(match_); }
    static std::optional<std::string> our_patch() { return game_patch_version(Json(), spell_catalog()["version"]); }
    bool is_other_version() const {
        const auto live = live_patch();
        // An unknown version of the match counts as different, so the facts then say that the
        // bundled data is a fallback.
        return !live || live != our_patch();
    }

    // In words for the player, where the facts have their own name for Ignite
    std::string listed(const std::vector<std::string>& names, std::string_view separator) const {
        std::vector<std::string> words;
        for (const std::string& name : names) words.push_back(name == ignite ? say("ability.ignite") : name);
        return join(words, separator);
    }
    std::string note(std::string_view key, const std::vector<std::string>& names) const {
        return names.empty() ? "" : say(key, fmt::arg("skills", listed(names, say("ability.and"))));
    }
    std::string version_note() const {
        if (is_english() || !is_other_version()) return {};
        const auto ours = our_patch();
        return ours ? say("ability.version", fmt::arg("version", *ours)) : say("ability.bundled");
    }

    AbilityAnswer with_facts(std::string voice_line, std::string caption, Json facts) const {
        const auto ours = our_patch();
        facts.set("source", ours ? "communitydragon_" + *ours : "随包");
        facts.set("liveVersion", text_or_null(match_.version));
        facts.set("patchFamily", live_patch());
        facts.set("usingBundledFallback", is_other_version());
        facts.set("skills", counted_);
        facts.set("skippedSkills", skipped_);
        facts.set("firstStageOnlySkills", first_stage_);
        // Has to come before the return, which moves voice_line away.
        if (caption.empty()) caption = voice_line;
        return {std::move(voice_line), std::move(caption), std::move(facts)};
    }

    AbilityAnswer tell_mana() const {
        const auto current = match_.own.resource;
        if (match_.own.resource_type != "MANA" || !current) return failed(no_data);
        // Skipped skills could only add to the cost, so too little is certain even with them, but
        // enough isn't. With 240 mana, 250 is short, 200 is enough, and 200 with a skipped skill
        // is unsure. The comparison uses the values before rounding.
        const std::string verdict = say(mana_ > *current   ? "ability.mana.short"
                                        : skipped_.empty() ? "ability.mana.enough"
                                                           : "ability.mana.unsure");
        const std::int64_t cost = rounded_i64(mana_);
        return with_facts(
            say("ability.mana", fmt::arg("cost", cost), fmt::arg("verdict", verdict)),
            say("ability.mana.caption", fmt::arg("skills", listed(counted_, "+")), fmt::arg("cost", cost),
                fmt::arg("current", rounded_i64(*current)), fmt::arg("verdict", verdict),
                fmt::arg("version", version_note()), fmt::arg("skipped", note("ability.skipped", skipped_))),
            Json::object({{"mana", mana_}, {"currentMana", current}}));
    }

    AbilityAnswer tell_damage() {
        const LivePlayer* target = planned_enemy(plan_, match_);
        if (!target) return failed(no_target);
        const auto defenses = target_defenses(*target);
        if (!defenses) return failed(no_defense);
        // Asked before the reductions below overwrite the sums. A missing penetration stops the
        // answer just when there is damage of its kind.
        const bool needs_penetration = damage_["magic"] > 0 || damage_["physical"] > 0;
        if (damage_["magic"] > 0) {
            const auto& penetration = match_.own.magic_penetration;
            if (!penetration) return failed(no_magic_penetration);
            damage_["magic"] =
                after_resistance(damage_["magic"], defenses->magic_resist, defenses->bonus_magic_resist, *penetration);
        }
        if (damage_["physical"] > 0) {
            const auto& penetration = match_.own.armor_penetration;
            if (!penetration) return failed(no_armor_penetration);
            damage_["physical"] =
                after_resistance(damage_["physical"], defenses->armor, defenses->bonus_armor, *penetration);
        }
        if (trim(target->champion_name).empty()) return failed(no_identity);

        // The sum is rounded once at the end: 100.4 and 50.4 make 151, where rounding each first
        // would make 150.
        const std::int64_t total = rounded_i64(damage_["true"] + damage_["magic"] + damage_["physical"]);
        Json facts =
            Json::object({{"physical", damage_["physical"]},
                          {"magic", damage_["magic"]},
                          {"true", damage_["true"]},
                          {"total", total},
                          {"estimatedArmor", defenses->armor + defenses->bonus_armor},
                          {"estimatedMagicResist", defenses->magic_resist + defenses->bonus_magic_resist},
                          {"estimatedMaxHealth", defenses->health},
                          {"penetrationMethod", "max_flat_or_lethality"},
                          {"excluded", Json::array({"attacks", "passives", "item_procs", "resistance_reduction",
                                                    "shields", "runes", "temporary_stats"})}});
        // Decides whether the voice line names a number. Ignite alone isn't enough, nor is a
        // result that lacks both Q and R, though one of them may be skipped. Otherwise the voice
        // gets the partial line, and the caption tells whether there was some damage or none.
        const bool is_full = total > 0 && deals_damage_ && !(is_listed(skipped_, "Q") && is_listed(skipped_, "R"));
        const std::string_view key = is_full     ? "ability.damage.caption"
                                     : total > 0 ? "ability.partial.some"
                                                 : "ability.partial.none";
        std::string caption =
            say(key, fmt::arg("target", target->champion_name), fmt::arg("skills", listed(counted_, "+")),
                fmt::arg("damage", total), fmt::arg("version", version_note()),
                fmt::arg("skipped", note("ability.skipped", skipped_)),
                fmt::arg("first_stage", note("ability.first_stage", first_stage_)),
                fmt::arg("penetration", needs_penetration ? say("ability.by_penetration") : ""),
                fmt::arg("ignite", is_listed(counted_, ignite) ? say("ability.with_ignite") : ""));
        return with_facts(is_full ? full_line(total) : say("ability.partial"), std::move(caption), std::move(facts));
    }

    // In Chinese the line also says what is missing, as far as that can be listened to.
    std::string full_line(std::int64_t total) const {
        // The limit counts the line without its closing mark. With 10 characters, a note of 8
        // makes 19 with the comma and is kept; a further one of 6 would make 26 and is left out.
        // If no note has been added before the one that doesn't fit, the wording for partly stands
        // in for it.
        constexpr std::size_t most = 24;
        std::string line = say("ability.damage", fmt::arg("damage", total));
        if (is_english()) return line + ".";
        bool is_first = true;
        for (const std::string& missing :
             {note("ability.damage.skipped", skipped_), note("ability.damage.first_stage", first_stage_)}) {
            if (missing.empty()) continue;
            const std::string longer = line + "，" + missing;
            if (count_characters(longer) > most) {
                if (is_first) line += "，" + say("ability.damage.partly");
                break;
            }
            line = longer;
            is_first = false;
        }
        return line + "。";
    }

    const Json& plan_;
    const LiveMatch& match_;
    const std::string_view locale_;
    const std::string_view champion_;
    const Json& spells_;
    const std::optional<std::uint64_t> level_;
    const bool asks_for_mana_;
    // read_stats uses match_, champion_ and level_, and members are initialised in the order
    // declared here, so stats_ has to stay below them.
    const Stats stats_;

    std::vector<std::string> counted_, skipped_, first_stage_;
    std::map<std::string_view, double> damage_{{"physical", 0}, {"magic", 0}, {"true", 0}};
    double mana_ = 0;
    bool deals_damage_ = false;
};

}

AbilityAnswer reckon_abilities(const Json& plan, const LiveMatch& match, std::string_view locale) {
    return AbilityBudget(plan, match, locale).answer();
}

}
