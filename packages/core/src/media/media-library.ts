/*
 * Reads a person's generated media from SQLite, a page at a time, and turns the rows into protocol
 * items. generatedImagesFor joins the fixed SELECT with the conditions of filterOf, settles where
 * the page ends, and maps each row through toItem, which adds the facts of its kind. Paging goes
 * by creation time alone: the next value of one page is the before of the following one. The byte
 * total comes from a query of its own that knows nothing of the page's filters.
 */
import {
  AUDIO_ID_PREFIX,
  type GeneratedImage,
  type GeneratedImageMeta,
  IMAGE_ID_PREFIX,
  VIDEO_ID_PREFIX,
} from "@velmora/protocol/images";
import { modelRef, parseModelRef } from "@velmora/protocol/models";
import { arr, parseJson, rec, str } from "../loose-values.ts";
import type { Database, SqlValue } from "../store/database.ts";
import { containing } from "../store/like-pattern.ts";

export interface LibraryPage {
  /** Only what was made before this time. */
  readonly before?: number | undefined;
  /**
   * Sought in the prompt as plain text; an empty one filters nothing.
   */
  readonly query?: string | undefined;
  /**
   * A full reference of provider and model. One that can't be parsed filters nothing, so it
   * doesn't lead to an empty page.
   */
  readonly ref?: string | undefined;
  readonly kind?: "image" | "video" | "audio" | undefined;
  readonly limit: number;
}

/**
 * What a person has made, the newest first. Items of the same moment are never split between two
 * pages, so a page may be longer than asked.
 */
export function generatedImagesFor(
  database: Database,
  userId: string,
  page: LibraryPage,
): { items: GeneratedImage[]; next: number | null; totalBytes: number } {
  const filter = filterOf(userId, page);
  // The filter's placeholders come first in the SQL, so its values must also be bound before those
  // of the condition.
  const read = (condition: string, ...values: SqlValue[]) =>
    database.all<Row>(`${SELECT} WHERE ${filter.sql} ${condition}`, ...filter.values, ...values);
  const { before = Number.MAX_SAFE_INTEGER, limit } = page;
  const newest = "AND g.created_at < ? ORDER BY g.created_at DESC LIMIT ?";
  // One row more than asked tells whether anything follows, without a second query to count.
  let rows = read(newest, before, limit + 1);
  // The splice shortens rows to the limit and hands back what it cut off, so rest is the extra
  // row, or undefined on the last page.
  const rest = rows.splice(limit)[0];
  const edge = rows.at(-1)?.createdAt ?? 0;
  // The next page starts strictly before edge, so items of that moment left out here would never
  // be shown. With limit 2 and the times 30 20 20 10, rows is 30 20 and rest is 20: the 20 is
  // dropped, both 20s are read again, and next becomes 20.
  if (rest?.createdAt === edge) {
    rows = rows.filter(({ createdAt }) => createdAt !== edge);
    rows.push(...read("AND g.created_at = ?", edge));
  }
  return {
    items: rows.map(toItem),
    next: rest ? edge : null,
    totalBytes: totalBytes(database, userId),
  };
}

/**
 * The aliases must match the fields of Row, as nothing checks them at run time. The left join
 * keeps items that have no matching session, with null as title and mode.
 */
const SELECT = `SELECT g.blob, g.mime, g.width, g.height, g.kind, g.media_seconds AS seconds, g.fps,
    g.audio, g.prompt, g.revised_prompt AS revisedPrompt, g.negative_prompt AS negativePrompt,
    g.provider_id AS providerId, g.model_id AS modelId, g.model_name AS modelName, g.params,
    g.seed, g.cost_usd AS costUsd, g.cost_estimated AS costEstimated, g.duration_ms AS durationMs,
    g.created_at AS createdAt, g.session_id AS sessionId, s.title AS sessionTitle,
    s.mode AS sessionMode
  FROM generated_images g LEFT JOIN sessions s ON s.id = g.session_id`;

/**
 * A row as SQLite gives it: flags are the numbers 0 and 1, params is JSON text, and a missing
 * value is null until toItem leaves it out.
 */
interface Row
  extends Pick<
    GeneratedImage,
    | "blob"
    | "mime"
    | "width"
    | "height"
    | "prompt"
    | "modelName"
    | "createdAt"
    | "sessionId"
    | "sessionTitle"
    | "sessionMode"
  > {
  readonly kind: "image" | "video" | "audio";
  readonly seconds: number | null;
  readonly fps: number | null;
  readonly audio: number | null;
  readonly revisedPrompt: string | null;
  readonly negativePrompt: string | null;
  readonly providerId: string;
  readonly modelId: string;
  readonly params: string;
  readonly seed: number | null;
  readonly costUsd: number | null;
  readonly costEstimated: number;
  readonly durationMs: number | null;
}

