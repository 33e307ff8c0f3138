/**
 * Creates the first tables, then their indexes. Order among the tables is free, because SQLite
 * looks up a foreign key's parent when rows are written: `artifact_versions` can name `artifacts`
 * before that table exists. Deleting a session takes its messages, files and artifacts along, and
 * through the artifacts their versions. Deleting a project deletes the files tied to it, but its
 * sessions stay with `project_id` NULL. Columns without a constraint, such as `message_id`,
 * `parent_id`, `head_message_id` and `blob`, are not checked by the database, so the code that
 * writes them keeps them valid. `usage_events` has no foreign key either, so its rows outlive
 * their session.
 */
export const init = [
  `CREATE TABLE artifact_versions (
    artifact_id text NOT NULL,
    version integer NOT NULL,
    content text NOT NULL,
    message_id text,
    created_at integer NOT NULL,
    CONSTRAINT artifact_versions_pk PRIMARY KEY (artifact_id, version),
    CONSTRAINT fk_artifact_versions_artifact_id_artifacts_id_fk
      FOREIGN KEY (artifact_id) REFERENCES artifacts (id) ON DELETE CASCADE
  )`,
  `CREATE TABLE artifacts (
    id text PRIMARY KEY,
    session_id text NOT NULL,
    identifier text NOT NULL,
    type text NOT NULL,
    title text NOT NULL,
    language text,
    created_at integer NOT NULL,
    updated_at integer NOT NULL,
    CONSTRAINT fk_artifacts_session_id_sessions_id_fk
      FOREIGN KEY (session_id) REFERENCES sessions (id) ON DELETE CASCADE
  )`,
  `CREATE TABLE blobs (
    sha256 text PRIMARY KEY,
    size integer NOT NULL,
    mime text NOT NULL,
    created_at integer NOT NULL
  )`,
  `CREATE TABLE files (
    id text PRIMARY KEY,
    session_id text,
    message_id text,
    project_id text,
    blob text NOT NULL,
    name text NOT NULL,
    mime text NOT NULL,
    size integer NOT NULL,
    tokens integer,
    kind text NOT NULL,
    workspace_path text,
    created_at integer NOT NULL,
    CONSTRAINT fk_files_session_id_sessions_id_fk
      FOREIGN KEY (session_id) REFERENCES sessions (id) ON DELETE CASCADE,
    CONSTRAINT fk_files_project_id_projects_id_fk
      FOREIGN KEY (project_id) REFERENCES projects (id) ON DELETE CASCADE
  )`,
  `CREATE TABLE messages (
    id text PRIMARY KEY,
    session_id text NOT NULL,
    parent_id text,
    role text NOT NULL,
    parts text NOT NULL,
    model text,
    usage text,
    stop_reason text,
    error text,
    kind text NOT NULL DEFAULT 'normal',
    summarizes_through_id text,
    search_text text NOT NULL DEFAULT '',
    created_at integer NOT NULL,
    CONSTRAINT fk_messages_session_id_sessions_id_fk
      FOREIGN KEY (session_id) REFERENCES sessions (id) ON DELETE CASCADE
  )`,
  `CREATE TABLE model_cache (
    provider_id text NOT NULL,
    model_id text NOT NULL,
    info text NOT NULL,
    discovered_at integer NOT NULL,
    CONSTRAINT model_cache_pk PRIMARY KEY (provider_id, model_id)
  )`,
  `CREATE TABLE projects (
    id text PRIMARY KEY,
    name text NOT NULL,
    description text NOT NULL DEFAULT '',
    instructions text NOT NULL DEFAULT '',
    created_at integer NOT NULL,
    updated_at integer NOT NULL,
    archived_at integer
  )`,
  `CREATE TABLE secrets (
    id text PRIMARY KEY,
    label text NOT NULL,
    kind text NOT NULL,
    ciphertext text NOT NULL,
    tail text NOT NULL,
    expires_at integer,
    created_at integer NOT NULL,
    rotated_at integer,
    last_used_at integer
  )`,
  `CREATE TABLE sessions (
    id text PRIMARY KEY,
    mode text NOT NULL,
    title text NOT NULL DEFAULT '',
    project_id text,
    workspace_id text,
    parent_session_id text,
    model text,
    effort text,
    permission_mode text,
    overrides text NOT NULL DEFAULT '{}',
    head_message_id text,
    status text NOT NULL DEFAULT 'idle',
    pending text,
    todos text NOT NULL DEFAULT '[]',
    system_snapshot text,
    tools_snapshot text,
    seq integer NOT NULL DEFAULT 0,
    pinned_at integer,
    created_at integer NOT NULL,
    updated_at integer NOT NULL,
    CONSTRAINT fk_sessions_project_id_projects_id_fk
      FOREIGN KEY (project_id) REFERENCES projects (id) ON DELETE SET NULL
  )`,
  `CREATE TABLE usage_events (
    id text PRIMARY KEY,
    ts integer NOT NULL,
    provider_id text NOT NULL,
    model_id text NOT NULL,
    session_id text,
    mode text,
    input integer NOT NULL,
    output integer NOT NULL,
    cache_read integer NOT NULL DEFAULT 0,
    cache_write integer NOT NULL DEFAULT 0,
    reasoning integer NOT NULL DEFAULT 0,
    duration_ms integer,
    tokens_per_second real,
    cost_usd real
  )`,
  "CREATE INDEX artifacts_session ON artifacts (session_id, identifier)",
  "CREATE INDEX files_project ON files (project_id)",
  "CREATE INDEX files_session ON files (session_id)",
  "CREATE INDEX messages_session ON messages (session_id, created_at)",
  "CREATE INDEX messages_parent ON messages (parent_id)",
  "CREATE INDEX sessions_updated ON sessions (updated_at)",
  "CREATE INDEX sessions_parent ON sessions (parent_session_id)",
  "CREATE INDEX sessions_project ON sessions (project_id)",
  "CREATE INDEX usage_ts ON usage_events (ts)",
];
