/*
 * Chooses a combo that the player can use and hasn't been told yet, words it, and offers a further
 * one. The candidates are collected first, and then each choice is the first that suits in that
 * order. What was told and what is on offer isn't kept here between questions: it is read from the
 * plan's intent, goes out in the answer's evidence, and is written back into the plan by
 * plan_after_advice. That step has to follow an answer, or the next question won't know of the
 * combo just told.
 */
#include "coach/questions/combos/combo_advice.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/combo/combo_variants.hpp"
#include "coach/combo/written_combos.hpp"
#include "coach/questions/combos/combo_words.hpp"

namespace tarnivel::coach {

namespace {

// Marks the evidence of answers made here; plan_after_advice knows them by it.
constexpr std::string_view advice_source = "combo_reference_browse";

// Which combo deals the most, is over first or takes the fewest actions depends on the match, so none is written as
// that: who asks for one hears any.
constexpr std::string_view written_kinds[] = {"example", "short", "skills"};

// The same actions may stand under two categories as two candidates, so comparisons must be clear
// about which of the two they mean.
struct Candidate {
    std::vector<std::string> actions;
    std::string category;

    // In the form that the plan stores, to be compared with offers and combos already told.
    Json sequence() const { return actions; }
};

class ComboAdvice {
public:
    // Keeps references into the inputs, which must outlive the object. The members initialize in
    // the order of their declaration, so the intent and the match have to stay declared before
    // what is read from them.
    explicit ComboAdvice(const QuestionInputs& in)
        : in_(in),
          intent_(in.plan["_assassinIntent"]),
          match_(in.context.match()),
          champion_(match_.own_champion()),
          spoken_(intent_["spokenCombos"].is_array() ? intent_["spokenCombos"] : Json::array()) {}

    Json answer() {
        collect();
        const Json& offer = intent_["comboRequestedOffer"];
        // A stored sequence means that he accepted an offer: then just that combo will do, and no
        // other is told in its place unasked.
        const bool accepts = offer["sequence"].is_array();
        const std::string_view wanted =
            accepts ? text_of(offer["category"]) : intent_["comboBrowseCategory"].as_text().value_or("any");
        // A category that isn't among the written kinds, such as the default "any", doesn't narrow
        // the choice.
        const bool is_any = std::ranges::find(written_kinds, wanted) == std::end(written_kinds);
        const Candidate* chosen = first([&](const Candidate& candidate) {
            return (is_any || candidate.category == wanted) && (!accepts || candidate.sequence() == offer["sequence"]);
        });
        if (chosen) return tell(*chosen);
        if (accepts) return tell_unavailable();
        const bool has_heard_all = !spoken_.empty() && !candidates_.empty();
        const std::string text = say(has_heard_all ? "advice.no_more" : "advice.none");
        return result(text, text,
                      Json::object({{"available", false},
                                    {"reason", has_heard_all ? "no_more_candidates" : "no_matching_candidate"},
                                    {"offerNext", false}}));
    }

private:
    template <class... Parts>
    std::string say(std::string_view key, const Parts&... parts) const {
        return std::string(native_text(in_.locale, key, parts...));
    }

    // The order here decides what is told first: the reference combo, then the written ones by
    // kind as listed in written_kinds.
    void collect() {
        add(reference_combo(champion_, true), "example");
        for (const std::string_view category : written_kinds)
            for (const Json& other : other_combos(champion_).items())
                if (other["category"] == Json(category)) add(texts_of(other["actions"]), category);
    }
    void add(std::vector<std::string> actions, std::string_view category) {
        const bool without_r = intent_["withoutR"] == Json(true);
        if (actions.empty() || (without_r && std::ranges::find(actions, "R") != actions.end())) return;
        // Must come before the items are renamed below, as the check needs to know which item the
        // combo uses.
        if (!match_.me() || !can_play_combo(match_.own, *match_.me(), champion_, actions)) return;
        // Combos that differ only in the item become equal here, so duplicates are looked for
        // afterwards. They are dropped only within one category.
        for (std::string& action : actions)
            if (action.starts_with("ITEM")) action = "ITEMAUTO";
        const auto is_same = [&](const Candidate& known) {
            return known.category == category && known.actions == actions;
        };
        if (std::ranges::none_of(candidates_, is_same))
            candidates_.push_back({std::move(actions), std::string(category)});
    }

    // Of those that the player hasn't heard yet
    const Candidate* first(const auto& suits) const {
        // Only the actions are compared with what was told, so a combo heard as "example" isn't
        // told again as "short". The pointer returned points into candidates_, which must not grow
        // while it is in use.
        const auto found = std::ranges::find_if(candidates_, [&](const Candidate& candidate) {
            return std::ranges::find(spoken_.items(), candidate.sequence()) == spoken_.items().end() &&
                   suits(candidate);
        });
        return found == candidates_.end() ? nullptr : &*found;
    }

