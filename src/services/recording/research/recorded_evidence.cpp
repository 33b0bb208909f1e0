#include "services/recording/research/recorded_evidence.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::recording {

Result<Json> query_recorded_evidence(std::span<const RecordedSession>, const ResearchRequest&) {
    return missing<"recording: evidence of a recorded match">();
}

}
