/*
 * Turns an answer with several branches into one preview, each branch being a reminder read from
 * its own part of the sentence. The answer is checked as a whole first; then every branch is read
 * alone and lands either among the accepted or, with a reason, among the unsupported. One plain
 * branch is previewed like any single reminder, while everything else is packed into one rule that
 * holds the branches. Both ways leave their dialogue in the state. Whether the branches follow the
 * sentences of the text in order decides early on which limits and which teaching fields are
 * allowed.
 */
#include "coach/reminders/authoring/parsed_branches.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/json_size.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/reminders/authoring/parsed_request.hpp"
#include "coach/reminders/packs/official_packs.hpp"
#include "coach/reminders/phrases/condition_phrases.hpp"
#include "coach/reminders/rules/champion_books.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/condition_logic.hpp"
#include "coach/reminders/rules/decision_sources.hpp"
#include "coach/reminders/rules/rule_branches.hpp"
#include "coach/reminders/rules/rule_normalisation.hpp"
#include "coach/reminders/rules/spoken_text.hpp"
#include "coach/reminders/rules/stored_texts.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t longest_message = 200, longest_subtitle = 180, longest_source = 1200;

// A blank text counts as none. The length is that of the whole text, with any white space around
// it.
bool is_text_up_to(const Json& value, std::size_t longest) {
    const auto text = value.as_text();
    return text && !trim(*text).empty() && count_characters(*text) <= longest;
}

// Each branch comes from a sentence of its own, in their order: a text that somebody has written to teach.
bool is_source_aligned(const Json& branches, std::string_view text) {
    std::optional<std::uint64_t> last;
    for (const Json& branch : branches.items()) {
        const auto index = source_sentence_index(branch, text);
        // The places must strictly rise: 0, 2, 5 is aligned, 0, 2, 2 is not. A single branch
        // without a place spoils it for all, and no branches at all aren't aligned either.
        if (!index || (last && *index <= *last)) return false;
        last = index;
    }
    return last.has_value();
}

// A call that another part of the coach makes comes seldom enough by itself.
bool needs_no_pause(const Json& rule) {
    const auto conditions = rule["conditions"].items();
    // There are two layers: nothing at all means that the logic is invalid, an empty inner value
    // that the rule has none and its "op" decides.
    const auto logic = check_condition_logic(rule);
    if (!logic) return false;
    // Under "and" one such call is enough, because the rule can't fire without it. Otherwise each
    // condition may fire alone, so all must be such calls.
    if (!*logic)
        return rule["op"].as_text() == "and" ? std::ranges::any_of(conditions, call_rule_skips_cooldown)
                                             : std::ranges::all_of(conditions, call_rule_skips_cooldown);
    // A clause is a set of bits, one for each condition by its place: 5 stands for the first and
    // the third. Every clause must contain at least one such call.
    return std::ranges::all_of(**logic, [&](std::uint8_t clause) {
        for (std::size_t i = 0; i < conditions.size(); ++i)
            if ((clause >> i & 1) && call_rule_skips_cooldown(conditions[i])) return true;
        return false;
    });
}

// The program's own wording of a judgment may name its reason.
bool is_default_speech(const Json& rule) {
    return std::ranges::any_of(rule["conditions"].items(), [&](const Json& condition) {
        const Json& outcome = decision_source(text_of(condition["kind"]))["outcomes"][text_of(condition["call"])];
        // The text must equal one of the default wordings exactly; a changed word makes it the
        // player's own text.
        return std::ranges::any_of(outcome["defaultSpeech"].members(),
                                   [&](const auto& speech) { return speech.value == rule["text"]; });
    });
}

// The draft stays beside its rule, because the dialogue is opened with a draft and the branches
// must agree on whether they last for the session only.
struct Accepted {
    Json rule;
    LocalReminderRequest draft;
};

class ParsedBranches {
public:
    ParsedBranches(AuthoringState& state, const AuthoringTurn& turn, const PendingParse& parse, const Json& result)
        : state_(state),
          turn_(turn),
          parse_(parse),
          result_(result),
          is_aligned_(is_source_aligned(result["branches"], parse.sentence)),
          role_(addressed_role_from_prefix(parse.sentence)) {
        // A role named at the start of the sentence wins over the one in the result. The latter is
        // used only after is_well_formed has checked it.
        if (!role_) role_ = result["targetRole"].as_text();
    }

