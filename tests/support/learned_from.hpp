/*
 * Reads the example files and checks that their meanings exist. A line is cut at a bar into
 * sentence and meaning, and the meaning becomes either the parts of a question or the kinds and
 * wanted words of a reminder, which meant_by turns into what is expected of the reading. A meaning
 * that isn't known throws, so a slip in a file stops the run. The parsed examples hold views into
 * the line, which therefore has to outlive them.
 */
#pragma once
#include <algorithm>
#include <filesystem>
#include <stdexcept>
#include <vector>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/game/sentences/moments.hpp"
#include "base/game/sentences/negations.hpp"
#include "base/game/sentences/reminder_words.hpp"
#include "base/game/sentences/said_moment.hpp"
#include "support/meant_reminder.hpp"
#include "support/sentences.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {

// Lines of the form "SENTENCE | MEANING"
inline std::vector<std::string> sentences_in(const std::filesystem::path& file) {
    // The lines are copied, as the text they are cut from ends with this function. Lines without a
    // bar, such as headings, are left out.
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

// Who plays, tells a line before them: "@ garen sejuani *syndra …" (match_of). Without one it is the match of the first
// examples.
struct KnownQuestion {
    std::string line;
    // Shared by all questions up to the next "@" line, so a match is built once for each such
    // line.
    std::shared_ptr<const Json> match;
};
inline std::vector<KnownQuestion> known_questions() {
    std::vector<KnownQuestion> questions;
    for (const char* file : {"chinese.txt", "english.txt"}) {
        const std::string text = read_file(test::source_folder() / "resources/sources/questions" / file).value();
        // Set anew for each file: an "@" line at the end of one doesn't reach into the next.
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

// "is he coming for me | gank_risk", "how much does R do to her | combat_budget p7", "is lee 6 yet | scoreboard level
// p6"
struct QuestionExample {
    // Views into the line that was read; a part that isn't there is empty.
    std::string_view text, family, about, who;
};

// What the coach is asked, and what of it may be named
inline bool can_be_meant(const QuestionExample& example) {
    const auto [text, family, about, who] = example;
    constexpr const char *monsters[] = {"dragon", "baron", "herald", "grubs", "elder"},
                         *lanes[] = {"top", "mid", "bot"},
                         *topics[] = {"lead",       "kills",      "dragons",    "next_dragon", "towers",
                                      "grubs",      "strongest",  "lanes",      "missing",     "dead",
                                      "killer",     "level",      "kill_score", "farm",        "gold",
                                      "comparison", "items",      "spells",     "clock",       "respawn",
                                      "inhibitors", "buffs",      "cooldown",   "camps",       "health",
                                      "follow",     "engage",     "cc",         "peel",        "poke",
                                      "tank",       "mobile",     "immobile",   "damage_kind", "first_blood",
                                      "scaling",    "spike",      "farm_goal",  "bounty",      "damage",
                                      "plates",     "death_timer"},
                         *plans[] = {"end",  "win",    "group",  "approach",     "comeback", "lead",
                                     "ward", "jungle", "invade", "gank_or_farm", "position", "next_tower"};
    const auto is_one = [&](const auto& names) { return std::ranges::find(names, about) != std::end(names); };
    // A player is "p" and one more character, such as p7.
    const bool is_player = who.size() == 2 && who[0] == 'p';
    if (family == "scoreboard") return is_one(topics) && (who.empty() || is_player);
    if (one_of(family, {"flash_state", "whereabouts", "fight_assessment", "combat_budget"}))
        return who.empty() || is_player || (family == "fight_assessment" && about == "group");
    // The families from here on aren't about a player, so "gank_risk p3" is rejected.
    if (!who.empty()) return false;
    if (one_of(family, {"none", "gank_risk", "next_item", "mana_budget"})) return about.empty();
    if (family == "team_plan") return about.empty() || is_one(plans);
    if (one_of(family, {"objective_timer", "objective_fight"})) return is_one(monsters) || about == "next";
    if (family == "push_wave")
        return about.empty() || is_one(lanes) || one_of(about, {"recall", "which", "defend", "roam"});
    return family == "participation_brief" &&
           (about.empty() || is_one(monsters) || is_one(lanes) || one_of(about, {"fight", "gank"}));
}

inline QuestionExample read_question_example(std::string_view line) {
    // The last bar counts, so the sentence may contain one itself.
    const std::size_t bar = line.rfind(" | ");
    auto meaning = split_white_space(line.substr(bar + 3));
    // Whom it is about comes last.
    const std::string_view last = meaning.back();
    // For "scoreboard level p6" the p6 is taken off, which leaves the family "scoreboard" and the
    // detail "level". A meaning of a single word is kept as the family, even if it looks like a
    // player.
    const bool names_player = meaning.size() > 1 && last.size() == 2 && last[0] == 'p';
    if (names_player) meaning.pop_back();
    const QuestionExample example{line.substr(0, bar), meaning.front(), meaning.size() > 1 ? meaning[1] : "",
                                  names_player ? last : ""};
    // More than a family and one detail, once the player is off, is an error as well.
    if (meaning.size() > 2 || !can_be_meant(example))
        throw std::invalid_argument(fmt::format("a question has a meaning that doesn't exist: {}", line));
    return example;
}

// "{group up} when dragon is about to spawn | spawns_soon": the kind, and the words that he wants to hear
struct ReminderExample {
    std::string text;
    std::string_view kind;
    // Positions rather than a view: the text belongs to this struct, and a view into it could
    // dangle once the example is copied or moved.
    std::size_t begin = 0, end = 0;  // of the wanted words

    std::string_view wanted() const { return std::string_view(text).substr(begin, end - begin); }
};
inline ReminderExample read_reminder_example(std::string_view line) {
    // In "{group up} when" the braces are at 0 and 9. Without them the words start at 0, where the
    // opening one was, and end before 8, one less than the closing one, since the opening one
    // before it is gone too.
    const std::size_t bar = line.rfind(" | "), open = line.find('{'), close = line.find('}');
    ReminderExample example{std::string(line.substr(0, bar)), line.substr(bar + 3)};
    // Several kinds may be joined by "+", and each has to exist.
    for (const std::string_view kind : split(example.kind, '+'))
        if (!one_of(trim(kind), {"cant", "no_reminder"}) && !sentences::reminder_table()["kinds"].contains(trim(kind)))
            throw std::invalid_argument(fmt::format("a reminder has a kind that doesn't exist: {}", line));
    std::erase_if(example.text, [](char c) { return c == '{' || c == '}'; });
    // Without braces the search gives a position beyond any bar, and the wanted words stay empty.
    if (close < bar) {
        example.begin = open;
        example.end = close - 1;
    }
    return example;
}

// What comes of such an example: its moment filled with his words
inline MeantReminder meant_by(const ReminderExample& example) {
    const auto words = sentences::words_of_reminder(example.text);
    // Joined kinds get no moment, so such an example counts as unknowable.
    const bool is_one = !example.kind.contains('+');
    const auto moment = is_one ? sentences::moment_of(example.kind, example.wanted(), words) : std::nullopt;
    MeantReminder meant;
    meant.is_unknowable = example.kind == "cant" || !moment || !moment->refusal.empty();
    // Here the meaning has no ways, just the mark set above.
    if (!moment || !moment->refusal.empty()) return meant;
    MeantReminder::Way way{{}, moment->joined == "or", {}, sentences::with_its_no(words, example.wanted())};
    if (moment->delay) way.delay = static_cast<std::uint64_t>(*moment->delay);
    // The mark for what may be left out is removed, so the phrases are compared without it.
    for (const Json& phrase : std::as_const(moment->phrases).items())
        way.phrases.push_back(replace_all(std::string(text_of(phrase)), sentences::perhaps, ""));
    meant.ways.push_back(std::move(way));
    return meant;
}

// Changes when a source changes. The order of the files is part of the result, so swapping them
// gives another digest even if no content differs.
inline std::string digest_of_known(std::string_view kind) {
    Hasher all(Digest::sha256);
    for (const char* file : {"chinese.txt", "english.txt"})
        all.add(read_file(test::source_folder() / "resources/sources" / kind / file).value());
    // Of this resource only the words count; its other members can change without changing the
    // digest.
    all.add(json_resource(fmt::format("service/{}.json", kind))["words"].to_text());
    for (const char* words : {"names", "units", "numbers", "spellings"})
        all.add(resource(fmt::format("service/{}.json", words)));
    all.add(read_file(test::source_folder() / "resources/sources/champion_names.json").value());
    return to_hex(all.finish());
}

}
