/*
 * Reads from the player's words which combo he means and what he wants to know of it, and writes
 * that into the plan. The question is normalised once, in QuestionWords, and compared with lists
 * of phrases; Chinese is searched as unbroken text and English as words between spaces.
 * ComboIntent then decides whether the question stands alone or follows the last one, whose plan
 * it gets as `previous`. A follow-up takes over target, sequence and some wishes from there, so
 * the intent stored here is also the memory for the next question.
 */
#include "coach/questions/combos/combo_intent.hpp"
#include <algorithm>
#include <optional>
#include <span>
#include "base/core/json_fields.hpp"
#include "base/core/words.hpp"
#include "coach/questions/combos/combo_phrases.hpp"

namespace tarnivel::coach {

namespace {

using Phrases = std::span<const std::string_view>;
constexpr std::string_view slots[] = {"Q", "W", "E", "R"};
// Written into the plan here and read back from the previous plan at the next question.
constexpr std::string_view intent_key = "_assassinIntent";

bool says(std::string_view text, Phrases phrases) {
    return std::ranges::any_of(phrases, [&](std::string_view phrase) { return text.contains(phrase); });
}
bool is_one(std::string_view text, Phrases phrases) { return std::ranges::find(phrases, text) != phrases.end(); }
bool is_true(const Json& value) { return value == Json(true); }
// The phrases are replaced one after another, so a short one listed before a longer one that
// contains it would leave the rest of the longer one behind.
std::string without(std::string text, Phrases phrases, std::string_view instead = "") {
    for (const std::string_view phrase : phrases) text = replace_all(std::move(text), phrase, instead);
    return text;
}

bool has_chinese(std::string_view text) {
    // The range is that of the common Chinese characters. One of them makes the whole question
    // Chinese, while Chinese punctuation alone doesn't.
    return std::ranges::any_of(characters(text), [](char32_t c) { return c >= 0x4e00 && c <= 0x9fff; });
}

// The question as phrases are compared with it, and the same without what surrounds its core
struct QuestionWords {
    explicit QuestionWords(std::string_view question) : is_chinese(has_chinese(question)) {
        const std::string upper = ascii_upper(question);
        if (is_chinese) {
            // With spaces gone and both pronouns made one, a phrase has to be listed in just one
            // spelling.
            all = replace_all(replace_all(upper, " ", ""), "她", "他");
            core = all;
            while (core.starts_with("那")) core.erase(0, std::string_view("那").size());
            // Goes round until nothing more comes off, since endings may be stacked in any order:
            // "那他Q中了呢？" loses 那, then ？ and then 呢, which leaves "他Q中了".
            for (bool goes_on = true; goes_on;) {
                goes_on = false;
                for (const std::string_view end : {"呢", "吗", "？", "?", "。", "！", "!", "，", ","})
                    if (core.ends_with(end)) {
                        core.resize(core.size() - end.size());
                        goes_on = true;
                    }
            }
            return;
        }
        // Apostrophes vanish and other signs become spaces, except for the percent sign: "What's
        // my Q+W?" turns into " WHATS MY Q W ".
        std::string spaced;
        for (const char c : upper)
            if (c != '\'')
                spaced += is_ascii_letter(static_cast<unsigned char>(c)) ||
                                  is_ascii_digit(static_cast<unsigned char>(c)) || c == '%'
                              ? c
                              : ' ';
        // The space at both ends lets a phrase such as " SHORT " match a whole word even at the
        // start or end of the question.
        all = " ";
        for (const std::string_view word : split_white_space(spaced)) all += std::string(word) + " ";
        core = trim(all);
    }

    bool say(Phrases phrases) const { return says(all, phrases); }

