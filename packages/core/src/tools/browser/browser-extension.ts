import { browserFeatures } from "@velmora/protocol/browser";
import type { z } from "zod";
import type { BrowserUse } from "../../agent/tool-services.ts";
import { messageOf } from "../../message-of.ts";
import { BrowserStatus } from "./extension-answers.ts";

const STATUS_TTL_MS = 60_000;

export interface BrowserExtensionDeps {
  readonly call: BrowserUse["call"];
  /** The session's title, which the browser shows with its tabs. */
  readonly title?: ((sessionId: string) => Promise<string>) | undefined;
  readonly now?: (() => number) | undefined;
}

type Params = Readonly<Record<string, unknown>>;

/** The extension in the person's browser, as the sessions reach it. */
export class BrowserExtension {
  readonly #deps: BrowserExtensionDeps;
  /** Whether each session's extension keeps its tabs together, and when it said so. */
  readonly #sessionSupport = new Map<string, { readonly at: number; readonly has: boolean }>();

  constructor(deps: BrowserExtensionDeps) {
    this.#deps = deps;
  }

  async ask<Answer extends z.ZodType>(
    sessionId: string,
    method: string,
    params: Params,
    schema: Answer,
  ): Promise<z.infer<Answer>> {
    const answer = schema.safeParse(await this.#deps.call(sessionId, method, params));
    // An extension of another version may answer anything.
    if (!answer.success) throw new Error("The browser gave an answer that can’t be read.");
    return answer.data;
  }

  /** For what may fail without anybody missing it. Tells whether it was done. */
  async tell(sessionId: string, method: string, params: Params): Promise<boolean> {
    try {
      await this.#deps.call(sessionId, method, params);
      return true;
    } catch {
      return false;
    }
  }

  async hasSessions(sessionId: string): Promise<boolean> {
    const { call, now = Date.now } = this.#deps;
    const known = this.#sessionSupport.get(sessionId);
    if (known && now() - known.at < STATUS_TTL_MS) return known.has;
    const { extensionVersion } = await browserConnected(call, sessionId);
    const has = browserFeatures(extensionVersion).sessions;
    this.#sessionSupport.set(sessionId, { at: now(), has });
    return has;
  }

  forget(sessionId: string): void {
    this.#sessionSupport.delete(sessionId);
  }

  /** The session as the extension shows it. */
  async describe(sessionId: string): Promise<{ readonly id: string; readonly title: string }> {
    const title = await this.#deps.title?.(sessionId).catch(() => "");
    return { id: sessionId, title: title ?? "" };
  }
}

/** Whether the session has a browser now, and what is wrong if it hasn't. */
export async function browserConnected(
  call: BrowserUse["call"],
  sessionId: string,
): Promise<BrowserStatus> {
  try {
    return BrowserStatus.parse(await call(sessionId, "status", {}));
  } catch (error) {
    return { connected: false, problem: messageOf(error) };
  }
}
