/*
 * Holds the SQL that makes the tables, indexes and triggers of a new database and brings an older
 * one to the same form; nothing is run here. A CREATE has IF NOT EXISTS and can be repeated, but
 * SQLite has no such form for ADD COLUMN, which fails when the column is there. So the lists need
 * their entries run one by one, with that failure passed over, and a script that begins with such
 * a statement ends there once it is done. Tables come before their added columns, and columns
 * before what reads them: kSyncColumns and kMentionTables precede kEntityColumns, and that
 * precedes the unique indexes.
 */
#include "db/engine/schema.h"

namespace quorva::schema {

// IF NOT EXISTS leaves a table that is there as it is, so a column written in here reaches new
// databases only; an older one needs an ALTER in a list too, as `relay_excluded` has. CASCADE and
// SET NULL work only on a connection with foreign keys switched on. `rule_deletions` and
// `sync_failures` don't refer to `rules`, so their rows outlive the rule. The stamp '1700:12:a' is
// indexed as 1700 and 12, because the cast takes the leading digits; as text, '1700:12' would come
// before '1700:9'. A query must use the same expressions to profit from that index.
const char* const kBaseTables = R"sql(
CREATE TABLE IF NOT EXISTS metadata (
  key TEXT PRIMARY KEY,
  value TEXT NOT NULL);

CREATE TABLE IF NOT EXISTS rules (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  description TEXT,
  enabled INTEGER NOT NULL DEFAULT 1,
  priority INTEGER NOT NULL DEFAULT 100,
  stop_on_match INTEGER NOT NULL DEFAULT 1,
  scope_folder_path TEXT,
  scope_glob_pattern TEXT,
  trigger_type TEXT NOT NULL DEFAULT 'manual',
  conditions TEXT NOT NULL,
  actions TEXT NOT NULL,
  else_rule_id TEXT REFERENCES rules(id) ON DELETE SET NULL,
  is_public INTEGER NOT NULL DEFAULT 0,
  is_template INTEGER NOT NULL DEFAULT 0,
  schema_version INTEGER NOT NULL DEFAULT 1,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  last_executed_at TEXT,
  sync_status TEXT NOT NULL DEFAULT 'local',
  remote_updated_at TEXT);
CREATE INDEX IF NOT EXISTS idx_rules_enabled ON rules (enabled);
CREATE INDEX IF NOT EXISTS idx_rules_priority ON rules (priority);
CREATE INDEX IF NOT EXISTS idx_rules_sync_status ON rules (sync_status);

CREATE TABLE IF NOT EXISTS rule_execution_logs (
  id TEXT PRIMARY KEY,
  rule_id TEXT NOT NULL REFERENCES rules(id) ON DELETE CASCADE,
  started_at TEXT NOT NULL,
  completed_at TEXT,
  status TEXT NOT NULL,
  files_evaluated INTEGER NOT NULL DEFAULT 0,
  files_matched INTEGER NOT NULL DEFAULT 0,
  files_processed INTEGER NOT NULL DEFAULT 0,
  files_failed INTEGER NOT NULL DEFAULT 0,
  duration_ms INTEGER,
  error_message TEXT);
CREATE INDEX IF NOT EXISTS idx_logs_rule_started ON rule_execution_logs (rule_id, started_at);
CREATE INDEX IF NOT EXISTS idx_logs_started_at ON rule_execution_logs (started_at DESC);

CREATE TABLE IF NOT EXISTS settings (
  key TEXT PRIMARY KEY,
  value TEXT NOT NULL,
  updated_at TEXT NOT NULL);

CREATE TABLE IF NOT EXISTS sync_failures (
  id TEXT PRIMARY KEY,
  rule_id TEXT NOT NULL,
  operation TEXT NOT NULL,
  failed_at TEXT NOT NULL,
  retry_count INTEGER NOT NULL DEFAULT 0,
  last_error TEXT,
  next_retry_at TEXT);
CREATE INDEX IF NOT EXISTS idx_sync_failures_next_retry ON sync_failures (next_retry_at);

-- A deleted rule leaves `rules` at once, so that no reader has to look at a flag. Its row here keeps the
-- next pull from bringing it back, until the account has taken the deletion.
CREATE TABLE IF NOT EXISTS rule_deletions (
  rule_id TEXT PRIMARY KEY,
  deleted_at TEXT NOT NULL);
CREATE INDEX IF NOT EXISTS idx_rule_deletions_deleted_at ON rule_deletions (deleted_at);

-- The deletions that the account has taken, with the time of its service. One that was restored from a copy may
-- have lost them, and is told again.
CREATE TABLE IF NOT EXISTS taken_rule_deletions (
  rule_id TEXT PRIMARY KEY,
  taken_at TEXT NOT NULL);

-- Valid for the same mtime, size and recognition languages. An empty text says that nothing was found.
CREATE TABLE IF NOT EXISTS ocr_cache (
  path TEXT PRIMARY KEY,
  mtime INTEGER NOT NULL,
  size INTEGER NOT NULL,
  text TEXT NOT NULL,
  created_at TEXT NOT NULL,
  langs TEXT NOT NULL DEFAULT '');

-- Files that were read whole and named nobody. Without these rows every restart would ask the model again.
CREATE TABLE IF NOT EXISTS ingest_attempts (
  path TEXT PRIMARY KEY,
  mtime INTEGER NOT NULL,
  ocr_available INTEGER NOT NULL,
  ocr_langs TEXT NOT NULL DEFAULT '',
  extraction_version INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL);

-- Strikes count failures of one state of the file; a change in any column of that state starts again.
CREATE TABLE IF NOT EXISTS ingest_failures (
  path TEXT PRIMARY KEY,
  mtime INTEGER NOT NULL,
  size INTEGER NOT NULL,
  kind TEXT NOT NULL,
  strikes INTEGER NOT NULL,
  app_version TEXT NOT NULL,
  ocr_langs TEXT NOT NULL DEFAULT '',
  updated_at TEXT NOT NULL);

-- PDF files that were being parsed when the process died. After two deaths their text layer is left alone.
CREATE TABLE IF NOT EXISTS pdf_crashes (
  path TEXT PRIMARY KEY,
  mtime INTEGER NOT NULL,
  size INTEGER NOT NULL,
  crashes INTEGER NOT NULL,
  parser_gen INTEGER NOT NULL,
  updated_at TEXT NOT NULL);

-- `relay_excluded` alone keeps an entity from AI tools; `visibility` says nothing about that.
CREATE TABLE IF NOT EXISTS entities (
  id TEXT PRIMARY KEY,
  kind TEXT NOT NULL,
  name TEXT NOT NULL,
  properties TEXT DEFAULT '{}',
  source_file_id TEXT,
  source_file_path TEXT,
  created_by TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  visibility TEXT DEFAULT 'private',
  tombstone INTEGER DEFAULT 0,
  relay_excluded INTEGER NOT NULL DEFAULT 0,
  hlc TEXT NOT NULL DEFAULT '0:0:local');
CREATE INDEX IF NOT EXISTS idx_entities_kind ON entities (kind);
CREATE INDEX IF NOT EXISTS idx_entities_source ON entities (source_file_id);
CREATE INDEX IF NOT EXISTS idx_entities_source_path ON entities (source_file_path);

CREATE TABLE IF NOT EXISTS relationships (
  id TEXT PRIMARY KEY,
  source_entity_id TEXT NOT NULL REFERENCES entities(id),
  target_entity_id TEXT NOT NULL REFERENCES entities(id),
  kind TEXT NOT NULL,
  weight REAL DEFAULT 1.0,
  properties TEXT DEFAULT '{}',
  source_file_id TEXT,
  created_by TEXT,
  created_at TEXT NOT NULL,
  tombstone INTEGER DEFAULT 0,
  hlc TEXT NOT NULL DEFAULT '0:0:local');
CREATE INDEX IF NOT EXISTS idx_relationships_source ON relationships (source_entity_id);
CREATE INDEX IF NOT EXISTS idx_relationships_target ON relationships (target_entity_id);

CREATE TABLE IF NOT EXISTS sync_events (
  id TEXT PRIMARY KEY,
  node_id TEXT NOT NULL,
  hlc TEXT NOT NULL,
  operation TEXT NOT NULL,
  target_type TEXT NOT NULL,
  target_id TEXT NOT NULL,
  payload TEXT,
  created_at TEXT NOT NULL);
CREATE INDEX IF NOT EXISTS idx_sync_events_hlc ON sync_events (hlc);
-- A device's events in the order of their stamps: the milliseconds, then the counter.
CREATE INDEX IF NOT EXISTS idx_sync_events_stamp ON sync_events (
  node_id, CAST(hlc AS INTEGER), CAST(substr(hlc, instr(hlc, ':') + 1) AS INTEGER));

CREATE TABLE IF NOT EXISTS tag_corpus_profiles (
  id TEXT PRIMARY KEY,
  source_folder TEXT NOT NULL,
  tag_name TEXT NOT NULL,
  color INTEGER,
  file_count INTEGER NOT NULL,
  profile_json TEXT NOT NULL,
  built_at TEXT NOT NULL,
  UNIQUE (source_folder, tag_name));
CREATE INDEX IF NOT EXISTS idx_tag_corpus_folder ON tag_corpus_profiles (source_folder);
CREATE INDEX IF NOT EXISTS idx_tag_corpus_built ON tag_corpus_profiles (built_at DESC);

CREATE TABLE IF NOT EXISTS sort_sessions (
  id TEXT PRIMARY KEY,
  folder_path TEXT NOT NULL,
  prompt TEXT,
  file_count INTEGER NOT NULL DEFAULT 0,
  folders_created INTEGER NOT NULL DEFAULT 0,
  status TEXT NOT NULL DEFAULT 'completed',
  created_at TEXT NOT NULL,
  undone_at TEXT,
  duration_ms INTEGER);
CREATE INDEX IF NOT EXISTS idx_sort_sessions_created ON sort_sessions (created_at DESC);
CREATE INDEX IF NOT EXISTS idx_sort_sessions_folder ON sort_sessions (folder_path);

-- Paths of the ledger are in the form that base/path gives them.
CREATE TABLE IF NOT EXISTS file_operations (
  id TEXT PRIMARY KEY,
  session_id TEXT NOT NULL REFERENCES sort_sessions(id) ON DELETE CASCADE,
  file_name TEXT NOT NULL,
  source_path TEXT NOT NULL,
  target_path TEXT NOT NULL,
  rename_to TEXT,
  operation_type TEXT NOT NULL DEFAULT 'move',
  created_at TEXT NOT NULL,
  undone INTEGER NOT NULL DEFAULT 0);
CREATE INDEX IF NOT EXISTS idx_file_ops_session ON file_operations (session_id);
CREATE INDEX IF NOT EXISTS idx_file_ops_file ON file_operations (file_name);
CREATE INDEX IF NOT EXISTS idx_file_ops_created ON file_operations (created_at DESC);

CREATE TABLE IF NOT EXISTS chat_conversations (
  id TEXT PRIMARY KEY,
  title TEXT NOT NULL,
  page_path TEXT,
  message_count INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL);
CREATE INDEX IF NOT EXISTS idx_chat_convos_updated ON chat_conversations (updated_at DESC);

CREATE TABLE IF NOT EXISTS chat_messages (
  id TEXT PRIMARY KEY,
  conversation_id TEXT NOT NULL REFERENCES chat_conversations(id) ON DELETE CASCADE,
  role TEXT NOT NULL,
  content TEXT NOT NULL,
  created_at TEXT NOT NULL);
CREATE INDEX IF NOT EXISTS idx_chat_msgs_convo ON chat_messages (conversation_id);

CREATE TABLE IF NOT EXISTS file_index (
  file_path TEXT PRIMARY KEY,
  space_id TEXT NOT NULL,
  last_indexed_at TEXT NOT NULL,
  mtime_epoch INTEGER NOT NULL,
  file_size INTEGER NOT NULL DEFAULT 0);
CREATE INDEX IF NOT EXISTS idx_file_index_space ON file_index (space_id);
)sql";