    std::string all, core;
    bool is_chinese;
};

// "他没大" is about the enemy, and "没大问题" about nothing of the kind.
bool says_without_r(std::string_view clause, std::string_view phrase) {
    // Looks at each place where the phrase stands, as the first may be ruled out and a later one
    // count.
    for (std::size_t at = clause.find(phrase); at != clause.npos; at = clause.find(phrase, at + 1)) {
        const std::string_view before = clause.substr(0, at), after = clause.substr(at + phrase.size());
        if (after.starts_with("问题") || after.starts_with("碍") || after.starts_with("事")) continue;
        if (phrase.starts_with("不") || phrase.starts_with("别") || before.empty()) return true;
        constexpr std::string_view me = "我";
        // What stands between the last 我 and the phrase must be nothing or one of a few fillers:
        // "我现在没大" counts, while "他没大" has no 我 and falls through.
        const std::size_t last = before.rfind(me);
        if (last != before.npos && one_of(before.substr(last + me.size()), {"", "现在", "这波", "还"})) return true;
        if (one_of(before, {"要是", "如果", "现在", "那", "还"})) return true;
    }
    return false;
}
bool does_without_r(const QuestionWords& words, const Json& plan) {
    // A value already in the plan outweighs the words, whether it is true or false.
    if (const auto told = plan["assassinWithoutR"].as_bool()) return *told;
    if (!words.is_chinese) return words.say(phrases::without_r_in_english);
    std::string clauses = words.all;
    // Each clause is judged alone, so in "他来了，没大" the 他 of the first doesn't make the second one
    // about the enemy.
    for (const std::string_view mark : {"，", "。", "；", ";", "？", "?"}) clauses = replace_all(clauses, mark, ",");
    for (const std::string_view clause : split(clauses, ','))
        for (const std::string_view phrase : phrases::without_r)
            if (says_without_r(clause, phrase)) return true;
    return false;
}

// All the ways in which a slot may be said to have missed
std::vector<std::string> missing_phrases(std::string_view slot, bool is_chinese) {
    std::vector<std::string> found;
    // The English forms begin and end with a space, so that the slot is matched as a word and not
    // as a letter inside one.
    if (is_chinese)
        for (const std::string_view phrase : phrases::missed) found.push_back(std::string(slot) + std::string(phrase));
    else
        for (const char* form :
             {" {} MISSES ", " {} MISSED ", " {} MISS ", " MISS {} ", " MISS MY {} ", " MISSED {} ", " MISSED MY {} "})
            found.push_back(fmt::format(fmt::runtime(form), slot));
    return found;
}
std::optional<std::string> missed_slot(const QuestionWords& words) {
    // Only one slot is kept. If several are said to have missed, the first in the order Q, W, E, R
    // wins and not the first one spoken.
    for (const std::string_view slot : slots)
        for (const std::string& phrase : missing_phrases(slot, words.is_chinese))
            if (words.all.contains(phrase)) return std::string(slot);
    return {};
}

// True for an empty text too, so a caller that needs letters has to check for them.
bool is_of(std::string_view letters, std::string_view text) {
    return std::ranges::all_of(text, [&](char c) { return letters.contains(c); });
}
void add_actions(std::vector<std::string>& actions, std::string_view run) {
    // Alone, "AA" is a single attack. Within a longer run each A is one, so "QAA" gives Q, AA, AA.
    // One letter that is no action discards the whole run.
    if (run == "A" || run == "AA")
        actions.emplace_back("AA");
    else if (is_of("AEQRW", run))
        for (const char c : run) actions.push_back(c == 'A' ? "AA" : std::string(1, c));
}

// The actions that the player names, in his order. Letters of a longer word are none.
std::vector<std::string> named_actions(const QuestionWords& words, const std::optional<std::string>& missed) {
    // Slots and attacks that he goes without must be cut out first, or the R in "without R" would
    // count as an action that he named.
    std::string text = words.is_chinese ? without(words.all, phrases::without_r)
                                        : without(words.all, phrases::without_r_in_english, " ");
    if (missed)
        for (const std::string& phrase : missing_phrases(*missed, words.is_chinese))
            text = replace_all(text, phrase, words.is_chinese ? "" : " ");
    text = without(text, phrases::no_attacks, words.is_chinese ? "" : " ");
    std::vector<std::string> actions;
    if (!words.is_chinese) {
        for (const std::string_view word : split_white_space(text))
            if (!is_one(word, phrases::ordinary_words)) add_actions(actions, word);
        return actions;
    }
    // The spaces keep the attack apart from its neighbours: "Q普攻E" becomes Q, AA, E, while "QAAE"
    // would be read with two attacks.
    for (const char* attack : {"普通攻击", "普攻", "平A"}) text = replace_all(text, attack, " AA ");
    for (std::size_t at = 0; at < text.size();) {
        std::size_t end = at;
        while (end < text.size() && is_ascii_letter(static_cast<unsigned char>(text[end]))) ++end;
        if (end == at) {
            // Moves by bytes, which is fine in UTF-8, as no byte of a Chinese character looks like
            // an ASCII letter.
            ++at;
            continue;
        }
        const std::string_view run = std::string_view(text).substr(at, end - at),
                               after = std::string_view(text).substr(end);
        add_actions(actions, run);
        const bool is_twice = after.starts_with("两次") || after.starts_with("2次");
        // Only for a single letter: "Q两次" gives Q, Q. That letter was added just above, so there
        // is a last action to repeat.
        if (is_twice && run.size() == 1 && is_of("AEQRW", run)) actions.push_back(actions.back());
        at = end;
    }
    return actions;
}

// The first match wins, so a question for a short combo with the most damage is "short". Empty
// means that no category was named.
std::string_view wanted_category(const QuestionWords& words) {
    const auto say = [&](std::initializer_list<std::string_view> some) {
        return says(words.all, {some.begin(), some.size()});
    };
    if (say({"短连招", "短打", " SHORT ", " SHORTEST "})) return "short";
    if (say({"纯技能", "只用技能", " ABILITIES "})) return "skills";
    if (say({"最大伤害", "伤害最高", "最高伤害"}) || words.say(phrases::most_damage)) return "max";
    if (say({"最快", "快速击杀", " FASTEST ", " QUICKEST "})) return "fastest";
    if (say({"最少动作", " FEWEST "})) return "fewest";
    return words.all.contains("示例") ? "example" : "";
}

// `is_damage`: the service takes it for a question about damage.
bool asks_which_combo(const QuestionWords& words, bool is_damage) {
    constexpr std::size_t short_question = 8;
    if (!words.is_chinese) {
        const bool names_kind = words.all.contains(" COMBO ") && !wanted_category(words).empty();
        const bool asks_for_most = is_damage && words.say(phrases::combos_figure) && !words.say(phrases::which_one);
        // Phrases about the most damage are taken out before the search for a damage question, so
        // that they don't count as asking for a figure. If he does ask for the figure, the text
        // stays whole.
        const std::string rest =
            asks_for_most ? words.all
                          : without(without(words.all, phrases::most_damage, " MOST "), phrases::deals_most, " ");
        return (names_kind || words.say(phrases::asks_which_combo)) && !says(rest, phrases::asks_for_damage);
    }
    // Whoever asks how much damage it is wants a figure and no suggestion.
    if (words.say(phrases::asks_for_damage) || (words.all.contains("伤害") && words.all.contains("多少"))) return false;
    if (words.all.contains("怎么连")) return true;
    if (!words.all.contains("连招")) return false;
    bool names_actions = false;
    std::string run;
    // The added space ends a run of letters that stands at the very end.
    for (const char c : words.all + " ") {
        if (is_ascii_letter(static_cast<unsigned char>(c))) {
            run += c;
            continue;
        }
        names_actions |= !run.empty() && is_of("AEQRW", run);
        run.clear();
    }
    // A short mention such as "连招推荐" is enough by itself. More than 8 characters, a word about
    // damage or named actions call for a phrase that really asks.
    const bool is_long = count_characters(words.all) > short_question || words.all.contains("伤害") || names_actions;
    return !is_long || words.say(phrases::asks);
}

bool says_he_is_killed(std::string_view text) {
    for (const std::string_view by : phrases::killers)
        for (const std::string_view verb : phrases::killed)
            if (text.contains("被" + std::string(by) + std::string(verb))) return true;
    return false;
}

// "any" says that he asked for a full combo, which replaces an earlier kind; empty says that he
// named none, so an earlier kind may go on.
std::string_view wanted_kind(const QuestionWords& words) {
    if (words.say(phrases::only_abilities)) return "skills";
    if (words.say(phrases::no_attacks)) return "no_auto";
    if (words.say(phrases::short_combo)) return "short";
    return words.say(phrases::full_combo) ? "any" : "";
}

class ComboIntent {
public:
    ComboIntent(std::string_view question, Json plan, const Json& previous)
        : words_(question),
          plan_(std::move(plan)),
          previous_(previous),
          before_(previous[intent_key]),
          without_r_(does_without_r(words_, plan_)),
          missed_(missed_slot(words_)),
          wants_another_(is_one(words_.core, phrases::another)),
          kind_(wanted_kind(words_)) {}

