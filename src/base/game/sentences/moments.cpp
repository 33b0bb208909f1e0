/*
 * Turns the words of a sentence into condition phrases by laying the forms of a table on them.
 * read_conditions() tries the sentence as one moment, then its parts between "and" or "or", and in
 * a strict reading finally a split in two. Each attempt ends in add_condition(), where a Fit gives
 * words to a form's slots and counts what is left over; the cheapest form writes its phrase. A
 * failed add_condition() leaves the Conditions untouched, so one reading after another may be
 * tried on the same object.
 */
#include "base/game/sentences/moments.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/game/sentences/slots.hpp"

namespace tarnivel::sentences {

namespace {

// Each slot of "says" must get a word of its own, "may" takes further words where they are there,
// and a word for one of "unless" rules the form out.
struct Form {
    std::vector<Slot> says, may, unless;
    std::vector<Slot> doubts;  // what may mean another than the form is about: "2 levels below their ADC"
    // Refers into reminder_table(), which is kept as long as the program runs.
    const Json& entry;
    bool is_only_joined = false;  // makes sense beside another one
    bool is_ordered = false;      // "he kills me" isn't "I kill him"
};

// The order of the table is kept and matters: of two forms with equal cost add_condition() takes
// the earlier one, so moving an entry can change the phrase that a sentence gets.
const std::vector<Form>& forms() {
    static const auto all = [] {
        std::vector<Form> read;
        for (const Json& entry : reminder_table()["conditions"].items())
            read.push_back({read_slots(entry["says"]), read_slots(entry["may"]), read_slots(entry["unless"]),
                            read_slots(entry["doubts"]), entry, entry["joined"].as_bool() == true,
                            entry["ordered"].as_bool() == true});
        return read;
    }();
    return all;
}

// "{lane}" and "{lane=我这路}", for which nobody named a lane
std::string without_open_places(std::string_view text) {
    // Each round copies what stands before a place, adds what follows its "=", if anything, and
    // cuts both off the text: "{lane=我这路}" leaves "我这路", "{lane}" leaves nothing. The loop ends at
    // "{?}", which must survive for leave_open().
    std::string filled;
    for (std::size_t open = text.find('{'); open != text.npos && text.substr(open, 3) != "{?}"; open = text.find('{')) {
        const std::size_t end = text.find('}', open);
        const std::string_view place = text.substr(open, end - open);
        filled += text.substr(0, open);
        if (const std::size_t usual = place.find('='); usual != place.npos) filled += place.substr(usual + 1);
        text.remove_prefix(end + 1);
    }
    return filled + std::string(text);
}

// These words shift or deny a moment. They count neither as fillers nor as words of little weight,
// or a "not" that no slot has taken would be dropped and the opposite understood.
bool changes_much(const Word& word) { return word.as("soon") || word.as("before") || word.as("not"); }

// What a loose reading may leave over, at a price. A side isn't among it, since it matters whose
// tower falls; the player himself is.
bool says_little(const Word& word) {
    constexpr const char* groups[] = {"enough", "at",     "in",     "lasting", "then", "when",
                                      "please", "polite", "joint",  "told",    "into", "left",
                                      "nearly", "self",   "copula", "thing",   "stop"};
    const bool is_side = word.as("side") && !word.as("self");  // "by us"
    return !is_side && !changes_much(word) &&
           std::ranges::any_of(groups, [&](const char* group) { return word.as(group); });
}

// A form laid on words
class Fit {
public:
    // Neither the form nor the words are copied, so both must outlast the Fit.
    Fit(const Form& form, std::span<const Word> words, Strictness strictness)
        : form_(form), words_(words), strictness_(strictness), taken_(words.size()) {}

    // To be called once, as taken words and counts stay in the object. Looking for each slot by
    // itself is cheap and spares a search that can't succeed. fill_up() must come after place():
    // it gives no word back and might take one that a required slot needs. The other public
    // methods tell something only after this was true.
    bool succeeds() {
        const auto is_there = [&](const Slot& slot) { return slot.is_in(words_); };
        return std::ranges::all_of(form_.says, is_there) && std::ranges::none_of(form_.unless, is_there) && place(0) &&
               fill_up();
    }
    bool is_unsure() const { return unknown_ > 0; }
    // add_condition() lets in 16 words at most, and an idle one costs no more than 3. All of them
    // together come to 48, so a form with fewer unknown words wins, whatever else it leaves over.
    std::size_t cost() const { return idle_ + 100 * unknown_; }

