#pragma once
#include "platform/ocr/text_recognition.hpp"

// What comes with the program and reads the texts of the game. Each reader is made once and kept: that takes a moment
// and some memory. Whoever can't have one asks again later.
namespace tarnivel {

Result<std::unique_ptr<TextDetector>> open_text_detector();
Result<std::unique_ptr<TextRecognizer>> open_text_recognizer();

// What is shipped beside the program for that: the models, and perhaps names that the game shows.
std::filesystem::path shipped_reading_folder();

// The folder that has the models: beside the program, else where the user's own data lie. Where there is none, opening
// them fails.
std::filesystem::path locate_ocr_models_dir();

struct TextModels {
    std::filesystem::path detector, recognizer, characters;
};
TextModels text_models_in(const std::filesystem::path& folder);

std::filesystem::path inference_engine_path();

}
