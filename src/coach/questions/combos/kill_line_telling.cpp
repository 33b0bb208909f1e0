/*
 * Tells from which enemy health a combo kills, with and without ignite. tell first rules out the
 * cases in which no threshold can be given, then writes the spoken line, the caption details and
 * the evidence. The line names one threshold and adds an ignite remark and a note as far as they
 * fit, while the caption gives both thresholds, each as health and as percent. The object holds
 * references into the combo and the telling, so both must outlive it; tell_kill_line creates and
 * uses it within one call.
 */
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/questions/combos/combo_telling.hpp"
#include "coach/questions/combos/combo_words.hpp"

namespace tarnivel::coach {

namespace {

class KillLineTelling {
public:
    KillLineTelling(ComboTelling& telling, const ReckonedCombo& combo)
        : told_(telling),
          combo_(combo),
          plain_(combo.analysis.kill_line),
          ignited_(combo.analysis.kill_line_with_ignite),
          in_percent_(combo.question.wants("killLinePercentRequested")),
          is_precise_(combo.precision_key() == "approx"),
          locale_(combo.locale) {}

    void tell() {
        // This comes before the thresholds are looked at: delayed damage makes a reckoned kill
        // line useless even if there is one.
        if (combo_.defenses.has("death_dance")) return tell_none("unmodeled_damage_delay", "kill.delayed");
        // One of the two is enough to go on. tell_line relies on this, since it takes the ignited
        // line without a check when the plain one doesn't kill.
        if (!plain_.kills() && !ignited_.kills()) return tell_none("threshold_unavailable", "kill.unknown");
        tell_line();
        tell_caption();
        told_.evidence.set("killLinePresentation", Json::object({{"available", true},
                                                                 {"partial", !is_precise_},
                                                                 {"currentEnemyHealthObserved", false},
                                                                 {"opponentHealingAndShieldsModeled", false},
                                                                 {"percentRequested", in_percent_},
                                                                 {"requiresReadyAbilities", true}}));
        // The blockers are added only to a kill line that the evidence already holds as an object;
        // none is created here.
        if (std::as_const(told_.evidence)["killLine"].is_object()) {
            Json& line = told_.evidence.member("killLine");
            line.set("blockers", combo_.defenses.to_json());
            line.set("blockersUnknown", !combo_.defenses.are_known);
        }
    }

private:
    template <class... Parts>
    std::string say(std::string_view key, const Parts&... parts) const {
        return std::string(native_text(locale_, key, parts...));
    }

    void tell_none(std::string_view reason, const std::string& key) {
        told_.line = say(key + ".line", fmt::arg("total", in_tens(combo_.analysis.total)));
        // The spoken text and the written one have separate keys, "kill.unknown.line" and
        // "kill.unknown" for instance. Only the spoken one is given the total.
        told_.details += " " + say(key);
        told_.evidence.set("killLinePresentation", Json::object({{"available", false}, {"reason", reason}}));
    }

    std::string threshold(const KillLine& line, bool in_percent) const {
        if (!in_percent) return say("kill.health", fmt::arg("health", tens_below(line.health)));
        // Rounded down, so that the told share is never above the reckoned one: a ratio of 0.437
        // gives 43.7 and is told as 43. The clamp keeps ratios above 1 at 100.
        const double percent = std::clamp(std::floor(line.ratio * 100), 0.0, 100.0);
        return say("kill.percent", fmt::arg("percent", rounded_i64(percent)));
    }

