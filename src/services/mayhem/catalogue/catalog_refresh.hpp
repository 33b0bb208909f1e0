#pragma once
#include "services/backend/service.hpp"
#include "services/mayhem/catalogue/augment_catalog.hpp"

namespace tarnivel::mayhem {

// Asks the backend whether its augments have changed, and takes them then. What isn't whole changes nothing.
class CatalogRefresh {
public:
    explicit CatalogRefresh(backend::Service& service) : service_(service) {}

    bool is_due(TimePoint now) const { return !next_due_ || now >= *next_due_; }
    // Takes as long as the backend does. Unless something lasting is wrong, a failure is tried again, ever more seldom.
    void run(const Scope& scope, AugmentCatalogStore& store);

private:
    struct Failure {
        std::string stage, reason;
        bool retryable = true;
    };
    std::expected<Json, Failure> fetch_catalog_json(const Scope& scope, backend::Question question) const;
    std::expected<Done, Failure> attempt(const Scope& scope, AugmentCatalogStore& store, bool is_second = false) const;

    backend::Service& service_;
    std::optional<TimePoint> next_due_;
    int failures_ = 0;
};

}
