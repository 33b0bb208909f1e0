#pragma once
#include <algorithm>
#include <filesystem>
#include <stdexcept>
#include <vector>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "service/learning/checkout.hpp"
#include "service/learning/readings.hpp"
#include "service/reader/language/documents.hpp"
#include "service/reader/reminders/moments.hpp"

namespace tarnivel::reader {

// Lines of the form "SENTENCE | MEANING"
inline std::vector<std::string> sentences_in(const std::filesystem::path& file) {
    const std::string text = read_file(checkout() / file).value();
    std::vector<std::string> sentences;
    for (const std::string_view line : split(text, '\n'))
        if (line.contains(" | ")) sentences.emplace_back(line);
    return sentences;
}

// What the program learns from: known sentences of one kind, "questions" or "reminders", and the words that mean the
// same
inline std::vector<std::string> known_sentences(std::string_view kind) {
    const auto folder = std::filesystem::path("service/known") / kind;
    std::vector<std::string> sentences = sentences_in(folder / "chinese.txt");
    std::ranges::move(sentences_in(folder / "english.txt"), std::back_inserter(sentences));
    return sentences;
}

// Who plays, tells a line before them: "@ garen sejuani *syndra …" (match_of). Without one it is the match of the first
// examples.
struct KnownQuestion {
    std::string line;
    std::shared_ptr<const Json> match;
};
inline std::vector<KnownQuestion> known_questions() {
    std::vector<KnownQuestion> questions;
    for (const char* file : {"chinese.txt", "english.txt"}) {
        const std::string text = read_file(checkout() / "service/known/questions" / file).value();
        auto match = std::make_shared<const Json>(match_of_questions());
        for (const std::string_view line : split(text, '\n')) {
            if (line.starts_with("@ "))
                match = std::make_shared<const Json>(match_of(line.substr(2)));
            else if (line.contains(" | "))
                questions.push_back({std::string(line), match});
        }
    }
    return questions;
}

// "is he coming for me | gank_risk", "can i beat lee | fight_assessment p6", "drake up | objective_timer dragon": the
// family, what of it is named, and who. "what_now" and "whereabouts" lead to one of the families, "none" to none.
struct QuestionExample {
    std::string_view text, family, about, who;
};

inline bool can_be_meant(const QuestionExample& example) {
    const auto& [text, family, about, who] = example;
    const Words monsters{"dragon", "baron", "herald", "grubs", "elder"}, lanes{"top", "mid", "bot"};
    if (!who.empty() && !one_of(family, {"fight_assessment", "combat_budget"})) return false;
    if (family.starts_with("objective")) return one_of(about, monsters) || about == "next";
    if (family == "push_wave") return about.empty() || one_of(about, lanes);
    if (family == "participation_brief") return one_of(about, monsters) || one_of(about, lanes) || about == "fight";
    return about.empty() && one_of(family, {"none", "what_now", "whereabouts", "gank_risk", "mana_budget",
                                            "fight_assessment", "combat_budget"});
}

inline QuestionExample read_question_example(std::string_view line) {
    const std::size_t bar = line.rfind(" | ");
    const auto meaning = split_white_space(line.substr(bar + 3));
    QuestionExample example{line.substr(0, bar), meaning.front(), "", ""};
    for (const std::string_view part : std::span(meaning).subspan(1))
        (part.size() == 2 && part[0] == 'p' ? example.who : example.about) = part;
    if (!can_be_meant(example))
        throw std::invalid_argument(fmt::format("a question has a meaning that doesn't exist: {}", line));
    return example;
}

// "{group up} when dragon is about to spawn | spawns_soon": the kind, and the words that he wants to hear
struct ReminderExample {
    std::string text;
    std::string_view kind;
    std::size_t begin = 0, end = 0;  // of the wanted words

    std::string_view wanted() const { return std::string_view(text).substr(begin, end - begin); }
};
inline ReminderExample read_reminder_example(std::string_view line) {
    const std::size_t bar = line.rfind(" | "), open = line.find('{'), close = line.find('}');
    ReminderExample example{std::string(line.substr(0, bar)), line.substr(bar + 3)};
    for (const std::string_view kind : split(example.kind, '+'))
        if (!one_of(trim(kind), {"cant", "no_reminder"}) && !reminder_table()["kinds"].contains(trim(kind)))
            throw std::invalid_argument(fmt::format("a reminder has a kind that doesn't exist: {}", line));
    std::erase_if(example.text, [](char c) { return c == '{' || c == '}'; });
    if (close < bar) {
        example.begin = open;
        example.end = close - 1;
    }
    return example;
}

inline std::string digest_of_known(std::string_view kind) {
    Hasher all(Digest::sha256);
    for (const char* file : {"chinese.txt", "english.txt", "meant.txt"})
        if (const auto known = read_file(checkout() / "service/known" / kind / file)) all.add(*known);
    all.add(json_document(fmt::format("{}.json", kind))["words"].to_text());
    for (const char* words : {"names", "units", "numbers", "spellings"})
        all.add(document(fmt::format("{}.json", words)));
    all.add(read_file(checkout() / "resources/sources/champion_names.json").value());
    return to_hex(all.finish());
}

}
