#include "platform/system/pointer_hook.hpp"
#include "base/core/missing.hpp"

namespace tarnivel {

struct PointerHook::Connection {};

PointerHook::PointerHook(std::unique_ptr<Connection> connection) : connection_(std::move(connection)) {}
PointerHook::~PointerHook() = default;

Result<std::unique_ptr<PointerHook>> PointerHook::open() { return missing<"system: pointer hook">(); }
Result<> PointerHook::serve(const Scope&, PointerGuard&) { return missing<"system: pointer hook">(); }
void PointerHook::look_again() { missing<"system: pointer hook">(); }

}
