#pragma once
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include "base/core/result.hpp"

// SQLite behind one small face. Values are always bound, never written into the statement's text.
namespace tarnivel {

struct Blob {
    std::string bytes;
    bool operator==(const Blob&) const = default;
};
using SqlValue = std::variant<std::monostate, std::int64_t, double, std::string, Blob>;

// One row of a result; columns count from 0. A null reads as nothing, as does a value of another kind;
// real() takes integers too.
class SqlRow {
public:
    std::optional<std::int64_t> integer(int column) const;
    std::optional<double> real(int column) const;
    std::optional<std::string> text(int column) const;
    std::optional<std::string> blob(int column) const;

private:
    friend class Database;
    explicit SqlRow(void* statement) : statement_(statement) {}
    void* statement_;
};

struct DatabaseOptions {
    bool read_only = false;
    bool make_folders = true;
    bool create = true;  // else a missing file is a failure
    int busy_ms = 5000;
    bool wal = true;  // with synchronous NORMAL, foreign keys on and the temporary store in memory
};

// A connection; used by one thread at a time. Statements are prepared once and kept.
class Database {
public:
    static Result<Database> open(const std::filesystem::path& path, const DatabaseOptions& options = {});
    // True for a file that is no database, or whose tables can't be told; never for one that is missing, locked or
    // can't be read at the moment.
    static bool is_damaged(const std::filesystem::path& path);
    // Gives a damaged file another name, so that a new one can be begun in its place. Returns that name; empty when the
    // file isn't damaged.
    static Result<std::filesystem::path> put_damaged_aside(const std::filesystem::path& path);
    Database(Database&&) noexcept;
    Database& operator=(Database&&) noexcept;
    ~Database();

    Result<> run_script(std::string_view statements);
    // Returns how many rows changed.
    Result<std::int64_t> run(std::string_view statement, std::initializer_list<SqlValue> values = {});
    Result<std::int64_t> run(std::string_view statement, std::span<const SqlValue> values);
    // Calls for each row until the function returns false.
    Result<> each(std::string_view statement, std::initializer_list<SqlValue> values,
                  const std::function<bool(const SqlRow&)>& row);
    Result<> each(std::string_view statement, std::span<const SqlValue> values,
                  const std::function<bool(const SqlRow&)>& row);
    // The first row's first column; null when there is no row.
    Result<SqlValue> value(std::string_view statement, std::initializer_list<SqlValue> values = {});

    // Commits when the body succeeds, rolls back when it fails or throws. Inside another one it is a savepoint.
    Result<> transaction(const std::function<Result<>()>& body);

private:
    struct State;
    explicit Database(std::unique_ptr<State> state);
    std::unique_ptr<State> state_;
};

}