    void tell_line() {
        const bool needs_ignite = !plain_.kills();
        const KillLine& chosen = needs_ignite ? ignited_ : plain_;
        // The need for ignite goes before the precision, so a partial reckoning that kills only
        // with ignite uses the ignite wording.
        const std::string kind = needs_ignite ? "ignite" : is_precise_ ? "precise" : "partial";
        // A whole line kills from full health, so its text takes no threshold.
        const bool is_full = chosen.is_whole();
        SpokenLine line(locale_,
                        is_full ? say("kill.full." + kind)
                                : say("kill.below." + kind, fmt::arg("threshold", threshold(chosen, in_percent_))));
        const std::string note = this->note();
        // The ignite piece is spoken first, but the note matters more. Its length and a separator,
        // two characters in English and one otherwise, are held back: a note of 30 characters
        // reserves 32, and the ignite piece has to fit into what remains.
        const std::size_t reserve = note.empty() ? 0 : count_characters(note) + (is_english(locale_) ? 2 : 1);
        line.add(ignite_piece(), is_english(locale_) ? "; " : "，", reserve);
        line.add(note);
        told_.line = line.ended();
    }
    // A kill line is for a health that is given, so that damage depends on it is no news.
    std::string note() const {
        const std::string note = combo_.scenario_note();
        // The texts are compared after localization, so this works only while scenario_note and
        // say use the same key and locale.
        if (!note.empty() && note != say("required.r_by_health")) return note;
        // The champion's own ability is named before the general remark that there are defenses.
        if (const std::string own = combo_.defenses.short_note(locale_); !own.empty()) return own;
        return combo_.defenses.kinds.empty() ? std::string() : say("kill.defenses");
    }
    std::optional<bool> has_ignite() const { return combo_.question.player.has_spell(SummonerSpell::ignite); }
    std::string ignite_piece() const {
        // Without two thresholds there is nothing to compare, and the main line already covers a
        // kill that needs ignite. What remains is to answer a player who asked about ignite and
        // got no figure for it.
        if (!plain_.kills() || !ignited_.kills()) {
            if (!combo_.question.wants("igniteRequested") || combo_.analysis.ignite) return {};
            const auto has = has_ignite();
            return !has ? say("combos.ignite_unknown") : *has ? std::string() : say("combos.no_ignite");
        }
        // If the combo alone kills from full health, ignite can't raise the threshold any further.
        if (plain_.is_whole()) return {};
        return ignited_.is_whole() ? say("kill.ignite_full")
                                   : say("kill.ignite_below", fmt::arg("threshold", threshold(ignited_, in_percent_)));
    }

    // Both units are given whatever the player asked for; in_percent_ matters only for the spoken
    // line.
    std::string both(const KillLine& line, const char* otherwise) const {
        if (!line.kills()) return say(otherwise);
        return say("kill.both", fmt::arg("health", threshold(line, false)), fmt::arg("percent", threshold(line, true)));
    }
    void tell_caption() {
        const auto has = has_ignite();
        // Used only if the ignited line doesn't kill. It keeps apart three reasons: the spells are
        // unknown, the player has ignite but still doesn't kill, or he has none.
        const char* no_ignite = !has ? "kill.ignite_unknown" : *has ? "kill.none" : "kill.no_ignite";
        told_.details += " " + say("kill.details", fmt::arg("plain", both(plain_, "kill.none")),
                                   fmt::arg("ignited", both(ignited_, no_ignite)));
        if (!combo_.defenses.kinds.empty()) {
            // The warning goes to the front of the kept texts, and the same text is then read back
            // from there for the details.
            told_.kept.insert(told_.kept.begin(), watch_for(combo_.defenses, locale_));
            told_.details += " " + told_.kept.front();
        }
        const auto is_broken = [](const KillLine& line) { return line.status == KillLine::Status::not_alone; };
        // One line with the status not_alone is enough for the remark, which is added once even if
        // both have it.
        if (is_broken(plain_) || is_broken(ignited_)) told_.details += " " + say("kill.discontinuous");
    }

    ComboTelling& told_;
    const ReckonedCombo& combo_;
    const KillLine &plain_, &ignited_;
    const bool in_percent_, is_precise_;
    const std::string_view locale_;
};

}

void tell_kill_line(ComboTelling& telling, const ReckonedCombo& combo) { KillLineTelling(telling, combo).tell(); }

}