    // Words fill the places in the order of the sentence: of two with the same group the first
    // gets "{group}", and the second finds it gone.
    std::string phrase() const {
        std::string text(text_of(form_.entry["phrase"]));
        for (const Meaning* meaning : taken_)
            if (meaning) fill(text, *meaning);
        return without_open_places(text);
    }

private:
    // Tries the words for one slot after another and takes a choice back when the rest can't be
    // placed. If the first word fits slots A and B and the second only A, A takes the first, B
    // finds nothing, A moves to the second, and B gets the first. In an ordered form B would have
    // to come after A, so that fails.
    bool place(std::size_t slot, std::size_t from = 0) {
        if (slot == form_.says.size()) return true;
        for (std::size_t i = from; i < words_.size(); ++i) {
            const Meaning* meaning = taken_[i] ? nullptr : form_.says[slot].in(words_[i]);
            if (!meaning) continue;
            taken_[i] = meaning;
            if (place(slot + 1, form_.is_ordered ? i + 1 : 0)) return true;
            taken_[i] = nullptr;
        }
        return false;
    }

    // Offers what is left to the optional slots and prices the remainder. In a loose reading a
    // particle, a "please" that is no filler and a word without meanings cost 1 + 3 + 100 = 104. A
    // word that does mean something, but has no slot and isn't little, makes the form fail.
    bool fill_up() {
        for (std::size_t i = 0; i < words_.size(); ++i) {
            for (const Slot& slot : form_.may)
                if (!taken_[i]) taken_[i] = slot.in(words_[i]);
            if (taken_[i]) {
                // A word can have its slot and still be doubtful. It then counts as one unknown,
                // however many doubts it matches, which puts "perhaps" before the phrase.
                unknown_ += std::ranges::any_of(form_.doubts, [&](const Slot& slot) { return slot.in(words_[i]); });
                continue;
            }
            if ((words_[i].as("fill") && !changes_much(words_[i])) || words_[i].as("particle"))
                ++idle_;
            else if (strictness_ == Strictness::strict)
                return false;
            else if (words_[i].meanings.empty())
                ++unknown_;
            else if (says_little(words_[i]))
                idle_ += 3;
            else
                return false;
        }
        return unknown_ <= most_unknown;
    }

    // A phrase may want the same value in another style, as in "{side/turret}"; a place that it
    // doesn't have changes nothing. Who speaks of himself also tells the side, unless an earlier
    // word has filled it.
    static void fill(std::string& text, const Meaning& meaning) {
        put(text, meaning.group, meaning.value);
        for (const char* style : {"/turret", "/half", "/map"}) put(text, meaning.group + style, meaning.value);
        if (meaning.group != "self") return;
        put(text, "side", "my");
        put(text, "side/turret", "my");
    }

    // Puts in the table's wording, or the value itself where the table has none. "{lane}" is
    // replaced wherever it stands, "{lane=我这路}" once, with its usual words and both braces.
    static void put(std::string& text, std::string_view place, std::string_view value) {
        const std::string_view written = reminder_table()["written"][place][value].as_text().value_or(value);
        text = replace_all(std::move(text), fmt::format("{{{}}}", place), written);
        const std::size_t usual = text.find(fmt::format("{{{}=", place));
        if (usual != text.npos) text.replace(usual, text.find('}', usual) + 1 - usual, written);
    }

    static constexpr std::size_t most_unknown = 3;  // in Chinese each character may be a word