// The tokenizer `quorva` must be registered on the connection first, or the fts5 tables can't be
// made. `file_search.id` is the rowid itself, so it survives a VACUUM, and the index rows that
// hang on it stay right. File 3 owns the text rows 768 to 1023; a 257th row would belong to file
// 4. A rename replaces the names row and leaves the texts, so the id must not change with it. The
// folder is the path less the length of the name: '/a/b/c.txt' has 10 characters, 'c.txt' 5, which
// leaves '/a/b/'. So a path has to end with its name.
const char* const kSearchTables = R"sql(
-- Whoever writes `entities` also writes the matching entries here.
CREATE VIRTUAL TABLE IF NOT EXISTS entities_fts USING fts5(
  name, properties, content='entities', content_rowid='rowid');

CREATE TABLE IF NOT EXISTS file_search (
  id INTEGER PRIMARY KEY,
  path TEXT NOT NULL UNIQUE,
  name TEXT NOT NULL,
  excerpt TEXT NOT NULL DEFAULT '',
  lacks_words INTEGER NOT NULL DEFAULT 0);  -- Only those of its excerpt are indexed, until it is read again.

-- What file_search is searched by. Two tables, because one without a copy of its text can't change a single
-- column, and a file that is renamed keeps its words. word_index.h has the tokenizer.
CREATE VIRTUAL TABLE IF NOT EXISTS file_names_fts USING fts5(
  name, folder, content='', contentless_delete=1, tokenize='quorva names', prefix='1 2');
