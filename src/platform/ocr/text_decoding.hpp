#pragma once
#include "platform/ocr/inference.hpp"
#include "platform/ocr/text_recognition.hpp"

namespace tarnivel {

// What a network's classes stand for, from the lines of its file: nothing at all, each character, and a space.
std::vector<std::string> character_list(std::string_view file);

// A line of text, from a network that says for each step of it how likely every character is.
Result<RecognizedText> decode_text(const Tensor& scores, const std::vector<std::string>& characters);

}
