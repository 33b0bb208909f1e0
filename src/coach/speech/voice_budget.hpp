#pragma once
#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace tarnivel::coach {

// How much the coach may say: by the user's choice of "quiet", "active" or neither.
struct VoiceBudgetProfile {
    std::size_t match_cap = 10;
    std::uint64_t ordinary_cooldown_ms = 45'000;
    std::size_t window_cap = 3;  // in five minutes
};
VoiceBudgetProfile voice_budget_profile(std::string_view mode);

// What has been spoken in the running match.
class VoiceBudgetLedger {
public:
    enum class LineClass : std::uint8_t { ordinary, audio_only, audio_with_companion, exempt };
    struct Line {
        std::uint64_t duration_ms = 0;
        bool urgent = false;
        bool exempt_from_ordinary = false;
        bool companion = false;
    };

    // Why the line can't be spoken now: "already_spoken", "urgent_budget", …; nothing when it can.
    std::optional<std::string_view> check_voice_budget(const std::string& key, std::uint64_t now_ms, const Line& line,
                                                       const VoiceBudgetProfile& profile, LineClass line_class) const;
    bool record_voice_line(const std::string& key, std::uint64_t at_ms, const Line& line);  // false when it was already
    bool mark_opportunity_consumed(const std::string& key) { return !consumed_.insert(key).second; }
    void reset_voice_budget_for_game(std::string_view game_key);

private:
    struct Spoken : Line {
        std::uint64_t at_ms = 0;
    };
    std::string game_key_;
    std::vector<Spoken> lines_;
    std::set<std::string> spoken_, consumed_;
};

}