CREATE VIRTUAL TABLE IF NOT EXISTS file_name_words USING fts5vocab(file_names_fts, row);

-- A long text has several rows: file_search.id * 256, and the numbers after that.
CREATE VIRTUAL TABLE IF NOT EXISTS file_texts_fts USING fts5(
  text, content='', contentless_delete=1, tokenize='quorva');
CREATE VIRTUAL TABLE IF NOT EXISTS file_text_words USING fts5vocab(file_texts_fts, row);

CREATE TRIGGER IF NOT EXISTS file_search_added AFTER INSERT ON file_search BEGIN
  INSERT INTO file_names_fts (rowid, name, folder)
    VALUES (new.id, new.name, substr(new.path, 1, length(new.path) - length(new.name)));
END;
CREATE TRIGGER IF NOT EXISTS file_search_renamed AFTER UPDATE OF path, name ON file_search BEGIN
  DELETE FROM file_names_fts WHERE rowid = old.id;
  INSERT INTO file_names_fts (rowid, name, folder)
    VALUES (new.id, new.name, substr(new.path, 1, length(new.path) - length(new.name)));
END;
CREATE TRIGGER IF NOT EXISTS file_search_removed AFTER DELETE ON file_search BEGIN
  DELETE FROM file_names_fts WHERE rowid = old.id;
  DELETE FROM file_texts_fts WHERE rowid BETWEEN old.id * 256 AND old.id * 256 + 255;
END;
)sql";

// Of the index that knew names and excerpts only, what would write to it.
const char* const kDropFormerSearch = R"sql(
DROP TRIGGER IF EXISTS file_search_ai;
DROP TRIGGER IF EXISTS file_search_ad;
DROP TRIGGER IF EXISTS file_search_au;
)sql";

// For a `file_search` made before `lacks_words` was there; its rows get 0, so the ALTER itself
// marks none of them. In a new database the first entry fails, as the column exists, and the
// second must run all the same, because kSearchTables doesn't make this index. It can't stand
// there: with an older table the column would still be missing, and the statement would fail. The
// index holds marked rows only, so 12 marked among 10,000 files make 12 entries. SQLite uses it
// only for a query that itself says `lacks_words = 1`.
const std::vector<const char*> kSearchColumns = {
    "ALTER TABLE file_search ADD COLUMN lacks_words INTEGER NOT NULL DEFAULT 0",
    "CREATE INDEX IF NOT EXISTS idx_file_search_lacks_words ON file_search (id) WHERE lacks_words = 1",
};

