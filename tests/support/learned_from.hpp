#pragma once
#include <filesystem>
#include <vector>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/resources.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {

// Lines of the form "SENTENCE | MEANING"
inline std::vector<std::string> sentences_in(const std::filesystem::path& file) {
    const std::string text = read_file(test::source_folder() / file).value();
    std::vector<std::string> sentences;
    for (const std::string_view line : split(text, '\n'))
        if (line.contains(" | ")) sentences.emplace_back(line);
    return sentences;
}

// What the program learns from: known sentences of one kind, "questions" or "reminders", and the words that mean the
// same
inline std::vector<std::string> known_sentences(std::string_view kind) {
    const auto folder = std::filesystem::path("resources/sources") / kind;
    std::vector<std::string> sentences = sentences_in(folder / "chinese.txt");
    std::ranges::move(sentences_in(folder / "english.txt"), std::back_inserter(sentences));
    return sentences;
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
    std::erase_if(example.text, [](char c) { return c == '{' || c == '}'; });
    if (close < bar) {
        example.begin = open;
        example.end = close - 1;
    }
    return example;
}

inline std::string digest_of_known(std::string_view kind) {
    Hasher all(Digest::sha256);
    for (const std::string& sentence : known_sentences(kind)) all.add(sentence);
    for (const std::string& words : {fmt::format("{}.json", kind), std::string("names.json")})
        all.add(json_resource(fmt::format("service/{}", words))["words"].to_text());
    return to_hex(all.finish());
}

}