    Json answer() {
        // Nothing of the answer is used before this check has passed.
        if (!is_well_formed()) return told("unsupported", "result_not_understood");
        const std::string_view kind = text_of(result_["kind"]);
        if (kind == "cancel") return told("cancelled", "setup_cancelled");
        if (kind == "not_reminder") return Json::object({{"handled", false}, {"kind", kind}});
        if (kind == "clarify") {
            const Json& message = result_["message"];
            return is_text_up_to(message, longest_message) ? authoring_reply(kind, std::string(text_of(message)))
                                                           : told(kind, "describe_again");
        }
        const auto branches = result_["branches"].items();
        if (branches.empty()) return told("clarify", "describe_when_and_what");
        for (std::size_t i = 0; i < branches.size(); ++i) take(branches[i], i);
        if (accepted_.empty()) {
            Json reply = told("unsupported", "no_branch_usable");
            reply.set("unsupportedBranches", unsupported_);
            return reply;
        }
        // is_single allows no refused branch, so the first branch given is also the one accepted.
        return is_single() ? show_single(branches.front()) : show_all();
    }

private:
    bool is_well_formed() const {
        // A text with a branch for each sentence may be long, so it gets more room: four times the
        // size and up to 1200 notes instead of 6.
        const std::size_t largest = is_aligned_ ? 262'144 : 65'536, most_notes = is_aligned_ ? 1200 : 6;
        const Json &notes = result_["notes"], &role = result_["targetRole"];
        const auto is_note = [](const Json& note) { return is_text_up_to(note, longest_message); };
        const bool has_notes =
            !notes.items().empty() && notes.size() <= most_notes && std::ranges::all_of(notes.items(), is_note);
        // Branches are only taken outside a match and without a context, so they never change a
        // draft or a rule that the sentence referred to. Notes may be left out, but not be empty.
        return !parse_.in_game && parse_.context.is_null() && (!result_.contains("notes") || has_notes) &&
               json_text_size(result_) <= largest &&
               only_keys(result_, {"schemaVersion", "kind", "branches", "notes", "message", "targetRole",
                                   "championBook", "requiresTimingConfirmation"}) &&
               (role.is_null() || is_lane_position(role)) &&
               one_of(result_["kind"], {"branches", "clarify", "cancel", "not_reminder"});
    }

    void take(const Json& branch, std::size_t place) {
        const Json& source = branch["sourceText"];
        // A source that isn't found word for word in the sentence isn't believed; the whole
        // sentence then takes its place.
        const bool is_quoted = is_text_up_to(source, longest_source) && parse_.sentence.contains(text_of(source));
        // The place counts refused branches too, so no two ids in one result are alike.
        const std::string id = fmt::format("result-{}-{}-{}", turn_.now_ms, state_.counter, place);
        std::string source_text(is_quoted ? text_of(source) : std::string_view(parse_.sentence));
        if (auto accepted = read(branch, id, source_text)) {
            accepted_.push_back(*std::move(accepted));
            return;
        }
        const Json& message = branch["message"];
        unsupported_.push(Json::object(
            {{"id", id},
             {"sourceText", source_text},
             {"reason", is_text_up_to(message, longest_message) ? message : Json(authoring_text("branch_unclear"))}}));
    }

    bool is_version_4() const { return text_of(result_["schemaVersion"]) == "coach_reminder_parse_v4"; }

    std::optional<Accepted> read(const Json& branch, const std::string& id, std::string source_text) const {
        // An unknown field refuses the branch, so nothing the service meant is dropped silently.
        if (!only_keys(branch, {"kind", "spec", "sourceText", "provenance", "spokenText", "teachingSubtitle",
                                "teachingMuteReason", "teachingPregameOnly"}) ||
            text_of(branch["kind"]) != "composed" || !branch["spec"].is_object())
            return {};
        const bool has_subtitle = branch.contains("teachingSubtitle"), has_speech = branch.contains("spokenText");
        // A subtitle needs a spoken text beside it, and that in turn needs version 4, so version 3
        // can have neither.
        if (has_subtitle && !(is_aligned_ && has_speech && is_text_up_to(branch["teachingSubtitle"], longest_subtitle)))
            return {};
        if (has_speech && !(is_aligned_ && is_version_4())) return {};
        const bool is_pregame = has_subtitle && branch["teachingPregameOnly"].as_bool() == true;

        Json reading = branch["spec"];
        // Taken out before the reading is parsed; compose puts it back once the conditions stand.
        const Json logic = std::as_const(reading)["conditionLogic"];
        reading.erase("conditionLogic");
        if (!logic.is_null() && !is_version_4()) return {};
        bool is_silent = false;
        if (has_speech) {
            const auto spoken =
                speakable_rule_text(branch["spokenText"], conditions_of(std::as_const(reading)["conditions"]));
            // The branch falls silent if the text can't be spoken, belongs before the match, or
            // says the opposite of its source about a counter gank. The reading then keeps its own
            // text.
            is_silent = !spoken || is_pregame || counter_gank_polarity_differs(source_text, *spoken);
            if (!is_silent) reading.set("text", *spoken);
        }
        auto draft = parse_rule_reading(reading);
        // Outside a running match there is no session to bind to, so the reminder becomes a
        // lasting one.
        if (draft) draft->session_only &= turn_.match_runs;
        // The first accepted branch sets the measure, because the rule around them can only be one
        // or the other.
        if (!draft || (!accepted_.empty() && draft->session_only != accepted_.front().draft.session_only)) return {};
        auto rule = compose(*draft, id, logic);
        if (!rule) return {};

        // This comes before the source text is moved into the rule, since the subtitle may have to
        // be taken from it.
        if (has_subtitle && !add_subtitle(*rule, branch, source_text)) return {};
        rule->set("sourceText", std::move(source_text));
        if (is_aligned_) rule->set("sourceSentence", source_sentence_index(branch, parse_.sentence));
        if (is_silent) silence(*rule, has_subtitle, is_pregame);
        return rule_fits_any_role(*rule) ? std::optional(Accepted{*std::move(rule), *std::move(draft)}) : std::nullopt;
    }

