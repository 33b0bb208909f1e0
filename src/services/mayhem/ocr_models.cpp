/*
 * Answers with an optional folder, so callers must handle an empty one.
 */
#include "services/mayhem/ocr_models.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::mayhem {

std::optional<std::filesystem::path> locate_ocr_models_dir() { return missing<"mayhem: models that read texts">(); }

}
