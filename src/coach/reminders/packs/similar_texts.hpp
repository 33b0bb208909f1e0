#pragma once
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// Whether two reminders say the same in other words. Decided here, from what players write in Chinese and English.
namespace tarnivel::coach {

// What a reminder's text says, in a form that can be compared. Make it once for each text. All lists are sorted, and
// hold nothing twice.
struct SimilarityProfile {
    using Tags = std::vector<std::string_view>;

    std::string compact;               // what is left without fillers, marks and blanks
    std::vector<std::string> bigrams;  // neighbouring characters of a Chinese text
    std::vector<std::string> tokens;   // English words that mean something
    Tags places, objectives, subjects, intents;
    std::size_t length = 0, cjk_count = 0;  // characters of the compact text, and the Chinese ones among them
    bool negated = false;                   // it forbids something, or gives something up
};

SimilarityProfile build_similarity_profile(std::string_view text);
bool is_semantic_duplicate(const SimilarityProfile& a, const SimilarityProfile& b);

// Two duplicates share at least one key, so a text needs to be compared only with those that share one.
std::vector<std::string> similarity_bucket_keys(const SimilarityProfile& profile);

// Many texts, filed under their keys. They must outlive it.
class SimilarTexts {
public:
    void add(const SimilarityProfile& text);
    // Which of them can be duplicates of this one, by their numbers from 0 on, in any order
    std::vector<std::uint32_t> candidates(const SimilarityProfile& text);

private:
    std::vector<const SimilarityProfile*> texts_;
    std::vector<std::uint64_t> shared_;  // counted keys of each kind; 0 in between
    std::unordered_map<std::string, std::vector<std::uint32_t>> by_key_;
};

bool contains_whole_word(std::string_view text, const std::vector<std::string>& words);

}