    static Json conditions_of(const Json& phrases) {
        Json conditions = Json::array();
        // Phrases that can't be read are left out here; this list only serves to judge the spoken
        // text.
        for (const Json& phrase : phrases.items())
            if (auto condition = parse_condition_phrase(text_of(phrase))) conditions.push(*std::move(condition));
        return conditions;
    }

    std::optional<Json> compose(LocalReminderRequest& draft, const std::string& id, const Json& logic) const {
        // Composed against an empty list, so the player's existing rules have no influence on a
        // branch.
        auto outcome = compose_rule_change(draft, Json::array(), id);
        auto* change = std::get_if<RuleChange>(&outcome);
        if (!change) return {};
        Json rule = std::move(change->rule);
        if (!logic.is_null()) {
            // It names the conditions by their places, so none may have been left out.
            if (std::as_const(rule)["conditions"].size() != draft.conditions.size()) return {};
            rule.set("conditionLogic", logic);
            if (!check_condition_logic(rule)) return {};
        }
        if (!draft.cooldown && needs_no_pause(rule)) {
            // Set in the draft as well as in the rule, because show_single builds its preview anew
            // from the draft.
            draft.cooldown = 0;
            rule.set("cooldownSec", 0);
        }
        // These places are allowed if the player said them himself or the text is the program's
        // own; anyone else's wording with them refuses the branch.
        for (std::string_view place : {"{reason}", "{alt}"})
            if (draft.text.contains(place) && !parse_.sentence.contains(place) && !is_default_speech(rule)) return {};
        // The rule around the branches carries this once for all of them.
        rule.erase("sessionOnly");
        return rule;
    }

    bool add_subtitle(Json& rule, const Json& branch, std::string& source_text) const {
        Json subtitle = branch["teachingSubtitle"];
        // A subtitle that contradicts its source is replaced by the source itself, if that has at
        // most 180 characters; otherwise the branch is refused.
        if (counter_gank_polarity_differs(source_text, text_of(subtitle))) {
            if (count_characters(source_text) > longest_subtitle) return false;
            subtitle = source_text;
        }
        rule.set("teachingSubtitle", std::move(subtitle));
        if (role_) rule.set("roles", Json::array({*role_}));
        return true;
    }

    static void silence(Json& rule, bool has_subtitle, bool is_pregame) {
        rule.set("speak", false);
        rule.set("showText", true);
        if (has_subtitle)
            rule.set("teachingMuteReason", stored_text(is_pregame ? "champion_select_only" : "subtitle_only"));
        // A subtitle for the match stays enabled and is shown without speech. Anything for
        // champion select, or without a subtitle, is kept for the panel alone and switched off.
        if (has_subtitle && !is_pregame) return;
        rule.set("teachingPanelOnly", true);
        rule.set("enabled", false);
    }

    bool is_single() const {
        const auto delivers_state = [](const Json& condition) {
            return decision_source_delivers_state(text_of(condition["kind"]));
        };
        // The caller has made sure that at least one branch was accepted.
        const Json& rule = accepted_.front().rule;
        return accepted_.size() == 1 && unsupported_.empty() && !is_aligned_ && !needs_timing() &&
               !rule.contains("conditionLogic") && std::ranges::none_of(rule["conditions"].items(), delivers_state);
    }
    bool needs_timing() const { return result_["requiresTimingConfirmation"].as_bool() == true; }

    PendingDialogue dialogue() {
        // Moves the first draft away, so it may be called once, and what is needed from that draft
        // must be read before.
        PendingDialogue made = new_dialogue(turn_, std::move(accepted_.front().draft), parse_.sentence);
        made.expires_at_ms = std::max(made.expires_at_ms, parse_.expires_at_ms);
        return made;
    }

