/*
 * Answers with the `missing` result, whatever match or entry it is given.
 */
#include "coach/voice/teaching_archive.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Result<> archive_teaching_quest_phases(std::int64_t, const Json&) { return missing<"voice: archive of teaching">(); }

}
