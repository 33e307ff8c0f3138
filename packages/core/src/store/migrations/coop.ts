/**
 * Holds the SQL for sessions that several people share: rooms, memberships, participants, lanes
 * and reactions. `coop_rooms` has the session as its key, so a session has at most one room row,
 * and deleting the session takes its room, lanes, participants and reactions along.
 * `coop_memberships` hangs on the user instead; its session ids are plain text that no foreign key
 * checks or clears. A participant can put several emoji on a message, but each only once, by the
 * key of `message_reactions`. That key starts with the message, and the one of
 * `session_participants` with the session, so lookups by session and by user get indexes of their
 * own.
 */
export const coop = [
  `CREATE TABLE coop_memberships (
    id text PRIMARY KEY,
    user_id text NOT NULL,
    relay_url text NOT NULL,
    room_id text NOT NULL,
    psk_secret text NOT NULL,
    host_key text,
    host_name text NOT NULL,
    host_session_id text,
    title text NOT NULL,
    mode text NOT NULL,
    copy_session_id text,
    joined_at integer NOT NULL,
    ended_at integer,
    CONSTRAINT fk_coop_memberships_user_id_users_id_fk
      FOREIGN KEY (user_id) REFERENCES users (id) ON DELETE CASCADE
  )`,
  `CREATE TABLE coop_rooms (
    session_id text PRIMARY KEY,
    relay_url text,
    room_id text,
    host_token_secret text,
    invite_secret text,
    invite_expires_at integer,
    settings text NOT NULL,
    created_at integer NOT NULL,
    ended_at integer,
    CONSTRAINT fk_coop_rooms_session_id_sessions_id_fk
      FOREIGN KEY (session_id) REFERENCES sessions (id) ON DELETE CASCADE
  )`,
  `CREATE TABLE message_reactions (
    message_id text NOT NULL,
    session_id text NOT NULL,
    participant_id text NOT NULL,
    emoji text NOT NULL,
    created_at integer NOT NULL,
    CONSTRAINT message_reactions_pk PRIMARY KEY (message_id, participant_id, emoji),
    CONSTRAINT fk_message_reactions_message_id_messages_id_fk
      FOREIGN KEY (message_id) REFERENCES messages (id) ON DELETE CASCADE,
    CONSTRAINT fk_message_reactions_session_id_sessions_id_fk
      FOREIGN KEY (session_id) REFERENCES sessions (id) ON DELETE CASCADE
  )`,
  `CREATE TABLE session_lanes (
    session_id text NOT NULL,
    lane text NOT NULL,
    system_snapshot text,
    tools_snapshot text,
    updated_at integer NOT NULL,
    CONSTRAINT session_lanes_pk PRIMARY KEY (session_id, lane),
    CONSTRAINT fk_session_lanes_session_id_sessions_id_fk
      FOREIGN KEY (session_id) REFERENCES sessions (id) ON DELETE CASCADE
  )`,
  `CREATE TABLE session_participants (
    session_id text NOT NULL,
    id text NOT NULL,
    kind text NOT NULL,
    user_id text,
    peer_key text,
    name text NOT NULL,
    avatar text,
    role text NOT NULL,
    models text NOT NULL DEFAULT 'host',
    model text,
    trusted integer NOT NULL DEFAULT false,
    pinned_at integer,
    group_id text,
    archived_at integer,
    finished_unseen_at integer,
    joined_at integer NOT NULL,
    left_at integer,
    CONSTRAINT session_participants_pk PRIMARY KEY (session_id, id),
    CONSTRAINT fk_session_participants_session_id_sessions_id_fk
      FOREIGN KEY (session_id) REFERENCES sessions (id) ON DELETE CASCADE,
    CONSTRAINT fk_session_participants_user_id_users_id_fk
      FOREIGN KEY (user_id) REFERENCES users (id) ON DELETE CASCADE
  )`,
  "ALTER TABLE messages ADD author text",
  "ALTER TABLE messages ADD answer_with text",
  "ALTER TABLE usage_events ADD participant text",
  "CREATE INDEX message_reactions_session ON message_reactions (session_id)",
  "CREATE INDEX session_participants_user ON session_participants (user_id)",
];

/**
 * Has to run after `coop`, whose tables it alters. It gives memberships the columns for pinning,
 * grouping, archiving and unseen finishes that `session_participants` has from the start, so each
 * membership row holds its own values. `local_title` stands beside the required `title` without
 * replacing it. All six columns are nullable and have no default, so rows from before read as
 * null.
 */
export const coopViews = [
  "ALTER TABLE coop_memberships ADD local_title text",
  "ALTER TABLE coop_memberships ADD pinned_at integer",
  "ALTER TABLE coop_memberships ADD group_id text",
  "ALTER TABLE coop_memberships ADD archived_at integer",
  "ALTER TABLE coop_memberships ADD finished_unseen_at integer",
  "ALTER TABLE session_participants ADD title text",
];
