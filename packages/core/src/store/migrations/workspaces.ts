/**
 * Creates the workspaces of a user and the checkpoints of a session, which go when their user or
 * session is deleted. `device_id` has no foreign key, so removing a device leaves its workspaces
 * in place.
 */
export const workspaces = [
  `CREATE TABLE workspaces (
    id text PRIMARY KEY,
    user_id text NOT NULL,
    kind text NOT NULL,
    name text NOT NULL,
    root text NOT NULL,
    device_id text,
    created_at integer NOT NULL,
    last_used_at integer NOT NULL,
    CONSTRAINT fk_workspaces_user_id_users_id_fk
      FOREIGN KEY (user_id) REFERENCES users (id) ON DELETE CASCADE
  )`,
  "CREATE INDEX workspaces_user ON workspaces (user_id)",
];

/**
 * The unique index allows one row per session, message and path: a second checkpoint of the same
 * file for the same message conflicts, so the first `before_blob` stays unless a writer replaces
 * it on purpose. `before_blob` may be NULL and isn't tied to `blobs` by a foreign key.
 */
export const checkpoints = [
  `CREATE TABLE checkpoints (
    id text PRIMARY KEY,
    session_id text NOT NULL,
    message_id text NOT NULL,
    path text NOT NULL,
    before_blob text,
    created_at integer NOT NULL,
    CONSTRAINT fk_checkpoints_session_id_sessions_id_fk
      FOREIGN KEY (session_id) REFERENCES sessions (id) ON DELETE CASCADE
  )`,
  "CREATE UNIQUE INDEX checkpoints_turn_path ON checkpoints (session_id, message_id, path)",
  "CREATE INDEX checkpoints_created ON checkpoints (created_at)",
];
