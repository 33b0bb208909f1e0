#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>
#include "base/core/clock.hpp"
#include "platform/ocr/text_recognition.hpp"

namespace tarnivel::overlays {

// Reads the lines of the game's chat from a picture of it.
class ChatReader {
public:
    struct Models {
        std::unique_ptr<TextDetector> detector;
        std::unique_ptr<TextRecognizer> recognizer;
    };
    using Load = std::function<std::optional<Models>()>;

    explicit ChatReader(Clock& clock, Load load = load_models) : clock_(clock), load_(std::move(load)) {}

    // From the top down; empty where there is no text, nothing where it can't be read.
    std::optional<std::vector<std::string>> read_scoreboard_chat_lines(const BgrFrame& chat);

private:
    static std::optional<Models> load_models();  // logs why there are none
    bool has_models();

    Clock& clock_;
    const Load load_;
    std::optional<Models> models_;
    std::optional<TimePoint> asked_at_;
};

}
