/*
 * Chooses the words that go with a reckoned combo: how exact its figure is, its unit, and the
 * assumption told with it. A champion's rules are tried in order against the planned actions and
 * what came of them; the first that holds gives a key, which is then looked up in the player's
 * language. When that gives no note of its own, the spoken note falls back on other sources in a
 * fixed order, while the written note stays empty.
 */
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "coach/questions/combos/combo_telling.hpp"
#include "coach/questions/combos/combo_words.hpp"

namespace tarnivel::coach {

namespace {

// Whether a rule of combo_notes.json holds, with all of its parts. An action by its name is in the combo ("Q|W": one of
// them, "Q>1": at least twice, "E>Q": before the first Q), "<Q" was left out at least once. Behind "+" stands what has
// dealt damage, behind "!" what hasn't ("R第*" is any that begins so, "Q>1" at least two); behind "^" what has changed
// a value, and behind "?" or "=" what a note contains or is.
class NoteRule {
public:
    NoteRule(const ComboQuestion& question, const ComboCombat& combat) : question_(question), combat_(combat) {}

    // A rule without parts holds for any combo, so it can stand last as a champion's default.
    bool holds(std::string_view parts) const {
        const auto words = split_white_space(parts);
        return std::ranges::all_of(words, [&](std::string_view part) { return part_holds(part); });
    }

private:
    bool part_holds(std::string_view part) const {
        const std::string_view name = part.substr(1);
        const auto& notes = combat_.left_out;
        switch (part.front()) {
            case '+':
                return has_dealt(name);
            case '!':
                // "!" may stand before another sign: "!^x" holds while the value x is unchanged.
                return name.starts_with('^') ? !has_changed(name.substr(1)) : !has_dealt(name);
            case '<':
                // With Q planned twice and dealt once, 1 < 2 holds. An action that wasn't planned
                // can't fulfil this, since no count is below 0.
                return dealt(name) < planned(name);
            case '^':
                return has_changed(name);
            case '=':
                return std::ranges::find(notes, name) != notes.end();
            case '?':
                return std::ranges::any_of(notes, [&](const std::string& note) { return note.contains(name); });
            default:
                break;
        }
        // Parts with a sign have returned by now, so ">" is about planned actions here; in "+Q>1"
        // it is has_dealt that splits it.
        if (const std::size_t than = part.find('>'); than != part.npos)
            return comes_first(part.substr(0, than), part.substr(than + 1));
        return std::ranges::any_of(split(part, '|'), [&](std::string_view action) { return planned(action) > 0; });
    }
    bool comes_first(std::string_view action, std::string_view other) const {
        if (const auto count = parse_i64(other)) return planned(action) > *count;
        const auto& actions = question_.actions;
        const auto later = std::ranges::find(actions, other);
        // Looks only at what stands before the first `other`: "E>Q" fails for Q E Q, although an E
        // precedes the second Q, and it fails when there is no Q at all.
        return later != actions.end() && std::find(actions.begin(), later, action) != later;
    }

    std::ptrdiff_t planned(std::string_view action) const { return std::ranges::count(question_.actions, action); }
    std::ptrdiff_t dealt(std::string_view label) const {
        const bool is_beginning = label.ends_with('*');
        if (is_beginning) label.remove_suffix(1);
        return std::ranges::count_if(combat_.actions, [&](const CombatAction& action) {
            return is_beginning ? action.label.starts_with(label) : action.label == label;
        });
    }
    bool has_dealt(std::string_view what) const {
        const std::size_t more = what.find('>');
        // The bound is one digit, the last character: "Q>1" needs a count above 1, while plain "Q"
        // needs one above 0.
        const std::ptrdiff_t least = more == what.npos ? 0 : what.back() - '0';
        return dealt(what.substr(0, more)) > least;
    }
    bool has_changed(std::string_view value) const {
        return std::ranges::any_of(combat_.adjusted, [&](const auto& change) { return change.first == value; });
    }

