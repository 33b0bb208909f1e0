#pragma once
#include <set>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "services/diagnostics/player_folders.hpp"

namespace tarnivel::diagnostics {

// Whether a member of this name tells who the player is, or lets others act as him.
bool is_sensitive_key(std::string_view key);

// Takes that out of what support gets. It first learns names and secrets from everything that goes into the file,
// because what one record calls a name stands in another one's sentences.
class SupportRedaction {
public:
    void learn(const Json& document);
    void learn_from_log(std::string_view text);
    void learn_chosen_folder(std::string_view folder) { folders_.add_chosen(folder); }

    std::string text(std::string_view text) const;
    std::string log(std::string_view text) const;  // also without what older versions logged of the player's own words
    Json document(const Json& value) const;        // with the names of its members

private:
    void learn_value(const Json& value);
    void learn_identifier(std::string_view text);
    std::string key(std::string_view key) const;
    std::string without_identifiers(std::string text) const;

    struct LongestFirst {
        bool operator()(const std::string& a, const std::string& b) const {
            return a.size() == b.size() ? a < b : a.size() > b.size();
        }
    };

    PlayerFolders folders_;
    // In lower case. Words are looked up, phrases are searched for: the longer ones first, since they may hold others.
    std::set<std::string, std::less<>> words_;
    std::set<std::string, LongestFirst> phrases_;
    std::set<std::string, std::less<>> digests_;  // of names, and those that stored keys are made of
};

}
