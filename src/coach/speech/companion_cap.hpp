#pragma once
#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// The companion's lines of the two voices: those of the Mayhem mode belong to one binding of the account.
std::optional<std::uint64_t> mayhem_identity_generation(const Json& line);
bool is_mayhem_companion_line(const Json& line);

// In one match the companion speaks a dozen lines of its own at most. One counts when its sound has really begun; the
// end of a match and the great moments of the Mayhem mode are free.
class CompanionVoiceCap {
public:
    void reset_companion_voice_cap(std::string_view game_id);
    bool companion_voice_cap_allows(const Json& companion_decision, bool enforce) const;

    // The claim of the line that was last allowed to speak
    void set_pending_companion_lease(std::optional<std::string> lease) { pending_lease_ = std::move(lease); }

    // True when the line is counted now: the receipt says that the card's sound has begun under this claim.
    bool admit_companion_voice_receipt(std::string_view lease_token, const Json& card, const Json& receipt);

private:
    std::string game_id_;
    std::optional<std::string> pending_lease_;
    std::set<std::string, std::less<>> counted_leases_;
};

}