// Each makes every sort slower. Earlier versions had two that no question needs.
const char* const kLedgerPathIndexes = R"sql(
DROP INDEX IF EXISTS idx_file_ops_target_path;
DROP INDEX IF EXISTS idx_file_ops_source_path_nocase;
CREATE INDEX IF NOT EXISTS idx_file_ops_source_path ON file_operations (source_path);
CREATE INDEX IF NOT EXISTS idx_file_ops_target_path_created ON file_operations (target_path, created_at DESC);
CREATE INDEX IF NOT EXISTS idx_file_ops_target_path_nocase ON file_operations (target_path COLLATE NOCASE);
CREATE INDEX IF NOT EXISTS idx_file_operations_duplicate_move ON file_operations (operation_type)
  WHERE operation_type = 'duplicate_move';
CREATE INDEX IF NOT EXISTS idx_file_operations_identity ON file_operations (identity);
CREATE INDEX IF NOT EXISTS idx_file_operations_folder_move ON file_operations (identity)
  WHERE operation_type = 'folder_move';
)sql";

// Its key did not have the account. Where it has, the first statement fails, and the others are not run.
const char* const kSetClioAuditAside = R"sql(
ALTER TABLE clio_upload_audit ADD COLUMN account TEXT NOT NULL DEFAULT '';
DROP INDEX IF EXISTS idx_clio_upload_audit_path;
ALTER TABLE clio_upload_audit RENAME TO clio_upload_audit_before;
)sql";

// Has to run after kSetClioAuditAside: while an audit table with the former key still has the
// name, IF NOT EXISTS would keep it. That script drops the path index as well, because an index
// goes along with a renamed table, and its name would be taken here. With `account` in the key,
// one file at one path can have a row for each account. A new word for `state` or `status` needs
// more than a change of the CHECK, since an existing table keeps its old one. No trigger feeds
// `clio_matters_fts`, so whoever writes `clio_matters` must write the matching entries.
const char* const kClioTables = R"sql(
CREATE TABLE IF NOT EXISTS clio_matters (
  id TEXT PRIMARY KEY,
  display_number TEXT,
  description TEXT,
  status TEXT,
  client_name TEXT,
  party_names TEXT,
  etag TEXT,
  updated_at TEXT NOT NULL,
  raw_json TEXT NOT NULL);
CREATE INDEX IF NOT EXISTS idx_clio_matters_status ON clio_matters (status);
CREATE INDEX IF NOT EXISTS idx_clio_matters_updated_at ON clio_matters (updated_at);

CREATE TABLE IF NOT EXISTS clio_index_meta (
  key TEXT PRIMARY KEY,
  value TEXT);

CREATE VIRTUAL TABLE IF NOT EXISTS clio_matters_fts USING fts5(
  display_number, description, client_name, party_names, content='clio_matters', content_rowid='rowid');

CREATE TABLE IF NOT EXISTS clio_upload_audit (
  file_hash TEXT NOT NULL,
  original_path TEXT NOT NULL,
  matter_id INTEGER NOT NULL,
  clio_doc_id INTEGER,
  uploaded_at TEXT NOT NULL,
  account TEXT NOT NULL DEFAULT '',
  PRIMARY KEY (file_hash, original_path, account));
CREATE INDEX IF NOT EXISTS idx_clio_upload_audit_path ON clio_upload_audit (original_path);

CREATE TABLE IF NOT EXISTS clio_unconfirmed_uploads (
  file_hash TEXT NOT NULL,
  original_path TEXT NOT NULL,
  matter_id INTEGER NOT NULL,
  clio_doc_id INTEGER NOT NULL,
  version_uuid TEXT NOT NULL,
  region TEXT NOT NULL,
  clio_user_id TEXT NOT NULL,
  started_at TEXT NOT NULL,
  PRIMARY KEY (file_hash, clio_doc_id, version_uuid));

CREATE TABLE IF NOT EXISTS clio_upload_jobs (
  job_id TEXT PRIMARY KEY,
  source_root TEXT NOT NULL,
  archive_enabled INTEGER NOT NULL DEFAULT 1,
  state TEXT NOT NULL CHECK (state IN ('running', 'paused', 'done', 'cancelled', 'failed')),
  total INTEGER NOT NULL,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL);

CREATE TABLE IF NOT EXISTS clio_upload_queue (
  id TEXT PRIMARY KEY,
  job_id TEXT NOT NULL REFERENCES clio_upload_jobs(job_id) ON DELETE CASCADE,
  file_path TEXT NOT NULL,
  file_name TEXT NOT NULL,
  source_root TEXT NOT NULL,
  matter_id INTEGER NOT NULL,
  confidence REAL,
  file_hash TEXT,
  status TEXT NOT NULL CHECK (status IN ('pending', 'in_flight', 'done', 'failed', 'skipped')),
  attempts INTEGER NOT NULL DEFAULT 0,
  last_error TEXT,
  clio_doc_id INTEGER,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL);
CREATE INDEX IF NOT EXISTS idx_clio_uq_job_status ON clio_upload_queue (job_id, status);
CREATE INDEX IF NOT EXISTS idx_clio_uq_pending_pick ON clio_upload_queue (status, created_at);