    // The order matters. Browsing decides whether something is carried over, which read_follow_up
    // needs; the kill line looks at a missed slot of this question, before read_follow_up may
    // fetch the last one; and inherit() sets the target and skills before read_sequence() may
    // replace the skills.
    Json read() {
        read_browsing();
        read_kill_line();
        read_enemys_damage();
        read_follow_up();
        // Browsing has already turned its questions into damage questions, so what still has this
        // family goes back untouched.
        if (!follows_ && family() == "not_question") return std::move(plan_);
        if (follows_) inherit();
        if (enemys_damage_ && is_about_combos()) {
            plan_.set("family", "fight_assessment");
            plan_.set("duelMode", "kill");
        }
        read_sequence();
        // A mana question may get its skills from here, but no intent.
        if (is_about_combos()) plan_.set(intent_key, intent());
        return std::move(plan_);
    }

private:
    std::string_view family() const { return text_of(std::as_const(plan_)["family"]); }
    bool is_about_combos() const { return one_of(family(), {"combat_budget", "fight_assessment"}); }
    void ask_for_damage() {
        if (family() != "mana_budget") plan_.set("family", "combat_budget");
    }

    void read_browsing() {
        const bool was_browsing = is_true(before_["comboBrowse"]);
        bool goes_on = false;
        // "Yes" means something only after an offer. Naming a kind of combo goes on browsing
        // without accepting what was offered.
        if (was_browsing && is_true(before_["comboOfferNext"])) {
            accepts_ = wants_another_ || is_one(words_.core, phrases::yes);
            goes_on = accepts_ || is_one(words_.core, phrases::kind_of_combo);
        } else if (was_browsing) {
            goes_on = wants_another_ || is_one(words_.core, phrases::kind_of_combo);
        }
        carries_ = goes_on_browsing_ = goes_on;
        browses_ = goes_on || asks_which_combo(words_, family() == "combat_budget");
        if (browses_) ask_for_damage();

        const auto spoken = before_["spokenCombos"].items();
        // From here on he has left browsing and may point at the combo that he heard last, so
        // there must be one.
        if (!was_browsing || browses_ || spoken.empty() || !spoken.back().is_array()) return;
        last_spoken_ = &spoken.back();
        if (is_one(words_.core, phrases::this_combo)) {
            is_this_combo_ = carries_ = true;
        } else if (words_.all.contains("这套") && words_.say(phrases::this_combos_damage)) {
            // Here the target depends on the plan: one named now stays, an explicit "not named"
            // takes over the last one, and if the plan says nothing the target is left open.
            is_this_combo_ = true;
            const Json explicit_target = std::as_const(plan_)["assassinTargetExplicit"];
            if (explicit_target.is_null()) leave_target_open();
            carries_ = explicit_target == Json(false);
        }
        if (is_this_combo_) ask_for_damage();
    }
    void leave_target_open() {
        plan_.set("targetRef", {});
        // This evidence makes answer_with_combo ask whom he means in a damage question.
        plan_.set("targetEvidence", Json::object({{"reason", "opponent_unresolved"}}));
    }

