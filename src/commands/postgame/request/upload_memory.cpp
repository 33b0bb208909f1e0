#include "commands/postgame/request/upload_memory.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/urls.hpp"
#include "services/recording/match_state/compact_samples.hpp"

namespace tarnivel::commands {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::postgame"};

}

std::optional<std::string> service_of_url(std::string_view text) {
    const auto url = Url::parse(text);
    if (!url || url->host.empty() || !one_of(url->scheme, {"http", "https"})) return {};
    std::string_view path = url->path;
    while (path.ends_with('/')) path.remove_suffix(1);
    for (const std::string_view ending : {"/api/review/analyze", "/review/analyze", "/api/analyze", "/analyze", "/api"})
        if (path.ends_with(ending)) {
            path.remove_suffix(ending.size());
            break;
        }
    return url->origin() + std::string(path);
}

std::size_t UploadMemory::budget(std::string_view url) const {
    const auto service = service_of_url(url);
    const auto known = known_.lock();
    const auto found = service ? known->budgets.find(*service) : known->budgets.end();
    return found == known->budgets.end() ? recording::postgame_payload_byte_budget() : found->second;
}

std::size_t UploadMemory::remember_budget(std::string_view url, std::size_t bytes) {
    const std::size_t bound = std::min(bytes, recording::postgame_payload_byte_budget());
    const auto service = service_of_url(url);
    if (!service) return bound;
    const auto known = known_.lock();
    std::size_t& stored = known->budgets.try_emplace(*service, bound).first->second;
    return stored = std::min(stored, bound);
}

bool UploadMemory::may_compress(std::string_view url) const {
    const auto service = service_of_url(url);
    return !service || !known_.lock()->plain.contains(*service);
}

void UploadMemory::remember_plain(std::string_view url, std::string_view transport) {
    const auto service = service_of_url(url);
    if (service && known_.lock()->plain.insert(*service).second)
        log::info(target, "review upload changed to identity", {{"backend", *service}, {"transport", transport}});
}

std::size_t budget_after_too_large(const Json& answer) {
    constexpr std::uint64_t reserve = 1 << 20, without_word = 8 << 20;
    const Json* told = answer["detail"].find("max_bytes");
    const auto most = (told ? *told : answer["max_bytes"]).as_u64();
    const std::uint64_t budget = most && *most > reserve ? *most - reserve : without_word;
    return std::min<std::size_t>(budget, recording::postgame_payload_byte_budget());
}

bool is_encoding_rejection(int status, const Json& answer) {
    constexpr int bad_request = 400, unsupported = 415, unprocessable = 422;
    constexpr std::string_view bad_encoding = "REVIEW_UPLOAD_BAD_ENCODING";
    const Json& detail = answer["detail"];
    if (status == unsupported) return true;
    if (status == bad_request)
        return answer["error_code"].as_text() == bad_encoding || detail["code"].as_text() == bad_encoding ||
               detail.as_text() == "There was an error parsing the body";
    return status == unprocessable && !detail.items().empty() &&
           std::ranges::all_of(detail.items(), [](const Json& each) {
               return one_of(each["type"], {"value_error.jsondecode", "json_invalid"}) &&
                      each["loc"][0].as_text() == "body";
           });
}

}