    const Form& form_;
    std::span<const Word> words_;
    const Strictness strictness_;
    std::vector<const Meaning*> taken_;
    std::size_t idle_ = 0, unknown_ = 0;
};

// The form in which the most words have their part; of equals the first, which is the narrower one
struct Manner {
    Strictness strictness = Strictness::strict;
    // True for a whole sentence: forms that make sense only beside another are then passed over.
    bool is_alone = false;
};
// With costs of 2, 1 and 1 in table order the second form wins, as the third is no cheaper.
// Nothing is written before the choice is made, so after false the conditions are as they were.
bool add_condition(Conditions& conditions, std::span<const Word> words, Manner manner = {}) {
    constexpr std::size_t most_words = 16;  // nobody needs more to name one moment, and all forms are tried on them
    if (words.size() > most_words) return false;
    std::optional<std::string> phrase;
    std::size_t least_cost = 0;
    const Form* best = nullptr;
    for (const Form& form : forms()) {
        if (form.is_only_joined && manner.is_alone) continue;
        Fit fit(form, words, manner.strictness);
        if (!fit.succeeds() || (best && fit.cost() >= least_cost)) continue;
        if (fit.is_unsure() && form.entry.contains("open")) continue;  // a question for the number would hide the doubt
        best = &form;
        const bool asks = fit.is_unsure();
        phrase = fmt::format("{}{}", asks ? perhaps : "", fit.phrase());
        least_cost = fit.cost();
    }
    if (!best) return false;
    // Must happen before the phrase is pushed: leave_open() takes the count of phrases so far as
    // the index of this one, and changes its text.
    if (const auto open = best->entry["open"].as_text()) leave_open(conditions, *phrase, *open);
    if (const auto refusal = best->entry["refuse"].as_text()) conditions.refusal = *refusal;
    conditions.needs_sign |= best->entry["needs_sign"].as_bool() == true;
    conditions.phrases.push(*phrase);
    return true;
}

using Sentence = std::vector<Word>;

// "下路" may be two players or a place.
const Word* person_in(std::span<const Word> words) {
    const auto found =
        std::ranges::find_if(words, [](const Word& word) { return word.as("person") && !word.as("lane"); });
    return found == words.end() ? nullptr : &*found;
}

// "A minute before drake or herald": what was said of the one goes for the other.
Sentence with_other(Sentence part, const Word& other, std::string_view kind) {
    const auto replaced = std::ranges::find_if(part, [&](const Word& word) { return word.as(kind); });
    // An empty sentence has no word for a required slot, so callers pass the result on without
    // looking at it.
    if (!other.as(kind) || replaced == part.end()) return {};
    *replaced = other;
    return part;
}

// Adds one of several that are joined. What they share is said once: whom they are about in the first ("their jungler
// dies or respawns"), what happens in the last ("mid or top goes missing").
bool add_part(Conditions& conditions, const std::vector<Sentence>& parts, std::size_t place, Manner manner) {
    // The first reading that fits is kept, so the order of these attempts decides what an
    // ambiguous part means.
    const Sentence& part = parts[place];
    // Looks at the neighbour as it was said, not as it was completed. A person is therefore handed
    // on by one part only: a third part doesn't get him from the first.
    const Word* before = place > 0 ? person_in(parts[place - 1]) : nullptr;
    if (before && !before->as("self") && !person_in(part)) {
        Sentence about_him{*before};
        about_him.insert(about_him.end(), part.begin(), part.end());
        if (add_condition(conditions, about_him, manner)) return true;
    }
    // "A minute and 30 seconds before dragon", "小龙刷新前一分钟和三十秒"
    const bool is_another_time =
        place > 0 && part.size() == 1 && part.front().as("time") &&
        std::ranges::any_of(parts[place - 1], [](const Word& word) { return word.as("objective"); });
    // Returns even on failure, so that the lone time isn't tried as a moment of its own.
    if (is_another_time) return add_condition(conditions, with_other(parts[place - 1], part.front(), "time"), manner);
    if (add_condition(conditions, part, manner)) return true;
    if (place > 0 && part.size() == 1)
        for (const char* kind : {"objective", "person", "bar"})
            if (add_condition(conditions, with_other(parts[place - 1], part.front(), kind), manner)) return true;
    if (place + 1 == parts.size()) return false;
    const Sentence& last = parts.back();
    // Starts at 1 because the first word of the last part is its own: in "mid or top goes missing"
    // "mid" gets all that follows "top". The longest tail is tried first, then shorter ones.
    for (std::size_t from = 1; from < last.size(); ++from) {
        Sentence completed = part;
        completed.insert(completed.end(), last.begin() + static_cast<std::ptrdiff_t>(from), last.end());
        if (add_condition(conditions, completed, manner)) return true;
    }
    return false;
}

// "Every 2 minutes after 20 minutes", "我六级对位没闪": a time or number alone may belong to the other half.
std::optional<Conditions> read_two(std::span<const Word> words) {
    const auto has = [&](const char* kind) {
        return std::ranges::any_of(words, [&](const Word& word) { return word.as(kind); });
    };
    const bool repeats = has("every"), has_bare_number = has("time") || has("number");
    // The leftmost split of which both halves fit is taken.
    for (std::size_t at = 1; at < words.size(); ++at) {
        const Word& next = words[at];
        // "2 levels | below their ADC"
        const bool is_difference = means_any(words[at - 1], {"level", "gold", "cs"}) &&
                                   means_any(next, {"low", "less", "more", "behind", "ahead"});
        if (is_difference) continue;
        const bool is_set_off = repeats && (next.as("every") || next.as("when") || next.as("before"));
        const auto first = words.first(at);
        // "When" only parts the halves and belongs to neither.
        const auto second = words.subspan(next.as("when") ? at + 1 : at);
        // Without a word that marks the border, both halves need two words: four words can only be
        // parted 2 and 2. A time or number anywhere forbids such a split altogether.
        if (!is_set_off && !next.as("when") && (first.size() < 2 || second.size() < 2 || has_bare_number)) continue;
        // New for each split, or the phrase of a first half would remain after its second half has
        // failed.
        Conditions both;
        both.is_guess = !is_set_off;
        if (add_condition(both, first) && add_condition(both, second) && !both.needs_sign) return both;
    }
    return {};
}

// "At level 6 and 11" names two moments, and not one at which both are true.
bool has_two_moments(const Conditions& conditions) {
    std::vector<std::string> kinds;
    for (const Json& phrase : conditions.phrases.items()) {
        const std::string_view text = text_of(phrase);
        std::string& kind = kinds.emplace_back(text);
        std::erase_if(kind, is_ascii_digit);
        // Without digits "level 6" and "level 11" are the same text, so the second one finds a
        // count of 2, itself included. Phrases that have no digits are never taken for two
        // moments.
        if (kind != text && std::ranges::count(kinds, kind) > 1) return true;
    }
    return false;
}

// "A minute before dragon and a minute before baron" are two moments, too, but each is one to tell him.
bool are_spawns(const Conditions& conditions) {
    return conditions.phrases.size() > 1 && std::ranges::all_of(conditions.phrases.items(), [](const Json& phrase) {
               return text_of(phrase).contains("刷新前");
           });
}

}

const Json& reminder_table() {
    static const Json read = json_resource("service/reminders.json");
    return read;
}

// The first number left out becomes "{missing_a}", the next "{missing_b}". If one phrase is
// already there when this is called, the entry gets conditionIndex 1, which is where the caller
// then pushes the new phrase.
void leave_open(Conditions& conditions, std::string& phrase, std::string_view open) {
    static const Json kinds = json_resource("reminders/conditions.json");
    const auto kind_and_field = split(open, ' ');
    const Json& limits = kinds[kind_and_field[0]]["numbers"][kind_and_field[1]];
    // Who is named by his champion may have to be asked for his role, and one question is enough.
    if (const auto usual = limits["default"].as_u64(); usual && phrase.contains("「")) {
        phrase = replace_all(std::move(phrase), "{?}", std::to_string(*usual));
        return;
    }
    phrase = replace_all(std::move(phrase), "{?}",
                         fmt::format("{{missing_{}}}", static_cast<char>('a' + conditions.missing.size())));
    conditions.missing.push(Json::object({{"conditionIndex", conditions.phrases.size()},
                                          {"field", kind_and_field[1]},
                                          {"unit", limits["unit"]},
                                          {"min", limits["min"]},
                                          {"max", limits["max"]},
                                          {"suggestions", limits["suggestions"]}}));
}

// The whole comes first, since a single form may itself have a use for an "and". Nothing is
// returned if some part can't be read: half a condition would hold at the wrong time.
std::optional<Conditions> read_conditions(std::span<const Word> words, Strictness strictness) {
    Conditions whole;
    if (add_condition(whole, words, {strictness, true})) return whole;
    for (const char* joined : {"and", "or"}) {
        std::vector<Sentence> parts(1);
        for (const Word& word : words) {
            if (word.as(joined))
                parts.emplace_back();
            else
                parts.back().push_back(word);
        }
        // A joining word at the beginning or the end, or two in a row, leaves empty parts.
        std::erase_if(parts, [](const Sentence& part) { return part.empty(); });
        // Begun anew for each joining word, so that nothing read in a failed "and" round gets into
        // the "or" round.
        Conditions all;
        all.joined = joined;
        std::size_t read = 0;
        while (read < parts.size() && add_part(all, parts, read, {strictness})) ++read;
        // Has to precede the next check, which lets "or" pass: two spawns with the same lead
        // differ in more than digits, but "1 minute" and "2 minutes" before the same one wouldn't.
        if (are_spawns(all)) all.joined = "or";
        const bool is_one_moment = all.joined == std::string_view("or") || !has_two_moments(all);
        if (parts.size() > 1 && read == parts.size() && is_one_moment) return all;
    }
    // A loose reading already passes over words, so it doesn't also guess where a sentence may be
    // parted.
    return strictness == Strictness::strict ? read_two(words) : std::nullopt;
}

}
