#pragma once
#include <map>
#include <set>
#include <string>
#include "base/core/json.hpp"

// What is kept of a match for calibration says nothing of who played it or on which machine.
namespace tarnivel::sidecar {

struct CaptureRedactionContext {
    std::string salt;                                                               // of the pseudonyms
    std::map<std::string, std::string, std::less<>> name_aliases, riot_id_aliases;  // by the exact name
    std::set<std::string, std::less<>> kept_names;
};

// Leaves out or replaces what could tell. Equal texts get equal pseudonyms within a capture.
Json redact_capture_value(const CaptureRedactionContext& context, const Json& value, int depth = 0);
std::string capture_pseudonym(const CaptureRedactionContext& context, std::string_view text);

}
