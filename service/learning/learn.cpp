/*
 * Turns known sentences into weights that tell what a sentence means, and writes them to
 * service/resources. learn_questions and learn_reminders make examples of traits and meanings from
 * the lines and hand them to write_learned. That keeps the common traits, fits a table of weights
 * for one aspect after the other, rounds it to bytes and puts these behind a line of JSON.
 * learn_reminders also counts which groups of words go with which kind of moment. The order of
 * traits, values and aspects ties a byte in the file to its meaning, so it must stay the same from
 * step to step.
 */
#include "service/learning/learn.hpp"
#include <cmath>
#include <future>
#include <random>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/words.hpp"
#include "base/game/lane_roles.hpp"
#include "service/learning/judge_reminders.hpp"
#include "service/learning/known.hpp"
#include "service/learning/readings.hpp"
#include "service/reader/language/sentence_traits.hpp"
#include "service/reader/questions/question_words.hpp"
#include "service/reader/reminders/learned_reminder.hpp"
#include "service/reader/reminders/reminder_words.hpp"
#include "service/reader/reminders/wishes.hpp"

namespace tarnivel::reader {

namespace {

// An example need not have every aspect: learn_aspect passes over those that lack the one it
// learns, so a missing entry means "not told", not "no". The keys are views and must point to text
// that lasts, as the literals here do.
struct Example {
    std::vector<std::uint32_t> traits;
    std::map<std::string_view, std::string> meaning;  // by the aspects of it that it has
    // Traits of words that learn_questions may later replace by never_seen(); nothing else reads
    // them.
    std::vector<std::uint32_t> strange_words = {};
};

// The lane may be that of a player who is named: "help garen".
std::string destination_of(std::string_view place, std::span<const Word> words, const Json& match) {
    const auto says_lane = [&](const Word& word) {
        const auto* lane = word.as("lane");
        return lane && lane->value == place;
    };
    const auto plays_there = [&](const Word& word) {
        const Json* player = word.as("champion") ? player_called(word, match) : nullptr;
        return player && role_lane_word(text_of((*player)["role"])) == place;
    };
    // A lane said outright wins over the player's. If Garen plays top and the place is "top",
    // "help garen" gives "his"; with a word for top in the sentence as well it stays "top". Places
    // other than top and bot are kept as they are.
    const bool is_his = one_of(place, {"top", "bot"}) && std::ranges::any_of(words, plays_there);
    return is_his && std::ranges::none_of(words, says_lane) ? "his" : std::string(place);
}

// Adds one example for the sentence as a whole. For a fight or a combat budget it adds one more
// for each word that names an enemy, so a single line may add several examples.
void add_question(std::string_view line, const Json& match, std::vector<Example>& examples) {
    const auto [said, family, about, who] = read_question_example(line);
    const std::string text = without_choices(said);
    const auto words = words_of_question(text, match);
    Example example{traits_of(words), {{"family", std::string(family == "none" ? "not_question" : family)}}};
    // These aspects are set only for the families they belong to, so that lanes, say, are learned
    // from push_wave sentences alone and others don't blur them.
    if (family.starts_with("objective")) example.meaning["objective"] = about;
    if (family == "push_wave") example.meaning["lane"] = about.empty() ? "any" : about;
    if (family == "participation_brief") example.meaning["destination"] = destination_of(about, words, match);
    example.strange_words = strange_words(words);
    examples.push_back(std::move(example));
    if (!one_of(family, {"fight_assessment", "combat_budget"})) return;
    // The same sentence is seen once from each enemy's name. With two enemies named and one of
    // them meant, it gives a "yes" and a "no", which differ by the word handed to traits_of.
    for (const Word& word : words)
        if (const Json* player = player_called(word, match); player && text_of((*player)["side"]) == "enemy")
            examples.push_back(
                {traits_of(words, &word), {{"is_meant", text_of((*player)["id"]) == who ? "yes" : "no"}}});
}

// An example in numbers: the places are rows in the table of weights, the value is a column.
struct Known {
    std::vector<std::uint32_t> places;  // of its traits among the known ones
    std::size_t value = 0;
};

// How much each trait speaks for each value, one trait after the other. Multinomial logistic regression: each example
// moves the weights of its traits towards its value, by smaller and smaller steps.
[[gnu::optimize("O3"), gnu::no_sanitize("address")]] std::vector<float> learn_in_order(std::vector<Known> examples,
                                                                                       std::size_t trait_count,
                                                                                       std::size_t value_count,
                                                                                       unsigned order) {
    constexpr int rounds = 10;
    constexpr float first_step = 0.5F, forgetting = 1e-5F, least = 1e-4F;
    // The weight of a trait for a value is at trait * value_count + value. The sums of squared
    // steps start just above zero so that their root can be divided by.
    std::vector<float> all_weights(trait_count * value_count), all_moved(all_weights.size(), 1e-6F);
    float *const weights = all_weights.data(), *const moved = all_moved.data();
    std::vector<float> sums(value_count);
    float* const chances = sums.data();
    // The seed is the number of the order, so a run can be repeated with the same library. The
    // examples came by value, and shuffling them leaves those of the other runs alone.
    std::mt19937 random(order);
    for (int round = 0; round < rounds; ++round) {
        std::shuffle(examples.begin(), examples.end(), random);
        for (const Known& example : examples) {
            const std::uint32_t *const first = example.places.data(), *const last = first + example.places.size();
            // Keeps long sentences from shouting down short ones: with 4 traits each counts 0.5,
            // with 16 it counts 0.25. The maximum with 1 avoids a division by zero where no trait
            // of an example is common; such an example moves no weight.
            const float scale = 1 / std::sqrt(std::max(1.0F, static_cast<float>(last - first)));
            std::fill_n(chances, value_count, 0.0F);
            for (const std::uint32_t* place = first; place != last; ++place) {
                const float* const own = weights + *place * value_count;
                for (std::size_t i = 0; i < value_count; ++i) chances[i] += own[i] * scale;
            }
            // Taking off the largest sum leaves the chances as they are, but keeps exp from
            // overflowing. Sums of 100 and 98 become 1 and 0.135, which makes chances of about
            // 0.88 and 0.12.
            const float most = *std::max_element(chances, chances + value_count);
            float all = 0;
            for (std::size_t i = 0; i < value_count; ++i) all += chances[i] = std::exp(chances[i] - most);
            for (std::size_t i = 0; i < value_count; ++i) {
                // Chance less truth: at 0.88 the right value gets -0.12, and as the step is
                // subtracted below, its weights rise. A wrong value at 0.12 gets +0.12, and its
                // weights fall.
                const float wrong = chances[i] / all - (i == example.value ? 1.0F : 0.0F);
                // What is all but settled is left alone, which saves the walk over the traits and
                // also leaves out the forgetting for this value.
                if (std::abs(wrong) < least) continue;
                for (const std::uint32_t* place = first; place != last; ++place) {
                    const std::size_t at = *place * value_count + i;
                    // The error is scaled as the sums were, and forgetting draws the weight a
                    // little towards zero. Only weights of traits in this example are drawn.
                    const float step = wrong * scale + forgetting * weights[at];
                    // The square is added before it is used, so the quotient below can't exceed 1
                    // and no weight moves by more than first_step at once. A first step of 0.1
                    // moves it by nearly 0.5, later ones by less as the sum grows.
                    moved[at] += step * step;
                    weights[at] -= first_step * step / std::sqrt(moved[at]);
                }
            }
        }
    }
    return all_weights;
}

// The order of the examples leaves its traces, so several are tried and what they have in common is kept.
std::vector<float> learn(const std::vector<Known>& examples, std::size_t trait_count, std::size_t value_count) {
    constexpr unsigned orders = 5;
    // Each run has its own thread and its own copy of the examples, so they share nothing that
    // changes. Waiting for them in turn below keeps the mean independent of which one ends first.
    std::vector<std::future<std::vector<float>>> tries;
    for (unsigned order = 1; order <= orders; ++order)
        tries.push_back(std::async(std::launch::async, learn_in_order, examples, trait_count, value_count, order));
    std::vector<float> mean(trait_count * value_count);
    for (auto& each : tries) {
        const std::vector<float> weights = each.get();
        for (std::size_t i = 0; i < mean.size(); ++i) mean[i] += weights[i] / orders;
    }
    return mean;
}

// Only what occurs in some sentences can tell something about others.
std::map<std::uint32_t, std::uint32_t> common_traits(std::span<const Example> examples, int fewest) {
    std::map<std::uint32_t, int> counts;
    // The set makes a trait count once in an example, however often it occurs there.
    for (const Example& example : examples)
        for (const std::uint32_t trait : std::set(example.traits.begin(), example.traits.end())) ++counts[trait];
    // Places are given without gaps, in rising order of the traits. If 7 occurs 9 times, 12 twice
    // and 30 five times, and fewest is 5, then 7 gets place 0 and 30 gets place 1. write_learned
    // relies on walking this map in the order of the places.
    std::map<std::uint32_t, std::uint32_t> places;
    for (const auto& [trait, count] : counts)
        if (count >= fewest) places.emplace(trait, static_cast<std::uint32_t>(places.size()));
    return places;
}

// What one aspect of the meaning is learned to be: its values, and a byte for each of them and each trait
struct Learned {
    Json head;
    std::vector<std::string> bytes;
};

// Fits the weights for one aspect and rounds them. The bytes come out in the order of the places,
// one string for each trait, which write_learned needs to join several aspects.
Learned learn_aspect(std::string_view aspect, const std::vector<Example>& examples,
                     const std::map<std::uint32_t, std::uint32_t>& places) {
    std::map<std::string_view, std::size_t> values;
    for (const Example& example : examples)
        if (const auto found = example.meaning.find(aspect); found != example.meaning.end())
            values.emplace(found->second, 0);
    Json names = Json::array();
    // The map is sorted, so the values are numbered by their text, and the number is also the
    // position in the "values" of the head. This must be done before the examples are turned into
    // numbers below.
    for (auto& [name, index] : values) {
        index = names.items().size();
        names.push(name);
    }
    std::vector<Known> known;
    for (const Example& example : examples) {
        const auto found = example.meaning.find(aspect);
        if (found == example.meaning.end()) continue;
        Known& each = known.emplace_back(Known{{}, values[found->second]});
        // A trait that isn't common has no row and is dropped. One that occurs twice in the
        // example is kept twice and weighs double.
        for (const std::uint32_t trait : example.traits)
            if (const auto place = places.find(trait); place != places.end()) each.places.push_back(place->second);
    }
    const auto weights = learn(known, places.size(), values.size());
    float largest = 0;
    for (const float weight : weights) largest = std::max(largest, std::abs(weight));
    // The largest weight in size becomes 127 or -127, so that each fits a signed byte. If it is
    // 2.54, the scale is 0.02 and a weight of -1 is stored as -50; the byte times the scale gives
    // the weight back, but for the rounding.
    const float scale = largest / 127;
    Learned learned{Json::object({{"name", aspect}, {"values", names}, {"scale", scale}}), {}};
    for (std::size_t i = 0; i < weights.size(); ++i) {
        // A new trait begins after as many weights as there are values.
        if (i % values.size() == 0) learned.bytes.emplace_back();
        learned.bytes.back() += static_cast<char>(std::lround(weights[i] / scale));
    }
    return learned;
}

// What to learn and from where. The bytes of a trait follow the order of the aspects, and a trait
// must occur in at least "fewest" of the telling examples to be kept.
struct Lesson {
    std::string_view name;   // of the document under service/resources
    std::string_view known;  // sentences
    Words aspects;
    int fewest = 5;
};

// Which traits are common, all examples tell, or the first ones alone.
void write_learned(const Lesson& lesson, const std::vector<Example>& examples,
                   std::size_t telling = std::numeric_limits<std::size_t>::max()) {
    // The limit touches only the choice of traits: the weights are learned from all examples, also
    // from those behind the first ones.
    const auto places = common_traits(std::span(examples).first(std::min(telling, examples.size())), lesson.fewest);
    Json head =
        Json::object({{"from", digest_of_known(lesson.known)}, {"traits", places.size()}, {"aspects", Json::array()}});
    // One string for each trait, to which each aspect adds its part. With aspects of 4 and 2
    // values a trait ends up with 6 bytes, the first 4 for the first aspect.
    std::vector<std::string> bytes(places.size());
    for (const std::string_view aspect : lesson.aspects) {
        const Learned learned = learn_aspect(aspect, examples, places);
        head.member("aspects").push(learned.head);
        for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] += learned.bytes[i];
    }
    // First the head on a line of its own, then the traits as raw numbers of 4 bytes in the byte
    // order of this machine, then the weights trait by trait. The head has the number of traits
    // and the values of each aspect, from which the length of each part follows.
    std::string document = head.to_text() + '\n';
    for (const auto& [trait, place] : places) document.append(reinterpret_cast<const char*>(&trait), sizeof trait);
    replace_file(checkout() / "service/resources" / lesson.name, document + join(bytes, "")).value();
    fmt::print("{}: {} examples\n", lesson.name, examples.size());
}

// By its words alone: much that asks has no question mark.
bool asks(std::string_view text) {
    // English words must match whole, so the "is" in "this" doesn't count. Chinese has no spaces
    // to split at, so there a character counts wherever it stands.
    const auto words = split_white_space(text);
    return std::ranges::any_of(words,
                               [](std::string_view word) {
                                   return one_of(ascii_lower(word), {"what",  "whats",  "how",  "hows",  "who",  "whos",
                                                                     "where", "wheres", "why",  "which", "when", "is",
                                                                     "are",   "am",     "do",   "does",  "did",  "can",
                                                                     "could", "should", "will", "would", "has"});
                               }) ||
           std::ranges::any_of(Words{"?", "？", "吗", "什么", "啥", "谁", "哪", "怎", "几", "多", "呢", "不"},
                               [&](std::string_view word) { return text.contains(word); });
}

// Many players say something before they ask, or after it: "lux wasted her flash, can i fight her". Every second
// question is learned with some talk beside it, too.
std::vector<KnownQuestion> questions_beside_talk(const std::vector<KnownQuestion>& lines) {
    // The lengths are in bytes and the bounds themselves are left out: 7 to 44 letters of English,
    // or 3 to 14 Chinese characters at 3 bytes each.
    constexpr std::size_t shortest = 6, longest = 45, far_apart = 7919;
    std::vector<std::string_view> chinese, english;
    for (const auto& [line, match] : lines) {
        const auto [text, family, about, who] = read_question_example(line);
        const bool is_talk = family == "none" && text.size() > shortest && text.size() < longest && !asks(text);
        if (is_talk) (is_ascii(text) ? english : chinese).push_back(text);
    }
    std::vector<KnownQuestion> made;
    for (std::size_t i = 0; i < lines.size(); i += 2) {
        const auto& [line, match] = lines[i];
        const auto [text, family, about, who] = read_question_example(line);
        if (family == "none") continue;
        // Counting what was made, not the lines, mixes the forms evenly, and they repeat after 12.
        // The first has its talk last and no comma, the second has its talk first and a comma, the
        // fourth has its talk first and no comma.
        const bool is_english = is_ascii(text), comes_last = made.size() % 4 == 0, has_comma = made.size() % 3 != 0;
        const auto& talk = is_english ? english : chinese;
        // The large stride scatters the picks, so that neighbours in the file don't go to
        // neighbouring questions. Of 100 pieces of talk it takes number 0, then 19, then 38.
        const std::string_view said = talk[made.size() * far_apart % talk.size()],
                               mark = is_english ? (has_comma ? ", " : ". ") : (has_comma ? "，" : " ");
        // All that follows the question in its line goes to the end of the new one, so
        // add_question reads it like a known line, with the same meaning.
        const std::string_view meaning = std::string_view(line).substr(text.size());
        made.push_back({comes_last ? fmt::format("{}{}{}{}", text, mark, said, meaning)
                                   : fmt::format("{}{}{}{}", said, mark, text, meaning),
                        match});
    }
    return made;
}

// Some are polite, or think aloud before they come to it, and ask the same.
std::vector<KnownQuestion> questions_after_openers(const std::vector<KnownQuestion>& lines) {
    constexpr std::size_t one_of_so_many = 6;
    constexpr std::string_view english[] = {"could you please tell me ",
                                            "could you let me know ",
                                            "sorry, quick one, ",
                                            "hey, ",
                                            "so um, ",
                                            "ok so ",
                                            "I was wondering, ",
                                            "excuse me, ",
                                            "just tell me, ",
                                            "do you know ",
                                            "quick question: ",
                                            "tell me, ",
                                            "man, ",
                                            "honestly, "},
                               chinese[] = {"麻烦问下，", "请问",     "那个，", "帮我看看",   "你说",   "想问一下，",
                                            "话说",       "快告诉我", "哎，",   "不好意思，", "嗯那个", "问一下"};
    std::vector<KnownQuestion> made;
    // Lines that ask nothing are taken too, and so an opener alone doesn't come to stand for a
    // question.
    for (std::size_t i = 0; i < lines.size(); i += one_of_so_many) {
        const auto& [line, match] = lines[i];
        const std::size_t at = made.size();
        // The openers take turns by the number of lines made, whatever their language, and start
        // over at the end of their list.
        const std::string_view opener = is_ascii(read_question_example(line).text) ? english[at % std::size(english)]
                                                                                   : chinese[at % std::size(chinese)];
        made.push_back({fmt::format("{}{}", opener, line), match});
    }
    return made;
}

}

