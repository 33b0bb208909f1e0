#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include "base/core/async.hpp"

// For work that several ask for at the same time and that shall be done once.
namespace tarnivel::lcu {

// What is being done, by name. A name is free again when its claim ends, however that comes.
class Claims {
public:
    class Claim {
    public:
        Claim(Claim&& other) noexcept : owner_(std::exchange(other.owner_, nullptr)), name_(std::move(other.name_)) {}
        ~Claim() {
            if (owner_) owner_->names_.lock()->erase(name_);
        }

    private:
        friend Claims;
        Claim(Claims& owner, std::string name) : owner_(&owner), name_(std::move(name)) {}
        Claims* owner_;
        std::string name_;
    };

    // Nothing while somebody else has it.
    std::optional<Claim> take(std::string name) {
        if (!names_.lock()->insert(name).second) return {};
        return Claim(*this, std::move(name));
    }

private:
    Guarded<std::set<std::string>> names_;
};

// Loads under one key run one at a time; who asks meanwhile gets the same value.
template <class T>
class SharedLoads {
public:
    // When the load that is waited for fails, by an error or an exception, the first of the waiting loads itself.
    Result<T> get(const Scope& scope, const std::string& key, const std::function<Result<T>()>& load) {
        for (;;) {
            const auto [running, is_own] = join(key);
            if (is_own) {
                AtExit ended([&, &running = running] {
                    running_.lock()->erase(key);
                    running->close();
                });
                T value = TRY(load());
                running->send(value);
                return value;
            }
            auto reader = running->reader();
            if (auto value = running->get()) return *std::move(value);
            auto value = reader.next(scope);
            if (value) return **std::move(value);
            if (value.error().cause() != "closed") return std::unexpected(std::move(value).error());
        }
    }

private:
    using Running = std::shared_ptr<Latest<std::optional<T>>>;

    std::pair<Running, bool> join(const std::string& key) {
        auto all = running_.lock();
        Running& running = (*all)[key];
        const bool is_own = !running;
        if (is_own) running = std::make_shared<Latest<std::optional<T>>>();
        return {running, is_own};
    }

    Guarded<std::map<std::string, Running>> running_;
};

}
