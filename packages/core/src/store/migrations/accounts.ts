/**
 * Holds the SQL for accounts and what belongs to them, from sign-ins, devices and invites to
 * passkeys, outside identities and the audit log. Most tables hang on `users`: a deleted user
 * takes along rows that cascade, while invites and usage events stay with the reference set to
 * null. Tables may refer to `users` before it is created, as SQLite looks up the parent only when
 * rows change. The `user_id` columns added to older tables are nullable, so earlier rows have no
 * owner. `deviceOwner` later rebuilds `devices` with the key (user_id, id), whose first column
 * makes the index `devices_user` needless.
 */
export const accounts = [
  `CREATE TABLE auth_sessions (
    id text PRIMARY KEY,
    token_hash text NOT NULL,
    user_id text NOT NULL,
    client_kind text NOT NULL,
    device_id text,
    user_agent text NOT NULL DEFAULT '',
    ip text NOT NULL DEFAULT '',
    created_at integer NOT NULL,
    last_seen_at integer NOT NULL,
    expires_at integer NOT NULL,
    CONSTRAINT fk_auth_sessions_user_id_users_id_fk
      FOREIGN KEY (user_id) REFERENCES users (id) ON DELETE CASCADE
  )`,
  `CREATE TABLE devices (
    id text PRIMARY KEY,
    user_id text NOT NULL,
    name text NOT NULL,
    platform text NOT NULL,
    created_at integer NOT NULL,
    last_seen_at integer NOT NULL,
    CONSTRAINT fk_devices_user_id_users_id_fk
      FOREIGN KEY (user_id) REFERENCES users (id) ON DELETE CASCADE
  )`,
  `CREATE TABLE invites (
    id text PRIMARY KEY,
    token_hash text NOT NULL,
    role text NOT NULL,
    created_by text,
    created_at integer NOT NULL,
    expires_at integer NOT NULL,
    used_at integer,
    used_by text,
    CONSTRAINT fk_invites_created_by_users_id_fk
      FOREIGN KEY (created_by) REFERENCES users (id) ON DELETE SET NULL,
    CONSTRAINT fk_invites_used_by_users_id_fk
      FOREIGN KEY (used_by) REFERENCES users (id) ON DELETE SET NULL
  )`,
  `CREATE TABLE user_prefs (
    user_id text PRIMARY KEY,
    prefs text NOT NULL,
    updated_at integer NOT NULL,
    CONSTRAINT fk_user_prefs_user_id_users_id_fk
      FOREIGN KEY (user_id) REFERENCES users (id) ON DELETE CASCADE
  )`,
  `CREATE TABLE users (
    id text PRIMARY KEY,
    username text NOT NULL,
    name text NOT NULL DEFAULT '',
    role text NOT NULL,
    password_hash text NOT NULL,
    must_change_password integer NOT NULL DEFAULT false,
    avatar_blob text,
    created_at integer NOT NULL,
    updated_at integer NOT NULL,
    last_active_at integer,
    disabled_at integer
  )`,
  "ALTER TABLE files ADD user_id text REFERENCES users (id) ON DELETE CASCADE",
  "ALTER TABLE projects ADD user_id text REFERENCES users (id) ON DELETE CASCADE",
  "ALTER TABLE sessions ADD user_id text REFERENCES users (id) ON DELETE CASCADE",
  "ALTER TABLE usage_events ADD user_id text REFERENCES users (id) ON DELETE SET NULL",
  "CREATE UNIQUE INDEX auth_sessions_token ON auth_sessions (token_hash)",
  "CREATE INDEX auth_sessions_user ON auth_sessions (user_id)",
  "CREATE INDEX devices_user ON devices (user_id)",
  "CREATE UNIQUE INDEX invites_token ON invites (token_hash)",
  "CREATE INDEX sessions_user ON sessions (user_id, updated_at)",
  "CREATE UNIQUE INDEX users_username ON users (username)",
];

