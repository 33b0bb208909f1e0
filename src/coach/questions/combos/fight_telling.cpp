/*
 * Turns the figures of a reckoned combo into an answer on who would win the fight. tell first
 * writes the summary and a comparison of the two players, then offers the telling to tell_duel;
 * only if that declines does it speak of the enemy's damage or merge in the strength answer. The
 * steps share one ComboTelling, whose line is spoken and whose opening and details are written,
 * and later steps replace or extend what earlier ones left there. tell_enemys_damage_unknown needs
 * no combo and so also serves questions without one.
 */
#include "coach/questions/combos/fight_telling.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/questions/combos/combo_words.hpp"
#include "coach/questions/combos/damage_telling.hpp"
#include "coach/questions/combos/duel_telling.hpp"

namespace tarnivel::coach {

namespace {

class FightTelling {
public:
    FightTelling(ComboTelling& telling, const ReckonedCombo& combo, const QuestionInputs& in, const Json& strength)
        : told_(telling), combo_(combo), in_(in), strength_(strength), locale_(combo.locale) {}

    void tell() {
        told_.opening = summary();
        // The opening is replaced and the details start empty, while the spoken line that was
        // there before is kept and extended.
        told_.details.clear();
        if (const std::string comparison = compare(); !comparison.empty()) {
            // The full stop has to go before a clause is added, and ended() puts the sentence
            // together again. If the comparison doesn't fit, the spoken line stays as it was and
            // only the details carry it.
            SpokenLine line(locale_, without_full_stop(told_.line));
            if (line.add(comparison, is_english(locale_) ? "; " : "，")) told_.line = line.ended();
            // Only the first byte is raised, which turns "you are ahead" into "You are ahead". The
            // leading space is part of the text, because add_strength later compares the details
            // with this exact string.
            compared_ =
                fmt::format(" {}{}{}", ascii_upper(comparison.substr(0, 1)), comparison.substr(1), full_stop(locale_));
            told_.details = compared_;
        }
        // Once the duel is told, neither the enemy's damage nor the strength answer is added, as
        // they would write over the same line.
        const bool is_told = tell_duel(told_, combo_, in_, strength_);
        if (is_told) return;
        combo_.question.wants("enemyDamageRequested") ? tell_enemys_damage() : add_strength();
    }

private:
    template <class... Parts>
    std::string say(std::string_view key, const Parts&... parts) const {
        return std::string(native_text(locale_, key, parts...));
    }

    std::string summary() const {
        const ScenarioAnalysis& analysis = combo_.analysis;
        std::vector<std::string> parts{say("fight.own_combo", fmt::arg("total", in_tens(analysis.total)))};
        // The ignite figure is the sum, not the extra: a total of 1100 and an ignite of 200 are
        // told as 1300.
        if (analysis.ignite)
            parts.push_back(say("damage.with_ignite", fmt::arg("total", in_tens(analysis.total + *analysis.ignite))));
        // Only the first of the reviewed losses is told, with the damage that is left when that
        // skill misses.
        if (const auto losses = reviewed_losses(analysis); !losses.empty())
            parts.push_back(say("fight.missed", fmt::arg("skill", losses.front()->slot),
                                fmt::arg("left", in_tens(losses.front()->damage_without))));
        return join(parts, is_english(locale_) ? ", " : "，") + say("fight.assumes");
    }

    // Who is ahead, or that the player himself is low
    std::string compare() {
        const auto is_own = [](const Json& player) { return player["self"] == Json(true); };
        const auto is_target = [&](const Json& player) {
            return player["side"] == Json("enemy") && player["id"] == in_.plan["targetRef"];
        };
        const auto players = in_.facts["players"].items();
        const auto own = std::ranges::find_if(players, is_own), target = std::ranges::find_if(players, is_target);
        // Without both players there is nothing to compare. The empty text makes tell() leave the
        // line alone, and no evidence is set.
        if (own == players.end() || target == players.end()) return {};
        // The player's value minus the enemy's, so that a positive number means he is ahead. If
        // either is missing there is no difference, and the cases below pass over it.
        const auto difference = [&](const char* key) -> std::optional<double> {
            const auto ours = (*own)[key].as_f64(), theirs = (*target)[key].as_f64();
            return ours && theirs ? std::optional(*ours - *theirs) : std::nullopt;
        };
        const auto gold = difference("itemGold"), levels = difference("level");
        const auto health = in_.context.match().own.health_share();
        constexpr double low = 0.4, lead = 500;
        // The first case that holds wins: low health outweighs any lead, and gold outweighs
        // levels. With 400 gold more and one level less, the gold stays under the lead of 500, so
        // the level decides and the player is told that he is behind. At 500 gold more, the same
        // level wouldn't be mentioned.
        const char* key = health && *health < low  ? "fight.health_low"
                          : gold && *gold >= lead  ? "fight.items_ahead"
                          : gold && *gold <= -lead ? "fight.items_behind"
                          : levels && *levels > 0  ? "fight.level_ahead"
                          : levels && *levels < 0  ? "fight.level_behind"
                                                   : nullptr;
        if (!key) return {};
        const std::string summary = say(key);
        told_.evidence.set("duelComparison", Json::object({{"itemGoldDifference", gold},
                                                           {"levelDifference", levels},
                                                           {"selfHealthRatio", health},
                                                           {"summary", summary}}));
        return summary;
    }

