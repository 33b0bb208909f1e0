#pragma once
#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>
#include "coach/reminders/packs/similarity_profile.hpp"

// Whether two reminders say the same in other words. Decided here, from what players write in Chinese and English.
namespace tarnivel::coach {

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

}
