import { AppGrant, ComputerMode, PreparedApp } from "@velmora/protocol/computer";
import { z } from "zod";
import type { BlobStore } from "../../store/blob-store.ts";
import type { ToolCallContext } from "../agent-tool.ts";
import type { Approve } from "../approve.ts";

/** What the tools need to see and use the person's desktop. They keep nothing between calls. */
export interface ComputerToolDeps {
  readonly approve: Approve;
  /** Asks the computer that serves the session; fails with a sentence. */
  readonly call: (
    sessionId: string,
    method: string,
    params: Readonly<Record<string, unknown>>,
  ) => Promise<unknown>;
  readonly blobs: Pick<BlobStore, "put">;
  /** The box that screenshots are made to fit. */
  readonly size: (sessionId: string) => Promise<ScreenshotSize>;
  /** What the person asked for themselves; without it, every app is asked for. */
  readonly wanted?: (sessionId: string) => Promise<Wanted>;
  /** Which computer the person is asked about. */
  readonly where?: (
    sessionId: string,
  ) => Promise<{ readonly deviceId: string; readonly name: string } | null>;
}

export interface ScreenshotSize {
  readonly maxWidth: number;
  readonly maxHeight: number;
}

export interface Wanted {
  /** Nothing is to be asked. */
  readonly all: boolean;
  /** The person's latest messages. */
  readonly said: string;
}

/** A call of one of the tools. */
export type ComputerCall = Pick<ToolCallContext, "sessionId" | "callId" | "signal">;

const Prepared = z.object({ apps: z.array(PreparedApp), unknown: z.array(z.string()) });

export const AccessState = z.object({
  /** What the session may use; empty in Full control, where it may use nearly everything. */
  apps: z.array(AppGrant),
  platform: z.enum(["darwin", "win32", "linux"]),
  mode: ComputerMode,
  /** The agent can work in a window without the person's mouse and keyboard. */
  background: z.boolean(),
  /** The names of the apps that the person never lets it use. */
  denied: z.array(z.string()),
  /** The session has the mouse and keyboard now. */
  control: z.boolean(),
});
export type AccessState = z.infer<typeof AccessState>;

const Apps = z.object({
  apps: z.array(
    z.object({
      app: AppGrant.shape.app,
      running: z.boolean(),
      granted: AppGrant.shape.tier.nullish(),
    }),
  ),
});

const Image = z.object({
  /** Base64. */
  data: z.string(),
  mime: z.string(),
  width: z.number(),
  height: z.number(),
});
export type Image = z.infer<typeof Image>;

export const Screenshot = Image.extend({
  /** What it shows. */
  display: z.string(),
  note: z.string().nullish(),
  /** The controls of the app's window. */
  elements: z
    .array(
      z.object({
        n: z.int(),
        role: z.string(),
        name: z.string(),
        value: z.string().nullish(),
        disabled: z.boolean().nullish(),
      }),
    )
    .nullish(),
});
export type Screenshot = z.infer<typeof Screenshot>;

const Batch = z.object({
  results: z.array(
    z.object({
      action: z.string(),
      ok: z.boolean(),
      note: z.string().nullish(),
      screenshot: Image.nullish(),
    }),
  ),
});

/** What the computer answers to each method whose answer matters. */
const ANSWERS = {
  "access.prepare": Prepared,
  "access.allow": z.object({ allowed: z.array(z.string()) }),
  "access.state": AccessState,
  "apps.list": Apps,
  screenshot: Screenshot,
  "control.request": z.object({ granted: z.boolean(), reason: z.string().nullish() }),
  "control.batch": Batch,
} as const;

export async function askComputer<Method extends keyof typeof ANSWERS>(
  { call }: ComputerToolDeps,
  sessionId: string,
  method: Method,
  params: Readonly<Record<string, unknown>> = {},
): Promise<z.infer<(typeof ANSWERS)[Method]>> {
  const answer = ANSWERS[method].safeParse(await call(sessionId, method, params));
  // A computer of another version may answer anything.
  if (!answer.success) throw new Error("The computer gave an answer that can’t be read.");
  return answer.data as z.infer<(typeof ANSWERS)[Method]>;
}