CREATE TABLE IF NOT EXISTS clio_document_categories (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  updated_at TEXT NOT NULL);
)sql";

// Needs `entities` for one of its indexes, and must run before kEntityColumns, which adds columns
// to `entity_mentions` and fills `team_entities` and `entity_words`. The key of `entity_mentions`
// allows one row for an entity and a file, however often the file names it. When a team has heard
// of a and b and knows both as a, its rows are (a, a) and (b, a), and the index on `known_as`
// finds the two from a. The personal account is '' in `entity_words` but NULL in
// `sync_events.team`, so a value can't be passed from one to the other unchanged. No foreign key
// clears these rows when an entity is deleted.
const char* const kMentionTables = R"sql(
CREATE TABLE IF NOT EXISTS entity_mentions (
  entity_id TEXT NOT NULL,
  source_file_path TEXT NOT NULL,
  source_file_id TEXT,
  created_at TEXT NOT NULL,
  PRIMARY KEY (entity_id, source_file_path));
CREATE INDEX IF NOT EXISTS idx_entity_mentions_path ON entity_mentions (source_file_path);
CREATE INDEX IF NOT EXISTS idx_entity_mentions_entity ON entity_mentions (entity_id);
CREATE INDEX IF NOT EXISTS idx_entities_name ON entities (name);

CREATE TABLE IF NOT EXISTS entity_former_names (
  normalized_name TEXT PRIMARY KEY,
  entity_id TEXT NOT NULL);

-- The ids of entities that each team has heard of, and by which of them it knows them: one entity has several.
CREATE TABLE IF NOT EXISTS team_entities (
  team TEXT NOT NULL,
  entity_id TEXT NOT NULL,
  known_as TEXT NOT NULL,
  read_name TEXT NOT NULL,
  PRIMARY KEY (team, entity_id)) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS idx_team_entities_known_as ON team_entities (team, known_as);

-- What is said of an entity in each account: the newest word on each field. `entities` shows them together.
CREATE TABLE IF NOT EXISTS entity_words (
  entity_id TEXT NOT NULL,
  account TEXT NOT NULL,  -- A team, or empty for the personal account.
  field TEXT NOT NULL,
  hlc TEXT NOT NULL,
  text TEXT NOT NULL,
  PRIMARY KEY (entity_id, account, field)) WITHOUT ROWID;
)sql";

// These tables refer to no others, so their place in the order is free. The CHECK keeps
// `handoff_stage` to one row: an insert without an id gets 1 in the empty table, the next would
// get 2 and fails, so a new stage has to replace row 1. A path is queued once for each space, and
// a second insert must replace or ignore. The queue's index puts a space's rows without
// `flushed_at` together, by `queued_at`, so the oldest is found without a sort. A config row given
// just its space and time is switched off, with caps of 500 files and 250000 tokens.
const char* const kLaterTables = R"sql(
CREATE TABLE IF NOT EXISTS egress_log (
  id INTEGER PRIMARY KEY,
  content_hash TEXT,
  path TEXT NOT NULL,
  filename TEXT NOT NULL,
  dest_app TEXT,
  dest_host TEXT,
  surface TEXT NOT NULL,
  sent_at TEXT NOT NULL);
CREATE INDEX IF NOT EXISTS idx_egress_content_hash ON egress_log (content_hash);
CREATE INDEX IF NOT EXISTS idx_egress_sent_at ON egress_log (sent_at DESC);

CREATE TABLE IF NOT EXISTS ai_step_config (
  space_id TEXT PRIMARY KEY,
  enabled INTEGER NOT NULL DEFAULT 0,
  prompt TEXT NOT NULL DEFAULT '',
  allowed_folders TEXT NOT NULL DEFAULT '[]',
  fallback_folder TEXT NOT NULL DEFAULT 'Needs Review',
  auto_apply INTEGER NOT NULL DEFAULT 0,
  refine_rule_folders INTEGER NOT NULL DEFAULT 0,
  rule_folders_exclusive INTEGER NOT NULL DEFAULT 1,
  daily_file_cap INTEGER NOT NULL DEFAULT 500,
  daily_token_cap INTEGER NOT NULL DEFAULT 250000,
  approved_batches INTEGER NOT NULL DEFAULT 0,
  consecutive_failures INTEGER NOT NULL DEFAULT 0,
  tripped_reason TEXT,
  tripped_at TEXT,
  updated_at TEXT NOT NULL);

CREATE TABLE IF NOT EXISTS ai_step_usage (
  space_id TEXT NOT NULL,
  day TEXT NOT NULL,
  files INTEGER NOT NULL DEFAULT 0,
  tokens INTEGER NOT NULL DEFAULT 0,
  runs INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (space_id, day));

CREATE TABLE IF NOT EXISTS ai_step_queue (
  space_id TEXT NOT NULL,
  path TEXT NOT NULL,
  rule_folder TEXT,
  queued_at INTEGER NOT NULL,
  flushed_at INTEGER,
  rate_counted INTEGER NOT NULL DEFAULT 1,
  PRIMARY KEY (space_id, path));
CREATE INDEX IF NOT EXISTS idx_ai_step_queue_pending ON ai_step_queue (space_id, flushed_at, queued_at);