void learn_questions() {
    std::vector<Example> examples;
    const std::vector<KnownQuestion> known = known_questions();
    for (const auto& [line, match] : known) add_question(line, *match, examples);
    // Examples are counted here, not lines, as a line may add several. The made ones must come
    // after this, since the first known_count examples alone decide which traits are common;
    // otherwise talk and openers used over and over would make their own words common.
    const std::size_t known_count = examples.size();
    for (const auto& [line, match] : questions_beside_talk(known)) add_question(line, *match, examples);
    for (const auto& [line, match] : questions_after_openers(known)) add_question(line, *match, examples);
    const Lesson lesson{"questions.learned", "questions", {"family", "objective", "lane", "destination", "is_meant"}};
    const auto common = common_traits(std::span(examples).first(known_count), lesson.fewest);
    // A word too rare to have a place leaves the common trait never_seen() instead, once for each
    // such word, so a weight can be learned for strange words as such. It must be among the common
    // traits of the known examples itself to get a place in write_learned.
    for (Example& example : examples)
        for (const std::uint32_t word : example.strange_words)
            if (!common.contains(word)) example.traits.push_back(never_seen());
    write_learned(lesson, examples, known_count);
}

namespace {

// "Tell me", "别让我": he asks for it, and doesn't only note what there is to do.
bool asks_outside(std::span<const Word> words, std::string_view wanted) {
    return std::ranges::any_of(words, [&](const Word& word) {
        // Words are placed by their address, so they and the wanted part must be views of the same
        // text. If "call mid" is what he wants to be told, its "call" doesn't count as asking.
        const bool is_outside = word.text.data() < wanted.data() || word.text.data() >= wanted.end();
        return is_outside && (means_any(word, {"ask", "forbid"}) ||
                              one_of(ascii_lower(word.text), {"say", "yell", "shout", "scream", "nag", "call", "说",
                                                              "喊", "叫", "让", "骂", "催", "念"}));
    });
}

// Which groups of words stand beside each kind of moment, so that what doesn't is known to say something more
class Company {
public:
    void add(std::string_view kind, std::span<const Word> words, std::string_view wanted) {
        // Neither is one kind of moment whose company could be counted.
        if (one_of(kind, {"cant", several})) return;
        // A group counts once in a sentence, so its count never exceeds that of the sentences and
        // their quotient is a true share.
        std::set<std::string_view> groups;
        for (const Word& word : words) {
            const bool is_wanted = word.text.data() >= wanted.data() && word.text.data() < wanted.end();
            if (is_wanted) continue;
            for (const auto& meaning : word.meanings) groups.insert(meaning.group);
        }
        auto& [count, counts] = kinds_[std::string(kind)];
        ++count;
        for (const std::string_view group : groups) ++counts[std::string(group)];
    }

