/*
 * Builds the JSON that describes the duel between the player and one enemy: who is stronger at
 * their levels, which ability to bait out, and whether the enemy's flash is down.
 * build_duel_context checks the two players, and a short-lived Duel then fills one object step by
 * step. A lesson written for the match-up goes before the general tables: its power replaces the
 * score from the lane bands, and its cooldown claim takes the place of the computed trade. Each
 * step adds its keys only when its data is complete, so readers must expect any of them to be
 * absent.
 */
#include "coach/questions/duels/duel_context.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/game/duel_tables.hpp"
#include "base/game/patch_version.hpp"
#include "base/game/player_champion.hpp"
#include "coach/facts/item_prices.hpp"
#include "coach/facts/skills.hpp"
#include "coach/lanes/lane_trade.hpp"
#include "coach/questions/duels/duel_rules.hpp"
#include "coach/questions/match_facts.hpp"

namespace tarnivel::coach {

namespace {

// The order matters: index 0 fills the "zh" keys and index 1 the "en" keys.
constexpr std::string_view languages[] = {"zh-CN", "en-US"};

const Json& spell_in(const Json& champion, std::string_view slot) {
    // The result is a reference, so the value for a spell that isn't found has to outlive the
    // call.
    static const Json none;
    const auto spells = champion["spells"].items();
    const auto found = std::ranges::find(spells, slot, [](const Json& spell) { return text_of(spell["slot"]); });
    return found == spells.end() ? none : *found;
}

// "8", "7.5"
std::string plain_number(double value) { return fmt::format("{}", value); }

// An unknown level becomes 0.
std::int64_t level_of(const LivePlayer& player) { return static_cast<std::int64_t>(player.level.value_or(0)); }

class Duel {
public:
    Duel(const CoachLiveContext& context, const Json& facts, const LivePlayer& own, const LivePlayer& target)
        : context_(context),
          facts_(facts),
          own_(own),
          target_(target),
          role_(match_role_label(context.lcu_cycle.role)),
          target_role_(match_role_label(target.role)),
          is_lane_opponent_(context.match().lane_opponent() == &target),
          lesson_(facts["matchStatic"]["duelTeachingMetadata"]) {}

    Json build(std::uint64_t now_ms) const {
        // The enemy's health ratio is always null here, whereas the player's own is passed on as
        // far as it's known.
        Json duel = Json::object({{"cooldownAllowed", may_trade()},
                                  {"selfHealthRatio", context_.match().own.health_share()},
                                  {"enemyHealthRatio", nullptr},
                                  {"teachingApplies", has_lesson()}});
        if (is_lane_opponent_) {
            duel.set("matchupPrior", evaluate_lane_trade(context_.lcu_cycle.role, context_.lane_matchup_prior));
            // Has to run before add_lesson, which sets the same two band keys and is meant to have
            // the last word.
            add_lane_bands(duel);
        }
        if (has_lesson())
            add_lesson(duel);
        else if (is_lane_opponent_ && may_trade() && trim(text_of(facts_["matchStatic"]["matchupTeaching"])).empty())
            add_cooldown_trade(duel);
        add_flash(duel, now_ms);
        return duel;
    }

private:
    static bool is_jungler(std::string_view role) { return ascii_equal(role, "JUNGLE"); }
    // Nobody trades with a jungler.
    bool may_trade() const { return !is_jungler(role_) && !is_jungler(target_role_); }

    void add_lane_bands(Json& duel) const {
        const Json &own = lane_band_entry(own_.champion, role_), &other = lane_band_entry(target_.champion, role_);
        // Each champion is read at his own level, so a level lead can change the outcome. If
        // either value is missing, no score is set, which is not the same as an even 0.
        const auto own_value = lane_band_value(own, level_of(own_)), value = lane_band_value(other, level_of(target_));
        if (!own_value || !value) return;
        // Gives the sign of the difference: 1 if the player's value is higher, -1 if it's lower
        // and 0 if they are equal. How far apart they are shows only in the evidence.
        duel.set("laneBandScore", (*own_value > *value) - (*own_value < *value));
        duel.set("laneBandEvidence", Json::object({{"source", "champion_lane_bands_v1"},
                                                   {"version", lane_bands_version()},
                                                   {"own", own},
                                                   {"opponent", other},
                                                   {"ownValue", *own_value},
                                                   {"opponentValue", *value}}));
    }