/**
 * Conditions and values are pushed in step, because the placeholders are bound by position. The
 * owner and the hidden flag are checked whatever the page asks for.
 */
function filterOf(userId: string, { query, ref, kind }: LibraryPage) {
  const conditions = ["g.user_id = ?", "g.hidden = 0"];
  const values: SqlValue[] = [userId];
  if (query) {
    // SQLite has no escape character for LIKE by default. The backslash named here has to be the
    // one with which the pattern was escaped.
    conditions.push("g.prompt LIKE ? ESCAPE '\\'");
    values.push(containing(query));
  }
  if (kind) {
    conditions.push("g.kind = ?");
    values.push(kind);
  }
  const model = parseModelRef(ref ?? "");
  if (model) {
    conditions.push("g.provider_id = ? AND g.model_id = ?");
    values.push(model.providerId, model.modelId);
  }
  return { sql: conditions.join(" AND "), values };
}

/**
 * The sum over no rows is null in SQL, which coalesce turns into 0.
 */
function totalBytes(database: Database, userId: string): number {
  const sum = database.get<{ bytes: number }>(
    `SELECT coalesce(sum(size), 0) AS bytes FROM generated_images
      WHERE user_id = ? AND hidden = 0`,
    userId,
  );
  return sum?.bytes ?? 0;
}

const PREFIXES = { image: IMAGE_ID_PREFIX, video: VIDEO_ID_PREFIX, audio: AUDIO_ID_PREFIX };

/**
 * The id is the prefix of the kind and the first 8 characters of the blob: a video stored as
 * 0123456789ab becomes vid_01234567. Fields without a value are left out instead of being null;
 * the comparisons with null keep a seed or a cost of 0.
 */
function toItem(row: Row): GeneratedImage {
  const { kind, blob, costUsd, seed, durationMs, revisedPrompt, negativePrompt } = row;
  const { mime, width, height, prompt, modelName, createdAt } = row;
  const { sessionId, sessionTitle, sessionMode } = row;
  return {
    id: PREFIXES[kind] + blob.slice(0, 8),
    ...factsOf(row),
    ...{ blob, mime, width, height, prompt, modelName, createdAt },
    ...{ sessionId, sessionTitle, sessionMode },
    ref: modelRef(row.providerId, row.modelId),
    ...(revisedPrompt && { revisedPrompt }),
    ...(negativePrompt && { negativePrompt }),
    ...(seed !== null && { seed }),
    ...(durationMs !== null && { durationMs }),
    ...(costUsd !== null && { costUsd, costEstimated: row.costEstimated === 1 }),
  };
}

/**
 * An image gets no kind at all, so readers have to take a missing kind as an image.
 */
function factsOf({ kind, seconds, fps, audio, params }: Row): Partial<GeneratedImageMeta> {
  if (kind === "image") return {};
  if (kind === "audio") return soundFacts(params, seconds);
  return {
    kind,
    ...(seconds !== null && { seconds }),
    ...(fps !== null && { fps }),
    ...(audio !== null && { audio: audio === 1 }),
  };
}

/** What the library tells of a sound, from how it was asked for. */
function soundFacts(params: string, seconds: number | null): Partial<GeneratedImageMeta> {
  const asked = rec(parseJson(params));
  const speakers = arr(asked.speakers)
    .map(rec)
    .map(({ name, voice }) => `${str(name) ?? ""}: ${str(voice) ?? ""}`)
    .join(", ");
  // Several speakers win over a single voice and read like "Ann: amber, Bo: birch". Without
  // speakers the joined text is empty, and the name of the voice is tried before voice itself.
  const voice = speakers || str(asked.voiceName) || str(asked.voice);
  const { audioKind } = asked;
  const direction = str(asked.direction);
  const lyrics = str(asked.lyrics);
  // The parameters are loose JSON, so a kind other than these three is left out.
  const isKind = audioKind === "speech" || audioKind === "music" || audioKind === "sound";
  return {
    kind: "audio",
    ...(isKind && { audioKind }),
    ...(seconds !== null && { seconds }),
    ...(voice && { voice }),
    ...(direction && { direction }),
    ...(lyrics && { lyrics }),
  };
}
