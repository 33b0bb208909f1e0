#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include "services/backend/service.hpp"

// The Mayhem mode's questions to the backend, and the places that hold one of each kind.
namespace tarnivel::mayhem {

struct MayhemRequestError {
    std::string_view
        kind;  // "timeout", "transport", "http_status", "response_body", "response_decode", "cancelled" ...
    std::optional<int> status;
    bool retryable = false;
    bool is_news = true;  // worth a line in the log
};
template <class T>
using Answered = std::expected<T, MayhemRequestError>;

// Makes up to 1 + retries attempts, with growing pauses, until one succeeds or fails for good. The reader may refuse an
// answer, and change the question before it is asked again.
using ReadAnswer = std::function<Answered<Json>(Json answer, backend::Question& question)>;
Answered<Json> ask_with_retries(const Scope& scope, backend::Service& service, int retries, backend::Question question,
                                const ReadAnswer& read);

// For what changes seldom: two attempts, each with all the time it needs.
Answered<Json> fetch_static_with_retry(const Scope& scope, backend::Service& service, backend::Question question);

// At most one task of a kind, named by what it is for: the same again isn't begun, another one takes its place. An
// ended task keeps its name, so that its answer isn't asked for twice.
class MayhemTaskSlot {
public:
    MayhemTaskSlot(TaskPool& tasks, std::string name) : tasks_(tasks), name_(std::move(name)) {}

    bool start(std::string key, std::function<void(Scope&)> body);  // false when it is this one already
    bool abort();                                                   // false when there was none
    bool detach();                                                  // lets it run on, by itself

    // Also forget what the task was to deliver, if there was one.
    void abort_and_clear(std::string& companion);
    void detach_and_clear(std::string& companion);

private:
    TaskPool& tasks_;
    std::string name_, key_;
    Task task_;
};

}