    void tell_enemys_damage() {
        const auto unknown = tell_enemys_damage_unknown(in_, strength_);
        // When only the enemy was asked about, the figures of the player's own combo are dropped
        // from the line, the opening and the details alike.
        if (combo_.question.wants("enemyOnly")) {
            told_.line = unknown.line;
            told_.opening = unknown.caption;
            told_.details.clear();
            return;
        }
        // This replaces the spoken line together with any comparison added by tell(), which
        // remains in the details.
        told_.line = say("fight.only_ours", fmt::arg("total", in_tens(combo_.analysis.total)));
        told_.details += " " + say("fight.theirs_unknown");
    }

    // The strength answer beside the known damage, as far as both can be listened to
    void add_strength() {
        // Defenses that couldn't be read count like defenses that were found, so the warning is
        // left out only when it's known that there are none.
        const bool has_defenses = !combo_.defenses.kinds.empty() || !combo_.defenses.are_known;
        std::string verdict = softened(text_of(strength_["voiceLine"]));
        // With defenses in play, even "You can win" promises too much. This goes further than
        // softened(), which is applied in either case.
        if (has_defenses)
            verdict =
                replace_all(replace_all(std::move(verdict), "拼得过", "你占优"), "You can win", "You have the edge");
        SpokenLine line(locale_, without_full_stop(told_.line));
        // The whole verdict is tried first, then its short form. If neither fits beside the
        // damage, the verdict takes the place of the damage in the spoken line.
        if (line.add(without_full_stop(verdict)) || line.add(verdict_word()))
            told_.line = line.ended();
        else if (!verdict.empty())
            told_.line = verdict;
        if (has_defenses) {
            // A fresh line is started from the finished one. If the warning finds no room, ended()
            // still gives back a complete sentence.
            SpokenLine with_warning(locale_, without_full_stop(told_.line));
            with_warning.add(say("fight.watch_defenses"));
            told_.line = with_warning.ended();
        }
        if (const std::string_view written = text_of(strength_["caption"]); !written.empty()) {
            told_.opening = std::string(written) + " " + told_.opening;
            // The details are cleared only while they hold nothing but the comparison, so that
            // anything else in them survives.
            if (told_.details == compared_) told_.details.clear();  // the strength answer compares them already
        }
    }
    std::string verdict_word() const {
        const auto score = strength_["evidence"]["vsYou"]["score"].as_i64();
        // The score is a whole number, so the limits are symmetric: 2 and more is ours, -2 and
        // less is theirs, and -1 to 1 is even.
        if (!score) return {};
        return say(*score >= 2 ? "fight.ours" : *score < -1 ? "fight.theirs" : "fight.even");
    }

    ComboTelling& told_;
    const ReckonedCombo& combo_;
    const QuestionInputs& in_;
    const Json& strength_;
    const std::string_view locale_;
    std::string compared_;  // the caption's sentence about who is ahead
};

// The first sentence of a spoken line, without its full stop
std::string first_clause(std::string_view line, std::string_view locale) {
    // The English stop includes the space, so a number such as 1.5 doesn't end the sentence.
    // Without a match find returns npos, substr takes the whole line, and without_full_stop
    // removes a stop at its very end.
    const std::string_view stop = is_english(locale) ? ". " : "。";
    return without_full_stop(trim(line.substr(0, line.find(stop))));
}

}

void tell_fight(ComboTelling& telling, const ReckonedCombo& combo, const QuestionInputs& in, const Json& strength) {
    FightTelling(telling, combo, in, strength).tell();
}

SpokenAndWritten tell_enemys_damage_unknown(const QuestionInputs& in, const Json& strength) {
    constexpr double low = 0.3;
    const std::string_view locale = in.locale;
    const OwnState& player = in.context.match().own;
    const auto share = player.health_share();
    const std::string_view comma = is_english(locale) ? "; " : "，", stop = full_stop(locale);
    SpokenAndWritten told{std::string(native_text(locale, "fight.theirs_not_yet")),
                          std::string(native_text(locale, "fight.theirs_unknown"))};
    // Without a known share neither health text can be filled in, so the two fixed sentences are
    // the whole answer.
    if (!share) return {told.line + std::string(stop), told.caption};

    const auto own = [&](const char* key) {
        return std::string(native_text(locale, key, fmt::arg("health", in_tens(*player.health)),
                                       fmt::arg("percent", rounded_i64(*share * 100))));
    };
    // Below 30 percent the first sentence of the strength answer replaces the health in the spoken
    // line. At 450 of 1800 the share is 0.25, so the advice is spoken; at 900 the health itself
    // is. An empty voice line falls back to the health as well.
    const std::string advice = *share < low ? first_clause(text_of(strength["voiceLine"]), locale) : "";
    told.line += std::string(comma) + (advice.empty() ? own("fight.own_health") : advice) + std::string(stop);
    // The caption has room for both: it names the health in either case and adds the strength
    // caption only where advice was spoken.
    told.caption += (is_english(locale) ? " " : "") + own("fight.own_health_sentence");
    if (!advice.empty())
        told.caption += (is_english(locale) ? " " : "") + std::string(trim(text_of(strength["caption"])));
    return told;
}

std::string softened(std::string_view text) {
    return replace_all(replace_all(std::string(text), "能单杀", "你占优"), "You can kill him", "You have the edge");
}

}