    // Only references are kept, so both must outlive the rule; champion_note uses it as a local
    // for that reason alone within one call.
    const ComboQuestion& question_;
    const ComboCombat& combat_;
};

// The key of a champion's own "spoken" or "written" note; empty when it has none
std::string_view champion_note(const char* kind, const ComboQuestion& question, const ComboCombat& combat) {
    static const Json rules = json_resource("game/combo_notes.json");
    const NoteRule rule(question, combat);
    // Each entry is a pair of rule and key. The first rule that holds wins, so a narrow rule must
    // stand before a broader one.
    for (const Json& note : rules[kind][question.champion].items())
        if (rule.holds(text_of(note[0]))) return text_of(note[1]);
    return {};
}

// The model's own notes are Chinese; an English answer has words for some.
std::string model_note(const ComboCombat& combat, bool in_english) {
    for (const std::string_view note : combat.conditions) {
        if (!in_english) return std::string(note);
        // A condition without English words is passed over for the next one, whereas a Chinese
        // answer takes the first condition as it is.
        if (const auto english = native_text_in_english("required.", note); !english.empty())
            return std::string(english);
    }
    return {};
}

}

std::string ReckonedCombo::precision_key() const {
    const ComboCoverage& coverage = analysis.coverage;
    // Tested first because it outweighs the rest: a combo graded "under" that also has something
    // unverified is "partial", not "at_least".
    if (coverage.grade == "untested" || !coverage.unverified.empty()) return "partial";
    return coverage.grade == "under" || !coverage.left_out.empty() ? "at_least" : "approx";
}

// Empty for a "partial" figure, so callers must be able to join the text without a unit.
std::string ReckonedCombo::unit() const {
    return precision_key() == "partial" ? std::string() : std::string(native_text(locale, "combos.unit"));
}

std::string ReckonedCombo::scenario_note() const {
    const bool in_english = is_english(locale);
    const std::string_view own = champion_note("spoken", question, analysis.base);
    const bool has_general = own.empty() || own == "general";  // "nothing": it would be wrong for this combo
    if (!has_general && own != "nothing") return std::string(native_text(locale, fmt::format("note.{}", own)));
    const auto assumption = combo_assumption(question.champion, question.actions, in_english);
    // "nothing" skips this assumption but not what follows: the model's note is still tried, then
    // the short note on defenses.
    if (has_general && assumption) return std::string(*assumption);
    const std::string note = model_note(analysis.base, in_english);
    return note.empty() ? defenses.short_note(locale) : note;
}

std::string ReckonedCombo::written_note() const {
    const std::string_view own = champion_note("written", question, analysis.base);
    return own.empty() ? std::string() : std::string(native_text(locale, fmt::format("assumes.{}", own)));
}

bool ReckonedCombo::has_charged_heartsteel() const {
    constexpr std::uint64_t heartsteel = 3084;
    // Q has to be among the question's planned actions; whether it dealt damage isn't looked at
    // here.
    return question.champion == "vi" && question.has("Q") && CarriedItems(question.player).has(heartsteel);
}

std::string ReckonedCombo::condition_label(std::string_view key) const {
    const std::string_view champion = question.champion;
    std::string of_champion;
    // These champions have a text of their own for the condition: "isolated" with kaisa becomes
    // "condition.isolated_kaisa", with others "condition.isolated". A champion added here needs
    // that key in the native texts.
    if ((key == "isolated" && one_of(champion, {"kaisa", "mordekaiser", "masteryi"})) ||
        (key == "max_distance" && one_of(champion, {"hecarim", "fizz"})))
        of_champion = fmt::format("_{}", champion);
    if (key == "charged" && has_charged_heartsteel()) of_champion = "_heartsteel";
    return std::string(native_text(locale, fmt::format("condition.{}{}", key, of_champion)));
}

}
