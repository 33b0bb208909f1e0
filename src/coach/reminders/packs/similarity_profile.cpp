/*
 * Boils a reminder's text down to a profile that can be compared with others. Placeholders,
 * numerals and times are dealt with first; from the result come the tags, the English tokens and,
 * last, the compact text with its bigrams. Cues, synonyms, fillers and stop words stand in a JSON
 * resource that is loaded once into a shared vocabulary. The tags in a profile are views into that
 * vocabulary or into string literals, not copies.
 */
#include "coach/reminders/packs/similarity_profile.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/sorted_lists.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

using Profile = SimilarityProfile;
using Replacements = std::vector<std::pair<std::string, std::string>>;

Replacements replacements_of(const Json& list) {
    Replacements replacements;
    for (const Json& pair : list.items()) replacements.emplace_back(text_of(pair[0]), text_of(pair[1]));
    return replacements;
}

// What shows that a text speaks of something
struct Cue {
    // Phrases count wherever they occur, even inside a longer word; words only where no ASCII
    // letter or digit touches them.
    std::vector<std::string> phrases, words;

    explicit Cue(const Json& cue) : phrases(texts_of(cue["phrases"])), words(texts_of(cue["words"])) {}
    bool is_in(std::string_view text) const {
        return std::ranges::any_of(phrases, [&](const std::string& phrase) { return text.contains(phrase); }) ||
               contains_whole_word(text, words);
    }
};

Profile::Tags Profile::*tag_set(std::string_view name) {
    if (name == "places") return &Profile::places;
    if (name == "objectives") return &Profile::objectives;
    if (name == "sides") return &Profile::sides;
    return name == "subjects" ? &Profile::subjects : &Profile::intents;
}

struct Tag {
    // Points to the profile's list that the tag belongs to, so add_tags can file a find without
    // asking for its kind.
    Profile::Tags Profile::*set;
    std::string name;
    Cue cue;
};

struct Vocabulary {
    // Must stay the first member: members are initialised in the order of their declaration, and
    // the others read from it.
    const Json document = json_resource("reminders/similar_texts.json");
    const Json& cues = document["cues"];
    const Replacements numerals = replacements_of(document["numerals"]);
    const Replacements synonyms = replacements_of(document["synonyms"]);
    const std::vector<std::string> fillers = texts_of(document["fillers"]);
    const std::vector<std::string> stop_words = texts_of(document["stopWords"]);
    const std::vector<char32_t> particles = characters(text_of(document["particles"]));
    const std::vector<Tag> tags = [this] {
        std::vector<Tag> all;
        for (const Json& tag : document["tags"].items())
            all.emplace_back(tag_set(text_of(tag["set"])), std::string(text_of(tag["tag"])), Cue(tag));
        return all;
    }();
    const Cue dragon_pit{cues["dragonPit"]}, caution{cues["caution"]}, gank{cues["gank"]}, arrival{cues["arrival"]},
        gank_warning{cues["gankWarning"]}, give_objective{cues["giveObjective"]}, take_objective{cues["takeObjective"]},
        negation{cues["negation"]};
};

const Vocabulary& vocabulary() {
    // Built at the first call and kept until the program ends, since profiles hold views of the
    // tag names.
    static const Vocabulary words;
    return words;
}

bool is_chinese(char32_t c) { return (c >= 0x4E00 && c <= 0x9FFF) || (c >= 0x3400 && c <= 0x4DBF); }

std::string without_placeholders(std::string_view text) {
    std::string rest;
    bool inside = false;
    for (const char c : text) {
        // A brace that is never closed swallows the rest of the text.
        if (c == '{' || c == '}')
            inside = c == '{';
        else if (!inside)
            rest += c;
    }
    return rest;
}

// Leaves out times such as "10:30", "第3分钟" and "5s", and keeps all other numbers.
class TimeStripper {
public:
    // Works on whole characters, not bytes, so that one step passes a Chinese one. An object
    // serves for a single call of strip, which moves the result out.
    explicit TimeStripper(std::string_view text) : text_(characters(text)) {}

