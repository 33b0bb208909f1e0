#include "services/mayhem/mayhem.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::mayhem {

void start_mayhem_recommendations(const bridge::ServiceContext&) { missing<"mayhem: recommendations">(); }
void start_mayhem_recognition(const bridge::ServiceContext&) { missing<"mayhem: augment recognition">(); }
bool mayhem_recognition_active(const bridge::BridgeState&) { return missing<"mayhem: augment recognition", bool>(); }

}
