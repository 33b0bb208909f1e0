/*
 * Learns how much each kind of evidence should weigh when a reminder can be understood in several
 * ways. learn_evidence() collects the ways for each known sentence, rates them by what was meant,
 * and numbers the evidence by name. learn() then fits weights that make the worthy ways likely,
 * and the result is written into the checkout with a digest of its sources.
 */
#include <cmath>
#include <future>
#include <map>
#include "service/learning/known.hpp"
#include "service/learning/learn.hpp"
#include "service/learning/meant_reminder.hpp"
#include "service/reader/reminders/reminder_answer.hpp"

namespace tarnivel::reader {
namespace {

struct Way {
    // Index into the names, and how much of that evidence there is.
    std::vector<std::pair<std::size_t, float>> evidence;
    // worth stays fixed while learning; chance is worked out anew each round, first as a score,
    // then as a probability.
    float worth = 0, chance = 0;
};
using Known = std::vector<Way>;  // all ways to understand one sentence

float worth_of(Understanding understanding, bool could_be_made) {
    switch (understanding) {
        case Understanding::right:
            return 1;
        case Understanding::asked:
            return 0.7F;
        // Telling him something is fully right only when no reminder could be made.
        case Understanding::told:
            return could_be_made ? 0.3F : 1;
        default:
            return 0;
    }
}

std::map<std::string, float> learn(std::vector<Known>& known, const std::vector<std::string>& names) {
    constexpr int rounds = 1500;
    constexpr float first_step = 0.05F, forgetting = 0.5F;
    std::vector<float> weights(names.size()), slopes(names.size()), mean(names.size()), square(names.size());
    for (int round = 1; round <= rounds; ++round) {
        // Pulls each weight towards 0, so that evidence which helps nowhere ends up with little
        // say.
        for (std::size_t i = 0; i < weights.size(); ++i) slopes[i] = -forgetting * weights[i];
        for (Known& ways : known) {
            float highest = -1e9F, all = 0, worth = 0;
            for (Way& way : ways) {
                way.chance = 0;
                for (const auto& [name, much] : way.evidence) way.chance += weights[name] * much;
                highest = std::max(highest, way.chance);
            }
            // Less the highest score, the best way gives exp(0) = 1: nothing overflows, and the
            // sum is never 0.
            for (Way& way : ways) all += way.chance = std::exp(way.chance - highest);
            for (Way& way : ways) worth += way.worth * (way.chance /= all);
            for (const Way& way : ways) {
                // Slope of the logarithm of the expected worth. Two ways with chance 0.5 and
                // worths 1 and 0 expect 0.5, so their slopes are 0.5 and -0.5.
                const float slope = way.chance * (way.worth / std::max(worth, 1e-6F) - 1);
                for (const auto& [name, much] : way.evidence) slopes[name] += slope * much;
            }
        }
        // Falls from about 0.05 in the first round to 0.0125 in the last, where the root is 4.
        const float step = first_step / std::sqrt(1 + 0.01F * static_cast<float>(round));
        for (std::size_t i = 0; i < weights.size(); ++i) {
            mean[i] = 0.9F * mean[i] + 0.1F * slopes[i];
            square[i] = 0.99F * square[i] + 0.01F * slopes[i] * slopes[i];
            // Dividing by the slope's usual size lets rare and common evidence move at a like
            // pace; the small term prevents division by 0.
            weights[i] += step * mean[i] / (std::sqrt(square[i]) + 1e-4F);
        }
    }
    std::map<std::string, float> learned;
    for (std::size_t i = 0; i < names.size(); ++i) learned[names[i]] = weights[i];
    return learned;
}

}

void learn_evidence() {
    const auto lines = sentences_in("service/known/reminders/meant.txt");
    const auto said_in = [](std::string_view line) { return line.substr(0, line.rfind(" | ")); };
    std::vector<std::vector<Wish>> wishes(lines.size());
    constexpr std::size_t threads = 4;
    std::vector<std::future<void>> parts;
    for (std::size_t part = 0; part < threads; ++part)
        parts.push_back(std::async(std::launch::async, [&, part] {
            // Each thread takes every fourth line, the second one 1, 5, 9 and so on. They write to
            // separate elements of a list that doesn't grow, so no lock is needed.
            for (std::size_t i = part; i < lines.size(); i += threads) {
                wishes[i] = likely_wishes(said_in(lines[i]));
                // What was learned before mustn't leave its traces.
                std::ranges::sort(wishes[i], {}, [](const Wish& wish) { return std::pair(wish.evidence, wish.text); });
            }
        }));
    // Waits for the thread and throws again what it threw.
    for (auto& part : parts) part.get();

    std::vector<std::string> names;
    // Gives a name its number when it first turns up, which is also its index in the weights.
    const auto place_of = [&](std::string_view name) {
        const auto found = std::ranges::find(names, name);
        if (found != names.end()) return static_cast<std::size_t>(found - names.begin());
        names.emplace_back(name);
        return names.size() - 1;
    };
    std::vector<Known> known;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const std::string_view line = lines[i];
        const MeantReminder meant = read_meant_reminder(line.substr(line.rfind(" | ") + 3));
        Known ways;
        float best = 0;
        for (const Wish& wish : wishes[i]) {
            Way& way = ways.emplace_back();
            way.worth = worth_of(judge_reminder(meant, answer_with(wish, said_in(line))), !meant.ways.empty());
            // His own words are never as bad as none of them.
            constexpr double instead = 0.6, least = 0.1;
            double likeness = 0;
            for (const auto& each : meant.ways)
                likeness = std::max(likeness, !each.text.empty()  ? judging::likeness(wish.text, each.text)
                                              : wish.has_own_text ? instead
                                                                  : 1);
            // Words that don't fit lower the worth but never to 0: a likeness of 0.6 leaves 0.1 +
            // 0.9 * 0.6 = 0.64 of it. A refusal isn't judged by its words.
            if (wish.conditions.refusal.empty()) way.worth *= static_cast<float>(least + (1 - least) * likeness);
            best = std::max(best, way.worth);
            for (const auto& [name, much] : wish.evidence)
                if (much != 0) way.evidence.emplace_back(place_of(name), static_cast<float>(much));
        }
        // Where no way is worth anything there is nothing to prefer, and the slopes would only
        // push at random evidence.
        if (best > 0)
            known.push_back(std::move(ways));
        else
            fmt::print("no way leads there: {}\n", line);
    }
    Json weights = Json::object();
    for (const auto& [name, weight] : learn(known, names)) {
        weights.set(name, std::round(weight * 1000) / 1000.0);
        fmt::print("{:8.3f} {}\n", weight, name);
    }
    const Json document = Json::object({{"from", digest_of_known("reminders")}, {"weights", std::move(weights)}});
    // value() throws if the file can't be written, so a failure doesn't pass for success.
    replace_file(checkout() / "service/resources/reminder_evidence.learned", document.to_text() + '\n').value();
    fmt::print("{} of {} sentences can be understood\n", known.size(), lines.size());
}

}
