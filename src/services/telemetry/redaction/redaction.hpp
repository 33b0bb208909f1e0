#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include "services/telemetry/redaction/identity_map.hpp"

namespace tarnivel::telemetry {

// Takes out of a package's records what could tell who played, and on which machine. What can't be made safe is left
// out. For one package and one thread: the same texts return in every sample, so that each is judged once.
class Redaction {
public:
    explicit Redaction(const IdentityMap& players) : players_(players) {}

    struct Redacted {
        Json value;
        bool has_losses = false;  // something was unclear and is gone; what no package holds anyway doesn't count
    };
    // Fails only for a text, with what the map says of it.
    Result<Redacted> redact(const Json& value);

private:
    enum class Content { usual, identity, riot_id, tag, free_text, champion_or_player };
    struct Member {
        bool is_dropped = false, is_dropped_in_settings = false, may_be_path = false;
        bool begins_settings = false, names_participants = false;
        Content content = Content::usual;
        std::optional<std::string> name;  // its new one; nothing where that would tell who played
    };
    struct Surroundings {
        int depth = 0;
        IdentityMap::Text texts = IdentityMap::Text::other;
        bool in_settings = false;
    };
    struct TextHash {
        using is_transparent = void;
        std::size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
    };
    template <class T>
    using ByText = std::unordered_map<std::string, T, TextHash, std::equal_to<>>;

    // Nothing where the value can't be kept
    std::optional<Json> redact_value(const Json& value, const Surroundings& around);
    std::optional<Json> redact_text(std::string_view text, IdentityMap::Text kind);
    Json redact_list(const Json& list, const Surroundings& around);
    Json redact_object(const Json& object, const Surroundings& around);
    std::optional<Json> redact_content(const Json& object, const Member& member, const Json& value,
                                       const Surroundings& around);
    std::optional<Json> redact_identity(const Json& value, bool with_tag) const;
    std::optional<std::size_t> owner_of(const Json& object) const;
    const Member& member(std::string_view key);

    const IdentityMap& players_;
    ByText<Member> members_;
    ByText<std::optional<std::string>> texts_of_players_, other_texts_;
    bool has_losses_ = false;
};

}
