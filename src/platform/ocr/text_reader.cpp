#include "platform/ocr/text_reader.hpp"
#include "base/core/missing.hpp"

namespace tarnivel {

Result<std::unique_ptr<TextDetector>> open_text_detector() { return missing<"texts on the screen: their models">(); }

Result<std::unique_ptr<TextRecognizer>> open_text_recognizer() {
    return missing<"texts on the screen: their models">();
}

}