    bool has_lesson() const {
        // The lesson must fit the role and both champions in this direction; one for the same pair
        // with the sides swapped doesn't apply. Its names are normalized first, because the
        // players' champions are compared as keys.
        return is_lane_opponent_ && lesson_["role"].as_text() == role_ &&
               normalize_champion_key(text_of(lesson_["champion"])) == own_.champion &&
               normalize_champion_key(text_of(lesson_["opponent"])) == target_.champion;
    }

    void add_lesson(Json& duel) const {
        const Json& powers = lesson_["lane_judgment"]["expected_power"];
        // The pair holds the score and the name of the level band, which is then used to look up
        // the original value for the evidence.
        if (const auto power = expected_power(powers, level_of(own_))) {
            duel.set("laneBandScore", power->first);
            duel.set("laneBandEvidence", Json::object({{"source", "teaching_card_expected_power"},
                                                       {"cardId", lesson_["cardId"]},
                                                       {"revision", lesson_["revision"]},
                                                       {"band", power->second},
                                                       {"value", powers[power->second]}}));
        }
        if (!may_trade()) return;
        const auto claims = lesson_["cooldown_claims"].items();
        // The first usable claim is taken, so their order in the lesson decides. The seconds are
        // read below without a check, which relies on is_usable_cooldown_claim to accept only
        // claims that have them as a number.
        const auto claim = std::ranges::find_if(
            claims, [&](const Json& each) { return is_usable_cooldown_claim(each, lesson_, target_.champion); });
        if (claim == claims.end()) return;
        const std::string_view skill = text_of((*claim)["skill"]);
        // Takes the part after the dot, so "Ahri.E" becomes "E". Without a dot, npos + 1 wraps to
        // 0 and the whole text is used. set returns the value just stored, so the source ends up
        // inside cardAction and not beside it.
        duel.set("cardAction", bait(skill.substr(skill.find('.') + 1), *(*claim)["seconds"].as_f64()))
            .set("source",
                 Json::object({{"cardId", lesson_["cardId"]}, {"revision", lesson_["revision"]}, {"claim", *claim}}));
    }

    static std::string bait_line(std::string_view locale, std::string_view skill, double seconds) {
        return native_text(locale, "duel.bait", fmt::arg("skill", skill), fmt::arg("seconds", plain_number(seconds)));
    }
    static Json bait(std::string_view skill, double seconds) {
        // Both languages are written, so the result doesn't depend on the player's locale.
        return Json::object(
            {{"zh", bait_line(languages[0], skill, seconds)}, {"en", bait_line(languages[1], skill, seconds)}});
    }

    // What the player's own ability takes, as the whole seconds of the shortest estimate
    std::optional<std::int64_t> own_seconds(const Json& entry) const {
        const auto shortest = entry["estimatedAfterUseSecondsRange"][0].as_f64();
        // An ability without a rank hasn't been learned and has no usable time. The estimate is
        // cut to whole seconds, so 7.8 becomes 7.
        return entry["rank"].as_u64().value_or(0) > 0 && shortest
                   ? std::optional(static_cast<std::int64_t>(std::trunc(*shortest)))
                   : std::nullopt;
    }

