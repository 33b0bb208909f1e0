#pragma once
#include "services/bridge/service_context.hpp"
#include "services/recording/session/recorder.hpp"

namespace tarnivel::coach {

// Adds to each sample of a recording what the coach knew at that moment: where the screen showed everybody, the plan
// that he followed, and how good the chances were.
// Nothing while the coach doesn't run.
recording::SampleAnnotator sample_annotator(const bridge::ServiceContext& context);

}