    void read_kill_line() {
        kill_line_ = (missed_ && words_.say(phrases::kills_although_missed)) || words_.say(phrases::kill_line) ||
                     (words_.say(phrases::health) && words_.say(phrases::kills));
    }

    // Naming one of the enemy's abilities isn't enough by itself; the question must also be about
    // damage. The other signs each suffice.
    void read_enemys_damage() {
        for (const std::string_view whose : phrases::enemys)
            for (const std::string_view slot : slots)
                names_enemys_ability_ |= words_.all.contains(std::string(whose) + std::string(slot));
        asks_for_enemys_line_ = words_.say(phrases::enemys_kill_line);
        counts_their_abilities_ = is_one(words_.core, phrases::with_their_abilities);
        const bool kills_me = words_.say(phrases::opponents) && words_.say(phrases::kills_me);
        enemys_damage_ = std::as_const(plan_)["assassinDamageRecipient"].as_text() == "self" ||
                         counts_their_abilities_ || words_.say(phrases::enemys_damage) ||
                         (names_enemys_ability_ && words_.say(phrases::about_damage)) || asks_for_enemys_line_ ||
                         kills_me || says_he_is_killed(words_.all);
    }

    void read_follow_up() {
        const bool adds_ignite = is_one(words_.core, phrases::with_ignite);
        // "With ignite" after a question with a missed skill still means the combo without that
        // skill.
        const bool had_missed = !missed_ && adds_ignite && before_["missedSlot"].is_text();
        // Without an earlier intent nothing can follow, however much the words sound like it.
        follows_ = before_.is_object() &&
                   (missed_ || carries_ || wants_another_ || adds_ignite || had_missed ||
                    is_one(words_.core, phrases::without_r) || is_one(words_.all, phrases::without_r_in_english) ||
                    counts_their_abilities_ || is_one(words_.core, phrases::changes));
        if (had_missed) missed_ = text_of(before_["missedSlot"]);
    }

