#pragma once
#include <filesystem>
#include <memory>
#include <string>
#include <vector>
#include "base/core/result.hpp"
#include "platform/capture/frame.hpp"

// Reads texts in pictures: one model finds them, another reads each. Both are made once and used by one thread.
namespace tarnivel {

class TextDetector {
public:
    virtual ~TextDetector() = default;
    virtual Result<std::vector<Bounds>> detect_text_boxes(const BgrFrame& frame) = 0;
};
Result<std::unique_ptr<TextDetector>> create_text_detector(const std::filesystem::path& model);

struct RecognizedText {
    std::string text;
    double confidence = 0;  // 0 to 1
};
class TextRecognizer {
public:
    virtual ~TextRecognizer() = default;
    virtual Result<RecognizedText> recognize_text(const BgrFrame& line) = 0;
};
Result<std::unique_ptr<TextRecognizer>> create_text_recognizer(const std::filesystem::path& model,
                                                               const std::filesystem::path& characters);

}