/** Lets one device belong to several accounts. Rebuilding the table is safe: no other refers to it. */
export const deviceOwner = [
  `CREATE TABLE __new_devices (
    id text NOT NULL,
    user_id text NOT NULL,
    name text NOT NULL,
    platform text NOT NULL,
    created_at integer NOT NULL,
    last_seen_at integer NOT NULL,
    CONSTRAINT devices_pk PRIMARY KEY (user_id, id),
    CONSTRAINT fk_devices_user_id_users_id_fk
      FOREIGN KEY (user_id) REFERENCES users (id) ON DELETE CASCADE
  )`,
  `INSERT INTO __new_devices (id, user_id, name, platform, created_at, last_seen_at)
    SELECT id, user_id, name, platform, created_at, last_seen_at FROM devices`,
  "DROP TABLE devices",
  "ALTER TABLE __new_devices RENAME TO devices",
  "DROP INDEX IF EXISTS devices_user",
];

/**
 * A user may have several passkeys, as only `id` is unique; the index on `user_id` finds them,
 * also when a deleted user takes them along. `transports` is text that starts as an empty list,
 * '[]', whereas `counter` has no default, so each insert has to give one. `last_used_at` is null
 * until something sets it.
 */
export const passkeys = [
  `CREATE TABLE passkeys (
    id text PRIMARY KEY,
    user_id text NOT NULL,
    public_key text NOT NULL,
    counter integer NOT NULL,
    transports text NOT NULL DEFAULT '[]',
    name text NOT NULL,
    created_at integer NOT NULL,
    last_used_at integer,
    CONSTRAINT fk_passkeys_user_id_users_id_fk
      FOREIGN KEY (user_id) REFERENCES users (id) ON DELETE CASCADE
  )`,
  "CREATE INDEX passkeys_user ON passkeys (user_id)",
];

/**
 * An outside identity is unique by issuer and subject, not by provider row: with two providers of
 * the same issuer, subject "42" can be linked only once, and a second insert fails. The subject
 * alone wouldn't do, since OpenID Connect makes it unique only within its issuer.
 * `user_identities` keeps its own copy of the issuer, so changing the one in `oidc_providers`
 * doesn't reach it. Deleting a provider removes its identities but leaves the users.
 */
export const userIdentities = [
  `CREATE TABLE oidc_providers (
    id text PRIMARY KEY,
    name text NOT NULL,
    issuer text NOT NULL,
    client_id text NOT NULL,
    new_accounts text NOT NULL,
    created_at integer NOT NULL
  )`,
  `CREATE TABLE user_identities (
    id text PRIMARY KEY,
    user_id text NOT NULL,
    provider_id text NOT NULL,
    issuer text NOT NULL,
    subject text NOT NULL,
    label text NOT NULL,
    created_at integer NOT NULL,
    last_used_at integer,
    CONSTRAINT fk_user_identities_user_id_users_id_fk
      FOREIGN KEY (user_id) REFERENCES users (id) ON DELETE CASCADE,
    CONSTRAINT fk_user_identities_provider_id_oidc_providers_id_fk
      FOREIGN KEY (provider_id) REFERENCES oidc_providers (id) ON DELETE CASCADE
  )`,
  "CREATE UNIQUE INDEX user_identities_subject ON user_identities (issuer, subject)",
  "CREATE INDEX user_identities_user ON user_identities (user_id)",
];

/**
 * No foreign key leads to `users`, so events outlive the account that they name, and `actor` keeps
 * its text beside `actor_id`. The indexes on kind and actor end in `at`, so that one kind or one
 * actor can be read in order of time without sorting. Reading by time alone needs the index of its
 * own, because `at` doesn't come first in the others.
 */
export const auditEvents = [
  `CREATE TABLE audit_events (
    id text PRIMARY KEY,
    at integer NOT NULL,
    kind text NOT NULL,
    actor_id text,
    actor text,
    target text,
    summary text NOT NULL,
    detail text,
    ip text
  )`,
  "CREATE INDEX audit_events_at ON audit_events (at)",
  "CREATE INDEX audit_events_kind ON audit_events (kind, at)",
  "CREATE INDEX audit_events_actor ON audit_events (actor, at)",
];
