#pragma once
#include "base/core/json.hpp"

namespace tarnivel::pets {

// Marks a record of what the player did to his looks: all of it stays on his machine, and changes nothing else.
inline Json local_record(Json record) {
    for (const char* mark : {"localOnly", "noUpload", "noRecommendationMutation", "noPaymentMutation"})
        record.set(mark, true);
    return record;
}

// The same for the answer to a page that asked for a change
inline Json local_change(Json answer) {
    for (const char* mark : {"readOnly", "noWrite"}) answer.set(mark, false);
    return local_record(std::move(answer));
}

}
