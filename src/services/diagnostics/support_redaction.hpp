#pragma once
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::diagnostics {

// Whether a member of this name tells who the player is, or lets others act as him.
bool is_sensitive_key(std::string_view key);

// Takes that out of what support gets. It first learns names and secrets from everything that goes into the file,
// because what one record calls a name stands in another one's sentences.
class SupportRedaction {
public:
    SupportRedaction();

    void learn(const Json& document);
    void learn_from_log(std::string_view text);

    std::string text(std::string_view text) const;
    Json document(const Json& value) const;  // with the names of its members

private:
    void learn_value(const Json& value);
    void learn_identifier(std::string_view text);
    std::string without_identifiers(std::string text) const;

    struct LongestFirst {
        bool operator()(const std::string& a, const std::string& b) const {
            return a.size() == b.size() ? a < b : a.size() > b.size();
        }
    };

    std::vector<std::pair<std::string, std::string_view>> folders_;  // the player's own, and what stands for them
    // In lower case. Words are looked up, phrases are searched for: the longer ones first, since they may hold others.
    std::set<std::string, std::less<>> words_;
    std::set<std::string, LongestFirst> phrases_;
};

}
