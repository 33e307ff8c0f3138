/**
 * Adds groups that belong to a user, and lets sessions be grouped, archived or temporary. Deleting
 * a group keeps its sessions and sets their `group_id` to NULL. The columns added to `sessions`
 * are nullable without a default, so existing sessions start ungrouped, unarchived and with
 * `temporary` NULL.
 */
export const sessionGroupsArchive = [
  `CREATE TABLE session_groups (
    id text PRIMARY KEY,
    user_id text NOT NULL,
    name text NOT NULL,
    collapsed integer NOT NULL DEFAULT false,
    created_at integer NOT NULL,
    CONSTRAINT fk_session_groups_user_id_users_id_fk
      FOREIGN KEY (user_id) REFERENCES users (id) ON DELETE CASCADE
  )`,
  "ALTER TABLE sessions ADD group_id text REFERENCES session_groups (id) ON DELETE SET NULL",
  "ALTER TABLE sessions ADD archived_at integer",
];

/**
 * `temporary` is text and not a flag, so a session without a value has NULL here, not 0. The index
 * serves lookups by that value.
 */
export const temporarySessions = [
  "ALTER TABLE sessions ADD temporary text",
  "CREATE INDEX sessions_temporary ON sessions (temporary)",
];
