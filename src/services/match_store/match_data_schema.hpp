/*
 * A script that can be run again over a file that already has some of its tables: IF NOT EXISTS
 * adds what is lacking and leaves the rest with its rows. For the same reason a column added to a
 * CREATE TABLE here does not reach files that already have that table; that takes a statement of
 * its own. Rows of different tables belong together by account_key and, where they concern one
 * match, by game_id. No foreign keys are declared, so deleting an account or a match row does not
 * take the rows that belong to it along.
 */
#pragma once

// The tables of the match database. Times are Unix milliseconds; blobs are documents as encode_blob makes them, columns
// named _json hold them as plain text.
namespace tarnivel::match_store {

// The keys decide what is replaced and what piles up. match_index and the canonical tables have
// one row per account and match. source_snapshots takes several payloads from one source as long
// as their hashes differ. derived_products has the schema version and input hash in its key, so
// results from older input can lie beside newer ones, whereas review_cache has one row per tier
// and method whatever its input. idx_match_index_page has the order of the match list, which can
// thus be read without sorting. user_version comes last, since a value other than 0 is part of
// what marks a file as complete.
inline constexpr const char* match_data_schema = R"sql(
CREATE TABLE IF NOT EXISTS accounts(
    account_key TEXT PRIMARY KEY,
    puuid TEXT NOT NULL DEFAULT '',
    scope_key TEXT NOT NULL DEFAULT '',
    created_at INTEGER NOT NULL,
    last_seen_at INTEGER NOT NULL
);
CREATE TABLE IF NOT EXISTS last_connected_accounts(
    scope_key TEXT NOT NULL,
    account_key TEXT NOT NULL,
    last_connected_at INTEGER NOT NULL,
    snapshot_json TEXT NOT NULL,
    ranked_json TEXT,
    PRIMARY KEY(scope_key, account_key)
);
CREATE TABLE IF NOT EXISTS match_index(
    account_key TEXT NOT NULL,
    game_id INTEGER NOT NULL,
    game_creation INTEGER NOT NULL DEFAULT 0,
    queue_id INTEGER NOT NULL DEFAULT 0,
    primary_source TEXT NOT NULL,
    coverage REAL NOT NULL DEFAULT 0,
    cached_at INTEGER NOT NULL,
    summary_blob BLOB NOT NULL,
    PRIMARY KEY(account_key, game_id)
);
CREATE INDEX IF NOT EXISTS idx_match_index_page ON match_index(account_key, game_creation DESC, game_id DESC);
CREATE TABLE IF NOT EXISTS source_snapshots(
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    account_key TEXT NOT NULL,
    game_id INTEGER NOT NULL,
    source TEXT NOT NULL,
    snapshot_kind TEXT NOT NULL,
    payload_hash TEXT NOT NULL,
    coverage REAL NOT NULL DEFAULT 0,
    fetched_at INTEGER NOT NULL,
    last_accessed_at INTEGER NOT NULL,
    payload_bytes INTEGER NOT NULL,
    payload_blob BLOB NOT NULL,
    UNIQUE(account_key, game_id, source, snapshot_kind, payload_hash)
);
CREATE INDEX IF NOT EXISTS idx_source_snapshot_retention ON source_snapshots(last_accessed_at, fetched_at);
CREATE TABLE IF NOT EXISTS canonical_matches(
    account_key TEXT NOT NULL,
    game_id INTEGER NOT NULL,
    schema_version TEXT NOT NULL,
    primary_source TEXT NOT NULL,
    sources_json TEXT NOT NULL,
    coverage REAL NOT NULL DEFAULT 0,
    conflicts_json TEXT NOT NULL,
    input_hash TEXT NOT NULL,
    cached_at INTEGER NOT NULL,
    last_accessed_at INTEGER NOT NULL,
    data_blob BLOB NOT NULL,
    PRIMARY KEY(account_key, game_id)
);
CREATE TABLE IF NOT EXISTS canonical_timelines(
    account_key TEXT NOT NULL,
    game_id INTEGER NOT NULL,
    schema_version TEXT NOT NULL,
    primary_source TEXT NOT NULL,
    sources_json TEXT NOT NULL,
    coverage REAL NOT NULL DEFAULT 0,
    conflicts_json TEXT NOT NULL,
    input_hash TEXT NOT NULL,
    cached_at INTEGER NOT NULL,
    last_accessed_at INTEGER NOT NULL,
    data_blob BLOB NOT NULL,
    PRIMARY KEY(account_key, game_id)
);
CREATE TABLE IF NOT EXISTS derived_products(
    account_key TEXT NOT NULL,
    game_id INTEGER NOT NULL,
    consumer TEXT NOT NULL,
    schema_version TEXT NOT NULL,
    input_hash TEXT NOT NULL,
    cached_at INTEGER NOT NULL,
    data_blob BLOB NOT NULL,
    PRIMARY KEY(account_key, game_id, consumer, schema_version, input_hash)
);
CREATE TABLE IF NOT EXISTS review_cache(
    account_key TEXT NOT NULL,
    game_id INTEGER NOT NULL,
    tier TEXT NOT NULL,
    analysis_method TEXT NOT NULL,
    schema_version TEXT NOT NULL,
    input_hash TEXT NOT NULL,
    cached_at INTEGER NOT NULL,
    data_blob BLOB NOT NULL,
    PRIMARY KEY(account_key, game_id, tier, analysis_method)
);
CREATE INDEX IF NOT EXISTS idx_review_cache_lookup ON review_cache(account_key, game_id, tier);
CREATE TABLE IF NOT EXISTS artifact_refs(
    account_key TEXT NOT NULL,
    game_id INTEGER NOT NULL,
    artifact_kind TEXT NOT NULL,
    artifact_id TEXT NOT NULL,
    path TEXT NOT NULL,
    content_hash TEXT NOT NULL DEFAULT '',
    byte_size INTEGER NOT NULL DEFAULT 0,
    created_at INTEGER NOT NULL,
    last_accessed_at INTEGER NOT NULL,
    protected INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY(account_key, game_id, artifact_kind, artifact_id)
);
CREATE TABLE IF NOT EXISTS training_challenge_state(
    scope_key TEXT NOT NULL,
    account_key TEXT NOT NULL,
    challenge_id TEXT NOT NULL,
    schema_version TEXT NOT NULL,
    updated_at INTEGER NOT NULL,
    data_blob BLOB NOT NULL,
    PRIMARY KEY(scope_key, account_key, challenge_id)
);
CREATE TABLE IF NOT EXISTS migration_journal(
    migration_id TEXT PRIMARY KEY,
    status TEXT NOT NULL,
    started_at INTEGER NOT NULL,
    completed_at INTEGER,
    imported_count INTEGER NOT NULL DEFAULT 0,
    skipped_count INTEGER NOT NULL DEFAULT 0,
    error_count INTEGER NOT NULL DEFAULT 0,
    details_json TEXT NOT NULL DEFAULT '{}'
);
PRAGMA user_version=1;
)sql";

}
