#pragma once
#include "base/core/async.hpp"
#include "commands/postgame/request/review_cache.hpp"
#include "commands/postgame/request/upload_memory.hpp"
#include "commands/postgame/review_access.hpp"

namespace tarnivel::backend {
class Service;
}

// Reviews of finished matches, made by the service from what this program knows of them. Takes up to twelve minutes.
namespace tarnivel::commands {

struct ReviewOrder {
    Json request;  // {postgamePayload, tier, model_type, locale, postgameOptions, client_request_id, …}
    const ReviewRequestContext* expected = nullptr;  // who asked; while it is somebody else, nothing is sent
    bool has_fresh_payload = false;                  // just made by this program
};

class Reviews {
public:
    Reviews(const bridge::ServiceContext& context, backend::Service& service)
        : context_(context), service_(service), cache_(context) {}

    // The stored review, or why there is none: a document with `success`, or with `error` and mostly `error_code`.
    // Fails only with the scope's end and for a language that nobody speaks.
    Result<Json> ask(const Scope& scope, ReviewOrder order);

    UploadMemory& uploads() { return uploads_; }
    ReviewCache& cache() { return cache_; }

private:
    bridge::ServiceContext context_;
    backend::Service& service_;
    UploadMemory uploads_;
    ReviewCache cache_;
};

}
