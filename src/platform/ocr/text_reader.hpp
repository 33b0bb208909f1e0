#pragma once
#include "platform/ocr/text_recognition.hpp"

// The models that come with the program and read the texts of the game. Each reader is made once and kept: that takes a
// moment and some memory. Whoever can't have one asks again later.
namespace tarnivel {

Result<std::unique_ptr<TextDetector>> open_text_detector();
Result<std::unique_ptr<TextRecognizer>> open_text_recognizer();

}
