#include "base/store/sqlite.hpp"
#include <SQLiteCpp/SQLiteCpp.h>
#include <sqlite3.h>
#include <chrono>
#include <exception>
#include <fstream>
#include <functional>
#include <map>
#include <mutex>
#include <system_error>
#include <thread>
#include <utility>
#include "base/core/clock.hpp"
#include "base/core/full_disk.hpp"

namespace tarnivel {

namespace {

// Statement texts are constants nearly everywhere; this many are kept, so that built texts can't pile up.
constexpr std::size_t kept_statements = 200;

SQLite::Column column(void* statement, int index) {
    return static_cast<SQLite::Statement*>(statement)->getColumn(index);
}

void bind(SQLite::Statement& statement, int index, const SqlValue& value) {
    struct Binder {
        SQLite::Statement& statement;
        int index;
        void operator()(std::monostate) const { statement.bind(index); }
        void operator()(std::int64_t number) const { statement.bind(index, number); }
        void operator()(double number) const { statement.bind(index, number); }
        // The values outlive the statement's run, so nothing is copied.
        void operator()(const std::string& text) const { statement.bindNoCopy(index, text); }
        void operator()(const Blob& blob) const {
            statement.bindNoCopy(index, static_cast<const void*>(blob.bytes.data()),
                                 static_cast<int>(blob.bytes.size()));
        }
    };
    std::visit(Binder{statement, index}, value);
}

std::span<const SqlValue> as_span(std::initializer_list<SqlValue> values) { return {values.begin(), values.size()}; }

// Where another connection writes to a file that isn't in this mode yet, as two first openers do, SQLite fails at once
// instead of waiting like everywhere else.
void use_wal(SQLite::Database& database, int busy_ms) {
    const auto until = std::chrono::steady_clock::now() + std::chrono::milliseconds(busy_ms);
    while (true) {
        const int failure = database.tryExec("PRAGMA journal_mode=WAL");
        if (failure == SQLITE_OK) return;
        if ((failure & 0xff) != SQLITE_BUSY || std::chrono::steady_clock::now() >= until)
            throw SQLite::Exception(database.getHandle(), failure);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

bool tells_damage(const SQLite::Exception& failure) {
    const int code = failure.getErrorCode() & 0xff;
    return code == SQLITE_NOTADB || code == SQLITE_CORRUPT;
}

constexpr std::string_view put_aside = ".damaged-";

// Beside a file in which somebody met damage. Looking for it in the whole file at every start would take too long.
std::string suspicion_of(const std::string& path) { return path + ".suspect"; }

bool is_suspect_with_reason(SQLite::Database& database) {
    std::error_code ignored;
    if (!std::filesystem::remove(suspicion_of(database.getFilename()), ignored)) return false;
    return database.execAndGet("PRAGMA quick_check(1)").getString() != "ok";
}

bool meets_damage(const std::string& path, int mode) {
    try {
        SQLite::Database database(path, mode, DatabaseOptions().busy_ms);
        database.execAndGet("SELECT count(*) FROM sqlite_master");
        return is_suspect_with_reason(database);
    } catch (const SQLite::Exception& failure) {
        // Only a writer can take back what was cut short, and nobody can read before that.
        const bool needs_writer =
            mode == SQLite::OPEN_READONLY && failure.getExtendedErrorCode() == SQLITE_READONLY_ROLLBACK;
        return needs_writer ? meets_damage(path, SQLite::OPEN_READWRITE) : tells_damage(failure);
    }
}

// The library reports by exception; here that is an expected failure.
template <class F>
auto guarded(F run, const std::string& path = {}) -> decltype(run()) {
    try {
        return run();
    } catch (const SQLite::Exception& failure) {
        if ((failure.getErrorCode() & 0xff) == SQLITE_FULL) FullDiskWatch::note();
        const bool is_news = !path.empty() && !path.contains(put_aside);
        if (is_news && tells_damage(failure)) std::ofstream(suspicion_of(path)).flush();
        return fail(failure.what());
    }
}

}

std::optional<std::int64_t> SqlRow::integer(int index) const {
    const SQLite::Column found = column(statement_, index);
    if (!found.isInteger()) return {};
    return found.getInt64();
}

std::optional<double> SqlRow::real(int index) const {
    const SQLite::Column found = column(statement_, index);
    if (!found.isFloat() && !found.isInteger()) return {};
    return found.getDouble();
}

std::optional<std::string> SqlRow::text(int index) const {
    const SQLite::Column found = column(statement_, index);
    if (!found.isText()) return {};
    return found.getString();
}

std::optional<std::string> SqlRow::blob(int index) const {
    const SQLite::Column found = column(statement_, index);
    if (!found.isBlob()) return {};
    return found.getString();
}

struct Database::State {
    SQLite::Database database;
    std::map<std::string, SQLite::Statement, std::less<>> statements;
    int open_transactions = 0;

    // Runs a statement through; it is taken out of the store meanwhile, so that a row's function can run it again.
    void run(std::string_view text, std::span<const SqlValue> values, const std::function<bool(const SqlRow&)>& row) {
        auto found = statements.find(text);
        if (found == statements.end())
            found = statements.try_emplace(std::string(text), database, std::string(text)).first;
        auto kept = statements.extract(found);
        SQLite::Statement& statement = kept.mapped();
        if (static_cast<int>(values.size()) != statement.getBindParameterCount())
            throw SQLite::Exception("wrong number of values", SQLITE_RANGE);
        for (std::size_t i = 0; i < values.size(); ++i) bind(statement, static_cast<int>(i) + 1, values[i]);
        const SqlRow view(&statement);
        while (statement.executeStep())
            if (row && !row(view)) break;
        statement.reset();
        statement.clearBindings();
        if (statements.size() >= kept_statements) statements.clear();
        statements.insert(std::move(kept));
    }

    bool in_transaction() { return sqlite3_get_autocommit(database.getHandle()) == 0; }
};

Database::Database(std::unique_ptr<State> state) : state_(std::move(state)) {}
Database::Database(Database&&) noexcept = default;
Database& Database::operator=(Database&&) noexcept = default;
Database::~Database() = default;

Result<Database> Database::open(const std::filesystem::path& path, const DatabaseOptions& options) {
    if (options.make_folders && options.create && !options.read_only && path.has_parent_path()) {
        std::error_code error;
        std::filesystem::create_directories(path.parent_path(), error);
        if (error) return fail(error.message());
    }
    return guarded([&]() -> Result<Database> {
        const int mode = options.read_only ? SQLite::OPEN_READONLY
                                           : SQLite::OPEN_READWRITE | (options.create ? SQLite::OPEN_CREATE : 0);
        auto state = std::make_unique<State>(SQLite::Database(path.string(), mode, options.busy_ms));
        if (options.wal && !options.read_only) {
            use_wal(state->database, options.busy_ms);
            state->database.exec("PRAGMA synchronous=NORMAL");
        }
        state->database.exec("PRAGMA foreign_keys=ON; PRAGMA temp_store=MEMORY");
        return Database(std::move(state));
    });
}

// Read-only, or closing could write what lies in a side file over it.
bool Database::is_damaged(const std::filesystem::path& path) { return meets_damage(path, SQLite::OPEN_READONLY); }

// The side files first: beside a new database SQLite would delete them.
Result<std::filesystem::path> Database::put_damaged_aside(const std::filesystem::path& path) {
    // Of two who meet the damage at the same time, the second would move away what the first has begun anew.
    static std::mutex moving;
    const std::lock_guard lock(moving);
    if (!is_damaged(path)) return std::filesystem::path();
    std::error_code none;
    std::filesystem::remove(suspicion_of(path.string()), none);  // or the new one would be searched for damage
    const std::string kept = fmt::format("{}{}{}", path.string(), put_aside, system_clock().unix_ms());
    for (const char* side : {"-wal", "-shm", "-journal", ""}) {
        const std::filesystem::path file = path.string() + side;
        std::error_code error;
        if (!std::filesystem::exists(file, error)) continue;
        std::filesystem::rename(file, kept + side, error);
        if (error) return fail(error.message());
    }
    return std::filesystem::path(kept);
}

Result<> Database::run_script(std::string_view statements) {
    return guarded(
        [&]() -> Result<> {
            state_->database.exec(std::string(statements));
            return {};
        },
        state_->database.getFilename());
}

Result<std::int64_t> Database::run(std::string_view statement, std::initializer_list<SqlValue> values) {
    return run(statement, as_span(values));
}

Result<std::int64_t> Database::run(std::string_view statement, std::span<const SqlValue> values) {
    return guarded(
        [&]() -> Result<std::int64_t> {
            // The last statement's count stays when one changes nothing by its nature.
            const int before = state_->database.getTotalChanges();
            state_->run(statement, values, {});
            return state_->database.getTotalChanges() == before ? 0 : state_->database.getChanges();
        },
        state_->database.getFilename());
}

Result<> Database::each(std::string_view statement, std::initializer_list<SqlValue> values,
                        const std::function<bool(const SqlRow&)>& row) {
    return each(statement, as_span(values), row);
}

Result<> Database::each(std::string_view statement, std::span<const SqlValue> values,
                        const std::function<bool(const SqlRow&)>& row) {
    return guarded(
        [&]() -> Result<> {
            state_->run(statement, values, row);
            return {};
        },
        state_->database.getFilename());
}

Result<SqlValue> Database::value(std::string_view statement, std::initializer_list<SqlValue> values) {
    SqlValue found;
    TRY(each(statement, values, [&](const SqlRow& row) {
        if (auto number = row.integer(0))
            found = *number;
        else if (auto real = row.real(0))
            found = *real;
        else if (auto text = row.text(0))
            found = std::move(*text);
        else if (auto blob = row.blob(0))
            found = Blob{std::move(*blob)};
        return false;
    }));
    return found;
}

Result<> Database::transaction(const std::function<Result<>()>& body) {
    const int depth = state_->open_transactions;
    const bool outermost = depth == 0;
    const std::string name = "level_" + std::to_string(depth);
    // A write lock from the start: upgrading a read lock later fails at once when another connection has written.
    const bool read_only = sqlite3_db_readonly(state_->database.getHandle(), "main") == 1;
    TRY(run_script(!outermost ? "SAVEPOINT " + name : read_only ? "BEGIN" : "BEGIN IMMEDIATE"));
    state_->open_transactions = depth + 1;

    const auto undo = [&] {
        state_->open_transactions = depth;
        // Some failures, such as a full disk, have rolled everything back already.
        if (!state_->in_transaction()) return;
        (void)run_script(outermost ? "ROLLBACK" : "ROLLBACK TO " + name + "; RELEASE " + name);
    };
    try {
        Result<> done = body();
        if (done) done = run_script(outermost ? "COMMIT" : "RELEASE " + name);
        if (!done) undo();
        state_->open_transactions = depth;
        return done;
    } catch (...) {
        undo();
        throw;
    }
}

}
