import { randomBytes } from "node:crypto";
import type { AppWindow } from "../runtime/app-window.ts";
import type { FileReads } from "./file-reads.ts";
import { grantOf, pagesOrigin } from "./page-addresses.ts";
import { pagePath, pageType } from "./page-path.ts";

interface Grant {
  readonly window: AppWindow;
  readonly workspaceId: string;
}

const POLICY = {
  "Content-Security-Policy": "sandbox allow-scripts allow-forms allow-modals allow-popups",
};

/** The files of workspaces as web pages, for the windows that asked for them. */
export class WorkspacePages {
  readonly #files: Pick<FileReads, "read">;
  readonly #grants = new Map<string, Grant>();

  constructor(files: Pick<FileReads, "read">) {
    this.#files = files;
  }

  /** Stays the same as long as the window, so that pages keep their addresses. */
  origin(window: AppWindow, workspaceId: string): string {
    const known = [...this.#grants].find(
      ([, grant]) => grant.window === window && grant.workspaceId === workspaceId,
    );
    if (known) return pagesOrigin(known[0]);
    const grant = randomBytes(16).toString("hex");
    this.#grants.set(grant, { window, workspaceId });
    return pagesOrigin(grant);
  }

  forget(window: AppWindow): void {
    for (const [id, grant] of this.#grants) {
      if (grant.window === window) this.#grants.delete(id);
    }
  }

  /** Answers a request of the pane's browser. */
  async handle(method: string, url: string): Promise<Response> {
    if (method !== "GET" && method !== "HEAD") {
      return new Response("Only reading", { status: 405 });
    }
    const grant = this.#grants.get(grantOf(url) ?? "");
    if (!grant) return new Response("Not found", { status: 404 });
    const path = pagePath(pathIn(url));
    if (path === null) return new Response("Bad path", { status: 400 });
    const bytes = await this.#files.read(grant.window, grant.workspaceId, path).catch(() => null);
    if (!bytes) return new Response("Not found", { status: 404, headers: POLICY });
    return new Response(method === "HEAD" ? null : new Uint8Array(bytes), {
      headers: {
        ...POLICY,
        "Content-Type": pageType(path),
        "X-Content-Type-Options": "nosniff",
        // The grant is in every address, which other sites must not learn.
        "Referrer-Policy": "no-referrer",
        "Cache-Control": "no-store",
      },
    });
  }
}

/** As it was sent: a parsed address has its dots resolved already. */
const pathIn = (url: string) => /^[^/]*\/\/[^/]*([^?#]*)/.exec(url)?.[1] ?? "";