CREATE TABLE IF NOT EXISTS ai_step_runs (
  id TEXT PRIMARY KEY,
  space_id TEXT NOT NULL,
  trigger TEXT NOT NULL,
  status TEXT NOT NULL,
  created_at TEXT NOT NULL,
  resolved_at TEXT,
  preview_json TEXT NOT NULL,
  result_json TEXT);
CREATE INDEX IF NOT EXISTS idx_ai_step_runs_space ON ai_step_runs (space_id, status, created_at DESC);

CREATE TABLE IF NOT EXISTS handoff_stage (
  id INTEGER PRIMARY KEY CHECK (id = 1),
  path TEXT NOT NULL,
  staged_at TEXT NOT NULL);

CREATE TABLE IF NOT EXISTS handoff_facet_cache (
  ctx_hash TEXT PRIMARY KEY,
  facets_json TEXT NOT NULL,
  cached_at TEXT NOT NULL);
)sql";

// Must run before kLedgerPathIndexes, two of whose indexes read `identity`. Each column is an
// entry of its own: a database that has the first 14 fails 14 times and still gains
// `folders_put_back`, while in one joined script the first failure would keep the rest from
// running. SQLite adds a NOT NULL column only with a default that isn't NULL, so older sessions
// become 'sort' and not unclear. The other columns are NULL in older rows, which readers must take
// as not recorded rather than as 0 or empty. `parent_session_id` has no foreign key, so deleting a
// parent leaves its children in place.
const std::vector<const char*> kLedgerColumns = {
    "ALTER TABLE file_operations ADD COLUMN file_size INTEGER",
    "ALTER TABLE file_operations ADD COLUMN file_hash TEXT",
    "ALTER TABLE file_operations ADD COLUMN identity TEXT",
    "ALTER TABLE file_operations ADD COLUMN rule_mark TEXT",
    "ALTER TABLE file_operations ADD COLUMN why_it_stays TEXT",
    "ALTER TABLE file_operations ADD COLUMN why_it_stays_phrase TEXT",
    "ALTER TABLE sort_sessions ADD COLUMN session_type TEXT NOT NULL DEFAULT 'sort'",
    "ALTER TABLE sort_sessions ADD COLUMN parent_session_id TEXT",
    "ALTER TABLE sort_sessions ADD COLUMN created_folders TEXT",
    "ALTER TABLE sort_sessions ADD COLUMN last_preflight_at TEXT",
    "ALTER TABLE sort_sessions ADD COLUMN last_preflight_restorable INTEGER",
    "ALTER TABLE sort_sessions ADD COLUMN removed_folders TEXT",
    "ALTER TABLE sort_sessions ADD COLUMN renamed_folders TEXT",
    "ALTER TABLE sort_sessions ADD COLUMN is_unclear INTEGER NOT NULL DEFAULT 0",
    "ALTER TABLE sort_sessions ADD COLUMN folders_put_back INTEGER",
};

// Must run before kEntityColumns. kCorrectionsForTeams writes `sync_events.team`, and without that
// column it would stop after it has already added `read_name`, the very thing that keeps it from
// running again. Older events get NULL for the team, which `=` never matches, so they have to be
// asked for with IS NULL; older rules and deletions get the empty text, which `=` does match. The
// keys stay as they were: `rule_deletions` and `taken_rule_deletions` hold one row for a rule,
// whatever its account, so a second account can't have its own row for the same rule id.
const std::vector<const char*> kSyncColumns = {
    "ALTER TABLE sync_failures ADD COLUMN error_phrase TEXT",
    "ALTER TABLE sync_events ADD COLUMN team TEXT",  // For whom it was made; NULL is the personal account.
    "ALTER TABLE rules ADD COLUMN account TEXT NOT NULL DEFAULT ''",  // Its owner: db/rules.h.
    "ALTER TABLE rule_deletions ADD COLUMN account TEXT NOT NULL DEFAULT ''",
    "ALTER TABLE taken_rule_deletions ADD COLUMN account TEXT NOT NULL DEFAULT ''",
};

// Without a default, conversations from before this column have NULL here, unlike rules, which get
// the empty text. Neither `account = ?` nor `account <> ?` finds a NULL, so a query that means to
// include them has to say IS NULL. Messages have no account of their own; it is found through
// their `conversation_id`.
const std::vector<const char*> kChatColumns = {
    "ALTER TABLE chat_conversations ADD COLUMN account TEXT",
};

// The last entry is one string of two statements, joined because no comma stands between them. If
// the insert fails, the drop isn't run, so the rows set aside are lost in no case; where no table
// was set aside, the insert fails at once and nothing happens. It has to follow kSetClioAuditAside
// and kClioTables, which make the two tables. SELECT * pairs columns by position, and `account` is
// last in both, empty for the older rows. A further column for `clio_upload_audit` must therefore
// be added after this entry, or the numbers of columns would no longer agree.
const std::vector<const char*> kClioColumns = {
    "ALTER TABLE clio_upload_queue ADD COLUMN category_id TEXT",
    "ALTER TABLE clio_upload_queue ADD COLUMN document_name TEXT",
    "ALTER TABLE clio_upload_queue ADD COLUMN file_stamp TEXT",
    "ALTER TABLE clio_upload_queue ADD COLUMN error_phrase TEXT",
    "ALTER TABLE clio_upload_jobs ADD COLUMN account TEXT",
    "ALTER TABLE clio_upload_jobs ADD COLUMN owner TEXT",
    "INSERT INTO clio_upload_audit SELECT * FROM clio_upload_audit_before;"
    "DROP TABLE clio_upload_audit_before",
};

