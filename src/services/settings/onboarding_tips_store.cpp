#include "services/settings/onboarding_tips_store.hpp"
#include <re2/re2.h>
#include "base/core/log.hpp"
#include "base/store/sqlite.hpp"
#include "platform/system/folders.hpp"

namespace tarnivel::settings {

namespace fs = std::filesystem;

namespace {

constexpr log::Target target{"tarnivel_app_lib::settings"};
constexpr const char* invalid_request = "onboarding_invalid_request";
constexpr const char* storage_unavailable = "onboarding_storage_unavailable";
constexpr std::int64_t max_keys = 64;

bool is_tip_key(const std::string& key) {
    static const re2::RE2 pattern(R"([a-z]{2,16}(?:\.[a-z]{2,16})?\.v[1-9][0-9]{0,2})");
    return re2::RE2::FullMatch(key, pattern);
}

Result<> add_first_generation(Database& database) {
    TRY(database.run("INSERT OR IGNORE INTO metadata(id, generation) VALUES(1, 0)"));
    return {};
}

Result<> add_key(Database& database, const std::string& key) {
    TRY(database.run("INSERT OR IGNORE INTO seen(key) SELECT ?1 WHERE (SELECT COUNT(*) FROM seen) < ?2",
                     {key, max_keys}));
    return {};
}

Result<std::int64_t> generation_of(Database& database) {
    const SqlValue found = TRY(database.value("SELECT generation FROM metadata WHERE id = 1"));
    const auto* generation = std::get_if<std::int64_t>(&found);
    return generation ? *generation : 0;
}

// What each request changes, given the current generation.
struct Apply {
    Database& database;
    std::int64_t generation;

    Result<> operator()(const ReadTips& read) const {
        if (!read.legacy_keys || generation > 0) return {};
        TRY(add_first_generation(database));
        for (const std::string& key : *read.legacy_keys)
            if (is_tip_key(key)) TRY(add_key(database, key));
        return {};
    }
    Result<> operator()(const MarkTip& mark) const {
        if (mark.generation != generation) return {};
        TRY(add_first_generation(database));
        return add_key(database, mark.key);
    }
    Result<> operator()(const ResetTips&) const {
        TRY(add_first_generation(database));
        return database.run_script("UPDATE metadata SET generation = generation + 1 WHERE id = 1; DELETE FROM seen");
    }
};

Result<OnboardingState> run_request(const fs::path& path, const OnboardingRequest& request) {
    Database database = TRY(Database::open(path, {.busy_ms = 3000, .wal = false}));
    TRY(
        database.run_script("CREATE TABLE IF NOT EXISTS metadata(id INTEGER PRIMARY KEY CHECK(id = 1), "
                            "generation INTEGER NOT NULL); CREATE TABLE IF NOT EXISTS seen(key TEXT PRIMARY KEY)"));
    OnboardingState state;
    TRY(database.transaction([&]() -> Result<> {
        TRY(std::visit(
            Apply { database, TRY(generation_of(database)) }, request));
        state.generation = TRY(generation_of(database));
        return database.each("SELECT key FROM seen ORDER BY key LIMIT ?1", {max_keys}, [&](const SqlRow& row) {
            state.keys.push_back(row.text(0).value_or(""));
            return true;
        });
    }));
    return state;
}

// A damaged file would refuse every later request, too.
bool put_damaged_aside(const fs::path& path) {
    const auto kept = Database::put_damaged_aside(path);
    if (!kept || kept->empty()) return false;
    log::error(target, "the seen tips were damaged; they were put aside", {{"kept", kept->string()}});
    return true;
}

bool is_valid(const OnboardingRequest& request) {
    if (const auto* read = std::get_if<ReadTips>(&request))
        return !read->legacy_keys || read->legacy_keys->size() <= max_keys;
    if (const auto* mark = std::get_if<MarkTip>(&request)) return mark->generation >= 0 && is_tip_key(mark->key);
    return true;
}

}

Result<OnboardingRequest> parse_onboarding_request(const Json& payload) {
    const auto operation = payload["op"].as_text();
    if (operation == "reset") return ResetTips{};
    if (operation == "mark") {
        const auto key = payload["key"].as_text();
        const auto generation = payload["generation"].as_i64();
        if (!key || !generation) return fail(invalid_request);
        return MarkTip{std::string(*key), *generation};
    }
    if (operation != "read") return fail(invalid_request);
    const Json& keys = payload["legacyKeys"];
    if (keys.is_null()) return ReadTips{};
    if (!keys.is_array()) return fail(invalid_request);
    ReadTips read{.legacy_keys = std::vector<std::string>()};
    for (const Json& key : keys.items()) {
        if (!key.is_text()) return fail(invalid_request);
        read.legacy_keys->emplace_back(*key.as_text());
    }
    return read;
}

Result<fs::path> onboarding_store_path() {
    const auto roaming = roaming_folder();
    if (!roaming) return fail(storage_unavailable);
    return *roaming / "com.tarnivel.desktop" / "client-onboarding" / "seen-v1.sqlite3";
}

Result<OnboardingState> onboarding_store_request(const fs::path& database, const OnboardingRequest& request) {
    if (!is_valid(request)) return fail(invalid_request);
    auto state = run_request(database, request);
    if (!state && put_damaged_aside(database)) state = run_request(database, request);
    if (!state) return fail(storage_unavailable);
    return state;
}

void OnboardingState::write(JsonWriter& writer) const {
    writer.object()
        .member("schemaVersion", "client_onboarding_local_v1")
        .member("generation", generation)
        .member("keys", keys)
        .end();
}

}