    void write() const {
        constexpr double seldom = 0.02, often = 0.2, more_often = 3;
        // The sums over all kinds, with the kind itself among them. A kind that makes up a third
        // of all sentences or more can therefore have no telling groups, as its share can't be
        // over three times the whole.
        Counted all;
        for (const auto& [kind, counted] : kinds_) {
            all.sentences += counted.sentences;
            for (const auto& [group, count] : counted.groups) all.groups[group] += count;
        }
        Json kinds = Json::object(), own = Json::object();
        for (const auto& [kind, counted] : kinds_) {
            std::vector<std::string> usual, telling;
            for (const auto& [group, count] : counted.groups) {
                const double share = 1.0 * count / counted.sentences,
                             elsewhere = 1.0 * all.groups[group] / all.sentences;
                // Usual takes at least two sentences, and more than 2 in 100: of 200 sentences it
                // takes 5. Telling takes far more: a group in 30 of 100 sentences of a kind tells
                // if it is in 45 of 1000 overall (0.3 against 0.135), but not if it is in 120 (0.3
                // against 0.36).
                if (count > std::max(1.0, seldom * counted.sentences)) usual.push_back(group);
                if (share > often && share > more_often * elsewhere) telling.push_back(group);
            }
            kinds.set(kind, join(usual, " "));
            own.set(kind, join(telling, " "));
        }
        const Json document = Json::object(
            {{"from", digest_of_known("reminders")}, {"kinds", std::move(kinds)}, {"own", std::move(own)}});
        replace_file(checkout() / "service/resources/reminder_company.learned", document.to_text() + '\n').value();
    }

private:
    struct Counted {
        int sentences = 0;
        std::map<std::string, int> groups;
    };
    // The names are copies, so write needs none of the sentences that add was given.
    std::map<std::string, Counted> kinds_;
};

void learn_company() {
    Company company;
    for (const std::string& line : known_sentences("reminders")) {
        const ReminderExample example = read_reminder_example(line);
        const std::string moment(example.kind.contains('+') ? several : example.kind);
        if (moment != "no_reminder") company.add(moment, words_of_reminder(example.text), example.wanted());
    }
    company.write();
}

}