// `read_name` is what files here call an entity that a person has renamed. Where it is there already, the
// rest isn't run: corrections once went to whichever team came next. Those since the last change of team
// belong to that one, and of the others nobody knows for whom they were made.
constexpr const char* kCorrectionsForTeams = R"sql(
ALTER TABLE entities ADD COLUMN read_name TEXT;
UPDATE entities SET read_name = COALESCE(
    (SELECT json_extract(payload, '$.former_name') FROM sync_events
     WHERE target_id = entities.id AND payload LIKE '%"former_name":%' AND json_valid(payload)
     ORDER BY rowid LIMIT 1), name)
  WHERE user_edited = 1 AND created_by <> '';
UPDATE sync_events SET team = (SELECT value FROM settings WHERE key = 'sync_team')
  WHERE (CAST(hlc AS INTEGER), CAST(substr(hlc, instr(hlc, ':') + 1) AS INTEGER)) >
    (SELECT CAST(value AS INTEGER), CAST(substr(value, instr(value, ':') + 1) AS INTEGER)
     FROM settings WHERE key = 'sync_team_since');
CREATE TABLE IF NOT EXISTS entity_teams (team TEXT, entity_id TEXT, hlc TEXT, name TEXT, properties TEXT);
INSERT INTO entity_teams (team, entity_id, hlc, name, properties)
  SELECT value, entities.id, hlc, name, properties FROM settings, entities WHERE key = 'sync_team' AND user_edited = 1
    AND entities.id NOT IN (SELECT target_id FROM sync_events WHERE team IS NULL);
UPDATE settings SET key = 'vector_clock:' || (SELECT value FROM settings WHERE key = 'sync_team')
  WHERE key = 'vector_clock' AND EXISTS (SELECT 1 FROM settings WHERE key = 'sync_team');
DELETE FROM settings WHERE key IN ('sync_team', 'sync_team_since');
)sql";

// Of each entity there was one word for each team, and none for the personal account. Once `entity_teams` is
// gone, this isn't run.
constexpr const char* kWordsForEachAccount = R"sql(
INSERT OR IGNORE INTO team_entities (team, entity_id, known_as, read_name)
  SELECT team, entity_id, entity_id, COALESCE(entities.read_name, entity_teams.name, '')
  FROM entity_teams JOIN entities ON id = entity_id;
INSERT OR IGNORE INTO entity_words (entity_id, account, field, hlc, text)
  SELECT entity_id, team, 'name', entity_teams.hlc, entity_teams.name FROM entity_teams WHERE name IS NOT NULL
  UNION ALL SELECT entity_id, team, 'properties', hlc, COALESCE(properties, '{}') FROM entity_teams
    WHERE name IS NOT NULL
  UNION ALL SELECT entity_id, team, 'kind', entity_teams.hlc, kind FROM entity_teams
    JOIN entities ON id = entity_id WHERE entity_teams.name IS NOT NULL
  UNION ALL SELECT entity_id, team, 'life', entities.hlc, iif(tombstone AND joined_to IS NULL, 'deleted', 'live')
    FROM entity_teams JOIN entities ON id = entity_id;
INSERT OR IGNORE INTO entity_words (entity_id, account, field, hlc, text)
  SELECT id, '', field, hlc, text FROM (
    SELECT id, 'name' AS field, hlc, name AS text FROM entities
    UNION ALL SELECT id, 'kind', hlc, kind FROM entities
    UNION ALL SELECT id, 'properties', hlc, COALESCE(properties, '{}') FROM entities)
  WHERE id IN (SELECT id FROM entities WHERE user_edited = 1 AND tombstone = 0 AND read_name IS NOT NULL)
    AND id NOT IN (SELECT entity_id FROM entity_teams);
DROP TABLE entity_teams;
)sql";

// The order counts. kCorrectionsForTeams reads `user_edited` and makes `entity_teams`;
// kWordsForEachAccount reads that table, `read_name` and `joined_to`, and drops the table at its
// end, so it comes after them all. A new database goes through both with empty tables. The first
// gives a team the events whose stamp is greater than `sync_team_since`, as numbers: with
// '1000:2:a' there, '1000:3:b' goes to the team and '1000:2:b' doesn't. Without that setting the
// comparison is NULL and no event is changed. In the second, an entity with a tombstone counts as
// live if `joined_to` is set, since it was merged and not deleted.
const std::vector<const char*> kEntityColumns = {
    "ALTER TABLE entities ADD COLUMN user_edited INTEGER NOT NULL DEFAULT 0",
    "ALTER TABLE entities ADD COLUMN relay_excluded INTEGER NOT NULL DEFAULT 0",
    "ALTER TABLE relationships ADD COLUMN source_file_path TEXT",
    "CREATE INDEX IF NOT EXISTS idx_relationships_src_path ON relationships (source_file_path)",
    "ALTER TABLE entities ADD COLUMN normalized_name TEXT",
    "CREATE INDEX IF NOT EXISTS idx_entities_excluded ON entities (id, name) WHERE relay_excluded = 1",
    kCorrectionsForTeams,
    "ALTER TABLE entities ADD COLUMN joined_to TEXT",  // The live entity that a merged one is part of.
    "CREATE INDEX IF NOT EXISTS idx_entities_joined ON entities (joined_to) WHERE joined_to IS NOT NULL",
    // With `read_name`: what files here say of an entity that a person has corrected.
    "ALTER TABLE entities ADD COLUMN read_kind TEXT",
    "ALTER TABLE entities ADD COLUMN read_properties TEXT",
    // What the file calls it, normalized. Earlier versions didn't say it.
    "ALTER TABLE entity_mentions ADD COLUMN read_name TEXT",
    // How much this very file is about it. That of the entity is what the last file said.
    "ALTER TABLE entity_mentions ADD COLUMN confidence TEXT",
    kWordsForEachAccount,
};

