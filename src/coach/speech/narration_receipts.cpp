#include "coach/speech/narration_receipts.hpp"

namespace tarnivel::coach {

double narration_played_ms_total(const Json& receipts) {
    double total = 0;
    for (const Json& receipt : receipts.items()) total += receipt["playedMs"].as_f64().value_or(0);
    return total;
}

double narration_replayed_ms_total(const Json& entries) {
    double total = 0;
    for (const Json& entry : entries.items())
        if (entry["review"].as_bool() != true) total += entry["replayedMs"].as_f64().value_or(0);
    return total;
}

}
