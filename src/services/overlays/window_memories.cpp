/*
 * Builds the store on the settings and the task pool, and answers each call that loads or
 * remembers a place through missing, under one shared description.
 */
#include "services/overlays/window_memories.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::overlays {

// Both are kept as references, so the settings and the task pool must outlive the store.
WindowMemoryStore::WindowMemoryStore(settings::Settings& settings, TaskPool& tasks)
    : settings_(settings), tasks_(tasks) {}
WindowMemoryStore::~WindowMemoryStore() = default;

std::optional<LogicalRect> WindowMemoryStore::load_window_memories(std::string_view) const {
    return missing<"overlays: window memories">();
}
std::optional<LogicalRect> WindowMemoryStore::cached_window_memory(std::string_view) const {
    return missing<"overlays: window memories">();
}
std::optional<LogicalRect> WindowMemoryStore::reference_viewport(std::string_view) const {
    return missing<"overlays: window memories">();
}
// The second template argument names the result type. What missing yields is what the caller takes
// for written at once or not.
bool WindowMemoryStore::remember_window_geometry(std::string_view, const LogicalRect&) {
    return missing<"overlays: window memories", bool>();
}
void WindowMemoryStore::remember_window_geometry_with_viewport(std::string_view, const LogicalRect&,
                                                               const LogicalRect&) {
    missing<"overlays: window memories">();
}
void WindowMemoryStore::remember_window_geometry_without_viewport(std::string_view, const LogicalRect&) {
    missing<"overlays: window memories">();
}

}
