#pragma once
#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace tarnivel::reader {

// What sentences mean, learned from many that are known. For each aspect of a meaning ("family", "objective") there are
// some possible values, and every trait of a sentence (sentence_traits.hpp) speaks for or against each of them.
class LearnedMeanings {
public:
    // A line of JSON, {"traits": COUNT, "aspects": [{"name", "values", "scale"}]}, then the numbers of the traits in
    // their order (32 bits each), then for each trait one signed byte a value. It must outlast this.
    explicit LearnedMeanings(std::string_view document);

    struct Guess {
        std::string_view value;
        double sureness = 0;  // of 1
    };
    Guess guess(std::string_view aspect, std::span<const std::uint32_t> traits) const;
    // How likely each of these values is, in the order of the document, which is that of the alphabet
    std::span<const std::string> values(std::string_view aspect) const { return aspects_.find(aspect)->second.values; }
    bool knows(std::uint32_t trait) const { return weights_of(trait) != nullptr; }
    std::vector<double> chances(std::string_view aspect, std::span<const std::uint32_t> traits) const;

private:
    struct Aspect {
        std::vector<std::string> values;
        std::size_t first = 0;  // among the bytes of a trait
        double scale = 0;
    };
    const signed char* weights_of(std::uint32_t trait) const;

    std::map<std::string, Aspect, std::less<>> aspects_;
    std::size_t trait_count_ = 0, bytes_for_each_ = 0;
    const char* traits_ = nullptr;
    const char* weights_ = nullptr;
};

}