    void inherit() {
        plan_.set("family", enemys_damage_ ? "fight_assessment" : "combat_budget");
        if (previous_["skills"].is_array()) plan_.set("skills", previous_["skills"]);
        const Json& plan = std::as_const(plan_);
        const Json& names_target = plan["assassinTargetExplicit"];
        // A target named in this question is never replaced by the last one.
        if (names_target == Json(true)) return;
        // With a missed skill, a target that is open now stays open unless the plan says outright
        // that none was named.
        if (missed_ && names_target != Json(false) && plan["targetEvidence"].is_object()) return;
        if (!previous_["targetRef"].is_text()) return leave_target_open();
        plan_.set("targetRef", previous_["targetRef"]);
        // Left in place, it would mark the target as unresolved although there is one now.
        plan_.erase("targetEvidence");
    }

    // "Can I beat her with my R up?" is about all that he has, and "her R" in English looks like his own.
    bool may_name_actions() const {
        if (!words_.is_chinese) return follows_ || family() != "fight_assessment";
        return !(names_enemys_ability_ && enemys_damage_);
    }

    // Actions named now come first, then the combo that he heard last, then the sequence of the
    // question that this one follows.
    void read_sequence() {
        if (may_name_actions())
            if (const auto named = named_actions(words_, missed_); !named.empty()) {
                is_explicit_ = true;
                sequence_ = named;
                plan_.set("skills", named);
                return;
            }
        if (is_this_combo_ && !enemys_damage_) {
            is_explicit_ = true;
            sequence_ = *last_spoken_;
            Json skills = Json::array();
            // Attacks stay in the sequence but aren't skills: E, AA, Q gives the skills E and Q.
            for (const Json& action : last_spoken_->items())
                if (one_of(action, {"Q", "W", "E", "R"})) skills.push(action);
            plan_.set("skills", std::move(skills));
            return;
        }
        // A new kind of combo drops the old sequence. Asking for another keeps it, but it no
        // longer counts as named by him, so that a variant can take its place.
        const bool keeps = follows_ && kind_.empty();
        is_explicit_ = keeps && !wants_another_ && is_true(before_["explicit"]);
        if (keeps) sequence_ = before_["sequence"];
        if (!kind_.empty()) plan_.set("skills", Json::array());
    }

