/**
 * Sets up providers that belong to a user and the tables for generated media, and widens
 * `usage_events` with counters for images, videos and audio. The lists build on each other: the
 * video columns are added to `generated_images`, which the image list creates. The last list
 * deletes data instead of changing tables. It clears `model_cache` first, because its subquery
 * finds the provider ids in `personal_providers`; with the two statements swapped it would find
 * none and the cached models would stay.
 */
export const personalProviders = [
  `CREATE TABLE personal_providers (
    id text PRIMARY KEY,
    user_id text NOT NULL,
    device_id text NOT NULL,
    type text NOT NULL,
    name text NOT NULL,
    base_url text NOT NULL,
    options text NOT NULL,
    enabled integer NOT NULL DEFAULT true,
    created_at integer NOT NULL,
    CONSTRAINT fk_personal_providers_user_id_users_id_fk
      FOREIGN KEY (user_id) REFERENCES users (id) ON DELETE CASCADE
  )`,
  "CREATE INDEX personal_providers_user ON personal_providers (user_id)",
];

/**
 * `user_id` and `session_id` may be NULL in `generated_images`, and a NULL reference is not
 * checked. Where they are set, deleting the user or the session deletes the row, but nothing here
 * touches what `blob` refers to. `image_model_cache` holds one row per pair of provider and model,
 * so a second insert of the same pair conflicts. The new `images` column is NOT NULL and therefore
 * needs its default: SQLite refuses to add such a column without one, and usage rows written
 * before count 0 images.
 */
export const imageGeneration = [
  `CREATE TABLE generated_images (
    id text PRIMARY KEY,
    user_id text,
    session_id text,
    message_id text,
    call_id text,
    blob text NOT NULL,
    mime text NOT NULL,
    size integer NOT NULL,
    width integer NOT NULL,
    height integer NOT NULL,
    prompt text NOT NULL,
    revised_prompt text,
    negative_prompt text,
    provider_id text NOT NULL,
    model_id text NOT NULL,
    model_name text NOT NULL,
    params text NOT NULL,
    seed real,
    cost_usd real,
    cost_estimated integer NOT NULL DEFAULT false,
    duration_ms integer,
    hidden integer NOT NULL DEFAULT false,
    created_at integer NOT NULL,
    CONSTRAINT fk_generated_images_user_id_users_id_fk
      FOREIGN KEY (user_id) REFERENCES users (id) ON DELETE CASCADE,
    CONSTRAINT fk_generated_images_session_id_sessions_id_fk
      FOREIGN KEY (session_id) REFERENCES sessions (id) ON DELETE CASCADE
  )`,
  `CREATE TABLE image_model_cache (
    provider_id text NOT NULL,
    model_id text NOT NULL,
    info text NOT NULL,
    discovered_at integer NOT NULL,
    CONSTRAINT image_model_cache_pk PRIMARY KEY (provider_id, model_id)
  )`,
  `CREATE TABLE personal_image_providers (
    id text PRIMARY KEY,
    user_id text NOT NULL,
    device_id text NOT NULL,
    type text NOT NULL,
    preset text,
    name text NOT NULL,
    base_url text NOT NULL,
    options text NOT NULL,
    enabled integer NOT NULL DEFAULT true,
    created_at integer NOT NULL,
    CONSTRAINT fk_personal_image_providers_user_id_users_id_fk
      FOREIGN KEY (user_id) REFERENCES users (id) ON DELETE CASCADE
  )`,
  "ALTER TABLE usage_events ADD images integer NOT NULL DEFAULT 0",
  "CREATE INDEX generated_images_user ON generated_images (user_id, created_at)",
  "CREATE INDEX generated_images_session ON generated_images (session_id)",
  "CREATE INDEX personal_image_providers_user ON personal_image_providers (user_id)",
];

/**
 * Rows already in `generated_images` become kind 'image' through the default, so they need no
 * separate update. Length, frame rate and audio stay NULL for them, which keeps "not known" apart
 * from 0. The usage columns are totals and start at 0 instead, so sums over old and new rows work
 * without handling NULL.
 */
export const videoGeneration = [
  "ALTER TABLE generated_images ADD kind text NOT NULL DEFAULT 'image'",
  "ALTER TABLE generated_images ADD media_seconds real",
  "ALTER TABLE generated_images ADD fps real",
  "ALTER TABLE generated_images ADD audio integer",
  "ALTER TABLE usage_events ADD videos integer NOT NULL DEFAULT 0",
  "ALTER TABLE usage_events ADD video_seconds real NOT NULL DEFAULT 0",
];

/**
 * As with the video counters, the defaults give earlier usage rows 0 in place of NULL. Seconds are
 * real and can hold fractions; characters and the number of audios are whole numbers.
 */
export const audioGeneration = [
  "ALTER TABLE usage_events ADD audios integer NOT NULL DEFAULT 0",
  "ALTER TABLE usage_events ADD audio_seconds real NOT NULL DEFAULT 0",
  "ALTER TABLE usage_events ADD audio_chars integer NOT NULL DEFAULT 0",
];

/** Removes a provider type that no longer exists, with the models remembered for it. */
export const dropChatgptChat = [
  `DELETE FROM model_cache WHERE provider_id IN
    (SELECT id FROM personal_providers WHERE type = 'chatgpt-chat')`,
  "DELETE FROM personal_providers WHERE type = 'chatgpt-chat'",
];