// Needs `normalized_name` from kEntityColumns. If two live entities share a name already, the
// index can't be made, so they must be merged or one given a tombstone first. Deleted entities
// don't count: the name of one may be used anew, but taking its tombstone away then fails while
// the other lives. The kind isn't part of the key, so a live entity blocks its name for every
// other kind as well. An entity without a normalized name is left out and can't clash. An upsert
// on this name must repeat the WHERE, or SQLite doesn't match it to the index.
const char* const kUniqueEntityNames = R"sql(
CREATE UNIQUE INDEX IF NOT EXISTS idx_entities_normname_live ON entities (normalized_name)
  WHERE tombstone = 0 AND normalized_name IS NOT NULL;
)sql";

// Needs `source_file_path` from kEntityColumns, and no two live rows that are already alike. A
// unique index takes NULLs as different from one another, so without COALESCE the row (a, b, kind,
// NULL) could be there twice; as '' the second one fails. The same relationship from two files is
// two rows, and so is a to b beside b to a. When merged entities have their relationships moved to
// the one that remains, two rows can become alike, and one needs its tombstone before the other is
// changed.
const char* const kUniqueRelationships = R"sql(
CREATE UNIQUE INDEX IF NOT EXISTS idx_relationships_identity_live
  ON relationships (source_entity_id, target_entity_id, kind, COALESCE(source_file_path, ''))
  WHERE tombstone = 0;
)sql";

// Older rows get 0 as `extraction_version`, so they compare as older than any positive one. In the
// other new columns they have NULL, which means not recorded and differs from 0: a query for
// `ocr_used = 0` doesn't find them. An index must stay below the ALTER of the column it reads. The
// last entry is one statement in two literals, and a comma between them would break it. Its index
// finds files of equal size and hash; those without a hash are left out, so a search by size alone
// can't use it.
const std::vector<const char*> kFileIndexColumns = {
    "ALTER TABLE file_index ADD COLUMN extraction_version INTEGER NOT NULL DEFAULT 0",
    "ALTER TABLE file_index ADD COLUMN content_hash TEXT",
    "ALTER TABLE file_index ADD COLUMN doc_type TEXT",
    "ALTER TABLE file_index ADD COLUMN summary TEXT",
    "ALTER TABLE file_index ADD COLUMN btime_epoch INTEGER",
    "ALTER TABLE file_index ADD COLUMN img_width INTEGER",
    "ALTER TABLE file_index ADD COLUMN img_height INTEGER",
    "ALTER TABLE file_index ADD COLUMN exif_taken_epoch INTEGER",
    "ALTER TABLE file_index ADD COLUMN gps_lat REAL",
    "ALTER TABLE file_index ADD COLUMN gps_lon REAL",
    "ALTER TABLE file_index ADD COLUMN camera_make TEXT",
    "ALTER TABLE file_index ADD COLUMN camera_model TEXT",
    "ALTER TABLE file_index ADD COLUMN content_created_epoch INTEGER",
    "ALTER TABLE file_index ADD COLUMN content_created_source TEXT",
    "ALTER TABLE file_index ADD COLUMN page_count INTEGER",
    "ALTER TABLE file_index ADD COLUMN word_count INTEGER",
    "ALTER TABLE file_index ADD COLUMN doc_author TEXT",
    "ALTER TABLE file_index ADD COLUMN doc_title TEXT",
    "ALTER TABLE file_index ADD COLUMN mime TEXT",
    "ALTER TABLE file_index ADD COLUMN has_text_layer INTEGER",
    "ALTER TABLE file_index ADD COLUMN ocr_used INTEGER",
    "ALTER TABLE file_index ADD COLUMN sensitive_flags INTEGER",
    "ALTER TABLE file_index ADD COLUMN download_url TEXT",
    "ALTER TABLE file_index ADD COLUMN download_host TEXT",
    "ALTER TABLE file_index ADD COLUMN downloaded_by TEXT",
    "ALTER TABLE file_index ADD COLUMN downloaded_epoch INTEGER",
    "ALTER TABLE file_index ADD COLUMN finder_tags TEXT",
    "ALTER TABLE file_index ADD COLUMN meta_version INTEGER",
    "CREATE INDEX IF NOT EXISTS idx_file_index_mtime ON file_index (mtime_epoch DESC)",
    "CREATE INDEX IF NOT EXISTS idx_file_index_content_created ON file_index (content_created_epoch)",
    "CREATE INDEX IF NOT EXISTS idx_file_index_content ON file_index (file_size, content_hash)"
    " WHERE content_hash IS NOT NULL",
};

}  // namespace quorva::schema
