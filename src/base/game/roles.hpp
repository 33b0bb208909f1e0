#pragma once
#include <fmt/format.h>
#include <algorithm>
#include <array>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// The position that a player holds in the team, and how it is read from what the League client and match details say.
namespace tarnivel {

enum class MatchRole : std::uint8_t { top, jungle, mid, adc, support, unknown };
inline constexpr std::array known_match_roles{MatchRole::top, MatchRole::jungle, MatchRole::mid, MatchRole::adc,
                                              MatchRole::support};

inline bool one_of(MatchRole role, std::initializer_list<MatchRole> roles) {
    return std::ranges::find(roles, role) != roles.end();
}

// For documents, logs and keys. Between our own functions the role itself is passed.
std::string_view match_role_label(MatchRole role);               // "TOP" … "SUPPORT", "UNKNOWN"
std::optional<std::string_view> match_role_key(MatchRole role);  // "top" … "support"
std::string_view match_role_position(MatchRole role);  // the game's own word: "MIDDLE", "UTILITY" …; or empty

// By the whole text, in any case and with blanks around: what the game and the League client write, our own labels, and
// Chinese names
MatchRole match_role_named(std::string_view text);

bool is_match_role_label(std::string_view text);  // one of the five

// By the words that the text contains, so that "DUO_SUPPORT" and "bottom lane" are understood too.
MatchRole match_role_from_text(std::string_view text);

// A participant's role and which field said so.
struct RoleCandidate {
    std::string raw;         // the deciding text
    std::string_view field;  // empty when none decided
    double confidence = 0;
    MatchRole role = MatchRole::unknown;
};

// The authority says which fields count: "draft_assigned" (champion select), "official_in_game" (gameflow session), any
// other for match details.
RoleCandidate infer_participant_role(const Json& participant, std::string_view authority);

// Whether a field names the position itself. The game's old "role" and "lane" only hint at it.
bool is_position_field(std::string_view field);

// Readers for participants of match details
std::string participant_role_from_match_detail(const Json& participant);  // the deciding text in lower case
std::optional<std::string_view> participant_role_key(const Json& participant);

}

template <>
struct fmt::formatter<tarnivel::MatchRole> : fmt::formatter<std::string_view> {
    auto format(tarnivel::MatchRole role, fmt::format_context& context) const {
        return fmt::formatter<std::string_view>::format(tarnivel::match_role_label(role), context);
    }
};
