#pragma once
#include <cstddef>
#include <string>
#include <string_view>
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
    std::size_t cjk_count = 0;
    bool negated = false;  // it forbids something, or gives something up
};

SimilarityProfile build_similarity_profile(std::string_view text);
bool is_semantic_duplicate(const SimilarityProfile& a, const SimilarityProfile& b);

// Two duplicates share at least one key, so a text needs to be compared only with those that share one.
std::vector<std::string> similarity_bucket_keys(const SimilarityProfile& profile);

bool contains_whole_word(std::string_view text, const std::vector<std::string>& words);

}
