#include "coach/speech/voice_receipts.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void record_coach_voice_receipt(const bridge::ServiceContext&, const Json&, std::string_view) {
    missing<"speech: receipts of lines">();
}

}
