#include "platform/ocr/text_recognition.hpp"
#include "base/core/missing.hpp"

namespace tarnivel {

Result<std::unique_ptr<TextDetector>> create_text_detector(const std::filesystem::path&) {
    return missing<"texts on the screen: finding them">();
}

Result<std::unique_ptr<TextRecognizer>> create_text_recognizer(const std::filesystem::path&,
                                                               const std::filesystem::path&) {
    return missing<"texts on the screen: reading them">();
}

}