    void add_source(Json& preview) const {
        preview.set("sourceText", parse_.sentence);
        if (result_.contains("notes")) preview.set("notes", result_["notes"]);
    }

    Json show_single(const Json& branch) {
        const std::size_t conditions = accepted_.front().draft.conditions.size();
        change_named_reminder(accepted_.front().draft, parse_.sentence);
        Json reply = build_reminder_preview(state_, dialogue(), turn_.now_ms);
        reply.set("nluComposed", true);
        // The draft may also have led to a question, which has no preview to add to.
        if (text_of(std::as_const(reply)["kind"]) == "preview") {
            Json& preview = reply.member("preview");
            add_source(preview);
            preview.set("provenance", normalize_provenance(branch["provenance"], parse_.sentence, conditions));
        }
        if (state_.dialogue) state_.dialogue->payload = reply;
        return reply;
    }

    Json container() const {
        constexpr std::size_t longest_name = 40;
        // The first accepted rule serves as the frame; what belongs to that branch alone is taken
        // off it below.
        Json rule = accepted_.front().rule, branches = Json::array();
        // If the first branch is switched off for the panel, the whole must not be, or the other
        // branches would be off with it.
        if (std::as_const(rule)["teachingPanelOnly"].as_bool() == true) rule.set("enabled", true);
        for (const char* key :
             {"sourceText", "sourceSentence", "teachingPanelOnly", "teachingMuteReason", "teachingSubtitle"})
            rule.erase(key);
        for (const Accepted& each : accepted_) branches.push(each.rule);
        std::vector<std::string> words;
        // Line breaks and runs of spaces become single spaces before the name is cut to 40
        // characters.
        for (std::string_view word : split_white_space(parse_.sentence)) words.emplace_back(word);
        rule.set("id", fmt::format("multi-{}-{}", turn_.now_ms, state_.counter));
        rule.set("name", first_characters(join(words, " "), longest_name));
        if (accepted_.front().draft.session_only) rule.set("sessionOnly", true);
        const bool teaches =
            std::ranges::any_of(accepted_, [](const Accepted& each) { return each.rule.contains("teachingSubtitle"); });
        // One branch with a subtitle makes the whole a teaching card. A champion book that isn't
        // valid is stored as an empty one.
        if (teaches) {
            const Json& book = result_["championBook"];
            rule.set("teachingCardSource", parse_.sentence);
            rule.set("championBook", is_valid_champion_book_condition(book) ? book : Json::object());
            rule.set("teachingOrigin", "imported");
            rule.set("bookIndependent", true);
        }
        rule.set("branches", std::move(branches));
        if (!unsupported_.empty()) rule.set("unsupportedBranches", unsupported_);
        return rule;
    }

    Json show_all() {
        // Works on a copy; the player's rules stay as they are while the preview is open.
        Json rules = *turn_.rules;
        const std::size_t place = rules.size();
        rules.push(container());
        // The whole list is normalised with the new rule at its end, so the preview shows the rule
        // as it would be saved.
        auto normal = normalize_reminder_rules(std::move(rules));
        if (!normal) return told("unsupported", "text_cannot_be_saved");

        Json preview = Json::object({{"action", "create"}, {"rule", std::as_const(*normal)[place]}});
        add_source(preview);
        if (needs_timing()) preview.set("requiresTimingConfirmation", true);
        PendingDialogue made = dialogue();
        // A new number outdates earlier tickets. With the counter at 7 the branches and the rule
        // carry 7 in their ids, the draft 8.
        made.id = fmt::format("draft-{}-{}", turn_.now_ms, ++state_.counter);
        made.rules_to_save = std::make_shared<const Json>(*std::move(normal));
        made.payload = told("preview", "check_each");
        made.payload.set("preview", std::move(preview));
        made.payload.set("previewId", made.id);
        made.payload.set("expiresAtMs", made.expires_at_ms);
        made.payload.set("nluComposed", true);
        // The reply is returned from its new place, since the dialogue has been moved into the
        // state.
        state_.dialogue = std::move(made);
        return state_.dialogue->payload;
    }

    AuthoringState& state_;
    const AuthoringTurn& turn_;
    const PendingParse& parse_;
    const Json& result_;
    const bool is_aligned_;
    // Only put into rules that have a subtitle.
    std::optional<std::string_view> role_;
    std::vector<Accepted> accepted_;
    Json unsupported_ = Json::array();
};

}

Json apply_parsed_reminder_drafts(AuthoringState& state, const AuthoringTurn& turn, const PendingParse& parse,
                                  const Json& result) {
    return ParsedBranches(state, turn, parse, result).answer();
}

}
