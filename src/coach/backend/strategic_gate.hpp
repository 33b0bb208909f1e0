#pragma once
#include <cstdint>
#include <functional>
#include <set>
#include <string>
#include <string_view>

namespace tarnivel::coach {

// Which strategic tips may be asked for in a match: one at a time, at least 90 seconds apart, six in all, and none
// about the same thing twice.
class StrategicGate {
public:
    enum class Answer { busy, limit, cooldown, duplicate, admitted };
    Answer try_admit(std::string_view key, std::uint64_t now_ms);
    void mark_sent(std::string_view key);

    // What an admitted request was worth. The pause after it is kept in any case.
    enum class Outcome {
        used,       // it was asked, or there was nothing to ask: the match has one less, and the key is used
        unasked,    // the backend had no work with it: another key may have its place
        withdrawn,  // it was never made: the key may come again
    };
    void finish(std::string_view key, Outcome outcome);
    // A request that the match has outrun. Unless it was on its way already, it counts as never admitted.
    void rollback(std::string_view key);

private:
    bool is_current(std::string_view key) const { return in_flight_ && key == current_key_; }
    void forget(std::string_view key);
    void give_back_place();

    std::set<std::string, std::less<>> used_keys_;
    std::string current_key_;
    bool in_flight_ = false, is_sent_ = false;
    std::uint32_t admitted_ = 0;
    std::uint64_t last_start_ms_ = 0, start_before_ms_ = 0;  // 0: none
};

}
