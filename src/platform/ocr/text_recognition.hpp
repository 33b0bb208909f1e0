#pragma once
#include <filesystem>
#include <memory>
#include <string>
#include <vector>
#include "base/core/result.hpp"
#include "platform/capture/frame.hpp"

// Reads texts in pictures: one model finds the lines, another reads each. Both are made once and used by one thread at
// a time; a failed call leaves them usable. Times are in milliseconds.
namespace tarnivel {

struct TextBox {
    Bounds place;
    float score = 0;  // how sure the model is that this is text, 0 to 1
};
struct TextDetection {
    std::vector<TextBox> boxes;  // at most 12, from the top down and then from the left
    double preprocess_ms = 0, inference_ms = 0, postprocess_ms = 0, total_ms = 0;
};
class TextDetector {
public:
    virtual ~TextDetector() = default;
    virtual Result<TextDetection> detect_text_boxes(const BgrFrame& frame) = 0;
};
Result<std::unique_ptr<TextDetector>> create_text_detector(const std::filesystem::path& model);

struct RecognizedText {
    std::string text;
    double confidence = 0;  // 0 to 1
    std::string raw_text;   // with the white space around it
    double preprocess_ms = 0, inference_ms = 0, decode_ms = 0, total_ms = 0;
};
class TextRecognizer {
public:
    virtual ~TextRecognizer() = default;
    virtual Result<RecognizedText> recognize_text(const BgrFrame& line) = 0;
};
Result<std::unique_ptr<TextRecognizer>> create_text_recognizer(const std::filesystem::path& model,
                                                               const std::filesystem::path& characters);

}
