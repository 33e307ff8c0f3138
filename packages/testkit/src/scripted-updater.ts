import { readFileSync } from "node:fs";
import type { LoggedMediaRequest, MediaService } from "./media-server/media-server.ts";

interface Job {
  readonly state: "idle" | "pulling" | "restarting" | "done" | "failed";
  readonly message?: string;
  readonly pulledAt?: number;
  readonly finishedAt?: number;
  readonly progress?: Readonly<{
    done: number;
    total: number;
    percent: number;
    unpacking: boolean;
  }>;
}

/**
 * The updater that runs beside a server, and below `/feed` the list of newer versions. Downloads and
 * installations end when the test sets `job`. Serve it with `startMediaServer`.
 */
export class ScriptedUpdater implements MediaService {
  /** What each channel names as its newest version. */
  readonly newest: { stable?: string; beta?: string } = {};
  /** What it was asked to do, such as "/update?pull=false". */
  readonly orders: string[] = [];
  features: readonly string[] = ["pull", "version"];
  services: Readonly<Record<string, object>> = { velmora: { image: "images.example/velmora:1" } };
  job: Job = { state: "idle" };
  /** Answers each order in its place. */
  refusal: { readonly status: number; readonly error?: string } | null = null;
  readonly #secretFile: string;

  constructor(secretFile: string) {
    this.#secretFile = secretFile;
  }

  answer({ method, url, headers }: LoggedMediaRequest): Response {
    const { pathname, search } = url;
    const [, channel] = /^\/feed\/(stable|beta)\/latest\.yml$/.exec(pathname) ?? [];
    if (channel === "stable" || channel === "beta") {
      const version = this.newest[channel];
      return new Response(version && `version: ${version}\n`, { status: version ? 200 : 404 });
    }
    const secret = readFileSync(this.#secretFile, "utf8").trim();
    if (headers.get("authorization") !== `Bearer ${secret}`) return problem(401);
    if (`${method} ${pathname}` === "GET /status") {
      const job = { message: null, startedAt: null, finishedAt: null, ...this.job };
      return Response.json({ services: this.services, job, features: this.features });
    }
    const isPull = pathname === "/pull" && this.features.includes("pull");
    if (method !== "POST" || (!isPull && pathname !== "/update")) return problem(404);
    this.orders.push(pathname + search);
    if (this.refusal) return problem(this.refusal.status, this.refusal.error);
    if (/pulling|restarting/.test(this.job.state)) return problem(409, "A job runs already.");
    this.job = { state: isPull || !search.includes("pull=false") ? "pulling" : "restarting" };
    return Response.json({ ok: true }, { status: 202 });
  }
}

function problem(status: number, error?: string): Response {
  return Response.json(error === undefined ? {} : { error }, { status });
}
