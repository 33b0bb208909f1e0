#pragma once
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "base/core/json.hpp"

namespace tarnivel::diagnostics {

// What each area of the program tells about itself at this moment, under the name that records give it, and already
// reduced to what may be kept. The areas lie above this one, so they come to it. One managed object.
class Snapshots {
public:
    // Asked from any thread, for support and every few seconds while the program runs: a source copies what is there
    // and waits for nobody. Those that read the disk say so at their registration, and only support asks them.
    using Source = std::function<Json()>;

    void add(std::string_view area, Source source);
    Json take(std::string_view area) const;  // null where nobody reports, or where that failed

private:
    Guarded<std::map<std::string, Source, std::less<>>> sources_;
};

}