    std::string strip() {
        while (at_ < text_.size()) {
            const std::size_t end = end_of_time();
            if (end == at_)
                append_character(rest_, text_[at_++]);
            else
                at_ = end;
        }
        return std::move(rest_);
    }

private:
    // Gives 0 behind the end, so looking ahead needs no check of its own.
    char32_t character(std::size_t at) const { return at < text_.size() ? text_[at] : 0; }
    std::size_t end_of_digits(std::size_t at) const {
        while (is_ascii_digit(character(at))) ++at;
        return at;
    }

    // Behind the time that begins here, or here when there is none
    std::size_t end_of_time() const {
        const bool is_ordinal = character(at_) == U'第';
        const std::size_t unit = end_of_digits(at_ + is_ordinal);
        if (unit == at_ + is_ordinal) return at_;
        const char32_t after = character(unit + 1);
        switch (character(unit)) {
            case U'秒':
                // In "第30秒钟" the last character belongs to the time; after a bare "30秒" it stays
                // in the text.
                return unit + 1 + (is_ordinal && after == U'钟');
            case U'分':
                return is_ordinal ? unit + 1 + (after == U'钟') : end_of_minutes(unit + 1);
            case U':':
            case U'：':
                // In "10:30" the colon is at 2 and a digit at 3, so the time ends at 5; "10:"
                // without digits behind it is kept.
                return !is_ordinal && is_ascii_digit(after) ? end_of_digits(unit + 1) : at_;
            case U'm':
            case U's':
                // The text is in lower case by now. A letter behind the unit means another word,
                // so "5sec" and "5ms" stay.
                return !is_ordinal && !is_ascii_letter(after) ? unit + 1 : at_;
            default:
                return at_;
        }
    }

    // Takes what may follow "分": "3分半", "3分20" and "3分20秒" all go as a whole.
    std::size_t end_of_minutes(std::size_t at) const {
        if (character(at) == U'半' || character(at) == U'钟') ++at;
        at = end_of_digits(at);
        return at + (character(at) == U'秒');
    }

    const std::vector<char32_t> text_;
    std::size_t at_ = 0;
    std::string rest_;
};

void add_gank_intents(Profile& profile, std::string_view text) {
    const Vocabulary& words = vocabulary();
    const bool is_careful = words.caution.is_in(text), speaks_of_gank = words.gank.is_in(text);
    const bool names_jungler = std::ranges::find(profile.subjects, "jungler") != profile.subjects.end();
    // Caution is looked at first, so a text that warns of a gank isn't filed here as a call for
    // one. The subjects must be known already, which is why the tags of the vocabulary are
    // collected before this runs.
    if (is_careful && (speaks_of_gank || (names_jungler && words.arrival.is_in(text))))
        profile.intents.push_back("avoid_gank");
    else if (words.gank_warning.is_in(text))
        profile.intents.push_back("avoid_gank");
    else if (speaks_of_gank && !text.contains("反蹲"))
        profile.intents.push_back("gank");
}

void add_tags(Profile& profile, std::string_view text) {
    const Vocabulary& words = vocabulary();
    for (const Tag& tag : words.tags)
        if (tag.cue.is_in(text)) (profile.*tag.set).push_back(tag.name);
    // Two texts can share one place and still name opposite halves; in a list of their own, the
    // halves can contradict each other.
    std::ranges::copy_if(profile.places, std::back_inserter(profile.halves),
                         [](std::string_view place) { return place == "top" || place == "bot"; });

    // Players just say "the dragon", whichever it is.
    const auto speaks_of = [&](std::string_view objective) {
        return std::ranges::find(profile.objectives, objective) != profile.objectives.end();
    };
    if (!speaks_of("elder") && !speaks_of("baron") && !speaks_of("dragon") && words.dragon_pit.is_in(text))
        profile.objectives.push_back("dragon");

    add_gank_intents(profile, text);
    // A text with both cues counts as giving up, as the second is asked for only without the
    // first.
    if (words.give_objective.is_in(text))
        profile.intents.push_back("give_objective");
    else if (words.take_objective.is_in(text))
        profile.intents.push_back("take_objective");
    profile.negated = words.negation.is_in(text);
    // Must follow the last push, as count_shared relies on sorted lists.
    for (Profile::Tags* tags :
         {&profile.places, &profile.halves, &profile.sides, &profile.objectives, &profile.subjects, &profile.intents})
        std::ranges::sort(*tags);
}