    void add_cooldown_trade(Json& duel) const {
        constexpr double worth_baiting = 5;
        const std::string_view theirs = text_of(lane_duel_entry(target_.champion, role_)["waitFor"]),
                               ours = text_of(lane_duel_entry(own_.champion, role_)["tradeWith"]);
        // Element 0 is the cooldown at the first rank, taken as it stands without regard to the
        // enemy's real rank or items; the source below records it as rank 1.
        const auto seconds = spell_in(skills_of_champion(target_.champion), theirs)["baseCooldown"][0].as_f64();
        const auto patch = played_patch(context_.match());
        // Missing seconds count as 0 and fail the limit of 5, which makes it valid to read
        // *seconds afterwards. The enemy's ultimate is never baited, while the player may answer
        // with his own. The played patch must also match the embedded price catalog.
        if (!one_of(theirs, {"Q", "W", "E"}) || !one_of(ours, {"Q", "W", "E", "R"}) ||
            seconds.value_or(0) < worth_baiting || !patch || !embedded_price_catalog_matches(*patch))
            return;
        const Json estimate = estimate_skill_cooldowns(own_, context_.match(), true);
        const auto entries = estimate["entries"].items();
        const auto entry = std::ranges::find(entries, ours, [](const Json& each) { return text_of(each["slot"]); });
        const auto own = entry == entries.end() ? std::nullopt : own_seconds(*entry);
        // Without a time for the player's own ability the whole trade is dropped, even though the
        // bait alone could be told.
        if (!own) return;

        const Json short_lines = bait(theirs, *seconds);
        // set returns the stored value, so everything that follows is written into cooldownAction
        // itself. The short lines are kept under keys of their own, because "zh" and "en" may be
        // replaced below.
        Json& trade = duel.set("cooldownAction", short_lines);
        trade.set("shortZh", short_lines["zh"]);
        trade.set("shortEn", short_lines["en"]);
        // Trading back is advised only if the player's ability returns before the enemy's. With 12
        // seconds against 7 the longer line is used; with 6 against 7 the plain bait stays.
        if (*seconds > static_cast<double>(*own))
            for (const auto& [key, locale] : {std::pair("zh", languages[0]), {"en", languages[1]}})
                trade.set(key, native_text(locale, "duel.bait_and_trade", fmt::arg("bait", text_of(short_lines[key])),
                                           fmt::arg("skill", ours), fmt::arg("seconds", *own)));
        trade.set("source", Json::object({{"catalogVersion", skill_catalog_version()},
                                          {"tableVersion", lane_duel_version()},
                                          {"enemySkill", theirs},
                                          {"enemyBaseRank", 1},
                                          {"enemySeconds", *seconds},
                                          {"ownSkill", ours},
                                          {"ownRank", (*entry)["rank"]},
                                          {"ownSeconds", *own},
                                          {"estimate", estimate}}));
    }

    void add_flash(Json& duel, std::uint64_t now_ms) const {
        for (const Json& timer : context_.flash_timers["timers"].items()) {
            // The timer has to fit both role and champion and still be running at this game time.
            // The first that does is used as evidence.
            if (!is_running_flash_timer(timer, target_role_, target_.champion, context_.game_time, now_ms)) continue;
            // The flag is never set to false. If it's absent, no running timer was found, which
            // doesn't prove that the enemy has his flash.
            duel.set("flashDown", true);
            duel.set("flashEvidence", timer);
            return;
        }
    }

    const CoachLiveContext& context_;
    const Json& facts_;
    const LivePlayer &own_, &target_;
    const std::string_view role_, target_role_;
    const bool is_lane_opponent_;
    const Json& lesson_;  // about this match-up, if there is one
};

}

Json build_duel_context(const CoachLiveContext& context, const Json& facts, std::string_view target,
                        std::uint64_t now_ms) {
    const LiveMatch& match = context.match();
    const LivePlayer* enemy = player_with_id(match, target);
    // The result is null if the target isn't in the match, the player himself isn't known or the
    // target is no enemy. These checks come first because Duel takes both players by reference.
    return enemy && match.me() && match.is_enemy(*enemy) ? Duel(context, facts, *match.me(), *enemy).build(now_ms)
                                                         : Json();
}

}
