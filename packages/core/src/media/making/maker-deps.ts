/** What the services that make media take from the rest of the backend. */
import type { Message } from "@velmora/protocol/messages";
import type { Mode, SettingsSchema } from "@velmora/protocol/settings";
import type { FileRepo } from "../../files/file-repo.ts";
import type { HttpFetch } from "../../http/follow-redirects.ts";
import type { BlobStore } from "../../store/blob-store.ts";
import type { Database } from "../../store/database.ts";
import type { ImageProviderRegistry } from "../registry/image-provider-registry.ts";

/** What a maker needs to know of a session. */
export interface MediaSession {
  readonly userId: string | null;
  readonly mode: Mode;
  readonly temporary: boolean;
  /** The model that the person chose for this session. */
  readonly imageModel?: string;
}

export interface MediaDeps {
  readonly registry: Pick<
    ImageProviderRegistry,
    "draftAdapter" | "freeText" | "hold" | "listModels" | "resolve"
  >;
  readonly blobs: Pick<BlobStore, "put" | "read">;
  readonly files: Pick<FileRepo, "addGenerated">;
  readonly database: Database;
  readonly settings: () => SettingsSchema;
  readonly session: (id: string) => Promise<MediaSession>;
  /** Somebody without an account is the owner of a backend that has none yet. */
  readonly isAdmin: (userId: string | null) => boolean;
  /** When the person wrote what the session's current turn answers; 0 when nobody did. */
  readonly turnStart: (sessionId: string) => Promise<number>;
  /**
   * The bytes at an address that a media service gave, which nobody has looked into yet.
   * @param computer sends the requests from the person's own computer
   */
  readonly download: (
    url: string,
    signal: AbortSignal,
    computer?: HttpFetch,
  ) => Promise<Uint8Array<ArrayBuffer>>;
}

export interface PictureDeps extends MediaDeps {
  readonly preferred: (userId: string | null) => string | undefined;
  readonly history: (sessionId: string) => Promise<Message[]>;
  readonly log: (message: string, error?: unknown) => void;
}

/** One picture, clip or sound that was made, or several pictures of one request. */
export interface MediaUse {
  readonly providerId: string;
  readonly modelId: string;
  readonly sessionId: string;
  readonly userId: string | null;
  readonly mode: Mode;
  readonly durationMs: number;
  readonly costUsd: number | null;
  /** Worked out from a price list, since the service told no cost. */
  readonly costEstimated: boolean;
}