void learn_reminders() {
    // A line that is no reminder gives only a wish. A reminder gives a wish, a moment and one text
    // example for each of its tokens.
    std::vector<Example> wishes, moments, texts;
    for (const std::string& line : known_sentences("reminders")) {
        const ReminderExample example = read_reminder_example(line);
        const auto words = words_of_reminder(example.text);
        const bool is_reminder = example.kind != "no_reminder";
        // The letters fix the order, since learn_aspect numbers the values by their text: asked is
        // 0, noted 1, none 2. The parts of the text below are ordered the same way.
        const char* wish = !is_reminder ? "c none" : asks_outside(words, example.wanted()) ? "a asked" : "b noted";
        wishes.push_back({traits_of(words), {{"wish", wish}}});
        if (!is_reminder) continue;
        const std::string moment(example.kind.contains('+') ? several : example.kind);
        moments.push_back({traits_of_moment(words, example.wanted()), {{"moment", moment}}});
        const auto tokens = tokens_of(words);
        const std::string_view wanted = example.wanted();
        const auto is_wanted = [&](std::size_t i) {
            return i < tokens.size() && tokens[i].text.data() >= wanted.data() && tokens[i].text.data() < wanted.end();
        };
        for (std::size_t i = 0; i < tokens.size(); ++i) {
            // For the first token i - 1 wraps round to the largest number, which is_wanted turns
            // down like one past the end. Of five tokens with the last three wanted, the parts are
            // outside, outside, first, inside, last.
            const bool is_first = !is_wanted(i - 1), is_last = !is_wanted(i + 1);
            const char* part = !is_wanted(i)         ? "e outside"
                               : is_first && is_last ? "a alone"
                               : is_first            ? "b first"
                               : is_last             ? "d last"
                                                     : "c inside";
            texts.push_back({traits_at(tokens, i), {{"part", part}}});
        }
    }
    // Who asks or talks wants no reminder.
    constexpr std::size_t one_of_so_many = 2;
    const auto questions = known_sentences("questions");
    for (std::size_t i = 0; i < questions.size(); i += one_of_so_many) {
        const std::string text = std::string(read_question_example(questions[i]).text);
        const auto words = words_of_reminder(text);
        // "Tell me when baron is up" may be either.
        if (!says_any(words, {"ask"})) wishes.push_back({traits_of(words), {{"wish", "c none"}}});
    }
    learn_company();
    write_learned({"reminder_moments.learned", "reminders", {"moment"}, 6}, moments);
    // Here a trait is counted by tokens, not by sentences, so one long sentence can do much to
    // make it common.
    write_learned({"reminder_texts.learned", "reminders", {"part"}, 8}, texts);
    write_learned({"reminder_wishes.learned", "reminders", {"wish"}, 6}, wishes);
}

}
