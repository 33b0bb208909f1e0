#pragma once
#include <functional>
#include <mutex>
#include <optional>
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::draft {

// The advice on the present draft, as everybody reads it. Picks and the line-up's plan are asked for separately, so two
// threads change it.
class DraftResults {
public:
    explicit DraftResults(const bridge::ServiceContext& context) : context_(context) {}

    void publish(Json result);  // null: there is none
    // What the function makes of the stored result is published, unless that is nothing.
    void change(const std::function<std::optional<Json>(Json)>& make);
    Json current() const;

private:
    void store_and_tell(Json result);

    const bridge::ServiceContext& context_;
    std::mutex publishing_;  // what is told last must be what is stored
};

}
