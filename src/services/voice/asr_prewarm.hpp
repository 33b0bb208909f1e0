#pragma once
#include <functional>
#include <optional>
#include <string>
#include "base/core/async.hpp"

namespace tarnivel::voice {

// Loads what turns speech into text before the player speaks: the names in a match are among what it expects, so that
// is possible, and needed, only when a match runs. Off until somebody wants it.
class AsrPrewarm {
public:
    struct Parts {
        std::function<bool()> is_allowed;
        std::function<std::string()> words_to_expect;
        std::function<Result<>(const std::string& hot_words, const std::string& language)> load;
        Clock& clock;
    };
    explicit AsrPrewarm(Parts parts) : parts_(std::move(parts)) {}

    void set_language(const std::optional<std::string>& language);  // none: off

    // Asked again and again while a match runs; starts something only when there is something new to load.
    void schedule_asr_prewarm();

private:
    struct AsrPrewarmState {
        std::optional<std::string> language, last_hot_words;
        bool in_flight = false;

        bool is_behind(const std::string& hot_words) const {
            return language && !in_flight && !hot_words.empty() && last_hot_words != hot_words;
        }
    };
    void run_asr_prewarm(const std::string& language, const std::string& hot_words);

    const Parts parts_;
    Guarded<AsrPrewarmState> state_;
    TaskPool tasks_;
};

}
