/*
 * Finds a document built into the program by its exact name, and gives a view of its bytes or the
 * JSON parsed from them.
 */
#include "service/reader/language/documents.hpp"
#include "base/core/resources.hpp"

namespace tarnivel {
extern const EmbeddedResource service_documents[];  // written by the build
}

namespace tarnivel::reader {

std::string_view document(std::string_view name) {
    // An entry with a null path ends the table.
    for (const EmbeddedResource* each = service_documents; each->path; ++each)
        if (each->path == name) return {each->begin, each->end};
    throw std::logic_error(fmt::format("no document named {}", name));
}

Json json_document(std::string_view name) { return parse_json(document(name)).value(); }

}
