#pragma once
#include <string>
#include "base/core/json.hpp"

// A pack as one line of text that players pass on: "TVR1", the packed document and the start of its digest, joined by
// full stops.
namespace tarnivel::coach {

// The checked document of the request's `code`, or of its `item` when there is no code.
Result<Json> decode_pack_code(const Json& request);
Result<std::string> encode_pack_code(const Json& checked_document);

}
