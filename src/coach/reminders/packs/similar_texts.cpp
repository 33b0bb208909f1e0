/*
 * Decides whether two similarity profiles say the same, and finds the texts in a collection that
 * are worth this comparison. After a shortcut for equal compact texts, is_semantic_duplicate lets
 * contradictions rule a pair out, then accepts it on alike tags, Chinese characters or English
 * words. SimilarTexts files texts under their bucket keys and counts the shared ones, so
 * candidates can apply the same thresholds without comparing lists. Keys and thresholds therefore
 * have to change together.
 */
#include "coach/reminders/packs/similar_texts.hpp"
#include <algorithm>

namespace tarnivel::coach {

namespace {

using Profile = SimilarityProfile;
// Walks both lists like a merge, which needs them sorted and free of repeats. The smaller head
// moves on, equal heads move together: {a, c} and {b, c} pass a, then b, then count c once.
template <class T>
double count_shared(const std::vector<T>& a, const std::vector<T>& b) {
    std::size_t shared = 0;
    for (auto one = a.begin(), other = b.begin(); one != a.end() && other != b.end();) {
        if (*one == *other) ++shared;
        const bool advance_one = *one <= *other, advance_other = *other <= *one;
        one += advance_one;
        other += advance_other;
    }
    return static_cast<double>(shared);
}

// How much two sets have in common: of all, and of the smaller one
struct Overlap {
    double shared = 0, size_a = 0, size_b = 0;

    double smaller() const { return std::min(size_a, size_b); }
    // Callers make sure that neither set is empty before they use the ratios, which could
    // otherwise divide 0 by 0.
    double of_all() const { return shared / (size_a + size_b - shared); }
    double of_smaller() const { return shared / smaller(); }
    double dice() const { return 2 * shared / (size_a + size_b); }
};

template <class T>
Overlap overlap_of(double shared, const std::vector<T>& a, const std::vector<T>& b) {
    return {shared, static_cast<double>(a.size()), static_cast<double>(b.size())};
}
template <class T>
Overlap overlap_of(const std::vector<T>& a, const std::vector<T>& b) {
    return overlap_of(count_shared(a, b), a, b);
}

Overlap overlap_of_tags(const Profile& a, const Profile& b) {
    Overlap all;
    for (const auto set : {&Profile::places, &Profile::objectives, &Profile::subjects, &Profile::intents}) {
        const Overlap one = overlap_of(a.*set, b.*set);
        all = {all.shared + one.shared, all.size_a + one.size_a, all.size_b + one.size_b};
    }
    return all;
}

// An empty set says nothing and so contradicts nothing.
bool contradict(const Profile::Tags& a, const Profile::Tags& b) {
    return !a.empty() && !b.empty() && count_shared(a, b) == 0;
}

bool have_alike_tags(const Profile& a, const Profile& b) {
    const Overlap tags = overlap_of_tags(a, b);
    // Two tags against three, both shared, give 2 / 3 and pass at once; two against four give 0.5
    // and pass only because the smaller set is covered in full.
    return tags.smaller() >= 2 && (tags.of_all() >= 0.65 || (tags.of_all() >= 0.5 && tags.of_smaller() >= 0.8));
}

bool have_alike_characters(const Profile& a, const Profile& b, const Overlap& bigrams) {
    const std::size_t least = std::min(a.cjk_count, b.cjk_count);
    if (least < 4 || a.bigrams.empty() || b.bigrams.empty()) return false;
    // Five bigrams all found among fourteen give a dice of 10 / 19, about 0.53, which passes only
    // the second way, with more than four Chinese characters on both sides.
    return bigrams.dice() >= 0.62 || (least > 4 && bigrams.of_smaller() >= 0.8 && bigrams.dice() >= 0.45);
}

bool are_alike_words(const Overlap& words) {
    if (words.smaller() < 2) return false;
    return words.of_all() >= 0.6 || (words.smaller() > 2 && words.of_smaller() >= 0.8 && words.of_all() >= 0.45);
}

}

bool is_semantic_duplicate(const SimilarityProfile& a, const SimilarityProfile& b) {
    if (a.length < 2 || b.length < 2) return false;
    if (a.compact == b.compact) return true;
    // Two places in the river or the jungle can still be far apart.
    for (const auto set : {&Profile::places, &Profile::halves, &Profile::sides, &Profile::objectives})
        if (contradict(a.*set, b.*set)) return false;
    const bool share_intent = count_shared(a.intents, b.intents) > 0;
    // Forbidding a thing and asking for it are opposites, however alike the words.
    if (a.negated != b.negated && (share_intent || count_shared(a.objectives, b.objectives) > 0)) return false;
    if (contradict(a.intents, b.intents)) return false;
    return (share_intent && have_alike_tags(a, b)) || have_alike_characters(a, b, overlap_of(a.bigrams, b.bigrams)) ||
           are_alike_words(overlap_of(a.tokens, b.tokens));
}

std::vector<std::string> similarity_bucket_keys(const SimilarityProfile& profile) {
    std::vector<std::string> keys;
    if (profile.length >= 2) keys.push_back("norm:" + profile.compact);
    for (const std::string_view intent : profile.intents) keys.push_back("act:" + std::string(intent));
    for (const std::string& bigram : profile.bigrams) keys.push_back("bg:" + bigram);
    // are_alike_words needs two words on both sides, so a single word would file the text for
    // nothing.
    if (profile.tokens.size() >= 2)
        for (const std::string& token : profile.tokens) keys.push_back("w:" + token);
    return keys;
}

void SimilarTexts::add(const SimilarityProfile& text) {
    const auto number = static_cast<std::uint32_t>(texts_.size());
    for (const std::string& key : similarity_bucket_keys(text)) by_key_[key].push_back(number);
    texts_.push_back(&text);
    shared_.push_back(0);
}

std::vector<std::uint32_t> SimilarTexts::candidates(const SimilarityProfile& text) {
    // Three counters in one number: a page's library has thousands of pairs that share a word.
    constexpr std::uint64_t bigram = 1, token = std::uint64_t(1) << 16, decisive = std::uint64_t(1) << 32;
    std::vector<std::uint32_t> found(texts_.size() + 1);  // one is written behind the last
    std::size_t count = 0;
    for (const std::string& key : similarity_bucket_keys(text)) {
        const auto filed = by_key_.find(key);
        if (filed == by_key_.end()) continue;
        const std::uint64_t one = key.starts_with("bg:") ? bigram : key.starts_with("w:") ? token : decisive;
        for (const std::uint32_t number : filed->second) {
            found[count] = number;
            // Moves on only at a text's first shared key; otherwise the next write reuses the
            // slot. This must run before the counter is raised.
            count += shared_[number] == 0;
            shared_[number] += one;
        }
    }
    found.resize(count);
    std::erase_if(found, [&](std::uint32_t number) {
        const SimilarityProfile& other = *texts_[number];
        // Back to 0 for the next call, which takes 0 as not yet seen.
        const std::uint64_t shared = std::exchange(shared_[number], 0);
        const auto bigrams = static_cast<double>(shared % token),
                   tokens = static_cast<double>(shared % decisive / token);
        // One decisive key is enough to stay; contradictions are left to is_semantic_duplicate.
        return shared < decisive &&
               !have_alike_characters(text, other, overlap_of(bigrams, text.bigrams, other.bigrams)) &&
               !are_alike_words(overlap_of(tokens, text.tokens, other.tokens));
    });
    return found;
}

}