    std::string category() const {
        // A category in his words goes before that of an accepted offer.
        const std::string_view wanted = wanted_category(words_);
        if (!wanted.empty()) return std::string(wanted);
        return std::string(accepts_ ? before_["comboOfferCategory"].as_text().value_or("any") : "any");
    }
    Json offered() const {
        // Both halves of the offer are needed, since one without the other doesn't identify a
        // combo.
        if (!accepts_ || !before_["comboOfferCategory"].is_text() || !before_["comboOfferSequence"].is_array())
            return {};
        return Json::object({{"category", before_["comboOfferCategory"]}, {"sequence", before_["comboOfferSequence"]}});
    }

    Json intent() const {
        // Wishes of the last question hold only for a follow-up. Ignite isn't among them and has
        // to be said again.
        const auto had = [&](const char* key) { return follows_ && is_true(before_[key]); };
        const Json& spoken = before_["spokenCombos"];
        const std::string_view mode = !kind_.empty() ? kind_
                                      : follows_     ? before_["comboMode"].as_text().value_or("any")
                                                     : "any";
        // Counts up with each request for another: after an offset of 1 it is 2. A question that
        // doesn't follow, or that names a kind, starts from 0.
        const std::uint64_t offset = follows_ && kind_.empty() ? before_["variantOffset"].as_u64().value_or(0) : 0;
        return Json::object({{"explicit", is_explicit_},
                             {"withoutR", without_r_ || had("withoutR")},
                             {"sequence", sequence_},
                             {"igniteRequested", words_.say(phrases::ignite)},
                             {"referenceVariants", !is_explicit_},
                             {"variantOffset", offset + (wants_another_ ? 1 : 0)},
                             {"comboMode", mode},
                             {"comboBrowse", browses_},
                             {"comboBrowseCategory", category()},
                             {"comboOfferNext", false},
                             {"comboRequestedOffer", offered()},
                             {"spokenCombos", goes_on_browsing_ && spoken.is_array() ? spoken : Json::array()},
                             {"killLineRequested", !enemys_damage_ && (kill_line_ || had("killLineRequested"))},
                             {"killLinePercentRequested",
                              words_.say(phrases::percent) || (!kill_line_ && had("killLinePercentRequested"))},
                             {"enemyDamageRequested", enemys_damage_},
                             {"enemyOnly", enemys_damage_ && !words_.say(phrases::counts_both)},
                             {"enemySpecificUnsupported", names_enemys_ability_ && enemys_damage_},
                             {"enemyLineUnsupported", asks_for_enemys_line_},
                             {"missedSlot", missed_}});
    }

    const QuestionWords words_;
    // Must stay declared before without_r_, which is initialised from it, just as words_ must come
    // before the members that read the question.
    Json plan_;
    // Only referred to, as are before_ and last_spoken_ within it, so the previous plan must
    // outlive this object.
    const Json& previous_;
    const Json& before_;  // the last question's intent
    const bool without_r_;
    // Not const, as read_follow_up may fill it from the last question.
    std::optional<std::string> missed_;
    const bool wants_another_;
    const std::string_view kind_;

    bool browses_ = false, goes_on_browsing_ = false, accepts_ = false, carries_ = false, is_this_combo_ = false;
    // Set before is_this_combo_ can become true, which is what read_sequence relies on when it
    // dereferences it.
    const Json* last_spoken_ = nullptr;
    bool kill_line_ = false;
    bool enemys_damage_ = false, names_enemys_ability_ = false, asks_for_enemys_line_ = false,
         counts_their_abilities_ = false;
    bool follows_ = false, is_explicit_ = false;
    Json sequence_;
};

}

Json plan_with_combo_intent(std::string_view question, Json plan, const Json& previous) {
    // The test for an object comes first, as the others look up fields. Plans that fail here go
    // back unchanged and get no intent.
    const bool is_readable = plan.is_object() && std::as_const(plan)["family"] != Json("service_unavailable") &&
                             std::as_const(plan)["assassinDamageRecipient"] != Json("other");
    return is_readable ? ComboIntent(question, std::move(plan), previous).read() : plan;
}

}
