/*
 * Turns files of questions with known meanings into one file of small weights. Each question is
 * reduced to numbered traits and to the aspects of its meaning that apply; each aspect is then
 * learned on its own, from the examples that have it. The rare traits are dropped first, and the
 * places given to the others order the rows of weights and of the written bytes alike. So the
 * order of traits and aspects has to stay the same from common_traits through to the document.
 */
#include <cmath>
#include <random>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/sentences/question_sentence.hpp"
#include "base/game/sentences/sentence_traits.hpp"
#include "support/learned_from.hpp"
#include "support/sentences.hpp"

// Learns from known questions what others mean (base/game/sentences/learned_meanings.hpp)
namespace tarnivel {
namespace {

struct Example {
    std::vector<std::uint32_t> traits;
    // The keys are views of literals, but the values are copies: the text of a file is gone before
    // the learning starts.
    std::map<std::string_view, std::string> meaning;  // by the aspects of it that it has
};

// The lane may be that of a player who is named: "help garen".
std::string destination_of(std::string_view place, const std::vector<sentences::Word>& words) {
    const auto says = [&](const sentences::Word& word) {
        const auto* lane = word.as("lane");
        return lane && lane->value == place;
    };
    const bool is_named = std::ranges::any_of(words, [&](const sentences::Word& word) { return word.as("champion"); });
    // With "top" as the place, "help garen" gives "his", for it names a champion and no lane,
    // while "help garen top" stays "top". Only top and bot are treated so; any other place is
    // returned unchanged.
    return is_named && one_of(place, {"top", "bot"}) && std::ranges::none_of(words, says) ? "his" : std::string(place);
}

void read_example(std::string_view line, std::vector<Example>& examples) {
    const std::size_t bar = line.find(" | ");
    if (line.starts_with('#') || bar == std::string_view::npos) return;
    const std::string text = sentences::without_choices(trim(line.substr(0, bar)));
    const auto words = sentences::read_question(text, match_of_questions());
    const auto meaning = split_white_space(line.substr(bar + 3));
    // A "/" in second place stands for no detail.
    const std::string_view family = meaning[0] == "none" ? "not_question" : meaning[0];
    const std::string_view detail = meaning.size() > 1 && meaning[1] != "/" ? meaning[1] : "";
    // Recall is noted as a family of its own, so "push_wave recall" becomes "recall" and gets no
    // lane below.
    Example example{sentences::traits_of(words), {{"family", std::string(detail == "recall" ? detail : family)}}};
    if (family.starts_with("objective") && !detail.empty()) example.meaning["objective"] = detail;
    if (family == "push_wave" && detail != "recall") example.meaning["lane"] = detail.empty() ? "any" : detail;
    if (family == "participation_brief" && !detail.empty())
        example.meaning["destination"] = destination_of(detail, words);
    examples.push_back(std::move(example));
    if (!one_of(family, {"flash_state", "whereabouts", "fight_assessment", "combat_budget"})) return;
    // Each word that calls an enemy gives a further example, with the traits as seen from that
    // word. If a question calls p6 and p7 and its detail is p7, they become a "no" and a "yes".
    // These examples have no family, so they count for "is_meant" alone.
    for (const sentences::Word& word : words)
        if (const Json* enemy = sentences::enemy_called(word, match_of_questions()))
            examples.push_back(
                {sentences::traits_of(words, &word), {{"is_meant", text_of((*enemy)["id"]) == detail ? "yes" : "no"}}});
}

// For every trait (by its place among the known ones) how much it speaks for each value
using Weights = std::vector<std::vector<float>>;

// One example in the form that learn needs: the rows of its traits, and the column of the right
// value.
struct Known {
    std::vector<std::uint32_t> places;
    std::size_t value = 0;
};

// Multinomial logistic regression: each example moves the weights of its traits towards its value, by smaller and
// smaller steps.
[[gnu::optimize("O3"), gnu::no_sanitize("address")]] Weights learn(std::vector<Known> examples, std::size_t trait_count,
                                                                   std::size_t value_count) {
    constexpr int rounds = 20;
    constexpr float first_step = 0.5F, forgetting = 1e-5F;
    Weights weights(trait_count, std::vector<float>(value_count)), moved = weights;
    std::vector<double> chances(value_count);
    // The seed is fixed, so the same examples are shuffled in the same way on each run.
    std::mt19937 random(1);
    for (int round = 0; round < rounds; ++round) {
        std::shuffle(examples.begin(), examples.end(), random);
        for (const Known& example : examples) {
            // Keeps long questions from outweighing short ones: four traits count half each, one
            // counts fully. The 1 guards against dividing by zero when an example has no common
            // trait.
            const double scale = 1 / std::sqrt(static_cast<double>(std::max<std::size_t>(1, example.places.size())));
            std::ranges::fill(chances, 0);
            for (const std::uint32_t place : example.places)
                for (std::size_t i = 0; i < value_count; ++i) chances[i] += weights[place][i] * scale;
            // Taking off the largest sum before the exponential keeps it from overflowing. Sums of
            // 2 and 0 become 1 and about 0.14, which makes chances of about 0.88 and 0.12. There
            // must be at least one value.
            const double most = std::ranges::max(chances);
            double all = 0;
            for (double& chance : chances) all += chance = std::exp(chance - most);
            for (std::size_t i = 0; i < value_count; ++i) {
                // The chance given minus the chance wanted: 0.88 for the right value gives -0.12,
                // which raises its weights, and 0.12 for a wrong one lowers them.
                const auto wrong = static_cast<float>((chances[i] / all - (i == example.value ? 1 : 0)) * scale);
                for (const std::uint32_t place : example.places) {
                    float& weight = weights[place][i];
                    const float step = wrong + forgetting * weight;
                    // Each weight has its own step, divided by the root of all its squared steps
                    // so far. The first one thus moves it by about 0.5 whatever its size, a second
                    // equal one by about 0.35. The small addend avoids dividing by zero.
                    weight -= first_step * step / std::sqrt((moved[place][i] += step * step) + 1e-6F);
                }
            }
        }
    }
    return weights;
}

// Only what occurs in some sentences can tell something about others.
std::map<std::uint32_t, std::uint32_t> common_traits(const std::vector<Example>& examples) {
    constexpr int fewest = 8;
    std::map<std::uint32_t, int> counts;
    // The set makes a trait that occurs twice in one example count once.
    for (const Example& example : examples)
        for (const std::uint32_t trait : std::set(example.traits.begin(), example.traits.end())) ++counts[trait];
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

Learned learn_aspect(std::string_view aspect, const std::vector<Example>& examples,
                     const std::map<std::uint32_t, std::uint32_t>& places) {
    std::map<std::string_view, std::size_t> values;
    for (const Example& example : examples)
        if (const auto found = example.meaning.find(aspect); found != example.meaning.end())
            values.emplace(found->second, 0);
    Json names = Json::array();
    for (auto& [name, index] : values) {
        // Numbered in a second pass, when all values are known; the map sorts them, so "no" is 0
        // and "yes" is 1.
        index = names.items().size();
        names.push(name);
    }
    std::vector<Known> known;
    for (const Example& example : examples) {
        const auto found = example.meaning.find(aspect);
        if (found == example.meaning.end()) continue;
        Known& each = known.emplace_back(Known{{}, values[found->second]});
        for (const std::uint32_t trait : example.traits)
            if (const auto place = places.find(trait); place != places.end()) each.places.push_back(place->second);
    }
    const Weights weights = learn(std::move(known), places.size(), values.size());
    float largest = 0;
    for (const auto& each : weights)
        for (const float weight : each) largest = std::max(largest, std::abs(weight));
    // Maps the largest weight to 127, so that each fits a signed byte. With a largest of 2.54 the
    // scale is 0.02 and a weight of -1 is stored as -50; multiplying by the scale in the head
    // gives it back, up to rounding.
    const float scale = largest / 127;
    Learned learned{Json::object({{"name", aspect}, {"values", names}, {"scale", scale}}), {}};
    for (const auto& each : weights) {
        std::string& bytes = learned.bytes.emplace_back();
        for (const float weight : each) bytes += static_cast<char>(std::lround(weight / scale));
    }
    return learned;
}

// Lays out one line of JSON, then the common traits in order of place, four bytes each as they lie
// in memory, then the bytes of each trait in turn. Those hold one byte per value, aspect after
// aspect in the order of the head: aspects of 3 and 2 values take 5 bytes per trait.
std::string learned_document(const std::vector<Example>& examples) {
    const auto places = common_traits(examples);
    Json head = Json::object({{"from", digest_of_examples()}, {"traits", places.size()}, {"aspects", Json::array()}});
    std::vector<std::string> bytes(places.size());
    for (const std::string_view aspect : {"family", "objective", "lane", "destination", "is_meant"}) {
        const Learned learned = learn_aspect(aspect, examples, places);
        head.member("aspects").push(learned.head);
        for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] += learned.bytes[i];
    }
    std::string document = head.to_text() + '\n';
    for (const auto& [trait, place] : places) document.append(reinterpret_cast<const char*>(&trait), sizeof trait);
    return document + join(bytes, "");
}

}
}

int main() {
    using namespace tarnivel;
    std::vector<Example> examples;
    for (const auto& file : example_files()) {
        const std::string text = read_file(file).value();
        for (const std::string_view line : split(text, '\n')) read_example(line, examples);
    }
    const auto learned = test::source_folder() / "resources/service/questions.learned";
    replace_file(learned, learned_document(examples)).value();
    fmt::print("learned from {} examples\n", examples.size());
}
