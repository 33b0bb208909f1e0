#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::telemetry {

// Who played a match, and how its package calls them instead: "Player1" to "Player10" in the order of the roster. Made
// once for a package.
class IdentityMap {
public:
    // Fails with "identity_roster_invalid" unless the roster names ten players. Where two of them can't be told apart,
    // everybody is "UnknownParticipant".
    static Result<IdentityMap> build(const Json& roster);
    bool is_degraded() const { return is_degraded_; }

    // Names count as they are written, here and below.
    std::optional<std::size_t> index_for_name(std::string_view name) const;         // 0 to 9; also with a tag
    std::optional<std::string_view> pseudonym_of(std::string_view identity) const;  // of one of the roster's own texts

    // The text without anybody's name, or "identity_ambiguous" or "identity_unredacted" for one that can't be kept: it
    // would still tell who played, on which machine, or a secret. A bare name may be replaced only where the text is
    // known to speak of players; elsewhere nobody knows whether it is one.
    enum class Text { of_players, other };
    Result<std::string> redact(std::string_view text, Text kind) const;

private:
    struct Identity {
        std::string text;
        std::optional<std::size_t> player;
        std::string pseudonym;
    };
    struct Place {
        std::size_t begin = 0, length = 0;
        std::string_view pseudonym;
    };

    const Identity* find(std::string_view text) const;
    std::vector<Place> places_in(std::string_view text) const;  // of everything in it that names somebody
    void sort();

    std::vector<Identity> identities_;               // by their bytes
    std::array<std::uint8_t, 257> first_with_ = {};  // where those begin whose first byte is this one
    bool is_degraded_ = false;
};

// "Player4#T0004" for the player with the index 3
std::string full_pseudonym(std::size_t player);
std::string tag_pseudonym(std::size_t player);  // "T0004"

bool tells_of_the_machine(std::string_view text);  // holds a path or credentials

}