void add_compact_text(Profile& profile, std::string text) {
    const Vocabulary& words = vocabulary();
    // Each replacement works on the result of those before it, so the order in the resource
    // matters, and a filler that a synonym brings in is still removed.
    for (const auto& [from, to] : words.synonyms) text = replace_all(std::move(text), from, to);
    for (const std::string& filler : words.fillers) text = replace_all(std::move(text), filler, "");

    std::vector<char32_t> kept;
    for (const char32_t c : characters(text))
        if ((is_chinese(c) || is_letter_or_digit(c)) && std::ranges::find(words.particles, c) == words.particles.end())
            kept.push_back(c);
    for (const char32_t c : kept) append_character(profile.compact, c);
    profile.length = kept.size();
    profile.cjk_count = static_cast<std::size_t>(std::ranges::count_if(kept, is_chinese));
    // have_alike_characters asks for four Chinese characters as well, so bigrams of a text with
    // fewer would go unused.
    if (profile.cjk_count < 4) return;
    // "a12b" gives "a1" and "2b" but not "12", so texts don't look alike through the inside of a
    // number.
    for (std::size_t i = 1; i < kept.size(); ++i)
        if (!is_ascii_digit(kept[i - 1]) || !is_ascii_digit(kept[i]))
            profile.bigrams.push_back(from_characters({&kept[i - 1], 2}));
    sort_and_unite(profile.bigrams);
}

void add_tokens(Profile& profile, std::string_view text) {
    const auto is_letter = [](char c) { return c >= 'a' && c <= 'z'; };
    const auto is_part = [&](char c) { return is_letter(c) || is_ascii_digit(static_cast<unsigned char>(c)); };
    for (auto at = text.begin(); at != text.end();) {
        const auto begin = std::find_if(at, text.end(), is_part);
        at = std::find_if_not(begin, text.end(), is_part);
        const std::string token(begin, at);
        // Keeps "lv6", drops "q" and "30". Behind the last word the token is empty and falls out
        // here too.
        if (token.size() >= 2 && std::ranges::any_of(token, is_letter) &&
            std::ranges::find(vocabulary().stop_words, token) == vocabulary().stop_words.end())
            profile.tokens.push_back(token);
    }
    sort_and_unite(profile.tokens);
}

}

bool contains_whole_word(std::string_view text, const std::vector<std::string>& words) {
    const auto is_part = [&](std::size_t at) {
        const auto c = at < text.size() ? static_cast<unsigned char>(text[at]) : 0;
        return is_ascii_letter(c) || is_ascii_digit(c);
    };
    return std::ranges::any_of(words, [&](const std::string& word) {
        // Goes on after a miss: in "stop top" the find at 1 follows an "s", but the one at 5
        // counts. Chinese characters beside a word don't hide it, as their bytes are no ASCII
        // letters.
        for (std::size_t at = text.find(word); at != std::string_view::npos; at = text.find(word, at + 1))
            if ((at == 0 || !is_part(at - 1)) && !is_part(at + word.size())) return true;
        return false;
    });
}

SimilarityProfile build_similarity_profile(std::string_view text) {
    std::string plain = to_lower(without_placeholders(text));
    // Numerals come before times because TimeStripper knows only ASCII digits, and lower case
    // comes before both because it knows only small unit letters.
    for (const auto& [from, to] : vocabulary().numerals) plain = replace_all(std::move(plain), from, to);
    plain = TimeStripper(plain).strip();

    SimilarityProfile profile;
    add_tags(profile, plain);
    add_tokens(profile, plain);
    add_compact_text(profile, std::move(plain));
    return profile;
}

}
