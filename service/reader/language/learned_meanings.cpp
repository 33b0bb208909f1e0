/*
 * Guesses what a sentence means by adding up learned weights. The constructor reads the line of
 * JSON at the front and works out from it where the numbers of the traits and their weights lie. A
 * guess looks up each trait by binary search, sums its weights for the values of one aspect, turns
 * the sums into chances and takes the largest. The tables are read in place, in the memory of the
 * caller.
 */
#include "service/reader/language/learned_meanings.hpp"
#include <algorithm>
#include <cmath>
#include <cstring>
#include <stdexcept>
#include "base/core/json_fields.hpp"

namespace tarnivel::reader {

LearnedMeanings::LearnedMeanings(std::string_view document) {
    const std::size_t end = document.find('\n');
    const Json head = parse_json(document.substr(0, end)).value_or(Json());
    trait_count_ = head["traits"].as_u64().value_or(0);
    for (const Json& told : head["aspects"].items()) {
        Aspect& aspect = aspects_[std::string(text_of(told["name"]))];
        for (const Json& value : told["values"].items()) aspect.values.emplace_back(text_of(value));
        // Aspects lie one after another among the bytes of a trait: with 3 and then 4 values they
        // begin at 0 and 3, and each trait has 7 bytes.
        aspect.first = bytes_for_each_;
        aspect.scale = told["scale"].as_f64().value_or(0);
        bytes_for_each_ += aspect.values.size();
    }
    const std::size_t begin = end + 1, size = begin + trait_count_ * (sizeof(std::uint32_t) + bytes_for_each_);
    if (end == std::string_view::npos || trait_count_ == 0 || document.size() != size)
        throw std::logic_error("what was learned of sentences is damaged");
    traits_ = document.data() + begin;
    weights_ = traits_ + trait_count_ * sizeof(std::uint32_t);
}

const signed char* LearnedMeanings::weights_of(std::uint32_t trait) const {
    const auto trait_at = [&](std::size_t index) {
        std::uint32_t number = 0;
        // Copied, since numbers that follow a line of text needn't be aligned.
        std::memcpy(&number, traits_ + index * sizeof number, sizeof number);
        return number;
    };
    // Finds the first number that isn't below the trait, which needs them in ascending order.
    std::size_t first = 0, last = trait_count_;
    while (first < last) {
        const std::size_t middle = first + (last - first) / 2;
        if (trait_at(middle) < trait)
            first = middle + 1;
        else
            last = middle;
    }
    const bool is_known = first < trait_count_ && trait_at(first) == trait;
    return is_known ? reinterpret_cast<const signed char*>(weights_ + first * bytes_for_each_) : nullptr;
}

std::vector<double> LearnedMeanings::chances(std::string_view name, std::span<const std::uint32_t> traits) const {
    const Aspect& aspect = aspects_.find(name)->second;
    std::vector<double> chances(aspect.values.size());
    for (const std::uint32_t trait : traits)
        if (const signed char* weights = weights_of(trait))
            for (std::size_t i = 0; i < chances.size(); ++i) chances[i] += weights[aspect.first + i];
    // Traits that aren't known add no weight but count here: with 4 traits the sums are halved.
    // The 1 avoids a division by zero.
    const double scale = aspect.scale / std::sqrt(static_cast<double>(std::max<std::size_t>(1, traits.size())));
    const double most = std::ranges::max(chances);
    double all = 0;
    // Taking the largest sum away first leaves the proportions as they are and makes its exponent
    // 0, so the total can't be zero.
    for (double& chance : chances) all += chance = std::exp((chance - most) * scale);
    for (double& chance : chances) chance /= all;
    return chances;
}

LearnedMeanings::Guess LearnedMeanings::guess(std::string_view name, std::span<const std::uint32_t> traits) const {
    const auto all = chances(name, traits);
    const auto best = std::ranges::max_element(all);
    return {aspects_.find(name)->second.values[static_cast<std::size_t>(best - all.begin())], *best};
}

}
