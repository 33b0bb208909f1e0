#include "services/recording/documents/live_client_sample.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::recording {

Json build_live_client_sample(const RecordingSession&, const SampleMoment&, const SampleEvidence&) {
    return missing<"recording: samples", Json>();
}
Result<> append_live_client_sample(RecordingSession&, Json) { return missing<"recording: samples">(); }

}