    std::string offer_text(const Candidate* next, bool is_another) const {
        if (!next) return {};
        return say(is_another ? "advice.another" : "advice.offer",
                   fmt::arg("kind", say("advice.kind." + next->category)));
    }
    // Without a next combo the category and the sequence are set to null, which clears an earlier
    // offer once the evidence is written back.
    static void add_offer(Json& evidence, const Candidate* next) {
        evidence.set("offerNext", next != nullptr);
        evidence.set("offerCategory", next ? Json(next->category) : Json());
        evidence.set("offerSequence", next ? next->sequence() : Json());
    }

    Json tell(const Candidate& chosen) {
        // The chosen combo isn't in spoken_ yet and may stand under a second category too, so it
        // is ruled out by its actions.
        const Candidate* next = first([&](const Candidate& other) { return other.actions != chosen.actions; });
        const std::string title = say("advice.title." + chosen.category),
                          offer = offer_text(next, next && next->category == chosen.category);
        const auto line_with = [&](std::string_view actions) {
            return say("advice.line", fmt::arg("title", title), fmt::arg("actions", actions)) + offer;
        };
        constexpr std::size_t too_long = 97;
        std::string line = line_with(listed_actions(chosen.actions, in_.locale));
        const std::string arrows = arrows_between(chosen.actions, in_.locale);
        // The length includes the title and the offer. An English line of 97 characters or more is
        // worded anew from the arrow form, with commas for the arrows and "item" for "item
        // active"; the caption keeps the arrows.
        if (is_english(in_.locale) && count_characters(line) >= too_long)
            line = line_with(replace_all(replace_all(arrows, " → ", ","), "item active", "item"));
        // The list from the plan stays unchanged; the copy with this combo added travels in the
        // evidence.
        Json spoken = spoken_;
        spoken.push(chosen.sequence());
        Json evidence = Json::object({{"available", true},
                                      {"comboSequence", chosen.sequence()},
                                      {"categoryAtSourceInput", chosen.category},
                                      {"sourceUrl", {}},
                                      {"spokenCombos", std::move(spoken)},
                                      {"notLiveSearch", true},
                                      {"inGameVerified", false}});
        add_offer(evidence, next);
        return result(line, line_with(arrows) + say("advice.assumes"), std::move(evidence));
    }

    // He said yes, and has sold the item since.
    Json tell_unavailable() const {
        // Any combo not yet told will do, whatever its kind. It is only offered, so the list of
        // those told goes back unchanged.
        const Candidate* other = first([](const Candidate&) { return true; });
        const std::string text = say("advice.gone") + offer_text(other, false);
        Json evidence =
            Json::object({{"available", false}, {"reason", "offered_combo_unavailable"}, {"spokenCombos", spoken_}});
        add_offer(evidence, other);
        return result(text, text, std::move(evidence));
    }

    // Each kind of answer ends here, so none lacks the source that plan_after_advice looks for.
    Json result(std::string_view line, std::string_view caption, Json evidence) const {
        evidence.set("source", advice_source);
        evidence.set("snapshotId", in_.snapshot_id);
        return Json::object(
            {{"kind", "combat_budget"}, {"voiceLine", line}, {"caption", caption}, {"evidence", std::move(evidence)}});
    }

    const QuestionInputs& in_;
    const Json& intent_;
    const LiveMatch& match_;
    const std::string_view champion_;
    const Json spoken_;
    std::vector<Candidate> candidates_;  // what he can use now, in the order of telling
};

}

Json advise_combo(const QuestionInputs& in) { return ComboAdvice(in).answer(); }

// Answers from elsewhere leave the plan as it was. For those made here the offer is overwritten
// even when there is none, so that a later "yes" can't accept an old one.
Json plan_after_advice(Json plan, const Json& answer) {
    const Json& evidence = answer["evidence"];
    if (evidence["source"].as_text() != advice_source) return plan;
    Json& intent = plan.member("_assassinIntent");
    intent.set("comboOfferNext", evidence["offerNext"] == Json(true));
    intent.set("comboOfferCategory", evidence["offerCategory"]);
    intent.set("comboOfferSequence", evidence["offerSequence"]);
    // An answer that found nothing to tell carries no list, and the one in the plan then stays.
    if (evidence["spokenCombos"].is_array()) intent.set("spokenCombos", evidence["spokenCombos"]);
    return plan;
}

}
