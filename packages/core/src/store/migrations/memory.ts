/**
 * Stores memory entries per user, and per session how far its messages have been processed. Both
 * tables lose their rows with the user; progress also goes with its session, while an entry stays,
 * since `source_session_id` has no foreign key. `session_id` is the primary key of
 * `memory_progress`, so a session has at most one row there. The second list changes the entries
 * table that the first one creates, so it has to run later.
 */
export const memory = [
  `CREATE TABLE memory_entries (
    id text PRIMARY KEY,
    user_id text NOT NULL,
    section text NOT NULL,
    title text NOT NULL,
    summary text NOT NULL DEFAULT '',
    details text NOT NULL DEFAULT '',
    parent_id text,
    sensitive integer NOT NULL DEFAULT false,
    source text NOT NULL DEFAULT 'chat',
    source_session_id text,
    created_at integer NOT NULL,
    updated_at integer NOT NULL,
    CONSTRAINT fk_memory_entries_user_id_users_id_fk
      FOREIGN KEY (user_id) REFERENCES users (id) ON DELETE CASCADE
  )`,
  "CREATE INDEX memory_entries_user ON memory_entries (user_id, section)",
  `CREATE TABLE memory_progress (
    session_id text PRIMARY KEY,
    user_id text NOT NULL,
    through_message_id text,
    processed_at integer NOT NULL,
    CONSTRAINT fk_memory_progress_session_id_sessions_id_fk
      FOREIGN KEY (session_id) REFERENCES sessions (id) ON DELETE CASCADE,
    CONSTRAINT fk_memory_progress_user_id_users_id_fk
      FOREIGN KEY (user_id) REFERENCES users (id) ON DELETE CASCADE
  )`,
];

/**
 * Entries that exist at this point get NULL in `project_id`, so those filed under "project" move
 * to "area" and the section is free for its new meaning. Deleting a project later keeps its
 * entries and sets their `project_id` to NULL. SQLite accepts an added column with REFERENCES
 * while foreign keys are on only if its default is NULL, as it is here.
 */
export const memoryProjects = [
  "ALTER TABLE memory_entries ADD project_id text REFERENCES projects (id) ON DELETE SET NULL",
  // From here on, section "project" means an entry that `project_id` ties to a project.
  "UPDATE memory_entries SET section = 'area' WHERE section = 'project'",
  "ALTER TABLE memory_entries DROP COLUMN parent_id",
];
