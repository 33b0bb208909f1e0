#include "platform/ocr/text_reader.hpp"
#include "base/core/log.hpp"
#include "platform/system/folders.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

namespace {

constexpr log::Target target{"tarnivel_app_lib::mayhem_ocr"};

// Where the build puts them (cmake/text_models.cmake)
fs::path shipped_models() { return shipped_reading_folder() / "models"; }

bool has_models(const fs::path& folder) {
    const TextModels models = text_models_in(folder);
    std::error_code ignored;
    return fs::exists(models.recognizer, ignored) && fs::exists(models.characters, ignored);
}

}

fs::path shipped_reading_folder() {
    const auto program = executable_path();
    return (program ? program->parent_path() : fs::path()) / "resources" / "vendor" / "mayhem-ocr";
}

fs::path locate_ocr_models_dir() {
    const fs::path shipped = shipped_models(), own = local_folder() / "dovrane-client" / "mayhem-ocr" / "models";
    if (has_models(shipped)) return shipped;
    if (has_models(own)) return own;
    log::warn(target, "mayhem-ocr: could not locate models directory");
    return shipped;
}

TextModels text_models_in(const fs::path& folder) {
    return {.detector = folder / "ch_PP-OCRv4_det_infer.onnx",
            .recognizer = folder / "ch_PP-OCRv4_rec_infer.onnx",
            .characters = folder / "ppocr_keys_v1.txt"};
}

fs::path inference_engine_path() { return shipped_models() / "libonnxruntime.so"; }

Result<std::unique_ptr<TextDetector>> open_text_detector() {
    return create_text_detector(text_models_in(locate_ocr_models_dir()).detector);
}

Result<std::unique_ptr<TextRecognizer>> open_text_recognizer() {
    const TextModels models = text_models_in(locate_ocr_models_dir());
    return create_text_recognizer(models.recognizer, models.characters);
}

}
